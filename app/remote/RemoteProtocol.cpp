#include "remote/RemoteProtocol.h"

#include <algorithm>
#include <cstdlib>
#include <map>

QByteArrayList RemoteLines::Add(const QByteArray& bytes) {
    constexpr qsizetype longest = 1024;
    QByteArrayList messages;
    for (const char byte : bytes) {
        if (byte != '\r' && byte != '\n') {
            if (begun_.size() <= longest) begun_ += byte;
            continue;
        }
        if (!begun_.isEmpty() && begun_.size() <= longest) messages += begun_;
        begun_.clear();
    }
    return messages;
}

std::optional<RemoteCommand> ParseRemoteCommand(const QByteArray& message) {
    using Kind = RemoteCommand::Kind;
    static const std::map<QByteArray, Kind> kinds{
        {"ip", Kind::Address}, {"bt", Kind::Press}, {"up", Kind::Release}, {"li", Kind::Row}};
    const auto kind = kinds.find(message.left(2));
    if (kind == kinds.end()) return std::nullopt;
    const QByteArray field = message.mid(2, 2);
    const auto digits = std::ranges::count_if(field, [](char sign) { return sign >= '0' && sign <= '9'; });
    return RemoteCommand{kind->second, std::atoi(field.constData()), digits == 2};
}

QByteArray RemoteLine(const char* command, int element, int value, const QString& text) {
    const auto field = [](int number) { return QByteArray::number(number).rightJustified(2, '0'); };
    return command + field(element) + field(value) + OnOneLine(text.toUtf8()) + '\n';
}

QByteArray OnOneLine(QByteArray text) {
    const auto isControl = [](unsigned char byte) { return byte < ' ' || byte == 0x7F; };
    std::replace_if(text.begin(), text.end(), isControl, ' ');
    return text;
}
