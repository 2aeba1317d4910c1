#pragma once

#include <QStringList>
#include <cstdint>

#include "zephnumbers.h"

// The song and the style that are open, and their way from disk and back. Files are absolute paths; an empty one means
// that there is none. Every load and save says whether it worked; when it didn't, nothing has been lost and the user
// has been told why.
namespace GlobalStuff {

inline int32_t CurrentSeqId = SequenceSlot::Song;  // slot of the song that the windows show
inline int32_t CurrentStyleId = 0;                 // slot of the current style, 0 or 1
inline QString OpenedMidiFile;
inline QString OpenedStyleFile;
inline QString PrevStyleFile;  // open before the style was replaced by a new one
inline QString OpenedSongFile;
inline QString OpenedPlaylist;
inline QString OpenedMidiLoops;
inline int32_t liveFileType = LiveFileType::Style;

// Folders, ending in "/": where the dialogs start, and what the browsers list.
inline QString InitialMidiFolder;
inline QString InitialStyleFolder;

inline bool bStyleMissing = false;    // the last song names a style that could not be found
inline bool bEditStyleTrack = false;  // an editor works on a track taken out of the style
inline int32_t ClipBoardId = -1;      // the engine's slot that holds the last cut or copy, -1 for nothing

/// The file of what the windows show as the song. A style's track and the loop library are shown like one, but have
/// files of their own: they neither take the song's name nor give it another.
QString FileOfCurrentSong();
void NameCurrentSong(const QString& file);

/// Songs and styles that could be read only in part. Save asks for a name, so that the rest isn't lost for good.
inline QStringList FilesCutShort;

/// The file that a song, a preset or the settings name: where they say, else the one of that name in "Styles" or "MIDI
/// files" of the user data folder. Empty when there is none.
QString FindStyle(const QString& style);
QString FindMidiFile(const QString& song);

/// Whether a load would work. Changes nothing.
bool CanLoadMidiFile(const QString& file);
bool CanLoadStyle(const QString& file);

/// A new current song starts with all channels unmuted.
bool LoadMidiFile(const QString& file, int32_t slot);
bool SaveMidiFile(const QString& file, int32_t slot);

/// Loads a style into a slot: 0 or 1, from 10 to 49, -1 for a free one of those, -2 for the live one that doesn't play,
/// 99 for an import. The slot used comes back, negative when nothing was loaded; -2 that stays -2 only means that a
/// change of style still waits. seqSlot and eventId name the style event that gets it, -1 for none.
bool LoadStyle(const QString& file, int32_t& slot, int32_t seqSlot, int32_t eventId, const QString& name);
bool SaveStyleFile(const QString& file, int32_t slot);

/// Makes a file's style the current one, in live slot 0 or the one that doesn't play; the band plays it from the next
/// bar on. False: it keeps the one it has.
bool UseStyle(const QString& file, int32_t slot = StyleSlot::IdleLive);

/// Loads the styles that a song names.
void LoadSequenceStyles(int32_t seqSlot);

/// Loads them again if another song's have been loaded since, or it names others now. What is missing is told once.
/// Call it before a song plays, and after an undo.
void EnsureSequenceStyles(int32_t seqSlot);

/// Empties the song, or the style, that is being edited. It has no file then.
void InitSequence();
void InitStyle();

/// Forgets the clipboard if it was part of what an engine slot (styles: 100 + slot) held before.
void ClearClipboard(int32_t slot);

}  // namespace GlobalStuff
