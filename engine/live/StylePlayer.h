#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <random>
#include <thread>

#include "live/LiveParts.h"
#include "live/LiveRecorder.h"
#include "live/LiveState.h"
#include "live/Melody.h"
#include "live/Sections.h"
#include "style/StyleVoicing.h"

/// Plays the active style to the musician's chords, on a thread of its own. Everything is called with the lock of the
/// live state held; the thread holds it while it plays what is due, and sleeps without it.
class CStylePlayer {
public:
    /// `styleBegan` applies what waits for a style that has become active.
    CStylePlayer(const LiveParts& parts, LiveState& state, CMelody& melody, CLiveRecorder& recorder,
                 std::function<void()> styleBegan);

    /// Without the lock; the transport must be closed.
    ~CStylePlayer();

    // Styles. They live until neither Uses them nor the recorder has them to write

    enum class When { Now, NextBar };  // while the player rests always now

    void SetStyle(const LiveStyle& style, When when);
    void Refresh(const LiveStyle& style);  ///< the active or waiting style was edited
    const LiveStyle* Style() const { return style_; }
    const LiveStyle* NextStyle() const { return next_ ? next_ : style_; }
    bool Uses(const LiveStyle& style) const { return &style == style_ || &style == next_ || &style == voiced_; }

    /// Sends the style's and the melody's instruments.
    void SendControlData();

    // Playing

    /// Begins with the current part, if there is a style and nothing else plays.
    void Start();
    bool IsRunning() const { return running_; }

    /// Asks for another part, with a function that calls the sections.
    template <class Ask>
    void AskFor(Ask ask) {
        EnterPlanned();
        const int32_t waited = sections_.Waiting();
        ask(sections_);
        if (sections_.Waiting() != waited) PlanEntry();
        state_.dashboardChanged = true;
    }
    void SelectPart(int32_t part);  ///< at once
    const Sections& Parts() const { return sections_; }

    /// A chord as if from the keyboard: moved by the minor pedal, ignored when there are no chords. Starts the player.
    void SetChord(CChord chord);

    /// Takes the keyboard's chord while no thread does. Starts the player.
    void FollowKeys();

    void VolumesChanged();

    /// Where the style is, in ticks of a 480th of a quarter note. All 0 while it rests.
    struct Place {
        int32_t bar = 0;   // since the start
        int32_t tick = 0;  // within the bar
        int32_t barTicks = 0, beatTicks = 0;
    };
    Place Now() const;

private:
    static constexpr int64_t over = -1;
    enum class Entry { None, GoOn, Anew };

    void Run();
    int64_t Step();
    bool Begin(int64_t now);
    void Finish();

    bool MayStart() const;
    bool Accept(CChord& chord);
    void Hear(const CChordReader::Reading& reading);
    void SetLiveChord(const CChord& chord);
    void AwaitChord(int64_t now);
    void TakeChord(int64_t now, int64_t tick);

    void Take(const LiveStyle& style);
    void Activate(const LiveStyle& style, int64_t tick = 0);
    void EnterPlanned();
    void PlanEntry();
    void EnterOnTheWay(int64_t tick);
    void EnterPart(int64_t start, int64_t tick);
    void FindEvent(int64_t tick);
    bool EndBar();

    double BeatTicks() const { return 4.0 * playerQuarter / style_->style->SignatureAt(0).denominator; }
    double PlaceOf(int32_t event) const;
    double NextDue() const;
    void PlayEvents();
    void TakeTempo(int32_t event, int32_t tick);

    void Send(int32_t status, int32_t data1, int32_t data2, bool drums);
    void Vary(StyleGroup group, int32_t& key, int32_t& velocity);
    void VaryBass();
    StyleVolumes Volumes() const;

    const LiveParts& parts_;
    LiveState& state_;
    CMelody& melody_;
    CLiveRecorder& recorder_;
    std::function<void()> styleBegan_;
    CStyleVoicing voicing_;
    Sections sections_;
    std::thread thread_;

    const LiveStyle* style_ = nullptr;
    const LiveStyle* next_ = nullptr;  // waits for a bar line, or for the next step:
    bool switchNow_ = false;
    const LiveStyle* voiced_ = nullptr;  // known to the voicing

    bool running_ = false;
    bool begun_ = false;           // not while the keys of the first chord are still going down
    std::optional<CChord> asked_;  // by a key of the program, for the next step
    bool awaiting_ = false;        // the voicing waits for a chord
    Entry entry_ = Entry::None;    // of the part, in the next step, on the same place in its bar
    bool firstPass_ = false;       // of the part: its tempo counts

    // Places since the start, in ticks of a 480th of a quarter note
    int64_t barStart_ = 0, barTicks_ = int64_t{4} * playerQuarter;
    int32_t bars_ = 0;           // since the start
    int32_t bar_ = 0;            // of the part, from 0
    int32_t styleBarStart_ = 0;  // the same bar in the style's own ticks
    int32_t event_ = 0;          // the next one, 0 none

    int32_t bassProgram_ = -1;  // that the style wants
    bool bassVaries_ = false;
    std::minstd_rand random_;
};
