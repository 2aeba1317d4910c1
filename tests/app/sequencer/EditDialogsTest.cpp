#include "ProgramTest.h"
#include "shared/files/Files.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/StyleTracks.h"

using namespace GlobalStuff;

namespace {

/// A note on channel 1 in bar 1, one on channel 10 and a volume in bar 2, a chord and a lyric.
struct EditDialogs : ProgramTest {
    EditDialogs() {
        Open(WindowId::Sequencer);
        Add(0, PseudoEventStatus::Chord, 0, 0);
        Add(130, MidiStatus::NoteOn, 60, 100);
        Add(230, MidiStatus::NoteOff, 60, 0);
        Add(1920, MidiStatus::Controller, 7, 127);
        Add(2000, MidiStatus::NoteOn + 9, 36, 64);
        Add(2100, MidiStatus::NoteOff + 9, 36, 0);
        Add(2400, MetaType::Lyric, 0, 0);
        EXPECT_TRUE(SaveMidiFile(File("song.mid"), 0) && LoadMidiFile(File("song.mid"), 0));
    }

    static void Add(int32_t ticks, int32_t status, int32_t value1, int32_t value2) {
        Engine(SmfAddEventNoPointer)(0, ticks, status, value1, value2, status < 0 ? -1 : 0, "la");
    }

    /// "tick:channel:value:value" for channel messages but note-offs.
    static QString Song(int32_t slot = 0) {
        QStringList events;
        for (const SongEvent& event : EventsOf(slot)) {
            const QString at = QString::number(event.ticks) + ':';
            if (event.status == PseudoEventStatus::Chord) events << at + "root" + QString::number(event.value1);
            if (event.status == MetaType::Lyric) events << at + "la";
            if (IsChannelMessage(event.status) && !event.EndsNote())
                events << at + QString("%1:%2:%3").arg(event.Channel() + 1).arg(event.value1).arg(event.value2);
        }
        return events.join(' ');
    }
};

}  // namespace

TEST_F(EditDialogs, DoWhatTheirFieldsSayAsOneStep) {
    const struct {
        const char *item, *steps, *song;
    } cases[] = {
        {"EditQuantize", "", "0:root0 240:1:60:100 1920:1:7:127 1920:10:36:64 2400:la"},
        {"EditQuantize", "txtThru=1;popResolution=Sixteenth",
         "0:root0 120:1:60:100 1920:1:7:127 2000:10:36:64 2400:la"},
        {"EditTranspose", "popSemitones=-2", "0:root10 130:1:58:100 1920:1:7:127 2000:10:36:64 2400:la"},
        {"EditTranspose", "popSemitones=3;chkChords=0;chkChannel0=0;chkChannel9=1",
         "0:root0 130:1:60:100 1920:1:7:127 2000:10:39:64 2400:la"},
        {"EditAdjust", "", "0:root0 130:1:60:100 1920:1:7:127 2000:10:36:64 2400:la"},
        {"EditAdjust", "txtFrom1=40;txtThru1=100;txtFrom=2", "0:root0 130:1:60:100 1920:1:7:100 2000:10:36:70 2400:la"},
        {"EditAdjust", "txtThru1=50;btnIncludeNone;chkChannel0=1;chkControllers=1;popControllerType=7",
         "0:root0 130:1:60:100 1920:1:7:50 2000:10:36:64 2400:la"},
        {"EditChannels", "popNewChannel0=10;popNewChannel9=2",
         "0:root0 130:10:60:100 1920:10:7:127 2000:2:36:64 2400:la"},
        {"EditSlide", "PopChannel=10;txtTicks=25x", "0:root0 130:1:60:100 1920:1:7:127 2025:10:36:64 2400:la"},
        {"EditSlide", "PopType=Lyrics;txtTicks=-100.7", "0:root0 130:1:60:100 1920:1:7:127 2000:10:36:64 2300:la"},
        {"EditDelete", "txtBar1=1;txtBar2=1", "0:1:7:127 80:10:36:64 480:la"},
        {"EditDelete", "", ""},
        {"EditInsert", "txtBar1=2;txtBar2=2", "0:root0 130:1:60:100 5760:1:7:127 5840:10:36:64 6240:la"},
        {"EditClear", "txtBar1=1;txtBar2=1", "1920:1:7:127 2000:10:36:64 2400:la"},
        {"EditCutEvents", "", "0:root0 1920:1:7:127 2400:la"},
        {"EditCutEvents", "btnIncludeAll;txtFrom=2;txtThru=1;popControllerType=8", "0:root0 130:1:60:100 1920:1:7:127"},
        {"EditPasteEvents", "txtBar=3;popChannel=5",
         "0:root0 130:1:60:100 1920:1:7:127 2000:10:36:64 2400:la 3920:5:36:64 4320:la"},
        {"EditHumanize", "popPitch=10;popStart=1;txtFrom=2", "0:root0 130:1:60:100 1920:1:7:127 2000:10:36:64 2400:la"},
        {"EditProcessBarTriggers", "chkSnap=0", "0:root0 130:1:60:100 1920:1:7:127 4240:la"},
    };
    const QByteArray before = SavedBytes();
    for (const auto& edit : cases) {
        SCOPED_TRACE(std::string(edit.item) + ' ' + edit.steps);
        EXPECT_TRUE(InDialogOf(edit.item, QString(edit.steps) + ";btnCancel"));
        EXPECT_EQ(SavedBytes(), before);
        EXPECT_EQ(UndoName(), "");
        EXPECT_TRUE(InDialogOf(edit.item, QString(edit.steps) + ";btnOK"));
        EXPECT_EQ(Song(), edit.song);
        Engine(SmfUndo)(0);
        EXPECT_EQ(SavedBytes(), before);
        EXPECT_EQ(UndoName(), "");
    }
}

TEST_F(EditDialogs, SayWhatTheyCannotDoAndStayOpen) {
    EXPECT_FALSE(InDialogOf("EditCopyEvents", "txtFrom=;btnOK"));
    EXPECT_EQ(Boxes.Take(), "Bar from and bar thru must be specified");
    EXPECT_EQ(ClipBoardId, -1);
    EXPECT_TRUE(InDialogOf("EditCopyEvents", "btnIncludeNone;btnOK"));
    EXPECT_FALSE(InDialogOf("EditPasteEvents", "btnOK"));
    EXPECT_EQ(Boxes.Take(), "There is nothing to paste.");
    EXPECT_EQ(UndoName(), "");
}

TEST_F(EditDialogs, ImportOnlyAFileThatCouldBeLoaded) {
    Boxes.Files = {File("song.mid")};
    EXPECT_TRUE(InDialogOf("EditImport", "txtBar=3;btnOK"));
    EXPECT_TRUE(Song().endsWith("2400:la 3840:root0 3970:1:60:100 5760:1:7:127 5840:10:36:64 6240:la"));
    ASSERT_TRUE(WriteFile("file", File("text.mid"), "no music"));
    Boxes.Files = {File("text.mid")};
    EXPECT_FALSE(OpensDialog([] { RunMenuItem("EditImport"); }));
    EXPECT_TRUE(Boxes.Take().contains("not a MIDI file"));
}

TEST_F(EditDialogs, ACutBeginsWithWhatTheEventListShows) {
    Open(WindowId::EventList);
    Choose("popIncludeTypes", "Controllers");
    Choose("popIncludeChannels", "1");
    InDialogOf("EditCutEvents", "btnOK");
    EXPECT_EQ(Song(), "0:root0 2000:10:36:64 2400:la");
}

TEST_F(EditDialogs, PasteIntoTheTrackThatPlaysTheChosenChannelOfAStyle) {
    InDialogOf("EditCopyEvents", "btnOK");
    const int32_t style = SequenceSlot::OfStyle(CurrentStyleId = 0);
    Engine(SmfInit)(style);
    Engine(StylePartAdd)(0, "Main A", 2, 0, false, false);
    Open(WindowId::StyleEditor);
    for (const int32_t part : {0, 1})  // track 12 plays another channel, and none plays channel 12
        for (int32_t track = 0; track < 16; ++track)
            CTrack{.PartNr = part, .TrackNr = track, .DestChan = track == 11 ? 12 : -1}.SetTrack();
    const QString empty = Song(style);
    Engine(StyleSaveUndo)(0, "Before");

    EditedPart = {.PartNr = 0, .TrackNr = 11, .bSimple = true};
    EXPECT_FALSE(OpensDialog([] { RunMenuItem("TrackPasteEvents"); }));
    EXPECT_EQ(Boxes.Take(), "Add a variation first");
    EditedPart.PartNr = 1;
    EXPECT_FALSE(InDialogOf("TrackPasteEvents", "txtBar=0;btnOK"));
    EXPECT_TRUE(Boxes.Take().startsWith("Bar must be 1-"));
    EXPECT_EQ(UndoName(style), "Before");

    EXPECT_TRUE(InDialogOf("TrackPasteEvents", "btnOK"));
    EXPECT_EQ(UndoName(style), "Paste Track (Variation Main A, Track 12)");
    EXPECT_TRUE(Song(style).contains("2050:1:60:100")) << Song(style).toStdString();
    EXPECT_TRUE(InDialogOf("TrackQuantize", "btnOK"));
    EXPECT_EQ(UndoName(style), "Quantize (Main A,Track 12)");
    EXPECT_TRUE(Song(style).contains("2160:1:60:100"));
    EXPECT_TRUE(InDialogOf("TrackCutEvents", "btnOK"));
    EXPECT_EQ(Song(style), empty);
    EXPECT_EQ(ClipBoardId, style);
    EXPECT_EQ(SimpleChanToTrack(1, 11), 0);
    for (int step = 0; step < 3; ++step) Engine(SmfUndo)(style);
    EXPECT_EQ(UndoName(style), "Before");
}
