#include "style/NoteTable.h"

#include <algorithm>
#include <cstdlib>

int64_t Increased(int32_t value, int32_t percent) {
    const int64_t change = percent;
    return change < 0 ? value * (100 + change) / 100 : value + (127 - value) * change / 100;
}

NoteTable::NoteTable() {
    for (size_t note = 0; note < entries.size(); ++note) entries[note].note = int32_t(note);
}

void NoteTable::Read(CFileBuffer& file) {
    for (Entry& entry : entries) {
        entry.remove = file.Number() != 0;
        entry.note = file.Number();
        entry.velocity = file.Number();
    }
}

void NoteTable::Write(CFileWriter& file) const {
    for (const Entry& entry : entries) {
        file.Number(entry.remove);
        file.HeldNumber(entry.note);
        file.HeldNumber(entry.velocity);
    }
}

void NoteTable::Convert(CMidiSequence& sequence, const std::function<bool(const CMidiEvent&)>& isChosen) const {
    for (int32_t id = sequence.First(), next; id; id = next) {
        next = sequence.Next(id);
        CMidiEvent event = sequence.At(id);
        if (!IsNoteOn(event.status) || !isChosen(event)) continue;
        if (next == event.partner) next = sequence.Next(next);
        const Entry& entry = entries[size_t(event.value1 & 127)];
        if (entry.remove) {
            sequence.Remove(id);
            continue;
        }
        const int64_t changed = std::abs(Increased(event.value2, entry.velocity));
        event.value1 = std::clamp(entry.note, 0, 127);
        event.value2 = int32_t(std::clamp<int64_t>(changed, 1, 127));
        sequence.Change(id, event);
    }
}
