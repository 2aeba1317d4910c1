#include "sequencer/arranger/SeqArrangerEdit.h"

#include "pickers/ListPickers.h"
#include "platform/Dialog.h"
#include "platform/Forms.h"
#include "platform/Messages.h"
#include "platform/WindowOrder.h"
#include "sequencer/arranger/ArrangerBar.h"
#include "shared/engine/Engine.h"
#include "shared/engine/Events.h"
#include "shared/files/FileDialogs.h"
#include "shared/files/Paths.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/Instruments.h"
#include "shared/music/Texts.h"
#include "shared/play/Edits.h"

using namespace GlobalStuff;

namespace {

constexpr char unchanged[] = "Unchanged";  // the bar has no event of the kind
constexpr int32_t unchangedVoice = -2, noVoice = -1, multiVoices = 500;

ArrangerBar ReadBar(int32_t bar) {
    int32_t cursor = 0;
    return ArrangerBar::Read(bar, cursor);
}

class SeqArrangerEdit final : public Dialog {
public:
    SeqArrangerEdit(int32_t bar, QWidget* window)
        : Dialog("Bar " + QString::number(bar), {312, 379}, window), bar_(bar), original_(ReadBar(bar)) {
        AddLabel(this, "Chord:", {42, 14, 77, 22});
        AddLabel(this, "Style:", {42, 47, 77, 22});
        AddLabel(this, "Variation:", {42, 81, 77, 20});
        AddLabel(this, "Multivoice:", {42, 119, 77, 20});
        Place(txtChords, {131, 14, 132, 22},
              "Chords, insert commas to indicate beats if chords don't start at the first beat.");
        Place(btnStyle, {131, 47, 132, 22}, "Style");
        Place(Part, {131, 81, 132, 20}, "Variation");
        Place(MultiVoice, {131, 119, 132, 240});
        Place(btnOK, {20, 160, 80, 20});
        Place(btnCancel, {20, 203, 80, 20});

        On(btnStyle, "SeqArranger.btnStyle.Action", [this] { ChooseStyle(); });
        On(btnOK, "SeqArranger.btnOk", [this] { Apply(); });
        connect(&btnCancel, &PushButton::clicked, this, &QDialog::reject);

        txtChords.ShowValue(original_.chords);
        SetStyle(original_.style);
        ListParts();
        ListMultiVoices();
        txtChords.setFocus();
    }

private:
    void ListParts() {
        QStringList rows = QStringList{unchanged} + VariationNames();
        int row = original_.part.isEmpty() ? 0 : -1;
        for (int i = 1; i < rows.size(); ++i)
            if (rows[i].compare(original_.part.trimmed(), Qt::CaseInsensitive) == 0) row = i;
        if (row < 0) {
            row = static_cast<int>(rows.size());
            rows << original_.part;
        }
        Part.SetRowsNoAction(rows, row);
    }

    void ListMultiVoices() {
        const int32_t present = original_.multiVoice.value_or(unchangedVoice);
        const auto add = [&](const QString& name, int32_t number) {
            MultiVoice.AddRowNoAction(name, number);
            if (number == present) MultiVoice.SetListIndexNoAction(MultiVoice.count() - 1);
        };
        add(unchanged, unchangedVoice);
        add("none", noVoice);
        for (const NamedVoice& voice : MultiVoicesByName(multiVoices))
            if (voice.IsInUse()) add(voice.name, voice.number);
        if (MultiVoice.ListIndex() < 0) add(MultiVoiceName(present), present);
    }

    void SetStyle(const QString& file) {
        fullStyleName = file;
        const QString name = file.isEmpty() ? unchanged : CleanFileName(file);
        btnStyle.SetCaption(DoubleAmpersand(fontMetrics().elidedText(name, Qt::ElideRight, btnStyle.width() - 8)));
    }

    void ChooseStyle() {
        if (fullStyleName.isEmpty() || Ask("Load another style?")) {
            if (const QString file = PickStyleName(); !file.isEmpty()) SetStyle(file);
        } else if (Ask("Remove this style?")) {
            SetStyle({});
        }
    }

    void Apply() {
        bool written = false;
        EditSong([&] {
            written = Write();
            if (written) return;
            Engine(SmfUndo)(CurrentSeqId);
            LoadSequenceStyles(CurrentSeqId);
        });
        if (written) accept();
    }

    StyleChange::Code ChangeOfStyle() const {
        if (fullStyleName.isEmpty() == original_.style.isEmpty()) return StyleChange::Keep;
        return fullStyleName.isEmpty() ? StyleChange::Remove : StyleChange::Add;
    }

    /// False when the style could not be loaded. The user has been told, and the step is still to be taken back.
    bool Write() {
        const UndoStep step(CurrentSeqId, "Edit arranger bar");
        const QByteArray part = Part.currentIndex() > 0 ? Convert(Part.currentText()) : QByteArray();
        const int row = MultiVoice.ListIndex();
        const int32_t voice = row < 0 ? unchangedVoice : MultiVoice.RowData(row).toInt();
        // The text shows one chord a beat, on the beat: written back untouched it would lose the rest.
        const QByteArray chords = txtChords.text().toUtf8();
        const char* newChords = txtChords.text() == original_.chords ? nullptr : chords.constData();
        int32_t styleEventId = ReadBar(bar_).styleEventId;
        Engine(SmfSetArrangerBar)(CurrentSeqId, bar_, ChangeOfStyle(), &styleEventId, part, voice, newChords);

        if (fullStyleName.isEmpty() || fullStyleName == original_.style) return true;
        int32_t slot = StyleSlot::AnyFree;
        if (!LoadStyle(fullStyleName, slot, CurrentSeqId, styleEventId, {})) return false;
        Engine(SmfSetEventValue1)(CurrentSeqId, styleEventId, fullStyleName.toUtf8());
        return true;
    }

    const int32_t bar_;
    const ArrangerBar original_;
    QString fullStyleName;  // empty for none

    NumberField txtChords{this};
    PushButton btnStyle{unchanged, this};
    PopUpMenuZeph Part{this};
    CListBox MultiVoice{this};
    PushButton btnOK{"OK", this};
    PushButton btnCancel{"Cancel", this};
};

}  // namespace

void EditArrangerBar(int32_t bar, QWidget* window) {
    SeqArrangerEdit dialog(bar, window);
    WindowOrder::Run(dialog);
}
