#include <QRegularExpression>

#include "live/dialogs/KeyDialog.h"
#include "live/dialogs/KeyDialogs.h"
#include "platform/Forms.h"
#include "platform/Guarded.h"
#include "platform/Messages.h"
#include "platform/NumberField.h"

namespace {

constexpr int mostBytes = 170;

/// Brings typed bytes into the form in which they are kept: "90 3c 64 ". If they aren't whole bytes, the user is told
/// why, and the fault is selected.
bool MidiTextOK(CTextField& field) {
    static const QRegularExpression blanks("[ \\r\\n]"), pair("(..)"), noDigit("[^0-9a-f ]");
    const QString digits = field.Text().remove(blanks).toLower();
    const QString bytes = QString(digits).replace(pair, "\\1 ");
    const auto refuse = [&](const char* reason) {
        field.setFocus();
        Tell(reason);
        return false;
    };
    const auto refuseAt = [&](qsizetype position, const char* reason) {
        field.SetText(bytes);
        field.Select(static_cast<int>(position), 1);
        return refuse(reason);
    };

    const qsizetype wrong = bytes.indexOf(noDigit);
    if (wrong >= 0) return refuseAt(wrong, "Invalid hexadecimal value (should be 0 thru 9 or a thru f).");
    if (digits.size() == 1) return refuse("Incomplete byte.");
    if (digits.size() % 2 == 1) return refuseAt(bytes.size() - 1, "Incomplete byte.");
    if (digits.size() / 2 > mostBytes) return refuse("At most 170 bytes.");
    field.SetText(bytes);
    return true;
}

/// A key sends bytes when it goes down, and others when it comes up.
class MidiMessage final : public KeyDialog {
public:
    MidiMessage(KeyAction& key, Live& live) : KeyDialog("MIDI messages", {475, 445}, key, live) {
        AddLabel(this, "Label:", {20, 15, 79, 20});
        AddLabel(this, "Description:", {20, 47, 79, 20});
        AddLabel(this, "MIDI data sent with key/mouse down or non-key/mouse trigger:", {20, 113, 435, 20});
        AddLabel(this, "MIDI data sent with key/mouse up:", {20, 257, 435, 17});
        Place(Label, {104, 14, 160, 22});
        Place(Description1, {104, 47, 351, 54});
        Place(MidiDataDown, {20, 136, 435, 101});
        Place(MidiDataUp, {20, 279, 435, 101});
        Place(btnOK, {127, 405, 80, 20});
        On(btnOK, "MidiMessage.btnOK.Action", [this] {
            if (!MidiTextOK(MidiDataDown) || !MidiTextOK(MidiDataUp)) return;
            Store({.type1 = KeyActionType::Midi,
                   .KeyLabel = Label.text(),
                   .KeyDescription = Description1.Text(),
                   .MidiDataDown = MidiDataDown.Text().toLatin1(),
                   .MidiDataUp = MidiDataUp.Text().toLatin1()});
        });
        Place(btnCancel, {235, 405, 80, 20});
        On(btnCancel, "MidiMessage.btnCancel.Action", [this] { reject(); });
        Label.setFocus();

        if (key.type1 != KeyActionType::Midi) return;
        Label.setText(key.KeyLabel);
        Description1.SetText(key.KeyDescription);
        MidiDataDown.SetText(key.MidiDataDown);
        MidiDataUp.SetText(key.MidiDataUp);
    }

private:
    NumberField Label{this};
    CTextField Description1{this};
    CTextField MidiDataDown{this};
    CTextField MidiDataUp{this};
    PushButton btnOK{"OK", this};
    PushButton btnCancel{"Cancel", this};
};

}  // namespace

bool ShowMidiMessage(KeyAction& key, Live& live) { return ShowKeyDialog<MidiMessage>(key, live); }
