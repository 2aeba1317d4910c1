// The style editor's changes of whole parts, and parts and tracks taken over from other styles.

#include <algorithm>
#include <random>

#include "style/Style.h"
#include "zephnumbers.h"

namespace {

constexpr auto everything = [](const CMidiEvent&) { return true; };

}  // namespace

// Events of some bars

void CStyle::CopyBars(const CMidiSequence& from, int32_t fromBar, int32_t bars, int32_t toBar, int32_t last,
                      const Transfer& take) {
    const int32_t end = from.BarStart(fromBar + bars);
    const auto place = [&](int32_t tick, bool isEnd) {
        const int32_t bar = from.BarAt(tick), start = BarStart(toBar + bar - fromBar);
        const int64_t offset = int64_t{tick - from.BarStart(bar)} * ticksPerQuarter / from.ticksPerQuarter;
        const int32_t length = BarStart(toBar + bar - fromBar + 1) - start;
        return offset < length ? start + int32_t(offset) : isEnd ? start + length - 1 : INT32_MAX;
    };
    for (int32_t id = from.FirstAt(from.BarStart(fromBar)); id && from.At(id).ticks < end; id = from.Next(id)) {
        CMidiEvent event = from.At(id);
        if (IsNoteOff(event.status) || event.status == MetaType::Marker || event.status == MetaType::TimeSignature)
            continue;
        const int32_t noteOff = event.partner;
        event.ticks = place(event.ticks, false);
        event.track = -1;
        if (event.ticks > last || !take(event)) continue;
        if (IsNoteOn(event.status)) {
            AddNote(event, std::clamp(place(from.At(noteOff).ticks, true), event.ticks, last));
        } else {
            Add(event, from.Details(id).text);
        }
    }
}

/// Copies a part's events into another, once or again and again. The last copy is cut at the end.
void CStyle::CopyPart(const CStyle& from, int32_t source, int32_t part, bool repeat, const Transfer& take) {
    const int32_t bars = Part(part).bars, sourceBars = from.Part(source).bars;
    const int32_t firstBar = BarAt(FirstTick(part)), last = BarStart(firstBar + bars) - 1;
    const int32_t sourceBar = from.BarAt(from.FirstTick(source));
    for (int32_t bar = 0; bar < (repeat ? bars : 1); bar += sourceBars)
        CopyBars(from, sourceBar, sourceBars, firstBar + bar, last, take);
}

/// Puts copies of a control area's events at the start of a part, right behind its marker.
void CStyle::SettleInPart(const CStyle& from, int32_t part, const Transfer& take) {
    int32_t previous = Part(part).marker;
    const int32_t end = from.EndTick(0);
    for (int32_t id = from.First(); id && from.At(id).ticks < end; id = from.Next(id)) {
        CMidiEvent event = from.At(id);
        event.ticks = FirstTick(part);
        event.track = -1;
        if (!IsNote(event.status) && take(event)) previous = AddBehind(previous, event, from.Details(id).text);
    }
}

void CStyle::RemoveFromPart(int32_t part, const EventFilter& takes) {
    TakeOut(*this, {FirstTick(part), EndTick(part)}, false, takes);
}

/// With a style's settings at the start of one part, the others need their own there.
void CStyle::SpreadSettings(const CStyle& from, int32_t part, const Transfer& takeThere, const EventFilter& take) {
    for (int32_t other = 1; HasPart(other); ++other)
        if (other != part) SettleInPart(*this, other, take);
    SettleInPart(from, part, takeThere);
    RemoveFromPart(0, take);
}

// Parts

void CStyle::SetBars(int32_t part, int32_t bars, bool fill, bool fromStart) {
    bars = std::clamp(bars, 1, mostBarsOfVariation);
    const int32_t first = FirstTick(part), firstBar = BarAt(first), old = Part(part).bars, end = EndTick(part);
    parts_[size_t(part)].bars = bars;
    if (bars < old) {
        const int32_t from = fromStart ? first : BarStart(firstBar + bars);
        const int32_t to = fromStart ? BarStart(firstBar + old - bars) : end;
        TakeOut(*this, {from, to}, true,
                [&](const CMidiEvent& event) { return !fromStart || event.status != MetaType::Marker; });
        MoveFrom(FirstAt(to), from - to);
    } else if (bars > old) {
        MoveFrom(FirstAt(end), int64_t{BarTicks(end - 1)} * (bars - old));
        for (int32_t bar = old; fill && bar < bars; bar += old)
            CopyBars(*this, firstBar, old, firstBar + bar, BarStart(firstBar + bars) - 1, everything);
    }
    Changed();
    Finish();
}

void CStyle::AddPart(std::string_view partName, int32_t bars, int32_t source, bool copyEvents, bool fill) {
    CStylePart part(partName);
    part.firstTick = EndTick(PartAt(INT32_MAX));
    part.bars = bars > 0 ? std::min(bars, mostBarsOfVariation) : Part(source).bars;
    part.marker = Add({.ticks = part.firstTick, .status = MetaType::Marker}, part.name);
    if (source) part.tracks = Part(source).tracks;
    parts_.push_back(std::move(part));
    const int32_t added = int32_t(parts_.size()) - 1;
    for (int32_t track = 8; !source && track < 16; ++track) SetDefault(added, track);
    if (source && copyEvents) CopyPart(*this, source, added, fill, everything);
    Finish();
}

void CStyle::DeletePart(int32_t part) {
    const int32_t firstBar = BarAt(FirstTick(part));
    DeleteBars(*this, {firstBar, firstBar + Part(part).bars - 1});
    parts_.erase(parts_.begin() + part);
    Changed();
    Finish();
}

bool CStyle::IsInScope(int32_t other, int32_t part, UpdateScope::Code scope) const {
    if (other == part) return true;
    if (scope == UpdateScope::Letter) return other && Part(other).letter == Part(part).letter;
    if (scope == UpdateScope::Kind) return other && Part(other).kind == Part(part).kind;
    return scope == UpdateScope::Everything || (scope == UpdateScope::Variations && other);
}

void CStyle::SetVelocity(int32_t part, int32_t track, VelocityMode::Code change, int32_t value, UpdateScope::Code scope,
                         std::mt19937& random) {
    std::uniform_int_distribution<int32_t> step(-5, 5);
    const auto changed = [&](const CMidiEvent& note) {
        const int32_t v = note.value2, in = PartAt(note.ticks);
        const int64_t place = note.ticks - FirstTick(in), length = EndTick(in) - FirstTick(in);
        switch (change) {
            case VelocityMode::Percent: {
                const int32_t percent = std::clamp(value, -99, 99), room = v < 64 || percent < 0 ? v : 127 - v;
                return v + room * percent / 100;
            }
            case VelocityMode::Fixed:
                return value;
            case VelocityMode::Random:
                return v + step(random) * std::clamp(value, 1, 9);
            case VelocityMode::FadeIn:
                return int32_t(v * place / length);
            case VelocityMode::FadeOut:
                return v - int32_t(v * place / length);
        }
        return v;
    };
    for (int32_t id = First(); id; id = Next(id)) {
        CMidiEvent event = At(id);
        const int32_t in = PartAt(event.ticks);
        if (!IsNoteOn(event.status) || !in || !IsInScope(in, part, scope)) continue;
        if (track >= 0 && ChannelOfStatus(event.status) != track) continue;
        event.value2 = std::clamp(changed(event), 1, 127);
        Change(id, event);
    }
    Changed();
}

// Import

void CStyle::ImportPart(const CStyle& source, int32_t sourcePart, int32_t part, ImportAction::Code settings,
                        bool tempo) {
    SaveCopy("Import (Variation " + Part(part).name + ")");
    SetBars(part, source.Part(sourcePart).bars, false, false);
    RemoveFromPart(part, [](const CMidiEvent& event) { return event.status != MetaType::Marker; });
    parts_[size_t(part)].tracks = source.Part(sourcePart).tracks;
    for (size_t track = 0; track < 16; ++track)
        if (const int32_t channel = Part(part).tracks[track].destination; channel >= 0)
            parts_[0].tracks[track].destination = channel;

    const auto isTempo = [](const CMidiEvent& event) { return event.status == MetaType::Tempo; };
    const auto isSetting = [](const CMidiEvent& event) { return IsChannelMessage(event.status); };
    if (settings == ImportAction::ToControlArea) {
        const auto replaced = [](const CMidiEvent& event) {
            return event.status != PseudoEventStatus::SystemExclusive && event.status != MetaType::Marker &&
                   event.status != MetaType::TimeSignature;
        };
        RemoveFromPart(0, replaced);
        CopyBars(source, 1, source.Part(0).bars, 1, LastTick(0), replaced);
    }
    if (tempo) {
        for (int32_t other = 1; HasPart(other); ++other) {
            const int32_t bpm = other == part ? source.tempo : CMidiSequence::tempo;
            AddBehind(Part(other).marker, {.ticks = FirstTick(other), .value1 = bpm, .status = MetaType::Tempo});
        }
        if (settings == ImportAction::ToVariation) RemoveFromPart(0, isTempo);
    }
    if (settings == ImportAction::ToVariation) SpreadSettings(source, part, isSetting, isSetting);
    CopyPart(source, sourcePart, part, false, everything);
    Finish();
}

void CStyle::ImportTrack(const CStyle& source, int32_t sourcePart, int32_t sourceTrack, int32_t part, int32_t track,
                         ImportAction::Code settings, bool copySettings, bool clearFirst, bool fill) {
    SaveCopy("Import (Variation " + Part(part).name + ", Track " + std::to_string(track + 1) + ")");
    const auto isOnTrack = [&](const CMidiEvent& event) {
        return IsChannelMessage(event.status) && ChannelOfStatus(event.status) == track;
    };
    const auto toTrack = [&](CMidiEvent& event) {
        if (!IsChannelMessage(event.status) || ChannelOfStatus(event.status) != sourceTrack) return false;
        event.status = int16_t(OnChannel(event.status, track));
        return true;
    };
    if (clearFirst) RemoveFromPart(part, isOnTrack);
    if (copySettings) {
        CStyleTrack& copy = parts_[size_t(part)].tracks[size_t(track)];
        copy = source.Part(sourcePart).tracks[size_t(sourceTrack)];
        copy.destination = parts_[0].tracks[size_t(track)].destination = track;
    }
    CopyPart(source, sourcePart, part, fill, toTrack);
    if (settings == ImportAction::ToControlArea) {
        RemoveFromPart(0, [&](const CMidiEvent& event) { return IsSetting(event.status) && isOnTrack(event); });
        CopyBars(source, 1, source.Part(0).bars, 1, LastTick(0),
                 [&](CMidiEvent& event) { return IsSetting(event.status) && toTrack(event); });
    }
    if (settings == ImportAction::ToVariation) SpreadSettings(source, part, toTrack, isOnTrack);
    Finish();
}
