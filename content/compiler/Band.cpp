#include "Band.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <iterator>
#include <utility>

namespace content {

namespace {

constexpr int32_t quarter = 480, thirtySecond = 60;
constexpr double early = 20;                       // ticks by which a hand may be ahead and still means what comes
constexpr int32_t staccato = 95, slideTime = 120;  // milliseconds
constexpr int32_t handMoves = 50;  // so long before the bar line a short stroke is over: the next chord may be early

constexpr std::array<std::array<int32_t, 7>, 3> scales{
    {{0, 2, 4, 5, 7, 9, 11}, {0, 2, 3, 5, 7, 9, 10}, {0, 2, 4, 5, 7, 9, 10}}};
constexpr std::array<int32_t, 3> sourceTypes{2, 10, 19};
constexpr std::array<std::string_view, 3> familyTags{"", "/m", "/7"};

constexpr std::array<int32_t, 4> breath{0, -3, 1, 3};  // velocities of the four bars of a sentence
int32_t Growth(char letter) { return -8 + 5 * (letter - 'A'); }

/// What an instrument can play, from a General MIDI program on.
struct Range {
    int32_t program, low, high;
};
constexpr Range ranges[] = {
    {0, 36, 98},   {6, 36, 89},   {7, 36, 84},   {8, 60, 108},  {9, 72, 108},  {10, 60, 96},  {11, 53, 89},
    {12, 45, 96},  {13, 65, 108}, {14, 60, 79},  {15, 48, 86},  {16, 36, 96},  {21, 48, 93},  {22, 60, 96},
    {23, 48, 93},  {24, 40, 84},  {32, 28, 55},  {40, 55, 100}, {41, 48, 84},  {42, 36, 72},  {43, 28, 55},
    {44, 36, 96},  {46, 36, 98},  {47, 38, 57},  {48, 36, 96},  {52, 48, 81},  {55, 48, 79},  {56, 54, 82},
    {57, 40, 72},  {58, 28, 55},  {59, 54, 82},  {60, 41, 77},  {61, 41, 84},  {62, 36, 84},  {64, 56, 87},
    {65, 49, 80},  {66, 44, 76},  {67, 36, 69},  {68, 58, 91},  {69, 52, 81},  {70, 34, 72},  {71, 50, 91},
    {72, 74, 108}, {73, 60, 96},  {77, 55, 84},  {78, 60, 96},  {79, 60, 84},  {80, 36, 96},  {104, 48, 77},
    {105, 48, 84}, {106, 36, 96}, {108, 48, 84}, {109, 36, 96}, {110, 55, 96}, {111, 36, 96}, {114, 52, 84},
    {115, 36, 96},
};

Range RangeOf(int32_t program) {
    const auto next = std::upper_bound(std::begin(ranges), std::end(ranges), program,
                                       [](int32_t wanted, const Range& range) { return wanted < range.program; });
    return next[-1];
}

bool IsDrum(const Player& player, std::string_view name) { return player.role == Role::Drum && player.name == name; }

Family FamilyOf(const CChord& chord) {
    for (const Family family : {Family::Minor, Family::Seventh})
        if (TypesOf(family) >> chord.type & 1) return family;
    return Family::Major;
}

bool PlaysIn(const Player& player, const FormBar& bar) {
    const auto isMeant = [&](const std::string& name) {
        return name == player.name || (player.role == Role::Drum && name == "drums");
    };
    return bar.players.empty() || std::any_of(bar.players.begin(), bar.players.end(), isMeant);
}

/// Which of a bar's chords is in force.
size_t ChordAt(const FormBar& bar, double tick, int32_t barTicks) {
    const size_t count = bar.chords.size();
    return std::min(size_t(std::max(0.0, tick + early / 2) * double(count) / barTicks), count - 1);
}

/// A tune takes the sharps and flats of its chord: semitones for one of its notes in C major or C minor.
int32_t Accidental(int32_t note, Family key, const CChord& chord) {
    constexpr std::array<int32_t, 12> major{0, 1, 0, -1, 0, 0, 1, 0, -1, 0, -1, 0};  // by the altered note
    constexpr std::array<int32_t, 12> minor{0, -1, 0, 0, 1, 0, 1, 0, 0, 1, 0, 1};
    for (const auto tone : chord.Tones()) {
        const int32_t pitch = (chord.root + tone) % 12;
        const int32_t step = (key == Family::Minor ? minor : major)[size_t(pitch)];
        if ((note + step) % 12 == pitch) return step;
    }
    return 0;
}

uint8_t ChordDegrees(const CStyleTrack& track, const std::vector<BandNote>& notes) {
    uint8_t degrees = 0;
    for (const BandNote& note : notes) degrees |= track.ChordDegree(note.key);
    return degrees;
}

}  // namespace

uint64_t TypesOf(Family family) {
    constexpr uint64_t minor = 0x7FF00, seventh = 0x2FE80000;
    if (family == Family::Minor) return minor;
    return family == Family::Seventh ? seventh : CStyleTrack::allTypes & ~minor & ~seventh;
}

// Hands

double Band::Swung(double tick, size_t steps) const {
    const size_t inBeat = style_.denominator == 4 ? steps / size_t(style_.numerator) : 0;
    if (!style_.swingUnit || inBeat == 3 || inBeat == 6) return tick;  // triplets have their own swing
    const double unit = style_.swingUnit == 8 ? quarter : quarter / 2, swing = style_.swing / 100.0;
    const double start = std::floor(tick / unit) * unit, place = (tick - start) / unit;
    return start + unit * (place < 0.5 ? place * 2 * swing : swing + (place - 0.5) * 2 * (1 - swing));
}

/// One hand plays weaker between the beats.
int32_t Band::Weight(double tick) const {
    const double inBeat = std::fmod(tick, BeatTicks());
    if (tick == 0) return 4;
    if (inBeat == 0) return 0;
    if (style_.denominator == 8) return -10;
    return inBeat * 2 == BeatTicks() ? -6 : -11;
}

// Figures

/// Over a minor chord a sixth would be wrong two times in three, so lines and basses take the seventh. A bass does so
/// over a seventh chord too, which may lead to a minor one.
Band::Choice Band::ChooseFigure(const Player& player, const std::string& name, Family family) {
    if (!player.figures.contains(name)) return {};
    const auto own = player.figures.find(name + std::string(familyTags[size_t(family)]));
    if (family != Family::Major && own != player.figures.end()) return {&own->second, family};
    const Figure& figure = player.figures.at(name);
    const bool avoidsSixths =
        player.role == Role::Bass ? family != Family::Major : player.role == Role::Line && family == Family::Minor;
    if (!avoidsSixths) return {&figure};
    const auto hasSixth = [](const Cell& cell) {
        return std::any_of(cell.degrees.begin(), cell.degrees.end(), [](Degree degree) { return degree.step == 5; });
    };
    for (const Bar& bar : figure)
        if (std::any_of(bar.begin(), bar.end(), hasSixth)) return {&figure, family, true};
    return {&figure};
}

/// The figure in force in a Main: its own, or that of the Main before.
Band::Choice Band::Choose(const Player& player, char letter, Family family) {
    while (letter > 'A' && !player.figures.contains(std::string(1, letter))) --letter;
    return ChooseFigure(player, std::string(1, letter), family);
}

std::vector<BandNote> Band::PlayDrum(const Player& player, const Bar& bar, int32_t number, char letter) const {
    constexpr std::array<std::string_view, 8> timeKeepers{"hh", "rd", "ma", "ca", "tb", "gu", "tr", "sb"};
    const double step = double(BarTicks()) / double(bar.size());
    const bool keepsTime = std::count(timeKeepers.begin(), timeKeepers.end(), player.name);
    const bool rings = player.name == "hh" || player.name == "rd" || player.name == "cr";
    const char first = DrumKey(player.name, 'x') ? 'x' : 'h';
    std::vector<BandNote> notes;
    int32_t last = 0;
    for (size_t i = 0; i < bar.size(); ++i) {
        const char sign = bar[i].sign;
        const double tick = double(i) * step;
        if (sign == '.') last = 0;
        if (sign == '~' && last) {
            const int32_t count = std::max(1, int32_t(step) / thirtySecond);
            for (int32_t k = 0; k < count; ++k) {
                const double at = tick + k * step / count;
                notes.push_back({Swung(tick, bar.size()) + k * step / count, 30, last,
                                 66 + k % 2 * 6 + int32_t(20 * at / BarTicks())});
            }
        }
        if (sign == '.' || sign == '~') continue;
        const bool light = sign == 'i' || sign == 'I';
        last = DrumKey(player.name, light ? first : char(std::tolower(sign)));
        int32_t velocity = std::isupper(sign) ? 112 : 92;
        if (light) velocity = player.name == "sd" ? 40 : player.name == "rs" ? 44 : player.name == "bd" ? 60 : 62;
        velocity += breath[size_t(number % 4)] + Growth(letter);
        if (sign == 'x' && keepsTime) velocity += Weight(tick);
        double at = Swung(tick, bar.size());
        if (player.name == "sd" || player.name == "cp" || player.name == "rs") at += Milliseconds(style_.late);
        if (style_.numerator == 3 && tick >= BeatTicks() && tick < 2 * BeatTicks()) at -= Milliseconds(style_.lilt);
        notes.push_back({at, rings ? step : thirtySecond, last, velocity});
    }
    return notes;
}

std::vector<BandNote> Band::PlayPitched(const Player& player, const Choice& choice, const Bar& bar, int32_t number,
                                        char letter) const {
    const double step = double(BarTicks()) / double(bar.size());
    const auto keyOf = [&](Degree degree) {
        if (choice.sixthsRise && degree.step == 5) degree.step = 6;
        return player.base + scales[size_t(choice.family)][size_t(degree.step)] + 12 * degree.octave;
    };
    std::vector<BandNote> notes;
    size_t held = 0;  // first note that still sounds
    std::vector<int32_t> last;
    double damped = BarTicks();  // when the hand lets go of a short stroke
    const auto end = [&](double tick) {
        for (; held < notes.size(); ++held)
            notes[held].length =
                std::max(40.0, std::min((tick - notes[held].tick) * notes[held].length, damped - notes[held].tick));
    };
    for (size_t i = 0; i < bar.size(); ++i) {
        const char sign = bar[i].sign;
        const double tick = double(i) * step;
        double at = Swung(tick, bar.size());
        if (style_.numerator == 3 && tick >= BeatTicks() && tick < 2 * BeatTicks()) at -= Milliseconds(style_.lilt);
        if (player.role == Role::Bass) at += Milliseconds(style_.late) / 2;
        if (sign == '-') continue;
        end(at);
        if (sign == '~') {
            const int32_t count = std::max(1, int32_t(step) / thirtySecond);
            for (int32_t k = 0; k < count; ++k)
                for (const int32_t key : last)
                    notes.push_back({at + k * step / count, step / count * 0.9, key, 70 + k % 2 * 5});
            held = notes.size();
            continue;
        }
        last.clear();
        if (sign == '.') continue;
        damped = BarTicks();
        if (bar[i].isShort) damped = std::min(at + Milliseconds(staccato), BarTicks() - Milliseconds(handMoves));
        for (const Degree degree : sign ? player.voicing : bar[i].degrees) last.push_back(keyOf(degree));
        std::sort(last.begin(), last.end());
        const bool strummed = sign == 'v' || sign == '^';
        if (sign == '^') {
            std::reverse(last.begin(), last.end());
            last.resize(std::min<size_t>(last.size(), 3));
        }
        const double spread = strummed                                        ? Milliseconds(11)
                              : last.size() > 2 && player.role == Role::Chord ? Milliseconds(3)
                                                                              : 0;
        int32_t velocity = sign == 'X' ? 104 : sign == 'i' ? 64 : sign == 'v' ? 90 : sign == '^' ? 76 : 88;
        if (sign != 'X' && sign != 'i') velocity += Weight(tick);
        velocity += breath[size_t(number % 4)] + Growth(letter);
        for (size_t k = 0; k < last.size(); ++k) {
            const bool top = last.size() > 1 && k + 1 == last.size();
            // the length is a share until the end is known
            notes.push_back({at + double(k) * spread, player.role == Role::Pad || strummed ? 0.98 : 0.92, last[k],
                             velocity + (top ? 4 : 0), bar[i].slides && k == 0 ? Milliseconds(slideTime) : 0});
        }
    }
    end(BarTicks());
    return notes;
}

std::vector<BandNote> Band::PlayBar(const Player& player, const Choice& choice, const Bar& bar, int32_t number,
                                    char letter) const {
    return player.role == Role::Drum ? PlayDrum(player, bar, number, letter)
                                     : PlayPitched(player, choice, bar, number, letter);
}

/// Four bars of a Main.
Performance Band::Play(const Player& player, char letter, Family family) const {
    const Choice choice = Choose(player, letter, family);
    Performance played{.player = &player, .family = choice.family, .notes = {}};
    for (int32_t bar = 0; choice.figure && bar < 4; ++bar)
        for (BandNote note :
             PlayBar(player, choice, (*choice.figure)[size_t(bar) % choice.figure->size()], bar, letter)) {
            note.tick += bar * BarTicks();
            played.notes.push_back(note);
        }
    return played;
}

// Parts

Part Band::Main(char letter) const {
    Part part;
    for (const Player& player : style_.players)
        for (const Family family : families) {
            Performance played = Play(player, letter, family);
            if (played.family == family && !played.notes.empty()) part.push_back(std::move(played));
        }
    return part;
}

/// Where a Main's fill takes over: the higher the Main, the sooner. A run needs two beats to lead anywhere.
double Band::FillStart(const Player& player, char letter) const {
    const int32_t beats = BarTicks() / BeatTicks();
    int32_t filled = std::max(letter - 'A' + 1, player.role == Role::Drum ? 1 : 2);
    if (beats == 2) filled = letter < 'C' ? 1 : 2;
    return std::max(0, BarTicks() - filled * BeatTicks());
}

/// Without notes where the player has nothing of his own for the family.
Performance Band::PlayFill(const Player& player, char letter, char target, Family family) const {
    Performance played{.player = &player, .family = family, .notes = {}};
    Choice main = Choose(player, letter, family), fill = ChooseFigure(player, "F", family);
    const bool isDrum = player.role == Role::Drum;
    if ((main.family != family && fill.family != family) || (!main.figure && !isDrum)) return played;
    main.family = fill.family = family;
    const double start = FillStart(player, target);
    const bool goesOn = !fill.figure && player.role != Role::Line && (!isDrum || player.name == "bd");
    if (main.figure)
        for (BandNote note : PlayBar(player, main, main.figure->front(), 3, letter)) {
            if (!goesOn && note.tick >= start - early) continue;
            if (!goesOn) note.length = std::min(note.length, start - note.tick);
            played.notes.push_back(note);
        }
    if (fill.figure)
        for (BandNote note : PlayBar(player, fill, fill.figure->front(), 3, target)) {
            if (isDrum) note.velocity -= 8;  // what follows must not drown
            if (note.tick >= start - early) played.notes.push_back(note);
        }
    return played;
}

Part Band::Fill(char letter, char target) const {
    Part part;
    for (const Player& player : style_.players)
        for (const Family family : families) {
            Performance played = PlayFill(player, letter, target, family);
            if (!played.notes.empty()) part.push_back(std::move(played));
        }
    return part;
}

Part Band::Intro(char letter) const { return PlayForm(style_.intros.at(letter), letter, true); }

Part Band::Ending(char letter) const { return PlayForm(style_.endings.at(letter), letter, false); }

/// The band strikes and stops, the drummer leads back with the last beat of the fill.
Part Band::Break() const {
    const double start = BarTicks() - BeatTicks();
    Part part;
    for (const Player& player : style_.players) {
        Performance played{.player = &player, .notes = Strike(player, style_.stop.bars.front())};
        const auto fill = player.figures.find("F");
        if (player.role == Role::Drum && fill != player.figures.end()) {
            std::erase_if(played.notes, [&](const BandNote& note) { return note.tick >= start - early; });
            for (const BandNote& note : PlayDrum(player, fill->second.front(), 3, 'C'))
                if (note.tick >= start - early) played.notes.push_back(note);
        }
        if (!played.notes.empty()) part.push_back(std::move(played));
    }
    return part;
}

/// What a player gives to strokes of the whole band.
std::vector<BandNote> Band::Strike(const Player& player, const FormBar& bar) const {
    const auto isBassDrum = [](const Player& other) { return IsDrum(other, "bd"); };
    const auto isDrum = [](const Player& other) { return other.role == Role::Drum; };
    auto beat = std::find_if(style_.players.begin(), style_.players.end(), isBassDrum);
    if (beat == style_.players.end()) beat = std::find_if(style_.players.begin(), style_.players.end(), isDrum);
    std::vector<int32_t> keys{player.base};
    if (player.role != Role::Bass && !player.voicing.empty()) {
        keys.clear();
        for (const Degree degree : player.voicing)
            keys.push_back(player.base + scales[0][size_t(degree.step)] + 12 * degree.octave);
    }
    const double step = double(BarTicks()) / double(bar.hits.size());
    std::vector<BandNote> notes;
    for (size_t i = 0; i < bar.hits.size(); ++i) {
        const char sign = bar.hits[i];
        if (sign == '.' || sign == '-') continue;
        const size_t end = std::min(bar.hits.find_first_not_of('-', i + 1), bar.hits.size());
        const double tick = Swung(double(i) * step, bar.hits.size()), length = double(end - i) * step * 0.92;
        if (player.role != Role::Drum) {
            const int32_t velocity = sign == 'X' ? 104 : sign == 'x' ? 90 : 66;
            for (const int32_t key : keys) notes.push_back({tick, length, key, velocity - (bar.keepsTime ? 14 : 0)});
        } else if (&player == &*beat || (player.name == "sd" && sign == 'x') ||
                   (sign == 'X' && (player.name == "cr" || player.name == "rd"))) {
            const int32_t key = DrumKey(player.name, DrumKey(player.name, 'x') ? 'x' : 'h');
            notes.push_back({tick, length, key, sign == 'X' ? 108 : sign == 'x' ? 92 : 60});
        }
    }
    return notes;
}

/// The figures of a Main on other chords. What leads in ends with the drummer's fill. A tune silences the other lines.
Part Band::PlayForm(const Form& form, char letter, bool leadsIn) const {
    const char main = letter == 'A' ? 'A' : letter == 'B' ? 'C' : 'B';
    Part part;
    for (const Player& player : style_.players) {
        Performance played{.player = &player, .notes = {}};
        const bool isSoloist = form.IsSoloist(player);
        if (!isSoloist && player.role == Role::Line && !form.tune.empty()) continue;
        for (size_t i = 0; i < form.bars.size(); ++i) {
            const FormBar& bar = form.bars[i];
            if (!isSoloist && !PlaysIn(player, bar)) continue;
            const bool fills = leadsIn && i + 1 == form.bars.size();
            const bool isAlone = !bar.players.empty() && bar.players.size() < 3 && bar.hits.empty();
            for (BandNote note :
                 isSoloist ? PlayTune(player, form, i) : PlayFormBar(player, bar, int32_t(i), main, fills)) {
                if (isSoloist || isAlone) note.velocity += 14;
                if (!isSoloist && !form.tune.empty()) note.velocity -= 10;  // room for the tune
                note.tick += double(i) * BarTicks();
                played.notes.push_back(note);
            }
        }
        if (!played.notes.empty()) part.push_back(std::move(played));
    }
    return part;
}

std::vector<BandNote> Band::PlayTune(const Player& player, const Form& form, size_t number) const {
    const Family key = form.IsMinor() ? Family::Minor : Family::Major;
    const FormBar& bar = form.bars[number];
    std::vector<BandNote> notes = PlayPitched(player, {.family = key}, form.tune[number], int32_t(number), 'B');
    for (BandNote& note : notes) note.key += Accidental(note.key, key, bar.chords[ChordAt(bar, note.tick, BarTicks())]);
    return notes;
}

std::vector<BandNote> Band::PlayFormBar(const Player& player, const FormBar& bar, int32_t number, char letter,
                                        bool fills) const {
    const double share = double(BarTicks()) / double(bar.chords.size());
    const auto fill = player.figures.find("F");
    const bool hasFill = fills && player.role == Role::Drum && fill != player.figures.end();
    const int32_t beats = BarTicks() / BeatTicks();
    const bool stops = fills && (hasFill || (player.role == Role::Drum && player.name != "bd"));
    const double end = stops ? BarTicks() - std::min(2, beats - 1) * BeatTicks() - early : BarTicks();

    const bool strikes = !bar.hits.empty() && !(bar.keepsTime && player.role <= Role::Bass);

    std::vector<BandNote> notes;
    for (size_t i = 0; i < bar.chords.size(); ++i) {
        const Family family = FamilyOf(bar.chords[i]);
        Performance pattern = Play(player, letter, family);
        if (strikes) pattern = {.player = &player, .notes = Strike(player, bar)};
        const CStyleTrack track = Follow(player, pattern.family);
        const uint8_t degrees = ChordDegrees(track, pattern.notes);
        for (BandNote note : pattern.notes) {
            if (!strikes) note.tick -= number % 4 * BarTicks();
            if (note.tick < -early || note.tick >= end || ChordAt(bar, note.tick, BarTicks()) != i) continue;
            if (player.role == Role::Drum) {
                notes.push_back(note);
                continue;
            }
            // a note that outlasts its chord goes on with the next one's
            const int32_t written = note.key;
            for (size_t chord = i; note.length > 30 && chord < bar.chords.size(); ++chord) {
                const double rest = chord + 1 < bar.chords.size() ? double(chord + 1) * share - note.tick : note.length;
                const double length = std::min(note.length, rest);
                const bool isFirst = notes.empty() || ChordAt(bar, notes.back().tick, BarTicks()) != chord;
                const bool onRoot = player.role == Role::Bass && isFirst;
                const int32_t key = track.Key(onRoot ? player.base : written, bar.chords[chord], degrees);
                notes.push_back({note.tick, length, key, note.velocity, std::exchange(note.slide, 0)});
                note.tick += length;
                note.length -= length;
            }
        }
    }
    if (hasFill)
        for (BandNote note : PlayBar(player, {}, fill->second.front(), 3, letter)) {
            note.velocity -= 8;
            if (note.tick >= end) notes.push_back(note);
        }
    return notes;
}

// Following the chord

CStyleTrack Band::Follow(const Player& player, Family family) const {
    if (player.role == Role::Drum) return CStyleTrack::ForDestination(9);
    const Range range = RangeOf(player.program);
    int32_t lowest = 0;  // of the Main that keeps highest
    for (const char letter : {'A', 'B', 'C', 'D'}) {
        const std::vector<BandNote> notes = Play(player, letter, family).notes;
        const auto lower = [](const BandNote& a, const BandNote& b) { return a.key < b.key; };
        if (!notes.empty()) lowest = std::max(lowest, std::min_element(notes.begin(), notes.end(), lower)->key);
    }
    const int32_t highKey =
        range.low - lowest + 11;  // over the root above it the lowest note is the instrument's lowest

    CStyleTrack track = CStyleTrack::ForDestination(player.role == Role::Bass ? 10 : 12);
    track.name = player.name;
    track.sourceType = sourceTypes[size_t(family)];
    track.lowNote = range.low;
    track.highNote = range.high;
    switch (player.role) {
        case Role::Bass:
            track.highKey = 3;  // all roots in the lowest octave, so that no change of chord makes him leap
            track.highNote = range.high + 5;
            track.retrigger = CStyleTrack::RestartToRoot;
            break;
        case Role::Riff:
            track.highKey = std::clamp(highKey, 5, 11);
            break;
        case Role::Line:
            track.ntr = CStyleTrack::RootFixed;
            track.ntt = CStyleTrack::Melody;
            track.retrigger = CStyleTrack::PitchShift;
            break;
        default:
            track.ntr = CStyleTrack::RootFixed;
            track.lowNote = std::max(range.low, 48);  // below that is the bass
            if (player.role == Role::Pad) track.retrigger = CStyleTrack::PitchShift;
    }
    return track;
}

}  // namespace content
