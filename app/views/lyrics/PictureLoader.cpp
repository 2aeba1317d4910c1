#include "views/lyrics/PictureLoader.h"

#include <QFileInfo>
#include <QGuiApplication>
#include <QImageReader>
#include <QPointer>
#include <QScreen>
#include <QThreadPool>
#include <algorithm>

namespace {

QImage ReadPicture(const QString& file, QSize screen) {
    if (!QFileInfo(file).isFile()) return {};
    QImageReader reader(file);
    reader.setAutoTransform(true);
    const QSize covering = reader.size().scaled(screen, Qt::KeepAspectRatioByExpanding);
    if (covering.width() < reader.size().width()) reader.setScaledSize(covering);
    return reader.read().convertToFormat(QImage::Format_ARGB32_Premultiplied);
}

}  // namespace

void PictureLoader::Keep(const QStringList& files) {
    std::erase_if(pictures_, [&](const auto& picture) { return !files.contains(picture.first); });
    for (const QString& file : files)
        if (!file.isEmpty() && pictures_.try_emplace(file).second) Load(file);
}

std::optional<QImage> PictureLoader::Find(const QString& file) const {
    const auto picture = pictures_.find(file);
    return picture == pictures_.end() ? QImage() : picture->second;
}

bool PictureLoader::CanRead(const QString& file) { return !ReadPicture(file, {64, 64}).isNull(); }

void PictureLoader::Load(const QString& file) {
    QSize largest;
    for (const QScreen* screen : QGuiApplication::screens())
        largest = largest.expandedTo(screen->size() * screen->devicePixelRatio());
    QThreadPool::globalInstance()->start([loader = QPointer(this), application = qApp, file, largest] {
        QMetaObject::invokeMethod(application, [loader, file, picture = ReadPicture(file, largest)] {
            if (!loader || !loader->pictures_.contains(file)) return;
            loader->pictures_[file] = picture;
            emit loader->Loaded();
        });
    });
}
