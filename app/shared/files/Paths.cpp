#include "shared/files/Paths.h"

#include <QRegularExpression>

QString GlobalStuff::FolderPath(const QString& path) { return path.left(path.lastIndexOf('/') + 1); }

QString GlobalStuff::CleanFileName(const QString& path) {
    static const QRegularExpression separator("[:\\\\/]");
    return path.mid(path.lastIndexOf(separator) + 1);
}

QString GlobalStuff::FileNameCorrectedExtension(const QString& path, const QString& extension) {
    const QString trimmed = path.trimmed();
    const QString folder = FolderPath(trimmed);
    const QString name = trimmed.mid(folder.size());
    const auto dotAt = [&name](qsizetype fromEnd) {
        return name.size() >= fromEnd && name[name.size() - fromEnd] == '.';
    };
    if (name.size() >= 9 && dotAt(4) && dotAt(8)) return folder + name.chopped(4) + extension;
    return trimmed + (dotAt(4) ? QString() : extension);
}
