#include "song/SongFile.h"

#include <QDataStream>
#include <QIODevice>
#include <limits>

#include "shared/music/Texts.h"

namespace {

constexpr char magic[] = "CRV songfile";
constexpr int magicSize = sizeof magic - 1;
constexpr uint16_t version = 2, records = 4;
constexpr uint16_t oldPathSize = 80;

enum SongFileTag : uint16_t { TagStylePath = 1, TagTempo = 2, TagSongText = 3, TagSongType = 21 };

uint16_t Number(QDataStream& in) {
    uint16_t number = 0;
    in >> number;
    return number;
}

QByteArray Bytes(QDataStream& in, uint16_t size) {
    QByteArray bytes(size, '\0');
    if (in.readRawData(bytes.data(), size) != size) in.setStatus(QDataStream::ReadPastEnd);
    return bytes;
}

}  // namespace

bool IsSongFile(const QByteArray& bytes) { return bytes.left(magicSize).compare(magic, Qt::CaseInsensitive) == 0; }

std::optional<SongFile> ReadSongFile(const QByteArray& bytes, SongFile song) {
    if (!IsSongFile(bytes)) return std::nullopt;
    QDataStream in(bytes);
    in.skipRawData(magicSize);
    const uint16_t stored = Number(in);
    const bool old = stored == 0x0001 || stored == 0x0100;
    if (old) in.setByteOrder(QDataStream::LittleEndian);
    song.unstructured = false;
    for (int32_t left = Number(in); left > 0 && in.status() == QDataStream::Ok; --left) {
        const uint16_t tag = Number(in);
        if (tag == TagStylePath) {
            const QByteArray field = Bytes(in, old ? oldPathSize : Number(in));
            song.style = GlobalStuff::Decode(field.constData()).trimmed();  // up to the zeros that fill an old one
        }
        if (tag == TagTempo) song.tempo = int16_t(Number(in));
        if (tag == TagSongText) song.text = GlobalStuff::Decode(Bytes(in, Number(in)));
        if (tag == TagSongType) song.unstructured = Number(in) != 0;
    }
    if (in.status() != QDataStream::Ok) return std::nullopt;
    return song;
}

std::optional<QByteArray> SongFileBytes(const SongFile& song) {
    const QByteArray style = song.style.toUtf8();
    const QByteArray text = song.text.toUtf8();
    constexpr qsizetype longest = std::numeric_limits<uint16_t>::max();
    if (style.size() > longest || text.size() > longest) return std::nullopt;
    QByteArray bytes;
    QDataStream out(&bytes, QIODevice::WriteOnly);
    out.writeRawData(magic, magicSize);
    out << version << records << uint16_t(TagStylePath) << uint16_t(style.size());
    out.writeRawData(style.constData(), int(style.size()));
    out << uint16_t(TagTempo) << uint16_t(song.tempo) << uint16_t(TagSongText) << uint16_t(text.size());
    out.writeRawData(text.constData(), int(text.size()));
    out << uint16_t(TagSongType) << uint16_t(song.unstructured);
    return bytes;
}
