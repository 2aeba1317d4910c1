#pragma once

#include <QColor>
#include <QString>
#include <array>
#include <cstdint>

// What the program remembers from one run to the next.
namespace GlobalStuff {

// Places and sizes of the windows, stored when they close
inline int32_t SequencerTop = 50, SequencerLeft = 200, SequencerWidth = 830, SequencerHeight = 490;
inline int32_t SeqArrangerTop = 50, SeqArrangerLeft = 5, SeqArrangerWidth = 700, SeqArrangerHeight = 300;
inline int32_t seqEventListTop = 150, seqEventListLeft = 100, seqEventListWidth = 500, seqEventListHeight = 500;
inline int32_t seqRollTop = 250, seqRollLeft = 200, seqRollWidth = 800, seqRollHeight = 400;
inline int32_t seqStaffTop = 350, seqStaffLeft = 300, seqStaffWidth = 800, seqStaffHeight = 500;
inline int32_t SeqKaraokeTop = 450, SeqKaraokeLeft = 400, SeqKaraokeWidth = 600, SeqKaraokeHeight = 400;
inline int32_t LiveTop = 50, LiveLeft = 50, LiveWidth = 960, LiveHeight = 650;
inline int32_t MultivoiceDefinitionTop = 200, MultivoiceDefinitionLeft = 200, MultivoiceDefinitionWidth = 745,
               MultivoiceDefinitionHeight = 545;

// The sequencer's piano and chord keys
inline int32_t PianoChannel = 0;
inline int32_t PianoVelocity = 100;
inline int32_t ChordChannel = 4;
inline int32_t ChordVelocity = 50;

// Karaoke: what the user has chosen. Control texts of a song may overrule the first five in its own layout.
inline int32_t SaveFontSize = 36;
inline QString SaveFontName = "Comic Sans MS";
inline bool SaveRightToLeft = false;
inline bool SaveUnicode = true;
inline bool SaveSubtitles = false;
inline int32_t KaraokeMode = 0;
inline int32_t KaraokeOutlineThickness = 1;
inline QColor KaraokeColorLyrics{102, 204, 238};
inline QColor KaraokeColorChords{128, 128, 255};
inline QColor KaraokeColorSung{255, 68, 68};
inline QColor KaraokeColorBackground{208, 208, 208};
inline int32_t KaraokeWallpaper = 1;  // 0 none, 1 to 8 a picture
inline QString KaraokePictureFileName;
inline int32_t KaraokeSongDelay = 0;  // seconds between two songs of a playlist; -1: it stops after each
inline QString InitialPlaylist;
inline bool bPauseDrumloop = true;  // drums go on in a pause

// The lyrics editor
inline int32_t KaraokeLyricsType = 0;
inline int32_t KaraokeLinefeedType = 0;
inline int32_t KaraokeNewVerseType = 0;
inline int32_t KaraokeFontSizeEditor = 12;
inline QString KaraokeFontNameEditor = "Courier New";

// Remote control
inline bool bRemoteEnabled = false;
inline bool bDirectTouch = false;  // its buttons act when they are pressed
inline bool bStyleList = false;    // it gets the live window's style list

// Audio plug-ins: kept for other systems, which have them
inline int32_t AsioSelected = 0;
inline int32_t BufSize = 50;
inline std::array<QString, 4> VstFile;
inline std::array<QString, 4> VstName;

// Preferences of the engine that windows ask for often
inline int32_t ctrlDefault1 = 0, ctrlDefault7 = 0, ctrlDefault10 = 0, ctrlDefault91 = 0, ctrlDefault93 = 0;
inline int32_t styleLoudnessCorrection = 0, styleLoudnessVolume = 0, styleLoudnessVelocity = 0;
inline int32_t xfChords = 0;
inline int32_t harmonyPerc = 0;
inline int32_t midiFileType = 0, midiFileSubType = 0;
inline int32_t LiveUItype = 0;  // a KeySurfaceType
inline int32_t LiveUIChannel = 0;
inline int32_t LiveUIActivation = 0;
inline int32_t LiveUIbuttons = 0;

/// Reads the preferences above from the engine. LoadConfiguration does it too.
void ReadPreferences();

/// Reads all settings, and brings back the last style. When the file can't be read, is damaged or another edition's,
/// nothing changes and the user is told why.
bool LoadConfiguration(const QString& file);

/// Writes all settings. When that fails, the old file stays and the user is told why.
bool SaveConfiguration(const QString& file);

/// Writes the settings as they are now for the delivery, with the engine's defaults and a style out of its folder.
bool SaveDefaultConfiguration(const QString& file, const QString& style);

}  // namespace GlobalStuff
