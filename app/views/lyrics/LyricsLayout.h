#pragma once

#include <QFont>
#include <QString>
#include <cstdint>
#include <vector>

#include "shared/program/Karaoke.h"
#include "zephnumbers.h"

// The lyrics and chords of a song, set in lines. No widget takes part.

/// A syllable, word or line with the chord above it, or a chord alone.
struct CKaraokeText {
    QString Text;   // without its marks
    QString Chord;  // ends in a blank; empty for none
    int32_t Ticks = 0;
    int32_t ChordTicks = 0;  // a chord may stand above a syllable that is sung a little apart from it
    int32_t Type = 0;        // MetaType::Text or Lyric
    int32_t TextEventId = 0, ChordEventId = 0;  // 0 for none
    int32_t LineFeed = 0;                       // line ends behind it
    bool NewVerse = false;                      // a verse begins behind it
    bool Hyphenated = false;                    // the "-" at its end is there only since the line was full
    int Left = 0, Top = 0, Width = 0;
};

struct CKaraokePicture {
    int32_t Ticks = 0;
    QString File;
};

struct LyricsRequest {
    int32_t slot = SequenceSlot::Song;
    int32_t mode = LyricsMode::Words;
    int width = 0;
    bool compactChords = false;  // a chord without a text stands right behind the chord before it
    bool joinMarks = true;       // a "-" between syllables that stand apart
    QString songFile = {};       // pictures with a bare name lie beside it
};

struct LyricsLayout {
    std::vector<CKaraokeText> KaraokeText;
    std::vector<CKaraokePicture> KaraokePictures;
    int32_t Mode = LyricsMode::Words;
    int32_t TicksPerQuarter = 0;
    int TextHeight = 1;  // of a line, with its chords

    // The user's settings, unless control texts of the song say otherwise.
    QFont Font;
    bool bSubtitles = false;
    bool bRightToLeft = false;
};

LyricsLayout LayOutLyrics(const LyricsRequest& request);

enum class Extracted { Lyrics, Chords, ChordsAndLyrics };

/// The layout as plain lines that end in CR, each chord in the column of its syllable.
QString Extract(const LyricsLayout& layout, Extracted kind);
