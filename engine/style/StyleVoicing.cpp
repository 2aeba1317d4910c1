#include "style/StyleVoicing.h"

#include <algorithm>
#include <array>
#include <utility>

#include "ports/ChannelState.h"
#include "zephnumbers.h"

using namespace ControllerNumber;

namespace {

// in the player's ticks
constexpr int64_t thirtySecond = playerQuarter / 8, sixteenth = playerQuarter / 4, never = INT64_MAX / 2;

/// A note of the pattern, from its beginning to its end. It may be silent for a while.
struct Note {
    int32_t id;
    uint8_t track, channel, pattern;
    StyleGroup group;
    int32_t velocity;
    int32_t octaves;    // semitones by which it was varied
    int32_t key, next;  // sounding now and after the change under way, -1 silent
    int64_t start, end;
    bool waiting;    // for a chord
    bool over;       // its end is a time, no event
    bool endsFirst;  // at a change its old key ends before new keys begin
    bool onRoot;     // the first bass note of a chord that came inside a bar
};

struct Key {
    int32_t holders = 0;  // notes that sound on it
    bool on = false;
    int64_t struck = 0;
};

/// A channel's settings; -1 for what nobody has set.
struct Channel {
    int32_t program = -1, wheel = -1, pressure = -1;
    std::array<int16_t, AllSoundOff> controllers;

    Channel() { controllers.fill(-1); }

    void Take(int32_t status, int32_t data1, int32_t data2) {
        const int32_t kind = KindOfStatus(status);
        if (kind == MidiStatus::Controller && data1 < AllSoundOff) controllers[size_t(data1)] = int16_t(data2);
        if (kind == MidiStatus::Program) program = data1;
        if (kind == MidiStatus::ChannelPressure) pressure = data1;
        if (kind == MidiStatus::PitchWheel) wheel = data1 | data2 << 7;
    }
};

/// Parameter numbers and their data mean something only in their order.
bool IsParameter(int32_t status, int32_t controller) {
    return KindOfStatus(status) == MidiStatus::Controller && ChannelState::IsParameter(size_t(controller));
}

/// What a controller stands at when nobody sets it; -1 for volume, place and effects, which have no such value.
int32_t Neutral(size_t controller) {
    if (controller == Volume || controller == Pan || controller == Reverb || controller == Chorus) return -1;
    if (controller == Expression) return 127;
    return controller == Balance || (controller >= FirstOfSound && controller <= LastOfSound) ? 64 : 0;
}

bool MovesBass(const CChord& before, const CChord& after) {
    const auto lowest = [](const CChord& chord) { return chord.bass >= 0 ? chord.bass : chord.root; };
    return before.root != after.root || lowest(before) != lowest(after);
}

/// The chord's root, or its bass note for a track that follows that, at the octave nearest to a key.
int32_t RootNear(int32_t key, const CStyleTrack& track, const CChord& chord) {
    const bool onBass = track.ntt == CStyleTrack::Bass && chord.bass >= 0;
    return track.Limited(NearestKey(onBass ? chord.bass : chord.root, key));
}

}  // namespace

struct CStyleVoicing::State {
    User user;
    StyleSound sound;
    Output output;
    Vary vary;

    const CStyle* style = nullptr;
    StyleVolumes volumes;
    int32_t part = 0;
    int64_t partStart = 0;
    CChord chord, expected;
    int64_t expectedAt = never;
    bool awaiting = false;
    int64_t rootOwedUntil = -never;  // bass notes that begin before it play the root

    std::array<Note, 512> notes;
    size_t noteCount = 0;
    std::array<std::array<Key, 128>, 16> keys;
    std::array<Channel, 16> initial, sent;           // as the control area sets them; as they are
    std::array<int32_t, 16> loudness{};              // what was really sent as their volume
    uint16_t drumChannels = 0;                       // whose messages belong to the drums
    uint16_t initialParameters = 0, parameters = 0;  // channels that got parameter numbers from control area and part

    int64_t TimeOf(int32_t tick) const {
        return partStart + int64_t{tick - style->FirstTick(part)} * playerQuarter / style->ticksPerQuarter;
    }

    bool IsOff(StyleGroup group) const {
        if (group == StyleGroup::Drums) return volumes.drumsOff;
        return group == StyleGroup::Bass ? volumes.bassOff : volumes.otherOff;
    }

    // Keys

    int32_t KeyOf(const Note& note, const CChord& over) const {
        const CStyleTrack& track = style->Track(part, note.track);
        const int32_t key = track.Key(note.pattern, over, style->Facts().parts[size_t(part)].chordDegrees[note.track]);
        return note.onRoot && over ? RootNear(key, track, over) : key;
    }

    /// A pattern has its root where the bar begins. A new root at any other time must be played in place of what the
    /// pattern has there. Intros and endings have their own chords.
    bool OwesRoot(const CChord& before, const CChord& after, int64_t time) const {
        if (!style || !part || !before || !after || !MovesBass(before, after)) return false;
        const PartKind::Code kind = style->Part(part).kind;
        if (kind == PartKind::Intro || kind == PartKind::Ending) return false;
        const int64_t bar = int64_t{style->BarTicks(style->FirstTick(part))} * playerQuarter / style->ticksPerQuarter;
        const int64_t inBar = (time - partStart) % std::max<int64_t>(bar, 1);
        return inBar >= sixteenth && bar - inBar >= sixteenth;
    }

    bool FollowsAsBass(const Note& note) const {
        return note.group == StyleGroup::Bass && !style->Track(part, note.track).IsFixed();
    }

    /// The root has sounded; only what is struck together with it still takes it.
    void PayRoot(const Note& note, int64_t now) {
        if (note.onRoot) rootOwedUntil = std::min(rootOwedUntil, now + thirtySecond / 2);
    }

    int32_t Varied(const Note& note, int32_t key) const {
        const int32_t varied = key + note.octaves;
        return varied < 0 || varied > 127 ? key : varied;
    }

    void SendKey(const Note& note, int32_t key, bool on) {
        const int32_t status = (on ? MidiStatus::NoteOn : MidiStatus::NoteOff) | note.channel;
        output(status, key, on ? note.velocity : 0, note.group == StyleGroup::Drums);
        keys[note.channel][size_t(key)].on = on;
    }

    /// Two notes that meet on a key are struck once, unless the later one is really a new stroke.
    void Strike(const Note& note, int64_t now) {
        if (note.key < 0) return;
        Key& key = keys[note.channel][size_t(note.key)];
        ++key.holders;
        if (key.on && now - key.struck < thirtySecond) return;
        if (key.on) SendKey(note, note.key, false);
        SendKey(note, note.key, true);
        key.struck = now;
    }

    void Release(Note& note) {
        if (note.key < 0) return;
        Key& key = keys[note.channel][size_t(note.key)];
        if (--key.holders == 0 && key.on) SendKey(note, note.key, false);
        note.key = -1;
    }

    template <class Condition>
    void End(Condition condition) {
        const auto last = notes.begin() + ptrdiff_t(noteCount);
        for (auto note = notes.begin(); note != last; ++note)
            if (condition(*note)) Release(*note);
        noteCount = size_t(std::remove_if(notes.begin(), last, condition) - notes.begin());
    }

    // The pattern

    void Begin(int32_t id, int64_t now) {
        const CMidiEvent& event = style->At(id);
        const int32_t track = ChannelOfStatus(event.status);
        const CStyleTrack& settings = style->Track(part, track);
        StyleMessage message;
        const auto isUnderWay = [&](const Note& note) { return note.id == id; };
        if (std::any_of(notes.begin(), notes.begin() + ptrdiff_t(noteCount), isUnderWay)) return;
        if (noteCount == notes.size() || !sound.Convert(*style, id, settings, message)) return;

        const int64_t start = TimeOf(event.ticks);
        const int64_t written = TimeOf(event.partner ? style->At(event.partner).ticks : style->EndTick(part));
        const int64_t end = message.damped ? std::min(written, start + thirtySecond) : written;
        Note& note = notes[noteCount++];
        note = {.id = id,
                .track = uint8_t(track),
                .channel = uint8_t(ChannelOfStatus(message.status)),
                .pattern = uint8_t(message.data1),
                .group = GroupOf(settings),
                .velocity = volumes.asStored ? message.data2 : sound.Velocity(*style, message.data2),
                .octaves = 0,
                .key = -1,
                .next = -1,
                .start = start,
                .end = std::max(end, start + 1),
                .waiting = awaiting && !settings.IsFixed(),
                .over = end <= start || end < written,
                .endsFirst = false,
                .onRoot = false};
        const bool anticipates = expectedAt - start < thirtySecond;
        const CChord& over = anticipates ? expected : chord;
        note.onRoot =
            FollowsAsBass(note) && (anticipates ? OwesRoot(chord, expected, expectedAt) : start < rootOwedUntil);
        const int32_t key = KeyOf(note, over);
        if (vary) {
            int32_t varied = key;
            vary(note.group, varied, note.velocity);
            note.octaves = varied - key;
        }
        if (note.waiting || !settings.Plays(over) || IsOff(note.group)) return;
        note.key = Varied(note, key);
        Strike(note, now);
        PayRoot(note, start);
    }

    /// A part entered on the way: notes of the running bar that last on begin now, but no drums.
    void JoinIn(int64_t now) {
        const int64_t played = (now - partStart) * style->ticksPerQuarter / playerQuarter;
        const int32_t bar = style->BarStart(style->BarAt(style->FirstTick(part) + int32_t(played)));
        const int64_t halfBeat = int64_t(style->BeatTicks(bar) * playerQuarter / 2) / style->ticksPerQuarter;
        for (int32_t id = style->FirstAt(bar); id && TimeOf(style->At(id).ticks) < now; id = style->Next(id)) {
            const CMidiEvent& event = style->At(id);
            if (!IsNoteOn(event.status) || !event.partner) continue;
            const bool lasts = TimeOf(style->At(event.partner).ticks) - now >= halfBeat;
            if (lasts && GroupOf(style->Track(part, ChannelOfStatus(event.status))) != StyleGroup::Drums)
                Begin(id, now);
        }
    }

    void EndPattern(int32_t noteOn) {
        for (size_t i = 0; i < noteCount; ++i)
            if (notes[i].id == noteOn && notes[i].waiting) return void(notes[i].over = true);
        End([&](const Note& note) { return note.id == noteOn && !note.over; });
    }

    void PressKey(const CMidiEvent& event) {
        for (size_t i = 0; i < noteCount; ++i) {
            const Note& note = notes[i];
            if (note.track != ChannelOfStatus(event.status) || note.pattern != event.value1 || note.key < 0) continue;
            output(MidiStatus::KeyPressure | note.channel, note.key, event.value2, note.group == StyleGroup::Drums);
        }
    }

    // Settings of the channels

    void Send(int32_t status, int32_t data1, int32_t data2) {
        const size_t channel = size_t(ChannelOfStatus(status));
        sent[channel].Take(status, data1, data2);
        if (KindOfStatus(status) == MidiStatus::Controller && data1 == Volume)
            data2 = loudness[channel] = Loudness(int32_t(channel), data2);
        output(status, data1, data2, drumChannels >> channel & 1);
    }

    int32_t Loudness(int32_t channel, int32_t volume) const {
        if (volumes.asStored) return volume;
        const bool drums = drumChannels >> channel & 1;
        const int32_t group = drums ? volumes.drums : channel == MidiChannel::Bass ? volumes.bass : volumes.other;
        const int64_t scaled = int64_t{sound.Volume(*style, volume)} * volumes.accompaniment * group / 10'000;
        return int32_t(std::clamp<int64_t>(scaled, 0, 127));
    }

    void SendInstrument(int32_t channel, const Channel& from) {
        Send(MidiStatus::Controller | channel, BankMsb, std::max<int32_t>(from.controllers[BankMsb], 0));
        Send(MidiStatus::Controller | channel, BankLsb, std::max<int32_t>(from.controllers[BankLsb], 0));
        Send(MidiStatus::Program | channel, from.program, 0);
    }

    /// Calls for every event of the control area that sets something on the track.
    template <class Body>
    void ForSettings(int32_t track, Body body) const {
        const int32_t end = style->EndTick(0);
        for (int32_t id = style->First(); id && style->At(id).ticks < end; id = style->Next(id))
            if (style->At(id).status >= MidiStatus::Controller && ChannelOfStatus(style->At(id).status) == track)
                body(style->At(id));
    }

    void SendParameters(int32_t channel) {
        const int32_t track = style->Facts().parts[0].trackOf[size_t(channel)];
        if (initialParameters >> channel & 1) {
            ForSettings(track, [&](const CMidiEvent& event) {
                if (IsParameter(event.status, event.value1))
                    Send(MidiStatus::Controller | channel, event.value1, event.value2);
            });
            return;
        }
        constexpr std::array<std::pair<int32_t, int32_t>, 6> bendRange{{{RegisteredMsb, 0},
                                                                        {RegisteredLsb, 0},
                                                                        {DataMsb, 2},
                                                                        {DataLsb, 0},
                                                                        {RegisteredMsb, 127},
                                                                        {RegisteredLsb, 127}}};
        for (const auto& [controller, value] : bendRange) Send(MidiStatus::Controller | channel, controller, value);
    }

    /// Sends what the style's control area says of a channel, and brings back to rest what another style had set there.
    void SetUp(int32_t styleChannel) {
        const StyleFacts& facts = style->Facts();
        const int32_t track = facts.parts[0].trackOf[size_t(styleChannel)];
        if (track < 0) return;
        const CStyleTrack& settings = style->Track(0, track);
        const int32_t channel = sound.Channel(settings);
        if (channel != styleChannel && facts.hasDrumChannel) return;
        const uint16_t bit = uint16_t(1 << channel);
        if (GroupOf(settings) == StyleGroup::Drums) drumChannels |= bit;

        const auto& defaulted = StylePreferences::defaulted;
        Channel& state = initial[size_t(channel)];
        for (size_t i = 0; i < defaulted.size(); ++i)
            state.controllers[size_t(defaulted[i])] = int16_t(sound.preferences.controllers[i]);
        ForSettings(track, [&](const CMidiEvent& event) {
            if (event.status >= MidiStatus::ChannelPressure) return;
            state.Take(event.status, event.value1, event.value2);
            if (IsParameter(event.status, event.value1)) initialParameters |= bit;
        });
        const StyleInstrument instrument =
            sound.Instrument(settings, {.msb = std::max<int32_t>(state.controllers[BankMsb], 0),
                                        .lsb = std::max<int32_t>(state.controllers[BankLsb], 0),
                                        .program = std::max(state.program, 0)});
        state.controllers[BankMsb] = int16_t(instrument.msb);
        state.controllers[BankLsb] = int16_t(instrument.lsb);
        state.program = instrument.program;
        state.wheel = ChannelState::centre;
        state.pressure = 0;

        SendInstrument(channel, state);
        for (const int32_t controller : defaulted)
            Send(MidiStatus::Controller | channel, controller, state.controllers[size_t(controller)]);
        if (parameters & ~initialParameters & bit) SendParameters(channel);
        ForSettings(track, [&](const CMidiEvent& event) {
            const bool isSent =
                IsBankSelect(event.value1) || std::count(defaulted.begin(), defaulted.end(), event.value1);
            if (KindOfStatus(event.status) == MidiStatus::Controller && !isSent)
                Send(MidiStatus::Controller | channel, event.value1, event.value2);
        });
        Send(MidiStatus::PitchWheel | channel, 0, wheelAtRest);
        BringTo(channel, state);
    }

    /// Sends what differs from a channel's settings.
    void BringTo(int32_t channel, const Channel& wanted) {
        const Channel& now = sent[size_t(channel)];
        const auto differs = [&](size_t controller) {
            return now.controllers[controller] != wanted.controllers[controller];
        };
        if (wanted.program >= 0 && (now.program != wanted.program || differs(BankMsb) || differs(BankLsb)))
            SendInstrument(channel, wanted);
        for (size_t controller = 1; controller < wanted.controllers.size(); ++controller) {
            if (controller == BankLsb || IsParameter(MidiStatus::Controller, int32_t(controller)) ||
                !differs(controller))
                continue;
            const int32_t value = wanted.controllers[controller];
            const int32_t rest = value < 0 ? Neutral(controller) : value;
            if (rest >= 0 && now.controllers[controller] != rest)
                Send(MidiStatus::Controller | channel, int32_t(controller), rest);
        }
        if (now.pressure > 0 && now.pressure != wanted.pressure)
            Send(MidiStatus::ChannelPressure | channel, std::max(wanted.pressure, 0), 0);
        const int32_t wheel = wanted.wheel < 0 ? ChannelState::centre : wanted.wheel;
        if (now.wheel >= 0 && now.wheel != wheel) Send(MidiStatus::PitchWheel | channel, wheel & 127, wheel >> 7);
    }

    /// Settings that the part's events have changed return to the control area's, but for what the part itself has set
    /// by now.
    void Restore(int64_t now) {
        std::array<Channel, 16> wanted = initial;
        for (int32_t channel = 0; channel < 16; ++channel)
            if (parameters >> channel & 1) SendParameters(channel);
        parameters = 0;
        const int32_t end = part ? style->EndTick(part) : 0;
        for (int32_t id = style->FirstAt(style->FirstTick(part)); id; id = style->Next(id)) {
            const int32_t tick = style->At(id).ticks;
            if (tick >= end || TimeOf(tick) > now) break;
            StyleMessage message;
            if (style->At(id).status < MidiStatus::Controller || !Settles(id, message)) continue;
            if (!IsParameter(message.status, message.data1)) {
                wanted[size_t(ChannelOfStatus(message.status))].Take(message.status, message.data1, message.data2);
            } else if (TimeOf(tick) < now) {
                SendSetting(message);
            }
        }
        for (int32_t channel = 0; channel < 16; ++channel) BringTo(channel, wanted[size_t(channel)]);
    }

    /// A channel event that is no note, as it sounds. False when it must not be sent.
    bool Settles(int32_t id, StyleMessage& message) const {
        const CStyleTrack& settings = style->Track(part, ChannelOfStatus(style->At(id).status));
        return settings.Plays(chord) && sound.Convert(*style, id, settings, message);
    }

    void SendSetting(const StyleMessage& message) {
        if (IsParameter(message.status, message.data1)) parameters |= uint16_t(1 << ChannelOfStatus(message.status));
        Send(message.status, message.data1, message.data2);
    }

    // Chords

    /// Such a note is left alone, so that a chord that comes a little early makes no stutter.
    static bool IsEnding(const Note& note, int64_t now) {
        const int64_t left = note.end - now;
        return !note.waiting && left < thirtySecond && left * 3 < note.end - note.start;
    }

    /// What a note under way does on a new chord.
    void Decide(Note& note, int64_t now) const {
        note.next = note.key;
        const CStyleTrack& track = style->Track(part, note.track);
        if (IsEnding(note, now)) return;
        note.endsFirst = true;
        if (!track.Plays(chord) || IsOff(note.group)) {
            note.next = -1;
            return;
        }
        if (FollowsAsBass(note) && now < rootOwedUntil) note.onRoot = true;
        const int32_t key = Varied(note, KeyOf(note, chord));
        // a musician's chord often comes just behind the beat
        const bool late = note.waiting || (user == User::StylePlayer && now - note.start < sixteenth);
        if (note.key < 0) {
            if (late || track.retrigger != CStyleTrack::Stop) note.next = key;
            return;
        }
        if (key == note.key) return;
        const int32_t rule = track.retrigger;
        note.endsFirst = rule != CStyleTrack::PitchShift && rule != CStyleTrack::PitchShiftToRoot;
        const bool toRoot = rule == CStyleTrack::PitchShiftToRoot || rule == CStyleTrack::RestartToRoot;
        if (late || !toRoot) {
            note.next = late || rule != CStyleTrack::Stop ? key : -1;
            return;
        }
        note.next = RootNear(key, track, chord);
    }

    /// Whether a chord makes some track begin or cease to play.
    bool ChangesTracks(const CChord& before) const {
        const auto& tracks = style->Part(part).tracks;
        return std::any_of(tracks.begin(), tracks.end(), [&](const CStyleTrack& track) {
            return track.destination >= 0 && track.Plays(before) != track.Plays(chord);
        });
    }

    /// Keys that sound before and after are held, whichever note has them. A track that begins brings its settings, and
    /// one that ceases leaves none behind.
    void Change(const CChord& before, int64_t now) {
        const auto last = notes.begin() + ptrdiff_t(noteCount);
        const auto keyOf = [&](const Note& note, int32_t key) -> Key& { return keys[note.channel][size_t(key)]; };
        for (auto note = notes.begin(); note != last; ++note) {
            if (note->key == note->next) continue;
            if (note->key >= 0) --keyOf(*note, note->key).holders;
            if (note->next >= 0) ++keyOf(*note, note->next).holders;
        }
        const auto endOld = [&](bool first) {
            for (auto note = notes.begin(); note != last; ++note) {
                if (note->key == note->next || note->key < 0 || note->endsFirst != first) continue;
                const Key& key = keyOf(*note, note->key);
                if (key.on && !key.holders) SendKey(*note, note->key, false);
            }
        };
        endOld(true);
        if (style && ChangesTracks(before)) Restore(now);
        for (auto note = notes.begin(); note != last; ++note) {
            if (note->key == note->next || note->next < 0 || keyOf(*note, note->next).on) continue;
            SendKey(*note, note->next, true);
            keyOf(*note, note->next).struck = now;
        }
        endOld(false);
        for (auto note = notes.begin(); note != last; ++note) note->key = note->next;
    }
};

CStyleVoicing::CStyleVoicing(User user, StyleSound sound, Output output, Vary vary)
    : state_(new State{.user = user, .sound = std::move(sound), .output = std::move(output), .vary = std::move(vary)}) {
}

CStyleVoicing::~CStyleVoicing() = default;

void CStyleVoicing::Start(const CStyle& style, const StyleVolumes& volumes) {
    EndNotes();
    State& state = *state_;
    state.style = &style;
    state.volumes = volumes;
    state.part = 0;
    state.partStart = 0;
    state.rootOwedUntil = -never;
    state.drumChannels = 0;
    state.parameters |= std::exchange(state.initialParameters, uint16_t(0));
    state.initial = {};
    for (int32_t channel = 0; channel < 16; ++channel) state.SetUp(channel);
    state.parameters = 0;
}

void CStyleVoicing::SetVolumes(const StyleVolumes& volumes) {
    State& state = *state_;
    state.volumes = volumes;
    if (!state.style) return;
    for (int32_t channel = 0; channel < 16; ++channel) {
        const int32_t volume = state.sent[size_t(channel)].controllers[Volume];
        if (volume >= 0 && state.Loudness(channel, volume) != state.loudness[size_t(channel)])
            state.Send(MidiStatus::Controller | channel, Volume, volume);
    }
    for (size_t i = 0; i < state.noteCount; ++i)
        if (state.IsOff(state.notes[i].group)) state.Release(state.notes[i]);
}

void CStyleVoicing::SetPart(int32_t part, int64_t start, int64_t now) {
    EndNotes();
    State& state = *state_;
    state.part = part;
    state.partStart = start;
    state.Restore(now);
    if (now > start) state.JoinIn(now);
}

void CStyleVoicing::Play(int32_t eventId) {
    State& state = *state_;
    const CMidiEvent& event = state.style->At(eventId);
    if (!IsChannelMessage(event.status)) return;
    const int32_t kind = KindOfStatus(event.status);
    if (kind == MidiStatus::NoteOff) return state.EndPattern(event.partner);
    if (kind == MidiStatus::NoteOn) return state.Begin(eventId, state.TimeOf(event.ticks));
    if (kind == MidiStatus::KeyPressure) return state.PressKey(event);
    StyleMessage message;
    if (state.Settles(eventId, message)) state.SendSetting(message);
}

void CStyleVoicing::EndTick(int32_t firstEvent) {
    PlayKinds(firstEvent, [](int32_t kind) { return kind == MidiStatus::NoteOff; });
}

int32_t CStyleVoicing::PlayTick(int32_t firstEvent) {
    PlayKinds(firstEvent, [](int32_t kind) { return kind != MidiStatus::NoteOff && kind != MidiStatus::NoteOn; });
    return PlayKinds(firstEvent, [](int32_t kind) { return kind == MidiStatus::NoteOn; });
}

template <class IsWanted>
int32_t CStyleVoicing::PlayKinds(int32_t firstEvent, IsWanted isWanted) {
    const CStyle& style = *state_->style;
    const int32_t ticks = style.At(firstEvent).ticks;
    int32_t id = firstEvent;
    for (; id && style.At(id).ticks == ticks; id = style.Next(id))
        if (isWanted(KindOfStatus(style.At(id).status))) Play(id);
    return id;
}

void CStyleVoicing::SetChord(const CChord& chord, int64_t now) {
    State& state = *state_;
    const CChord before = std::exchange(state.chord, chord);
    state.awaiting = false;
    if (now >= state.expectedAt) state.expectedAt = never;
    if (MovesBass(before, chord)) state.rootOwedUntil = state.OwesRoot(before, chord, now) ? never : -never;
    for (size_t i = 0; i < state.noteCount; ++i) {
        Note& note = state.notes[i];
        if (note.waiting && note.over) note.end += now - std::exchange(note.start, now);
        state.Decide(note, now);
        if (note.next >= 0 && !state.IsEnding(note, now)) state.PayRoot(note, now);
        note.waiting = false;
    }
    state.Change(before, now);
}

void CStyleVoicing::AwaitChord() { state_->awaiting = true; }

void CStyleVoicing::ExpectChord(const CChord& chord, int64_t time) {
    state_->expected = chord;
    state_->expectedAt = time;
}

int64_t CStyleVoicing::EndDue(int64_t now) {
    State& state = *state_;
    state.End([&](const Note& note) { return note.over && !note.waiting && note.end <= now; });
    int64_t next = INT64_MAX;
    for (size_t i = 0; i < state.noteCount; ++i)
        if (state.notes[i].over && !state.notes[i].waiting) next = std::min(next, state.notes[i].end);
    return next;
}

void CStyleVoicing::EndNotes() {
    state_->End([](const Note&) { return true; });
}
