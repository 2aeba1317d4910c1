#include "style/Style.h"

#include <algorithm>
#include <cstdlib>

#include "zephnumbers.h"

namespace {

struct KindWord {
    std::string_view word;
    PartKind::Code kind;
    int32_t letters;  // at the end of the name
};
constexpr size_t mostDropped = 32;

constexpr std::array<KindWord, 5> kindWords{{{"Main", PartKind::Main, 1},
                                             {"Fill In", PartKind::Fill, 2},
                                             {"Intro", PartKind::Intro, 1},
                                             {"Ending", PartKind::Ending, 1},
                                             {"Break", PartKind::Break, 2}}};

int32_t LetterAt(std::string_view name, size_t fromEnd) {
    const char letter = name.size() < fromEnd ? 'A' : name[name.size() - fromEnd];
    return letter >= 'A' && letter <= 'D' ? letter - 'A' : 0;
}

}  // namespace

CStylePart::CStylePart(std::string_view partName) : name(Trimmed(partName)) {
    for (const KindWord& known : kindWords) {
        if (!name.starts_with(known.word)) continue;
        kind = known.kind;
        letter = LetterAt(name, size_t(known.letters));
        target = known.letters == 2 ? LetterAt(name, 1) : -1;
    }
}

CStyle::CStyle() : parts_{CStylePart("")} { parts_[0].name = "Control changes"; }

const CStyleTrack& CStyle::Track(int32_t part, int32_t track) const {
    for (int32_t other = 1; part == 0 && HasPart(other); ++other)
        if (Part(other).tracks[size_t(track)].destination >= 0) part = other;
    return Part(part).tracks[size_t(track)];
}

int32_t CStyle::PartNamed(std::string_view name) const {
    const auto found = std::find_if(parts_.begin(), parts_.end(), [&](const auto& part) { return part.name == name; });
    return found == parts_.end() ? -1 : int32_t(found - parts_.begin());
}

int32_t CStyle::PartAt(int32_t tick) const {
    size_t found = 0;
    for (size_t part = 1; part < parts_.size(); ++part)
        if (parts_[part].firstTick <= tick && parts_[part].firstTick >= parts_[found].firstTick) found = part;
    return int32_t(found);
}

int32_t CStyle::EndTick(int32_t part) const { return BarStart(BarAt(FirstTick(part)) + Part(part).bars); }

int32_t CStyle::BestPart(PartKind::Code kind, int32_t letter, int32_t target) const {
    const auto distance = [&](const CStylePart& part) {
        if (part.letter == letter && part.target == target) return -1;
        return 2 * std::abs(part.letter - letter) + (part.letter > letter);
    };
    int32_t best = -1;
    for (int32_t part = 1; HasPart(part); ++part) {
        if (Part(part).kind != kind) continue;
        if (best < 0 || distance(Part(part)) < distance(Part(best))) best = part;
    }
    return best;
}

int32_t CStyle::PartLike(const CStylePart& other) const {
    const int32_t best = BestPart(other.kind, other.letter, other.target);
    if (best >= 0) return best;
    const int32_t main = BestPart(PartKind::Main, 0);
    return main >= 0 ? main : HasPart(1) ? 1 : 0;
}

// Parts and their markers

void CStyle::Finish() {
    FindParts();
    CutNotes();
}

void CStyle::FindParts() {
    std::vector<int32_t> markers;
    for (int32_t id = NextMarker(0); id; id = NextMarker(id)) markers.push_back(id);
    for (const int32_t id : markers) PutOnBarLine(id);
    // of two on one line the last names the part
    const auto sameLine = [&](int32_t a, int32_t b) { return At(a).ticks == At(b).ticks; };
    markers.erase(markers.begin(), std::unique(markers.rbegin(), markers.rend(), sameLine).base());

    MatchParts(markers);
    const int32_t end = markers.empty() ? LastUsedTick() : At(markers[0]).ticks - 1;
    parts_[0].bars = BarAt(end);
    for (CStylePart& part : parts_) {
        if (!part.marker) continue;
        part.firstTick = At(part.marker).ticks;
        const auto next = std::upper_bound(markers.begin(), markers.end(), part.firstTick,
                                           [&](int32_t tick, int32_t id) { return tick < At(id).ticks; });
        const int32_t bar = BarAt(part.firstTick);
        part.bars =
            next == markers.end() ? std::max(part.bars, BarAt(LastUsedTick()) - bar + 1) : BarAt(At(*next).ticks) - bar;
    }
    facts_.reset();
}

/// Finds the part of each marker: its own, the first of its name, or its own under another name. What finds none is a
/// new part at the end of the list, unless undo brought the marker back.
void CStyle::MatchParts(const std::vector<int32_t>& markers) {
    std::vector<size_t> partOf(markers.size());
    std::vector<bool> found(parts_.size());
    found[0] = true;
    const auto isNamed = [&](const CStylePart& part, int32_t id) { return part.name == Trimmed(Details(id).text); };
    const auto match = [&](bool byName, bool byMarker) {
        for (size_t i = 0; i < markers.size(); ++i)
            for (size_t part = 1; part < parts_.size() && !partOf[i]; ++part) {
                if (found[part] || (byName && !isNamed(parts_[part], markers[i]))) continue;
                if (byMarker && parts_[part].marker != markers[i]) continue;
                partOf[i] = part;
                found[part] = true;
            }
    };
    match(true, true);
    match(true, false);
    match(false, true);
    for (size_t i = 0; i < markers.size(); ++i) {
        CStylePart part(Details(markers[i]).text);
        const auto wasDropped = [&](const CStylePart& old) {
            return old.marker == markers[i] && old.name == part.name;
        };
        const auto old = std::find_if(dropped_.rbegin(), dropped_.rend(), wasDropped);
        if (!partOf[i]) {
            partOf[i] = parts_.size();
            parts_.push_back(old == dropped_.rend() ? part : *old);
            found.push_back(true);
        }
        CStylePart& known = parts_[partOf[i]];
        part.tracks = known.tracks;
        part.bars = known.bars;
        part.marker = markers[i];
        known = std::move(part);
    }
    for (size_t part = parts_.size(); part--;) {
        if (found[part]) continue;
        if (dropped_.size() == mostDropped) dropped_.erase(dropped_.begin());
        dropped_.push_back(std::move(parts_[part]));
        parts_.erase(parts_.begin() + ptrdiff_t(part));
    }
}

void CStyle::MarkerChanged(int32_t, std::string_view) { Finish(); }

/// The next marker that names a variation, 0 none.
int32_t CStyle::NextMarker(int32_t id) const {
    while ((id = Next(id)))
        if (At(id).status == MetaType::Marker && CStylePart(Details(id).text).kind != PartKind::Control) break;
    return id;
}

/// The last tick that counts for the length of the last part. A note may end a little behind its last bar line.
int32_t CStyle::LastUsedTick() const {
    const int32_t beat = int32_t(BeatTicks(CMidiSequence::LastTick()));
    int32_t last = 0;
    for (int32_t id = Last(); id && At(id).ticks > last; id = At(id).previous)
        last = std::max(last, At(id).ticks - (IsNoteOff(At(id).status) ? beat : 0));
    return last;
}

/// Notes end within their part.
void CStyle::CutNotes() {
    int32_t end = 0;
    for (int32_t id = First(); id; id = Next(id)) {
        const CMidiEvent& event = At(id);
        if (event.ticks >= end) end = EndTick(PartAt(event.ticks));
        if (IsNoteOn(event.status) && event.partner && At(event.partner).ticks >= end) Move(event.partner, end - 1);
    }
}

/// A part begins on a bar line behind the control area, and its marker stands ahead of all other events there.
void CStyle::PutOnBarLine(int32_t id) {
    const int32_t tick = At(id).ticks, bar = BarAt(tick);
    const int32_t before = BarStart(bar), behind = BarStart(bar + 1);
    const int32_t line = std::max(BarStart(2), tick - before < behind - tick ? before : behind);
    if (tick != line) Move(id, line);
    std::vector<int32_t> ahead;
    for (int32_t other = At(id).previous; other && At(other).ticks == line; other = At(other).previous)
        if (At(other).status != MetaType::Marker) ahead.push_back(other);
    std::for_each(ahead.rbegin(), ahead.rend(), [&](int32_t other) { Move(other, line); });
}

// Undo

void CStyle::SaveCopy(std::string_view edit) {
    if (Batch() || (!edit.empty() && UndoName() == edit)) return Changed();
    CMidiSequence::SaveCopy(edit);
}

bool CStyle::Undo() {
    SetBatch(false);
    if (!CMidiSequence::Undo()) return false;
    Finish();
    return true;
}

void CStyle::Restore(const CMidiSequence& copy) {
    CMidiSequence::Restore(copy);
    if (const auto* style = dynamic_cast<const CStyle*>(&copy))
        parts_ = style->parts_;  // a file's events have none yet
}

void CStyle::SetSignature(TimeSignature newSignature, int32_t newTicksPerQuarter) {
    newSignature = newSignature.Corrected();
    newTicksPerQuarter = PossibleResolution(newTicksPerQuarter);
    if (newSignature == SignatureAt(0) && newTicksPerQuarter == ticksPerQuarter) return;
    SaveCopy("Change time signature");
    while (First()) Remove(First());
    CMidiSequence::SetSignature(newSignature, newTicksPerQuarter);
    Finish();
}

std::shared_ptr<CMidiSequence> CStyle::Copy() const {
    Facts();
    return std::shared_ptr<CMidiSequence>(new CStyle(*this));
}

// Facts

int32_t StyleFacts::Bank(int32_t eventId) const noexcept {
    const auto found = std::lower_bound(banks.begin(), banks.end(), std::pair<int32_t, int32_t>(eventId, 0));
    return found != banks.end() && found->first == eventId ? found->second : 0;
}

const StyleFacts& CStyle::Facts() const {
    if (!facts_ || factsCount_ != ChangeCount()) {
        facts_ = std::make_shared<const StyleFacts>(WorkOutFacts());
        factsCount_ = ChangeCount();
    }
    return *facts_;
}

StyleFacts CStyle::WorkOutFacts() const {
    StyleFacts facts;
    facts.parts.resize(parts_.size());
    std::array<int32_t, 16> bank{}, startBank{}, volume{};
    volume.fill(-1);
    int32_t part = 0, end = HasPart(1) ? EndTick(0) : INT32_MAX;
    int64_t velocities = 0, notes = 0;
    for (int32_t id = First(); id; id = Next(id)) {
        const CMidiEvent& event = At(id);
        if (event.ticks >= end) {
            if (part == 0) startBank = bank;
            part = PartAt(event.ticks);
            end = EndTick(part);
            bank = startBank;
        }
        if (!IsChannelMessage(event.status)) continue;
        const size_t track = size_t(ChannelOfStatus(event.status));
        facts.tracksWithEvents |= uint16_t(1 << track);
        const int32_t kind = KindOfStatus(event.status);
        if (kind == MidiStatus::NoteOn) {
            facts.parts[size_t(part)].used |= uint16_t(1 << track);
            if (event.value1 < firstNoiseKey) facts.parts[size_t(part)].pitched |= uint16_t(1 << track);
            facts.parts[size_t(part)].chordDegrees[track] |= Part(part).tracks[track].ChordDegree(event.value1);
            if (part) velocities += event.value2, ++notes;
        }
        if (kind == MidiStatus::Controller && event.value1 == ControllerNumber::BankMsb) bank[track] = event.value2;
        if (kind == MidiStatus::Controller && event.value1 == ControllerNumber::Volume && !part)
            volume[track] = event.value2;
        if (kind == MidiStatus::Program && !part) facts.startPrograms[track] = event.value1;
        const bool usesBank = kind == MidiStatus::Program ||
                              (kind == MidiStatus::Controller && event.value1 == ControllerNumber::BankLsb);
        if (usesBank && IsRareBank(bank[track])) facts.banks.emplace_back(id, bank[track]);
    }
    if (part == 0) startBank = bank;
    std::sort(facts.banks.begin(), facts.banks.end());
    if (notes) facts.velocity = double(velocities) / double(notes);
    facts.startBanks = startBank;
    for (const CStylePart& each : parts_)
        for (const CStyleTrack& track : each.tracks) facts.hasDrumChannel |= track.destination == MidiChannel::Drums;

    for (part = 1; HasPart(part); ++part) MapChannels(part, facts);
    MapControlArea(facts);
    int32_t sum = 0, channels = 0;
    for (const int32_t track : facts.parts[0].trackOf)
        if (track >= 0 && volume[size_t(track)] >= 0) sum += volume[size_t(track)], ++channels;
    if (channels) facts.volume = double(sum) / channels;
    return facts;
}

/// Several tracks may play one channel, each for some chords. One of them stands for it.
void CStyle::MapChannels(int32_t part, StyleFacts& facts) const {
    StyleFacts::Part& map = facts.parts[size_t(part)];
    const auto& tracks = Part(part).tracks;
    map.trackOf.fill(-1);
    map.channelOf.fill(-1);
    for (int32_t channel = 0; channel < 16; ++channel) {
        uint16_t all = 0;
        for (size_t track = 0; track < 16; ++track)
            if (tracks[track].destination == channel) all |= uint16_t(1 << track);
        const uint16_t playing = all & map.used;
        if (playing & (playing - 1)) map.alternates |= playing;
        int32_t best = -1, bestRank = -1;
        for (int32_t track = 0; track < 16; ++track) {
            if (!((playing ? playing : all) >> track & 1)) continue;
            const CStyleTrack& settings = tracks[size_t(track)];
            const int32_t rank = (map.pitched >> track & 1) * 8 + settings.IsFullyOpen() * 4 +
                                 settings.Plays({0, 0}) * 2 + (track == channel);
            if (rank > bestRank) best = track, bestRank = rank;
        }
        if (best < 0) continue;
        map.trackOf[size_t(channel)] = best;
        map.channelOf[size_t(best)] = channel;
    }
}

void CStyle::MapControlArea(StyleFacts& facts) const {
    StyleFacts::Part& map = facts.parts[0];
    const auto& tracks = Part(0).tracks;
    map.trackOf.fill(-1);
    map.channelOf.fill(-1);
    for (size_t channel = 0; channel < 16; ++channel) {
        const auto serves = [&](int32_t track) { return tracks[size_t(track)].destination == int32_t(channel); };
        int32_t best = -1;
        for (size_t part = 1; part < facts.parts.size() && best < 0; ++part) best = facts.parts[part].trackOf[channel];
        if (best < 0 || !serves(best)) {
            best = 0;
            while (best < 16 && !serves(best)) ++best;
            if (serves(int32_t(channel))) best = int32_t(channel);
        }
        if (best == 16) continue;
        map.trackOf[channel] = best;
        map.channelOf[size_t(best)] = int32_t(channel);
    }
}
