#include "style/NoteTable.h"

#include <algorithm>
#include <cstdlib>

#include "sequence/FileBuffer.h"

NoteTable::NoteTable() {
    for (size_t note = 0; note < entries.size(); ++note) entries[note].note = int32_t(note);
}

bool NoteTable::Read(std::span<const uint8_t> data) {
    if (data.size() < fileSize) return false;
    CFileBuffer file(data);
    file.Number();
    for (Entry& entry : entries) {
        entry.remove = file.Number() != 0;
        entry.note = file.Number();
        entry.velocity = file.Number();
    }
    return true;
}

std::vector<uint8_t> NoteTable::Write() const {
    const auto held = [](int32_t value) { return std::clamp<int32_t>(value, INT16_MIN, INT16_MAX); };
    CFileWriter file;
    file.Number(0);
    for (const Entry& entry : entries) {
        file.Number(entry.remove);
        file.Number(held(entry.note));
        file.Number(held(entry.velocity));
    }
    return file.Take();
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
        const int64_t velocity = event.value2, change = entry.velocity;
        const int64_t changed =
            change < 0 ? std::abs(velocity * (100 + change) / 100) : velocity + change * (127 - velocity) / 100;
        event.value1 = std::clamp(entry.note, 0, 127);
        event.value2 = int32_t(std::clamp<int64_t>(changed, 1, 127));
        sequence.Change(id, event);
    }
}
