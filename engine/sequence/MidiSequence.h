#pragma once

#include <array>
#include <cstdint>
#include <deque>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

#include "sequence/EventNames.h"
#include "sequence/HugePages.h"
#include "sequence/MidiEvent.h"
#include "sequence/UndoCopies.h"

/// How a sequence becomes a file.
struct FileOptions {
    std::string_view name;     // of the first track
    int32_t type = 0;          // 0 or 1
    int32_t subType = 0;       // of type 1: 0 a track for each channel, 1 the tracks of the loaded file
    bool metaSongData = true;  // chords and other song data as meta events, not as markers
    int32_t end = 0;           // tick of the end of track when it is later than the last event
    int32_t nameBehind = 0;    // the event on tick 0 that the name follows; 0: it stands ahead of all
};

/// Where a file's tracks end.
struct FileEnd {
    int32_t tick = 0;   // latest end of a track
    size_t offset = 0;  // first byte behind the last track
};

/// A song: events in time order, bars, and undo. Edits keep links, note pairs, the changed mark and the undo steps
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
    int32_t FirstAt(int64_t tick) const { return At(Before(tick)).next; }  ///< first event at or after a tick, 0 none
    int32_t Before(int64_t tick) const;                                    ///< last event before a tick, 0 none
    const EventDetails& Details(int32_t id) const;                         ///< empty when it has none
    int32_t Size() const { return size_; }                                 ///< records in the store

    // Time

    int32_t ticksPerQuarter = 480;  // set through SetSignature
    int32_t tempo = 120;            // quarter notes a minute; set through SetTempo
    TimeSignature signature;        // unless an event at tick 0 says otherwise; set through SetSignature

    int32_t LastTick() const { return At(Last()).ticks; }
    int32_t BarAt(int32_t tick) const { return Position(tick).bar; }
    int32_t BarStart(int32_t bar) const;
    BarPosition Position(int32_t tick) const;

    /// Beats and ticks past the end of their bar run on.
    int32_t TickOf(const BarPosition& position) const;

    /// What is in force at a tick. A beat need not be whole ticks: cut the sum, not the beat.
    TimeSignature SignatureAt(int32_t tick) const;
    int32_t BarTicks(int32_t tick) const;
    double BeatTicks(int32_t tick) const;

    /// Of the part that holds the tick. The next one begins behind the last tick; a song is one part.
    virtual int32_t PartFirstTick(int32_t /*tick*/) const { return 0; }
    virtual int32_t PartLastTick(int32_t /*tick*/) const { return INT32_MAX; }

    // Texts, as lists and fields show them

    /// "12:03:0240"; bars can be counted from a later one.
    std::string TimeText(int32_t tick, int32_t firstBar = 1) const;

    /// An event's time counts from the start of its part.
    std::string EventTimeText(int32_t id) const;
    std::string Value1Text(int32_t id) const;
    std::string Value2Text(int32_t id) const;
    std::string LengthText(int32_t id) const;

    // Undo. Changes are taken back in steps: those made while the result of Record lives are one, and so is a run of
    // edits of one event. A change outside of a step takes the steps of events away, since they no longer fit.

    class Step;

    /// "Edit" or "Delete" an event, or "Add" the one that is added next.
    [[nodiscard]] Step Record(std::string_view verb, int32_t id = 0);

    /// Goes on with the newest step.
    [[nodiscard]] Step RecordMore();

    /// Makes one step of an edit of the whole sequence; call it ahead of the edit.
    virtual void SaveCopy(std::string_view name);
    void RenameCopy(std::string_view name);  ///< the newest one

    /// False when there is nothing to take back; the name is then empty.
    virtual bool Undo();
    virtual std::string UndoName() const;

    /// While a batch is open, Record makes no steps.
    void SetBatch(bool open) { batch_ = open; }
    bool Batch() const { return batch_; }

    // Editing one event. A new or moved one goes behind all at its tick, or directly behind a given one.

    int32_t Add(const CMidiEvent& event, std::string_view text = {});
    int32_t AddBehind(int32_t previous, const CMidiEvent& event, std::string_view text = {});
    int32_t AddAhead(int32_t next, const CMidiEvent& event);     ///< directly, also in the file's track
    int32_t AddNote(const CMidiEvent& noteOn, int32_t endTick);  ///< the note-off has the same values
    void AddEnd(int32_t noteOn, int32_t tick);                   ///< the note-off of a note that has none
    void Pair(int32_t noteOn, int32_t noteOff);
    void Remove(int32_t id);              ///< a note goes with its partner
    void Move(int32_t id, int32_t tick);  ///< without its partner
    void MoveBehind(int32_t previous, int32_t id, int32_t tick);
    void Change(int32_t id, const CMidiEvent& event);  ///< values and status; a note's partner follows
    void SetText(int32_t id, std::string_view text);

    // What belongs to an event but is no part of the song: no undo, no changed mark

    void SetStyle(int32_t id, const std::shared_ptr<CMidiSequence>& style);  ///< the old one is released
    void SetTextSize(int32_t id, int32_t width, int32_t height);

    // Editing many

    /// In any order, in a single pass. Places are ids with their new ticks.
    void AddAll(const std::vector<NewEvent>& events);
    void MoveAll(const std::vector<std::pair<int32_t, int32_t>>& places);

    /// Moves an event and all behind it, by ticks or to where a function says. They stay in their order.
    void MoveFrom(int32_t id, int64_t ticks);
    void MoveFrom(int32_t id, const std::function<int64_t(int32_t tick)>& place);

    /// To call after edits that moved notes: each note gets its end, and none overlaps another of its key.
    void PairNotes();

    /// To call when time signatures came, went or moved: brings them to bar lines, with all that follows.
    void LineUpSignatures();

    // Editing the whole

    void SetTempo(int32_t bpm);  ///< below 1 changes nothing

    /// Another time signature at the start, or another resolution. Events keep their bars as far as they can.
    virtual void SetSignature(TimeSignature signature, int32_t ticksPerQuarter);

    /// Hears of each marker that was added, changed or deleted by hand. The old text is empty for a new one; a deleted
    /// one no longer stands.
    virtual void MarkerChanged(int32_t /*id*/, std::string_view /*oldText*/) {}

    // Changed mark, and a count by which players notice a change

    bool IsChanged() const { return changed_; }
    void SetChanged(bool changed) { changed_ = changed; }
    void Changed();
    uint32_t ChangeCount() const { return changeCount_; }

    // Files

    /// Replaces everything by a MIDI file's content. Nothing, and nothing changed, when it can't be read.
    std::optional<FileEnd> ReadFile(std::span<const uint8_t> data);
    std::vector<uint8_t> WriteFile(const FileOptions& options) const;

    // Copies

    /// Without clipboard, file image and undo steps.
    virtual std::shared_ptr<CMidiSequence> Copy() const;

    std::string name;                          // of a live recording
    std::vector<uint8_t> styleSection;         // CASM bytes behind the tracks of a loaded file
    bool cutShort = false;                     // that file was damaged, and a part of it is lost
    std::vector<uint8_t> image;                // built for saving
    std::unique_ptr<CMidiSequence> clipboard;  // what was cut or copied

    // Handed to every new sequence by the engine

    std::shared_ptr<UndoCopies> copies;                                        // which bounds all copies
    std::function<void(const std::shared_ptr<CMidiSequence>&)> styleReleased;  // an event let go of its style

    std::vector<std::shared_ptr<CMidiSequence>> Styles() const;  ///< loaded for events that stand here
    static int64_t Memory();                                     ///< bytes of all events of all sequences

protected:
    CMidiSequence(const CMidiSequence& other);
    CMidiSequence& operator=(const CMidiSequence&) = delete;

    /// Becomes like a copy taken earlier.
    virtual void Restore(const CMidiSequence& copy);
    virtual std::string_view ChannelCaption() const { return " Channel "; }

private:
    static constexpr uint32_t pageSize = 512;
    static constexpr int32_t stride = 128;
    struct Page {
        Page();
        Page(const Page& other);
        ~Page();

        std::array<CMidiEvent, pageSize> events;
        std::vector<std::pair<int32_t, DetailsPtr>> details;  // by id
    };
    struct Signpost {
        int32_t tick, id;
    };
    struct Saved {
        CMidiEvent event;
        DetailsPtr details;
    };
    struct UndoStep {
        std::string name;
        int32_t event;                             // whose further edits join it
        int32_t size;                              // of the store ahead of it
        std::unordered_map<int32_t, Saved> saved;  // records as they were
    };
    struct SignatureChange {
        TimeSignature signature;
        int32_t tick, bar;
    };
    /// All time signatures, and what they were worked out from.
    struct TimeMap {
        int32_t ticksPerQuarter = 0;
        TimeSignature signature;
        std::vector<SignatureChange> changes;
    };
    class NotePairs;

    // All writing goes through Own, which gives a page that a copy shares a page of its own, and what can be undone
    // through Edit, which saves the record first.
    Page& Own(int32_t id) {
        auto& page = pages_[uint32_t(id) / pageSize];
        if (page.use_count() > 1) page = std::allocate_shared<Page>(HugePages<Page>(), *page);
        return *page;
    }
    CMidiEvent& Write(int32_t id) { return Own(id).events[uint32_t(id) % pageSize]; }
    CMidiEvent& Edit(int32_t id) {
        if (!steps_.empty()) Save(id);
        CMidiEvent& event = Write(id);
        if (event.status == MetaType::TimeSignature) timeMap_.changes.clear();
        return event;
    }
    void Save(int32_t id);
    const DetailsPtr* FindDetails(int32_t id) const;
    void WriteDetails(int32_t id, DetailsPtr details);
    void SetDetails(int32_t id, DetailsPtr details);
    void ReleaseStyle(int32_t id);

    int32_t Append();
    int32_t AppendEvent(const CMidiEvent& event, DetailsPtr& details);
    int32_t NewRecord();
    void Free(int32_t id);
    void Link(int32_t id, int32_t previous);
    void Unlink(int32_t id);
    void NameStep(int32_t id);
    void UndoEvents();

    // Signposts shorten the search for a tick. One counts only while its event stands where it says.
    int32_t Find(int64_t tick, int32_t& walked) const;
    int32_t Place(int32_t tick);
    void SetSignposts(int32_t last, int32_t walked);
    void SetAllSignposts();
    bool Stands(const Signpost& post) const { return Holds(post.id) && At(post.id).ticks == post.tick; }

    const std::vector<SignatureChange>& Signatures() const;
    const SignatureChange& ChangeAt(int32_t tick) const;
    void SetResolution(int32_t ticksPerQuarter);

    std::vector<std::shared_ptr<Page>> pages_;
    std::vector<Signpost> signposts_;
    mutable TimeMap timeMap_;  // without changes until asked for
    // a deque: among thousands of steps a vector would hold up the edit that makes it grow
    std::deque<UndoStep> steps_;
    std::vector<std::shared_ptr<UndoCopy>> wholeSteps_;  // all older than the steps
    int32_t size_ = 0;
    int32_t microseconds_ = 0;  // exact length of a quarter note at the start, 0 when the tempo says it all
    bool recording_ = false;
    bool batch_ = false;
    bool changed_ = false;
    uint32_t changeCount_ = 0;
};

/// Ends its undo step when it goes.
class [[nodiscard]] CMidiSequence::Step {
public:
    Step(bool& recording, bool on) : recording_(recording), before_(recording) { recording = on; }
    ~Step() { recording_ = before_; }
    Step(const Step&) = delete;
    Step& operator=(const Step&) = delete;

private:
    bool& recording_;
    bool before_;
};
