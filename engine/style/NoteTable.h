#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <span>
#include <vector>

#include "sequence/FileBuffer.h"
#include "sequence/MidiSequence.h"

/// A value from 0 to 127, brought nearer to 127 by some percent, or below 0 nearer to 0; beyond either for more than
/// 100.
int64_t Increased(int32_t value, int32_t percent);

/// The file of a conversion table: its entries behind a number without meaning. Reading gives false, and changes
/// nothing, for a file of another size: nothing else tells a foreign one.
template <class Table>
bool ReadTable(std::span<const uint8_t> data, Table& table) {
    if (data.size() != Table::fileSize) return false;
    CFileBuffer file(data);
    file.Number();
    table.Read(file);
    return true;
}
template <class Table>
std::vector<uint8_t> WriteTable(const Table& table) {
    CFileWriter file;
    file.Number(0);
    table.Write(file);
    return file.Take();
}

/// Turns drum notes of one kit into those of another: each note gets another key and velocity, or goes.
struct NoteTable {
    struct Entry {
        int32_t note = 0;
        int32_t velocity = 0;  // change in percent
        bool remove = false;
    };
    std::array<Entry, 128> entries;

    NoteTable();  ///< changes nothing

    static constexpr size_t fileSize = 770;
    void Read(CFileBuffer& file);
    void Write(CFileWriter& file) const;

    /// Converts the chosen notes of a sequence, each once.
    void Convert(CMidiSequence& sequence, const std::function<bool(const CMidiEvent& noteOn)>& isChosen) const;
};
