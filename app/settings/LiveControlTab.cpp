#include "pickers/Functions.h"
#include "settings/SettingsTab.h"
#include "shared/engine/Engine.h"
#include "shared/music/Instruments.h"
#include "shared/program/Settings.h"

using namespace GlobalStuff;

namespace {

constexpr int32_t fullKeyboard = 4, guitar = 5;  // the methods of chord recognition that have no chord area
constexpr int32_t firstThreeKeyTrigger = 385;
constexpr int32_t functionsWithTrigger = 200;  // the engine listens for no more: up to multi-voice 99

// The rows of the pop-ups. The engine's codes are their positions.

QStringList Numbered(const QString& prefix, int first, int last) {
    QStringList rows;
    for (int number = first; number <= last; ++number) rows += prefix + QString::number(number);
    return rows;
}

QStringList Channels() { return Numbered("", 1, 16); }
QStringList Controllers() { return Numbered("ctrl-", 0, 127); }
QStringList Messages() { return NoteNames() + Controllers() + Numbered("patch-", 0, 127); }

QStringList ThreeKeys() {
    const QStringList notes = NoteNames();
    QStringList rows;
    for (int key = 0; key + 2 < notes.size(); ++key)
        rows += notes[key] + " +" + notes[key + 1] + " + " + notes[key + 2];
    return rows;
}

QStringList Rows(const QString& first, const QStringList& others) { return QStringList(first) + others; }

/// Sliders and triggers change at once; the rest waits for Exit.
class LiveControlTab final : public SettingsTab {
public:
    explicit LiveControlTab(QTabWidget& panel) : SettingsTab(panel, "Live Control") {
        LayoutChords();
        LayoutKeySurface();
        LayoutSliders();
        LayoutTriggers();

        Bind(popChordRecognition, method_,
             {"Full fingered", "Single finger (Yamaha)", "Single finger (Roland, Korg)", "Fingered on bass",
              "Full keyboard", "Guitar", "Free form"});
        Bind(popChordFixation, fixation_, Rows("None", Controllers()));
        Bind(popChordChannel, chordChannel_, Rows("All", Channels()));
        Bind(PopSplit, split_, Rows("None", NoteNames()));
        Bind(popHighestChordKey, highestChordKey_, NoteNames());
        Bind(popBassChannel, bassChannel_, Rows("None", Channels()));
        Bind(PopUserInterfaceType, LiveUItype,
             {"Computer keyboard", "MIDI keyboard controller", "Touch screen and remote"});
        Bind(popUIchannel, LiveUIChannel, Rows("All", Channels()));
        Bind(popActivation, LiveUIActivation, Rows("Always active", Messages()));
        Bind(popUIbuttons, LiveUIbuttons, {"3 * 7", "4 * 9", "5 * 11", "6 * 13", "7 * 8 (Remote)"});
        Bind(checkConfirmRestart, confirmRestart_);
        Bind(checkTouchSensitiveVariations, touchVariations_);

        On(popChordRecognition, "Preferences.popChordRecognition.Change", [this] { EnableKeyRanges(); });
        On(popChordChannel, "Preferences.popChordChannel.Change", [this] { EnableKeyRanges(); });
        On(popBassChannel, "Preferences.popBassChannel.Change", [this] { EnableKeyRanges(); });
        On(PopUserInterfaceType, "Preferences.PopUserInterfaceType.Change", [this] { ShowKeySurface(); });
        On(ListSliderActions, "Preferences.ListSliderActions.Change", [this] { ShowSlider(); });
        On(popSliderControl, "Preferences.popSliderControl.Change", [this] { StoreSlider(); });
        On(popSliderChannel, "Preferences.popSliderChannel.Change", [this] { StoreSlider(); });
        On(listFunctions, "Preferences.ListFunctions.Change", [this] { ShowTrigger(); });
        On(popFunctionControl, "Preferences.popFunctionControl.Change", [this] { StoreTrigger(); });
        On(popFunctionChannel, "Preferences.popFunctionChannel.Change", [this] { StoreTrigger(); });
    }

    void Fill() override {
        Engine(GetPrefLiveControl)(&method_, &chordChannel_, &highestChordKey_, &bassChannel_, &split_, nullptr,
                                   &confirmRestart_, &touchVariations_, &LiveUItype, &LiveUIChannel, &LiveUIActivation,
                                   &LiveUIbuttons, &fixation_);
        SettingsTab::Fill();
        ListSliderActions.SetListIndexNoAction(0);
        listFunctions.DeleteAllRowsNoAction();
        PopulateFunctionList(listFunctions, true);
        listFunctions.SetListIndexNoAction(0);
        EnableKeyRanges();
        ShowKeySurface();
        ShowSlider();
        ShowTrigger();
    }

    void Apply() override {
        SettingsTab::Apply();
        Engine(SetPrefLiveControl)(method_, chordChannel_, highestChordKey_, bassChannel_, split_, 0, confirmRestart_,
                                   touchVariations_, LiveUItype, LiveUIChannel, LiveUIActivation, LiveUIbuttons,
                                   fixation_);
    }

private:
    void LayoutChords() {
        AddLabel(this, "Chord recognition:", {36, 34, 120, 20});
        Place(popChordRecognition, {158, 34, 240, 20},
              "Select the method used to recognize chords played at a MIDI keyboard/accordion/guitar controller in "
              "live mode.");
        AddLabel(this, "Fixation:", {410, 34, 120, 20}, Qt::AlignRight);
        Place(popChordFixation, {536, 34, 84, 20},
              "The controller type of e.g. a MIDI footswitch, that will switch chord fixation on and off. When chord "
              "fixation is on the current chord will not change. This is useful while playing in \"Full Keyboard\" and "
              "\"Guitar\" chord recognition mode.");
        AddLabel(this, "Chord channel:", {626, 34, 102, 20}, Qt::AlignRight);
        Place(popChordChannel, {734, 34, 70, 20},
              "Select a specific channel to receive chords from. If specified then highest chord key is ignored, all "
              "notes from this channel are regarded as (left hand) chord notes and all notes from other channels are "
              "regarded as (right hand) melody notes. Default is All, notes on all channels up to the highest chord "
              "key are regarded as left hand notes and otherwise as right hand notes.");
        AddLabel(this, "Keyboard split:", {36, 66, 120, 20});
        Place(PopSplit, {158, 66, 84, 20},
              "Specifies an optional range of the keyboard for a second melody instrument. It uses the same instrument "
              "as the bass channel, which is defined in the multivoice. If none, there is no range of the keyboard "
              "assigned to this. If the value is lower than the highest chordkey then the split area is to the left of "
              "the chord area. If the value is higher than the highest chordkey then the split area is to the right of "
              "the melody area.");
        AddLabel(this, "Highest chord key:", {400, 66, 130, 20}, Qt::AlignRight);
        Place(popHighestChordKey, {536, 66, 84, 20},
              "Specifies the split between left hand chord area and right hand melody area of the MIDI keyboard "
              "controller connected to the MIDI In port. Be aware that the numbering of the notes may be not the same "
              "as the ones printed on your keyboard. The C0 listed here is the MIDI Note with databyte1 = 0. If your "
              "61 keys keyboard lists a C0 as lowest key then this corresponds with the C2 in this software.");
        AddLabel(this, "Bass channel:", {626, 66, 102, 20}, Qt::AlignRight);
        Place(popBassChannel, {734, 66, 70, 20},
              "Notes played on this channel will be assigned to the bass/split instrument as defined in the "
              "multivoice.");
        AddSeparator(97);
    }

    void LayoutKeySurface() {
        Place(PopUserInterfaceType, {36, 114, 200, 20},
              "Choose a device to control the live functions: a computer keyboard, a MIDI keyboard controller or a "
              "touch screen. De layout of the Live window will be adjusted accordingly.");
        Place(lblUI, {246, 114, 60, 20});
        Place(popUIchannel, {308, 114, 60, 20},
              "MIDI channel that controls the live functions. Another channel can be use to play melody and chords.");
        Place(popActivation, {376, 114, 130, 20},
              "The MIDI trigger to activate and deactivate the MIDI keyboard controller for functions. While not "
              "activated the keyboard can be used to play chords and melody. ");
        Place(popUIbuttons, {308, 114, 140, 20}, "Select the number of buttons.");
        Place(checkConfirmRestart, {536, 114, 135, 20},
              "When checked the accompaniment will not restart automatically when a chord is pressed. First the "
              "\"Pause / restart\" function must be triggered. This is usefull when chord recognition \"Full "
              "Keyboard\" is used to prevent the autoaccompaniment to restart unwantedly when a chord is recognised "
              "(there is no separate chord/melody area). ");
        Place(checkTouchSensitiveVariations, {684, 114, 120, 20},
              "Touch sensitive variations. When checked the variation Main A - Main D is chosen dependent on the MIDI "
              "key velocity when the chord was pressed. Works only in combination with chord regognition method "
              "\"Full Fingered\".");
        AddSeparator(146);
    }

    void LayoutSliders() {
        AddLabel(this, "Slider actions:", {36, 163, 120, 20});
        Place(ListSliderActions, {158, 155, 320, 74},
              "Settings that will be adjusted to the position of a slider on your MIDI keyboard controller. Select the "
              "controller type that the slider is sending on the right, e.g. 7 = volume. Be aware that although you "
              "currently only see the assigment of the parameter selected, other parameters may be assigned too.");
        AddLabel(this, "Controlled by:", {500, 163, 110, 20}, Qt::AlignRight);
        Place(popSliderControl, {616, 163, 188, 20},
              "The controller type of a slider on your MIDI keyboard controller that is used to adjust the setting "
              "selected on the left.");
        AddLabel(this, "On channel:", {500, 195, 110, 20}, Qt::AlignRight);
        Place(popSliderChannel, {616, 195, 188, 20},
              "Specify the channel if you only want the slider sending on that specific channel to adjust the "
              "parameter selected on the left.");
        AddSeparator(234);

        ListSliderActions.addItems({"Tempo", "Accompaniment drums loudness", "Accompaniment bass loudness",
                                    "Accompaniment other instruments loudness", "Accompaniment overall loudness",
                                    "Melody loudness"});
        popSliderControl.SetRowsNoAction(Rows("None", Controllers()));
        popSliderChannel.SetRowsNoAction(Rows("All", Channels()));
    }

    void LayoutTriggers() {
        AddLabel(this, "Functions triggered by keys, controllers and patches:", {36, 249, 400, 20});
        Place(listFunctions, {36, 272, 317, 128},
              "The functions that are assigned to keys in the Live Window can also be triggered by MIDI messages from "
              "your MIDI keyboard controller. Select the function that you want to be triggered by a MIDI message and "
              "then select the MIDI message on the right. Be aware that although you only see the function currently "
              "selected, other functions in the list may have a MIDI trigger too.");
        AddLabel(this, "Triggered by:", {500, 251, 110, 20}, Qt::AlignRight);
        Place(popFunctionControl, {616, 251, 188, 20},
              "MIDI key, controllertype or patchnumber that will trigger the function selected on the left.");
        AddLabel(this, "Trigger context:", {500, 281, 110, 20}, Qt::AlignRight);
        Place(popFunctionChannel, {616, 281, 188, 20},
              "Specify in which situations (e.g. on which channel) the trigger is valid. After attention means that "
              "the trigger is only valid after the attention function is used. That way you can assign functions to "
              "the keys of your MIDI keyboard controller and still be using the keys for playing chord and melody.");
        Place(FunctionDescription, {368, 313, 436, 87});

        FunctionDescription.setReadOnly(true);
        FunctionDescription.setFrameShape(QFrame::NoFrame);
        popFunctionControl.SetRowsNoAction(Rows("None", Messages() + ThreeKeys()));
        popFunctionChannel.SetRowsNoAction(Rows("All channels", Numbered("Channel ", 1, 16) << "After attention"));
    }

    void EnableKeyRanges() {
        const int method = popChordRecognition.currentIndex();
        popHighestChordKey.setEnabled(popChordChannel.currentIndex() <= 0 && method != fullKeyboard &&
                                      method != guitar);
        PopSplit.setEnabled(popBassChannel.currentIndex() <= 0);
    }

    void ShowKeySurface() {
        const bool midi = PopUserInterfaceType.currentIndex() == KeySurfaceType::MidiKeyboard;
        const bool buttons = PopUserInterfaceType.currentIndex() == KeySurfaceType::Buttons;
        lblUI.setText(midi ? "channel:" : buttons ? "buttons:" : "");
        popUIchannel.setVisible(midi);
        popActivation.setVisible(midi);
        popUIbuttons.setVisible(buttons);
    }

    void ShowSlider() {
        if (ListSliderActions.ListIndex() < 0) return;
        int32_t controller = 0, channel = 0;
        Engine(GetPrefSliderControl)(ListSliderActions.ListIndex(), &controller, &channel);
        ShowRow(popSliderControl, controller);
        ShowRow(popSliderChannel, channel);
    }

    void StoreSlider() {
        const int action = ListSliderActions.ListIndex();
        const int controller = popSliderControl.currentIndex(), channel = popSliderChannel.currentIndex();
        if (action >= 0 && controller >= 0 && channel >= 0) Engine(SetPrefSliderControl)(action, controller, channel);
    }

    /// -1 for a heading.
    int32_t Function() const {
        return listFunctions.ListIndex() < 0 ? -1 : listFunctions.RowData(listFunctions.ListIndex()).toInt();
    }

    bool TakesTrigger() const { return Function() >= 0 && Function() < functionsWithTrigger; }

    void ShowTrigger() {
        char help[1024] = "";
        int32_t trigger = -1, context = -1;
        if (TakesTrigger()) {
            Engine(GetFunctionDescription)(Function(), nullptr, 0, nullptr, 0, help, sizeof help);
            Engine(GetPrefFunctionControl)(Function(), &trigger, &context);
        }
        FunctionDescription.SetTextNoAction(help);
        ShowRow(popFunctionControl, trigger);
        ShowRow(popFunctionChannel, context);
        EnableTrigger();
    }

    void EnableTrigger() {
        popFunctionControl.setEnabled(TakesTrigger());
        popFunctionChannel.setEnabled(TakesTrigger() && popFunctionControl.currentIndex() < firstThreeKeyTrigger);
    }

    void StoreTrigger() {
        EnableTrigger();
        const int trigger = popFunctionControl.currentIndex(), context = popFunctionChannel.currentIndex();
        if (TakesTrigger() && trigger >= 0 && context >= 0)
            Engine(SetPrefFunctionControl)(Function(), trigger, context);
    }

    int32_t method_ = 0, chordChannel_ = 0, highestChordKey_ = 0, bassChannel_ = 0, split_ = 0, fixation_ = 0;
    int32_t confirmRestart_ = 0, touchVariations_ = 0;

    PopUpMenuZeph popChordRecognition{this}, popChordFixation{this}, popChordChannel{this};
    PopUpMenuZeph PopSplit{this}, popHighestChordKey{this}, popBassChannel{this};
    PopUpMenuZeph PopUserInterfaceType{this};
    QLabel lblUI{this};
    PopUpMenuZeph popUIchannel{this}, popActivation{this}, popUIbuttons{this};
    CCheckBox checkConfirmRestart{"Confirm restart", this};
    CCheckBox checkTouchSensitiveVariations{"TS variations", this};
    CListBox ListSliderActions{this};
    PopUpMenuZeph popSliderControl{this}, popSliderChannel{this};
    CListBox listFunctions{this};
    PopUpMenuZeph popFunctionControl{this}, popFunctionChannel{this};
    CTextField FunctionDescription{this};
};

}  // namespace

SettingsTab* AddLiveControlTab(QTabWidget& panel) { return new LiveControlTab(panel); }
