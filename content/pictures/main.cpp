// Makes a JPEG of a drawing: make-photo DRAWING PHOTO

#include <QImage>

int main(int, char** arguments) {
    constexpr int margin = 20;  // where filters run out of picture
    const QImage drawing(arguments[1]);
    const QImage photo = drawing.copy(drawing.rect().adjusted(margin, margin, -margin, -margin));
    return photo.convertToFormat(QImage::Format_RGB32).save(arguments[2], "JPG", 88) ? 0 : 1;
}
