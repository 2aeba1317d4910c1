#include "views/lyrics/PictureLoader.h"

#include <QFileInfo>
#include <QGuiApplication>
#include <QImageReader>
#include <QScreen>
#include <algorithm>

#include "shared/program/Log.h"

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

// One picture after the other: each reading thread would hold on to memory of its own.
PictureLoader::PictureLoader(QObject* parent) : QObject(parent) { reader_.setMaxThreadCount(1); }

PictureLoader::~PictureLoader() { reader_.clear(); }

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
    reader_.start([this, file, largest] {
        QMetaObject::invokeMethod(this, [this, file, picture = ReadPicture(file, largest)] {
            if (!pictures_.contains(file)) return;
            if (picture.isNull()) GlobalStuff::LogLine(1, ("Unable to show picture " + file).toUtf8());
            pictures_[file] = picture;
            emit Loaded();
        });
    });
}
