#include "song/sheet/SheetEvents.h"

#include <QList>
#include <algorithm>
#include <utility>

#include "song/sheet/SheetLines.h"

namespace {

using Kind = SheetEvent::Kind;

constexpr qsizetype chordsPerBar = 4;

class SheetReader {
public:
    SheetReader(int32_t beatsPerBar, int32_t ticksPerBeat)
        : beat_(ticksPerBeat), bar_(int64_t(beatsPerBar) * ticksPerBeat) {}

    void ReadLine(const SheetLine& chords, QStringView words) {
        const QStringView line = chords.text;
        qsizetype open = 0;
        qsizetype wordsDone = 0;
        for (qsizetype close = line.indexOf(u'|'); close >= 0; close = line.indexOf(u'|', close + 1)) {
            // A word that straddles the bar mark belongs to the bar in which it begins.
            qsizetype split = words.indexOf(u' ', std::max(close - 1, wordsDone));
            if (split < 0) split = words.size();
            const QStringView sung = words.sliced(wordsDone, split - wordsDone);
            if (open == 0)
                AddFirstWords(sung);
            else
                AddWords(ticks_, sung);
            wordsDone = split;
            if (line.indexOf(u'|', close + 1) < 0) AddWords(ticks_ + bar_, words.sliced(split));
            Collect(chords, open, close);
            CloseBar();
            open = close;
        }
        Collect(chords, open, line.size());
    }

    std::vector<SheetEvent> Finish() {
        if (!openBar_.trimmed().isEmpty()) CloseBar();
        return std::move(events_);
    }

private:
    void Add(Kind kind, int64_t ticks, const QString& text) { events_.push_back({kind, ticks, text}); }

    void AddWords(int64_t ticks, QStringView words, const QString& lineBreak = {}) {
        if (words.trimmed().isEmpty()) return;
        Add(Kind::Lyric, ticks, lineBreak + words.trimmed().toString() + u' ');
        lastWords_ = ticks;
    }

    /// Where the line before has already put words into this bar, its karaoke line goes on.
    void AddFirstWords(QStringView words) {
        if (ticks_ == lastWords_)
            AddWords(ticks_ + 1, words);
        else
            AddWords(ticks_, words, "/");
    }

    /// Takes what stands between two marks of a line into the open bar, with a position for each of its beats.
    void Collect(const SheetLine& chords, qsizetype open, qsizetype close) {
        if (!openBar_.isEmpty()) openBar_ += u' ';
        openBar_ += chords.text.sliced(open + 1, close - open - 1);

        const QStringView upToMark = chords.text.first(close);
        const qsizetype end = close == chords.text.size() ? close + 1 : close;
        int64_t ticks = ticks_;
        for (qsizetype from = std::max<qsizetype>(open, 1); from < end; ticks += beat_) {
            const qsizetype comma = upToMark.indexOf(u',', from + 1);
            const qsizetype to = comma < 0 ? end : comma;
            events_.push_back({Kind::Position, ticks, {}, chords.start + from, to - from});
            from = to;
        }
    }

    void CloseBar() {
        const QString part = ReadGroup(TakeGroup());
        if (part != part_) Add(Kind::Part, ticks_, part);
        part_ = part;
        const QList<QStringView> beats = QStringView(openBar_).split(u',');
        for (qsizetype beat = 0; beat < std::min(beats.size(), chordsPerBar); ++beat) {
            const QStringView chord = beats[beat].trimmed();
            if (!chord.isEmpty()) Add(Kind::Chord, ticks_ + beat * beat_, chord.toString());
        }
        openBar_.clear();
        ticks_ += bar_;
    }

    QString TakeGroup() {
        const qsizetype open = openBar_.lastIndexOf(u'{');
        const qsizetype close = openBar_.lastIndexOf(u'}');
        if (open < 0 || close < open) return {};
        QString group = openBar_.sliced(open + 1, close - open - 1);
        openBar_.remove(open, close - open + 1);
        return group;
    }

    /// Adds the group's directives and gives the bar's part.
    QString ReadGroup(QStringView group) {
        QString kind = "Main ";
        for (qsizetype i = 0; i < group.size(); ++i) {
            const QChar c = group[i].toUpper();
            if (c == u'*') i += ReadDirective(group.sliced(i + 1));
            if (c == u'I') kind = "Intro ";
            if (c == u'E') kind = "Ending ";
            if (c == u'F') kind = "Fill In ";
            if (c >= u'A' && c <= u'D') level_ = c;
        }
        return kind + QString(kind == "Fill In " ? 2 : 1, level_);
    }

    /// Gives the number of characters that it has used.
    qsizetype ReadDirective(QStringView text) {
        if (text.isEmpty() || !QStringView(u"dbitsyoDBITSYO").contains(text[0])) return 0;
        const bool hasAmount =
            QStringView(u"tsyoTSYO").contains(text[0]) && text.size() > 1 && text[1] >= u'1' && text[1] <= u'9';
        const qsizetype length = hasAmount ? 2 : 1;
        Add(Kind::Directive, ticks_, text.first(length).toString());
        return length;
    }

    int64_t beat_;
    int64_t bar_;
    int64_t ticks_ = 0;
    int64_t lastWords_ = 0;
    QString openBar_;
    QString part_;
    QChar level_ = u'A';
    std::vector<SheetEvent> events_;
};

}  // namespace

std::vector<SheetEvent> EventsOfSheet(const QString& sheet, int32_t beatsPerBar, int32_t ticksPerBeat) {
    SheetReader reader(beatsPerBar, ticksPerBeat);
    const std::vector<SheetLine> lines = LinesOf(sheet);
    for (size_t i = 0; i < lines.size(); ++i) {
        if (!lines[i].IsChordLine()) continue;
        const bool hasWords = i + 1 < lines.size() && !lines[i + 1].IsChordLine();
        reader.ReadLine(lines[i], hasWords ? lines[i + 1].text : QStringView());
    }
    return reader.Finish();
}
