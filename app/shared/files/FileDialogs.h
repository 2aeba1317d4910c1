#pragma once

#include <QString>
#include <cstdint>

// Dialogs that ask for files and, for songs and styles, what follows the choice. Whoever opens a song or style stops
// the music first and asks about unsaved work.
namespace GlobalStuff {

/// Opens a song with its styles in the current slot and returns whether one was opened. The views go to its start.
bool OpenMidiFile();
bool OpenMidiFile(const QString& file);

/// Opens a style in the live slot that doesn't play.
bool OpenStyle();

inline QString PickedStyle;  // chosen last

/// Only asks for a style.
QString PickStyleName();

/// Reads instrument definitions in place of the present ones and returns whether there are new ones now.
bool OpenIns();

/// Sheet: the song player's song, as a MIDI file.
enum class SaveKind { Song = 1, Style, Sheet };

/// Asks for a name and saves there. Returns whether it is saved; if not, whatever would lose the work must not go on.
bool SaveFileAs(SaveKind kind);

}  // namespace GlobalStuff
