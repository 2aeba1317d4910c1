#include "shared/files/Paths.h"

#include <QRegularExpression>

QString GlobalStuff::PathWithSeparator(const QString& path) {
    if (path.trimmed().isEmpty()) return {};
    return path.endsWith('/') ? path : path + '/';
}

QString GlobalStuff::FolderPath(const QString& path) { return path.left(path.lastIndexOf('/') + 1); }

QString GlobalStuff::CleanFileName(const QString& path) {
    static const QRegularExpression separator("[:\\\\/]");
    return path.mid(path.lastIndexOf(separator) + 1);
}

QString GlobalStuff::StripFileType(const QString& name) { return name.left(name.lastIndexOf('.')); }

QString GlobalStuff::FileExtension(const QString& name) {
    const qsizetype dot = name.size() > 4 ? name.indexOf('.', name.size() - 5) : -1;
    return dot < 0 ? QString() : name.mid(dot + 1).toLower();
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
