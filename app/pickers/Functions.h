#pragma once

class QListWidget;

namespace GlobalStuff {

/// Appends the functions that a live key or a MIDI message can perform, in groups. A row's number is its Qt::UserRole
/// data: the engine's number of the function, 100 + n for multi-voice n, -1 for a heading.
void PopulateFunctionList(QListWidget& list, bool withMultiVoices);

}  // namespace GlobalStuff
