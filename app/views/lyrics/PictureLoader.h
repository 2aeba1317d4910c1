#pragma once

#include <QImage>
#include <QObject>
#include <QStringList>
#include <QThreadPool>
#include <map>
#include <optional>

/// Reads pictures away from the program's thread, no larger than a screen needs them.
class PictureLoader final : public QObject {
    Q_OBJECT
public:
    explicit PictureLoader(QObject* parent);
    ~PictureLoader() override;

    /// Begins to read these files, and forgets all others.
    void Keep(const QStringList& files);

    /// Nothing while the file is being read; a null image when it is no picture.
    std::optional<QImage> Find(const QString& file) const;

    /// Whether a file is a picture. Reads it at once.
    static bool CanRead(const QString& file);

signals:
    void Loaded();

private:
    void Load(const QString& file);

    std::map<QString, std::optional<QImage>> pictures_;
    QThreadPool reader_{this};
};
