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

    std::function<void(const QString&)> showTime = {};  // "2:03", from the variation's start; empty at the end
    std::function<void()> ended = {};
};

/// Starts it; false when the engine can't. Both functions must hold until StopPlayingAndWait has returned.
bool PlayVariation(Audition audition);

/// The same with another style, which is the current one meanwhile. The edited one is back ahead of `ended`.
bool PlayVariationOf(int32_t style, Audition audition);
