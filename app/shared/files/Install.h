#pragma once

namespace GlobalStuff {

/// Fills the user data folder with the edition's styles, songs and settings, if it has no configuration file yet or the
/// last attempt has left something out. Files that are already there stay.
void FirstSessionInstall();

}  // namespace GlobalStuff
