#include "tools/SongFrame.h"

#include <algorithm>
#include <vector>

#include "sequence/BarEdits.h"
#include "tools/SongCues.h"

namespace {

/// The bars from one style to the next.
struct Stretch {
    int32_t start, firstBar;
    TimeSignature before, after;
    int64_t barTicks;  // 0: the bars stay as they are
    int64_t newStart = 0;
};

std::vector<Stretch> FindStretches(const CMidiSequence& song) {
    std::vector<Stretch> stretches;
    for (const Cue& cue : ReadCues(song)) {
        if (!cue.style) continue;
        const int32_t bar = song.BarAt(cue.tick), start = song.BarStart(bar);
        if (!stretches.empty() && stretches.back().firstBar == bar) stretches.pop_back();
        stretches.push_back(
            {.start = start,
             .firstBar = bar,
             .before = song.SignatureAt(start),
             .after = cue.style->SignatureAt(0),
             .barTicks = int64_t{cue.style->BarTicks(0)} * song.ticksPerQuarter / cue.style->ticksPerQuarter});
    }
    int64_t moved = 0;
    for (size_t i = 0; i < stretches.size(); ++i) {
        Stretch& stretch = stretches[i];
        const bool isLast = i + 1 == stretches.size();
        const int32_t endBar = isLast ? song.BarAt(song.LastTick()) + 1 : stretches[i + 1].firstBar;
        bool fits = true;
        for (int32_t bar = stretch.firstBar; bar < endBar && fits; ++bar)
            fits = song.BarStart(bar + 1) - song.BarStart(bar) == stretch.barTicks;
        stretch.newStart = stretch.start + moved;
        if (!fits) {
            moved = stretch.newStart + (endBar - stretch.firstBar) * stretch.barTicks - song.BarStart(endBar);
            continue;
        }
        stretch.barTicks = 0;
        if (stretch.start > 0) stretch.after = stretch.before;
    }
    return stretches;
}

int64_t NewPlace(const CMidiSequence& song, const std::vector<Stretch>& stretches, int32_t tick) {
    const auto next = std::upper_bound(stretches.begin(), stretches.end(), tick,
                                       [](int32_t wanted, const Stretch& stretch) { return wanted < stretch.start; });
    if (next == stretches.begin()) return tick;
    const Stretch& stretch = next[-1];
    if (!stretch.barTicks) return stretch.newStart + tick - stretch.start;
    const int32_t bar = song.BarAt(tick);
    return stretch.newStart + (bar - stretch.firstBar) * stretch.barTicks + tick - song.BarStart(bar);
}

void RemoveOldSignatures(CMidiSequence& song, const std::vector<Stretch>& stretches) {
    std::vector<int32_t> old;
    for (size_t i = 0; i < stretches.size(); ++i) {
        const Stretch& stretch = stretches[i];
        int32_t end = i + 1 == stretches.size() ? INT32_MAX : stretches[i + 1].start;
        if (!stretch.barTicks) end = stretch.before == stretch.after ? stretch.start : stretch.start + 1;
        for (int32_t id = song.FirstAt(stretch.start); id && song.At(id).ticks < end; id = song.Next(id))
            if (song.At(id).status == MetaType::TimeSignature) old.push_back(id);
    }
    for (const int32_t id : old) song.Remove(id);
}

/// Whether nothing begins or sounds in a bar.
bool IsEmpty(const CMidiSequence& song, int32_t bar) {
    const TickRange range = TicksOf(song, {bar, bar});
    for (int32_t id = song.First(); id && song.At(id).ticks < range.to; id = song.Next(id)) {
        const CMidiEvent& event = song.At(id);
        const bool sounds = IsNoteOn(event.status) && event.partner && song.At(event.partner).ticks > range.from;
        if (sounds || (event.ticks >= range.from && !IsNoteOff(event.status))) return false;
    }
    return true;
}

/// Where the song asks for another part.
struct PartStart {
    int32_t tick;
    std::string name;
    std::shared_ptr<const CStyle> style;  // in force there
};

std::vector<PartStart> FindParts(const CMidiSequence& song) {
    std::vector<PartStart> parts;
    std::shared_ptr<const CStyle> style;
    for (const Cue& cue : ReadCues(song)) {
        if (cue.style) style = cue.style;
        if (!cue.part.empty() && (parts.empty() || parts.back().name != cue.part))
            parts.push_back({cue.tick, cue.part, style});
    }
    return parts;
}

/// Intros get bars behind their first one and lose them there, endings at their end.
using FitPart = void (*)(CMidiSequence& song, int32_t first, int32_t end, bool isIntro, int32_t length);

void Lengthen(CMidiSequence& song, int32_t first, int32_t end, bool isIntro, int32_t length) {
    AppendBars(song, isIntro ? first : end - 1, length - (end - first));
}

void Shorten(CMidiSequence& song, int32_t first, int32_t end, bool isIntro, int32_t length) {
    int32_t surplus = end - first - length;
    std::vector<int32_t> gone;
    for (int32_t i = 1; i < end - first && surplus > 0; ++i) {
        const int32_t bar = isIntro ? first + i : end - i;
        if (!IsEmpty(song, bar)) continue;
        gone.push_back(bar);
        --surplus;
    }
    std::sort(gone.rbegin(), gone.rend());
    for (const int32_t bar : gone) DeleteBars(song, {bar, bar});
}

/// Brings the bars from one part to the next to the length that the style's part has. The last part first, so that the
/// bars of the others keep their numbers.
void FitParts(CMidiSequence& song, FitPart fit) {
    const std::vector<PartStart> parts = FindParts(song);
    for (size_t next = parts.size(); next-- > 1;) {
        const auto& [tick, name, style] = parts[next - 1];
        const PartKind::Code kind = CStylePart(name).kind;
        if (!style || (kind != PartKind::Intro && kind != PartKind::Ending)) continue;
        const CStylePart& part = style->Part(FindPart(*style, name));
        const int32_t first = song.BarAt(tick), end = song.BarAt(parts[next].tick);
        if (part.kind == kind && first < end) fit(song, first, end, kind == PartKind::Intro, part.bars);
    }
}

}  // namespace

void FitBars(CMidiSequence& song) {
    const std::vector<Stretch> stretches = FindStretches(song);
    if (stretches.empty()) return;
    std::vector<std::pair<int32_t, int32_t>> places;
    for (int32_t id = song.FirstAt(stretches.front().start); id; id = song.Next(id)) {
        const CMidiEvent& event = song.At(id);
        const bool noteOff = IsNoteOff(event.status) && event.partner;
        const int32_t start = noteOff ? song.At(event.partner).ticks : event.ticks;
        const int64_t place = NewPlace(song, stretches, start) + event.ticks - start;
        if (place > INT32_MAX) return;
        places.emplace_back(id, int32_t(place));
    }
    RemoveOldSignatures(song, stretches);
    std::erase_if(places, [&](const auto& place) { return !song.Holds(place.first); });
    const auto moves = [&](const auto& place) { return song.At(place.first).ticks != place.second; };
    if (std::any_of(places.begin(), places.end(), moves)) {
        song.MoveAll(places);
        song.PairNotes();
    }

    for (const Stretch& stretch : stretches) {
        const int32_t tick = int32_t(stretch.newStart);
        if (tick == 0) song.signature = stretch.after;
        if (song.SignatureAt(tick) != stretch.after) AddSignature(song, tick, stretch.after);
    }
}

void FitIntrosAndEndings(CMidiSequence& song) {
    FitParts(song, Lengthen);
    FitParts(song, Shorten);  // a note held into a part may end earlier there now
}

void CloseIntros(CMidiSequence& song) {
    const std::vector<PartStart> parts = FindParts(song);
    for (size_t next = parts.size(); next-- > 1;) {
        if (CStylePart(parts[next - 1].name).kind != PartKind::Intro) continue;
        const BarRange bars{song.BarAt(parts[next - 1].tick) + 1, song.BarAt(parts[next].tick) - 1};
        bool empty = bars.from <= bars.thru;
        for (int32_t bar = bars.from; empty && bar <= bars.thru; ++bar) empty = IsEmpty(song, bar);
        if (empty) DeleteBars(song, bars);
    }
}
