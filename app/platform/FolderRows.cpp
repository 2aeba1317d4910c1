#include "platform/FolderRows.h"

#include <QDir>
#include <QStorageInfo>
#include <algorithm>

namespace {

using Kind = FolderRow::Kind;

constexpr char step[] = "   ";

/// The folders under which devices are mounted, the system's own first.
QStringList Devices() {
    QStringList devices{"/"};
    for (const QStorageInfo& volume : QStorageInfo::mountedVolumes()) {
        const QByteArray type = volume.fileSystemType();
        const bool inMemory = type == "tmpfs" || type == "devtmpfs" || type == "overlay" || type == "squashfs";
        if (volume.isReady() && !inMemory && !volume.isRoot() && QFileInfo(volume.rootPath()).isDir())
            devices += volume.rootPath();
    }
    return devices;
}

QString Name(const QString& folder) {
    const QString name = QDir(folder).dirName();
    return name.isEmpty() ? "/" : name;
}

QString WithSeparator(const QString& folder) { return folder.endsWith('/') ? folder : folder + '/'; }

}  // namespace

std::vector<FolderRow> RowsDownTo(const QString& folder) {
    std::vector<FolderRow> rows;
    const QStringList devices = Devices();
    if (folder.isEmpty()) {
        for (const QString& device : devices)
            rows.push_back({Kind::Subfolder, ">> " + Name(device), WithSeparator(device)});
        return rows;
    }

    QStringList way;
    for (QString path = QDir::cleanPath(folder);; path = QFileInfo(path).path()) {
        way.prepend(path);
        if (devices.contains(path) || QFileInfo(path).path() == path) break;
    }
    rows.push_back({Kind::Devices, "<< Devices", ""});
    QString indent;
    for (const QString& path : way) {
        indent += step;
        rows.push_back({Kind::Folder, indent + "<< " + Name(path), WithSeparator(path)});
    }
    rows.back().kind = Kind::Shown;
    rows.back().text += " >>";
    return rows;
}

std::vector<FolderRow> FolderRows(const QString& folder, const QStringList& extensions) {
    std::vector<FolderRow> rows = RowsDownTo(folder);
    if (folder.isEmpty()) return rows;
    const auto above = static_cast<std::ptrdiff_t>(rows.size());
    const QString indent = QString(step).repeated(above);
    const QDir::Filters all = QDir::Dirs | QDir::Files | QDir::NoDotAndDotDot;
    for (const QFileInfo& entry : QDir(folder).entryInfoList(all, QDir::Unsorted)) {
        const QString path = entry.absoluteFilePath();
        if (entry.isDir())
            rows.push_back({Kind::Subfolder, indent + ">> " + entry.fileName(), path + '/'});
        else if (entry.isFile() && extensions.contains(entry.suffix().toLower()))
            rows.push_back({Kind::File, indent + entry.fileName(), path});
    }
    std::sort(rows.begin() + above, rows.end(), [](const FolderRow& a, const FolderRow& b) {
        if (a.kind != b.kind) return a.kind < b.kind;
        const int order = a.text.compare(b.text, Qt::CaseInsensitive);
        return order != 0 ? order < 0 : a.text < b.text;
    });
    return rows;
}
