#pragma once

#include <QString>
#include <cstdint>

// The running edition, its folders, and whether the program is ending. Set by the start-up, read everywhere.

namespace GlobalStuff {

inline int32_t ProductCode = 0;               // an EditionCode
inline QString ProductName;                   // with its version; names the user data folder too
inline QString ProductNameShort = "tavrolo";  // for web addresses
inline QString CfgFileName;                   // the settings, in the user data folder
inline QString InsFileName;                   // the instrument names there; empty in editions without them

inline QString fDocuments;    // the user data folder; ends with "/"
inline QString fStartFolder;  // the program's resources: default files and help pages; ends with "/"

inline bool bClosing = false;  // the user has answered the questions of the quit: start nothing any more

}  // namespace GlobalStuff
