#include <QRegularExpression>

#include "ProgramTest.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/Channels.h"
#include "shared/music/StyleTracks.h"
#include "shared/play/Transport.h"
#include "shared/program/MainWindows.h"
#include "shared/program/Settings.h"

using namespace GlobalStuff;

namespace {

struct Channels : ProgramTest {
    /// What a send gives on one channel, behind the number of all messages: "96: b0 07 64 c0 05".
    static std::string SentTo(int32_t channel) {
        Sent();
        SequencerSendChannels();
        const QStringList messages = QString::fromStdString(Sent()).split(", ", Qt::SkipEmptyParts);
        const QStringList own = messages.filter(QRegularExpression("^." + QString::number(channel, 16)));
        return std::to_string(messages.size()) + ": " + own.join(' ').toStdString();
    }
};

}  // namespace

TEST_F(Channels, GetWhatIsInForceAtABar) {
    constexpr int32_t bar = 4 * 480;  // ticks of a new song's bars
    AddEvent(0, 0, 178, 0, 8);
    AddEvent(0, 0, 194, 5, 0);
    AddEvent(0, 10, 194, 6, 0);
    AddEvent(0, 2 * bar, 178, 7, 33);
    AddEvent(0, 2 * bar + 1, 178, 10, 44);
    AddEvent(0, 0, 146, 60, 90);
    AddEvent(0, 480, 146, 60, 0);
    AddEvent(0, 490, 130, 60, 64);
    AddEvent(0, 0, 5, 0, 0);
    AddEvent(0, 9 * bar, 178, 64, 127);

    SequencerSetBar(2);
    EXPECT_EQ(SeqChannel[2].Events, 7);
    EXPECT_EQ(SentTo(2), "97: b2 00 08 c2 06 b2 01 00 b2 07 21 b2 0a 40 b2 5b 28 b2 5d 00");
    EXPECT_EQ(SentTo(3), "97: c3 00 b3 01 00 b3 07 64 b3 0a 40 b3 5b 28 b3 5d 00");
    SequencerSetBar(1);
    EXPECT_EQ(SeqChannel[2].VolEventId, 0);

    // An event that has gone counts as none.
    SequencerSetBar(2);
    Engine(SmfInit)(0);
    EXPECT_EQ(SentTo(2), "97: b2 00 00 c2 00 b2 01 00 b2 07 64 b2 0a 40 b2 5b 28 b2 5d 00");

    SequencerRecording = true;
    EXPECT_EQ(SentTo(2), "0: ");
    SequencerRecording = false;
}

TEST_F(Channels, OfAStyleAreThoseOfItsCurrentPart) {
    Engine(SmfInit)(100);
    Engine(StylePartAdd)(0, "Main A", 1, 0, false, false);
    Engine(StylePartAdd)(0, "Main B", 1, 0, false, false);
    CurrentWindow = WindowId::StyleEditor;
    EditedPart = {.PartNr = 2, .PartOffset = 2, .PartLength = 1};
    constexpr int32_t bar = 4 * 480;
    const int32_t volume = AddEvent(100, 0, 176, 7, 50);
    AddEvent(100, bar, 144, 60, 90);
    AddEvent(100, 2 * bar, 144, 60, 90);
    AddEvent(100, 2 * bar + 1, 176, 7, 99);
    SequencerSetBar(1);
    EXPECT_EQ(SeqChannel[0].VolEventId, volume);
    EXPECT_EQ(SeqChannel[0].Events, 2);
}

TEST_F(Channels, ShareTracksInTheSimpleView) {
    EXPECT_EQ(SimpleChanToTrack(3, 12), 12);
    EXPECT_EQ(SimpleTrackToChan(0, 5), 5);
    EXPECT_FALSE(IsAlternate(7));

    Engine(SmfInit)(100);
    Engine(StylePartAdd)(0, "Main A", 1, 0, false, false);
    CTrack track{.PartNr = 1, .TrackNr = 3, .DestChan = 10};
    track.SetTrack();
    AddEvent(100, 4 * 480, 147, 60, 90);
    Engine(StyleSimplifyPrepare)(0, 1);
    CurrentWindow = WindowId::StyleEditor;
    EditedPart.bSimple = true;
    EXPECT_EQ(SimpleChanToTrack(-1, 10), 3);
    EXPECT_EQ(SimpleTrackToChan(-1, 3), 10);
    EXPECT_EQ(SimpleChanToTrack(-1, 4), -1);
    EXPECT_EQ(SimpleTrackToChan(-1, 4), -1);
    Engine(StyleSimplifyPrepare)(0, 0);
}

TEST_F(Channels, KeepTheSettingsOfStyleTracks) {
    Engine(SmfInit)(100);
    Engine(StylePartAdd)(0, "Main A", 1, 0, false, false);
    CTrack written{.PartNr = 1, .TrackNr = 3, .Name = "Bass", .Editable = true, .DestChan = 10};
    written.NoteMute = {true, false, true};
    written.ChordMute[0] = written.ChordMute[33] = true;
    written.ChordNote = 4;
    written.ChordType = written.Ntr = written.Ntt = written.RetriggerRule = 1;
    written.HighKey = 6;
    written.NoteLowLimit = 20;
    written.NoteHighLimit = 60;
    written.SetTrack();

    CTrack read;
    read.GetTrack(0, 1, 3);
    EXPECT_EQ(read.Name, "Bass");
    EXPECT_TRUE(read.Editable);
    EXPECT_EQ(read.NoteMute, written.NoteMute);
    EXPECT_EQ(read.ChordMute, written.ChordMute);
    EXPECT_EQ(read.ChordNote, 4);
    EXPECT_EQ(read.NoteHighLimit, 60);
    EXPECT_EQ(read.DestChan, 10);
    StyleTrackDefault(0, 1, 3);
    read.GetTrack(0, 1, 3);
    EXPECT_EQ(read.HighKey, 6);

    read.GetTrack(0, 1, 5);
    EXPECT_EQ(read.DestChan, -1);
    EXPECT_EQ(read.HighKey, -1);
    StyleTrackDefault(0, 1, 5);
    read.GetTrack(0, 1, 5);
    EXPECT_GE(read.DestChan, 0);
}

TEST_F(Channels, LoseTheBankOfAnotherSongButForTheDrums) {
    for (const int32_t channel : {2, 9})
        Engine(MidiPortSendShort)(MidiStatus::Controller + channel, ControllerNumber::BankLsb, 5);
    EXPECT_TRUE(SentTo(2).starts_with("97: b2 20 00 c2 00"));
    EXPECT_TRUE(SentTo(9).starts_with("96: c9 00"));
}

TEST_F(Channels, LeaveTheNextBarsInstrumentAlone) {
    const int32_t first = AddEvent(0, 0, MidiStatus::Program, 5);
    const int32_t next = AddEvent(0, 4 * 480, MidiStatus::Program, 6);
    SequencerSetBar(1);
    EXPECT_EQ(SeqChannel[0].PatchEventId, first);
    SequencerSetBar(2);
    EXPECT_EQ(SeqChannel[0].PatchEventId, next);
}
