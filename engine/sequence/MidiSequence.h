#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "sequence/EventNames.h"

class CMidiSequence;

/// One event. Its id is its place in the store.
struct CMidiEvent {
    int32_t ticks;
    int32_t value1, value2, value3;
    int32_t previous, next;  // ids in time order; those of head 0 are the last and the first event
    int32_t partner;         // a note's other half, 0 none
    int16_t status;          // a channel message with its channel, a meta type, or below 0 song data
    int8_t track;            // of the file that it came from, -1 for an added event
    uint8_t chain;           // 0 while it stands in the sequence, 1 when its place is free
};
static_assert(sizeof(CMidiEvent) == 32);

/// What few events have. One object never changes; a new value is a new object.
struct EventDetails {
    std::string text;
    std::weak_ptr<CMidiSequence> style;  // loaded for a style event
    int32_t microseconds = 0;            // exact length of a quarter note, 0 when the rounded tempo says it all
    int16_t width = 0, height = 0;       // pixels of the text on the staff
};
using DetailsPtr = std::shared_ptr<const EventDetails>;

/// The statuses below 0: song data that is no MIDI message.
enum SongData : int16_t {
    SystemExclusive = -1,
    ChordEvent = -2,
    StyleEvent = -3,
    VariationEvent = -4,
    VoiceEvent = -5,
    ChannelVoiceEvent = -6,
    MelodyEvent = -7,
    PositionEvent = -8,
    DirectiveEvent = -9,
    TextEvent = -10,
    GeneratorEvent = -11,
};

struct TimeSignature {
    int32_t numerator = 4, denominator = 4;
    bool operator==(const TimeSignature&) const = default;
};

/// Bar and beat from 1, tick within the beat from 0.
struct BarPosition {
    int32_t bar = 1, beat = 1, tick = 0;
};

/// How a sequence becomes a file.
struct FileOptions {
    std::string_view name;     // of the first track
    int32_t type = 0;          // 0 or 1
    int32_t subType = 0;       // of type 1: 0 a track for each channel, 1 the tracks of the loaded file
    bool metaSongData = true;  // song data as meta events, not as markers
    int32_t end = 0;           // tick of the end of track when it is later than the last event
};

/// Whole copies of songs or styles, taken before edits, the newest of all together; one ring for all songs.
class UndoCopies;

/// A song: events in time order, bars, and undo. Edits keep links, note pairs, the changed mark and the undo records
/// right. A copy shares its pages with the original and costs microseconds, so players and undo live on copies.
/// Belongs to the program's thread; other threads only read copies that no one changes.
class CMidiSequence {
public:
    static constexpr int32_t firstId = 100;

    CMidiSequence();
    virtual ~CMidiSequence();

    // Walking

    const CMidiEvent& At(int32_t id) const { return pages_[uint32_t(id) / pageSize]->events[uint32_t(id) % pageSize]; }
    bool Holds(int32_t id) const { return id >= firstId && id < size_ && At(id).chain == 0; }
    int32_t First() const { return At(0).next; }
    int32_t Last() const { return At(0).previous; }
    int32_t Next(int32_t id) const { return At(id).next; }
    int32_t FirstAt(int32_t tick) const { return At(Before(tick)).next; }  ///< first event at or after a tick, 0 none
    int32_t Before(int64_t tick) const;                                    ///< last event before a tick, 0 none
    const EventDetails& Details(int32_t id) const;                         ///< an empty one when it has none
    int32_t Size() const { return size_; }                                 ///< records in the store

    // Time

    int32_t ticksPerQuarter = 480;
    int32_t tempo = 120;      // quarter notes a minute; set through SetTempo
    TimeSignature signature;  // at tick 0; set through SetSignature
    int32_t LastTick() const { return At(Last()).ticks; }
    int32_t BarAt(int32_t tick) const;
    int32_t BarStart(int32_t bar) const;
    BarPosition Position(int32_t tick) const;
    int32_t TickOf(const BarPosition& position) const;  ///< beats and ticks past the end of their bar run on
    TimeSignature SignatureAt(int32_t tick) const;
    int32_t BarTicks(int32_t tick) const;  ///< length of the bar in force at the tick
    double BeatTicks(int32_t tick) const;  ///< length of a beat there; beats are cut to ticks once, at their place
    std::string TimeText(int32_t tick) const;
    virtual int32_t PartFirstTick(int32_t) const { return 0; }  ///< of the part that holds the tick; songs have one
    virtual int32_t PartLastTick(int32_t) const { return INT32_MAX; }

    // Texts of an event, as lists and fields show them

    std::string Value1Text(int32_t id) const;
    std::string Value2Text(int32_t id) const;
    std::string LengthText(int32_t id) const;

    // Undoable editing. Record opens a step; what follows belongs to it until the next one.

    void Record(std::string_view verb, int32_t id, bool join = false);
    int32_t Add(const CMidiEvent& event, std::string_view text = {});  ///< behind all at its tick
    int32_t AddNote(const CMidiEvent& noteOn, int32_t endTick);
    void Remove(int32_t id);                           ///< a note goes with its partner
    void Move(int32_t id, int32_t tick);               ///< this event only, behind all at the tick
    void Change(int32_t id, const CMidiEvent& event);  ///< values and status; a note's partner follows
    void SetText(int32_t id, std::string_view text);
    void SetStyle(int32_t id, const std::shared_ptr<CMidiSequence>& style);
    void SetTextSize(int32_t id, int32_t width, int32_t height);  ///< for the staff; no change of the song
    void SetTempo(int32_t bpm);
    void SetSignature(TimeSignature signature, int32_t ticksPerQuarter);
    void LineUpSignatures();
    void PairNotes();

    void SaveCopy(std::string_view name);  ///< the whole sequence as one step
    bool Undo();                           ///< false when there is nothing to take back
    std::string UndoName() const;
    void SetBatch(bool open) { batch_ = open; }  ///< edits of an open batch make no steps
    bool Batch() const { return batch_; }

    // Changed mark, and a count by which players notice a change

    bool IsChanged() const { return changed_; }
    void SetChanged(bool changed) { changed_ = changed; }
    void Changed();
    uint32_t ChangeCount() const { return changeCount_; }

    // Files

    /// Replaces everything by a MIDI file's content. False, and nothing changed, when it can't be read.
    bool ReadFile(std::span<const uint8_t> data);
    std::vector<uint8_t> WriteFile(const FileOptions& options) const;

    // Copies

    virtual std::shared_ptr<CMidiSequence> Copy() const;  ///< without clipboard and file image

    std::string name;                          // of a live recording
    std::vector<uint8_t> image;                // built for saving
    std::unique_ptr<CMidiSequence> clipboard;  // what was cut or copied

    /// Handed to every new song by the engine.
    std::shared_ptr<UndoCopies> copies;
    std::function<void(const std::shared_ptr<CMidiSequence>&)> styleReleased;  // an event let go of its style

protected:
    /// Hears of markers that functions add, change or delete; the old text is empty for a new one.
    virtual void MarkerChanged(int32_t /*id*/, std::string_view /*oldText*/) {}
    CMidiSequence(const CMidiSequence& other);
    CMidiSequence& operator=(const CMidiSequence&) = delete;

private:
    static constexpr uint32_t pageSize = 512;
    static constexpr int32_t stride = 128;
    struct Page {
        std::array<CMidiEvent, pageSize> events;
        std::vector<std::pair<int32_t, DetailsPtr>> details;  // by id
    };
    struct Signpost {
        int32_t tick, id;
    };

    // All writing goes through Own, which gives a page that a copy shares a page of its own.
    Page& Own(int32_t id);
    CMidiEvent& Write(int32_t id) { return Own(id).events[uint32_t(id) % pageSize]; }
    void SetDetails(int32_t id, DetailsPtr details);

    int32_t Append();
    int32_t NewRecord();
    void Free(int32_t id);
    void Link(int32_t id, int32_t previous);
    void Unlink(int32_t id);

    // Signposts shorten the search for a tick. One counts only while its event stands where it says.
    int32_t Find(int64_t tick, int32_t& walked) const;
    int32_t Place(int32_t tick);
    void SetSignposts(int32_t last, int32_t walked);
    bool Stands(const Signpost& post) const { return At(post.id).chain == 0 && At(post.id).ticks == post.tick; }

    std::vector<std::shared_ptr<Page>> pages_;
    std::vector<Signpost> signposts_;
    int32_t size_ = 0;
    bool batch_ = false;
    bool changed_ = false;
    uint32_t changeCount_ = 0;
};
