#pragma once

#include <QString>
#include <cstdint>

/// The words and chords of a song as a structured sheet, in the lines that the song gives its words.
QString SheetOfSong(int32_t slot);
