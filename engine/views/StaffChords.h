#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "views/Box.h"
#include "views/StaffNotes.h"
#include "zephnumbers.h"

struct StaffSign {
    int32_t kind = 0;
    Box box;
    int32_t eventId = -1;  // that a press on it means
    int32_t tick = 0;      // at which it sounds
    int32_t value = 0;
    std::string text = {};
    std::array<int32_t, 3> changes{-1, -1, -1};  // events of style, variation and multi-voice in the bar
};

/// Measures of a staff whose lines are some pixels apart.
struct StaffScale {
    int32_t line = 8;

    /// Pictures are drawn for 8.
    int32_t operator()(int32_t pixels) const { return pixels * line / 8; }
};

/// Five lines. Steps are those of the C major scale, counted from middle C; the even ones are lines.
struct Staff {
    int32_t top;                                              // y of its first line
    int32_t middleC;                                          // y of middle C
    int32_t middleStep;                                       // of the third line
    int32_t highestStem = INT32_MIN, lowestStem = INT32_MAX;  // where stems would meet those of the other hand

    int32_t Y(int32_t step, const StaffScale& scale) const;

    /// The steps of the ledger lines that notes need down to one step and up to another.
    std::vector<int32_t> LedgerLines(int32_t lowest, int32_t highest) const;
};

/// How the black keys are written: as sharps or flats, as fits the key of the song.
class Spelling {
public:
    /// From how often the song has each of the twelve tones.
    explicit Spelling(const std::array<int32_t, 12>& tones);

    /// Sharp, Flat or Natural.
    int32_t Accidental(int32_t key) const;
    int32_t Step(int32_t key) const;

private:
    std::array<bool, 12> flats_{};
};

/// A chord or rest with its signs. Their x counts from the left edge of its heads.
struct ChordSigns {
    struct Head {
        int32_t step, key, id;  // id -1 for one that is tied to an earlier one
        int32_t column = 0;     // 0 at the stem, 1 on its other side, more for a cluster
        int32_t x = 0;
    };

    const StaffChord* chord;
    std::vector<Head> heads = {};  // from the lowest up
    std::vector<StaffSign> signs = {};
    int32_t left = 0, right = 0;  // how far the signs reach
    bool isUp = true;             // the stem
    int32_t stemX = 0, stemEnd = 0;
    bool isBeamed = false, isLastOfBeam = false;
};

/// The signs of a bar on one staff, but for what joins several chords.
std::vector<ChordSigns> ChordsOf(const StaffBar& bar, const std::vector<StaffChord>& chords, const Staff& staff,
                                 const Spelling& spelling, const StaffScale& scale);
