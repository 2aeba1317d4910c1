// Reading MIDI files. Every track has a reader, and the event that comes next in time goes straight behind the last one
// in the store: tracks are in order already, so nothing is sorted.

#include <algorithm>
#include <cstring>
#include <functional>

#include "sequence/FileBuffer.h"
#include "sequence/MidiSequence.h"
#include "sequence/NotePairs.h"
#include "sequence/SongData.h"
#include "zephnumbers.h"

namespace {

constexpr int32_t mostTracks = 99;
constexpr uint8_t meta = 0xFF, sysex = 0xF0, packet = 0xF7;
constexpr uint8_t endOfTrack = 47, sequencerSpecific = 127;

/// Reads one track, event by event. Never past its end; damage ends the track.
class TrackReader {
public:
    explicit TrackReader(const CFileBuffer::FileChunk& chunk)
        : at_(chunk.bytes.data()), end_(at_ + chunk.bytes.size()), cut_(chunk.cut) {}

    // the event that was read last
    int32_t ticks = 0;
    uint8_t status = 0;
    uint8_t data1 = 0, data2 = 0;    // data1 is the type of a meta event
    std::span<const uint8_t> bytes;  // of a meta or system exclusive event

    bool Next() {
        do {
            if (at_ == end_) {
                ended_ = !cut_;
                return false;
            }
            if (!Time()) return false;
        } while (SkipStray());
        ticks = now_;
        if (*at_ >= sysex) return Long();
        if (*at_ >= 0x80) running_ = *at_++;
        status = running_;
        if (!status) return false;
        const int32_t size = status >= MidiStatus::Program && status < MidiStatus::PitchWheel ? 1 : 2;
        if (end_ - at_ < size) return false;
        data1 = at_[0] & 127;
        data2 = size == 2 ? at_[1] & 127 : 0;
        at_ += size;
        if (IsNoteOn(status) && !data2) status = NoteOffOf(status);
        return true;
    }

    int32_t End() const { return now_; }

    /// Once Next has failed: whether that was the track's end, and no damage.
    bool Ended() const { return ended_; }

private:
    /// Messages that belong on a cable only, such as clock and song position, get into files by recording.
    bool SkipStray() {
        constexpr uint8_t timeCode = 0xF1, songPosition = 0xF2, songSelect = 0xF3;
        const uint8_t stray = *at_;
        if (stray <= sysex || stray == packet || stray == meta) return false;
        const int32_t size = stray == songPosition ? 3 : stray == timeCode || stray == songSelect ? 2 : 1;
        at_ += std::min<ptrdiff_t>(size, end_ - at_);
        return true;
    }

    bool Number(uint32_t& number) {
        number = 0;
        for (int32_t i = 0; i < 4 && at_ != end_; ++i) {
            number = number << 7 | (*at_ & 127);
            if (*at_++ < 128) return true;
        }
        return false;
    }

    bool Time() {
        uint32_t time = 0;
        if (!Number(time) || time > uint32_t(INT32_MAX - now_)) return false;
        now_ += int32_t(time);
        return at_ != end_;
    }

    bool Long() {
        status = *at_++;
        if (status == meta) {
            if (at_ == end_) return false;
            data1 = *at_++;
            ended_ = data1 == endOfTrack;
        }
        if (ended_ || !Bytes()) return false;
        if (status == sysex) JoinPackets();
        return true;
    }

    bool Bytes() {
        uint32_t size = 0;
        if (!Number(size) || size > size_t(end_ - at_)) return false;
        bytes = {at_, size};
        at_ += size;
        return true;
    }

    /// A message without its end goes on in the packets behind it.
    void JoinPackets() {
        if (!bytes.empty() && bytes.back() == packet) return;
        joined_.assign(bytes.begin(), bytes.end());
        while (joined_.empty() || joined_.back() != packet) {
            const uint8_t* const next = at_;
            const int32_t before = now_;
            if (Time() && *at_ == packet && (++at_, Bytes())) {
                joined_.insert(joined_.end(), bytes.begin(), bytes.end());
            } else {
                at_ = next;
                now_ = before;
                joined_.push_back(packet);
            }
        }
        bytes = joined_;
    }

    const uint8_t* at_;
    const uint8_t* end_;
    bool cut_;
    bool ended_ = false;
    int32_t now_ = 0;
    uint8_t running_ = 0;
    std::vector<uint8_t> joined_;  // a system exclusive message that came in packets
};

/// Says whose event is next: the smaller of two neighbours moves up.
class Tournament {
public:
    static constexpr uint64_t done = UINT64_MAX;

    explicit Tournament(size_t players) {
        while (size_ < players) size_ *= 2;
        keys_.assign(2 * size_, done);
    }

    void Set(size_t player, uint64_t key) {
        size_t i = size_ + player;
        for (keys_[i] = key; i > 1; keys_[i /= 2] = key) {
            const uint64_t other = keys_[i ^ 1];
            key = other < key ? other : key;
        }
    }

    uint64_t First() const { return keys_[1]; }

private:
    size_t size_ = 1;
    std::vector<uint64_t> keys_;
};

/// A file taken apart.
struct FileTracks {
    std::vector<TrackReader> tracks;
    int32_t division = 0;   // file ticks in a quarter note
    bool realTime = false;  // counted in film frames: tempos mean nothing
    size_t end = 0;         // offset behind the last track
    bool lacksTracks = false;
};

std::optional<FileTracks> ReadTracks(std::span<const uint8_t> data) {
    CFileBuffer file(data);
    const auto header = file.Chunk();
    CFileBuffer numbers(header.bytes);
    const int32_t format = numbers.Number(), count = numbers.Number(), division = numbers.Number();
    const bool known = header.name == "MThd" && numbers.Ok() && (format == 0 || format == 1);
    if (!known || count < 1 || count > mostTracks) return {};

    FileTracks result{.division = division, .realTime = division < 0};
    if (result.realTime) {  // half a second is a quarter note at tempo 120; 29 frames stand for nearly 30
        const int32_t frames = -(division >> 8);
        result.division = (frames == 29 ? 30 : frames) * (division & 255) / 2;
    }
    if (!result.division) return {};

    while (file.Left() >= 8 && result.tracks.size() < size_t(count)) {
        result.end = file.Offset();
        const auto chunk = file.Chunk();
        if (chunk.name == "CASM") break;
        if (chunk.name == "MTrk") result.tracks.emplace_back(chunk);
        result.end = file.Offset();
    }
    if (result.tracks.empty()) return {};
    result.lacksTracks = result.tracks.size() < size_t(count);
    return result;
}

/// Texts keep no zero bytes: the program's texts end at the first.
std::string CleanText(std::string_view bytes) {
    std::string text(bytes.substr(0, bytes.find_last_not_of('\0') + 1));
    std::replace(text.begin(), text.end(), '\0', ' ');
    return text;
}

void TakeSongData(const SongDataEvent& data, CMidiEvent& event, EventDetails& details) {
    event.status = data.status;
    event.value1 = data.value1;
    event.value2 = data.value2;
    event.value3 = data.value3;
    details.text = CleanText(data.text);
}

void ReadMeta(std::span<const uint8_t> bytes, CMidiEvent& event, EventDetails& details) {
    const std::string_view text{reinterpret_cast<const char*>(bytes.data()), bytes.size()};
    if (event.status == MetaType::Tempo) {
        const int32_t microseconds = bytes.size() < 3 ? 0 : bytes[0] << 16 | bytes[1] << 8 | bytes[2];
        details.microseconds = microseconds ? microseconds : 500'000;
        event.value1 = std::max((60'000'000 + details.microseconds / 2) / details.microseconds, 1);
    } else if (event.status == MetaType::TimeSignature) {
        TimeSignature signature;
        if (bytes.size() >= 2 && bytes[1] < 8) signature = {bytes[0], 1 << bytes[1]};
        if (signature != signature.Corrected()) signature = {};
        event.value1 = signature.numerator;
        event.value2 = signature.denominator;
    } else if (event.status < 32) {
        const auto data = event.status == MetaType::Marker ? ReadSongData(text) : std::nullopt;
        details.text = CleanText(text);
        if (data) TakeSongData(*data, event, details);
    } else {
        const bool specific = event.status == sequencerSpecific && !bytes.empty();
        const auto data = !specific                ? std::nullopt
                          : bytes[0] == songDataId ? ReadSongData(text.substr(1))
                                                   : ReadXfChord(bytes);
        details.text = data ? std::string() : HexText(bytes);
        if (data) TakeSongData(*data, event, details);
    }
}

/// The events of all tracks in time order; at one tick by track.
class MergedTracks {
public:
    MergedTracks(FileTracks file, int32_t ticksPerQuarter)
        : file_(std::move(file)), ticksPerQuarter_(ticksPerQuarter), order_(file_.tracks.size()) {
        for (size_t i = 0; i < file_.tracks.size(); ++i) Advance(i);
    }

    /// False at the end. Details are left alone when the event has none.
    bool Next(CMidiEvent& event, DetailsPtr& details) {
        const uint64_t first = order_.First();
        if (first == Tournament::done) return false;
        const size_t i = first & 255;
        const TrackReader& track = file_.tracks[i];
        event = {.ticks = int32_t(Scaled(track.ticks)),
                 .value1 = track.data1,
                 .value2 = track.data2,
                 .status = track.status,
                 .track = int8_t(i)};
        if (track.status >= sysex) details = ReadLong(track, event);
        Advance(i);
        return true;
    }

    /// The latest end of a track, once all is read.
    int32_t End() const {
        int64_t end = 0;
        for (const TrackReader& track : file_.tracks) end = std::max(end, Scaled(track.End()));
        return int32_t(std::min<int64_t>(end, INT32_MAX));
    }

    /// Once all is read: whether a track has broken off or is missing.
    bool CutShort() const {
        return file_.lacksTracks ||
               !std::all_of(file_.tracks.begin(), file_.tracks.end(), std::mem_fn(&TrackReader::Ended));
    }

private:
    static DetailsPtr ReadLong(const TrackReader& track, CMidiEvent& event) {
        EventDetails details;
        event.value1 = event.value2 = 0;
        if (track.status == meta) {
            event.status = int16_t(track.data1 < 128 ? track.data1 : 0);
            ReadMeta(track.bytes, event, details);
        } else {
            event.status = PseudoEventStatus::SystemExclusive;
            details.text = (track.status == sysex ? "F0 " : "F7 ") + HexText(track.bytes);
        }
        return std::make_shared<EventDetails>(std::move(details));
    }

    int64_t Scaled(int32_t tick) const {
        return file_.division == ticksPerQuarter_ ? tick : int64_t{tick} * ticksPerQuarter_ / file_.division;
    }

    void Advance(size_t i) {
        TrackReader& track = file_.tracks[i];
        const bool more = track.Next() && Scaled(track.ticks) <= INT32_MAX;
        order_.Set(i, more ? uint64_t(track.ticks) << 8 | i : Tournament::done);
    }

    FileTracks file_;
    int32_t ticksPerQuarter_;
    Tournament order_;
};

}  // namespace

std::optional<FileEnd> CMidiSequence::ReadFile(std::span<const uint8_t> data) {
    auto file = ReadTracks(data);
    if (!file) return {};
    Restore(CMidiSequence());
    steps_.clear();
    wholeSteps_.clear();
    clipboard.reset();
    timeMap_.changes.clear();
    ticksPerQuarter = PossibleResolution(file->division);

    const size_t end = file->end;
    const bool realTime = file->realTime;
    if (CFileBuffer(data.subspan(end)).Chunk().name == "CASM")
        styleSection.assign(data.begin() + ptrdiff_t(end), data.end());

    MergedTracks tracks(std::move(*file), ticksPerQuarter);
    NotePairs pairs(*this);
    CMidiEvent event;
    bool hasTempo = false, hasName = false;
    for (DetailsPtr details; tracks.Next(event, details); details = nullptr) {
        if (event.status == 0 || (realTime && event.status == MetaType::Tempo)) continue;
        if (event.status == MetaType::Tempo && !hasTempo) {
            hasTempo = true;
            tempo = event.value1;
            microseconds_ = details->microseconds;
        } else if (event.status == MetaType::TimeSignature && event.ticks == 0) {
            signature = {event.value1, event.value2};
        } else if (event.status == MetaType::TrackName && event.ticks == 0 && event.track == 0 && !hasName) {
            hasName = true;  // the file's own, written anew at each save
        } else {
            pairs.Pass(AppendEvent(event, details));
        }
    }
    pairs.End();
    cutShort = tracks.CutShort();
    changed_ = false;
    ++changeCount_;
    return FileEnd{tracks.End(), end};
}

/// Behind all others, in the next new record.
int32_t CMidiSequence::AppendEvent(const CMidiEvent& event, DetailsPtr& details) {
    const int32_t id = Append(), last = Last();
    CMidiEvent& record = pages_.back()->events[uint32_t(id) % pageSize];
    record = event;
    record.previous = last;
    Write(last).next = Write(0).previous = id;
    if (details) WriteDetails(id, std::move(details));
    if (id % stride == 0) signposts_.push_back({event.ticks, id});
    return id;
}
