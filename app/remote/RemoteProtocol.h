#pragma once

#include <QByteArray>
#include <QByteArrayList>
#include <QString>
#include <optional>

// The lines of text that the program and a remote control exchange. The manual's page on the remote describes them.

/// Cuts what arrives into messages. One ends at CR or LF; empty ones and those of more than 1024 bytes are dropped.
class RemoteLines {
public:
    /// The messages that these bytes complete.
    QByteArrayList Add(const QByteArray& bytes);

private:
    QByteArray begun_;
};

/// What a remote control says.
struct RemoteCommand {
    enum class Kind { Address, Press, Release, Row };

    Kind kind;
    int number = 0;          // of the button or row; 0 when there is none
    bool twoDigits = false;  // it is written as it should be
};

/// Nothing for a message that is no command.
std::optional<RemoteCommand> ParseRemoteCommand(const QByteArray& message);

/// The parts of a form that are no buttons. Those count from 0.
namespace RemoteElement {
enum Code : int { StatusLine = -1, Unused = -2, List = -3 };
}

enum class RemoteState { Hidden = -1, Disabled, Normal, Marked };

/// A message to the remote control, with its line feed.
QByteArray RemoteLine(const char* command, int element, int value, const QString& text);

/// With blanks in place of control characters.
QByteArray OnOneLine(QByteArray text);
