// Writing MIDI files: one walk along the events fills a buffer for each track.

#include <algorithm>
#include <bit>

#include "sequence/MidiSequence.h"
#include "sequence/SongData.h"
#include "zephnumbers.h"

namespace {

constexpr size_t mostTracks = 99;
constexpr int32_t sequenceNumber = 0, endOfTrack = 47, sequencerSpecific = 127;
constexpr int32_t longestWait = 0x0FFFFFFF;  // that a file can hold

void AppendNumber(std::vector<uint8_t>& bytes, uint32_t value, int32_t size) {
    while (size--) bytes.push_back(uint8_t(value >> (8 * size)));
}

class TrackWriter {
public:
    std::vector<uint8_t> bytes;

    /// What comes next stands at this tick.
    void Time(int32_t tick) {
        for (; tick - last_ > longestWait; last_ += longestWait) {  // an empty event, which readers drop, breaks it up
            Length(longestWait);
            Meta(sequenceNumber, {});
        }
        Length(uint32_t(tick - last_));
        last_ = tick;
    }

    void End(int32_t tick) {
        Time(std::max(tick, last_));
        Meta(endOfTrack, {});
    }

    void Message(const CMidiEvent& event) {
        bytes.push_back(uint8_t(event.status));
        bytes.push_back(uint8_t(std::clamp(event.value1, 0, 127)));
        const bool two = event.status < MidiStatus::Program || event.status >= MidiStatus::PitchWheel;
        if (two) bytes.push_back(uint8_t(std::clamp(event.value2, 0, 127)));
    }

    void Meta(int32_t type, std::string_view data) {
        bytes.push_back(0xFF);
        bytes.push_back(uint8_t(type));
        Data(data);
    }

    void Tempo(int32_t microseconds) {
        const int32_t held = std::clamp(microseconds, 1, 0xFFFFFF);
        const char data[] = {char(held >> 16), char(held >> 8), char(held)};
        Meta(MetaType::Tempo, {data, sizeof data});
    }

    void Signature(TimeSignature signature) {
        signature = signature.Corrected();
        const int32_t power = std::countr_zero(uint32_t(signature.denominator));
        const char data[] = {char(signature.numerator), char(power), char(96 / signature.denominator), 8};
        Meta(MetaType::TimeSignature, {data, sizeof data});
    }

    void Sysex(std::string_view text) {
        std::string data = HexBytes(text);
        const bool packet = data.starts_with('\xF7');
        if (packet || data.starts_with('\xF0')) data.erase(0, 1);
        bytes.push_back(packet ? 0xF7 : 0xF0);
        Data(data);
    }

private:
    void Length(uint32_t value) {
        for (int32_t shift = 21; shift; shift -= 7)
            if (value >> shift) bytes.push_back(uint8_t((value >> shift & 127) | 128));
        bytes.push_back(uint8_t(value & 127));
    }

    void Data(std::string_view data) {
        Length(uint32_t(data.size()));
        bytes.insert(bytes.end(), data.begin(), data.end());
    }

    int32_t last_ = 0;
};

int32_t Microseconds(int32_t bpm) { return int32_t((60'000'000LL + bpm / 2) / std::max(bpm, 1)); }

bool IsWritten(int32_t status) {
    return IsChannelMessage(status) || (status > 0 && status < 128 && status != endOfTrack) ||
           (status < 0 && status >= PseudoEventStatus::NoteGenerator);
}

void WriteEvent(TrackWriter& track, const CMidiEvent& event, const EventDetails& details, bool metaSongData) {
    track.Time(event.ticks);
    if (IsChannelMessage(event.status)) return track.Message(event);
    if (event.status == MetaType::Tempo)
        return track.Tempo(details.microseconds ? details.microseconds : Microseconds(event.value1));
    if (event.status == MetaType::TimeSignature) return track.Signature({event.value1, event.value2});
    if (event.status == PseudoEventStatus::SystemExclusive) return track.Sysex(details.text);
    if (event.status >= 32) return track.Meta(event.status, HexBytes(details.text));
    if (event.status > 0) return track.Meta(event.status, details.text);
    if (!metaSongData) return track.Meta(MetaType::Marker, SongDataText(event, details.text));
    if (event.status == PseudoEventStatus::Chord) return track.Meta(sequencerSpecific, XfChord(event));
    track.Meta(sequencerSpecific, char(songDataId) + SongDataText(event, details.text));
}

/// Spreads events over the tracks of a file. Its numbers only say which track comes first.
class TrackPlan {
public:
    static constexpr size_t numbers = mostTracks + 17;

    enum Kind { One, ForChannels, AsLoaded };
    explicit TrackPlan(Kind kind) : kind_(kind) {}

    size_t NumberFor(const CMidiEvent& event) const {
        if (kind_ == One) return 0;
        const size_t channel = size_t(ChannelOfStatus(event.status));
        if (kind_ == ForChannels) return IsChannelMessage(event.status) ? channel + 1 : 0;
        if (event.track >= 0) return size_t(event.track);
        if (IsChannelMessage(event.status)) return mostTracks + 1 + channel;
        return event.status == MetaType::Tempo || event.status == MetaType::TimeSignature ? 0 : mostTracks;
    }

private:
    Kind kind_;
};

TrackPlan::Kind PlanFor(const CMidiSequence& sequence, const FileOptions& options) {
    if (!options.type || !sequence.styleSection.empty()) return TrackPlan::One;
    if (!options.subType) return TrackPlan::ForChannels;
    for (int32_t id = sequence.First(); id; id = sequence.Next(id))
        if (sequence.At(id).track >= 0) return TrackPlan::AsLoaded;
    return TrackPlan::ForChannels;
}

std::vector<uint8_t> Assemble(const std::vector<TrackWriter>& tracks, int32_t type, int32_t ticksPerQuarter) {
    std::vector<uint8_t> file;
    size_t size = 14;
    for (const TrackWriter& track : tracks) size += track.bytes.size() + 8;
    file.reserve(size);
    const auto name = [&](std::string_view text) {
        for (const char letter : text) file.push_back(uint8_t(letter));
    };
    name("MThd");
    AppendNumber(file, 6, 4);
    AppendNumber(file, uint32_t(type), 2);
    AppendNumber(file, uint32_t(tracks.size()), 2);
    AppendNumber(file, uint32_t(ticksPerQuarter), 2);
    for (const TrackWriter& track : tracks) {
        name("MTrk");
        AppendNumber(file, uint32_t(track.bytes.size()), 4);
        file.insert(file.end(), track.bytes.begin(), track.bytes.end());
    }
    return file;
}

}  // namespace

std::vector<uint8_t> CMidiSequence::WriteFile(const FileOptions& options) const {
    const TrackPlan::Kind kind = PlanFor(*this, options);
    const TrackPlan plan(kind);
    std::vector<TrackWriter> tracks(TrackPlan::numbers);

    TrackWriter& first = tracks.front();
    if (kind == TrackPlan::One) first.bytes.reserve(size_t(size_) * 5 + 200);
    first.Time(0);
    first.Signature(SignatureAt(0));
    first.Time(0);
    first.Tempo(microseconds_ ? microseconds_ : Microseconds(tempo));
    const auto writeName = [&] {
        first.Time(0);
        first.Meta(MetaType::TrackName, options.name);
    };
    const int32_t nameBehind = options.nameBehind && At(options.nameBehind).ticks == 0 ? options.nameBehind : 0;
    if (!nameBehind) writeName();

    CMidiSequence song(*this);
    song.PairNotes();  // a file doesn't tell which of two notes of a key ends
    for (int32_t id = song.First(); id; id = song.Next(id)) {
        const CMidiEvent& event = song.At(id);
        if (!IsWritten(event.status) || (event.status == MetaType::TimeSignature && !event.ticks)) continue;
        WriteEvent(tracks[plan.NumberFor(event)], event, song.Details(id), options.metaSongData);
        if (id == nameBehind) writeName();
    }
    first.End(options.end);

    std::erase_if(tracks, [](const TrackWriter& track) { return track.bytes.empty(); });
    if (tracks.size() > mostTracks) {  // no reader would take it
        FileOptions fewer = options;
        fewer.subType = 0;
        return WriteFile(fewer);
    }
    for (size_t i = 1; i < tracks.size(); ++i) tracks[i].End(0);
    std::vector<uint8_t> file = Assemble(tracks, kind == TrackPlan::One ? 0 : 1, ticksPerQuarter);
    file.insert(file.end(), styleSection.begin(), styleSection.end());
    return file;
}
