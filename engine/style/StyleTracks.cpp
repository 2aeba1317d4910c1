// The style editor's changes of tracks: their settings, and the simple view, in which one track stands for each
// channel.

#include <algorithm>

#include "style/Style.h"
#include "zephnumbers.h"

void CStyle::SetTrack(int32_t part, int32_t track, const CStyleTrack& settings) {
    parts_[size_t(part)].tracks[size_t(track)] = settings;
    Changed();
}

/// A track's default settings, on the channel that it has in the control area, which else takes the new one.
void CStyle::SetDefault(int32_t part, int32_t track) {
    int32_t& channel = parts_[0].tracks[size_t(track)].destination;
    if (channel < 0) channel = CStyleTrack::Default(track).destination;
    SetTrack(part, track, CStyleTrack::ForDestination(channel));
}

std::string CStyle::ScopeText(int32_t part, int32_t track, UpdateScope::Code scope) const {
    static constexpr std::array<std::string_view, 5> kinds{"Main", "Fill In", "Intro", "Ending", ""};
    std::string text = " (";
    if (scope == UpdateScope::Part) text += "Variation " + Part(part).name;
    if (scope == UpdateScope::Letter) text += std::string("All Variations At Level ") + char('A' + Part(part).letter);
    if (scope == UpdateScope::Kind) text.append("All ").append(kinds[size_t(Part(part).kind)]).append(" Variations");
    if (scope == UpdateScope::Variations) text += "All Variations";
    if (scope == UpdateScope::Everything) text += "All Variations Including Control Area";
    return text + ", Track " + std::to_string(track + 1) + ")";
}

bool CStyle::UpdateTrack(int32_t part, int32_t track, int32_t fieldCode, int32_t value, UpdateScope::Code scope,
                         std::string_view text) {
    const TrackField* field = FindTrackField(fieldCode);
    const bool isChannel = fieldCode == TrackFieldCode::Channel;
    const bool fitsControlArea = isChannel || (fieldCode == TrackFieldCode::Clear && scope == UpdateScope::Part);
    if (!field || (!part && !fitsControlArea) || !field->Allows(value)) return false;
    if (!part && scope < UpdateScope::Variations)
        scope = UpdateScope::Part;  // the control area has neither letter nor kind
    SaveCopy(std::string(field->action) + ScopeText(part, track, scope));
    if (isChannel && (!part || value >= 0)) parts_[0].tracks[size_t(track)].destination = value;
    for (int32_t other = 0; HasPart(other); ++other) {
        if (!IsInScope(other, part, scope)) continue;
        if (fieldCode == TrackFieldCode::Clear) {
            ClearTrack(other, track);
        } else if (other && fieldCode == TrackFieldCode::Defaults) {
            SetDefault(other, track);
        } else if (other) {
            CStyleTrack& settings = parts_[size_t(other)].tracks[size_t(track)];
            // without the rest of its settings it would play on no chord
            if (isChannel && value >= 0 && settings.destination < 0) settings = CStyleTrack::ForDestination(value);
            field->Set(settings, value, text);
        }
    }
    Changed();
    return true;
}

void CStyle::ClearTrack(int32_t part, int32_t track) {
    parts_[size_t(part)].tracks[size_t(track)].destination = -1;
    RemoveFromPart(part, [&](const CMidiEvent& event) {
        return IsChannelMessage(event.status) && ChannelOfStatus(event.status) == track;
    });
}

// Simple view

int32_t CStyle::NewSimpleTrack(int32_t channel) {
    const StyleFacts& facts = Facts();
    const auto isFree = [&](int32_t track) {
        const auto uses = [&](const CStylePart& part) { return part.tracks[size_t(track)].destination >= 0; };
        return std::none_of(parts_.begin(), parts_.end(), uses) && !(facts.tracksWithEvents >> track & 1);
    };
    int32_t found = isFree(channel) ? channel : 0;
    while (found < 16 && !isFree(found)) ++found;
    if (found == 16)
        found = int32_t(std::find(facts.parts[0].channelOf.begin(), facts.parts[0].channelOf.end(), -1) -
                        facts.parts[0].channelOf.begin());
    if (found == 16) return -1;
    parts_[0].tracks[size_t(found)].destination = channel;
    Changed();
    return found;
}

void CStyle::Simplify() {
    SaveCopy("Simplify Style");
    const StyleFacts facts = Facts();
    for (int32_t part = 0; HasPart(part); ++part) {
        const auto& channelOf = facts.parts[size_t(part)].channelOf;
        const auto old = std::exchange(parts_[size_t(part)].tracks, {});
        for (size_t track = 0; track < 16; ++track) {
            if (channelOf[track] < 0) continue;
            CStyleTrack& settings = parts_[size_t(part)].tracks[size_t(channelOf[track])];
            settings = old[track];
            const bool forAllChords = settings.IsFullyOpen();
            settings.roots = 0x0FFF, settings.types = CStyleTrack::allTypes;
            // an alternate that was recorded for single chord types must fit the others too
            if (part && !forAllChords && settings.ntr == CStyleTrack::RootTransposed &&
                settings.ntt == CStyleTrack::Bypass)
                settings.ntt = settings.destination == MidiChannel::Bass ? CStyleTrack::Bass : CStyleTrack::Chord;
        }
        RemoveFromPart(part, [&](const CMidiEvent& event) {
            return IsChannelMessage(event.status) && channelOf[size_t(ChannelOfStatus(event.status))] < 0;
        });
        for (int32_t id = FirstAt(FirstTick(part)); id && At(id).ticks < EndTick(part); id = Next(id)) {
            CMidiEvent event = At(id);
            if (!IsChannelMessage(event.status) || IsNoteOff(event.status)) continue;
            event.status = int16_t(OnChannel(event.status, channelOf[size_t(ChannelOfStatus(event.status))]));
            Change(id, event);
        }
    }
    Finish();
}

void CStyle::SyncAlternates(int32_t channel) {
    const int32_t model = Facts().parts[0].trackOf[size_t(channel)];
    if (model < 0) return;
    const auto step = RecordMore();
    for (int32_t track = 0; track < 16; ++track)
        if (track != model && Part(0).tracks[size_t(track)].destination == channel) CopySettings(model, track);
}

/// Gives a track of the control area the programs and controllers of another. Events of one kind are matched in their
/// order.
void CStyle::CopySettings(int32_t model, int32_t track) {
    std::vector<CMidiEvent> missing;
    const int32_t end = EndTick(0);
    for (int32_t id = First(); id && At(id).ticks < end; id = Next(id))
        if (IsSetting(At(id).status) && ChannelOfStatus(At(id).status) == model) missing.push_back(At(id));
    for (int32_t id = First(), next; id && At(id).ticks < end; id = next) {
        next = Next(id);
        CMidiEvent event = At(id);
        if (!IsSetting(event.status) || ChannelOfStatus(event.status) != track) continue;
        const auto same = [&](const CMidiEvent& other) {
            return KindOfStatus(other.status) == KindOfStatus(event.status) &&
                   (KindOfStatus(event.status) == MidiStatus::Program || other.value1 == event.value1);
        };
        const auto found = std::find_if(missing.begin(), missing.end(), same);
        if (found == missing.end()) {
            Remove(id);
            continue;
        }
        event.value1 = found->value1;
        event.value2 = found->value2;
        if (At(id).value1 != event.value1 || At(id).value2 != event.value2) Change(id, event);
        missing.erase(found);
    }
    for (CMidiEvent& event : missing) {
        event.ticks = 0;
        event.track = -1;
        event.status = int16_t(OnChannel(event.status, track));
        Add(event);
    }
}

// One track for the event editors

void CStyle::ExtractTrack(int32_t part, int32_t track, CMidiSequence& sequence) {
    const int32_t first = FirstTick(part), channel = Part(part).tracks[size_t(track)].destination;
    sequence.ticksPerQuarter = ticksPerQuarter;
    sequence.signature = SignatureAt(first);
    sequence.tempo = tempo;
    const auto belongs = [&](const CMidiEvent& event) {
        if (IsChannelMessage(event.status)) return ChannelOfStatus(event.status) == track;
        if (event.status == PseudoEventStatus::NoteGenerator) return event.value1 == track;
        return event.status == MetaType::Tempo || event.status == PseudoEventStatus::SystemExclusive ||
               event.status == PseudoEventStatus::Text;
    };
    const int32_t end = EndTick(part);
    for (int32_t id = FirstAt(first); id && At(id).ticks < end; id = Next(id)) {
        CMidiEvent event = At(id);
        if (IsNoteOff(event.status) || !belongs(event)) continue;
        event.ticks -= first;
        if (IsChannelMessage(event.status))
            event.status = int16_t(OnChannel(event.status, channel < 0 ? track : channel));
        if (IsNoteOn(event.status)) sequence.AddNote(event, At(event.partner).ticks - first);
        if (!IsNoteOn(event.status)) sequence.Add(event, Details(id).text);
    }
    RemoveFromPart(part, belongs);
    sequence.PairNotes();
    sequence.SetChanged(false);
}

void CStyle::InsertTrack(int32_t part, int32_t track, const CMidiSequence& sequence) {
    CopyBars(sequence, 1, Part(part).bars, BarAt(FirstTick(part)), LastTick(part), [&](CMidiEvent& event) {
        if (IsChannelMessage(event.status)) event.status = int16_t(OnChannel(event.status, track));
        if (event.status == PseudoEventStatus::NoteGenerator) event.value1 = track;
        return true;
    });
    PairNotes();
    Changed();
    Finish();
}
