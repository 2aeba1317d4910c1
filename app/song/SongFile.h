#pragma once

#include <QByteArray>
#include <QString>
#include <cstdint>
#include <optional>

/// What a song file holds.
struct SongFile {
    QString style;
    int32_t tempo = 0;
    QString text;
    bool unstructured = false;

    bool operator==(const SongFile&) const = default;
};

/// Whether the bytes begin as a song file does.
bool IsSongFile(const QByteArray& bytes);

/// Reads both versions; nothing for a damaged file. Style, tempo and text that the file lacks are those of `song`.
std::optional<SongFile> ReadSongFile(const QByteArray& bytes, SongFile song = {});

/// Nothing when the text or the style's path has more than 65,535 bytes.
std::optional<QByteArray> SongFileBytes(const SongFile& song);
