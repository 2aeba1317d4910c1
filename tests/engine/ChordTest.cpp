#include <gtest/gtest.h>

#include "chords/Chord.h"

TEST(Chords, ComeBackFromTheirNames) {
    for (int32_t root = 0; root < 12; ++root)
        for (int32_t type = 0; type < CChord::types; ++type)
            for (int32_t bass = -1; bass < 12; ++bass) {
                const CChord chord{root, type, bass};
                EXPECT_EQ(CChord::Read(chord.Name()), chord) << chord.Name();
            }
}

TEST(Chords, AreReadAsMusiciansWriteThem) {
    const struct {
        const char* text;
        CChord chord;
    } cases[] = {
        {"Cb", {11, 0, -1}},   {"B#", {0, 0, -1}},       {"CM7", {0, 2, -1}},    {"Cm7", {0, 10, -1}},
        {"C7b9", {0, 25, -1}}, {"Cadd9", {0, 4, -1}},    {"c69", {0, 6, -1}},    {"CM", {0, 0, -1}},
        {"C/", {0, 0, -1}},    {"a MIN / g", {9, 8, 7}}, {"Edimx", {4, 17, -1}}, {"C/H", {0, 0, -1}},
        {" C", {-1, 0, -1}},   {"H7", {-1, 0, -1}},      {"", {-1, 0, -1}},
    };
    for (const auto& [text, chord] : cases) EXPECT_EQ(CChord::Read(text), chord) << text;
}

TEST(Chords, GiveHarmonyNotesBelowTheMelody) {
    const struct {
        const char* chord;
        int32_t melody, close, wide;
    } cases[] = {{"C", 67, 64, 60}, {"C", 64, 60, 55}, {"Cadd9", 65, 60, 55}, {"C", 3, 0, -1}, {"none", 60, -1, -1}};
    for (const auto& [name, melody, close, wide] : cases) {
        const CChord chord = CChord::Read(name);
        EXPECT_EQ(chord.HarmonyNote(melody), close) << name;
        EXPECT_EQ(chord.HarmonyNote(close), wide) << name;
    }
}

TEST(Notes, ComeBackFromTheirNames) {
    EXPECT_EQ(NoteName(60), "C5");
    EXPECT_EQ(NoteName(63), "Eb5");
    EXPECT_EQ(NoteName(127), "G10");
    EXPECT_EQ(NoteName(128), "");
    for (int32_t key = 0; key < 128; ++key) EXPECT_EQ(NoteNumber(NoteName(key)), key);
    const struct {
        const char* text;
        int32_t key;
    } cases[] = {{"d#5", 63}, {"B#4", 60}, {"Cb5", 59}, {"G#10", -1}, {"Cb0", -1}, {"C", -1}, {"60", -1}, {"", -1}};
    for (const auto& [text, key] : cases) EXPECT_EQ(NoteNumber(text), key) << text;
}

TEST(Chords, AreReadAsSongBooksPrintThem) {
    const char* const names[][2]{{"C9", "C7(9)"},     {"C13", "C7(13)"}, {"Cmaj9", "CMaj7(9)"},
                                 {"CM9", "CMaj7(9)"}, {"Cm9", "Cm7(9)"}, {"Csus", "Csus4"},
                                 {"Csus2", "C1+2+5"}, {"C+", "Caug"},    {"C5/G", "C1+5/G"}};
    for (const auto& name : names) EXPECT_EQ(CChord::Read(name[0]).Name(), name[1]);
}
