#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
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
    int32_t marker = 0;                  // event that starts it
    std::array<CStyleTrack, 16> tracks;  // by the style's channels; the control area's have a destination only

    /// A part of that name without events. Kind Control when the name is none of a variation.
    explicit CStylePart(std::string_view partName);
};

/// What a style's events say of its tracks.
struct StyleFacts {
    struct Part {
        std::array<uint8_t, 16> chordDegrees{};  // of each track's notes
        uint16_t used = 0;                       // tracks with notes
        std::array<int8_t, 16> trackOf{};        // simple view: the track that stands for a channel, -1 none
        std::array<int8_t, 16> channelOf{};      // the channel for which a track stands, -1 none
        uint16_t alternates = 0;                 // tracks with notes that share their channel
    };
    std::vector<Part> parts;
    int32_t volume = 100, velocity = 100;            // means of the channels and of the notes
    bool hasDrumChannel = false;                     // some track plays on channel 9
    uint16_t articulated = 0;                        // tracks on which the velocity chooses the way of playing
    std::vector<std::pair<int32_t, int32_t>> banks;  // events that choose a sound of a rare bank: id, bank
    int32_t Bank(int32_t eventId) const noexcept;    ///< 0 for one that isn't listed
};

/// Banks that not every device has.
constexpr bool IsRareBank(int32_t msb) { return msb != 0 && msb != 64 && msb < 126; }

/// A style: a sequence with parts and tracks. Its undo copies have a ring of their own.
class CStyle : public CMidiSequence {
public:
    CStyle();  ///< empty: the control area, one bar long

    const std::vector<CStylePart>& Parts() const { return parts_; }
    const CStylePart& Part(int32_t part) const { return parts_[size_t(part)]; }
    bool HasPart(int32_t part) const { return part >= 0 && part < int32_t(parts_.size()); }

    /// A track's settings in a part; in the control area those of the first variation that uses it.
    const CStyleTrack& Track(int32_t part, int32_t track) const;

    int32_t PartNamed(std::string_view name) const;  ///< -1 none
    int32_t PartAt(int32_t tick) const;
    int32_t FirstTick(int32_t part) const { return Part(part).firstTick; }
    using CMidiSequence::LastTick;
    int32_t LastTick(int32_t part) const { return EndTick(part) - 1; }
    int32_t EndTick(int32_t part) const;

    /// The part with these letters, else that of the nearest first letter; -1 without any of the kind.
    int32_t BestPart(PartKind kind, int32_t letter, int32_t target = -1) const;

    /// The part that takes the place of another style's: the best one, else the first Main, else part 1, else 0.
    int32_t PartLike(const CStylePart& other) const;

    /// After an edit of events: parts follow their markers again.
    void Finish();

    void SetTrack(int32_t part, int32_t track, const CStyleTrack& settings);

    /// Worked out again when the style has changed. A copy brings its own, so players may ask it.
    const StyleFacts& Facts() const;

    /// Reads a style file; null when it is none.
    static std::shared_ptr<CStyle> Read(std::span<const uint8_t> data);
    std::vector<uint8_t> Write(std::string_view name) const;

    std::shared_ptr<CMidiSequence> Copy() const override;
    int32_t PartFirstTick(int32_t tick) const override { return FirstTick(PartAt(tick)); }
    int32_t PartLastTick(int32_t tick) const override { return LastTick(PartAt(tick)); }

private:
    CStyle(const CStyle&) = default;

    int32_t NextMarker(int32_t id) const;
    void PutOnBarLine(int32_t marker);
    int32_t LastUsedTick() const;
    void CutNotes();

    void BeginOnBars(int32_t end);
    bool ReadSections(std::span<const uint8_t> data);
    void ReadSegment(std::span<const uint8_t> data);
    void SetDefaults();
    void ShareDestinations();

    StyleFacts WorkOutFacts() const;
    void MapChannels(int32_t part, StyleFacts& facts) const;
    void MapControlArea(StyleFacts& facts) const;

    std::vector<CStylePart> parts_;
    std::vector<uint8_t> foreignSections_;  // of the file, for keyboards
    mutable std::shared_ptr<const StyleFacts> facts_;
    mutable uint32_t factsCount_ = 0;  // the change count for which they hold
};
