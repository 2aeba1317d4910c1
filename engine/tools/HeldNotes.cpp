#include "tools/HeldNotes.h"

void HeldNotes::Strike(const Note& note) {
    EndIf([&](const Note& held) { return held.channel == note.channel && held.key == note.key; });
    if (count_ == notes_.size()) return;
    notes_[count_++] = note;
    output_.Send(MidiStatus::NoteOn | note.channel, note.key, note.velocity);
}

int64_t HeldNotes::NextEnd() const {
    int64_t next = open;
    for (size_t i = 0; i < count_; ++i) next = std::min(next, notes_[i].end);
    return next;
}

void HeldNotes::AddToTake() {
    for (size_t i = 0; i < count_; ++i)
        output_.Add(MidiStatus::NoteOn | notes_[i].channel, notes_[i].key, notes_[i].velocity);
}

void HeldNotes::SetChord(const CChord& chord) {
    const auto keyOf = [&](const Note& note) {
        return note.following ? note.following->Key(note.pattern, chord, 0) : note.key;
    };
    std::array<Note, 256> moving;
    const auto end = std::copy_if(notes_.begin(), notes_.begin() + ptrdiff_t(count_), moving.begin(),
                                  [&](const Note& note) { return keyOf(note) != note.key; });
    EndIf([&](const Note& note) { return keyOf(note) != note.key; });
    std::for_each(moving.begin(), end, [&](Note& note) {
        note.key = keyOf(note);
        Strike(note);
    });
}
