#include "song/sheet/SheetImport.h"

#include <algorithm>

namespace {

QString WithoutEndBlanks(QString text) {
    while (text.endsWith(u' ')) text.chop(1);
    return text;
}

/// Gives the marks that found no room.
QString FitOver(ImportItem& item, const QString& marks) {
    item.chord = WithoutEndBlanks(item.chord);
    const qsizetype room = std::clamp<qsizetype>(item.text.size() - item.chord.size(), 0, marks.size());
    item.chord = item.chord.leftJustified(item.text.size() - room) + marks.first(room);
    return marks.sliced(room);
}

struct LinePair {
    QString chords = ".";
    QString words = " ";

    QString Text() const { return chords + u'\r' + words + u'\r'; }

    void AddChord(const QString& chord) {
        chords = (WithoutEndBlanks(chords) + u' ' + chord + u' ').leftJustified(chords.size());
        words = words.leftJustified(chords.size(), words.endsWith(u' ') ? u' ' : u'-');
    }

    void AddSyllable(QString text, QString chord, const ImportItem* next) {
        const bool parted = next && (next->chord.isEmpty() || QStringView(u" ,|").contains(next->chord[0]));
        if (parted && chord.size() > 1 && chord.endsWith(u' ')) chord.chop(1);
        const bool wordGoesOn = !text.isEmpty() && !text.endsWith(u' ') && next && !next->text.isEmpty();
        text = text.leftJustified(chord.size(), wordGoesOn ? u'-' : u' ');
        chord = chord.leftJustified(text.size());
        while (chord.startsWith(u' ') && (words.endsWith(u'-') || words.endsWith(u"- ") || words.endsWith(u"  "))) {
            chord.remove(0, 1);
            words.chop(1);
        }
        chords += chord;
        words += text;
    }
};

}  // namespace

void BarsAndBeats(std::vector<ImportItem>& items) {
    BarAndBeat marked;
    for (size_t i = 0; i < items.size(); ++i) {
        ImportItem& item = items[i];
        const int32_t bars = std::max(0, item.time.bar - marked.bar);
        if (bars == 0 && item.chord.isEmpty()) continue;
        if (bars > 0) marked = {item.time.bar, 0};
        const int32_t beats = std::max(0, item.time.beat - marked.beat);
        marked.beat += beats;
        const QString marks = QString(bars, u'|') + QString(beats, u',');
        item.chord.prepend(i == 0 ? marks : FitOver(items[i - 1], marks));
    }
}

QString Extract(const std::vector<ImportItem>& items) {
    if (items.empty()) return {};
    QString sheet;
    LinePair lines{".{a}", "    "};
    for (size_t i = 0; i < items.size(); ++i) {
        const ImportItem& item = items[i];
        if (item.text.isEmpty() && item.lineFeeds == 0)
            lines.AddChord(item.chord);
        else
            lines.AddSyllable(item.text, item.chord, i + 1 < items.size() ? &items[i + 1] : nullptr);
        for (int32_t feed = 0; feed < item.lineFeeds; ++feed) {
            sheet += lines.Text();
            lines = {};
        }
    }
    return sheet + lines.Text();
}
