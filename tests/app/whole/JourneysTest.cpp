// A musician's ways through several windows. Each ends in a file that is opened again.

#include <QPrintDialog>
#include <QPrinter>
#include <QTest>
#include <algorithm>

#include "ProgramTest.h"
#include "karaoke/TapEditor.h"
#include "sequencer/roll/PianoRoll.h"
#include "sequencer/staff/Staff.h"
#include "shared/files/Files.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/program/Settings.h"
#include "style/wizard/RunWizard.h"
#include "views/eventlist/EventList.h"
#include "views/lyrics/Karaoke.h"
#include "views/strips/ChannelStrips.h"

using namespace GlobalStuff;

namespace {

constexpr int keyA = 0, keyF = 3, keySpace = 49;

/// The keys of a song's notes in their order; channel -1 is any.
std::vector<int32_t> Keys(int32_t channel = -1, int32_t slot = CurrentSeqId) {
    std::vector<int32_t> keys;
    for (const SongEvent& event : EventsOf(slot))
        if (event.StartsNote() && (channel < 0 || event.Channel() == channel)) keys.push_back(event.value1);
    return keys;
}

struct Journey : ProgramTest {
    explicit Journey(int32_t edition = EditionCode::Tavrolo) : ProgramTest(edition, UserFolder::Delivered) {}

    void WithFile(const QString& item, const QString& name) {
        Boxes.Files = {File(name)};
        RunMenuItem(item);
        EXPECT_FALSE(Boxes.Take().contains("Unable")) << item.toStdString();
    }

    void SaveAndOpenAgain(const QString& name) {
        WithFile("FileSaveMidiFileAs", name);
        RunMenuItem("FileNewMidiFile");
        EXPECT_TRUE(Keys().empty());
        WithFile("FileOpenMidiFile", name);
    }

    static void PlayLive() {
        for (const int chord : {keyA, keyF}) {
            PressKey(chord);
            Pass(4000);
        }
        PressKey(keySpace);
        Pass(600);
    }
};

struct JourneyInMirandol : Journey {
    JourneyInMirandol() : Journey(EditionCode::Mirandol) {}
};

}  // namespace

TEST_F(Journey, APerformanceIsRecordedCorrectedTransposedAndPrinted) {
    constexpr int32_t bass = 10;
    Open(WindowId::Live);
    Click("chkRecord");
    PlayLive();
    Boxes.Files = {File("gig.mid")};
    ASSERT_TRUE(InDialogOf("FileSaveRecording", "btnSave"));

    Open(WindowId::PianoRoll);
    WithFile("FileOpenMidiFile", "gig.mid");
    const size_t played = Keys(bass).size();
    ASSERT_GT(played, 4U);
    MainWindow::Find(WindowId::PianoRoll)->ShowChannel(bass, 1);
    Choose("popRollMode", "Delete");
    Click(Control<PianoRoll>(), PianoRoll::NoteAt(0).value().place.center());
    EXPECT_EQ(Keys(bass).size(), played - 1);

    Open(WindowId::Staff).ShowChannel(bass, 1);
    Choose("popStaffMode", "Insert");
    Choose("popStaffLength", 3);
    for (int y = 10; y < 200 && Keys(bass).size() < played; y += 10) Click(Control<Staff>(), {300, y});
    std::vector<int32_t> corrected = Keys(bass);
    ASSERT_EQ(corrected.size(), played);

    ASSERT_TRUE(InDialogOf("EditTranspose", "popSemitones=2;btnOK"));
    InDialog([] { RunMenuItem("FilePrint"); },
             [] {
                 auto& dialog = dynamic_cast<QPrintDialog&>(InFront());
                 dialog.printer()->setOutputFileName(File("gig.pdf"));
                 dialog.done(QDialog::Accepted);
             });
    EXPECT_TRUE(ReadFile("sheet", File("gig.pdf")).value_or("").contains("/Type /Page\n"));

    SaveAndOpenAgain("gig in D.mid");
    for (int32_t& key : corrected) key += 2;
    EXPECT_EQ(Keys(bass), corrected);
}

TEST_F(Journey, ASheetIsExportedSungGivenOtherWordsAndImported) {
    Open(WindowId::SongPlayer);
    Boxes.Files = {File("Styles/Ballad.sty")};
    Click("btnStyle");
    Type("txtTempo", "120");
    Type("txtSong", ".C       |G7      |C       |\r morning  has      broken\r");
    WithFile("FileSaveSongAs", "morning.sng");
    WithFile("FileExportMidiFile", "morning.mid");

    KaraokeMode = LyricsMode::ChordsAndLyrics;
    Open(WindowId::Karaoke);
    WithFile("FileOpenMidiFile", "morning.mid");
    QString sung;
    for (const CKaraokeText& text : Control<Karaoke>().Layout().KaraokeText) sung += text.Text;
    EXPECT_EQ(sung.simplified(), "morning has broken");
    RunMenuItem("EditRemoveLyrics");
    KaraokeMode = LyricsMode::Words;
    auto& editor = Control<TapEditor>();
    editor.SetText("evening is falling\r");
    Click("btnPlay");
    for (int tap = 0; tap < 3; ++tap) {
        Pass(tap == 0 ? 300 : 2000);
        QTest::keyClick(&editor, Qt::Key_Space);
    }
    Click("btnPlay");
    WithFile("FileSaveMidiFileAs", "evening.mid");

    Open(WindowId::SongPlayer);
    WithFile("FileImportMidiFile", "evening.mid");
    WithFile("FileSaveSongAs", "evening.sng");
    RunMenuItem("FileNewSong");
    WithFile("FileOpenSong", "evening.sng");
    EXPECT_EQ(Shown("txtSong").replace(QRegularExpression(R"([.|,]|\{.\})"), " ").simplified(),
              "C G7 C evening is falling");
}

TEST_F(Journey, ASongBecomesAStyleForTheLiveBandAndTheArranger) {
    constexpr int32_t whistle = 71;
    const auto whistles = [&] { return std::ranges::count(Keys(MidiChannel::Drums), whistle); };
    Open(WindowId::StyleEditor);
    Boxes.Files = {File("MIDI files/Jingle Bells.mid")};
    ASSERT_TRUE(RunWizard("optMidiFile", [] { Click("btnOK"); }));

    auto& strips = Control<SeqView>();
    const QPoint events = strips.PlaceOf({MidiChannel::Drums, SeqElementType::Events}).center();
    Click(strips, events);
    QContextMenuEvent rightClick(QContextMenuEvent::Mouse, events, strips.mapToGlobal(events));
    InDialog([&] { QApplication::sendEvent(&strips, &rightClick); }, [] { ChooseItem("Event List"); });
    auto& list = Control<EventList>();
    ASSERT_TRUE(QTest::qWaitForWindowActive(list.window()));
    int row = 1;
    while (row < list.EventCount() && list.CellText(row, EventList::Type) != "Note") ++row;
    for (int click = 0; click < 2; ++click) Click(list, list.CellPlace(row, EventList::Value1).center());
    Type("txtEdit", "B5");
    EXPECT_EQ(whistles(), 1);
    Open(WindowId::StyleEditor);
    WithFile("FileSaveStyleFileAs", "Styles/Sleigh.sty");

    Open(WindowId::Live);
    WithFile("FileOpenStyleFile", "Styles/Sleigh.sty");
    Sent();
    PlayLive();
    EXPECT_NE(Sent().find("99 47"), std::string::npos);

    Open(WindowId::Arranger);
    RunMenuItem("FileNewMidiFile");
    Boxes.Files = {File("Styles/Sleigh.sty")};
    ASSERT_TRUE(InDialog([] { Click(Control("Arranger"), {5, 5}); }, "txtChords=F;btnStyle;Part=Main A;btnOK"));
    Click("btnGenerate");
    SaveAndOpenAgain("sleigh.mid");
    EXPECT_GE(whistles(), 1);
}

TEST_F(JourneyInMirandol, LoopsAreRecordedAndTweaked) {
    Open(WindowId::Mirandol);
    Choose("popChannelInstrument(0)", 1);
    Click("chkRecord");
    Click("btnPlay");
    Pass(6000);
    Click("btnPlay");

    Open(WindowId::Sequencer);
    const std::vector<int32_t> take = Keys(0);
    ASSERT_FALSE(take.empty());
    ASSERT_TRUE(Keys(15).empty());
    InDialogOf("EditTweak", "popNewChannel=16;btnStart");
    SaveAndOpenAgain("take.mid");
    EXPECT_TRUE(Keys(0).empty());
    EXPECT_TRUE(std::ranges::is_permutation(Keys(15), take));
}
