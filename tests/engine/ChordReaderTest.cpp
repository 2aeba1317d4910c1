#include <gtest/gtest.h>

#include <vector>

#include "chords/ChordReader.h"

namespace {

constexpr int64_t ms = 1'000'000;

/// The chord of keys written upward from the lowest one, as "E G C".
std::string Played(ChordMethod method, const std::vector<std::string>& names) {
    KeySet keys;
    int32_t key = 35;
    for (const std::string& name : names) {
        do ++key;
        while (RootName(key % 12) != name);
        keys.set(size_t(key));
    }
    return ChordOfKeys(method, keys).Name();
}

}  // namespace

TEST(ChordReader, KnowsEveryTypeInRootPosition) {
    for (int32_t root = 0; root < 12; ++root)
        for (int32_t type = 0; type < CChord::types; ++type) {
            const CChord chord{root, type, -1};
            KeySet keys;
            for (const int8_t tone : chord.Tones()) keys.set(size_t{36} + root + tone);
            for (const auto method : {ChordMethod::FullFingered, ChordMethod::FingeredOnBass, ChordMethod::Guitar})
                EXPECT_EQ(ChordOfKeys(method, keys).Name(), chord.Name());
        }
}

TEST(ChordReader, ReadsKeysByEachMethod) {
    using enum ChordMethod;
    const struct {
        ChordMethod method;
        std::vector<std::string> keys;
        const char* chord;
    } cases[] = {
        {FullFingered, {"E", "G", "C"}, "C"},
        {FullFingered, {"A", "C", "E", "G"}, "Am7"},
        {FullFingered, {"C", "E", "G", "A"}, "C6"},
        {FullFingered, {"E", "G", "A", "C"}, "Am7"},
        {FullFingered, {"D", "F", "B"}, "Bdim"},
        {FullFingered, {"C", "D", "G"}, "C1+2+5"},
        {FullFingered, {"C", "C"}, "C1+8"},
        {FullFingered, {"G", "C"}, "C1+5"},
        {FullFingered, {"C", "E", "Bb"}, "C7"},
        {FullFingered, {"C"}, "none"},
        {FullFingered, {"C", "E"}, "none"},
        {FullFingered, {"C", "C#", "D", "G"}, "none"},
        {FingeredOnBass, {"E", "G", "C"}, "C/E"},
        {FingeredOnBass, {"F", "C", "E", "G"}, "C/F"},
        {SingleYamaha, {"C"}, "C"},
        {SingleYamaha, {"Bb", "C"}, "Cm"},
        {SingleYamaha, {"B", "C"}, "C7"},
        {SingleYamaha, {"Bb", "B", "C"}, "Cm7"},
        {SingleRoland, {"C"}, "C"},
        {SingleRoland, {"C", "Eb"}, "Cm"},
        {SingleRoland, {"Eb", "C"}, "Cm"},
        {SingleRoland, {"C", "Bb"}, "C7"},
        {SingleRoland, {"Bb", "C"}, "C7"},
        {SingleRoland, {"G", "C"}, "C"},
        {SingleRoland, {"A", "C", "E"}, "Am"},
        {FullKeyboard, {"C", "E", "G", "C", "D", "F"}, "C"},
        {FullKeyboard, {"C", "G", "E"}, "C"},
        {FullKeyboard, {"C", "G"}, "none"},
        {Guitar, {"F#", "C", "E", "G"}, "C"},
        {FreeForm, {"C", "Eb"}, "Cm"},
        {FreeForm, {"C", "D", "E", "F", "G"}, "Cadd(9)"},
    };
    for (const auto& [method, keys, chord] : cases) {
        std::string text;
        for (const std::string& key : keys) text += key + " ";
        EXPECT_EQ(Played(method, keys), chord) << int32_t(method) << ": " << text;
    }
}

TEST(ChordReader, ARolledGripMakesOneChordAndLettingGoNone) {
    CChordReader reader;
    const int32_t grip[] = {48, 55, 52};  // C, G, E: on the way a fifth
    for (int i = 0; i < 3; ++i) {
        reader.KeyDown(grip[i], 60 + i, 15 * ms * i);
        EXPECT_FALSE(reader.Take(15 * ms * i + 14 * ms));
    }
    EXPECT_EQ(reader.NextTime(), 50 * ms);
    const auto chord = reader.Take(50 * ms);
    ASSERT_TRUE(chord);
    EXPECT_EQ(chord->chord.Name(), "C");
    EXPECT_EQ(chord->velocity, 62);
    EXPECT_EQ(chord->played, 30 * ms);

    for (int i = 0; i < 3; ++i) {
        reader.KeyUp(grip[i], 1000 * ms + 70 * ms * i);
        reader.Take(1000 * ms + 70 * ms * i + 69 * ms);
    }
    EXPECT_FALSE(reader.Take(2000 * ms));
    EXPECT_EQ(reader.NextTime(), CChordReader::never);
}

TEST(ChordReader, HearsAFingerChangedInLegato) {
    CChordReader reader;
    for (const int32_t key : {48, 52, 55}) reader.KeyDown(key, 80, 0);
    reader.Take(20 * ms);
    reader.KeyDown(57, 80, 500 * ms);
    reader.KeyUp(55, 510 * ms);
    EXPECT_EQ(reader.Take(569 * ms)->chord.Name(), "C6");
    EXPECT_EQ(reader.Take(570 * ms)->chord.Name(), "Am");
}

TEST(ChordReader, AChordThatIsStillHeldIsNotReadAgain) {
    for (const auto method : {ChordMethod::FullFingered, ChordMethod::FullKeyboard}) {
        CChordReader reader;
        reader.SetMethod(method);
        for (const int32_t key : {48, 52, 55, 60}) reader.KeyDown(key, 80, 0);
        EXPECT_EQ(reader.Take(20 * ms)->chord.Name(), "C");
        reader.KeyUp(60, 100 * ms);
        if (method == ChordMethod::FullKeyboard) reader.KeyDown(74, 80, 200 * ms);  // a melody
        EXPECT_FALSE(reader.Take(300 * ms));
    }
}

TEST(ChordReader, ThreeAdjacentKeysAreASignal) {
    CChordReader reader;
    EXPECT_EQ(reader.KeyDown(40, 80, 0), -1);
    EXPECT_EQ(reader.KeyDown(42, 80, 0), -1);
    EXPECT_EQ(reader.KeyDown(41, 80, 0), 40);
    EXPECT_EQ(reader.KeyDown(50, 80, 0), -1) << "the signal was given already";
    EXPECT_FALSE(reader.Take(ms * 1000));
}
