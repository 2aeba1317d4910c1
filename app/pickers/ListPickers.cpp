#include "pickers/ListPickers.h"

#include "platform/Controls.h"
#include "platform/Dialog.h"
#include "platform/Forms.h"
#include "platform/WindowOrder.h"
#include "shared/music/Instruments.h"

namespace {

struct ListPicker final : Dialog {
    ListPicker(const QString& title, const QString& listName, QWidget* window) : Dialog(title, {300, 374}, window) {
        setWindowFlag(Qt::WindowCloseButtonHint);
        PlaceAs(list, listName, {20, 15, 260, 307});
        Place(btnCancel, {110, 338, 80, 20});
        connect(&list, &QListWidget::itemClicked, this, &QDialog::accept);
        connect(&btnCancel, &PushButton::clicked, this, &QDialog::reject);
    }

    void Add(const QString& text, const QVariant& value, bool isPresent) {
        list.AddRowNoAction(text, value);
        if (isPresent) list.SetListIndexNoAction(list.count() - 1);
    }

    template <class Value>
    std::optional<Value> Pick() {
        if (WindowOrder::Run(*this) != QDialog::Accepted || list.ListIndex() < 0) return {};
        return list.RowData(list.ListIndex()).value<Value>();
    }

    CListBox list{this};
    PushButton btnCancel{"Cancel", this};
};

}  // namespace

std::optional<int32_t> PickMultiVoice(int32_t present, QWidget* window) {
    constexpr int32_t none = -1, multiVoices = 500;
    ListPicker dialog("Select Multivoice", "VoiceList", window);
    dialog.Add("none", none, present == none);
    for (const NamedVoice& voice : GlobalStuff::MultiVoicesByName(multiVoices))
        if (voice.IsInUse()) dialog.Add(voice.name, voice.number, voice.number == present);
    return dialog.Pick<int32_t>();
}

QStringList StandardVariations() {
    return {"Main A",  "Main B",  "Main C",  "Main D",   "Fill In AA", "Fill In BB", "Fill In CC", "Fill In DD",
            "Intro A", "Intro B", "Intro C", "Ending A", "Ending B",   "Ending C",   "Fill In AB", "Fill In BA"};
}

QStringList VariationNames() {
    return QStringList{"none"} + StandardVariations() + QStringList{"Break AA", "Break BB"};
}

std::optional<QString> PickVariation(const QString& present, QWidget* window) {
    ListPicker dialog("Select Style Variation", "PartList", window);
    for (const QString& name : VariationNames())
        dialog.Add(name, name, name.compare(present, Qt::CaseInsensitive) == 0);
    return dialog.Pick<QString>();
}
