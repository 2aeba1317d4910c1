#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "chords/Chord.h"

namespace content {

// A style as a band leader writes it down: styles.md explains the notation.

/// A step of the chord's scale, 0 to 6, and octaves above its place.
struct Degree {
    int32_t step = 0, octave = 0;
};

/// What a player does in one step of a bar: a sign of the notation, or degrees that sound together.
struct Cell {
    char sign = 0;  // 0 when the degrees count
    std::vector<Degree> degrees;
    bool isShort = false;  // staccato
    bool slides = false;   // is bent up to its pitch
};
using Bar = std::vector<Cell>;
using Figure = std::vector<Bar>;  // one, two or four bars, but for a tune

enum class Role { Drum, Bass, Chord, Pad, Riff, Line };

struct Player {
    Role role = Role::Drum;
    std::string name;  // of a drum its sign: "bd"
    int32_t program = 0, volume = 80;
    int32_t base = 60;  // key of degree 1
    std::vector<Degree> voicing;
    std::map<std::string, Figure> figures;  // by "A" to "D" and "F", for other chords by "A/m" and "A/7"
};

/// A bar of an intro, ending or break.
struct FormBar {
    std::vector<std::string> players;  // empty for all
    std::vector<CChord> chords;        // on the steps of the key of C, which share the bar
    std::string hits;                  // what all strike together; empty when the band plays its figures
    bool keepsTime = false;            // drums and bass play their figures under the strokes
};

/// An intro, ending or break.
struct Form {
    std::vector<FormBar> bars;
    std::vector<std::string> soloists;  // who plays the tune
    int32_t decibels = 0;               // by which they step forward for it
    Figure tune;                        // in degrees of the key, a bar for each of the form; empty for none

    bool IsMinor() const;  ///< whether it is written in a minor key
    bool IsSoloist(const Player& player) const;
};

struct StyleSheet {
    std::string name;
    int32_t tempo = 120, slowest = 120, fastest = 120;
    int32_t numerator = 4, denominator = 4;
    int32_t swingUnit = 0, swing = 50;  // 8 or 16: notes of which the first of two takes that part of both, in percent
    int32_t late = 0;                   // milliseconds that the snare lags behind
    int32_t lilt = 0;                   // milliseconds that beat 2 of a waltz comes early
    int32_t kit = 0, drumVolume = 100, level = 127;
    std::vector<Player> players;
    std::map<char, Form> intros, endings;  // by letter
    Form stop;                             // the break
};

/// All styles of a text in Markdown. Throws a std::runtime_error that names style and line for what can't be read.
std::vector<StyleSheet> ReadStyleSheets(std::string_view markdown);

/// The key of a drum's stroke, by the drum's name and the stroke's letter in lower case; 0 when it has no such stroke.
int32_t DrumKey(std::string_view drum, char stroke);

}  // namespace content
