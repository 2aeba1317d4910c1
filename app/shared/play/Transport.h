#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <thread>

// Stopping, and the timers that follow what plays.

class PushButton;

namespace GlobalStuff {

/// Something done every 15 ms while it is on. A tick never waits, never runs the event loop and never asks the user
/// anything; what must do so is handed to AfterTicks.
class Ticker {
public:
    /// place: names it in the log.
    explicit Ticker(const char* place, std::function<void()> tick = {});
    ~Ticker();
    Ticker(const Ticker&) = delete;
    Ticker& operator=(const Ticker&) = delete;

    void Run();

    bool Enabled = false;
    std::function<void()> Tick;

private:
    const char* place_;
};

/// Start and stop the timer behind all tickers.
void StartTickers();
void StopTickers();

/// What that timer does: a tick of each one that is on. None while the progress window is open.
void RunTickers();

/// Runs the work from the event loop, in the order of the calls.
void AfterTicks(const char* place, std::function<void()> work);

extern Ticker KeyboardPoll;
extern Ticker SequencerPlay;  // follows the song in all open windows
inline Ticker StyleEditorPlay{"CStyleEditorPlay"};
inline Ticker MirandolPlay{"CMirandolPlay"};
inline Ticker CrvPlay{"CCrvPlay"};
inline Ticker CrvPlayUnstructured{"CCrvPlayUnstructured"};

// Each is true from the first tick of its follower to the end of its last one.
inline bool bSequencerPlaying = false;
inline bool bStylePlaying = false;
inline bool bCrvPlaying = false;

inline bool bPlaylistPlaying = false;    // the karaoke window goes on to the next song of its list
inline bool bPaused = false;             // the karaoke window repeats the current bar, muted
inline bool SequencerRecording = false;  // the song that plays records a take
inline bool StyleRecording = false;      // the style part that plays records a take
inline int32_t StyleRecordedEvents = 0;  // 1 when the last stop ended such a take, and it holds something
inline int32_t SaveCurrentStyleId = -1;  // the edited style, while another one is listened to
inline int32_t playbar = 0;              // the bar that plays, 0 for none

inline int64_t StopPlayingAndWaitTime = -1000;  // when JustStopped began to be true, in milliseconds of Now()

/// Milliseconds of a steady clock. Tests put their own here.
extern int64_t (*Now)();

/// What a play button had started was stopped less than half a second ago: play buttons ignore a click then, which may
/// have been meant for "Stop". Behind the live band a click on "Play" counts, also the one that brings its window to
/// the front and so stops the band.
bool JustStopped();

/// Stops whatever plays. When it returns, the engine is silent and all windows show it. Every command that changes a
/// song, a style or the window begins with it.
void StopPlayingAndWait();

/// What the play buttons of all song views do. "Play" starts the song at a bar, behind thruBar it ends (0: at its end);
/// "Stop" stops it. record and metronome are SmfPlay's, and come from the sequencer window only.
void PlayButtonAction(const PushButton& button, int32_t fromBar, int32_t thruBar, bool loop, bool halfSpeed,
                      int32_t record = 0, bool metronome = false);

/// How the stop lets a millisecond pass. Tests move the engine's clock instead.
inline void (*WaitAMillisecond)() = [] { std::this_thread::sleep_for(std::chrono::milliseconds(1)); };

}  // namespace GlobalStuff
