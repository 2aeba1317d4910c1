#include "shared/Files.h"

#include <QFileInfo>
#include <QSaveFile>
#include <limits>

#include "shared/Messages.h"

std::optional<QByteArray> GlobalStuff::ReadFile(const QString& kind, const QString& path) {
    QFile file(path);
    QString reason;
    if (QFileInfo(path).exists() && !QFileInfo(path).isFile()) {
        reason = "It is no file.";
    } else if (!file.open(QIODevice::ReadOnly)) {
        reason = file.errorString();
    } else if (file.size() > std::numeric_limits<int32_t>::max()) {
        reason = "It is too large.";
    } else {
        const QByteArray data = file.readAll();
        if (file.error() == QFileDevice::NoError) return data;
        reason = file.errorString();
    }
    TellNotLoaded(kind, path, reason);
    return std::nullopt;
}

bool GlobalStuff::WriteFile(const QString& kind, const QString& path, const QByteArray& data) {
    QSaveFile file(path);
    if (file.open(QIODevice::WriteOnly) && file.write(data) == data.size() && file.commit()) return true;
    Tell("Unable to save " + kind + ' ' + path + "\n\n" + file.errorString());
    return false;
}

void GlobalStuff::TellNotLoaded(const QString& kind, const QString& path, const QString& reason) {
    Tell("Unable to load " + kind + ' ' + path + "\n\n" + reason);
}
