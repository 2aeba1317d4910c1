#pragma once

#include <QByteArray>
#include <QString>
#include <optional>

#include "shared/files/FileTypes.h"

namespace GlobalStuff {

/// Asks for an existing file. Empty when the user has cancelled.
QString AskFileToOpen(const QString& title, const FileType& type, const QString& folder);

/// Asks where to save. A name without extension gets the type's first one, and the user has agreed to replace a file
/// that exists. Empty when the user has cancelled.
QString AskFileToSave(const QString& title, const FileType& type, const QString& folder, const QString& name);

/// Asks for an existing folder, beginning in the one given. Empty when the user has cancelled.
QString AskFolder(const QString& folder);

// Files are read and written whole. When that fails, the user is told which file it was and why; kind says what the
// message calls it, such as "style".

/// Reads regular files only: a name out of a song may be that of a device.
std::optional<QByteArray> ReadFile(const QString& kind, const QString& file);

/// The same without a message, for work on many files.
std::optional<QByteArray> ReadFileQuietly(const QString& file, QString& reason);

/// The file changes at once or not at all: an old one stays until the new one is on the disk.
bool WriteFile(const QString& kind, const QString& file, const QByteArray& data);

/// Moves a damaged file out of the way, under a name that no earlier one has. Empty when that fails.
QString SetAside(const QString& file);

/// A message box; while a playlist plays only a log line, since the box would stop the evening.
void TellUnlessUnattended(const QString& text);

/// For a file that was read but makes no sense, and for one that could not be built.
void TellNotLoaded(const QString& kind, const QString& file, const QString& reason);
void TellNotSaved(const QString& kind, const QString& file, const QString& reason);

}  // namespace GlobalStuff
