#pragma once

#include <QByteArray>
#include <cstdint>
#include <optional>

/// The row that is chosen in the style editor, in the variation that it shows.
struct ChosenTrack {
    /// Nothing without a variation.
    static std::optional<ChosenTrack> Find();

    /// The channel mask that takes the row's track; it takes nothing when no track plays the row yet.
    QByteArray Mask() const;

    /// "Quantize (Main A,Track 4)".
    QByteArray UndoName(const QByteArray& edit) const;

    int32_t slot = 0;  // the style as the edits know it
    int32_t part = 0;
    int32_t row = 0;
    int32_t firstBar = 0;  // of the style, from 1
    int32_t lastBar = 0;
    QByteArray partName;
};
