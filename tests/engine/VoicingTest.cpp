#include <gtest/gtest.h>

#include <fstream>
#include <map>
#include <set>
#include <sstream>

#include "style/StyleTrack.h"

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
    const auto cases = Cases("key");
    ASSERT_FALSE(cases.empty());
    for (const auto& row : cases) {
        const CStyleTrack track = Settings(row.at(1));
        const auto notes = Numbers(row.at(2));
        std::vector<int32_t> keys;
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
