#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>

#include "style/StyleTrack.h"
#include "tools/LoopOutput.h"
#include "zephnumbers.h"

/// The notes that a player has struck and must end. A key is struck once at a time: a new note ends the one before.
/// Allocates nothing.
class HeldNotes {
public:
    enum class Player : uint8_t { Loop, Generator, Drum };
    static constexpr int64_t open = INT64_MAX;  // ends when the player says so

    struct Note {
        int32_t channel, key, velocity;
        int64_t end;  // tick
        Player player;
        int32_t pattern = 0;                     // key as it was written,
        const CStyleTrack* following = nullptr;  // and how that follows the chord, null not at all
    };

    explicit HeldNotes(LoopOutput& output) : output_(output) {}

    void Strike(const Note& note);
    void EndDue(int64_t tick) {
        EndIf([=](const Note& note) { return note.end <= tick; });
    }
    int64_t NextEnd() const;

    /// Notes that follow the chord move to their new keys.
    void SetChord(const CChord& chord);

    /// A take that begins now gets the notes that sound already.
    void AddToTake();

    template <class IsChosen>
    void EndIf(IsChosen isChosen) {
        const auto last = notes_.begin() + ptrdiff_t(count_);
        for (auto note = notes_.begin(); note != last; ++note)
            if (isChosen(*note)) output_.Send(MidiStatus::NoteOff | note->channel, note->key, 0);
        count_ = size_t(std::remove_if(notes_.begin(), last, isChosen) - notes_.begin());
    }

    template <class IsChosen>
    bool Has(IsChosen isChosen) const {
        return std::any_of(notes_.begin(), notes_.begin() + ptrdiff_t(count_), isChosen);
    }

private:
    LoopOutput& output_;
    std::array<Note, 256> notes_;
    size_t count_ = 0;
};
