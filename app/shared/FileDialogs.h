#pragma once

#include <QString>
#include <cstdint>

// The dialogs for songs and styles, and what follows the choice. Whoever opens one stops the music first and asks about
// unsaved work.
namespace GlobalStuff {

/// Into the current song slot, with the styles that the song names.
void OpenMidiFile();

/// Into live style slot 0.
void OpenStyleFile();

/// Into the live style slot that doesn't play.
void OpenStyle();

inline QString PickedStyle;  // chosen last

/// Only asks for a style. Empty when cancelled.
QString PickStyleName();

/// Asks for a name and saves there: 1 the song, 2 the style, 3 the song player's song as a MIDI file. Returns whether
/// it is saved; if not, whatever would lose the work must not go on.
bool SaveFileAs(int32_t kind);

bool SavePlaylistAs();

}  // namespace GlobalStuff
