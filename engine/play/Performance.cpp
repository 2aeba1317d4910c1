#include "play/Performance.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "play/Clock.h"
#include "play/MidiOut.h"
#include "play/Transport.h"
#include "ports/MidiPort.h"
#include "zephnumbers.h"

namespace {

constexpr int64_t millisecond = 1'000'000;
constexpr int64_t longestSleep = 5 * millisecond;  // so that a stop, a new tempo and an edit are noticed
constexpr int64_t clickLength = 50 * millisecond;

bool BeginsNote(const CMidiEvent& event) { return IsNoteOn(event.status) && event.value2 > 0; }

/// Program, controller, pressure or wheel.
bool IsChange(const CMidiEvent& event) { return IsChannelMessage(event.status) && !IsNote(event.status); }

bool SetsParameter(int32_t status, int32_t data1) {
    return KindOfStatus(status) == MidiStatus::Controller && ChannelState::IsParameter(size_t(data1));
}

/// Changes that must not be lost while a channel is muted, and that nobody hears then: pedals that go up, parameters,
/// and modes.
bool PassesMute(int32_t status, int32_t data1, int32_t data2) {
    return KindOfStatus(status) == MidiStatus::Controller &&
           ((data1 == ControllerNumber::Pedal && data2 < 64) || data1 >= ControllerNumber::AllSoundOff ||
            SetsParameter(status, data1));
}

uint16_t Bit(int32_t channel) { return uint16_t(1 << channel); }

void SetBit(uint16_t& bits, int32_t channel, bool on) {
    bits = uint16_t(on ? bits | Bit(channel) : bits & ~Bit(channel));
}

}  // namespace

Performance::Performance(const Options& options, const Score& score, Transport& transport, CMidiPort& port,
                         MidiMessageOut& out, const StyleSound& sound, const Mutes& mutes)
    : options_(options),
      score_(&score),
      transport_(transport),
      port_(port),
      out_(out),
      sound_(sound),
      mutes_(mutes),
      ticksPerQuarter_(score.song->ticksPerQuarter) {}

void Performance::Run() noexcept {
    Prepare();
    while (score_->start < score_->end && !transport_.StopRequested()) {
        Listen();
        const int32_t tick = NextTick();
        const int64_t due = transport_.TimeOf(tick), now = Clock::Now();
        if (due > now) {
            reached_ = std::max(reached_, int32_t(transport_.TickAt(now)));
            Clock::SleepUntil(std::min(due, now + longestSleep));
            continue;
        }
        if (now - due > 1000 * millisecond) transport_.SetPosition(tick, now);  // the machine slept: lose nothing
        EndNotes(tick);
        if (tick < score_->end) {
            PlayTick(tick);
            continue;
        }
        if (!options_.repeat) break;
        Repeat();
    }
    Finish();
}

// Starting, going over to another score, and the next pass

void Performance::Prepare() noexcept {
    Listen();
    if (!score_->style) Chase();
    transport_.SetTempo(TempoAtStart());
    transport_.SetPosition(score_->start, Clock::Now());
    Enter(score_->start);
    BeginPass();
}

/// Brings each channel that has notes into the state in which the song has it at the start, wherever play begins. What
/// the song doesn't say comes to rest.
void Performance::Chase() noexcept {
    const CMidiSequence& song = *score_->song;
    uint16_t channels = 0;
    for (int32_t id = song.First(); id; id = song.Next(id))
        if (BeginsNote(song.At(id))) channels |= Bit(ChannelOfStatus(song.At(id).status));
    SendParameters(channels);

    std::array<ChannelState, 16> states;
    for (int32_t id = song.First(); id && song.At(id).ticks < score_->start; id = song.Next(id)) {
        const CMidiEvent& event = song.At(id);
        if (IsChange(event))
            states[size_t(ChannelOfStatus(event.status))].Apply(event.status, event.value1, event.value2);
    }
    for (int32_t channel = 0; channel < 16; ++channel) {
        if (!(channels & Bit(channel))) continue;
        const ChannelState now = port_.State(channel);
        states[size_t(channel)].Settle(now);
        states[size_t(channel)].Complete(now, [&](int32_t kind, int32_t data1, int32_t data2) {
            Change({kind + channel, data1, data2, false, channel});
        });
    }
}

/// Such as the bend range, as the song has set them before the start.
void Performance::SendParameters(uint16_t channels) noexcept {
    const CMidiSequence& song = *score_->song;
    for (int32_t id = song.First(); id && song.At(id).ticks < score_->start; id = song.Next(id)) {
        const CMidiEvent& event = song.At(id);
        StyleMessage message;
        if (!IsChange(event) || !SetsParameter(event.status, event.value1) ||
            !(channels & Bit(ChannelOfStatus(event.status))))
            continue;
        if (Sound(id, message)) Change(message);
    }
}

int32_t Performance::TempoAtStart() const noexcept {
    const CMidiSequence& song = *score_->song;
    int32_t tempo = song.tempo;
    for (int32_t id = song.First(); id && song.At(id).ticks <= score_->start; id = song.Next(id))
        if (song.At(id).status == MetaType::Tempo) tempo = song.At(id).value1;
    return options_.halfTempo ? tempo / 2 : tempo;
}

/// An edit may have given the song other ticks.
void Performance::FollowResolution() noexcept {
    const int32_t before = std::exchange(ticksPerQuarter_, score_->song->ticksPerQuarter);
    if (before == ticksPerQuarter_) return;
    const auto scale = [&](int32_t& tick) {
        tick = int32_t(std::min<int64_t>(int64_t{tick} * ticksPerQuarter_ / before, INT32_MAX));
    };
    transport_.SetResolution(ticksPerQuarter_);
    scale(reached_);
    for (size_t i = 0; i < noteCount_; ++i) scale(notes_[i].end);
}

void Performance::Enter(int32_t tick) noexcept {
    const CMidiSequence& song = *score_->song;
    reached_ = tick - 1;
    event_ = song.FirstAt(tick);
    click_ = song.BarStart(song.BarAt(tick));
    while (click_ < tick) click_ = BeatAfter(click_);
    transport_.SetEnd(std::max(score_->end - 1, score_->start));
}

void Performance::BeginPass() noexcept {
    for (int32_t channel = 0; channel < 16; ++channel) atStart_[size_t(channel)] = State(channel);
    changes_.fill({});
    tempoAtStart_ = transport_.Tempo();
    tempo_ = 0;
    parameters_ = 0;
}

/// The same bar sounds the same in every pass, and the next one begins exactly when the last one has ended.
void Performance::Repeat() noexcept {
    EndNotes(INT32_MAX);
    for (int32_t channel = 0; channel < 16; ++channel) Restore(channel);
    if (parameters_) SendParameters(parameters_);
    transport_.Repeat(score_->start, transport_.TimeOf(score_->end));
    if (tempo_ && transport_.Tempo() == tempo_) transport_.SetTempo(tempoAtStart_, score_->start);
    Enter(score_->start);
    BeginPass();
}

/// The state of a channel as it will be heard, also while it is muted.
ChannelState Performance::State(int32_t channel) const noexcept {
    const ChannelState sent = port_.State(channel);
    ChannelState state = sent;
    withheld_[size_t(channel)].state.Complete(
        sent, [&](int32_t kind, int32_t data1, int32_t data2) { state.Apply(kind, data1, data2); });
    return state;
}

/// Takes back what this pass has changed on a channel, but for what somebody else has changed since.
void Performance::Restore(int32_t channel) noexcept {
    const ChannelState now = State(channel);
    const ChannelState& changes = changes_[size_t(channel)];
    ChannelState wanted = atStart_[size_t(channel)];
    wanted.Settle(now);
    for (size_t i = 0; i < wanted.values.size(); ++i)
        if (changes.values[i] != now.values[i]) wanted.values[i] = -1;
    if (changes.program != now.program) wanted.program = -1;
    wanted.Complete(now, [&](int32_t kind, int32_t data1, int32_t data2) {
        Change({kind + channel, data1, data2, false, withheld_[size_t(channel)].muteChannel});
    });
}

void Performance::Finish() noexcept {
    EndNotes(INT32_MAX);
    for (int32_t channel = 0; channel < 16; ++channel) {
        if (pedals_ & Bit(channel)) out_(MidiStatus::Controller + channel, ControllerNumber::Pedal, 0);
        if (wheels_ & Bit(channel)) out_(MidiStatus::PitchWheel + channel, 0, wheelAtRest);
    }
}

// At each step

/// Takes note of what others have asked for.
void Performance::Listen() noexcept {
    if (release_.exchange(false)) EndNotes(INT32_MAX);
    if (const Score* next = next_.exchange(nullptr)) {
        score_ = next;
        FollowResolution();
        Enter(reached_ + 1);
    }
    for (int32_t channel = 0; channel < 16; ++channel) SetBit(muted_, channel, mutes_[size_t(channel)]);
    for (int32_t channel = 0; channel < 16; ++channel) {
        Withheld& withheld = withheld_[size_t(channel)];
        if (withheld.state == ChannelState() || IsMuted(withheld.muteChannel)) continue;
        withheld.state.Complete(port_.State(channel), [&](int32_t kind, int32_t data1, int32_t data2) {
            Change({kind + channel, data1, data2, false, withheld.muteChannel});
        });
        withheld.state = {};
    }
}

/// The next tick at which there is something to do, if only the end.
int32_t Performance::NextTick() const noexcept {
    int32_t tick = score_->end;
    if (event_) tick = std::min(tick, score_->song->At(event_).ticks);
    if (options_.metronome) tick = std::min(tick, click_);
    for (size_t i = 0; i < noteCount_; ++i) tick = std::min(tick, notes_[i].end);
    return tick;
}

int32_t Performance::BeatAfter(int32_t tick) const noexcept {
    const CMidiSequence& song = *score_->song;
    const BarPosition beat = song.Position(tick);
    return std::min(song.TickOf({beat.bar, beat.beat + 1, 0}), song.BarStart(beat.bar + 1));
}

/// A new tempo counts first, then devices are set up, then notes begin.
void Performance::PlayTick(int32_t tick) noexcept {
    if (options_.metronome && tick == click_) Click();
    const CMidiSequence& song = *score_->song;
    const auto each = [&](auto play) {
        int32_t id = event_;
        for (; id && song.At(id).ticks <= tick; id = song.Next(id)) play(id, song.At(id));
        return id;
    };
    each([&](int32_t, const CMidiEvent& event) {
        if (event.status == MetaType::Tempo) SetTempo(event.value1, tick);
    });
    each([&](int32_t id, const CMidiEvent& event) {
        if (event.status == PseudoEventStatus::SystemExclusive) port_.SysexMessage(song.Details(id).text);
    });
    each([&](int32_t id, const CMidiEvent& event) {
        StyleMessage message;
        if (IsChange(event) && Sound(id, message)) Change(message);
    });
    event_ = each([&](int32_t id, const CMidiEvent& event) {
        if (BeginsNote(event)) PlayNote(id);
    });
    reached_ = tick;
}

void Performance::Click() noexcept {
    const BarPosition beat = score_->song->Position(click_);
    const int32_t end = int32_t(std::lround(transport_.TickAt(transport_.TimeOf(click_) + clickLength)));
    const int32_t next = BeatAfter(click_);
    constexpr int32_t lowWoodBlock = 77, highBongo = 60;
    const int32_t drum = beat.beat == 1 ? lowWoodBlock : highBongo;
    BeginNote({OnChannel(MidiStatus::NoteOn, MidiChannel::Drums), drum, 127, true, MidiChannel::Drums},
              std::min(end, next), 0);
    click_ = next;
}

void Performance::SetTempo(int32_t tempo, int32_t tick) noexcept {
    transport_.SetTempo(options_.halfTempo ? tempo / 2 : tempo, tick);
    tempo_ = transport_.Tempo();
}

// Messages

/// An event as it sounds. False when it is silent.
bool Performance::Sound(int32_t id, StyleMessage& message) const noexcept {
    if (score_->style) return sound_.Message(*score_->style, id, score_->chord, message);
    const CMidiEvent& event = score_->song->At(id);
    message = {event.status, event.value1, event.value2, false, ChannelOfStatus(event.status)};
    return true;
}

void Performance::PlayNote(int32_t id) noexcept {
    const CMidiSequence& song = *score_->song;
    const CMidiEvent& event = song.At(id);
    StyleMessage message;
    if (!Sound(id, message) || IsMuted(message.muteChannel)) return;
    if (event.partner == 0) return BeginNote(message, INT32_MAX, 0);
    const CMidiEvent& noteOff = song.At(event.partner);
    BeginNote(message, std::max(noteOff.ticks, event.ticks + 1), noteOff.value2);  // drums may have no length
}

void Performance::BeginNote(const StyleMessage& message, int32_t end, int32_t release) noexcept {
    const Note note{end, uint8_t(ChannelOfStatus(message.status)), uint8_t(std::clamp(message.data1, 0, 127)),
                    uint8_t(std::clamp(release, 0, 127)), message.drums};
    Note* const last = notes_.data() + noteCount_;
    Note* const same = std::find_if(
        notes_.data(), last, [&](const Note& other) { return other.channel == note.channel && other.key == note.key; });
    if (same != last) {
        EndNote(*same);
        std::copy(same + 1, last, same);
        --noteCount_;
    }
    out_(message.status, note.key, message.data2, note.drums);
    notes_[noteCount_++] = note;
}

/// Ends the notes that are due at a tick.
void Performance::EndNotes(int32_t tick) noexcept {
    size_t left = 0;
    for (size_t i = 0; i < noteCount_; ++i) {
        if (notes_[i].end > tick)
            notes_[left++] = notes_[i];
        else
            EndNote(notes_[i]);
    }
    noteCount_ = left;
}

void Performance::EndNote(const Note& note) noexcept {
    out_(MidiStatus::NoteOff + note.channel, note.key, note.release, note.drums);
}

void Performance::Change(const StyleMessage& message) noexcept {
    const auto [status, data1, data2, drums, muteChannel, damped] = message;
    const int32_t channel = ChannelOfStatus(status), kind = KindOfStatus(status);
    changes_[size_t(channel)].Apply(status, data1, data2);
    withheld_[size_t(channel)].muteChannel = muteChannel;
    if (IsMuted(muteChannel)) {
        withheld_[size_t(channel)].state.Apply(status, data1, data2);
        if (!PassesMute(status, data1, data2)) return;
    }
    out_(status, data1, data2, drums);
    if (SetsParameter(status, data1)) parameters_ |= Bit(channel);
    if (kind == MidiStatus::Controller && data1 == ControllerNumber::Pedal) SetBit(pedals_, channel, data2 >= 64);
    if (kind == MidiStatus::Controller && data1 == ControllerNumber::ResetControllers) SetBit(pedals_, channel, false);
    if (kind == MidiStatus::PitchWheel) SetBit(wheels_, channel, data1 != 0 || data2 != wheelAtRest);
}
