#include "karaoke/TapEditor.h"

#include <QKeyEvent>
#include <QTextBoundaryFinder>
#include <algorithm>
#include <utility>

#include "karaoke/SeqKarText.h"
#include "platform/Guarded.h"
#include "shared/engine/Engine.h"
#include "shared/engine/Events.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/Texts.h"
#include "shared/program/Karaoke.h"
#include "shared/program/Settings.h"

using namespace GlobalStuff;

namespace {

constexpr QStringView separators = u" -\r", blanks = u" \r";

int Behind(const QString& text, int position, QStringView characters) {
    while (position < text.size() && characters.contains(text[position])) ++position;
    return position;
}

int UpTo(const QString& text, int position, QStringView characters) {
    while (position < text.size() && !characters.contains(text[position])) ++position;
    return position;
}

int EndOfUnit(const QString& text, int start) {
    if (KaraokeMode != LyricsMode::Characters)
        return Behind(text, UpTo(text, start, KaraokeMode == LyricsMode::Lines ? u"\r" : separators), blanks);
    QTextBoundaryFinder letters(QTextBoundaryFinder::Grapheme, text);
    letters.setPosition(start);
    return Behind(text, static_cast<int>(letters.toNextBoundary()), separators);
}

QString ChordAbove(const QString& text, int position) {
    const QStringList lines = text.left(position).split('\r');
    if (lines.size() < 2) return {};
    return lines[lines.size() - 2].mid(lines.last().size()).section(' ', 0, 0);
}

bool IsTap(const QKeyEvent& event) {
    constexpr Qt::Key modifiers[] = {Qt::Key_Shift,   Qt::Key_Control, Qt::Key_Meta,     Qt::Key_Alt,    Qt::Key_AltGr,
                                     Qt::Key_Super_L, Qt::Key_Super_R, Qt::Key_CapsLock, Qt::Key_NumLock};
    return !event.isAutoRepeat() && std::ranges::count(modifiers, event.key()) == 0 &&
           !(event.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier));
}

QChar LineEndMark() {
    if (KaraokeLinefeedType == LinefeedMark::CarriageReturn) return '\r';
    return KaraokeLinefeedType <= LinefeedMark::SlashAtEnd ? '/' : '\\';
}

/// Takes the line ends off a unit, with the blanks around them, and counts them.
int CutLineEnds(QString& unit) {
    qsizetype end = unit.size();
    while (end > 0 && blanks.contains(unit[end - 1])) --end;
    const int count = static_cast<int>(unit.mid(end).count('\r'));
    if (count == 0) return 0;
    const bool belowChords = KaraokeMode == LyricsMode::ChordsAndLyrics;
    unit.truncate(belowChords ? unit.indexOf('\r') : end);
    return belowChords ? 1 : count;
}

void AddLyric(int32_t ticks, const QString& text) {
    const int32_t status = KaraokeLyricsType == 0 ? MetaType::Lyric : MetaType::Text;
    Engine(SmfAddEventNoPointer)(CurrentSeqId, ticks, status, 0, 0, 0, Convert(text));
}

}  // namespace

void TapEditor::BeginRecording() {
    taps_.clear();
    skipLine_ = false;
    setReadOnly(true);
}

void TapEditor::keyPressEvent(QKeyEvent* event) {
    Guarded("SeqKaraoke.Editor.KeyDown", [&] {
        if (!isReadOnly()) return CTextField::keyPressEvent(event);
        const auto ticks = static_cast<int32_t>(Engine(GetSeqPlayTime)() / 1000);
        if (IsTap(*event) && Engine(IsPlaying)() == 1) TakeUnit(ticks);
    });
}

int TapEditor::StartOfUnit(const QString& text, int position) {
    if (KaraokeMode == LyricsMode::ChordsAndLyrics && text.mid(position, 1) == "-") {
        const int next = Behind(text, position, separators);
        skipLine_ = text.mid(position, next - position).count('\r') % 2 == 1;  // the line ended in a hyphen
        position = next;
    }
    if (std::exchange(skipLine_, false)) position = UpTo(text, position, u"\r");
    return Behind(text, position, separators);
}

void TapEditor::TakeUnit(int32_t ticks) {
    const QString text = Text();
    const int start = StartOfUnit(text, textCursor().selectionEnd());
    if (start >= text.size()) return Select(start, 0);
    const QString unit = text.mid(start, EndOfUnit(text, start) - start);
    if (KaraokeMode == LyricsMode::Chords) {
        taps_.push_back({ticks, {}, unit});
    } else if (KaraokeMode == LyricsMode::ChordsAndLyrics) {
        taps_.push_back({ticks, unit, ChordAbove(text, start)});
        skipLine_ = unit.count('\r') % 2 == 1;
    } else {
        taps_.push_back({ticks, unit, {}});
    }
    Select(start, static_cast<int>(unit.size()));
    SetScrollPosition(std::max(ScrollPosition(), LineOf(start) - 3));
}

bool TapEditor::CommitRecording() {
    setReadOnly(false);
    if (taps_.empty()) return false;
    const UndoStep step(CurrentSeqId, "Karaoke recording");
    const bool marksBeginLines =
        KaraokeMode != LyricsMode::ChordsAndLyrics && (KaraokeLinefeedType == LinefeedMark::SlashAtBeginning ||
                                                       KaraokeLinefeedType == LinefeedMark::BackslashAtBeginning);
    bool markIsDue = false;
    for (Tap& tap : std::exchange(taps_, {})) {
        if (QString& unit = tap.text; !unit.isEmpty()) {
            if (markIsDue && !unit.startsWith('/') && !unit.startsWith('\\')) unit.prepend(LineEndMark());
            const int lineEnds = CutLineEnds(unit);
            markIsDue = marksBeginLines && lineEnds > 0;
            AddLyric(tap.ticks, SaveRightToLeft && unit.endsWith(' ') ? ' ' + unit.chopped(1) : unit);
            for (int mark = markIsDue ? 1 : 0; mark < lineEnds; ++mark) AddLyric(tap.ticks, LineEndMark());
        }
        if (!tap.chord.isEmpty()) AddChord(tap.ticks, tap.chord.trimmed());
    }
    return true;
}
