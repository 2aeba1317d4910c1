#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "sequence/MidiSequence.h"

// How what no MIDI event has, chords and styles among it, is written into MIDI files. Two forms: meta events that only
// sequencers show which know them, or markers, which survive every other sequencer.

/// An event with the text that belongs to it.
struct SongDataEvent {
    int16_t status;
    int32_t value1, value2, value3;
    std::string_view text;
};

/// First byte of the sequencer-specific meta events that hold song data: one that no manufacturer has.
constexpr uint8_t songDataId = 0x7D;

/// "ZS:part,0,0,0,Main B"; empty for a status that is no song data.
std::string SongDataText(const CMidiEvent& event, std::string_view text);

/// Nothing when the text has any other form.
std::optional<SongDataEvent> ReadSongData(std::string_view text);

/// The chord as the bytes of a sequencer-specific meta event, in the form that keyboards use.
std::string XfChord(const CMidiEvent& event);
std::optional<SongDataEvent> ReadXfChord(std::span<const uint8_t> bytes);

/// "F0 7E 7F 09 01 F7 " and back. Reading drops blanks, takes any other character for a 0 and fills an odd count.
std::string HexText(std::span<const uint8_t> bytes);
std::string HexBytes(std::string_view text);
