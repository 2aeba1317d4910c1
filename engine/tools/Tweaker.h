#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "sequence/FileBuffer.h"
#include "sequence/MidiSequence.h"
#include "style/NoteTable.h"

/// What becomes of each controller.
struct ControllerTable {
    struct Entry {
        int32_t value = 0;  // change in percent
        bool remove = false;
    };
    std::array<Entry, 128> entries;

    static constexpr size_t fileSize = 514;
    void Read(CFileBuffer& file);
    void Write(CFileWriter& file) const;
};

/// Selects events by their channel or instrument and says what to do with them. Values may be anything; what makes no
/// sense changes nothing.
struct CTweakerChannelRule {
    enum Kind : int32_t { ByChannel = 1, ByInstrument };
    enum Outside : int32_t { Delete = 1, MoveByOctaves };

    bool deleted = false;
    int32_t kind = ByChannel, channel = 0;
    int32_t patch = -1, bankMsb = -1, bankLsb = -1;                            // -1 any
    int32_t newChannel = -1, newPatch = -1, newBankMsb = -1, newBankLsb = -1;  // -1 as it is
    int32_t lowKey = 0, highKey = 127, outside = Delete;                       // of that range
    NoteTable notes;
    ControllerTable controllers;

    /// The numbers, in the order of files and calls.
    static auto Fields(auto& rule) {
        return std::array{&rule.kind,       &rule.channel,    &rule.patch,    &rule.bankMsb,
                          &rule.bankLsb,    &rule.newChannel, &rule.newPatch, &rule.newBankMsb,
                          &rule.newBankLsb, &rule.lowKey,     &rule.highKey,  &rule.outside};
    }
};

/// A scheme that converts songs and styles for other instruments.
struct CTweaker {
    std::string comment;
    std::array<std::string, 5> filters;  // system exclusive messages that begin so are removed
    std::vector<CTweakerChannelRule> rules = std::vector<CTweakerChannelRule>(1);  // deleted ones keep their place

    void SetFilter(size_t filter, std::string_view text);  ///< in the form of messages: "F0 43 "

    /// All rules select by what was there before; each works on the result of those before it. No undo step.
    void Convert(CMidiSequence& sequence) const;

    /// Nothing when the file ends before or behind its last rule, as a foreign one does.
    static std::optional<CTweaker> Read(std::span<const uint8_t> data);
    std::vector<uint8_t> Write() const;
};
