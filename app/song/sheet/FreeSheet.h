#pragma once

#include <QString>
#include <cstdint>
#include <optional>
#include <vector>

// A free (unstructured) sheet has lines of chord names with words under them, and no bars: the musician steps through
// it.

struct SheetWord {
    qsizetype start = 0;
    qsizetype length = 0;

    bool operator==(const SheetWord&) const = default;
};

/// Stricter than the engine's reading of a chord, since it has to tell chords from lyrics.
bool IsChordName(QStringView word);

/// The words of all lines that hold nothing but chord names.
std::vector<SheetWord> ChordsOfFreeSheet(const QString& sheet);

/// The first chord from a position on. The rest of that position's line counts even when it holds other words too.
std::optional<SheetWord> NextChord(const QString& sheet, qsizetype from);

/// A moment of playing: bar and quarter note, both from 0.
struct BarAndBeat {
    int32_t bar = 0;
    int32_t beat = 0;
};

/// A sheet counts quarter notes in every time signature. Half of one stays behind, and so within a bar of 6/8.
constexpr int32_t NearestQuarter(int32_t time, int32_t quarter) { return (time + (quarter - 1) / 2) / quarter; }

/// Writes the marks of a structured sheet before a chord that was struck `now`, the one before it at `previous`. Chords
/// keep their columns as far as the blanks allow. Gives the chord's new place.
SheetWord InsertTiming(QString& sheet, SheetWord chord, BarAndBeat previous, BarAndBeat now);
