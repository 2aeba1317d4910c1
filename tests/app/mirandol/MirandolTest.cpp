#include <QAction>
#include <QContextMenuEvent>
#include <QFile>
#include <QRegularExpression>
#include <QTest>
#include <QTextBlock>
#include <QTextLayout>
#include <algorithm>
#include <bitset>
#include <set>

#include "ProgramTest.h"
#include "mirandol/Generators.h"
#include "mirandol/MirandolPhone.h"
#include "shared/files/Files.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/play/Edits.h"
#include "shared/program/Program.h"
#include "shared/program/Settings.h"
#include "shell/App.h"
#include "views/eventlist/EventList.h"

using namespace GlobalStuff;

namespace {

constexpr int32_t bar = 2000;  // milliseconds, at tempo 120

struct Loops : ProgramTest {
    Loops() : ProgramTest(EditionCode::Mirandol, UserFolder::Delivered) { Open<MirandolPhone>(); }

    static QString In(const char* control, int row) { return QString("%1(%2)").arg(control).arg(row); }
    static QString Instrument(int row) { return In("popChannelInstrument", row); }
    static bool IsThere(const QString& control) { return Control(control).isVisible(); }
    static int32_t Playing() {
        int32_t playing = 0;
        Engine(MirandolGetPlayingStatus)(&playing, nullptr);
        return playing;
    }

    static void PlayChords(const QString& chords) {
        Click("chkAuto");
        Type("txtChordsSequence", chords);
        Click("btnPlay");
    }

    /// The characters of the chords that are bold.
    static int Played() {
        const auto formats = Control<ChordField>().document()->firstBlock().layout()->formats();
        return formats.isEmpty() ? 0 : formats[0].length;
    }

    static int NotesOfSong() {
        int notes = 0;
        for (const SongEvent& event : EventsOf(SequenceSlot::Song)) notes += event.StartsNote();
        return notes;
    }

    static QByteArray Library() {
        QFile file(File("midiloops.mid"));
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }

    const QString piano = "000 Acoustic Grand Piano: {chord,830,E4-C6,80,70}";
};

TEST_F(Loops, OffersEachRowItsOwnKindAndShowsWhatItPlays) {
    EXPECT_EQ(Control<QComboBox>(Instrument(9)).itemText(1), "drums   {AngelGroove}");
    EXPECT_TRUE(Control<QComboBox>(Instrument(10)).itemText(1).contains("{bass,840,E2-B3,90,80}"));
    EXPECT_EQ(Control<QComboBox>(Instrument(10)).findText(piano), -1);
    EXPECT_FALSE(IsThere(In("btnEdit", 3)));
    Choose(Instrument(3), piano);
    EXPECT_TRUE(IsThere(In("btnEdit", 3)));

    Click("chkVolEdit");
    Choose(Instrument(3), 5);  // the first loop
    EXPECT_EQ(Control<QSlider>(In("sliderVolume", 3)).value(), VolumeOfChannel(3));
    EXPECT_EQ(Engine(SmfIsDirty)(SequenceSlot::Loops), 0);
    Control<QSlider>(In("sliderVolume", 3)).setValue(11);
    EXPECT_EQ(VolumeOfChannel(3), 11);
    Choose(Instrument(3), "None");
    EXPECT_FALSE(IsThere(In("btnEdit", 3)));
}

TEST_F(Loops, FollowsTheAutoConductor) {
    EXPECT_TRUE(Control<QLineEdit>("txtTempo").isReadOnly());
    Control<QSlider>("sliderGeneratorLoops").setValue(0);
    for (const int row : {0, 9}) Click(In("chkAutoInstrument", row));
    Click("btnPlay");
    Pass(100);
    EXPECT_EQ(Control<ChordField>().Text().count('|'), 33);
    EXPECT_GT(Played(), 1);
    EXPECT_TRUE(Shown(Instrument(0)).contains(": {"));
    EXPECT_TRUE(Shown(Instrument(9)).startsWith("drums"));
    EXPECT_EQ(Shown(Instrument(1)), "None");
    EXPECT_TRUE(IsThere(In("btnEdit", 0)));

    Control<QSlider>("sliderGeneratorLoops").setValue(100);
    Click("chkAuto");
    Choose("popBeats", "3");
    Pass(100);
    EXPECT_EQ(Playing(), 1);
}

/// The pitches that go with the last chord of a text, a bit each.
std::bitset<12> ScaleOfLast(const QString& chords) {
    static const QRegularExpression last(R"(([A-G])([#b]?)(\w*)[|!]*$)");
    const QRegularExpressionMatch name = last.match(chords);
    const auto root =
        QString("C D EF G A B").indexOf(name.captured(1)) + (name.captured(2) == "#") - (name.captured(2) == "b");
    const QString type = name.captured(3);
    const std::vector<int> steps = type.startsWith('m') ? std::vector{0, 2, 3, 5, 7, 8, 9, 10}
                                   : type == "7"        ? std::vector{0, 2, 4, 5, 7, 9, 10}
                                                        : std::vector{0, 2, 4, 5, 7, 9, 11};
    std::bitset<12> scale;
    for (const int step : steps) scale.set((root + step) % 12);
    return scale;
}

TEST_F(Loops, PlaysForTenMinutesOnItsOwn) {
    for (int row = 0; row < 16; ++row) Click(In("chkAutoInstrument", row));
    Click("chkRecord");
    Click("btnPlay");
    std::set<QString> choices;
    std::bitset<12> before;
    int outside = 0, sounding = 0, silence = 0;
    const auto listen = [&](std::bitset<12> scale) {
        for (const QByteArray& text : QByteArray::fromStdString(Sent()).split(',')) {
            const QByteArray message = QByteArray::fromHex(text);
            const int status = message.isEmpty() ? 0 : uint8_t(message[0]);
            sounding += IsNoteOn(status) - IsNoteOff(status);
            if (!IsNoteOn(status)) continue;
            silence = 0;
            outside += (status & 15) != MidiChannel::Drums && !scale[message[1] % 12];
        }
    };
    for (int time = 0; time < 600'000; time += 150) {
        Pass(150);
        const std::bitset<12> scale = ScaleOfLast(Control<ChordField>().Text().left(Played()));
        listen(scale | std::exchange(before, scale));
        ASSERT_LT(++silence, 10);
        choices.insert(Shown(Instrument(9)) + Shown(Instrument(0)) + Shown(Instrument(1)));
    }
    Click("btnPlay");
    Pass(15);
    listen(before);
    EXPECT_EQ(outside, 0);
    EXPECT_EQ(sounding, 0);
    EXPECT_GT(choices.size(), 1U);
    EXPECT_GT(NotesOfSong(), 10'000);
}

TEST_F(Loops, MarksPlayedChordsWithoutDisturbingWhoTypes) {
    PlayChords("|C|F|G7|");
    auto& field = Control<ChordField>();
    field.setFocus();
    field.Select(6, 1);
    Pass(bar + 100);
    EXPECT_EQ(Played(), 5);
    EXPECT_EQ(field.textCursor().selectedText(), "7");
    QTest::keyClicks(&field, "m");
    Pass(100);
    EXPECT_EQ(Played(), 0);
    EXPECT_EQ(Playing(), 1);

    QTest::keyClick(&field, Qt::Key_Return);
    Pass(100);
    EXPECT_EQ(field.Text(), "|C|F|Gm|");
    EXPECT_EQ(Shown("btnPlay"), "Play");
    Click("btnPlay");
    EXPECT_EQ(Playing(), 1);
}

TEST_F(Loops, StopsWhateverIsTyped) {
    Choose(Instrument(0), piano);
    Click("chkRecord");
    Click("chkAuto");
    for (const QString& chords : QStringList{"ü€ <b>,,,|||H#x", QString(5000, ','), ""})
        for (const char* tempo : {"0", "9999", "-20", "fast", "99999999999999"}) {
            Type("txtChordsSequence", chords);
            Type("txtTempo", tempo);
            InitSequence();
            Click("btnPlay");
            Pass(300);
            EXPECT_EQ(Playing(), 1);
            Click("btnPlay");
            Pass(30);
            EXPECT_EQ(Playing(), 0);
            const std::string notes = SentNotes();
            EXPECT_EQ(std::count(notes.begin(), notes.end(), '+'), std::count(notes.begin(), notes.end(), '-'));
        }
}

TEST_F(Loops, ARightClickSolos) {
    const auto solo = [](int row) {
        QContextMenuEvent click(QContextMenuEvent::Mouse, {5, 5}, {5, 5});
        QCoreApplication::sendEvent(&Control(In("chkMute", row)), &click);
    };
    Choose(Instrument(0), piano);
    solo(1);
    PlayChords("C");
    Pass(bar);
    EXPECT_EQ(SentNotes(), "");
    solo(1);
    Pass(bar);
    EXPECT_NE(SentNotes(), "");
    EXPECT_FALSE(Control<QCheckBox>(In("chkMute", 15)).isChecked());
}

TEST_F(Loops, EditsAndDeletesANoteGenerator) {
    for (const int row : {0, 1}) Choose(Instrument(row), piano);
    const auto edit = [] { Click(In("btnEdit", 0)); };
    InDialog(edit, [] {
        RunEventLoop();  // the dialog gets the keyboard
        Type("txtPatch", "4");
        EXPECT_EQ(DefinitionOfChannel(1).program, 4);
        Click("btnCancel");
    });
    EXPECT_EQ(Shown(Instrument(1)), piano);
    InDialog(edit, [] {
        Choose("popType", "arpeggio");
        Type("txtVolume", "12.9");
        Click("btnOK");
    });
    EXPECT_EQ(Shown(Instrument(1)), "000 Acoustic Grand Piano: {arp,rnd,830,E4-C6,12,70}");

    PlayChords("C");
    InDialog(edit, [] { Click("btnDelete"); });
    EXPECT_EQ(Shown(Instrument(1)), "None");
    Pass(100);
    Pass(bar);
    SentNotes();
    Pass(bar);
    EXPECT_EQ(SentNotes(), "");
}

TEST_F(Loops, AllChannelsThatShareAGeneratorFollowIt) {
    const auto edit = [] { Click(In("btnEdit", 0)); };
    const auto last = [](const std::string& sent, const std::string& kind) {
        return sent.substr(sent.rfind(kind) + kind.size(), 2);
    };
    for (const int row : {0, 1}) Choose(Instrument(row), piano);
    InDialog(edit, [&] {
        RunEventLoop();
        Type("txtPatch", "4");
        EXPECT_EQ(last(Sent(), "c1 "), "04");
        Type("txtVolume", "16");
        Click("btnCancel");
    });
    const std::string sent = Sent();
    EXPECT_EQ(last(sent, "c1 "), "00");
    EXPECT_EQ(last(sent, "b1 07 "), "50");

    Click("chkVolEdit");
    Control<QSlider>(In("sliderVolume", 0)).setValue(17);
    EXPECT_EQ(Control<QSlider>(In("sliderVolume", 1)).value(), 17);
    EXPECT_EQ(last(Sent(), "b1 07 "), "11");

    InDialog(edit, [] {
        Choose("popType", "bass");
        Click("btnOK");
    });
    EXPECT_EQ(Shown(Instrument(1)), "000 Acoustic Grand Piano: {bass,830,E4-C6,17,70}");
    EXPECT_EQ(Control<QComboBox>(Instrument(2)).findText(Shown(Instrument(1))), -1);
}

TEST_F(Loops, NothingIsPastedIntoTheConductorsFields) {
    for (const char* field : {"txtTempo", "txtChordsSequence"}) {
        Control(field).setFocus();
        App::Instance().Menus.EnableItems();
        EXPECT_TRUE(App::Instance().Menus.Item("EditCopy")->isEnabled());
        EXPECT_FALSE(App::Instance().Menus.Item("EditPaste")->isEnabled());
    }
}

TEST_F(Loops, NewGeneratorsAreThereAfterARestart) {
    const size_t drums = PercussionEntries().size();
    InDialog([] { Click("btnNewPercussion"); }, [] { Click("btnCancel"); });
    EXPECT_EQ(PercussionEntries().size(), drums);
    InDialog([] { Click("btnNewNoteGenerator"); }, [] { Click("btnOK"); });
    InDialog([] { Click("btnNewPercussion"); },
             [] {
                 Choose("popDrumNote", 27);
                 Click("btnOK");
             });
    for (const int slot : {0, 7}) Choose(In("popPercussion", slot), "27 High Q [050,90]");
    for (const char* button : {"btnOK", "btnCancel"})
        InDialog([] { Click(In("btnEditPercussion", 0)); },
                 [&] {
                     Type("txtVelocity", button == QString("btnOK") ? "33" : "44");
                     Click(button);
                 });
    EXPECT_EQ(Shown(In("popPercussion", 7)), "27 High Q [050,33]");

    ASSERT_TRUE(SaveConfiguration(File("kept.cfg")));
    Engine(ObjectsClose)();
    Engine(ObjectsInit)(EditionCode::Mirandol);
    ASSERT_TRUE(LoadConfiguration(File("kept.cfg")));
    EXPECT_EQ(PercussionEntries()[1].text, "27 High Q [050,33]");
    EXPECT_EQ(InstrumentEntries()[1].text, "000 Acoustic Grand Piano: {arp,rnd,050,C3-C6,90,90}");
}

TEST_F(Loops, ClosingStopsAndKeepsTheArrangement) {
    Choose(Instrument(5), piano);
    PlayChords("|Am|");
    Open(WindowId::Sequencer);
    MirandolPhone::Window()->close();
    Pass(100);
    EXPECT_EQ(Playing(), 0);
    EXPECT_EQ(windowsOpenCount, 1);
    Open<MirandolPhone>();
    EXPECT_EQ(windowsOpenCount, 2);
    EXPECT_EQ(Shown(Instrument(5)), piano);
    EXPECT_EQ(Control<ChordField>().Text(), "|Am|");
    EXPECT_EQ(Shown("btnPlay"), "Play");
}

TEST_F(Loops, ATakeBecomesTheSongAfterTheOldOneWasOfferedForSaving) {
    OpenedMidiFile = File("song.mid");
    AddEvent(SequenceSlot::Song, 0, MidiStatus::Controller, 1, 1);
    Choose(Instrument(0), piano);
    Click("chkRecord");
    Boxes.Answers = {QMessageBox::Cancel, QMessageBox::No};
    PlayChords("C");
    EXPECT_EQ(Playing(), 0);
    Click("btnPlay");
    Boxes.Take();
    Pass(bar);
    Click("btnPlay");
    EXPECT_EQ(Boxes.Take(), "");
    EXPECT_GE(NotesOfSong(), 3);
    EXPECT_EQ(OpenedMidiFile, "");
    EXPECT_EQ(Engine(SmfIsDirty)(SequenceSlot::Song), 1);
}

TEST_F(Loops, AQuitAsksAboutATakeThatWasBegunWhilePlaying) {
    Choose(Instrument(0), piano);
    PlayChords("C");
    Pass(100);
    Click("chkRecord");
    Pass(bar);
    Boxes.Answers = {QMessageBox::Yes};  // and no name
    EXPECT_FALSE(MayQuit());
    EXPECT_TRUE(Boxes.Take().startsWith("Sequence has been changed"));
    EXPECT_GE(NotesOfSong(), 3);
}

TEST_F(Loops, AnEditedLoopIsHeardAtOnceAndOfferedForSaving) {
    const QByteArray delivered = Library();
    Choose(Instrument(9), "drums   {BossaNova}");
    PlayChords("C");
    Click(In("btnEdit", 9));
    EXPECT_EQ(Shown("popIncludeChannels"), "10");
    EXPECT_EQ(Control<EventList>().CursorTicks() / 1920, 5) << "the empty bar ahead of the loop";
    Sent();
    EditSong([] { AddEvent(CurrentSeqId, 6 * 1920 + 480, 0x99, 1, 99); });
    ShowAndSendSong();
    Pass(600);
    const std::string sent = Sent();
    EXPECT_NE(sent.find("99 01 63"), sent.npos);
    EXPECT_EQ(sent.find("c0 "), sent.npos);

    Open<MirandolPhone>();
    EXPECT_EQ(MainWindow::Find(WindowId::EventList), nullptr);
    EXPECT_EQ(CurrentSeqId, SequenceSlot::Song);
    EXPECT_EQ(Playing(), 1);
    Click(In("btnEdit", 9));
    Boxes.Files = {File("copy.mid")};
    RunMenuItem("FileSaveMidiFileAs");
    Boxes.Take();
    Boxes.Answers = {QMessageBox::Cancel, QMessageBox::Yes};
    EXPECT_FALSE(MayQuit());
    EXPECT_EQ(Boxes.Take(), "MIDI loops have been changed, do you want to save them?");
    EXPECT_EQ(Library(), delivered);
    EXPECT_TRUE(MayQuit());
    Boxes.Take();
    EXPECT_NE(Library(), delivered);
    EXPECT_GT(Library().size(), delivered.size() / 2);
}

TEST_F(Loops, GetsItsInstrumentsBackAfterASong) {
    AddEvent(SequenceSlot::Song, 0, MidiStatus::Program, 9);
    Choose(Instrument(0), piano);
    PlayChords("C");
    Open(WindowId::EventList);
    Click("btnPlay");
    Pass(2 * bar + 100);
    const std::string sent = Sent();
    ASSERT_NE(sent.find("c0 09"), sent.npos);
    EXPECT_EQ(sent.substr(sent.rfind("c0 "), 5), "c0 00");
}

TEST_F(Loops, ALibraryThatWasReadInPartIsKeptWhenItIsSaved) {
    const QByteArray damaged = Library().chopped(100);
    ASSERT_TRUE(WriteFile("MIDI file", OpenedMidiLoops, damaged));
    ASSERT_TRUE(LoadMidiFile(OpenedMidiLoops, SequenceSlot::Loops));
    EXPECT_TRUE(Boxes.Take().contains("is damaged"));
    ASSERT_TRUE(SaveMidiFile(OpenedMidiLoops, SequenceSlot::Loops));
    EXPECT_NE(Library(), damaged);
    EXPECT_EQ(ReadFile("MIDI file", OpenedMidiLoops + ".damaged"), damaged);
}

TEST_F(Loops, NoSongIsSavedOverTheLibrary) {
    const QByteArray delivered = Library();
    ASSERT_TRUE(SaveMidiFile(File("song.mid"), SequenceSlot::Song));
    Choose(Instrument(9), 1);
    Click(In("btnEdit", 9));
    Boxes.Files = {File("song.mid")};
    RunMenuItem("FileOpenMidiFile");
    RunMenuItem("FileSaveMidiFile");
    EXPECT_FALSE(SaveMidiFile(File("midiloops.mid"), SequenceSlot::Song));
    Boxes.Take();
    EXPECT_EQ(Library(), delivered);
    Open<MirandolPhone>();
    EXPECT_EQ(Shown(Instrument(9)), "drums   {AngelGroove}");
}

struct WithoutLoops : ProgramTest {
    WithoutLoops() : ProgramTest(EditionCode::Mirandol) {}
};

TEST_F(WithoutLoops, ThePercussionStillPlays) {
    Open<MirandolPhone>();
    Click("chkAutoInstrument(0)");
    Choose("popPercussion(0)", 1);
    Click("btnPlay");
    Pass(100);
    EXPECT_NE(SentNotes(), "");
    Click("btnPlay");
    EXPECT_TRUE(MayQuit());
}

}  // namespace
