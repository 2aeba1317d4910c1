#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "sequence/MidiEvent.h"
#include "views/Box.h"

/// What the piano roll shows of a sequence, and how.
struct RollView {
    int32_t channel = -1;  // 0 to 15; below 0 all
    int32_t leftTick = 0;
    int32_t lowestNote = 0;
    int32_t beatWidth = 1, rowHeight = 1;  // pixels of a quarter note and of a key
    int32_t width = 0, height = 0;         // of the canvas
};

/// The piano roll: beats and notes in view, and the mouse on them. Every call gets the sequence that was laid out last.
class CPianoRoll {
public:
    struct Beat {
        int32_t bar, beat, x, tick;
    };
    struct Note {
        int32_t id, start, end;
        Box box;
    };

    void Prepare(const CMidiSequence& sequence, const RollView& view);

    const std::vector<Beat>& Beats() const { return beats_; }
    const std::vector<Note>& Notes() const { return notes_; }  ///< in the order in which they begin
    bool IsHeld(const Note& note) const { return held_ && held_->id == note.id; }

    /// The topmost note at a point, -1 none.
    int32_t NoteAt(int32_t x, int32_t y) const;

    /// What a drag does that begins on a note.
    RollZone::Code ZoneAt(int32_t note, int32_t x) const;

    // The mouse

    void SetGrid(const CMidiSequence& sequence, int32_t code);  ///< 0 none, 1 quarters, 2 their triplets, up to 8

    /// Takes hold of the note at a point. It follows Drag until Release; the whole drag is one undo step.
    void Take(const CMidiSequence& sequence, int32_t x, int32_t y);
    void Drag(CMidiSequence& sequence, int32_t x, int32_t y);
    bool Holds() const { return held_.has_value(); }

    /// The note at a point, which is to sound until Release.
    std::optional<CMidiEvent> Listen(const CMidiSequence& sequence, int32_t x, int32_t y);

    /// Lets go of the note that the mouse holds, and returns the one that is to end.
    std::optional<CMidiEvent> Release();

    void Insert(CMidiSequence& sequence, int32_t x, int32_t y, int32_t channel, int32_t velocity, int32_t length);
    void Delete(CMidiSequence& sequence, int32_t x, int32_t y);

    // Playing

    /// Whether it's time to turn the page, and the next note that has begun: each comes once, in their order.
    bool IsOver(const CMidiSequence& sequence, int64_t tick) const;
    std::optional<int32_t> NextBegun(const CMidiSequence& sequence, int64_t tick);

private:
    struct Held {
        int32_t id;
        RollZone::Code zone;
        int32_t x;                // of the press
        int32_t start, end, key;  // as they were then
        Box box;
    };

    int64_t TicksAcross(const CMidiSequence& sequence, int64_t pixels) const;
    int32_t Snapped(int64_t tick) const;

    RollView view_;
    std::vector<Beat> beats_;
    std::vector<Note> notes_;
    std::optional<Held> held_;
    std::optional<CMidiEvent> sounding_;
    int32_t step_ = 0;  // of the grid in ticks, 0 none
    size_t begun_ = 0;  // notes that NextBegun has passed
};
