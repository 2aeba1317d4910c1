#include <gtest/gtest.h>

#include <cstdio>
#include <fstream>
#include <map>
#include <set>
#include <sstream>

#include "style/StyleWalk.h"

namespace {

std::vector<std::string> Split(const std::string& text, char separator) {
    std::vector<std::string> parts;
    std::istringstream stream(text);
    for (std::string part; std::getline(stream, part, separator);) parts.push_back(part);
    return parts;
}

std::vector<std::vector<std::string>> Cases(const std::string& kind) {
    std::vector<std::vector<std::string>> cases;
    std::ifstream file(TEST_DATA "voicing-cases.tsv");
    for (std::string line; std::getline(file, line);)
        if (line.starts_with(kind + "\t")) cases.push_back(Split(line, '\t'));
    EXPECT_FALSE(cases.empty());
    return cases;
}

std::vector<int32_t> Numbers(const std::string& text) {
    std::vector<int32_t> numbers;
    std::istringstream stream(text);
    for (int32_t number; stream >> number;) numbers.push_back(number);
    return numbers;
}

CChord ChordOf(const std::string& text) {
    const auto numbers = Numbers(text);
    return {numbers.at(0), numbers.at(1), numbers.at(2)};
}

CStyleTrack Settings(const std::string& text) {
    CStyleTrack track = CStyleTrack::ForDestination(12);
    const std::map<std::string, int32_t*> fields{
        {"ntr", &track.ntr},    {"ntt", &track.ntt},    {"sr", &track.sourceRoot}, {"st", &track.sourceType},
        {"hk", &track.highKey}, {"lo", &track.lowNote}, {"hi", &track.highNote},   {"rtr", &track.retrigger}};
    for (const std::string& setting : Split(text, ' ')) {
        const auto parts = Split(setting, '=');
        if (parts[0] == "cm") {
            track.types = std::stoull(parts[1], nullptr, 16);
        } else if (parts[0] == "drum") {
            track.drum = parts[1] == "1";
        } else {
            *fields.at(parts[0]) = std::stoi(parts[1]);
        }
    }
    return track;
}

uint8_t DegreesOf(const CStyleTrack& track, const std::vector<int32_t>& notes) {
    uint8_t degrees = 0;
    for (const int32_t note : notes) degrees |= track.ChordDegree(note);
    return degrees;
}

}  // namespace

TEST(Voicing, MovesNotesToTheChord) {
    for (const auto& row : Cases("key")) {
        const CStyleTrack track = Settings(row.at(1));
        const auto notes = Numbers(row.at(2));
        std::vector<int32_t> keys;
        keys.reserve(notes.size());
        for (const int32_t note : notes) keys.push_back(track.Key(note, ChordOf(row.at(3)), DegreesOf(track, notes)));
        EXPECT_EQ(keys, Numbers(row.at(4))) << row[1] << " | " << row[2] << " | " << row[3];
    }
}

TEST(Voicing, KeepsTheTriadComplete) {
    for (const int32_t ntr : {0, 1})
        for (int32_t root = 0; root < 12; ++root)
            for (int32_t type = 0; type < 30; ++type) {
                CStyleTrack track = CStyleTrack::ForDestination(12);
                track.ntr = ntr;
                const CChord chord{root, type, -1};
                std::set<int32_t> third, fifth, sounding;
                for (const int32_t note : {60, 64, 67})
                    sounding.insert((track.Key(note, chord, DegreesOf(track, {60, 64, 67})) - root) % 12);
                const auto tones = chord.Tones();
                EXPECT_EQ(sounding, (std::set<int32_t>{0, tones[1], tones[2]})) << chord.Name() << " rule " << ntr;
            }
}

TEST(Voicing, LeavesNotesOnTheirOwnChord) {
    for (int32_t ntr = 0; ntr < 2; ++ntr)
        for (int32_t ntt = 0; ntt < 6; ++ntt)
            for (int32_t type = 0; type < CChord::types; ++type) {
                CStyleTrack track = CStyleTrack::ForDestination(12);
                track.ntr = ntr;
                track.ntt = ntt;
                track.sourceRoot = 7;
                track.sourceType = type;
                for (int32_t note = 0; note < 128; ++note) EXPECT_EQ(track.Key(note, {7, type, -1}, 0x55), note);
            }
}

namespace {

/// A style with one part, whose notes lie on track 12; the part begins where the player's time does.
struct Pattern {
    std::shared_ptr<CStyle> style = std::make_shared<CStyle>();
    int32_t first;

    explicit Pattern(const CStyleTrack& settings, int32_t bars = 2) : first(style->BarStart(2)) {
        style->Add({.ticks = first, .status = 6}, "Main A");
        style->Add({.ticks = first + bars * 1920 - 1, .status = 1}, "end");
        style->Finish();
        style->SetTrack(1, 12, settings);
    }

    void Note(int32_t key, int32_t tick, int32_t length, int32_t velocity = 100) {
        style->AddNote({.ticks = first + tick, .value1 = key, .value2 = velocity, .status = 144 + 12},
                       first + tick + length);
    }
};

struct ChordAt {
    int64_t tick;
    CChord chord;
};

/// Leads a voicing as players do, and writes down the notes as tick+key and tick-key.
std::string Notes(const Pattern& pattern, bool live, const std::vector<ChordAt>& chords) {
    const StylePreferences preferences;
    int64_t now = 0;
    std::string notes;
    const auto output = [&](int32_t status, int32_t key, int32_t, bool) {
        if (status < 176) notes += std::to_string(now) + (status >= 144 ? '+' : '-') + std::to_string(key) + ' ';
    };
    CStyleVoicing voicing(live ? CStyleVoicing::User::StylePlayer : CStyleVoicing::User::AccompanimentBuilder,
                          StyleSound(preferences), output);
    const CStyle& style = *pattern.style;
    voicing.Start(style, {});
    CStyleWalk walk(style, voicing);
    walk.Begin(1);
    auto next = chords.begin();
    for (const int64_t end = style.EndTick(1) - pattern.first; now < end; ++now)
        walk.Step(now, [&] {
            if (next == chords.end() || next->tick != now) return;
            voicing.SetChord(next->chord, now);
            if (++next != chords.end() && !live) voicing.ExpectChord(next->chord, next->tick);
        });
    if (!notes.empty()) notes.pop_back();
    return notes;
}

}  // namespace

TEST(Voicing, MovesSoundingNotesByTheRetriggerRule) {
    for (const auto& row : Cases("seq")) {
        Pattern pattern(Settings(row.at(1)));
        for (const std::string& note : Split(row.at(3), ' ')) {
            int32_t key = 0, tick = 0, length = 0;
            ASSERT_EQ(std::sscanf(note.c_str(), "%d@%d+%d", &key, &tick, &length), 3);
            pattern.Note(key, tick, length);
        }
        std::vector<ChordAt> chords;
        for (const std::string& chord : Split(row.at(4), ',')) {
            const auto parts = Split(chord, ':');
            chords.push_back({std::stoi(parts[0]), ChordOf(parts[1])});
        }
        EXPECT_EQ(Notes(pattern, row[2] == "live", chords), row.size() > 5 ? row[5] : "")
            << row[1] << " | " << row[2] << " | " << row[3] << " | " << row[4];
    }
}

TEST(Voicing, GivesTheBassTheRootOfAChordInsideABar) {
    constexpr CChord c{0, 0}, c7{0, 19}, g{7, 0}, gOverB{7, 0, 11};
    const struct {
        bool live;
        ChordAt change;
        const char* struck;
    } cases[] = {
        {false, {960, g}, "36 43 35 26 "},       // in place of the fifth; then the pattern goes on
        {false, {960, gOverB}, "36 35 35 26 "},  // the bass note
        {false, {990, g}, "36 43 35 26 "},       // known ahead
        {true, {900, g}, "36 43 35 26 "},        // a little early
        {true, {1000, g}, "36 43 35 26 "},       // a little late
        {true, {700, g}, "36 43 35 26 "},        // in a rest
        {true, {200, g}, "36 31 38 35 26 "},     // the note that sounds has paid
        {true, {960, c7}, "36 43 40 31 "},       // the same root
        {true, {1920, g}, "36 43 40 26 "},       // on the bar line the pattern knows best
    };
    CStyleTrack bass = CStyleTrack::ForDestination(10);
    bass.retrigger = CStyleTrack::RestartToRoot;
    Pattern pattern(bass);
    for (const auto& [key, tick] : {std::pair{36, 0}, {43, 960}, {40, 1440}, {31, 1920}}) pattern.Note(key, tick, 440);
    for (const auto& [live, change, struck] : cases) {
        std::string keys;
        for (const std::string& note : Split(Notes(pattern, live, {{0, c}, change}), ' '))
            if (note.find('+') != note.npos) keys += note.substr(note.find('+') + 1) + ' ';
        EXPECT_EQ(keys, struck) << change.tick << " " << change.chord.Name();
    }
}
