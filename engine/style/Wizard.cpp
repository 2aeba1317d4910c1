#include "style/Wizard.h"

#include <algorithm>
#include <numeric>

#include "ports/ChannelState.h"
#include "sequence/Humanize.h"
#include "sequence/NoteEdits.h"
#include "zephnumbers.h"

namespace {

constexpr int32_t bassDestination = 11, drumDestination = 10;  // as musicians count
constexpr int32_t resolution = 1920;

using ChannelStates = std::array<ChannelState, 16>;

/// What each channel is set to at its first note.
ChannelStates FirstSounds(const CMidiSequence& song) {
    ChannelStates states;
    std::array<int32_t, 16> firstNotes;
    firstNotes.fill(INT32_MAX);
    for (int32_t id = song.First(); id; id = song.Next(id)) {
        const CMidiEvent& event = song.At(id);
        if (!IsChannelMessage(event.status)) continue;
        const size_t channel = size_t(ChannelOfStatus(event.status));
        if (IsNoteOn(event.status)) firstNotes[channel] = std::min(firstNotes[channel], event.ticks);
        if (IsSetting(event.status) && event.ticks <= firstNotes[channel])
            states[channel].Apply(event.status, event.value1, event.value2);
    }
    return states;
}

int32_t TempoAt(const CMidiSequence& song, int32_t tick) {
    int32_t id = song.Before(int64_t{tick} + 1);
    while (id && song.At(id).status != MetaType::Tempo) id = song.At(id).previous;
    return id ? song.At(id).value1 : song.tempo;
}

// How far the wheel bends is the registered parameter 0, which takes several controllers to set.

using namespace ControllerNumber;

struct BendRange {
    int32_t semitones = 2, cents = 0;
    bool operator==(const BendRange&) const = default;
};
using BendRanges = std::array<BendRange, 16>;

BendRanges BendRangesAt(const CMidiSequence& sequence, int32_t tick) {
    BendRanges ranges;
    std::array<std::pair<bool, bool>, 16> chosen{};  // both halves of the parameter's number are 0
    for (int32_t id = sequence.First(); id && sequence.At(id).ticks <= tick; id = sequence.Next(id)) {
        const CMidiEvent& event = sequence.At(id);
        if (KindOfStatus(event.status) != MidiStatus::Controller) continue;
        BendRange& range = ranges[size_t(ChannelOfStatus(event.status))];
        auto& [msb, lsb] = chosen[size_t(ChannelOfStatus(event.status))];
        if (event.value1 == RegisteredMsb) msb = event.value2 == 0;
        if (event.value1 == RegisteredLsb) lsb = event.value2 == 0;
        if (event.value1 == UnregisteredMsb || event.value1 == UnregisteredLsb) msb = lsb = false;
        if (msb && lsb && event.value1 == DataMsb) range = {event.value2, 0};
        if (msb && lsb && event.value1 == DataLsb) range.cents = event.value2;
    }
    return ranges;
}

void AddBendRange(CStyle& style, int32_t tick, size_t channel, BendRange range) {
    constexpr int32_t noParameter = 127;
    const std::pair<int32_t, int32_t> messages[] = {{RegisteredMsb, 0},           {RegisteredLsb, 0},
                                                    {DataMsb, range.semitones},   {DataLsb, range.cents},
                                                    {RegisteredMsb, noParameter}, {RegisteredLsb, noParameter}};
    for (const auto& [controller, value] : messages)
        style.Add({.ticks = tick,
                   .value1 = controller,
                   .value2 = value,
                   .status = int16_t(MidiStatus::Controller + channel)});
}

/// How many notes of each channel sound in each bar, from bar 1.
std::vector<std::array<int32_t, 16>> CountNotes(const CMidiSequence& song) {
    std::vector<std::array<int32_t, 16>> bars(size_t(song.BarAt(song.LastTick())) + 1);
    for (int32_t id = song.First(); id; id = song.Next(id)) {
        const CMidiEvent& event = song.At(id);
        if (!IsNoteOn(event.status)) continue;
        const int32_t last = std::max(event.ticks, song.At(event.partner).ticks - 1);
        ++bars[size_t(song.BarAt(event.ticks)) - 1][size_t(ChannelOfStatus(event.status))];
        --bars[size_t(song.BarAt(last))][size_t(ChannelOfStatus(event.status))];
    }
    for (size_t bar = 1; bar < bars.size(); ++bar)
        for (size_t channel = 0; channel < 16; ++channel) bars[bar][channel] += bars[bar - 1][channel];
    return bars;
}

// The chord of a bar

/// Semitones and how long they sound in a bar.
using Weights = std::array<int64_t, 12>;

struct BarNotes {
    Weights all{}, bass{};
};

BarNotes Weigh(const CMidiSequence& song, int32_t bar, const WizardChannels& channels) {
    const TickRange range = TicksOf(song, {bar, bar});
    BarNotes notes;
    for (int32_t id = song.First(); id && song.At(id).ticks < range.to; id = song.Next(id)) {
        const CMidiEvent& event = song.At(id);
        const int32_t channel = ChannelOfStatus(event.status);
        if (!IsNoteOn(event.status) || channel == MidiChannel::Drums || !channels[size_t(channel)]) continue;
        const int64_t ticks =
            std::min<int64_t>(song.At(event.partner).ticks, range.to) - std::max<int64_t>(event.ticks, range.from);
        if (ticks <= 0) continue;
        notes.all[size_t(event.value1 % 12)] += ticks;
        if (channels[size_t(channel)] == bassDestination) notes.bass[size_t(event.value1 % 12)] += ticks;
    }
    return notes;
}

/// The chord that explains most of the notes; none without notes.
CChord ChordOf(const BarNotes& notes) {
    const int64_t sum = std::accumulate(notes.all.begin(), notes.all.end(), int64_t{0});
    if (!sum) return {};
    const auto lowest = std::max_element(notes.bass.begin(), notes.bass.end());
    const int32_t bass = *lowest ? int32_t(lowest - notes.bass.begin()) : -1;
    CChord best;
    int64_t most = INT64_MIN;
    using namespace ChordType;
    for (const int32_t type :
         {Major, Minor, Seven, Minor7, Major7, Six, Minor6, Minor7Flat5, Diminished, Diminished7, Augmented, Sus4})
        for (int32_t root = 0; root < 12; ++root) {
            int64_t rating = -20 * sum + (root == bass ? 5 * sum : 0);
            const CChord chord{root, type};
            for (const int8_t tone : chord.Tones()) {
                const int64_t weight = notes.all[size_t(root + tone) % 12];
                rating += weight ? 40 * weight : -2 * sum;
            }
            if (rating <= most) continue;
            most = rating;
            best = {root, type};
        }
    return best;
}

/// A chord of the bars taken, and where it begins.
struct ChordChange {
    int32_t bar;    // from 0
    int32_t ticks;  // within the bar, in the style's resolution
    CChord chord;
};

/// Each bar begins with the chord that the song names, else the one that is heard, else the one before. Within a bar
/// only named chords count: half a bar has too few notes to tell a new chord from a passing one.
std::vector<ChordChange> FindChords(const CMidiSequence& song, const WizardPart& wanted) {
    std::vector<ChordChange> changes;
    const auto chordOf = [&](int32_t id) { return CChord{song.At(id).value1, song.At(id).value2}; };
    for (int32_t bar = 0; bar < wanted.bars; ++bar) {
        const TickRange range = TicksOf(song, {wanted.firstBar + bar, wanted.firstBar + bar});
        int32_t id = song.Before(int64_t{range.from} + 1);
        while (id && song.At(id).status != PseudoEventStatus::Chord) id = song.At(id).previous;
        CChord chord = id ? chordOf(id) : CChord();
        if (!chord) chord = ChordOf(Weigh(song, wanted.firstBar + bar, wanted.channels));
        if (!chord) chord = changes.empty() ? CChord{0, ChordType::Major7} : changes.back().chord;
        changes.push_back({bar, 0, chord});

        for (id = song.FirstAt(range.from); id && song.At(id).ticks < range.to; id = song.Next(id)) {
            const int64_t ticks = song.At(id).ticks - range.from;
            if (song.At(id).status == PseudoEventStatus::Chord && ticks > 0 && chordOf(id))
                changes.push_back({bar, int32_t(ticks * resolution / song.ticksPerQuarter), chordOf(id)});
        }
    }
    return changes;
}

// Making a part

class PartMaker {
public:
    PartMaker(const CMidiSequence& song, const WizardPart& wanted, CStyle& style, std::mt19937& random)
        : song_(song), wanted_(wanted), style_(style), random_(random), chords_(FindChords(song, wanted)) {}

    void Make() {
        const int32_t rounds = std::clamp(wanted_.repeats + 1, 1, std::max(mostBarsOfVariation / wanted_.bars, 1));
        part_ = int32_t(style_.Parts().size());
        const auto controlTracks = style_.Part(0).tracks;
        style_.AddPart(wanted_.name, wanted_.bars * rounds, 0, false, false);
        firstBar_ = style_.BarAt(style_.FirstTick(part_));
        for (int32_t track = 0; track < 16; ++track) SetTrack(track, controlTracks[size_t(track)]);

        AddSettings();
        AddBendRanges();
        CopyRound(song_, wanted_.firstBar, 0);
        if (!wanted_.keepsMelody)
            for (size_t change = 1; change < chords_.size(); ++change)
                MoveToFirstChord(chords_[change].chord, {StartOfChord(change), StartOfChord(change + 1)});
        for (int32_t round = 1; round < rounds; ++round) {
            CopyRound(style_, firstBar_, round);
            Vary({firstBar_ + round * wanted_.bars, firstBar_ + (round + 1) * wanted_.bars - 1});
        }
        AdjustVelocities();
        if (wanted_.effect == WizardEffect::DrumRoll) AddDrumRoll();
        if (wanted_.effect == WizardEffect::FadeOut) Fade(VelocityMode::FadeOut);
        if (wanted_.effect == WizardEffect::FadeIn) Fade(VelocityMode::FadeIn);
        style_.PairNotes();
        style_.Finish();
    }

private:
    void SetTrack(int32_t track, const CStyleTrack& before) {
        const int32_t destination = wanted_.channels[size_t(track)] - 1;
        if (destination < 0) {
            style_.SetTrack(part_, track, {});
            style_.SetTrack(0, track, before);
            return;
        }
        CStyleTrack settings =
            CStyleTrack::ForDestination(track == MidiChannel::Drums ? MidiChannel::Drums : destination);
        settings.destination = destination;
        settings.sourceRoot = chords_[0].chord.root;
        settings.sourceType = chords_[0].chord.type;
        if (!settings.drum && wanted_.keepsMelody) settings.ntt = CStyleTrack::Bypass;
        style_.SetTrack(part_, track, settings);
        style_.SetTrack(0, track, {.destination = destination});
    }

    /// Where a channel is set otherwise than at the song's first notes.
    void AddSettings() {
        ChannelStates now, initial;
        const auto collect = [](const CMidiSequence& from, int32_t end, ChannelStates& states) {
            for (int32_t id = from.First(); id && from.At(id).ticks < end; id = from.Next(id)) {
                const CMidiEvent& event = from.At(id);
                if (IsSetting(event.status))
                    states[size_t(ChannelOfStatus(event.status))].Apply(event.status, event.value1, event.value2);
            }
        };
        collect(song_, song_.BarStart(wanted_.firstBar), now);
        collect(style_, style_.EndTick(0), initial);
        for (size_t channel = 0; channel < 16; ++channel) {
            if (!wanted_.channels[channel]) continue;
            now[channel].Complete(initial[channel], [&](int32_t kind, int32_t data1, int32_t data2) {
                style_.Add({.ticks = style_.FirstTick(part_),
                            .value1 = data1,
                            .value2 = data2,
                            .status = int16_t(kind + int32_t(channel))});
            });
        }
    }

    void AddBendRanges() {
        const BendRanges now = BendRangesAt(song_, song_.BarStart(wanted_.firstBar));
        const BendRanges initial = BendRangesAt(style_, style_.LastTick(0));
        for (size_t channel = 0; channel < 16; ++channel)
            if (wanted_.channels[channel] && now[channel] != initial[channel])
                AddBendRange(style_, style_.FirstTick(part_), channel, now[channel]);
    }

    /// Tempo events that only say the style's tempo are left out: they would undo the musician's own in every round.
    bool ChangesTempo() const {
        const TickRange range = TicksOf(song_, {wanted_.firstBar, wanted_.firstBar + wanted_.bars - 1});
        for (int32_t id = song_.FirstAt(range.from); id && song_.At(id).ticks < range.to; id = song_.Next(id))
            if (song_.At(id).status == MetaType::Tempo && song_.At(id).value1 != style_.tempo) return true;
        return false;
    }

    void CopyRound(const CMidiSequence& from, int32_t fromBar, int32_t round) {
        const int32_t bar = firstBar_ + round * wanted_.bars;
        const bool changesTempo = ChangesTempo();
        style_.CopyBars(from, fromBar, wanted_.bars, bar, style_.BarStart(bar + wanted_.bars) - 1,
                        [&](CMidiEvent& event) {
                            if (event.status == MetaType::Tempo) return changesTempo;
                            const bool isCopied =
                                IsChannelMessage(event.status) && KindOfStatus(event.status) != MidiStatus::KeyPressure;
                            return isCopied && wanted_.channels[size_t(ChannelOfStatus(event.status))];
                        });
    }

    /// Calls for the notes that begin in a range of the style.
    template <class Body>
    void ForNotes(const TickRange& range, Body body) {
        for (int32_t id = style_.FirstAt(range.from); id && style_.At(id).ticks < range.to; id = style_.Next(id))
            if (IsNoteOn(style_.At(id).status)) body(id, ChannelOfStatus(style_.At(id).status));
    }

    /// The first tick whose notes belong to a chord, in the first round; behind the last chord, that round's end.
    int32_t StartOfChord(size_t change) const {
        constexpr int32_t playedAhead = resolution / 8 - 1;
        if (change == chords_.size()) return style_.BarStart(firstBar_ + wanted_.bars);
        const int32_t barStart = style_.BarStart(firstBar_ + chords_[change].bar);
        const int32_t start = barStart + std::min(chords_[change].ticks, style_.BarTicks(barStart));
        return std::max(start - playedAhead, style_.FirstTick(part_));
    }

    /// So that the whole pattern stands on one chord.
    void MoveToFirstChord(const CChord& chord, const TickRange& range) {
        if (chord == chords_[0].chord) return;
        std::array<CStyleTrack, 16> sources;
        for (int32_t track = 0; track < 16; ++track) {
            CStyleTrack& source = sources[size_t(track)] = style_.Part(part_).tracks[size_t(track)];
            source.sourceRoot = chord.root;
            source.sourceType = chord.type;
            source.ntr = CStyleTrack::RootFixed;
        }
        std::array<uint8_t, 16> degrees{};
        ForNotes(range, [&](int32_t id, int32_t track) {
            degrees[size_t(track)] |= sources[size_t(track)].ChordDegree(style_.At(id).value1);
        });
        ForNotes(range, [&](int32_t id, int32_t track) {
            CMidiEvent note = style_.At(id);
            note.value1 = sources[size_t(track)].Key(note.value1, chords_[0].chord, degrees[size_t(track)]);
            style_.Change(id, note);
        });
    }

    /// A round that is played again, not copied: other velocities, and now and then another drum.
    void Vary(const BarRange& bars) {
        Humanize(style_, bars, all, {.velocity = 3}, random_);
        constexpr std::array<std::pair<int32_t, int32_t>, 9> others{
            {{35, 36}, {36, 35}, {38, 40}, {40, 38}, {49, 57}, {57, 49}, {51, 59}, {59, 51}, {42, 44}}};
        ForNotes(TicksOf(style_, bars), [&](int32_t id, int32_t track) {
            if (track != MidiChannel::Drums || random_() % 8) return;
            CMidiEvent note = style_.At(id);
            const auto other = std::find_if(others.begin(), others.end(),
                                            [&](const auto& drums) { return drums.first == note.value1; });
            if (other == others.end()) return;
            note.value1 = other->second;
            style_.Change(id, note);
        });
    }

    BarRange Bars() const { return {firstBar_, firstBar_ + style_.Part(part_).bars - 1}; }

    void AdjustVelocities() {
        const int32_t percent = std::clamp(wanted_.velocity, 10, 200);
        const int32_t low = percent < 100 ? 0 : std::min((percent - 100) * 127 / 100, 126);
        Adjust(style_, Bars(), all, {.velocities = true, .low = low, .high = std::min(percent, 100) * 127 / 100});
    }

    void Fade(VelocityMode::Code change) { style_.SetVelocity(part_, -1, change, 0, UpdateScope::Part, random_); }

    /// Over the last two beats, on the snare and then down the toms. The bass drum goes on.
    void AddDrumRoll() {
        const int32_t end = style_.EndTick(part_);
        const int32_t beat = int32_t(style_.BeatTicks(end - 1));
        const int32_t start = end - std::min(2 * beat, style_.BarTicks(end - 1));
        TakeOut(style_, {start, end}, false, [](const CMidiEvent& event) {
            return IsNote(event.status) && ChannelOfStatus(event.status) == MidiChannel::Drums && event.value1 != 35 &&
                   event.value1 != 36;
        });
        constexpr std::array<int32_t, 4> toms{48, 47, 45, 41};
        const int32_t sixteenth = resolution / 4;
        for (int32_t tick = start; tick < end; tick += sixteenth) {
            const int32_t inLastBeat = tick - (end - beat);
            const int32_t drum = inLastBeat < 0 ? 38 : toms[size_t(inLastBeat) * toms.size() / size_t(beat)];
            const int32_t velocity = 70 + 45 * (tick - start) / std::max(end - start - sixteenth, 1);
            style_.AddNote({.ticks = tick,
                            .value1 = drum,
                            .value2 = velocity,
                            .status = OnChannel(MidiStatus::NoteOn, MidiChannel::Drums)},
                           std::min(tick + sixteenth, end) - 1);
        }
        if (style_.Part(part_).tracks[MidiChannel::Drums].destination >= 0) return;
        style_.SetTrack(part_, MidiChannel::Drums, CStyleTrack::ForDestination(MidiChannel::Drums));
        style_.SetTrack(0, MidiChannel::Drums, {.destination = MidiChannel::Drums});
    }

    const CMidiSequence& song_;
    const WizardPart& wanted_;
    CStyle& style_;
    std::mt19937& random_;
    const std::vector<ChordChange> chords_;
    int32_t part_ = 0, firstBar_ = 0;  // in the style
};

}  // namespace

WizardAdvice AdviseOn(const CMidiSequence& song) {
    const ChannelStates sounds = FirstSounds(song);
    const auto bars = CountNotes(song);
    std::array<int32_t, 16> notes{};
    for (int32_t id = song.First(); id; id = song.Next(id))
        if (IsNoteOn(song.At(id).status)) ++notes[size_t(ChannelOfStatus(song.At(id).status))];

    WizardAdvice advice;
    advice.channels[MidiChannel::Drums] = drumDestination;
    size_t bass = 16;
    std::vector<size_t> others;
    for (size_t channel = 0; channel < 16; ++channel) {
        const int32_t program = sounds[channel].program;
        if (channel == MidiChannel::Drums || !notes[channel]) continue;
        others.push_back(channel);
        if (IsBassProgram(program)) bass = channel;
    }
    std::erase(others, bass);
    if (bass < 16) advice.channels[bass] = bassDestination;
    std::stable_sort(others.begin(), others.end(), [&](size_t a, size_t b) { return notes[a] > notes[b]; });
    constexpr std::array<uint8_t, 6> free{12, 13, 14, 15, 16, 9};
    for (size_t i = 0; i < std::min(others.size(), free.size()); ++i) advice.channels[others[i]] = free[i];

    int32_t most = 1;
    for (size_t bar = 0; bar < bars.size(); ++bar) {
        int32_t rating = 0;
        bool hasChord = false;
        for (size_t channel = 0; channel < 16; ++channel) {
            const int32_t count = advice.channels[channel] ? bars[bar][channel] : 0;
            if (channel != bass) rating += count;
            if (count && (channel == bass || channel == MidiChannel::Drums)) rating += 10;
            hasChord |= channel != bass && channel != MidiChannel::Drums && count >= 3;
        }
        if (hasChord) rating += 10;
        if (rating <= most) continue;
        most = rating;
        advice.firstBar = int32_t(bar) + 1;
    }
    return advice;
}

std::shared_ptr<CStyle> NewStyleOf(const CMidiSequence& song, int32_t bar) {
    const int32_t start = song.BarStart(bar);
    auto style = std::make_shared<CStyle>();
    style->signature = song.SignatureAt(start);
    style->ticksPerQuarter = resolution;
    style->SetTempo(TempoAt(song, start));
    const ChannelStates sounds = FirstSounds(song);
    for (size_t channel = 0; channel < 16; ++channel)
        sounds[channel].Complete({}, [&](int32_t kind, int32_t data1, int32_t data2) {
            style->Add({.value1 = data1, .value2 = data2, .status = int16_t(kind + int32_t(channel))});
        });
    const BendRanges ranges = BendRangesAt(song, start);
    for (size_t channel = 0; channel < 16; ++channel)
        if (ranges[channel] != BendRange()) AddBendRange(*style, 0, channel, ranges[channel]);
    style->Finish();
    return style;
}

void AddPartOf(const CMidiSequence& song, const WizardPart& wanted, CStyle& style, std::mt19937& random) {
    PartMaker(song, wanted, style, random).Make();
}
