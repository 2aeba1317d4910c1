#pragma once

#include <QString>
#include <cstdint>

// Both move the roots and bass notes of a sheet's chords by semitones. Chord types and all else stay as they were
// typed.

QString TransposedStructured(const QString& sheet, int32_t steps);
QString TransposedUnstructured(const QString& sheet, int32_t steps);
