#include "pickers/ChordPicker.h"

#include "platform/Controls.h"
#include "platform/Dialog.h"
#include "platform/Forms.h"
#include "platform/Guarded.h"
#include "platform/WindowOrder.h"
#include "shared/engine/Engine.h"

namespace {

struct Chord final : Dialog {
    explicit Chord(QWidget* window) : Dialog("Select Chord", {388, 136}, window) {
        AddLabel(this, "Root", {20, 14, 99, 20});
        AddLabel(this, "Type", {131, 14, 99, 20});
        AddLabel(this, "Bass", {256, 14, 99, 20});
        Place(PopRoot, {20, 46, 99, 20});
        Place(PopType, {131, 46, 113, 20});
        Place(PopBass, {256, 46, 99, 20});
        Place(btnOK, {85, 96, 80, 20});
        Place(btnCancel, {215, 96, 80, 20});
        On(btnOK, "Chord.btnOK.Action", [this] { accept(); });
        On(btnCancel, "Chord.btnCancel.Action", [this] { reject(); });

        Guarded("Chord.Open", [&] {
            for (PopUpMenuZeph* notes : {&PopRoot, &PopBass}) {
                notes->addItem("(none)");
                for (int32_t note = 0; note < 12; ++note) notes->addItem(TextOf(Engine(ChordNoteA), note));
            }
            PopType.addItem("(major)");
            for (int32_t type = 1; type < 34; ++type) PopType.addItem(TextOf(Engine(ChordTypeA), type));
        });
    }

    PopUpMenuZeph PopRoot{this};
    PopUpMenuZeph PopType{this};
    PopUpMenuZeph PopBass{this};
    PushButton btnOK{"OK", this};
    PushButton btnCancel{"Cancel", this};
};

}  // namespace

bool PickChord(int32_t& root, int32_t& type, int32_t& bass, QWidget* window) {
    Chord dialog(window);
    dialog.PopRoot.setCurrentIndex(root + 1);
    dialog.PopType.setCurrentIndex(type);
    dialog.PopBass.setCurrentIndex(bass + 1);
    if (WindowOrder::Run(dialog) != QDialog::Accepted) return false;
    root = dialog.PopRoot.currentIndex() - 1;
    type = dialog.PopType.currentIndex();
    bass = dialog.PopBass.currentIndex() - 1;
    return true;
}
