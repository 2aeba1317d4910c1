#pragma once

#include <cstdint>

/// What KaraokeMode says: what a tap times, and whether chords are shown.
namespace LyricsMode {
enum Code : int32_t { Words, Lines, Chords, ChordsAndLyrics, Characters };
}

constexpr bool HasChords(int32_t mode) { return mode == LyricsMode::Chords || mode == LyricsMode::ChordsAndLyrics; }

/// What KaraokeNewVerseType says.
namespace VerseMark {
enum Code : int32_t { None, Backslash, Slash };
}

/// What KaraokeLinefeedType says: how tapped lyrics mark the end of a line.
namespace LinefeedMark {
enum Code : int32_t { CarriageReturn, SlashAtBeginning, SlashAtEnd, BackslashAtBeginning, BackslashAtEnd };
}

namespace GlobalStuff {

inline bool bKaraokeBarscrolling = false;  // the user has scrolled since the song was loaded or played

/// Makes all open karaoke displays and the lyrics editor show the karaoke settings as they are now.
void DisplayKaraokeSettings();

}  // namespace GlobalStuff
