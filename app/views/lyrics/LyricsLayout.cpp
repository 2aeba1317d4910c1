#include "views/lyrics/LyricsLayout.h"

#include <QFontMetricsF>
#include <QHash>
#include <QRegularExpression>
#include <QScopedValueRollback>
#include <algorithm>
#include <array>
#include <optional>
#include <utility>

#include "platform/Look.h"
#include "shared/engine/Engine.h"
#include "shared/engine/Events.h"
#include "shared/files/Paths.h"
#include "shared/music/Texts.h"
#include "shared/program/Settings.h"

using namespace GlobalStuff;

namespace {

constexpr int mostTexts = 10'000;
constexpr int largestFont = 1000;  // a song may ask for any size

bool IsMark(QChar character) { return character == '\r' || character == '/' || character == '\\'; }
bool EndsWord(QChar character) { return character == ' ' || IsMark(character); }
bool IsBlank(const QString& text) { return QStringView(text).trimmed().isEmpty(); }

bool IsVerseMark(QChar character) {
    return (KaraokeNewVerseType == VerseMark::Backslash && character == '\\') ||
           (KaraokeNewVerseType == VerseMark::Slash && character == '/');
}

/// Every line end becomes CR; other control characters go.
QString Printable(QString text) {
    text.replace("\r\n", "\r").replace('\n', '\r');
    text.removeIf([](QChar character) { return character != '\r' && character.category() == QChar::Other_Control; });
    return text;
}

bool SameWords(QString one, QString other) {
    return one.removeIf(EndsWord).compare(other.removeIf(EndsWord), Qt::CaseInsensitive) == 0;
}

/// Walks the song and makes the entries, still without their places.
class Scan {
public:
    explicit Scan(const LyricsRequest& request) : request_(request) {}
    LyricsLayout Run();

private:
    struct Entry : CKaraokeText {
        QString unit;                   // as the event has it
        std::array<int32_t, 2> breaks;  // by texts and by lyrics: many files hold their words as both
        bool hasCopy;
    };
    struct PendingChord {
        QString name;
        int32_t id, ticks;
    };

    QString TextOfEvent(int32_t id) const { return GetEventValue1(request_.slot, id); }
    int Count() const { return static_cast<int>(entries_.size()); }

    void ReadControlText(const QString& marker, int32_t ticks);
    void AddPicture(const QString& name, int32_t ticks);
    void ReadUnit(const SongEvent& event, QString text);
    int OriginalOf(const SongEvent& event, const QString& text);
    void AddText(const SongEvent& event, const QString& text);
    QString ReadMarks(int index, QString text, int32_t status);
    void SeatChordNearNewText();
    void SeatChordAtEnd();
    void Seat(Entry& entry);

    const LyricsRequest& request_;
    LyricsLayout layout_;
    std::vector<Entry> entries_;
    std::optional<PendingChord> chord_;
    int openSyllable_ = -1;  // the entry that ended inside a word
    QString fontName_ = SaveFontName;
    int fontSize_ = SaveFontSize;
};

LyricsLayout Scan::Run() {
    const QScopedValueRollback codePage(Unicode);
    int32_t numerator = 0, denominator = 0;
    Engine(SmfGetTimesig)(request_.slot, &numerator, &denominator, &layout_.TicksPerQuarter);
    layout_.Mode = request_.mode;
    layout_.bSubtitles = SaveSubtitles;
    layout_.bRightToLeft = SaveRightToLeft;

    for (const SongEvent& event : EventsOf(request_.slot)) {
        if (event.status == MetaType::Marker) {
            ReadControlText(TextOfEvent(event.id).trimmed(), event.ticks);
        } else if (event.status == PseudoEventStatus::Chord && HasChords(request_.mode)) {
            SeatChordAtEnd();
            chord_ = PendingChord{TextOfEvent(event.id) + ' ', event.id, event.ticks};
        } else if (event.status == MetaType::Text || event.status == MetaType::Lyric) {
            if (event.ticks > 0 && request_.mode != LyricsMode::Chords)
                ReadUnit(event, Printable(TextOfEvent(event.id)));
        }
    }
    SeatChordAtEnd();

    layout_.KaraokeText.assign(entries_.begin(), entries_.end());
    layout_.Font = TextFont(fontName_, fontSize_);
    layout_.TextHeight = std::max(1, QFontMetrics(layout_.Font).height());
    if (request_.mode == LyricsMode::ChordsAndLyrics) layout_.TextHeight *= 2;
    return std::move(layout_);
}

void Scan::ReadControlText(const QString& marker, int32_t ticks) {
    static const QRegularExpression leadingNumber("^\\+?\\d+");
    const qsizetype colon = marker.indexOf(':');
    if (colon < 0) return;
    const QString key = marker.left(colon).toLower();
    const QString value = marker.mid(colon + 1);
    if (key == "picture") return AddPicture(value.trimmed(), ticks);
    if (key == "fontname") fontName_ = value.trimmed();
    if (key == "fontsize") {
        const int size = leadingNumber.match(value.trimmed()).captured().toInt();
        fontSize_ = size < 1 ? SaveFontSize : std::min(size, largestFont);
    }

    const bool on = value.toLower() == "on";
    if (!on && value.toLower() != "off") return;
    if (key == "unicode") Unicode = on;
    if (key == "righttoleft") layout_.bRightToLeft = on;
    if (key == "subtitles") layout_.bSubtitles = on;
}

void Scan::AddPicture(const QString& name, int32_t ticks) {
    if (CleanFileName(name) != name)
        layout_.KaraokePictures.push_back({ticks, name});
    else if (!request_.songFile.isEmpty())
        layout_.KaraokePictures.push_back({ticks, FolderPath(request_.songFile) + name});
}

void Scan::ReadUnit(const SongEvent& event, QString text) {
    if (text.startsWith('@')) return;
    if (entries_.empty() && !text.isEmpty() && IsVerseMark(text.front())) {
        Entry& emptyPage = entries_.emplace_back();
        emptyPage.NewVerse = true;
        emptyPage.Ticks = event.ticks - 9999;
        emptyPage.Type = event.status;
        text.remove(0, 1);
    }
    if (const int original = OriginalOf(event, text); original >= 0)
        ReadMarks(original, text, event.status);
    else if (Count() < mostTexts)
        AddText(event, text);
}

/// The entry that the event repeats in the other kind of event, or -1.
int Scan::OriginalOf(const SongEvent& event, const QString& text) {
    if (entries_.empty()) return -1;
    int original = -1;
    for (int i = std::max(0, Count() - 4); i < Count(); ++i) {
        const Entry& entry = entries_[i];
        if (!IsEvent(entry.TextEventId) || entry.Type == event.status || entry.hasCopy) continue;
        if (event.ticks - entry.Ticks >= layout_.TicksPerQuarter || !SameWords(entry.unit, text)) continue;
        if (original < 0 || (entry.Ticks == event.ticks && entries_[original].Ticks != event.ticks)) original = i;
    }
    if (original >= 0) {
        entries_[original].hasCopy = true;
        return original;
    }
    const Entry& last = entries_.back();
    return last.Ticks == event.ticks && last.Type != event.status && !last.Text.isEmpty() ? Count() - 1 : -1;
}

void Scan::AddText(const SongEvent& event, const QString& text) {
    if (HasChords(request_.mode) && request_.joinMarks) {
        if (openSyllable_ >= 0 && !IsBlank(text) && !EndsWord(text.front()) && !IsBlank(entries_[openSyllable_].Text))
            entries_[openSyllable_].Text += '-';
        openSyllable_ = !text.isEmpty() && EndsWord(text.back()) ? -1 : Count();
    }
    Entry& entry = entries_.emplace_back();
    entry.unit = text;
    entry.Ticks = event.ticks;
    entry.Type = event.status;
    entry.TextEventId = event.id;
    entry.Text = ReadMarks(Count() - 1, text, event.status);
    SeatChordNearNewText();
}

/// Turns up to two marks at each end of an entry's text into line ends, and gives the text without them.
QString Scan::ReadMarks(int index, QString text, int32_t status) {
    const auto endLine = [status](Entry& entry, QChar mark) {
        int32_t& breaks = entry.breaks[status == MetaType::Lyric];
        breaks = IsVerseMark(mark) ? std::max(breaks, 1) : breaks + 1;
        entry.NewVerse |= IsVerseMark(mark);
        entry.LineFeed = std::max(entry.LineFeed, breaks);
    };
    for (int marks = 0; marks < 2 && !text.isEmpty() && IsMark(text.back()); ++marks) {
        endLine(entries_[index], text.back());
        text.chop(1);
    }
    for (int marks = 0; marks < 2 && !text.isEmpty() && IsMark(text.front()); ++marks) {
        if (index > 0 && (IsVerseMark(text.front()) || entries_[index - 1].Type == status))
            endLine(entries_[index - 1], text.front());
        text.remove(0, 1);
    }
    return text.remove('\r');
}

void Scan::SeatChordNearNewText() {
    if (!chord_) return;
    const int current = Count() - 1;
    const int32_t ahead = entries_[current].Ticks - chord_->ticks;
    const int32_t behind = current > 0 ? chord_->ticks - entries_[current - 1].Ticks : layout_.TicksPerQuarter;
    if (ahead < behind && ahead < layout_.TicksPerQuarter) return Seat(entries_[current]);
    if (current > 0 && behind < layout_.TicksPerQuarter && entries_[current - 1].Chord.isEmpty())
        return Seat(entries_[current >= 2 && entries_[current - 2].Ticks == chord_->ticks ? current - 2 : current - 1]);

    Entry& alone = *entries_.emplace(entries_.begin() + current);
    alone.Ticks = chord_->ticks;
    alone.Type = entries_.back().Type;
    Seat(alone);
    if (openSyllable_ == current) ++openSyllable_;
}

void Scan::SeatChordAtEnd() {
    if (!chord_) return;
    if (Count() >= 2 && entries_.back().Text.isEmpty() && entries_.back().LineFeed > 0) {
        Entry& syllable = entries_[Count() - 2];  // tapping puts the line end between it and its chord
        if (syllable.Ticks == chord_->ticks && syllable.Chord.isEmpty()) return Seat(syllable);
    }
    if (!entries_.empty() && chord_->ticks - entries_.back().Ticks < layout_.TicksPerQuarter &&
        entries_.back().Chord.isEmpty())
        return Seat(entries_.back());
    if (Count() > mostTexts) return;
    entries_.emplace_back().Ticks = chord_->ticks;
    Seat(entries_.back());
}

void Scan::Seat(Entry& entry) {
    entry.Chord = chord_->name;
    entry.ChordEventId = chord_->id;
    entry.ChordTicks = chord_->ticks;
    chord_.reset();
}

bool SplitsWord(const QString& before, const QString& behind) {
    return !IsBlank(before) && !IsBlank(behind) && !behind.startsWith(' ') && !before.endsWith(' ') &&
           !before.endsWith('-');
}

void PlaceTexts(LyricsLayout& layout, const LyricsRequest& request) {
    constexpr int widthOfLineEnd = 20;
    const QFontMetricsF metrics(layout.Font);
    QHash<QString, double> widths;  // measuring is slow, and syllables come again
    const auto widthOf = [&](const QString& text) {
        const auto known = widths.constFind(text);
        return known != widths.cend() ? *known : *widths.insert(text, metrics.horizontalAdvance(text));
    };
    const int margin = request.width / 30;
    CKaraokeText* before = nullptr;
    for (CKaraokeText& text : layout.KaraokeText) {
        text.Width = static_cast<int>(std::max(widthOf(text.Text), widthOf(text.Chord)));
        if (text.LineFeed > 0 && text.Text.isEmpty()) text.Width = widthOfLineEnd;
        text.Left = before ? before->Left + before->Width : margin;
        text.Top = before ? before->Top : 0;
        if (before && text.Text.isEmpty() && request.compactChords) {
            text.Left = static_cast<int>(before->Left + widthOf(before->Chord));
            text.Width = static_cast<int>(std::max(before->Width - widthOf(before->Chord), widthOf(text.Chord)));
        }

        const int breaks = before ? before->LineFeed : 0;
        const bool wraps = breaks == 0 && text.Left + text.Width > request.width - margin;
        if (wraps || breaks > 0) {
            text.Top += std::max(breaks, 1) * layout.TextHeight;
            text.Left = margin;
        }
        if (wraps && before && request.joinMarks && SplitsWord(before->Text, text.Text)) {
            before->Text += '-';
            before->Hyphenated = true;
        }
        before = &text;
    }
}

/// An entry as it is typed for tapping: a "-" parts the syllables, but where whole lines or letters are tapped.
QString TypedText(const LyricsLayout& layout, size_t index) {
    const CKaraokeText& entry = layout.KaraokeText[index];
    if (layout.Mode == LyricsMode::Lines || layout.Mode == LyricsMode::Characters)
        return entry.Hyphenated ? entry.Text.chopped(1) : entry.Text;
    const bool goesOn = entry.LineFeed == 0 && index + 1 < layout.KaraokeText.size() &&
                        SplitsWord(entry.Text, layout.KaraokeText[index + 1].Text);
    return goesOn ? entry.Text + '-' : entry.Text;
}

}  // namespace

LyricsLayout LayOutLyrics(const LyricsRequest& request) {
    LyricsLayout layout = Scan(request).Run();
    PlaceTexts(layout, request);
    return layout;
}

QString Extract(const LyricsLayout& layout, Extracted kind) {
    const bool withChords = kind != Extracted::Lyrics, withLyrics = kind != Extracted::Chords;
    QString lines, chords, lyrics;
    const auto endLine = [&] {
        if (withChords) lines += chords + '\r';
        if (withLyrics) lines += lyrics + '\r';
        chords.clear();
        lyrics.clear();
    };
    bool lastHasText = false;
    for (size_t i = 0; i < layout.KaraokeText.size(); ++i) {
        const CKaraokeText& entry = layout.KaraokeText[i];
        if (entry.Text.isEmpty() && entry.LineFeed == 0 && !lyrics.isEmpty()) {
            while (chords.endsWith(' ')) chords.chop(1);
            chords += ' ' + entry.Chord + ' ';
            lastHasText = false;
        } else {
            const QString text = withLyrics ? TypedText(layout, i) : QString();
            const QString chord = withChords ? entry.Chord : QString();
            lyrics += text;
            chords += chord;
            lastHasText = !text.isEmpty() || !chord.isEmpty();
        }
        lyrics = lyrics.leftJustified(chords.size());
        chords = chords.leftJustified(lyrics.size());
        for (int32_t line = 0; line < entry.LineFeed; ++line) endLine();
    }
    if (lastHasText || !lyrics.isEmpty()) endLine();
    return lines;
}
