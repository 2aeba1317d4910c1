#include "song/sheet/Transposition.h"

#include <array>
#include <vector>

#include "song/sheet/FreeSheet.h"
#include "song/sheet/SheetLines.h"

namespace {

constexpr int32_t octave = 12;

/// Semitones above C of a note's letter; -1 for any other character.
int32_t PitchOf(QChar letter) {
    return letter == u' ' ? -1 : int32_t(QStringView(u"C D EF G A B").indexOf(letter.toUpper()));
}

/// The length of the note's name with which a text begins; 0 for none.
qsizetype NoteLength(QStringView text) {
    if (text.isEmpty() || PitchOf(text[0]) < 0) return 0;
    return text.size() > 1 && QStringView(u"#bB").contains(text[1]) ? 2 : 1;
}

QString MovedNote(QStringView note, int32_t steps) {
    static constexpr std::array names{"C", "C#", "D", "Eb", "E", "F", "F#", "G", "Ab", "A", "Bb", "B"};
    int32_t pitch = PitchOf(note[0]) + steps;
    if (note.size() > 1) pitch += note[1] == u'#' ? 1 : -1;
    return names[size_t((pitch % octave + octave) % octave)];
}

/// The root is the first letter, so that "(C)" moves and "none" does not.
QString MovedChord(QStringView chord, int32_t steps) {
    qsizetype at = 0;
    while (at < chord.size() && !chord[at].isLetter()) ++at;
    const qsizetype root = NoteLength(chord.sliced(at));
    if (root == 0) return chord.toString();
    QString moved = chord.first(at).toString() + MovedNote(chord.sliced(at, root), steps);
    const qsizetype bassAt = moved.size() + chord.sliced(at + root).indexOf(u'/') + 1;
    const bool hasSlash = bassAt > moved.size();
    moved += chord.sliced(at + root);
    const qsizetype bass = hasSlash ? NoteLength(QStringView(moved).sliced(bassAt)) : 0;
    if (bass > 0) moved.replace(bassAt, bass, MovedNote(QStringView(moved).sliced(bassAt, bass), steps));
    return moved;
}

std::vector<SheetWord> ChordsOfStructuredSheet(const QString& sheet) {
    std::vector<SheetWord> chords;
    for (const SheetLine& line : LinesOf(sheet)) {
        if (!line.IsChordLine()) continue;
        bool inGroup = false;
        qsizetype start = 1;
        for (qsizetype end = 1; end <= line.text.size(); ++end) {
            const QChar c = end < line.text.size() ? line.text[end] : QChar(u' ');
            if (!QStringView(u" |,{}").contains(c)) continue;
            if (!inGroup && end > start) chords.push_back({line.start + start, end - start});
            if (c == u'{' || c == u'}') inGroup = c == u'{';
            start = end + 1;
        }
    }
    return chords;
}

QString Transposed(QStringView sheet, const std::vector<SheetWord>& chords, int32_t steps) {
    QString result;
    qsizetype done = 0;
    for (const SheetWord chord : chords) {
        result += sheet.sliced(done, chord.start - done);
        result += MovedChord(sheet.sliced(chord.start, chord.length), steps);
        done = chord.start + chord.length;
    }
    result += sheet.sliced(done);
    return result;
}

}  // namespace

QString TransposedStructured(const QString& sheet, int32_t steps) {
    return Transposed(sheet, ChordsOfStructuredSheet(sheet), steps);
}

QString TransposedUnstructured(const QString& sheet, int32_t steps) {
    return Transposed(sheet, ChordsOfFreeSheet(sheet), steps);
}
