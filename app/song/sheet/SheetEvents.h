#pragma once

#include <QString>
#include <cstdint>
#include <vector>

/// One thing that a structured sheet says about its song.
struct SheetEvent {
    enum class Kind {
        Lyric,      ///< the words under a bar; "/" in front begins a line
        Position,   ///< the stretch of the sheet that is being played; it may reach one character past the sheet's end
        Directive,  ///< "d", "T2", "s5"
        Part,       ///< "Main A", "Fill In BB"
        Chord,      ///< a beat as it was typed; whether it is a chord is for the engine to say
    };

    Kind kind = Kind::Lyric;
    int64_t ticks = 0;
    QString text;
    qsizetype start = 0;
    qsizetype length = 0;

    bool operator==(const SheetEvent&) const = default;
};

/// Reads a structured sheet; the events come in the order in which they are to be added to the song.
///
///     .{i} C | F, G |{b*d} Am
///      Words   under  the bars
///
/// A chord line begins with ".", and the line after it holds its words. "|" closes a bar, "," goes on by a quarter
/// note, braces hold part letters and directives. What follows a line's last "|" opens the next line's first bar. All
/// else is passed over, so any text is a sheet.
std::vector<SheetEvent> EventsOfSheet(const QString& sheet, int32_t beatsPerBar, int32_t ticksPerBeat);
