#pragma once

#include <QStringList>
#include <vector>

/// A line of a list in which the user goes from folder to folder.
struct FolderRow {
    enum class Kind { Devices, Folder, Shown, Subfolder, File };

    Kind kind;
    QString text;  // as it stands in the list; says nothing else
    QString path;  // folders end in "/"; empty for the devices
};

/// The devices, the way down to the folder, the folder itself, its subfolders, and its files with one of the extensions
/// (in lower case). The rows of an empty path are the mounted devices.
std::vector<FolderRow> FolderRows(const QString& folder, const QStringList& extensions);

/// The same without what the folder holds.
std::vector<FolderRow> RowsDownTo(const QString& folder);
