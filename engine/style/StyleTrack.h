#pragma once

#include <cstdint>
#include <string>

#include "chords/Chord.h"
#include "zephnumbers.h"

/// How one track of a part follows the chord.
struct CStyleTrack {
    static constexpr uint64_t allTypes = 0x3FFFFFFFFULL;

    enum Rule { RootTransposed, RootFixed };                                 // ntr
    enum Type { Bypass, Melody, Chord, Bass, MelodicMinor, HarmonicMinor };  // ntt
    enum Retrigger { Stop, PitchShift, PitchShiftToRoot, Restart, RestartToRoot };

    int32_t destination = -1;  // channel 0 to 15 on which it plays, -1 when the part doesn't use it
    std::string name;
    int32_t editable = 1;       // as in the file: 1 a keyboard may not edit it
    uint16_t roots = 0x0FFF;    // bit r: plays on chord root r
    uint64_t types = allTypes;  // bit t: plays on chord type t
    bool drum = false;
    int32_t sourceRoot = 0, sourceType = 2;  // the chord that it was recorded on
    int32_t ntr = RootTransposed;
    int32_t ntt = Chord;
    int32_t highKey = 6;  // the highest root; above it the track plays an octave lower
    int32_t lowNote = 0, highNote = 127;
    int32_t retrigger = Stop;  // what its sounding notes do when the chord changes

    /// The settings of track t, or of a track with this destination, when nothing says otherwise.
    static CStyleTrack Default(int32_t track);
    static CStyleTrack ForDestination(int32_t destination);

    bool operator==(const CStyleTrack&) const = default;

    /// Whether it plays on a chord. Without one only drums do.
    bool Plays(const CChord& chord) const noexcept;

    /// The chord types as files have them, in 40 bits: the bit above them says that the track plays without a chord.
    uint64_t ChordMute() const noexcept { return types | uint64_t{drum} << CChord::types; }

    /// Whether it plays on every chord.
    bool IsFullyOpen() const noexcept { return (roots & 0x0FFF) == 0x0FFF && types == allTypes; }

    /// Whether its notes stay what they are on every chord.
    bool IsFixed() const noexcept { return ntr == RootFixed && ntt == Bypass; }

    /// The bit of the source chord's degree 1, 3, 5 or 7 that a pattern note is, 0 for any other. The bits of all notes
    /// that the track has in a part are its chord degrees: the voices of its chord.
    uint8_t ChordDegree(int32_t note) const noexcept;

    /// The key that a pattern note becomes over a chord. Without a chord it stays.
    int32_t Key(int32_t note, const CChord& chord, uint8_t chordDegrees) const noexcept;

    /// A key held within the track's limits by octaves.
    int32_t Limited(int32_t key) const noexcept;
};

/// The key of a pitch class that is nearest to another key: a move of -6 to 5.
int32_t NearestKey(int32_t pitch, int32_t key) noexcept;

/// A setting that the style editor changes by its number, or what it does with all of them.
struct TrackField {
    int32_t code;
    std::string_view action;                 // as the undo step says it
    int32_t CStyleTrack::*number = nullptr;  // null when it is none
    int32_t lowest = INT32_MIN, highest = INT32_MAX;

    bool Allows(int32_t value) const { return value >= lowest && value <= highest; }
    void Set(CStyleTrack& track, int32_t value, std::string_view text) const;
};

/// Null for a number that stands for nothing.
const TrackField* FindTrackField(int32_t code);
