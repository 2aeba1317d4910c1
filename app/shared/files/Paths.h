#pragma once

#include <QString>

// File names and folders as texts. Paths are absolute with "/"; folders are kept with a "/" at the end.
namespace GlobalStuff {

/// The folder of a file, "/" included.
QString FolderPath(const QString& path);

/// The bare name out of a path of any system. A "\" or ":" ends a folder too: for names that songs and lists hold, not
/// for those of files at hand.
QString CleanFileName(const QString& path);

/// Makes a typed name end in an extension of three letters, the given one (".mid") if it has none. Of two such
/// extensions the last is replaced.
QString FileNameCorrectedExtension(const QString& path, const QString& extension);

}  // namespace GlobalStuff
