#include "views/StaffLine.h"

#include <algorithm>
#include <cmath>

#include "sequence/MidiSequence.h"

using namespace StaffKind;

namespace {

Spelling SpellingOf(const StaffSong& song) {
    std::array<int32_t, 12> tones{};
    for (size_t channel = 0; channel < song.notes.size(); ++channel)
        if (channel != MidiChannel::Drums)
            for (const StaffNote& note : song.notes[channel]) ++tones[size_t(note.key) % 12];
    return Spelling(tones);
}

std::string TextOf(const CMidiSequence& sequence, int32_t id) {
    if (sequence.At(id).status == PseudoEventStatus::Chord) return sequence.Value1Text(id);
    std::string text = sequence.Details(id).text;
    if (text.starts_with('/') || text.starts_with('\\')) text.erase(0, 1);
    for (char& letter : text)
        if (letter == '\r' || letter == '\n') letter = ' ';
    return text;
}

int32_t KindOf(int32_t status) {
    return status == MetaType::Lyric ? Lyric : status == MetaType::Text ? Text : ChordSymbol;
}

}  // namespace

int32_t StaffPlaces::X(int32_t unit) const {
    const auto column = std::find_if(columns.begin(), columns.end(), [&](const auto& at) { return at.unit >= unit; });
    return column == columns.end() ? right : column->x;
}

StaffSetter::StaffSetter(const CMidiSequence& sequence, const StaffView& view, const StaffSong& song,
                         std::vector<StaffPart> parts)
    : sequence_(sequence),
      view_(view),
      song_(song),
      lastBar_(song.LastBar(sequence, view.grid)),
      spelling_(SpellingOf(song)),
      parts_(std::move(parts)),
      swing_(sequence, view.grid) {
    for (const StaffPart& part : parts_) swing_.AddStaff(part.notes);
}

std::vector<StaffLineBar> StaffSetter::Line(int32_t firstBar) {
    const int32_t width = view_.width - 15 * view_.scale.line / 4;  // behind the clef
    std::vector<StaffLineBar> bars;
    Reach reach{};
    double used = 0;
    for (int32_t number = firstBar;; ++number) {
        StaffLineBar bar = Bar(number, reach);
        if (!bars.empty() && used + bar.width > width) break;
        used += bar.width;
        bars.push_back(std::move(bar));
        const bool isEnd = view_.isPaper && number >= lastBar_;
        if (isEnd || bars.back().bar.endTick == INT32_MAX) break;
    }
    Stretch(bars);
    return bars;
}

const std::vector<StaffChord>& StaffSetter::Written(StaffPart& part, int32_t bar) {
    constexpr int32_t together = 4;  // bars, since their neighbours are read too
    const size_t place = size_t(bar - view_.firstBar);
    while (part.written.size() <= place) {
        std::vector<StaffBar> bars;
        bars.reserve(size_t(together));
        const int32_t first = view_.firstBar + int32_t(part.written.size());
        for (int32_t i = 0; i < together; ++i) bars.emplace_back(sequence_, first + i);
        for (auto& chords : WriteNotes(sequence_, part.notes, bars, view_.grid, swing_))
            part.written.push_back(std::move(chords));
    }
    return part.written[place];
}

StaffLineBar StaffSetter::Bar(int32_t number, Reach& reach) {
    const StaffBar bar(sequence_, number);
    const bool isNew = number == 1 || bar.signature != sequence_.SignatureAt(bar.firstTick - 1);
    StaffLineBar setting{{bar}, isNew};
    for (StaffPart& part : parts_)
        setting.parts.push_back(ChordsOf(bar, Written(part, number), part.staff, spelling_, view_.scale));
    AddTexts(setting);
    SetColumns(setting);
    SetPlaces(setting, reach);
    return setting;
}

void StaffSetter::AddTexts(StaffLineBar& setting) const {
    const StaffBar& bar = setting.bar;
    const int32_t line = view_.scale.line, step = view_.grid.start;
    for (const StaffSong::Event& event : EventsIn(song_.texts, bar)) {
        const EventDetails& details = sequence_.Details(event.id);
        StaffText text{.unit = std::min((bar.Unit(event.tick) + step / 2) / step, (bar.length - 1) / step) * step};
        text.sign = {.kind = KindOf(event.status), .eventId = event.id, .tick = event.tick};
        text.hasHyphen = event.wordGoesOn;
        text.sign.text = TextOf(sequence_, event.id);
        const bool isMeasured = details.height > 0;
        const int32_t letters = int32_t(std::count_if(text.sign.text.begin(), text.sign.text.end(),
                                                      [](char letter) { return (letter & 0xC0) != 0x80; }));
        text.sign.box.width = std::max(isMeasured ? details.width : letters * line, line);
        text.sign.box.height = isMeasured ? details.height : 3 * line / 2;
        setting.texts.push_back(std::move(text));
    }
}

/// A column for each time at which something begins.
void StaffSetter::SetColumns(StaffLineBar& bar) const {
    std::vector<StaffColumn> columns;
    for (const auto& chords : bar.parts)
        for (const ChordSigns& chord : chords) columns.push_back({chord.chord->start, chord.left, chord.right});
    for (const StaffText& text : bar.texts) columns.push_back({text.unit});
    std::sort(columns.begin(), columns.end(), [](const auto& a, const auto& b) { return a.unit < b.unit; });
    for (const StaffColumn& column : columns) {
        if (bar.columns.empty() || bar.columns.back().unit != column.unit) bar.columns.push_back({column.unit});
        StaffColumn& merged = bar.columns.back();
        merged.left = std::max(merged.left, column.left);
        merged.right = std::max(merged.right, column.right);
    }
}

/// How far apart the beginnings of two notes stand, for the time between them.
double StaffSetter::Distance(int32_t units) const {
    struct Point {
        double units, quarters;  // of the distance between two lines
    };
    static constexpr Point points[] = {{0, 6}, {3, 8}, {6, 10}, {12, 13}, {24, 17}, {48, 24}, {96, 36}};
    const Point* next = std::find_if(std::begin(points) + 1, std::end(points) - 1,
                                     [&](const Point& point) { return point.units >= units; });
    const double part = std::min((units - next[-1].units) / (next->units - next[-1].units), 1.0);
    return (next[-1].quarters + part * (next->quarters - next[-1].quarters)) * view_.scale.line / 4;
}

void StaffSetter::SetPlaces(StaffLineBar& bar, Reach& reach) const {
    const double line = view_.scale.line;
    const auto reachOf = [&](const StaffText& text) -> double& { return reach[size_t(text.sign.kind - Lyric)]; };
    auto text = bar.texts.begin();
    double place = line + (bar.hasSignature ? 5 * line / 2 : 0);
    for (size_t i = 0; i < bar.columns.size(); ++i) {
        StaffColumn& column = bar.columns[i];
        if (i == 0) {
            place += column.left;
        } else {
            const StaffColumn& before = bar.columns[i - 1];
            place += std::max(Distance(column.unit - before.unit), before.right + column.left + line / 2);
        }
        const auto first = text;
        for (; text != bar.texts.end() && text->unit == column.unit; ++text) place = std::max(place, reachOf(*text));
        for (auto here = first; here != text; ++here)
            reachOf(*here) = std::max(
                reachOf(*here), place + std::min(here->sign.box.width + (here->hasHyphen ? line : line / 2), 8 * line));
        column.place = place;
    }
    const StaffColumn& last = bar.columns.back();
    place += std::max(Distance(bar.bar.length - last.unit), last.right + line / 2);
    bar.width = std::max(place, 8 * line);
    for (double& next : reach) next -= bar.width;
}

/// Spreads the bars over the width of the page.
void StaffSetter::Stretch(std::vector<StaffLineBar>& bars) const {
    constexpr double mostOnPaper = 1.25;  // a song's last line may be short there
    const int32_t clef = 15 * view_.scale.line / 4;
    double width = 0;
    for (const StaffLineBar& bar : bars) width += bar.width;
    double stretch = std::max(view_.width - clef, 8 * view_.scale.line) / width;  // also in a window that shows nothing
    if (view_.isPaper && bars.back().bar.number >= lastBar_) stretch = std::min(stretch, mostOnPaper);
    double left = clef;
    for (StaffLineBar& bar : bars) {
        for (StaffColumn& column : bar.columns) column.x = int32_t(std::lround(left + column.place * stretch));
        bar.left = int32_t(std::lround(left));
        left += bar.width * stretch;
        bar.right = int32_t(std::lround(left));
    }
}
