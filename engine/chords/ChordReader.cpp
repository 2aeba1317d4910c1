#include "chords/ChordReader.h"

#include <algorithm>
#include <bit>
#include <utility>

using namespace ChordType;

namespace {

constexpr int64_t millisecond = 1'000'000;
constexpr int64_t settling = 20 * millisecond;
constexpr int64_t guitarSettling = 40 * millisecond;
constexpr int64_t twoToneSettling = 60 * millisecond;  // more keys are likely to follow
constexpr int64_t releaseSettling = 60 * millisecond;
constexpr int64_t guitarRing = 250 * millisecond;

/// Pitch classes, bit 0 for the note that they are seen from.
using Tones = uint32_t;

constexpr Tones Set(std::initializer_list<int> tones) {
    Tones set = 0;
    for (const int tone : tones) set |= 1U << (tone % 12);
    return set;
}

constexpr Tones SeenFrom(Tones tones, int32_t note) { return (tones >> note | tones << (12 - note)) & 0xFFF; }

struct ReadType {
    int32_t minor;              // what the minor pedal makes of it
    std::array<Tones, 3> also;  // incomplete or fuller forms
};

constexpr std::array<ReadType, CChord::types> readTypes{{
    {8, {}},                                                                    // major
    {9, {}},                                                                    // 6
    {15, {Set({0, 4, 11}), Set({0, 7, 11})}},                                   // Maj7
    {15, {Set({0, 2, 4, 6, 7, 11}), Set({0, 2, 4, 6, 11})}},                    // Maj7(#11)
    {12, {}},                                                                   // add(9)
    {16, {Set({0, 2, 4, 11})}},                                                 // Maj7(9)
    {9, {Set({0, 2, 4, 9})}},                                                   // 6(9)
    {8, {}},                                                                    // aug
    {8, {}},                                                                    // m
    {9, {}},                                                                    // m6
    {10, {Set({0, 3, 10})}},                                                    // m7
    {11, {}},                                                                   // m7b5
    {12, {}},                                                                   // madd(9)
    {13, {Set({0, 2, 3, 10})}},                                                 // m7(9)
    {14, {Set({0, 2, 3, 5, 7, 10}), Set({0, 3, 5, 7}), Set({0, 2, 3, 5, 7})}},  // m7(11)
    {15, {Set({0, 3, 11})}},                                                    // mMaj7
    {16, {Set({0, 2, 3, 11})}},                                                 // mMaj7(9)
    {17, {}},                                                                   // dim
    {18, {}},                                                                   // dim7
    {10, {Set({0, 4, 10}), Set({0, 7, 10})}},                                   // 7
    {10, {Set({0, 5, 10})}},                                                    // 7sus4
    {11, {}},                                                                   // 7b5
    {13, {Set({0, 2, 4, 10})}},                                                 // 7(9)
    {10, {Set({0, 2, 4, 6, 7, 10}), Set({0, 2, 4, 6, 10})}},                    // 7(#11)
    {10, {Set({0, 4, 9, 10})}},                                                 // 7(13)
    {10, {Set({0, 1, 4, 10})}},                                                 // 7(b9)
    {10, {}},                                                                   // 7(b13)
    {10, {Set({0, 3, 4, 10})}},                                                 // 7(#9)
    {15, {Set({0, 8, 11})}},                                                    // Maj7aug
    {10, {}},                                                                   // 7aug
    {8, {}},                                                                    // 1+8
    {8, {}},                                                                    // 1+5
    {8, {}},                                                                    // sus4
    {12, {}},                                                                   // 1+2+5
}};

/// All tones of a chord type brought into one octave.
Tones TonesOf(int32_t type) {
    Tones tones = 0;
    const CChord chord{0, type, -1};
    for (const int8_t tone : chord.Tones()) tones |= 1U << (tone % 12);
    return tones;
}

const std::array<Tones, CChord::types>& AllTones() {
    static const std::array<Tones, CChord::types> tones = [] {
        std::array<Tones, CChord::types> all{};
        for (int32_t type = 0; type < CChord::types; ++type) all[size_t(type)] = TonesOf(type);
        return all;
    }();
    return tones;
}

/// These are other chords when turned over: C6 is Am7.
bool OnlyOnLowestKey(int32_t type) {
    for (const int32_t turned : {Six, SixNine, Augmented, Minor6, Diminished7, Sus4, Sus2})
        if (type == turned) return true;
    return false;
}

int32_t Lowest(const KeySet& keys) {
    int32_t key = 0;
    while (key < 128 && !keys[size_t(key)]) ++key;
    return key;
}

int32_t Highest(const KeySet& keys) {
    int32_t key = 127;
    while (key > 0 && !keys[size_t(key)]) --key;
    return key;
}

Tones PitchClasses(const KeySet& keys) {
    Tones tones = 0;
    for (size_t key = 0; key < keys.size(); ++key)
        if (keys[key]) tones |= 1U << (key % 12);
    return tones;
}

int32_t Count(Tones tones) { return std::popcount(tones); }

int32_t FullType(Tones tones) {
    const auto& all = AllTones();
    for (int32_t type = 0; type < CChord::types; ++type)
        if (all[size_t(type)] == tones) return type;
    return -1;
}

int32_t OtherType(Tones tones) {
    for (int32_t type = 0; type < CChord::types; ++type)
        for (const Tones also : readTypes[size_t(type)].also)
            if (also == tones) return type;
    return -1;
}

CChord MatchTwo(const KeySet& keys, Tones tones, int32_t lowest) {
    if (Count(tones) == 1) return keys.count() > 1 ? CChord{lowest, Octave, -1} : CChord{};
    for (int32_t root = 0; root < 12; ++root)
        if (SeenFrom(tones, root) == Set({0, 7})) return {root, Fifth, -1};
    return {};
}

CChord Match(const KeySet& keys) {
    const Tones tones = PitchClasses(keys);
    const int32_t lowest = Lowest(keys) % 12;
    if (Count(tones) < 3) return MatchTwo(keys, tones, lowest);
    const Tones seen = SeenFrom(tones, lowest);
    const int32_t full = FullType(seen);
    const int32_t type = full < 0 ? OtherType(seen) : full;
    if (type >= 0) return {lowest, type, -1};
    for (const auto typeOf : {FullType, OtherType})
        for (int32_t step = 1; step < 12; ++step) {
            if (!(seen >> step & 1)) continue;
            const int32_t turned = typeOf(SeenFrom(seen, step));
            if (turned >= 0 && !OnlyOnLowestKey(turned)) return {(lowest + step) % 12, turned, -1};
        }
    return {};
}

KeySet WithoutLowest(KeySet keys) {
    if (keys.any()) keys.reset(size_t(Lowest(keys)));
    return keys;
}

CChord MatchOnBass(const KeySet& keys) {
    const int32_t bass = Lowest(keys) % 12;
    CChord chord = Match(keys);
    const KeySet others = WithoutLowest(keys);
    if (!chord && Count(PitchClasses(others)) >= 3) chord = Match(others);
    if (chord && chord.root != bass) chord.bass = bass;
    return chord;
}

/// The keys that make the chord of a full keyboard: the lowest octave, if there are enough. A melody may sound above.
KeySet WithoutMelody(const KeySet& keys) {
    const auto lowest = size_t(Lowest(keys));
    KeySet octaveKeys;
    for (size_t key = lowest; key < keys.size() && key <= lowest + 12; ++key) octaveKeys[key] = keys[key];
    return Count(PitchClasses(octaveKeys)) >= 3 ? octaveKeys : keys;
}

CChord MatchFullKeyboard(const KeySet& keys) {
    return Count(PitchClasses(keys)) >= 3 ? MatchOnBass(WithoutMelody(keys)) : CChord{};
}

CChord MatchYamaha(const KeySet& keys) {
    const int32_t root = Highest(keys);
    bool white = false, black = false;
    for (int32_t key = 0; key < root; ++key)
        if (keys[size_t(key)]) (Set({1, 3, 6, 8, 10}) >> (key % 12) & 1 ? black : white) = true;
    return {root % 12, white && black ? Minor7 : white ? Seven : black ? Minor : Major, -1};
}

CChord MatchRoland(const KeySet& keys) {
    const Tones tones = PitchClasses(keys);
    const int32_t lower = Lowest(keys) % 12;
    if (Count(tones) == 1) return {lower, Major, -1};
    if (Count(tones) > 2) return Match(keys);

    struct Pair {
        bool upperIsRoot;
        int32_t type;
    };
    static constexpr std::array<Pair, 12> pairs{{{false, Major},
                                                 {true, Major7},
                                                 {true, Seven},
                                                 {false, Minor},
                                                 {false, Major},
                                                 {true, Major},
                                                 {false, Diminished},
                                                 {false, Major},
                                                 {true, Major},
                                                 {true, Minor},
                                                 {false, Seven},
                                                 {false, Major7}}};
    const int32_t distance = std::countr_zero(SeenFrom(tones, lower) & ~1U);
    const Pair& pair = pairs[size_t(distance)];
    return {pair.upperIsRoot ? (lower + distance) % 12 : lower, pair.type, -1};
}

int32_t Fit(Tones played, Tones chord) {
    int32_t sum = 10 * Count(played & chord) - 12 * Count(played & ~chord);
    const Tones missing = chord & ~played;
    if (missing & 1) sum -= 8;
    if (missing >> 7 & 1) sum -= 4;
    return sum - 5 * Count(missing & ~Set({0, 7}));
}

CChord BestFit(const KeySet& keys) {
    static constexpr std::array<int8_t, 31> usualFirst{
        Major,        Minor,       Seven,       Minor7,       Major7,         Minor6,
        Six,          Sus4,        Diminished,  Diminished7,  Augmented,      Minor7Flat5,
        SevenSus4,    MinorMajor7, Add9,        MinorAdd9,    Nine,           Minor9,
        Major9,       SixNine,     MinorMajor9, Minor11,      SevenAugmented, Major7Augmented,
        SevenFlat5,   SevenFlat9,  SevenSharp9, SevenSharp11, Thirteen,       SevenFlat13,
        Major7Sharp11};
    const Tones tones = PitchClasses(keys);
    const int32_t lowest = Lowest(keys) % 12;
    CChord best;
    int32_t highest = INT32_MIN;
    for (int32_t step = 0; step < 12; ++step) {
        const int32_t root = (lowest + step) % 12;
        for (const int8_t type : usualFirst) {
            const int32_t sum = Fit(SeenFrom(tones, root), AllTones()[uint8_t(type)]) + (step ? 0 : 3);
            if (sum <= highest) continue;
            highest = sum;
            best = {root, type, -1};
        }
    }
    return best;
}

int64_t SettlingTime(ChordMethod method, const CChord& chord) {
    if (chord.type == Octave || chord.type == Fifth) return twoToneSettling;
    return method == ChordMethod::Guitar ? guitarSettling : settling;
}

}  // namespace

CChord ChordOfKeys(ChordMethod method, const KeySet& keys) {
    if (keys.none()) return {};
    switch (method) {
        case ChordMethod::FullFingered:
            return SignalOfKeys(keys) >= 0 ? CChord{} : Match(keys);
        case ChordMethod::SingleYamaha:
            return MatchYamaha(keys);
        case ChordMethod::SingleRoland:
            return MatchRoland(keys);
        case ChordMethod::FingeredOnBass:
            return MatchOnBass(keys);
        case ChordMethod::FullKeyboard:
            return MatchFullKeyboard(keys);
        case ChordMethod::Guitar: {
            const CChord chord = Match(keys);
            return chord ? chord : Match(WithoutLowest(keys));
        }
        case ChordMethod::FreeForm: {
            if (Count(PitchClasses(keys)) < 3) return MatchRoland(keys);
            const CChord chord = Match(keys);
            return chord ? chord : BestFit(keys);
        }
    }
    return {};
}

int32_t SignalOfKeys(const KeySet& keys) {
    const auto lowest = size_t(Lowest(keys));
    return lowest + 2 < keys.size() && keys[lowest + 1] && keys[lowest + 2] ? int32_t(lowest) : -1;
}

int32_t MinorType(int32_t type) { return type < 0 || type >= CChord::types ? Minor : readTypes[size_t(type)].minor; }

void CChordReader::SetMethod(ChordMethod method) {
    *this = {};
    method_ = method;
}

int32_t CChordReader::KeyDown(int32_t key, int32_t velocity, int64_t time) {
    if (key < 0 || key > 127) return -1;
    down_.set(size_t(key));
    struck_.set(size_t(key));
    keys_[size_t(key)] = {velocity, time};
    if (method_ == ChordMethod::FullKeyboard && !WithoutMelody(down_)[size_t(key)]) return -1;
    lastDown_ = time;
    matchAgain_ = never;
    Match(Ringing(time), time);
    if (waiting_) waiting_->due = time + SettlingTime(method_, waiting_->chord);
    const int32_t signal = method_ == ChordMethod::FullFingered ? SignalOfKeys(down_) : -1;
    return signal >= 0 && key <= signal + 2 ? signal : -1;
}

void CChordReader::KeyUp(int32_t key, int64_t time) {
    if (key < 0 || key > 127 || !down_[size_t(key)]) return;
    down_.reset(size_t(key));
    matchAgain_ = time + releaseSettling;
}

const std::optional<CChordReader::Reading>& CChordReader::Waiting(int64_t now) {
    if (now >= matchAgain_) {
        matchAgain_ = never;
        const bool oneKeyWillDo = method_ == ChordMethod::SingleYamaha || method_ == ChordMethod::SingleRoland ||
                                  method_ == ChordMethod::FreeForm;
        if (down_.count() >= (oneKeyWillDo ? 1U : 3U)) Match(down_, now);
    }
    return waiting_;
}

std::optional<CChordReader::Reading> CChordReader::Take(int64_t now) {
    if (!Waiting(now) || waiting_->due > now) return {};
    return std::exchange(waiting_, {});
}

int64_t CChordReader::NextTime() const { return std::min(waiting_ ? waiting_->due : never, matchAgain_); }

void CChordReader::Match(const KeySet& keys, int64_t now) {
    const CChord chord = ChordOfKeys(method_, keys);
    const bool letGo = now > lastDown_;
    if (!chord || (letGo && chord == newest_)) return;
    newest_ = chord;
    int32_t velocity = 0;
    for (size_t key = 0; key < keys.size(); ++key)
        if (keys[key]) velocity = std::max(velocity, keys_[key].velocity);
    waiting_ = {chord, velocity, lastDown_, std::max(now, lastDown_ + SettlingTime(method_, chord)), letGo};
}

KeySet CChordReader::Ringing(int64_t now) const {
    if (method_ != ChordMethod::Guitar) return down_;
    KeySet keys = down_;
    for (size_t key = 0; key < keys.size(); ++key)
        if (struck_[key] && now - keys_[key].struck <= guitarRing) keys.set(key);
    return keys;
}
