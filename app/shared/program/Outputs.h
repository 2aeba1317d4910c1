#pragma once

#include <QString>

// MIDI outputs that the settings name, but that can't be had. Their channels are silent until the engine gets them.
namespace GlobalStuff {

/// What the user is told about an output that can't be opened.
QString CannotOpenOutput(const QString& name);

/// That text for each output that a channel waits for, a line each; empty when there is none.
QString AwaitedOutputs();

/// Tells the user and the log of them. Due when settings have been loaded.
void TellAwaitedOutputs();

}  // namespace GlobalStuff
