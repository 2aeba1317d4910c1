#include <QImage>
#include <QPointer>
#include <QRegularExpression>
#include <QTest>
#include <map>
#include <set>
#include <tuple>
#include <vector>

#include "Preferences.h"
#include "live/keys/KeyAction.h"
#include "live/keys/KeyLayout.h"
#include "platform/Controls.h"
#include "shared/files/Files.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/play/Transport.h"
#include "shared/program/Program.h"

using namespace GlobalStuff;

namespace {

const QString live = "Live Control";

/// What the controls of all tabs show, by name. Not the voice list, which is no part of the configuration.
std::map<QString, QString> Form() {
    std::map<QString, QString> form;
    for (auto* popUp : InFront().findChildren<PopUpMenuZeph*>()) form[popUp->objectName()] = popUp->currentText();
    for (auto* field : InFront().findChildren<QLineEdit*>()) form[field->objectName()] = field->text();
    for (auto* box : InFront().findChildren<QAbstractButton*>()) form[box->objectName()] = box->isChecked() ? "on" : "";
    return form;
}

void ChangeEveryControl() {
    auto& panel = Control<QTabWidget>("TabPanel1");
    for (int tab = 0; tab < panel.count(); ++tab) {
        if (panel.tabText(tab) == "Voice List") continue;
        panel.setCurrentIndex(tab);
        for (QWidget* control : panel.currentWidget()->findChildren<QWidget*>()) {
            const QString name = control->objectName();
            if (!control->isVisible() || !control->isEnabled() || name == "chkRemote") continue;
            if (auto* popUp = qobject_cast<QComboBox*>(control))
                Choose(name, (popUp->currentIndex() + 1) % popUp->count());
            if (auto* field = qobject_cast<QLineEdit*>(control)) Type(name, QString::number(field->text().toInt() + 1));
            if (qobject_cast<QCheckBox*>(control) || qobject_cast<QRadioButton*>(control)) Click(name);
        }
    }
}

void Keys(const std::vector<uint8_t>& notes, uint8_t velocity = 80) {
    for (const uint8_t note : notes) Receive({0x90, note, velocity});
}

QString ChordOf(const std::vector<uint8_t>& notes) {
    Keys(notes);
    ProgramTest::Pass(150);
    char chord[80] = "";
    const auto no = nullptr;
    Engine(LiveGetDashboardInfo)(no, 0, chord, sizeof chord, no, no, no, 0, no, no, no, no, no, no, no, no, no, no, no,
                                 no, no, no, no, no, no, no);
    Keys(notes, 0);
    StopPlayingAndWait();
    return chord;
}

/// The destination that a channel's notes reach, 0 for none.
int32_t OutputOf(int32_t channel) {
    Sent();
    Engine(MidiPortSendShort)(MidiStatus::NoteOn + channel, 60, 0);
    int32_t destination = 0;
    Engine(ZephTestSent)(nullptr, &destination, nullptr, 0);
    return destination;
}

struct EveryEdition : testing::WithParamInterface<int32_t>, ProgramTest {
    EveryEdition() : ProgramTest(GetParam(), UserFolder::Delivered) { Open(CurrentWindow); }
};
INSTANTIATE_TEST_SUITE_P(Preferences, EveryEdition, testing::Values(1, 2, 3, 4));

TEST_P(EveryEdition, HasItsTabsAndChangesNothingByItself) {
    const char* const tabs[] = {"MIDI Ports,Live Control,Sound Control,Karaoke,Remote,MIDI Files,Voice List,Keyboard,",
                                "MIDI Ports,MIDI Files,Voice List,Keyboard,", "MIDI Ports,Karaoke,Remote,MIDI Files,",
                                "MIDI Ports,Remote,MIDI Files,"};
    SaveFontSize = 37;  // no row has it
    const QByteArray before = Configuration();
    InPreferences("MIDI Ports", [&] {
        QString captions;
        for (int tab = 0; tab < Control<QTabWidget>().count(); ++tab)
            captions += Control<QTabWidget>().tabText(tab) + ',';
        EXPECT_EQ(captions, tabs[GetParam() - 1]);
    });
    EXPECT_TRUE(Configuration() == before);
}

TEST_P(EveryEdition, KeepsEveryControlOverARestartAndInABackup) {
    ASSERT_TRUE(SaveConfiguration(File("delivered.cfg")));
    std::map<QString, QString> delivered, changed;
    InPreferences("MIDI Ports", [&] {
        delivered = Form();
        ChangeEveryControl();
        changed = Form();
    });
    const auto load = [this](const QString& name) {
        Boxes.Answers = {QMessageBox::Yes};
        Boxes.Files = {File(name)};
        Click("btnLoad");
    };
    Boxes.Files = {File("changed")};
    InPreferences("MIDI Ports", [&] {
        Click("btnSave");
        load("delivered.cfg");
        EXPECT_EQ(Form(), delivered);
        load("changed.cfg");
    });
    InPreferences("MIDI Ports", [&] { EXPECT_EQ(Form(), changed); });

    Engine(ObjectsClose)();
    Engine(ObjectsInit)(GetParam());
    ASSERT_TRUE(LoadConfiguration(File("changed.cfg")));
    InPreferences("MIDI Ports", [&] { EXPECT_EQ(Form(), changed); });
}

struct Preferences : ProgramTest {
    Preferences() : ProgramTest(EditionCode::Tavrolo, UserFolder::Delivered) {
        Engine(ZephTestMidi)(2, 1, 1);
        Open(WindowId::Live);
    }

    void LoadBackup(const QString& file, const QList<QMessageBox::StandardButton>& answers = {QMessageBox::Yes}) {
        Boxes.Answers = answers;
        Boxes.Files = file.isEmpty() ? QStringList() : QStringList(file);
        InPreferences("MIDI Ports", [] { Click("btnLoad"); });
    }
};

TEST_F(Preferences, RouteEachChannel) {
    InPreferences("MIDI Ports", [] {
        Choose("popMidiOut", "Test out 1");
        Click("btnAdvanced");
        Choose("popMidiOutChannel9", "Test out 2");
        Choose("popMidiOutChannel1", "None");
    });
    EXPECT_EQ(std::tuple(OutputOf(0), OutputOf(1), OutputOf(9)), std::tuple(2, 0, 3));
    InPreferences("MIDI Ports", [] {
        EXPECT_TRUE(Control("popMidiOutChannel9").isVisible());
        EXPECT_EQ(Shown("popMidiOut"), "Test out 1");
        Choose("popMidiOut", "Test out 1");
    });
    EXPECT_EQ(std::tuple(OutputOf(1), OutputOf(9)), std::tuple(2, 2));
}

TEST_F(Preferences, NameAnOutputThatIsHeldAndDoNotChooseIt) {
    Engine(ZephTestRefuse)(3);
    InPreferences("MIDI Ports", [this] {
        Click("btnAdvanced");
        for (const QString name : {"popMidiOut", "popMidiOutChannel4"}) {
            Choose(name, "Test out 2");
            EXPECT_EQ(Boxes.Take().count("\"Test out 2\" can't be opened"), 1);
            EXPECT_EQ(Shown(name), "Software synthesizer");
        }
    });
    EXPECT_EQ(OutputOf(4), 1);
}

TEST_F(Preferences, NameTheHeldOutputOfABackupAndTakeItWhenItIsFree) {
    InPreferences("MIDI Ports", [] { Choose("popMidiOut", "Test out 2"); });
    ASSERT_TRUE(SaveConfiguration(File("held.cfg")));
    InPreferences("MIDI Ports", [] { Choose("popMidiOut", "Test out 1"); });
    Engine(ZephTestRefuse)(3);
    LoadBackup(File("held.cfg"));
    EXPECT_EQ(Boxes.Take().count("\"Test out 2\" can't be opened"), 1);
    InPreferences("MIDI Ports", [] {
        EXPECT_EQ(Shown("popMidiOut"), "None");
        EXPECT_TRUE(Shown("lblProblems").contains("Test out 2"));
    });
    Engine(ZephTestRefuse)(0);
    Engine(MidiPortWatch)();
    EXPECT_EQ(OutputOf(0), 3);
    InPreferences("MIDI Ports", [] { EXPECT_EQ(Shown("lblProblems"), ""); });
}

TEST_F(Preferences, SayThatTheSynthesizerIsSilent) {
    Engine(ObjectsClose)();
    Engine(ZephTestRefuse)(1);
    Engine(ObjectsInit)(EditionCode::Tavrolo);
    InPreferences("MIDI Ports", [] {
        EXPECT_EQ(Shown("popMidiOut"), "Software synthesizer (no sound output found)");
        Engine(ZephTestRefuse)(0);
        Choose("popMidiOut", 1);
    });
    EXPECT_EQ(OutputOf(0), 1);
}

TEST_F(Preferences, OpenAndCloseInputs) {
    for (const Qt::CheckState tick : {Qt::Unchecked, Qt::Checked}) {
        InPreferences("MIDI Ports", [tick] { Control<QListWidget>("lstMidiIn").item(0)->setCheckState(tick); });
        Sent();
        Keys({72});
        EXPECT_EQ(SentNotes().starts_with("+72"), tick == Qt::Checked);
    }
}

TEST_F(Preferences, ChooseHowChordsAreRead) {
    const struct {
        const char* method;
        std::vector<uint8_t> keys;
        const char* chord;
        bool hasChordArea;
    } cases[] = {
        {"Full fingered", {40, 43, 48}, "C", true},
        {"Single finger (Yamaha)", {46, 48}, "Cm", true},
        {"Single finger (Roland, Korg)", {50, 53}, "Dm", true},
        {"Fingered on bass", {40, 43, 48}, "C/E", true},
        {"Full keyboard", {65, 69, 72}, "F", false},
        {"Guitar", {67, 71, 74}, "G", false},
        {"Free form", {45, 48, 52}, "Am", true},
    };
    for (const auto& one : cases) {
        InPreferences(live, [&] {
            Choose("popChordRecognition", one.method);
            EXPECT_EQ(Control("popHighestChordKey").isEnabled(), one.hasChordArea);
        });
        EXPECT_EQ(ChordOf(one.keys), one.chord) << one.method;
    }
    InPreferences(live, [] {
        Choose("popChordChannel", "2");
        Choose("popChordRecognition", 0);
    });
    InPreferences(live, [] { EXPECT_FALSE(Control("popHighestChordKey").isEnabled()); });
}

TEST_F(Preferences, SplitTheKeyboard) {
    InPreferences(live, [] {
        Choose("popHighestChordKey", "C6");
        Choose("PopSplit", "C7");
    });
    Sent();
    Keys({83, 84});
    EXPECT_EQ(Sent(), "90 53 50, 91 53 50, 93 54 50");
    EXPECT_EQ(ChordOf({65, 69, 72}), "F");
}

TEST_F(Preferences, BindTriggersAndSliders) {
    Engine(SetVoiceName)(100, "Beyond");
    InPreferences(live, [] {
        EXPECT_FALSE(Control("popFunctionControl").isEnabled());  // a heading
        Choose("listFunctions", "Beyond");
        EXPECT_FALSE(Control("popFunctionControl").isEnabled() || Control("popFunctionChannel").isEnabled());
        Choose("listFunctions", "Start/stop");
        EXPECT_NE(Shown("FunctionDescription"), "");
        Choose("popFunctionControl", 510);
        EXPECT_EQ(Shown("popFunctionControl"), "F10 +F#10 + G10");
        EXPECT_FALSE(Control("popFunctionChannel").isEnabled());
        Choose("popFunctionControl", "ctrl-64");
        Choose("popFunctionChannel", "Channel 2");
        Choose("popSliderControl", "ctrl-7");
    });
    Receive({0xB0, 64, 127});
    Pass(30);
    EXPECT_EQ(Engine(IsPlaying)(), 0);
    Receive({0xB1, 64, 127});
    Pass(30);
    EXPECT_EQ(Engine(IsPlaying)(), 1);
    Receive({0xB0, 7, 10});
    const int32_t slow = Engine(LiveGetTempo)();
    Receive({0xB0, 7, 120});
    EXPECT_GT(Engine(LiveGetTempo)(), slow + 50);
}

TEST_F(Preferences, LetAMidiKeyStartTheBand) {
    const QPointer<MainWindow> before = MainWindow::Find(WindowId::Live);
    InPreferences(live, [] { Choose("PopUserInterfaceType", "MIDI keyboard controller"); });
    Pass(15);
    EXPECT_TRUE(!before && MainWindow::Find(WindowId::Live));
    Keys({36 + 71});
    Pass(30);
    EXPECT_EQ(Engine(IsPlaying)(), 1);
}

TEST_F(Preferences, MakeEveryGridPlayableAndKeepOwnKeys) {
    Engine(LiveSetKeyAction)(16, KeyActionType::Note, 0, 0, 60, 0, 0, -1, "", "", 0, 0, "", "");
    for (int grid = 4; grid >= 0; --grid) {
        InPreferences(live, [grid] {
            Choose("PopUserInterfaceType", "Touch screen and remote");
            Choose("popUIbuttons", grid);
        });
        std::set<QString> labels;
        const KeyShapes shapes = LayOutKeys(LiveUItype, LiveUIbuttons, LiveScale({959, 646}));
        for (int shape = 0; shape < keyCount && shapes.at(shape).IsAvailable; ++shape) {
            const KeyAction key = ReadKeyAction(ShapeToKey(shape, LiveUItype, LiveUIbuttons));
            labels.insert(key.type1 == KeyActionType::Function && key.func == LiveFunctionNumber::StartStop
                              ? "start"
                              : key.KeyLabel);
        }
        for (const char* needed : {"start", "C", "F", "G", "Am", "Dm", "G7"})
            EXPECT_TRUE(labels.contains(needed)) << grid << needed;
        EXPECT_EQ(ReadKeyAction(16).type1, KeyActionType::Note);
    }
    InPreferences(live, [] { Choose("PopUserInterfaceType", "Computer keyboard"); });
    EXPECT_EQ(ReadKeyAction(29).KeyLabel, "Cm");
}

TEST_F(Preferences, MoveAKey) {
    const int space = 49, a = 0;
    InPreferences("Keyboard", [] {
        ASSERT_TRUE(QTest::qWaitForWindowActive(&InFront()));
        Click("KeyCaption43");
        PressKey(space);
        PressKey(a);  // none is selected any more
        EXPECT_EQ(Shown("KeyCaption43"), "Space");
    });
    ASSERT_TRUE(SaveConfiguration(File("moved.cfg")) && LoadConfiguration(File("moved.cfg")));
    InFront().activateWindow();
    Open(WindowId::Live);
    PressKey(space);
    EXPECT_EQ(ChordOf({}), "C");
    PressKey(a);
    Pass(30);
    EXPECT_EQ(Engine(IsPlaying)(), 1);
}

TEST_F(Preferences, LimitTypedNumbers) {
    InPreferences("Sound Control", [] {
        Type("txtCtrlDefault1", "");
        Type("txtCtrlDefault7", "200");
        Type("txtCtrlDefault91", "12.9");
        Type("txtHarmonyVelocityPercentage", "250");
        ShowTab("MIDI Ports");
        Type("txtGmMsb", "300");
        Choose("popSynthCompatibility", "Identical");
    });
    InPreferences("Sound Control", [] {
        QStringList shown;
        for (const char* name : {"txtCtrlDefault1", "txtCtrlDefault7", "txtCtrlDefault91",
                                 "txtHarmonyVelocityPercentage", "txtGmMsb", "popLoudnessCorrection"})
            shown += Shown(name);
        EXPECT_EQ(shown.join(' '), "0 64 12 100 127 Unchanged");
    });
}

TEST_F(Preferences, ChangeTheSoundOfTheStyleAndTheVoiceThatAreThere) {
    Engine(SetVoiceChannel)(0, 0, 2, 0, 0, -1, -1, -1, -1, -1, -1, -1, 0);  // close harmony, no controller set
    Engine(SetVoice)(0);
    InPreferences("Sound Control", [] {
        Type("txtCtrlDefault1", "11");
        Choose("popLoudnessCorrection", "Fixed");
        Type("txtLoudnessVolume", "33");
        Type("txtLoudnessVelocity", "34");
        Type("txtHarmonyVelocityPercentage", "25");
        ShowTab("MIDI Ports");
        Type("txtGmMsb", "121");
    });
    Keys({40, 43, 48});
    Pass(500);
    Keys({72});
    const auto controller = Engine(MidiPortGetController);
    EXPECT_EQ(controller(0, ControllerNumber::Modulation), 11);
    EXPECT_EQ(controller(MidiChannel::Bass, ControllerNumber::Modulation), 11);
    EXPECT_EQ(controller(MidiChannel::Bass, ControllerNumber::Volume), 33);
    EXPECT_EQ(controller(MidiChannel::Bass, ControllerNumber::BankMsb), 121);
    const QString sent = QString::fromStdString(Sent());
    EXPECT_TRUE(sent.contains(QRegularExpression("9a .. 22")) && sent.contains(QRegularExpression("90 .. 14")))
        << sent.toStdString();
}

TEST_F(Preferences, ChooseTheTypeOfMidiFiles) {
    AddEvent(SequenceSlot::Song, 0, MidiStatus::Program, 1);
    for (const int type : {1, 0}) {
        InPreferences("MIDI Files", [type] {
            Choose("popMidiFileType", type);
            EXPECT_EQ(Control("popMidiFileSubType").isVisible(), type == 1);
            EXPECT_TRUE(Shown("popMidiFileSubType").startsWith("Maintain"));
        });
        EXPECT_EQ(SavedBytes().at(9), type);
    }
}

TEST_F(Preferences, KeepThePictureWhenAnotherCannotBeRead) {
    QImage picture(8, 8, QImage::Format_RGB32);
    picture.fill(Qt::red);
    ASSERT_TRUE(picture.save(File("good.png")) && WriteFile("picture", File("bad.png"), "no picture"));
    Boxes.Files = {File("good.png"), File("bad.png")};
    InPreferences("Karaoke", [] {
        Click("btnLoadPicture");
        Click("btnLoadPicture");
    });
    EXPECT_TRUE(Boxes.Take().contains("Unable to load picture " + File("bad.png")));
    EXPECT_EQ(KaraokePictureFileName, File("good.png"));
    EXPECT_FALSE(MainWindow::Find(WindowId::Karaoke));
}

TEST_F(Preferences, ChangeNothingForABackupThatIsNoGood) {
    const QByteArray before = Configuration();
    const QPointer<MainWindow> window = MainWindow::Find(WindowId::Live);
    ASSERT_TRUE(WriteFile("", File("cut.cfg"), before.left(before.size() / 2)) &&
                WriteFile("", File("text.cfg"), "a=1"));
    for (const QString& file : {File("cut.cfg"), File("text.cfg"), fStartFolder + "Files/lumirel.cfg"}) {
        LoadBackup(file);
        EXPECT_TRUE(Boxes.Take().contains("Unable to load configuration " + file));
    }
    LoadBackup({});
    EXPECT_TRUE(window && Configuration() == before);
}

TEST_F(Preferences, AskForAChangedStyleAndKeepTheWindowOfABackup) {
    ASSERT_TRUE(SaveConfiguration(File("live.cfg")));
    Open(WindowId::Sequencer);
    MainWindow::Find(WindowId::Live)->close();
    Engine(SmfSetDirty)(SequenceSlot::OfStyle(CurrentStyleId));
    LoadBackup(File("live.cfg"), {QMessageBox::Yes, QMessageBox::Cancel});
    EXPECT_TRUE(Boxes.Take().endsWith("Style has been changed, do you want to save it?"));
    Boxes.Answers = {QMessageBox::Yes, QMessageBox::No};
    InPreferences("MIDI Ports", [] {
        Click("btnLoad");
        EXPECT_EQ(CurrentWindow, WindowId::Sequencer);
    });
    EXPECT_EQ(Engine(SmfIsDirty)(SequenceSlot::OfStyle(CurrentStyleId)), 0);
}

}  // namespace
