// The loop generator's player.

#include <algorithm>
#include <cstdio>
#include <mutex>
#include <system_error>

#include "play/Clock.h"
#include "tools/MirandolPhone.h"
#include "zephnumbers.h"

namespace {

constexpr int64_t betweenPasses = 1'000'000, sleptThrough = 1'000'000'000;  // nanoseconds
constexpr double ticksPerBeat = BeatCount::beatTicks, nanosecondsPerMinute = 60e9;
constexpr double rounding = 0.001;  // ticks that a sum of many passes may lack
constexpr CChord cMajor{0, 0, -1};

/// Loops are recorded over C major; the bass takes a chord's own bass note.
const CStyleTrack* Following(const MidiLoop& loop) {
    static const auto track = [](int32_t ntt) {
        return CStyleTrack{
            .sourceType = ChordType::Major, .ntr = CStyleTrack::RootTransposed, .ntt = ntt, .highKey = 6};
    };
    static const CStyleTrack melody = track(CStyleTrack::Melody), bass = track(CStyleTrack::Bass);
    if (loop.IsDrums()) return nullptr;
    return loop.channel == MidiChannel::Bass ? &bass : &melody;
}

/// The place of one of the items that fit, each as likely; -1 when none does.
int32_t DrawPlace(const auto& items, zeph::Random& random, auto fits) {
    int32_t drawn = -1, fitting = 0;
    for (size_t place = 0; place < items.size(); ++place)
        if (fits(items[place]) && zeph::Draw(random, ++fitting) == 0) drawn = int32_t(place);
    return drawn;
}

}  // namespace

// Starting and stopping

void CMirandolPhone::Start() {
    Halt();
    {
        const std::lock_guard lock(lock_);
        DropTake();
        random_.seed(uint32_t(Clock::Now()));
        if (arrangement_.autoConductor) Compose();
        reader_.Restart();
        beats_ = {};
        repeats_ = 0;
        chord_ = cMajor;
        tick_ = 0;
        place_ = 0;
        time_ = Clock::Now();
        for (int32_t channel = 0; channel < 16; ++channel) {
            channels_[size_t(channel)].generator = {};
            if (channels_[size_t(channel)].waits)
                TakeNext(channel);
            else
                SetUp(channel);
        }
        stop_ = false;
        playing_ = true;
    }
    try {
        thread_ = Clock::StartThread([this] { Run(); });
    } catch (const std::system_error& failure) {
        playing_ = false;
        std::printf("ERROR; return code from pthread_create() is %d\n", failure.code().value());
    }
}

void CMirandolPhone::Halt() {
    stop_ = true;
    while (playing_) Clock::SleepUntil(Clock::Now() + betweenPasses);
    if (thread_.joinable()) thread_.join();
}

int32_t CMirandolPhone::Position() const {
    const std::lock_guard lock(lock_);
    return reader_.Position();
}

void CMirandolPhone::Compose() {
    sheet_.Compose(random_);
    arrangement_.tempo = 50 + zeph::Draw(random_, 100);
    for (int32_t channel = 0; channel < 16; ++channel)
        if (channels_[size_t(channel)].autoInstrument) ChooseByChance(channel);
}

/// A channel that is offered only loops, or only note generators, gets one of those.
void CMirandolPhone::ChooseByChance(int32_t channel) {
    const int32_t loop =
        DrawPlace(loops_, random_, [=](const auto& one) { return ChannelTakesLoop(channel, one->channel); });
    const int32_t instrument = DrawPlace(instruments_, random_, [=](const CInstrument& one) {
        return one.id >= 0 && ChannelTakesGenerator(channel, one.type);
    });
    if (loop < 0 && instrument < 0) return;
    const bool takesLoop = loop >= 0 && (instrument < 0 || zeph::Draw(random_, 100) < arrangement_.balance);
    Channel& chosen = channels_[size_t(channel)];
    const Choices drawn =
        takesLoop ? Choices{loops_[size_t(loop)], loop, nothing} : Choices{nullptr, nothing, instrument};
    if (drawn == chosen.Wanted()) return;  // it keeps the volume that the user has given it
    chosen.next = drawn;                   // frees nothing: the list holds every loop that a channel has
    chosen.waits = true;
    chosen.volume = takesLoop ? chosen.next.loop->volume : -1;
}

void CMirandolPhone::Run() {
    while (Pass()) Clock::SleepUntil(Clock::Now() + betweenPasses);
}

/// Plays what has fallen due. False when it was the last pass.
bool CMirandolPhone::Pass() {
    const std::lock_guard lock(lock_);
    if (stop_) return Finish(), false;
    const int64_t now = Clock::Now(), passed = now - std::exchange(time_, now);
    output_.MoveTo(int64_t(place_ + rounding), Tempo());
    if (passed <= sleptThrough) place_ += double(passed) * Tempo() * ticksPerBeat / nanosecondsPerMinute;
    for (int64_t next = NextTick(); double(next) <= place_ + rounding; next = NextTick()) {
        tick_ = next;
        output_.MoveTo(tick_, Tempo());
        PlayTick();
    }
    output_.MoveTo(int64_t(place_ + rounding), Tempo());
    return true;
}

void CMirandolPhone::Finish() {
    for (int32_t channel = 0; channel < 16; ++channel) {
        EndNotes(channel);
        if (channels_[size_t(channel)].waits) TakeNext(channel);
    }
    for (Slot& slot : slots_)
        if (slot.waits) TakeNext(slot);
    output_.End();
    stop_ = false;
    playing_ = false;
}

// Time

BeatCount::Meter CMirandolPhone::Meter() const {
    return {std::clamp(arrangement_.beatsPerBar, 1, 99),
            std::clamp(arrangement_.ticksPerBeat, 1, BeatCount::beatTicks)};
}

int32_t CMirandolPhone::Tempo() const { return std::clamp(arrangement_.tempo, 0, 1000); }

int64_t CMirandolPhone::NextTick() const {
    int64_t next = std::min(beats_.Next(Meter()), notes_.NextEnd());
    for (const Channel& channel : channels_) next = std::min(next, LoopDue(channel));
    return next;
}

void CMirandolPhone::PlayTick() {
    notes_.EndDue(tick_);
    const bool isStep = beats_.Next(Meter()) <= tick_;
    if (isStep) {
        beats_.Step(Meter());
        if (beats_.IsBar()) BeginBar();
        TakeChords();
    }
    PlayLoops();
    if (!isStep) return;
    PlayGenerators();
    PlayDrums();
}

void CMirandolPhone::BeginBar() {
    if (reader_.IsAtEnd() && ++repeats_ % 3 == 0 && arrangement_.autoConductor) {
        Compose();
        reader_.Restart();
    }
    for (int32_t i = 0; i < 16; ++i) {
        Channel& channel = channels_[size_t(i)];
        if (channel.waits) TakeNext(i);
        if (!channel.now.loop) continue;
        channel.loopBar = int32_t(beats_.Bar() % channel.now.loop->bars);
        channel.loopStart = tick_;
        SeekLoop(channel, tick_);
    }
    for (Slot& slot : slots_)
        if (slot.waits) TakeNext(slot);
    reader_.BeginBar();
    if (arrangement_.record) RecordBar();
}

void CMirandolPhone::RecordBar() {
    output_.MoveTo(tick_, Tempo());
    if (!output_.Records()) {
        output_.Begin();
        notes_.AddToTake();
    }
    output_.Add(LoopOutput::Entry::bar, Meter().beatsPerBar);
}

void CMirandolPhone::TakeChords() {
    const auto [beats, steps] = Meter();
    const auto chord = reader_.Take(beats_.StepInBar(Meter()), beats, steps);
    if (!chord || *chord == chord_) return;
    chord_ = *chord;
    notes_.SetChord(chord_);
    const uint32_t pitches = chord_.Pitches();
    for (int32_t channel = 0; channel < 16; ++channel)
        if (notes_.Has([&](const HeldNotes::Note& note) {
                return note.channel == channel && note.player == HeldNotes::Player::Generator &&
                       !(pitches >> note.key % 12 & 1);
            }))
            unfit_ |= 1U << channel;
}

// Loops

/// The next event of the loop's bar at or behind a tick.
void CMirandolPhone::SeekLoop(Channel& channel, int64_t tick) {
    if (!channel.now.loop) return;
    const auto& events = channel.now.loop->events;
    const int64_t place = int64_t{channel.loopBar} * channel.now.loop->barTicks + tick - channel.loopStart;
    const auto next = std::ranges::lower_bound(events, place, {}, &MidiLoop::Event::tick);
    channel.loopEvent = size_t(next - events.begin());
}

/// When the next event comes, or else the bar begins again, within a longer one.
int64_t CMirandolPhone::LoopDue(const Channel& channel) const {
    if (!channel.now.loop) return INT64_MAX;
    const MidiLoop& loop = *channel.now.loop;
    int64_t offset = loop.barTicks;
    if (channel.loopEvent < loop.events.size())
        offset = std::min(offset, loop.events[channel.loopEvent].tick - int64_t{channel.loopBar} * loop.barTicks);
    return channel.loopStart + offset;
}

void CMirandolPhone::PlayLoops() {
    for (int32_t i = 0; i < 16; ++i) {
        Channel& channel = channels_[size_t(i)];
        while (LoopDue(channel) <= tick_) {
            const MidiLoop& loop = *channel.now.loop;
            if (LoopDue(channel) == channel.loopStart + loop.barTicks) {
                channel.loopStart += loop.barTicks;
                SeekLoop(channel, channel.loopStart);
                continue;
            }
            const MidiLoop::Event& event = loop.events[channel.loopEvent++];
            const CStyleTrack* following = Following(loop);
            const bool hasKey = event.kind <= MidiStatus::KeyPressure;
            const int32_t key = hasKey && following ? following->Key(event.data1, chord_, 0) : event.data1;
            if (event.kind != MidiStatus::NoteOn) {
                output_.Send(event.kind | i, key, event.data2);
            } else if (!channel.mute) {
                notes_.Strike({.channel = i,
                               .key = key,
                               .velocity = event.data2,
                               .end = tick_ + event.length,
                               .player = HeldNotes::Player::Loop,
                               .pattern = event.data1,
                               .following = following});
            }
        }
    }
}

// Chance

/// A bar is a beat too, and each is a step.
bool CMirandolPhone::Happens(const auto& generator) {
    return (beats_.IsBar() && zeph::ChanceResult(generator.barFrequency, random_)) ||
           (beats_.IsBeat() && zeph::ChanceResult(generator.beatFrequency, random_)) ||
           zeph::ChanceResult(generator.tickFrequency, random_);
}

void CMirandolPhone::PlayGenerators() {
    const uint32_t unfit = std::exchange(unfit_, 0);
    for (int32_t i = 0; i < 16; ++i) {
        Channel& channel = channels_[size_t(i)];
        if (channel.now.instrument < 0 || i == MidiChannel::Drums) continue;
        const CInstrument& instrument = instruments_[size_t(channel.now.instrument)];
        if (!Happens(instrument) && !(unfit >> i & 1)) continue;
        notes_.EndIf([=](const HeldNotes::Note& note) { return note.channel == i; });
        for (const int32_t key : channel.generator.Next(instrument, chord_, random_))
            if (instrument.velocity > 0 && !channel.mute)
                notes_.Strike({.channel = i,
                               .key = key,
                               .velocity = instrument.velocity,
                               .end = HeldNotes::open,
                               .player = HeldNotes::Player::Generator});
    }
}

void CMirandolPhone::PlayDrums() {
    for (const Slot& slot : slots_) {
        if (slot.now < 0) continue;
        const CPercussion& drum = percussions_[size_t(slot.now)];
        if (Happens(drum) && drum.velocity > 0 && !channels_[MidiChannel::Drums].mute)
            notes_.Strike({.channel = MidiChannel::Drums,
                           .key = std::clamp(drum.drumNote, 0, 127),
                           .velocity = drum.velocity,
                           .end = beats_.Next(Meter()),
                           .player = HeldNotes::Player::Drum});
    }
}
