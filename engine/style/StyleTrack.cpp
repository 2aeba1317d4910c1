#include "style/StyleTrack.h"

#include <algorithm>
#include <array>
#include <cstdlib>

namespace {

using Row = std::array<int32_t, 7>;  // semitones above the root of degrees 1 to 7; 12 is the root above

/// What a pattern's degrees become over each chord type: in melodies and bass lines, and in chord parts.
struct Degrees {
    Row scale, voices;
};

constexpr std::array<Degrees, CChord::types> degrees{{
    {{0, 2, 4, 5, 7, 9, 11}, {0, 2, 4, 5, 7, 9, 12}},      // major
    {{0, 2, 4, 5, 7, 9, 11}, {0, 2, 4, 5, 7, 9, 9}},       // 6
    {{0, 2, 4, 5, 7, 9, 11}, {0, 2, 4, 5, 7, 9, 11}},      // Maj7
    {{0, 2, 4, 6, 7, 9, 11}, {0, 2, 4, 6, 7, 9, 11}},      // Maj7(#11)
    {{0, 2, 4, 5, 7, 9, 11}, {0, 2, 4, 5, 7, 9, 12}},      // add(9)
    {{0, 2, 4, 5, 7, 9, 11}, {0, 2, 4, 5, 7, 9, 11}},      // Maj7(9)
    {{0, 2, 4, 5, 7, 9, 11}, {0, 2, 4, 5, 7, 9, 9}},       // 6(9)
    {{0, 2, 4, 6, 8, 9, 11}, {0, 2, 4, 6, 8, 8, 12}},      // aug
    {{0, 2, 3, 5, 7, 9, 10}, {0, 2, 3, 5, 7, 7, 12}},      // m
    {{0, 2, 3, 5, 7, 9, 10}, {0, 2, 3, 5, 7, 9, 9}},       // m6
    {{0, 2, 3, 5, 7, 9, 10}, {0, 2, 3, 5, 7, 7, 10}},      // m7
    {{0, 2, 3, 5, 6, 8, 10}, {0, 0, 3, 5, 6, 6, 10}},      // m7b5
    {{0, 2, 3, 5, 7, 9, 10}, {0, 2, 3, 5, 7, 7, 12}},      // madd(9)
    {{0, 2, 3, 5, 7, 9, 10}, {0, 2, 3, 5, 7, 7, 10}},      // m7(9)
    {{0, 2, 3, 5, 7, 9, 10}, {0, 2, 3, 5, 7, 7, 10}},      // m7(11)
    {{0, 2, 3, 5, 7, 9, 11}, {0, 2, 3, 5, 7, 7, 11}},      // mMaj7
    {{0, 2, 3, 5, 7, 9, 11}, {0, 2, 3, 5, 7, 7, 11}},      // mMaj7(9)
    {{0, 2, 3, 5, 6, 8, 9}, {0, 0, 3, 3, 6, 6, 12}},       // dim
    {{0, 2, 3, 5, 6, 8, 9}, {0, 0, 3, 3, 6, 6, 9}},        // dim7
    {{0, 2, 4, 5, 7, 9, 10}, {0, 2, 4, 5, 7, 9, 10}},      // 7
    {{0, 2, 5, 5, 7, 9, 10}, {0, 2, 5, 5, 7, 9, 10}},      // 7sus4
    {{0, 2, 4, 5, 6, 8, 10}, {0, 2, 4, 4, 6, 6, 10}},      // 7b5
    {{0, 2, 4, 5, 7, 9, 10}, {0, 2, 4, 5, 7, 9, 10}},      // 7(9)
    {{0, 2, 4, 6, 7, 9, 10}, {0, 2, 4, 6, 7, 9, 10}},      // 7(#11)
    {{0, 2, 4, 5, 7, 9, 10}, {0, 2, 4, 5, 7, 9, 10}},      // 7(13)
    {{0, 1, 4, 5, 7, 8, 10}, {0, 1, 4, 5, 7, 7, 10}},      // 7(b9)
    {{0, 2, 4, 5, 7, 8, 10}, {0, 2, 4, 5, 7, 8, 10}},      // 7(b13)
    {{0, 3, 4, 5, 7, 8, 10}, {0, 3, 4, 5, 7, 7, 10}},      // 7(#9)
    {{0, 2, 4, 6, 8, 9, 11}, {0, 2, 4, 6, 8, 8, 11}},      // Maj7aug
    {{0, 2, 4, 6, 8, 8, 10}, {0, 2, 4, 6, 8, 8, 10}},      // 7aug
    {{0, 0, 0, 0, 12, 12, 12}, {0, 0, 0, 0, 12, 12, 12}},  // 1+8
    {{0, 0, 0, 7, 7, 7, 12}, {0, 0, 0, 7, 7, 7, 12}},      // 1+5
    {{0, 2, 5, 5, 7, 9, 10}, {0, 2, 5, 5, 7, 7, 12}},      // sus4
    {{0, 2, 2, 5, 7, 9, 10}, {0, 2, 2, 2, 7, 7, 12}},      // 1+2+5
}};

constexpr bool IsFifthOrOctave(int32_t type) { return type == ChordType::Fifth || type == ChordType::Octave; }

/// The row by which a source chord's notes are read. Root and fifth alone say nothing of the other degrees, so they are
/// read as major, unless they are played on the same chord.
const Degrees& SourceRow(int32_t sourceType, int32_t type) {
    return degrees[size_t(IsFifthOrOctave(sourceType) && sourceType != type ? 0 : sourceType)];
}

/// The degree 0 to 6 of an interval above the root, -1 for a note outside the row.
int32_t FindDegree(const Row& row, int32_t interval) {
    for (const int32_t degree : {0, 2, 4, 6, 1, 3, 5})
        if (row[size_t(degree)] % 12 == interval) return degree;
    return -1;
}

int32_t FindChordDegree(const Degrees& source, int32_t interval) {
    const int32_t degree = FindDegree(source.voices, interval);
    return degree >= 0 ? degree : FindDegree(source.scale, interval);
}

/// A note between the degrees stays where the new scale has it, or has no room to lean to either side; else it falls on
/// its lower neighbour.
int32_t Chromatic(int32_t interval, const Row& source, const Row& target) {
    for (const int32_t value : target)
        if (value == interval) return interval;
    size_t lower = 0;
    for (size_t degree = 0; degree < 7; ++degree)
        if (source[degree] < interval && source[degree] > source[lower]) lower = degree;
    size_t upper = 0;
    while (upper < 7 && source[upper] <= interval) ++upper;
    const int32_t above = upper < 7 ? target[upper] : 12;
    return target[lower] == above ? interval : target[lower];
}

/// The minor modes move only what differs between major and minor.
int32_t Modal(int32_t interval, int32_t sourceType, int32_t type, bool harmonic) {
    const auto isMinor = [](int32_t t) { return t >= ChordType::Minor && t <= ChordType::Diminished7; };
    const auto isNeither = [](int32_t t) { return t == ChordType::SevenSus4 || t >= ChordType::Octave; };
    if (isNeither(sourceType) || isNeither(type) || isMinor(sourceType) == isMinor(type)) return interval;
    if (isMinor(type)) return interval == 4 ? 3 : harmonic && interval == 9 ? 8 : interval;
    return interval == 3 ? 4 : harmonic && interval == 8 ? 9 : interval;
}

/// The chord's voices take the nearest inversion: of all turns the one that moves them least, the first on a tie.
int32_t Inverted(int32_t note, int32_t degree, uint8_t chordDegrees, int32_t sourceRoot, const Degrees& source,
                 int32_t root, const Degrees& target) {
    // a seventh that the chord lacks doubles the root and takes no part in the turn
    const bool doubled = (chordDegrees & 1) && (chordDegrees & 0x40) && target.voices[6] == 12;
    std::array<int32_t, 4> from, to;
    int32_t voices = 0, voice = -1;
    for (int32_t d = 0; d < 7; ++d) {
        if (!(chordDegrees >> d & 1) || (d == 6 && doubled)) continue;
        if (d == degree) voice = voices;
        const int32_t value = source.voices[size_t(d)];
        from[size_t(voices)] = sourceRoot + (value == 12 ? source.scale[size_t(d)] : value);
        to[size_t(voices++)] = root + target.voices[size_t(d)];
    }
    const auto move = [&](int32_t k, int32_t turn) {
        return NearestKey(to[size_t((k + turn) % voices)], from[size_t(k)]) - from[size_t(k)];
    };
    int32_t best = 0, least = INT32_MAX;
    for (int32_t turn = 0; turn < voices; ++turn) {
        int32_t sum = 0;
        for (int32_t k = 0; k < voices; ++k) sum += std::abs(move(k, turn));
        if (sum < least) least = sum, best = turn;
    }
    if (voice < 0) return NearestKey(to[size_t(best)], note + 1);
    return note + move(voice, best);
}

}  // namespace

int32_t NearestKey(int32_t pitch, int32_t key) noexcept {
    const int32_t up = ((pitch - key) % 12 + 12) % 12;
    return key + (up > 5 ? up - 12 : up);
}

const TrackField* FindTrackField(int32_t code) {
    static constexpr std::array<TrackField, 13> fields{{
        {TrackFieldCode::Defaults, "Set Default Properties"},
        {TrackFieldCode::Clear, "Clear Track"},
        {TrackFieldCode::Name, "Change Track Name"},
        {TrackFieldCode::Channel, "Change Destination Channel", &CStyleTrack::destination, -1, 15},
        {TrackFieldCode::Drum, "Change Drum Track Indicator"},
        {TrackFieldCode::SourceRoot, "Change Chord Note", &CStyleTrack::sourceRoot, 0, 11},
        {TrackFieldCode::SourceType, "Change Chord Type", &CStyleTrack::sourceType, 0, CChord::types - 1},
        {TrackFieldCode::Ntt, "Change Transposition Type", &CStyleTrack::ntt, 0, CStyleTrack::HarmonicMinor},
        {TrackFieldCode::LowNote, "Change Note Low", &CStyleTrack::lowNote, 0, 127},
        {TrackFieldCode::HighNote, "Change Note High", &CStyleTrack::highNote, 0, 127},
        {TrackFieldCode::HighKey, "Change High Key", &CStyleTrack::highKey, 0, 11},
        {TrackFieldCode::Retrigger, "Change Retrigger Rule", &CStyleTrack::retrigger, 0, CStyleTrack::RestartToRoot},
        {TrackFieldCode::Ntr, "Change Note Transposition Rule", &CStyleTrack::ntr, 0, CStyleTrack::RootFixed},
    }};
    const auto found =
        std::find_if(fields.begin(), fields.end(), [&](const auto& field) { return field.code == code; });
    return found == fields.end() ? nullptr : &*found;
}

void TrackField::Set(CStyleTrack& track, int32_t value, std::string_view text) const {
    if (number && Allows(value)) track.*number = value;
    if (code == TrackFieldCode::Name) track.name = text;
    if (code == TrackFieldCode::Drum) track.drum = value == 1;
}

CStyleTrack CStyleTrack::Default(int32_t track) {
    return ForDestination(track == 1 ? 15 : track < 8 ? track + 8 : track);
}

CStyleTrack CStyleTrack::ForDestination(int32_t destination) {
    CStyleTrack track{.destination = destination, .name = "instrum", .retrigger = Restart};
    if (destination == MidiChannel::Drums) {
        track.name = "drums";
        track.drum = true;
        track.ntr = RootFixed;
        track.ntt = Bypass;
        track.retrigger = Stop;
    } else if (destination == MidiChannel::Bass) {
        track.name = "bass";
        track.ntt = Bass;
        track.retrigger = Stop;
    }
    return track;
}

bool CStyleTrack::Plays(const CChord& chord) const noexcept {
    if (!chord) return drum;
    return roots >> chord.root & 1 && types >> chord.type & 1;
}

uint8_t CStyleTrack::ChordDegree(int32_t note) const noexcept {
    const int32_t degree = FindChordDegree(SourceRow(sourceType, -1), (note - sourceRoot + 120) % 12);
    return degree >= 0 && degree % 2 == 0 ? uint8_t(1 << degree) : 0;
}

int32_t CStyleTrack::Limited(int32_t key) const noexcept {
    while (key > highNote) key -= 12;
    while (key < lowNote) key += 12;
    while (key > 127) key -= 12;
    return key;
}

int32_t CStyleTrack::Key(int32_t note, const CChord& chord, uint8_t chordDegrees) const noexcept {
    if (!chord || IsFixed()) return note;
    const int32_t root = chord.root, type = chord.type;
    const bool onBass = ntt == Bass && chord.bass >= 0 && chord.bass != root;
    if (root == sourceRoot && type == sourceType && !onBass) return Limited(note);

    const Degrees& source = SourceRow(sourceType, type);
    const Degrees& target = degrees[size_t(type)];
    const int32_t interval = (note - sourceRoot + 120) % 12;
    int32_t moved = interval, degree = -1;
    if (ntt == Chord || ntt == Melody || ntt == Bass) {
        degree = ntt == Chord ? FindChordDegree(source, interval) : FindDegree(source.scale, interval);
        // an eleventh would rub against the major third
        const bool rubs = ntt == Chord && degree == 3 && sourceType == ChordType::Minor11 && target.voices[2] == 4;
        const Row& row = ntt == Chord ? target.voices : target.scale;
        if (type != sourceType)
            moved = degree < 0 ? Chromatic(interval, source.scale, target.scale) : row[size_t(rubs ? 4 : degree)];
    } else if (ntt != Bypass) {
        moved = Modal(interval, sourceType, type, ntt == HarmonicMinor);
    }

    if (ntr == RootFixed && ntt == Chord) {
        if (degree < 0 || !(chordDegrees >> degree & 1)) return Limited(NearestKey(root + moved, note));
        return Limited(Inverted(note, degree, chordDegrees, sourceRoot, source, root, target));
    }

    // where a root lies: below the high key, or near the source root when that is fixed
    const auto place = [&](int32_t pitch) {
        if (ntr == RootFixed) return NearestKey(pitch, sourceRoot);
        return pitch > highKey ? pitch - 12 : pitch;
    };
    int32_t base = place(root);
    if (onBass) {
        const int32_t bass = place(chord.bass);
        while (base - bass > 6) base -= 12;
        while (bass - base > 6) base += 12;
        if (interval == 0) base = bass;
    }
    return Limited(note - interval + moved + base - place(sourceRoot));
}
