#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "chords/Chord.h"
#include "sequence/MidiSequence.h"
#include "style/StyleTrack.h"

enum class PartKind { Control = -1, Main, Fill, Intro, Ending, Break };

/// A variation. Part 0 of every style is the control area with the initial settings.
struct CStylePart {
    std::string name;
    PartKind kind = PartKind::Control;
    int32_t letter = -1, target = -1;  // A to D = 0 to 3; a fill or break leads to its target
    int32_t firstTick = 0;
    int32_t bars = 1;
    int32_t marker = 0;  // event that starts it
    std::array<CStyleTrack, 16> tracks;
};

/// A channel message of a pattern as it sounds over a chord.
struct StyleMessage {
    int32_t status, data1, data2;
    bool drums;           // the live transposition leaves it alone
    int32_t muteChannel;  // whose mute flag counts
};

/// A style: a sequence with parts and tracks. Its undo copies have a ring of their own.
class CStyle : public CMidiSequence {
public:
    CStyle();

    const std::vector<CStylePart>& Parts() const { return parts_; }
    int32_t PartNamed(std::string_view name) const;  ///< -1 none
    int32_t PartAt(int32_t tick) const;
    int32_t BestPart(PartKind kind, int32_t letter,
                     int32_t target = -1) const;  ///< that one, else the nearest; -1 none of the kind
    int32_t FirstTick(int32_t part) const;
    int32_t LastTick(int32_t part) const;

    /// After an edit: parts follow their markers again, derived values are computed.
    void Finish();

    /// One event over one chord, without memory. False when it is silent. Allocates nothing.
    bool Message(int32_t eventId, const CChord& chord, StyleMessage& message) const noexcept;

    bool ReadFile(std::span<const uint8_t> data);
    std::shared_ptr<CMidiSequence> Copy() const override;
    int32_t PartFirstTick(int32_t tick) const override { return FirstTick(PartAt(tick)); }
    int32_t PartLastTick(int32_t tick) const override { return LastTick(PartAt(tick)); }

private:
    std::vector<CStylePart> parts_;
};
