#include "song/sheet/FreeSheet.h"

#include <algorithm>

#include "song/sheet/SheetLines.h"

namespace {

void RemoveFirst(QString& text, QLatin1String part) {
    const qsizetype at = text.indexOf(part);
    if (at >= 0) text.remove(at, part.size());
}

bool BeginsWithNote(QStringView text) { return !text.isEmpty() && text[0] >= u'A' && text[0] <= u'G'; }

bool IsBass(QString bass) {
    RemoveFirst(bass, QLatin1String("#"));
    RemoveFirst(bass, QLatin1String("b"));
    return bass.size() == (BeginsWithNote(bass) ? 1 : 0);
}

std::vector<SheetWord> WordsOf(const SheetLine& line) {
    std::vector<SheetWord> words;
    qsizetype start = 0;
    for (qsizetype end = 0; end <= line.text.size(); ++end) {
        if (end < line.text.size() && line.text[end] > u' ') continue;
        if (end > start) words.push_back({line.start + start, end - start});
        start = end + 1;
    }
    return words;
}

bool IsChord(QStringView sheet, SheetWord word) { return IsChordName(sheet.sliced(word.start, word.length)); }

std::vector<SheetWord> ChordsOfLine(QStringView sheet, const SheetLine& line) {
    std::vector<SheetWord> words = WordsOf(line);
    if (!std::all_of(words.begin(), words.end(), [&](SheetWord word) { return IsChord(sheet, word); })) words.clear();
    return words;
}

}  // namespace

bool IsChordName(QStringView word) {
    if (!BeginsWithNote(word)) return false;
    const qsizetype slash = word.indexOf(u'/');
    if (slash >= 0 && !IsBass(word.sliced(slash + 1).toString())) return false;
    QString type = (slash < 0 ? word : word.first(slash)).sliced(1).toString().toLower();
    // The order matters: "maj" goes before "m", "(b9)" before "9" and "b".
    for (const char* part : {"maj",  "min",  "dim",   "aug",  "sus4", "sus", "1+8", "1+5", "1+2+5", "add", "(#11)",
                             "(#9)", "(b9)", "(b13)", "(13)", "(11)", "(9)", "b5",  "#5",  "-5",    "13",  "11",
                             "9",    "7",    "6",     "5",    "2",    "+",   "m",   "#",   "b"})
        RemoveFirst(type, QLatin1String(part));
    return type.isEmpty();
}

std::vector<SheetWord> ChordsOfFreeSheet(const QString& sheet) {
    std::vector<SheetWord> chords;
    for (const SheetLine& line : LinesOf(sheet))
        for (const SheetWord chord : ChordsOfLine(sheet, line)) chords.push_back(chord);
    return chords;
}

std::optional<SheetWord> NextChord(const QString& sheet, qsizetype from) {
    from = std::clamp<qsizetype>(from, 0, sheet.size());
    const QStringView rest = QStringView(sheet).sliced(from);
    const std::vector<SheetLine> lines = LinesOf(rest);
    for (const SheetLine& line : lines)
        for (const SheetWord word : line.start == 0 ? WordsOf(line) : ChordsOfLine(rest, line))
            if (IsChord(rest, word)) return SheetWord{from + word.start, word.length};
    return std::nullopt;
}

SheetWord InsertTiming(QString& sheet, SheetWord chord, BarAndBeat previous, BarAndBeat now) {
    const qsizetype oldStart = chord.start;
    qsizetype lineStart = chord.start;
    while (lineStart > 0 && !IsLineEnd(sheet[lineStart - 1])) --lineStart;
    if (sheet[lineStart] != u'.') {
        sheet.insert(lineStart, u'.');
        ++chord.start;
    }

    qsizetype at = chord.start;
    const auto write = [&](QChar mark, int32_t count) {
        for (; count > 0; --count) {
            if (at > 1 && sheet[at - 2] == u' ' && sheet[at - 1] == u' ') {
                sheet[--at] = mark;
            } else {
                sheet.insert(at, mark);
                ++chord.start;
            }
        }
    };
    write(u',', now.bar > previous.bar ? now.beat : now.beat - previous.beat);
    write(u'|', now.bar - previous.bar);

    const qsizetype end = chord.start + chord.length;
    for (qsizetype moved = chord.start - oldStart; moved > 0 && sheet.mid(end, 2) == "  "; --moved)
        sheet.remove(end, 1);
    return chord;
}
