#include "platform/Picture.h"

#include <QCache>
#include <QPainter>

QSize Picture::Size() const { return Image().size() / (number_ < tiles ? 1 : 4); }

void Picture::Draw(QPainter& painter, const QRect& place) const {
    const QPixmap picture = Scaled(painter.deviceTransform().mapRect(QRectF(place)).size().toSize());
    painter.drawPixmap(place, picture, picture.rect());
}

void Picture::Tile(QPainter& painter, const QRect& area) const {
    const qreal ratio = painter.device()->devicePixelRatioF();
    QPixmap tile = Scaled((QSizeF(Size()) * ratio).toSize());
    tile.setDevicePixelRatio(ratio);
    painter.drawTiledPixmap(area, tile);
}

QPixmap Picture::Scaled(QSize pixels) const {
    static QCache<std::pair<int, std::pair<int, int>>, QPixmap> kept(64 << 20);  // bytes: a resized window needs many

    const std::pair key(number_, std::pair(pixels.width(), pixels.height()));
    if (const QPixmap* picture = kept.object(key)) return *picture;
    QPixmap picture = QPixmap::fromImage(Image().scaled(pixels, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
    kept.insert(key, new QPixmap(picture), qsizetype{4} * pixels.width() * pixels.height());
    return picture;
}

const QImage& Picture::Image() const {
    static QImage images[std::size(names)];
    QImage& image = images[number_];
    if (image.isNull()) image.load(":/pictures/" + QString::fromLatin1(names[number_]) + ".png");
    return image;
}
