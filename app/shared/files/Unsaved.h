#pragma once

// Before a changed song or style makes way for another one, the user is asked whether to save it. False: it must stay,
// since the user has cancelled or it could not be saved. Without a Cancel button Escape still cancels.
namespace GlobalStuff {

bool MayReplaceSong(bool cancelButton = true);
bool MayReplaceStyle(bool cancelButton = true);

/// The same for the loop library, before a quit.
bool MayCloseLoops();

}  // namespace GlobalStuff
