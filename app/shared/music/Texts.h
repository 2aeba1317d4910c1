#pragma once

#include <QByteArray>
#include <QString>
#include <cstdint>

// Texts of songs are bytes. Here they become readable, and back.
namespace GlobalStuff {

inline bool Unicode = true;  // lyrics and texts of songs are UTF-8, else Windows ANSI

/// Bytes whose code page nobody names: UTF-8 if they are valid, else Windows ANSI.
QString Decode(const QByteArray& text);

/// A song's text as characters. What isn't valid UTF-8 is taken for Windows ANSI in either setting.
QString Encode(const QByteArray& text);

/// Typed text as bytes for a song. Characters that Windows ANSI doesn't have are left out.
QByteArray Convert(const QString& text);

/// An event's first value as the program shows it: "C5", "7-volume", a lyric, a chord's name, a multi-voice's. The id
/// becomes -1 when the sequence has no such event.
QString GetEventValue1(int32_t seqId, int32_t& eventId);

/// Only the number of a controller or program text, for editing.
QString CleanValue1(const QString& text, int32_t status);

/// "+0", "+12", "-5".
QString PlusMinString(int32_t number);

/// For captions, where a single "&" marks the key.
QString DoubleAmpersand(const QString& text);

}  // namespace GlobalStuff
