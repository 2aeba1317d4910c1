#include "sequencer/staff/StaffInsert.h"

#include <QFocusEvent>
#include <QLineEdit>
#include <initializer_list>

#include "pickers/ChordPicker.h"
#include "platform/Dialog.h"
#include "platform/Forms.h"
#include "platform/WindowOrder.h"
#include "shared/engine/Engine.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/Texts.h"

namespace {

/// Selects its option when the user turns to it; not when the focus only comes back from another program.
class OptionField final : public QLineEdit {
public:
    explicit OptionField(RadioButtonZeph& option) : QLineEdit(option.parentWidget()), option_(option) {}

private:
    void focusInEvent(QFocusEvent* event) override {
        QLineEdit::focusInEvent(event);
        if (event->reason() != Qt::ActiveWindowFocusReason) option_.setChecked(true);
    }

    RadioButtonZeph& option_;
};

class StaffInsert final : public Dialog {
public:
    explicit StaffInsert(QWidget* window) : Dialog("Staff insert", {407, 307}, window) {
        setWindowFlag(Qt::WindowCloseButtonHint);
        Place(lengths_, {QPoint(99, 14), lengths_.size()});
        Place(optNote, {20, 132, 67, 20});
        Place(optChord, {20, 164, 67, 20});
        Place(txtChord, {99, 162, 80, 22});
        Place(btnChordSelect, {183, 162, 35, 22});
        Place(optLyric, {20, 198, 67, 20});
        Place(txtLyric, {99, 196, 288, 22});
        Place(optText, {20, 230, 67, 20});
        Place(txtText, {99, 228, 288, 22});
        Place(btnOK, {99, 267, 80, 22});
        Place(btnCancel, {228, 267, 80, 22});
        optNote.setChecked(true);
        setFocus();  // no button is proposed
        // In a style no editor would show them again.
        for (QWidget* words : std::initializer_list<QWidget*>{&optChord, &txtChord, &btnChordSelect, &optLyric,
                                                              &txtLyric, &optText, &txtText})
            words->setDisabled(GlobalStuff::bEditStyleTrack);

        On(lengths_, &NoteLengths::Picked, "StaffInsert.Length.Action", [this](NoteLength length) { End(length); });
        On(btnChordSelect, "StaffInsert.btnChordSelect.Action", [this] { SelectChord(); });
        On(btnOK, "StaffInsert.btnOK.Action", [this] { End(Words()); });
        On(btnCancel, "StaffInsert.btnCancel.Action", [this] { reject(); });
    }

    std::optional<StaffInsertion> Picked;

private:
    void End(const std::optional<StaffInsertion>& picked) {
        Picked = picked;
        accept();
    }

    EventValues Chord() const {
        EventValues chord;
        Engine(ChordTextToNumbers)(txtChord.text().toUtf8(), &chord.value1, &chord.value2, &chord.value3);
        return chord;
    }

    void SelectChord() {
        optChord.setChecked(true);
        int32_t root = 0, type = 0, bass = -1;
        if (!PickChord(root, type, bass, this)) return;
        QByteArray name = root < 0 ? "(none)" : TextOf(Engine(ChordNoteA), root);  // "dim" alone would be read as a D
        if (type > 0) name += TextOf(Engine(ChordTypeA), type);
        if (bass >= 0) name += '/' + TextOf(Engine(ChordNoteA), bass);
        txtChord.setText(name);
    }

    std::optional<StaffWords> Words() const {
        if (optChord.isChecked() && Chord().value1 >= 0) return StaffWords{PseudoEventStatus::Chord, Chord(), {}};
        if (optLyric.isChecked()) return Typed(MetaType::Lyric, txtLyric);
        if (optText.isChecked()) return Typed(MetaType::Text, txtText);
        return {};
    }

    static std::optional<StaffWords> Typed(int32_t status, const QLineEdit& field) {
        const QByteArray text = GlobalStuff::Convert(field.text());
        if (text.isEmpty()) return {};
        return StaffWords{status, {}, text};
    }

    NoteLengths lengths_{this};
    RadioButtonZeph optNote{"Note", this};
    RadioButtonZeph optChord{"Chord", this};
    RadioButtonZeph optLyric{"Lyric", this};
    RadioButtonZeph optText{"Text", this};
    OptionField txtChord{optChord};
    PushButton btnChordSelect{"...", this};
    OptionField txtLyric{optLyric};
    OptionField txtText{optText};
    PushButton btnOK{"OK", this};
    PushButton btnCancel{"Cancel", this};
};

}  // namespace

std::optional<StaffInsertion> PickStaffInsertion(QWidget* window) {
    StaffInsert dialog(window);
    WindowOrder::Run(dialog);
    return dialog.Picked;
}
