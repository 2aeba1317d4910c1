#include <QTimer>

#include "ProgramTest.h"
#include "platform/Controls.h"
#include "shared/play/Transport.h"
#include "shared/program/Command.h"
#include "shared/program/Log.h"
#include "shared/program/MainWindows.h"
#include "shell/App.h"

using namespace GlobalStuff;

namespace {

struct Transport : ProgramTest {
    ~Transport() override {
        StyleEditorPlay.Enabled = bStylePlaying = false;
        StyleEditorPlay.Tick = styleTick;
    }

    std::function<void()> styleTick = StyleEditorPlay.Tick;
};

/// Writes down what it is told of a song.
struct View : MainWindow {
    View() : MainWindow(WindowId::Sequencer) {}
    ~View() override { CloseForReopening(); }
    void FollowSong(const SongPosition& position) override {
        if (position.newBeat) told += position.time + ' ';
        if (broken) throw std::out_of_range("view");
    }
    void FollowChannels(const SongChanges& changes) override {
        for (const auto& [key, down] : changes.pianoKeys) told += QString(down ? "+%1 " : "-%1 ").arg(key);
        if (changes.controllers[2][1]) told += "volume ";
    }
    void SongStarts(int32_t fromBar) override { told += QString("start at %1 ").arg(fromBar); }
    void SongEnded() override { told += "end"; }
    QString told;
    bool broken = false;
};

/// Two bars: a note on the piano's channel, a volume on channel 3 in the second bar.
void WriteSong() {
    Engine(SmfInit)(0);
    int32_t ticksPerQuarter = 0;
    Engine(SmfGetTimesig)(0, nullptr, nullptr, &ticksPerQuarter);
    AddEvent(0, 0, 144, 60, 100);
    AddEvent(0, ticksPerQuarter, 128, 60, 0);
    AddEvent(0, 4 * ticksPerQuarter, 176 + 2, 7, 90);
    AddEvent(0, 8 * ticksPerQuarter - 1, 144, 62, 0);
}

}  // namespace

TEST_F(Transport, ViewsFollowASongToItsEnd) {
    View view;
    WriteSong();
    view.told.clear();
    Engine(SmfPlay)(0, 1, 0, 0, 0, 0, 0);
    SequencerPlay.Enabled = true;
    Pass(1000);
    EXPECT_TRUE(bSequencerPlaying);
    EXPECT_EQ(playbar, 1);
    Pass(5000);
    EXPECT_EQ(view.told, "+39 1:01 -39 1:02 1:03 1:04 volume 2:01 2:02 2:03 2:04 end");
    EXPECT_FALSE(bSequencerPlaying || SequencerPlay.Enabled);
    EXPECT_EQ(playbar, 0);
}

TEST_F(Transport, ARepeatedBarEndsTheNotesThatCrossItsEnd) {
    View view;
    Engine(SmfInit)(0);
    Engine(SmfAddEventNoPointer)(0, 960, 144, 60, 100, 0, "");
    Engine(SmfAddEventNoPointer)(0, 2400, 128, 60, 0, 0, "");
    Engine(SmfPlay)(0, 1, 1, 1, 0, 0, 0);
    SequencerPlay.Enabled = true;
    view.told.clear();
    Pass(3300);
    EXPECT_EQ(view.told, "1:01 1:02 +39 1:03 1:04 -39 1:01 1:02 +39 1:03 ");
    StopPlayingAndWait();
}

TEST_F(Transport, APlayButtonPlaysAndStops) {
    View view;
    WriteSong();
    view.told.clear();
    GlobalStuff::SetWindow(1);
    PushButton button("Play");
    PlayButtonAction(button, 2, 0, false, false);
    Pass(30);
    EXPECT_EQ(view.told, "start at 2 -39 volume 2:01 ");
    PlayButtonAction(button, 1, 0, false, false);  // something plays already
    button.SetCaption("Stop");
    PlayButtonAction(button, 1, 0, false, false);
    EXPECT_EQ(view.told, "start at 2 -39 volume 2:01 end");
    EXPECT_EQ(Engine(IsPlaying)(), 0);
}

TEST_F(Transport, ARecordingThatEndsByItselfIsKept) {
    View view;
    WriteSong();
    GlobalStuff::SetWindow(1);
    Engine(MidiPortSetMidiInOpen)(0, 1);
    PlayButtonAction(PushButton("Play"), 1, 1, false, false, 1);
    Pass(500);
    Receive({0x90, 64, 100});
    Pass(300);
    Receive({0x80, 64, 0});
    Pass(5000);
    EXPECT_FALSE(SequencerRecording || bSequencerPlaying);
    int taken = 0;
    for (const SongEvent& event : EventsOf(SequenceSlot::Song)) taken += event.StartsNote() && event.value1 == 64;
    EXPECT_EQ(taken, 1);
}

TEST_F(Transport, AStopEndsTheSongEvenIfAViewFails) {
    View view;
    WriteSong();
    view.broken = true;
    Engine(SmfPlay)(0, 1, 0, 1, 0, 0, 0);
    SequencerPlay.Enabled = true;
    EXPECT_NE(FailuresIn([] { Pass(100); }), "");
    const int64_t start = Now();
    FailuresIn(StopPlayingAndWait);
    EXPECT_EQ(Engine(IsPlaying)(), 0);
    EXPECT_TRUE(view.told.endsWith("end"));
    EXPECT_LT(Now() - start, 50);
}

TEST_F(Transport, EveryMenuCommandEndsOrLeavesASongThatCanBeStopped) {
    QTimer closer;  // whatever a command asks is cancelled
    closer.callOnTimeout([] {
        if (QWidget* question = QApplication::activeModalWidget()) question->close();
    });
    closer.start(1);
    for (const QString& item : App::Instance().Menus.ItemNames()) {
        if (item == "FileQuit" || item.startsWith("Help")) continue;
        for (int32_t window = 1; window <= 11; ++window) {
            CurrentWindow = window;
            const Command* command = Command::Find(item);
            if (!command) continue;
            WriteSong();
            PlayButtonAction(PushButton("Play"), 1, 1, true, false);
            Pass(100);
            const int64_t start = Now();
            command->Run();
            StopPlayingAndWait();
            EXPECT_LT(Now() - start, 50) << item.toStdString() << " in window " << window;
            EXPECT_FALSE(Engine(IsPlaying)() || bSequencerPlaying);
        }
    }
}

TEST_F(Transport, StopLetsFollowersFinishAndEndsAPause) {
    int ticks = 0;
    bStylePlaying = StyleEditorPlay.Enabled = bPlaylistPlaying = bPaused = true;
    Engine(SetChannelMute)(9, 1);
    StyleEditorPlay.Tick = [&ticks] {
        if (++ticks == 3) StyleEditorPlay.Enabled = bStylePlaying = false;
    };
    StopPlayingAndWait();
    EXPECT_EQ(ticks, 3);
    EXPECT_FALSE(bPlaylistPlaying || bPaused);
    EXPECT_EQ(Engine(GetChannelMute)(9), 0);
    EXPECT_TRUE(JustStopped());
}

TEST_F(Transport, StopGivesUpOnAFollowerThatNeverEnds) {
    const int64_t start = Now();
    const int32_t lines = ErrorCount;
    bStylePlaying = StyleEditorPlay.Enabled = true;
    StopPlayingAndWait();
    EXPECT_EQ(Now() - start, 5000);
    EXPECT_EQ(ErrorCount, lines + 1);
}
