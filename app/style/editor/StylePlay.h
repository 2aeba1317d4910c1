#pragma once

#include <QByteArray>
#include <QString>
#include <cstdint>
#include <functional>

/// A variation of the current style that repeats until it is stopped.
struct Audition {
    int32_t part = 0;
    bool metronome = false;  // heard only while recording
    QByteArray take = {};    // the name of a recording's undo step; empty: nothing is recorded

    std::function<void(const QString&)> showTime = {};  // "2:03", counted from the variation's start
    std::function<void()> ended = {};
};

/// Starts it; false when the engine can't. Both functions must hold until StopPlayingAndWait has returned.
///
/// To listen to another style, put the edited one into SaveCurrentStyleId and make the other the current one. At the
/// end the edited one is back, ahead of `ended`.
bool PlayVariation(Audition audition);
