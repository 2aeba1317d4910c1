#pragma once

#include <QString>

// Applies the engine's tweaker scheme: to what is open, or to the files of a folder.

enum class Tweaked { Songs, Styles };

/// Converts the current song or style, as one undo step.
void ConvertCurrent(Tweaked kind);

/// Writes a converted copy of each song or style of a folder into another one, with the progress shown. The files pass
/// through the slot of the current song or style: the user is asked to save that first, and it is empty afterwards.
///
/// Files that can't be read are left out and named at the end. False when the run has not reached its end: the user has
/// cancelled, or has been told of a copy that exists already or could not be written.
bool ConvertFolder(Tweaked kind, const QString& fromFolder, const QString& toFolder);
