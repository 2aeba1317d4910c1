#pragma once

#include <QByteArray>
#include <QDateTime>
#include <QString>
#include <vector>

/// A piece of the user's work at one moment.
struct Work {
    QString question;  // how the program's question about it begins; empty when it has none
    QString save;      // the menu item
    bool isOpen = true;
    QString file = {};       // where Save would write it, unasked
    QDateTime written = {};  // that file
    QByteArray content = {};
    bool changed = false;
    QByteArray (*read)(const QString& file) = nullptr;  // the content that a file gives
};

/// The song, the style, the loop library, the chord sheet and the playlist.
std::vector<Work> AllWork();

// The story tells what the user has done and answered meanwhile.

/// Changed work goes only after its question, no work has the name of another's file, and only its own save writes
/// that.
void ExpectNothingLost(const std::vector<Work>& before, const std::vector<Work>& after, const QString& story);

/// For a quit that goes ahead. It stops the music, as the end of the program would.
void ExpectAllOffered(const QString& story);
