#include "shared/music/Texts.h"

#include <QStringDecoder>
#include <algorithm>

#include "platform/Guarded.h"
#include "shared/engine/Engine.h"
#include "shared/music/Instruments.h"
#include "shared/program/Log.h"

namespace {

// Windows ANSI codes 128 to 159. All others are those of Unicode.
constexpr char16_t ConvertTable[] = {
    0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030, 0x0160,
    0x2039, 0x0152, 0x008D, 0x017D, 0x008F, 0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022,
    0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178,
};
static_assert(std::size(ConvertTable) == 32);

QString FromWindowsAnsi(const QByteArray& text) {
    QString result = QString::fromLatin1(text);
    for (QChar& character : result)
        if (character >= QChar(128) && character < QChar(160)) character = ConvertTable[character.unicode() - 128];
    return result;
}

}  // namespace

QString GlobalStuff::Decode(const QByteArray& text) {
    QStringDecoder utf8(QStringDecoder::Utf8, QStringDecoder::Flag::Stateless);
    const QString result = utf8(text);
    return utf8.hasError() ? FromWindowsAnsi(text) : result;
}

QString GlobalStuff::Encode(const QByteArray& text) { return Unicode ? Decode(text) : FromWindowsAnsi(text); }

QByteArray GlobalStuff::Convert(const QString& text) {
    if (Unicode) return text.toUtf8();
    QByteArray result;
    for (const QChar character : text) {
        const char16_t code = character.unicode();
        const auto entry = std::find(std::begin(ConvertTable), std::end(ConvertTable), code);
        if (entry != std::end(ConvertTable))
            result += static_cast<char>(128 + (entry - ConvertTable));
        else if (code < 128 || (code >= 160 && code < 256))
            result += static_cast<char>(code);
    }
    return result;
}

QString GlobalStuff::GetEventValue1(int32_t seqId, int32_t& eventId) {
    return Guarded("Global.GetEventValue1", [&] {
        const int32_t status = Engine(SmfGetEventStatus)(seqId, eventId);
        if (status == PseudoEventStatus::MultiVoice) {
            int32_t multiVoice = 0;
            Engine(SmfGetEventDB)(seqId, &eventId, &multiVoice, nullptr, nullptr);
            return MultiVoiceName(multiVoice);
        }
        const QByteArray text = TextOf(Engine(SmfGetEventValue1), seqId, &eventId);
        // Written by the program, not in the song's code page
        const bool ownText = status == PseudoEventStatus::Style || status == PseudoEventStatus::Text;
        return ownText ? Decode(text) : Encode(text);
    });
}

QString GlobalStuff::CleanValue1(const QString& text, int32_t status) {
    const bool named = KindOfStatus(status) == MidiStatus::Controller || KindOfStatus(status) == MidiStatus::Program;
    return named ? text.section('-', 0, 0) : text;
}

QString GlobalStuff::PlusMinString(int32_t number) { return (number < 0 ? "" : "+") + QString::number(number); }

QString GlobalStuff::DoubleAmpersand(const QString& text) { return QString(text).replace('&', "&&"); }
