#pragma once

#include <QString>
#include <cstdint>
#include <vector>

#include "song/sheet/FreeSheet.h"

/// A syllable of a song, a chord, or both.
struct ImportItem {
    QString text;
    QString chord;          // its name and a blank
    int32_t lineFeeds = 0;  // behind it
    BarAndBeat time = {};   // the nearest quarter note
};

/// Writes the marks for bars and beats into the chord texts, over the end of the syllable before where they fit.
void BarsAndBeats(std::vector<ImportItem>& items);

/// The structured sheet of marked items, each chord above its syllable.
QString Extract(const std::vector<ImportItem>& items);
