#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <random>
#include <set>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "chords/Chord.h"
#include "sequence/BarEdits.h"
#include "sequence/MidiSequence.h"
#include "style/StyleTrack.h"
#include "zephnumbers.h"

/// A variation. Part 0 of every style is the control area with the initial settings.
struct CStylePart {
    std::string name;
    PartKind::Code kind = PartKind::Control;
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
        uint16_t pitched = 0;                    // those of them that play more than string noises
        std::array<int32_t, 16> trackOf{};       // simple view: the track that stands for a channel, -1 none
        std::array<int32_t, 16> channelOf{};     // the channel for which a track stands, -1 none
        uint16_t alternates = 0;                 // tracks with notes that share their channel
    };
    std::vector<Part> parts;
    double volume = 100, velocity = 100;  // means of the channels and of the notes
    bool hasDrumChannel = false;          // some track plays on channel 9
    uint16_t tracksWithEvents = 0;
    std::array<int32_t, 16> startBanks{}, startPrograms{};  // of the tracks, as the control area sets them
    std::vector<std::pair<int32_t, int32_t>> banks;         // events that choose a sound of a rare bank: id, bank
    int32_t Bank(int32_t eventId) const noexcept;           ///< 0 for one that isn't listed
};

/// The ticks of a quarter note in which styles are played, whatever their own resolution.
constexpr int32_t playerQuarter = 480;

/// From here up, the guitars and basses of keyboards have the noises of strings.
constexpr int32_t firstNoiseKey = 96;

/// Banks that not every device has.
constexpr bool IsRareBank(int32_t msb) { return msb != 0 && msb != 64 && msb < 126; }

/// A style: a sequence with parts and tracks.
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
    int32_t LastTick(int32_t part) const { return EndTick(part) - 1; }
    int32_t EndTick(int32_t part) const;

    /// The part with these letters, else that of the nearest first letter; -1 without any of the kind.
    int32_t BestPart(PartKind::Code kind, int32_t letter, int32_t target = -1) const;

    /// The part that takes the place of another style's: the best one, else the first Main, else part 1, else 0.
    int32_t PartLike(const CStylePart& other) const;

    /// Worked out again when the style has changed. A copy brings its own, so players may ask it.
    const StyleFacts& Facts() const;

    /// After an edit of events: parts follow their markers again, and notes end within their part.
    void Finish();

    // Files

    /// A part has too many bars, or all together have more ticks than can be counted: no file could bring it back.
    bool IsTooLong() const;

    /// Reads a style file; null when it is none.
    static std::shared_ptr<CStyle> Read(std::span<const uint8_t> data);
    std::vector<uint8_t> Write(std::string_view name) const;

    // Editing parts. Part numbers from 1, the control area can't be changed here. No undo step.

    /// Longer: new bars at the end, empty or with copies of the old ones. Shorter: bars go at the end or at the start.
    void SetBars(int32_t part, int32_t bars, bool fill, bool fromStart);

    /// A new part at the end, with the tracks and, when asked for, the events of a source; part 0 for neither. The
    /// source's length with `bars` 0.
    void AddPart(std::string_view name, int32_t bars, int32_t source, bool copyEvents, bool fill);
    void DeletePart(int32_t part);

    /// Says whether an event is taken over, and may change it on its way.
    using Transfer = std::function<bool(CMidiEvent&)>;

    /// Copies the events of some bars, but markers, to a place in this style, bar by bar: beats keep their number, also
    /// when the bars are longer there. What lies behind the last tick is left out, and so is what isn't taken.
    void CopyBars(const CMidiSequence& from, int32_t fromBar, int32_t bars, int32_t toBar, int32_t last,
                  const Transfer& take);

    void SetVelocity(int32_t part, int32_t track, VelocityMode::Code change, int32_t value, UpdateScope::Code scope,
                     std::mt19937& random);  ///< track -1 for all

    // Parts and tracks of another style; with undo step

    /// The control area stays, is replaced, or both styles' settings go to the parts that need them.
    void ImportPart(const CStyle& source, int32_t sourcePart, int32_t part, ImportAction::Code settings, bool tempo);
    void ImportTrack(const CStyle& source, int32_t sourcePart, int32_t sourceTrack, int32_t part, int32_t track,
                     ImportAction::Code settings, bool copySettings, bool clearFirst, bool fill);

    // Tracks

    void SetTrack(int32_t part, int32_t track, const CStyleTrack& settings);

    /// Changes one setting in all parts of a scope, with undo step. False, and nothing changed, for what can't be.
    bool UpdateTrack(int32_t part, int32_t track, int32_t field, int32_t value, UpdateScope::Code scope,
                     std::string_view text);

    /// " (Variation Main A, Track 10)": where an undo step has changed something.
    std::string ScopeText(int32_t part, int32_t track, UpdateScope::Code scope = UpdateScope::Part) const;

    /// Gives a channel without a track in the control area one, -1 when all are taken.
    int32_t NewSimpleTrack(int32_t channel);

    /// Leaves one track for each channel, which plays on every chord. With undo step.
    void Simplify();

    /// The other tracks of a channel get the instrument of the one that stands for it. Joins the last undo step.
    void SyncAlternates(int32_t channel);

    /// Moves a part's track into an empty sequence, on the channel where it plays, and back.
    void ExtractTrack(int32_t part, int32_t track, CMidiSequence& sequence);
    void InsertTrack(int32_t part, int32_t track, const CMidiSequence& sequence);

    // As a sequence

    std::shared_ptr<CMidiSequence> Copy() const override;
    int32_t PartFirstTick(int32_t tick) const override { return FirstTick(PartAt(tick)); }
    int32_t PartLastTick(int32_t tick) const override { return LastTick(PartAt(tick)); }
    void MarkerChanged(int32_t id, std::string_view oldText) override;
    void SetSignature(TimeSignature signature, int32_t ticksPerQuarter) override;  ///< another one empties the style

    /// One copy for equal edits in a row, none while a batch is open.
    void SaveCopy(std::string_view edit) override;
    bool Undo() override;

protected:
    void Restore(const CMidiSequence& copy) override;
    std::string_view ChannelCaption() const override { return " Track "; }

private:
    CStyle(const CStyle&) = default;

    int32_t NextMarker(int32_t id) const;
    void FindParts();
    void MatchParts(const std::vector<int32_t>& markers);
    void PutOnBarLine(int32_t marker);
    int32_t LastUsedTick() const;
    void CutNotes();

    StyleFacts WorkOutFacts() const;
    void MapChannels(int32_t part, StyleFacts& facts) const;
    void MapControlArea(StyleFacts& facts) const;

    void BeginOnBars(int64_t end);
    bool ReadSections(std::span<const uint8_t> data);
    void ReadSegment(std::span<const uint8_t> data, std::set<const CStylePart*>& settled);
    void SetDefaults();
    void ShareDestinations();

    void CopyPart(const CStyle& from, int32_t source, int32_t part, bool repeat, const Transfer& take);
    void SettleInPart(const CStyle& from, int32_t part, const Transfer& take);
    void RemoveFromPart(int32_t part, const EventFilter& takes);
    void SpreadSettings(const CStyle& from, int32_t part, const Transfer& takeThere, const EventFilter& take);

    bool IsInScope(int32_t other, int32_t part, UpdateScope::Code scope) const;
    void SetDefault(int32_t part, int32_t track);
    void ClearTrack(int32_t part, int32_t track);
    void CopySettings(int32_t model, int32_t track);

    std::vector<CStylePart> parts_;
    std::vector<CStylePart> dropped_;       // whose markers went; undo may bring them back
    std::vector<uint8_t> foreignSections_;  // of the file, for keyboards
    mutable std::shared_ptr<const StyleFacts> facts_;
    mutable uint32_t factsCount_ = 0;  // the change count for which they hold
};
