#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "chords/Chord.h"

namespace content {

// A tune in ABC notation. What the arrangement adds stands in lines "I:": which style plays what, and richer chords for
// the second time.

constexpr int32_t tuneQuarter = 480;  // ticks

/// A note or, with key 0, a rest.
struct TuneNote {
    int32_t ticks = 0, key = 0;
    bool tied = false;                   // goes on with the next note
    std::vector<std::string> syllables;  // one for each verse: text, "_" held on, "*" left out
};

struct ChordAt {
    int32_t tick;
    CChord chord;
};

/// A verse or chorus. Its upbeat stands at its start and fills the last bar of what comes before.
struct TunePart {
    std::string name;
    std::map<std::string, std::vector<TuneNote>> voices;
    int32_t upbeat = -1, ticks = 0;
    std::vector<ChordAt> chords;              // ticks from the start of the first whole bar
    std::vector<std::vector<CChord>> richer;  // for the second time, by bars; a bar's chords share it
};

/// A stretch of the arrangement: a part of the style alone, or with a verse of the tune.
struct Section {
    std::string stylePart;
    std::string tunePart;             // empty when the band plays alone
    int32_t verse = 0;                // -1: without words
    std::vector<std::string> voices;  // who plays; nobody named: everybody
};

struct TuneVoice {
    std::string name;
    int32_t program = 0, volume = 100;
    int32_t shift = 0;  // semitones from the written note
};

/// Words that nobody sings, a marker or a directive.
struct Remark {
    int32_t bar;  // of the tune in the song, from 1
    int16_t status;
    std::string text;
};

struct Tune {
    std::string title, style;
    int32_t tempo = 120;  // quarter notes a minute
    int32_t numerator = 4, denominator = 4;
    std::string key;
    std::vector<TuneVoice> voices;
    std::vector<TunePart> parts;
    std::vector<Section> form;
    std::vector<Remark> remarks;

    int32_t BarTicks() const { return 4 * tuneQuarter * numerator / denominator; }
};

/// One tune, or several in a row.
struct Song {
    std::string title;
    std::string source;  // where tune and words come from, and why they are free
    std::vector<Tune> tunes;
};

/// A line "I:tune" goes on with a tune of that name; `read` gets its file. Throws a std::runtime_error that names title
/// and line for what can't be read.
Song ReadSong(std::string_view abc, const std::function<std::string(const std::string& name)>& read);

}  // namespace content
