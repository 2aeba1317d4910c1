#include "tools/NoteGenerator.h"

#include <algorithm>
#include <tuple>

namespace {

/// Keys that may be played. A range without room gives the nearest one outside.
class Range {
public:
    explicit Range(const CInstrument& instrument) {
        const auto held = [](int32_t note) { return std::clamp(note, 0, 127); };
        std::tie(low, high) = std::minmax({held(instrument.lowestNote), held(instrument.highestNote)});
    }

    /// One of the keys of a pitch, each as likely.
    int32_t Any(int32_t pitch, zeph::Random& random) const {
        const int32_t first = low + (pitch - low % 12 + 12) % 12;
        if (first > high) return NearestOutside(1U << pitch);
        return first + 12 * zeph::Draw(random, (high - first) / 12 + 1);
    }

    /// Of two equally near the lower one.
    int32_t Nearest(int32_t key, uint32_t pitches) const {
        for (int32_t step = 0; step <= high - low; ++step)
            for (const int32_t candidate : {key - step, key + step})
                if (candidate >= low && candidate <= high && pitches >> candidate % 12 & 1) return candidate;
        return NearestOutside(pitches);
    }

    int32_t low, high;

private:
    int32_t NearestOutside(uint32_t pitches) const {
        for (int32_t step = 1; step < 12; ++step) {
            if (low >= step && pitches >> (low - step) % 12 & 1) return low - step;
            if (high + step < 128 && pitches >> (high + step) % 12 & 1) return high + step;
        }
        return low;
    }
};

/// The next chord note of a line that goes up and down and turns at the ends of the range.
int32_t Follow(const Range& range, uint32_t pitches, int32_t previous, bool& down) {
    if (previous < 0) return range.Nearest(range.low, pitches);
    for (int32_t turns = 0; turns < 2; ++turns, down = !down) {
        const int32_t step = down ? -1 : 1;
        for (int32_t key = std::clamp(previous, range.low - 1, range.high + 1) + step;
             key >= range.low && key <= range.high; key += step)
            if (pitches >> key % 12 & 1) return key;
    }
    return range.Nearest(previous, pitches);
}

}  // namespace

int32_t zeph::Draw(Random& random, int32_t count) { return int32_t(random() % uint32_t(count)); }

bool zeph::ChanceResult(int32_t level, Random& random) {
    constexpr std::array<int32_t, 9> percent{0, 3, 8, 20, 50, 80, 92, 97, 100};
    return Draw(random, 100) < percent[size_t(std::clamp(level, 0, 8))];
}

void GeneratedKeys::Add(int32_t key) {
    if (key >= 0 && count < keys.size() && std::find(begin(), end(), key) == end()) keys[count++] = key;
}

GeneratedKeys NoteGenerator::Next(const CInstrument& instrument, const CChord& chord, zeph::Random& random) {
    const Range range(instrument);
    const uint32_t pitches = chord.Pitches();
    GeneratedKeys keys;
    if (instrument.type == GeneratorType::Chord) {
        const int32_t root = range.Any(chord.root, random);
        for (const int8_t tone : chord.Tones()) {
            int32_t key = root + tone;
            while (tone && key > range.high) key -= 12;
            keys.Add(key);
        }
    } else if (instrument.type == GeneratorType::Bass) {
        keys.Add(range.Any(chord.bass < 0 ? chord.root : chord.bass, random));
    } else if (instrument.type == GeneratorType::Arpeggio) {
        int32_t key = -1;
        if (instrument.subtype == ArpeggioType::OnePitch) key = range.Any(chord.root, random);
        if (instrument.subtype == ArpeggioType::UpAndDown) key = Follow(range, pitches, previous_, down_);
        if (instrument.subtype == ArpeggioType::AtRandom)
            for (int32_t draws = 0; draws < 4 && (key < 0 || key == previous_); ++draws)
                key = range.Nearest(range.low + zeph::Draw(random, range.high - range.low + 1), pitches);
        keys.Add(previous_ = key);
    }
    return keys;
}
