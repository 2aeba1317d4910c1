#include "shared/program/Log.h"

#include <QDateTime>
#include <QDeadlineTimer>
#include <QFile>
#include <cstdio>
#include <new>
#include <typeinfo>

#include "platform/Look.h"
#include "platform/Messages.h"
#include "shared/engine/Engine.h"

namespace {

QString path;

/// Lines written before the log was opened. When the program ends first, they go to standard error.
struct WaitingLines {
    QByteArray lines;
    ~WaitingLines() { std::fputs(lines.constData(), stderr); }
} waiting;

void Write(const QByteArray& lines) {
    QFile log(path);
    if (!log.open(QIODevice::Append | QIODevice::Text) || log.write(lines) != lines.size() || !log.flush())
        std::fputs(lines.constData(), stderr);
}

}  // namespace

void GlobalStuff::OpenLog(const QString& folder) {
    path = folder + "/log.txt";
    Write(std::exchange(waiting.lines, {}));
}

void GlobalStuff::LogLine(int32_t level, const char* text) {
    const QByteArray line = QDateTime::currentDateTime().toString("yyyy-MM-dd HH:mm:ss").toUtf8() + ' ' + text;
    if (level == 0) return Tell(QString::fromUtf8(line));
    if (level >= 3 && level != LogId) return;
    ++ErrorCount;
    if (path.isEmpty())
        waiting.lines += line + '\n';
    else
        Write(line + '\n');
}

void GlobalStuff::er(const std::exception* failure, const char* place) {
    static QByteArray last;
    static QDeadlineTimer pause;
    const QByteArray text = QByteArray("tavrolo.exe error in ") + place + ": " + errString(failure);
    if (text != last || pause.hasExpired()) {  // what fails every 15 ms must not fill the disk
        LogLine(1, text);
        pause.setRemainingTime(1000);
    }
    last = text;
    ShowWaitPointer(false);
}

const char* GlobalStuff::errString(const std::exception* failure) {
    if (dynamic_cast<const FunctionNotFound*>(failure)) return "FunctionNotFound";
    if (dynamic_cast<const std::bad_cast*>(failure)) return "IllegalCast";
    if (dynamic_cast<const std::out_of_range*>(failure)) return "OutOfBounds";
    if (dynamic_cast<const std::bad_alloc*>(failure)) return "OutOfMemory";
    return "";
}
