// Style files: a MIDI file whose markers name the variations, then a section that says how each track follows the
// chord, then sections for the keyboard alone. Lengths and numbers high byte first.

#include <algorithm>
#include <set>

#include "sequence/FileBuffer.h"
#include "style/Style.h"

namespace {

constexpr size_t nameSize = 8, recordSize = 27, longRecordSize = 47;
constexpr int32_t drumBit = 4;  // of the first byte of the chord types: plays before any chord

int32_t InRange(int32_t value, int32_t last, int32_t otherwise) { return value > last ? otherwise : value; }

/// The newer transposition types, as far as the older ones can stand for them.
int32_t OlderType(int32_t code, int32_t destination) {
    const int32_t type = code & 127;
    if (code & 128 && type != CStyleTrack::Bypass && (type != CStyleTrack::Chord || destination == MidiChannel::Bass))
        return CStyleTrack::Bass;
    if (type <= CStyleTrack::Chord) return type;
    if (type <= 4 || type == 9 || type == 10) return CStyleTrack::MelodicMinor;
    return type <= 8 ? CStyleTrack::HarmonicMinor : CStyleTrack::Chord;
}

bool IsListed(std::string_view name, std::string_view names) {
    while (!names.empty()) {
        const size_t comma = std::min(names.find(','), names.size());
        if (Trimmed(names.substr(0, comma)) == name) return true;
        names.remove_prefix(std::min(comma + 1, names.size()));
    }
    return false;
}

std::span<const uint8_t> Bytes(std::string_view text) {
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

struct TrackRecord {
    int32_t channel;
    CStyleTrack track;
};

/// What both forms of a record begin with.
TrackRecord ReadHead(std::span<const uint8_t> bytes) {
    TrackRecord record{.channel = bytes[0] & 15, .track = {}};
    CStyleTrack& track = record.track;
    track.name = Trimmed({reinterpret_cast<const char*>(&bytes[1]), nameSize});
    track.destination = bytes[9] & 15;
    track.editable = bytes[10] != 0;
    track.roots = uint16_t(bytes[11] << 8 | bytes[12]);
    track.types = bytes[13] & 3;
    for (size_t i = 14; i < 18; ++i) track.types = track.types << 8 | bytes[i];
    track.drum = (bytes[13] & ~3) == drumBit;
    track.sourceRoot = InRange(bytes[18], 11, 0);
    track.sourceType = InRange(bytes[19], CChord::types - 1, ChordType::Major7);
    return record;
}

/// High key, limits and retrigger rule.
void ReadRange(std::span<const uint8_t> bytes, CStyleTrack& track) {
    track.highKey = InRange(bytes[0], 11, 11);
    track.lowNote = std::min<int32_t>(bytes[1], 127);
    track.highNote = std::min<int32_t>(bytes[2], 127);
    if (track.lowNote > track.highNote) track.lowNote = 0, track.highNote = 127;
    track.retrigger = InRange(bytes[3], CStyleTrack::RestartToRoot, CStyleTrack::Stop);
}

TrackRecord ReadRecord(std::span<const uint8_t> bytes) {
    TrackRecord record = ReadHead(bytes);
    record.track.ntr = InRange(bytes[20], CStyleTrack::RootFixed, CStyleTrack::RootFixed);
    record.track.ntt = InRange(bytes[21], CStyleTrack::HarmonicMinor, CStyleTrack::Chord);
    ReadRange(bytes.subspan(22), record.track);
    return record;
}

/// The longer form has rules for three ranges of keys. Those of the middle one hold for all.
TrackRecord ReadLongRecord(std::span<const uint8_t> bytes) {
    TrackRecord record = ReadHead(bytes);
    const auto middle = bytes.subspan(28, 6);
    const bool isGuitar = middle[0] == 2;
    record.track.ntr = InRange(middle[0], CStyleTrack::RootFixed, CStyleTrack::RootFixed);
    record.track.ntt = isGuitar ? int32_t{CStyleTrack::Chord} : OlderType(middle[1], record.track.destination);
    ReadRange(middle.subspan(2), record.track);
    return record;
}

void AppendChunk(std::vector<uint8_t>& file, std::string_view name, std::span<const uint8_t> bytes) {
    file.insert(file.end(), name.begin(), name.end());
    for (int32_t shift = 24; shift >= 0; shift -= 8) file.push_back(uint8_t(bytes.size() >> shift));
    file.insert(file.end(), bytes.begin(), bytes.end());
}

std::vector<uint8_t> WriteRecord(int32_t channel, const CStyleTrack& track) {
    std::vector<uint8_t> bytes{uint8_t(channel)};
    std::string name = track.name;
    name.resize(nameSize, ' ');
    bytes.insert(bytes.end(), name.begin(), name.end());
    const auto add = [&](auto... values) { (bytes.push_back(uint8_t(values)), ...); };
    add(track.destination, track.editable, track.roots >> 8, track.roots);
    const uint64_t types = track.ChordMute();
    add(types >> 32, types >> 24, types >> 16, types >> 8, types);
    add(track.sourceRoot, track.sourceType, track.ntr, track.ntt, track.highKey, track.lowNote, track.highNote,
        track.retrigger, 0);
    return bytes;
}

}  // namespace

bool CStyle::IsTooLong() const {
    for (int32_t part = 0; HasPart(part); ++part)
        if (Part(part).bars > mostBarsOfVariation || EndTick(part) == INT32_MAX) return true;
    return false;
}

std::shared_ptr<CStyle> CStyle::Read(std::span<const uint8_t> data) {
    auto style = std::make_shared<CStyle>();
    const auto end = style->ReadFile(data);
    if (!end) return {};
    style->styleSection.clear();
    style->BeginOnBars(end->tick);
    const bool hasSection = style->ReadSections(data.subspan(end->offset));
    if (!hasSection && !style->HasPart(1)) return {};
    if (style->IsTooLong()) return {};
    style->ShareDestinations();
    style->SetChanged(false);
    return style;
}

/// In a file the control area lasts four quarter notes in every time signature, and a fill may be shorter than a bar.
/// Here every part lasts whole bars.
void CStyle::BeginOnBars(int64_t end) {
    for (int32_t id = NextMarker(0); id; id = NextMarker(id)) {
        const int32_t tick = At(id).ticks, bar = BarAt(tick), nextBar = BarStart(bar + 1);
        const double close = BeatTicks(tick) / 2;  // such a marker moves alone
        if (nextBar - tick < close || (bar > 1 && tick - BarStart(bar) < close)) continue;
        MoveFrom(FirstAt(tick), nextBar - tick);
        end += nextBar - tick;
    }
    FindParts();
    const int32_t last = PartAt(CMidiSequence::LastTick());
    // A file may end a little behind its last bar line. Whole ticks, as in bars, or a beat could outlast its bar.
    const int32_t beat = int32_t(BeatTicks(FirstTick(last)));
    const int32_t endBar = BarAt(int32_t(std::clamp<int64_t>(end - beat, 0, INT32_MAX)));
    if (last) parts_[size_t(last)].bars = std::max(parts_[size_t(last)].bars, endBar - BarAt(FirstTick(last)) + 1);
    CutNotes();
}

/// Returns whether the file says how its tracks follow the chord.
bool CStyle::ReadSections(std::span<const uint8_t> data) {
    bool found = false;
    CFileBuffer file(data);
    while (file.Left() >= 8) {
        const size_t start = file.Offset();
        const auto chunk = file.Chunk();
        if (chunk.name != "CASM") {
            foreignSections_.insert(foreignSections_.end(), data.begin() + ptrdiff_t(start),
                                    data.begin() + ptrdiff_t(file.Offset()));
            continue;
        }
        found = true;
        CFileBuffer segments(chunk.bytes);
        std::set<const CStylePart*> settled;
        while (segments.Left() >= 8) {
            const auto segment = segments.Chunk();
            if (segment.name == "CSEG") ReadSegment(segment.bytes, settled);
        }
    }
    SetDefaults();
    return found;
}

/// The settings of some tracks in some parts. Of parts with one name each segment settles the first, and the last takes
/// all that follow.
void CStyle::ReadSegment(std::span<const uint8_t> data, std::set<const CStylePart*>& settled) {
    std::vector<CStylePart*> parts;
    std::vector<TrackRecord> records;
    std::vector<std::pair<int32_t, int32_t>> newerTypes;
    CFileBuffer segment(data);
    while (segment.Left() >= 8) {
        const auto chunk = segment.Chunk();
        if (chunk.name == "Sdec") {
            std::string_view names(reinterpret_cast<const char*>(chunk.bytes.data()), chunk.bytes.size());
            for (CStylePart& part : parts_) {
                if (part.kind == PartKind::Control || settled.contains(&part) || !IsListed(part.name, names)) continue;
                const auto namesake = std::find_if(parts.begin(), parts.end(),
                                                   [&](const auto* other) { return other->name == part.name; });
                if (namesake != parts.end()) settled.insert(*namesake);
                parts.push_back(&part);
            }
        }
        if (chunk.name == "Ctab" && chunk.bytes.size() >= recordSize) records.push_back(ReadRecord(chunk.bytes));
        if (chunk.name == "Ctb2" && chunk.bytes.size() >= longRecordSize)
            records.push_back(ReadLongRecord(chunk.bytes));
        if (chunk.name == "Cntt" && chunk.bytes.size() >= 2)
            newerTypes.emplace_back(chunk.bytes[0] & 15, chunk.bytes[1]);
    }
    for (CStylePart* part : parts) {
        for (const TrackRecord& record : records) part->tracks[size_t(record.channel)] = record.track;
        for (const auto& [channel, code] : newerTypes) {
            CStyleTrack& track = part->tracks[size_t(channel)];
            track.ntt = OlderType(code, track.destination);
        }
    }
}

/// The tracks of parts of which the file says nothing play as in the others, or by their number.
void CStyle::SetDefaults() {
    const StyleFacts facts = Facts();
    const auto isUsed = [](const CStyleTrack& track) { return track.destination >= 0; };
    for (size_t part = 1; part < parts_.size(); ++part) {
        auto& tracks = parts_[part].tracks;
        if (std::any_of(tracks.begin(), tracks.end(), isUsed)) continue;
        for (int32_t track = 0; track < 16; ++track) {
            if (!(facts.parts[part].used >> track & 1)) continue;
            const CStyleTrack& known = Track(0, track);
            tracks[size_t(track)] = isUsed(known) ? known : CStyleTrack::Default(track);
        }
    }
}

/// The control area serves each track on the channel of the first variation that uses it.
void CStyle::ShareDestinations() {
    for (size_t track = 0; track < 16; ++track)
        parts_[0].tracks[track].destination = Track(0, int32_t(track)).destination;
    Changed();
}

std::vector<uint8_t> CStyle::Write(std::string_view name) const {
    std::string paddedName(name);
    paddedName.resize(std::max<size_t>(name.size(), 32));
    const auto copy = Copy();  // keyboards look for markers of the format at the start
    int32_t format = copy->First();
    while (format && !(copy->At(format).status == MetaType::Marker && copy->Details(format).text.starts_with("SFF")))
        format = copy->Next(format);
    if (format) {
        if (copy->Details(format).text != "SFF1") copy->SetText(format, "SFF1");
    } else {
        format = copy->AddBehind(0, {.status = MetaType::Marker}, "SFF1");
        copy->AddBehind(format, {.status = MetaType::Marker}, "SInt");
    }
    const int32_t last = PartAt(CMidiSequence::LastTick());
    std::vector<uint8_t> file = copy->WriteFile({.name = paddedName, .end = EndTick(last), .nameBehind = format});

    std::vector<uint8_t> section;
    for (size_t part = 1; part < parts_.size(); ++part) {
        std::vector<uint8_t> segment;
        AppendChunk(segment, "Sdec", Bytes(parts_[part].name));
        const size_t empty = segment.size();
        for (size_t track = 0; track < 16; ++track)
            if (const CStyleTrack& settings = parts_[part].tracks[track]; settings.destination >= 0)
                AppendChunk(segment, "Ctab", WriteRecord(int32_t(track), settings));
        if (segment.size() > empty) AppendChunk(section, "CSEG", segment);
    }
    AppendChunk(file, "CASM", section);
    file.insert(file.end(), foreignSections_.begin(), foreignSections_.end());
    return file;
}
