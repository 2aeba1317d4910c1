#include "live/StylePlayer.h"

#include <algorithm>
#include <cmath>
#include <mutex>
#include <system_error>
#include <utility>

#include "play/Clock.h"
#include "sequence/Variety.h"
#include "zephnumbers.h"

namespace {

constexpr int64_t longestSleep = 5'000'000;      // so that whatever is asked is heard soon
constexpr int64_t sleptThrough = 1'000'000'000;  // the computer slept: the time between counts as nothing

/// Whole ticks that have passed; a tick's own time, which is rounded, counts as that tick.
int64_t WholeTick(double tick) { return int64_t(std::floor(tick + 0.001)); }

/// The Main for a chord of this velocity.
int32_t LetterOf(int32_t velocity) { return velocity < 50 ? 0 : velocity < 80 ? 1 : velocity < 105 ? 2 : 3; }

}  // namespace

CStylePlayer::CStylePlayer(const LiveParts& parts, LiveState& state, CMelody& melody, CLiveRecorder& recorder,
                           std::function<void()> styleBegan)
    : parts_(parts),
      state_(state),
      melody_(melody),
      recorder_(recorder),
      styleBegan_(std::move(styleBegan)),
      voicing_(
          CStyleVoicing::User::StylePlayer, parts.styleSound,
          [this](int32_t status, int32_t data1, int32_t data2, bool drums) { Send(status, data1, data2, drums); },
          [this](StyleGroup group, int32_t& key, int32_t& velocity) { Vary(group, key, velocity); }) {}

CStylePlayer::~CStylePlayer() {
    if (thread_.joinable()) thread_.join();
}

// Styles

void CStylePlayer::SetStyle(const LiveStyle& style, When when) {
    if (!running_) return Activate(style);
    next_ = &style;
    switchNow_ = when == When::Now;
}

void CStylePlayer::Refresh(const LiveStyle& style) {
    if (next_ && next_->slot == style.slot) {
        next_ = &style;
    } else if (!style_ || style_->slot == style.slot) {
        Take(style);
        if (running_) SendControlData();
    }
}

void CStylePlayer::SendControlData() {
    if (style_) voicing_.Start(*style_->style, Volumes());
    voiced_ = style_;
    if (entry_ == Entry::None && running_) entry_ = Entry::GoOn;
    melody_.SetVoice(melody_.Voice());
}

void CStylePlayer::Take(const LiveStyle& style) {
    style_ = &style;
    sections_.SetStyle(*style.style);
    const TimeSignature signature = style.style->SignatureAt(0);
    barTicks_ = int64_t{signature.numerator} * 4 * playerQuarter / signature.denominator;
    state_.dashboardChanged = true;
}

void CStylePlayer::Activate(const LiveStyle& style, int64_t tick) {
    Take(style);
    SendControlData();
    recorder_.Style(style, int32_t(tick));
    styleBegan_();
}

// Starting and stopping

void CStylePlayer::Start() {
    if (running_ || !sections_.HasStyle() || !parts_.transport.Begin(0, playerQuarter)) return;
    if (thread_.joinable()) thread_.join();  // its last step was to let go of the transport
    running_ = true;
    begun_ = false;
    bars_ = bar_ = 0;
    barStart_ = 0;
    if (voiced_ != style_) SendControlData();
    entry_ = Entry::None;
    try {
        thread_ = Clock::StartThread([this] { Run(); });
    } catch (const std::system_error&) {
        Finish();
    }
}

void CStylePlayer::Run() {
    for (;;) {
        int64_t wake = over;
        {
            const std::lock_guard lock(state_.lock);
            wake = Step();
            if (wake == over) return Finish();
        }
        Clock::SleepUntil(wake);
    }
}

/// Waits until the keys of the first chord are down. The last of them is the first beat.
bool CStylePlayer::Begin(int64_t now) {
    if (const auto& reading = state_.reader.Waiting(now)) {
        parts_.transport.SetPosition(0, reading->played);
        if (reading->due > now) return false;
    }
    TakeChord(now, 0);
    recorder_.Begin(*style_, sections_.Part());
    voicing_.SetChord(state_.chord, 0);
    begun_ = true;
    sections_.SetRunning(true);
    firstPass_ = true;
    EnterPart(0, 0);
    return true;
}

void CStylePlayer::Finish() {
    if (!begun_) recorder_.Begin(*style_, sections_.Part());  // every start is recorded, however short
    voicing_.SetPart(0, 0, 0);                                // no note, no pedal and no bent wheel stays
    if (bassVaries_) Send(OnChannel(MidiStatus::Program, MidiChannel::Bass), bassProgram_, 0, false);
    recorder_.End();
    running_ = false;
    sections_.SetRunning(false);
    if (asked_) SetLiveChord(*std::exchange(asked_, {}));
    // A chord under way starts nothing any more.
    if (const auto& reading = state_.reader.Waiting(Clock::Now())) Hear(*state_.reader.Take(reading->due));
    sections_.SelectMain();
    if (next_) Activate(*std::exchange(next_, nullptr));
    parts_.transport.SetTempo(state_.tempo);
    if (parts_.preferences.confirmRestart == 1) state_.paused = true;
    state_.dashboardChanged = true;
    parts_.transport.End();
}

// Chords

void CStylePlayer::SetChord(CChord chord) {
    // The song player has no controls for what the live window may have switched off.
    const bool fromSheet = parts_.window == WindowId::SongPlayer;
    if (!Accept(chord) && !fromSheet) return;
    if (running_) {
        asked_ = chord;
        return;
    }
    SetLiveChord(chord);
    if (fromSheet || MayStart()) Start();
}

void CStylePlayer::FollowKeys() {
    if (running_) return;
    const auto& reading = state_.reader.Waiting(Clock::Now());
    if (!reading) return;
    if (!reading->letGo && MayStart() && !state_.chordFixed) Start();
    if (running_) return;
    if (const auto reading = state_.reader.Take(Clock::Now())) Hear(*reading);
}

bool CStylePlayer::MayStart() const {
    return state_.ChordsWork() && !state_.paused && parts_.window != WindowId::MultiVoices;
}

bool CStylePlayer::Accept(CChord& chord) {
    if (!state_.ChordsWork()) return false;
    if (state_.minorPedal) {
        chord.type = MinorType(chord.type);
        state_.minorPedal = false;
        state_.dashboardChanged = true;
    }
    return true;
}

void CStylePlayer::Hear(const CChordReader::Reading& reading) {
    CChord chord = reading.chord;
    if (state_.chordFixed || !Accept(chord)) return;
    SetLiveChord(chord);
    const bool touched = !reading.letGo && state_.reader.Method() == ChordMethod::FullFingered;
    if (touched && parts_.preferences.touchVariations)
        AskFor([&](Sections& sections) { sections.AskNearestMain(LetterOf(reading.velocity)); });
}

void CStylePlayer::SetLiveChord(const CChord& chord) {
    if (state_.hasChord && state_.chord == chord) return;
    state_.chord = chord;
    state_.hasChord = true;
    state_.dashboardChanged = true;
    melody_.SetChord(chord);
    recorder_.Chord(chord);
}

/// Lets notes wait for a chord whose keys are down already.
void CStylePlayer::AwaitChord(int64_t now) {
    const auto& reading = state_.reader.Waiting(now);
    if (!reading || reading->chord == state_.chord || state_.chordFixed || !state_.ChordsWork()) return;
    voicing_.AwaitChord();
    awaiting_ = true;
}

void CStylePlayer::TakeChord(int64_t now, int64_t tick) {
    const CChord before = state_.chord;
    if (asked_) SetLiveChord(*std::exchange(asked_, {}));
    if (const auto reading = state_.reader.Take(now)) Hear(*reading);
    if (state_.chord == before && (!awaiting_ || state_.reader.Waiting(now))) return;
    voicing_.SetChord(state_.chord, tick);
    awaiting_ = false;
}

// Parts

void CStylePlayer::SelectPart(int32_t part) {
    if (!style_ || !style_->style->HasPart(part)) return;
    sections_.Select(part);
    state_.dashboardChanged = true;
    if (running_ && begun_) entry_ = Entry::Anew;
}

/// What was asked for a moment ago comes first, though the thread hasn't looked yet.
void CStylePlayer::EnterPlanned() {
    if (running_ && begun_ && entry_ == Entry::Anew) EnterOnTheWay(WholeTick(parts_.transport.TickAt(Clock::Now())));
}

/// What is asked for right behind a bar line counts as asked for ahead of it, and a fill begins at once if there is
/// time.
void CStylePlayer::PlanEntry() {
    if (!running_ || !begun_ || sections_.Waiting() == Sections::none) return;
    const double beat = BeatTicks();
    const double place = parts_.transport.TickAt(Clock::Now()) - double(barStart_);
    const bool now = place < beat / 2 || (sections_.FillWaits() && double(barTicks_) - place >= beat);
    if (now && sections_.Waiting() == sections_.Part()) return sections_.Forget();
    entry_ = now ? Entry::Anew : Entry::None;
}

void CStylePlayer::EnterOnTheWay(int64_t tick) {
    const bool anew = entry_ == Entry::Anew;
    entry_ = Entry::None;
    if (anew) {
        sections_.TakeWaiting();
        bar_ = 0;
        firstPass_ = true;
        if (tick - barStart_ >= barTicks_) barStart_ = tick - (tick - barStart_) % barTicks_;  // of another signature
        recorder_.Part(*style_, sections_.Part(), int32_t(tick));
    }
    EnterPart(barStart_ - bar_ * barTicks_, tick);
    if (!anew) return;
    const CStyle& style = *style_->style;
    for (int32_t event = style.FirstAt(styleBarStart_); event != event_; event = style.Next(event))
        TakeTempo(event, int32_t(tick));
}

void CStylePlayer::EnterPart(int64_t start, int64_t tick) {
    voicing_.SetPart(sections_.Part(), start, tick);
    state_.dashboardChanged = true;
    FindEvent(tick);
}

/// The first event of the bar at or behind a place.
void CStylePlayer::FindEvent(int64_t tick) {
    const CStyle& style = *style_->style;
    styleBarStart_ = style.BarStart(style.BarAt(style.FirstTick(sections_.Part())) + bar_);
    const int64_t passed = ((tick - barStart_) * style.ticksPerQuarter + playerQuarter - 1) / playerQuarter;
    event_ = style.FirstAt(styleBarStart_ + passed);
}

/// False when the style ends here.
bool CStylePlayer::EndBar() {
    const int32_t before = sections_.Part();
    const bool partEnds = bar_ + 1 >= style_->style->Part(before).bars;
    barStart_ += barTicks_;
    ++bars_;
    const Sections::Next next = sections_.EndBar(partEnds);
    if (next == Sections::Next::Stop) return false;
    const bool switched = next_;
    if (switched) Activate(*std::exchange(next_, nullptr), barStart_);
    entry_ = Entry::None;  // a part is entered below
    VaryBass();
    if (next == Sections::Next::Part || switched) {
        bar_ = 0;
        firstPass_ = switched || sections_.Part() != before;
        if (firstPass_) recorder_.Part(*style_, sections_.Part(), int32_t(barStart_));
        EnterPart(barStart_, barStart_);
    } else if (next == Sections::Next::SameBar) {
        firstPass_ = false;
        EnterPart(barStart_ - bar_ * barTicks_, barStart_);
    } else {
        ++bar_;
        FindEvent(barStart_);
    }
    return true;
}

// Playing

int64_t CStylePlayer::Step() {
    Transport& transport = parts_.transport;
    if (transport.StopRequested()) return over;
    const int64_t now = Clock::Now();
    if (!begun_ && !Begin(now)) return std::min(now + longestSleep, state_.reader.NextTime());

    const int64_t tick = WholeTick(transport.TickAt(now));
    voicing_.EndDue(tick);
    AwaitChord(now);
    if (std::exchange(switchNow_, false) && next_) {
        Activate(*std::exchange(next_, nullptr), tick);
        entry_ = Entry::Anew;
    }
    if (entry_ != Entry::None) EnterOnTheWay(tick);

    bool chordTaken = false;
    for (double due = NextDue(); transport.TimeOf(due) <= now; due = NextDue()) {
        if (now - transport.TimeOf(due) > sleptThrough) transport.SetPosition(due, now);
        if (due >= double(barStart_ + barTicks_)) {
            if (!EndBar()) return over;
            continue;
        }
        voicing_.EndTick(event_);
        if (!std::exchange(chordTaken, true)) TakeChord(now, tick);
        PlayEvents();
    }
    if (!chordTaken) TakeChord(now, tick);

    const int64_t noteEnd = voicing_.EndDue(tick);
    const double next = std::min(NextDue(), double(noteEnd));
    return std::min({transport.TimeOf(next), state_.reader.NextTime(), now + longestSleep});
}

double CStylePlayer::NextDue() const {
    const double barEnd = double(barStart_ + barTicks_);
    return event_ ? std::min(PlaceOf(event_), barEnd) : barEnd;
}

double CStylePlayer::PlaceOf(int32_t event) const {
    const CStyle& style = *style_->style;
    return double(barStart_) + double(style.At(event).ticks - styleBarStart_) * playerQuarter / style.ticksPerQuarter;
}

/// The events that are due next, but for their note-offs.
void CStylePlayer::PlayEvents() {
    const CStyle& style = *style_->style;
    const int32_t next = voicing_.PlayTick(event_);
    for (; event_ != next; event_ = style.Next(event_)) TakeTempo(event_, int32_t(PlaceOf(event_)));
}

void CStylePlayer::TakeTempo(int32_t event, int32_t tick) {
    const CMidiEvent& tempo = style_->style->At(event);
    if (tempo.status != MetaType::Tempo || !firstPass_ || state_.tempoBlocked) return;
    parts_.transport.SetTempo(tempo.value1, tick);
    recorder_.Tempo(parts_.transport.Tempo());
}

CStylePlayer::Place CStylePlayer::Now() const {
    if (!running_ || !begun_) return {};
    const int64_t place = std::max<int64_t>(parts_.transport.Position() / 1000 - barStart_, 0);
    return {bars_ + int32_t(place / barTicks_), int32_t(place % barTicks_), int32_t(barTicks_), int32_t(BeatTicks())};
}

void CStylePlayer::VolumesChanged() { voicing_.SetVolumes(Volumes()); }

StyleVolumes CStylePlayer::Volumes() const {
    const LiveVolumes& volumes = state_.volumes;
    return {.accompaniment = volumes.accompaniment,
            .drums = volumes.drums,
            .bass = volumes.bass,
            .other = volumes.other,
            .drumsOff = state_.drumsOff,
            .bassOff = state_.bassOff,
            .otherOff = state_.otherOff,
            .asStored = parts_.window == WindowId::StyleEditor};
}

void CStylePlayer::Send(int32_t status, int32_t data1, int32_t data2, bool drums) {
    if (status == OnChannel(MidiStatus::Program, MidiChannel::Bass)) {
        bassProgram_ = data1;
        bassVaries_ = false;
    }
    parts_.out(status, data1, data2, drums);
}

void CStylePlayer::Vary(StyleGroup group, int32_t& key, int32_t& velocity) {
    const auto random = [&] { return int32_t(random_() >> 1); };
    if (state_.velocityVariety) velocity = Variety::Velocity(velocity, state_.velocityVariety, random);
    if (state_.pitchVariety && group == StyleGroup::Other) key = Variety::Key(key, state_.pitchVariety, random);
}

/// At each bar line the bass may change, and else takes its own sound again.
void CStylePlayer::VaryBass() {
    const auto random = [&] { return int32_t(random_() >> 1); };
    const bool varies = state_.bassVariety && Variety::ChangesBass(state_.bassVariety, random);
    if ((!varies && !bassVaries_) || bassProgram_ < 0) return;
    parts_.out(OnChannel(MidiStatus::Program, MidiChannel::Bass), varies ? Variety::BassProgram(random) : bassProgram_,
               0);
    bassVaries_ = varies;
}
