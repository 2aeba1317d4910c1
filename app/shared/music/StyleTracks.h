#pragma once

#include <QByteArray>
#include <array>
#include <cstdint>

/// A copy of the settings of one style track, read from the engine and written back.
struct CTrack {
    static constexpr int32_t roots = 12, chordTypes = 34;

    int32_t StyleId = 0;  // the style's slot
    int32_t PartNr = 0;   // the variation; 0 is the control area
    int32_t TrackNr = 0;  // 0 to 15

    QByteArray Name;  // up to 31 bytes
    bool Editable = false;
    std::array<bool, roots> NoteMute{};        // true: plays on chords with this root
    std::array<bool, chordTypes> ChordMute{};  // true: plays on chords of this type
    int32_t ChordNote = -1;                    // the chord in which it was recorded
    int32_t ChordType = -1;
    int32_t Ntr = -1;
    int32_t Ntt = -1;
    int32_t HighKey = -1;
    int32_t NoteLowLimit = -1;
    int32_t NoteHighLimit = -1;
    int32_t RetriggerRule = -1;
    int32_t DestChan = -1;  // 0 to 15; -1: the track is not in use
    bool DrumTrack = false;

    void GetTrack(int32_t style, int32_t part, int32_t track);

    /// Makes no undo step.
    void SetTrack() const;
};

namespace GlobalStuff {

inline constexpr int32_t controlArea = 0;        // the part with the initial settings
inline constexpr int32_t firstStyleChannel = 8;  // keyboards play styles on the channels from here up

/// The variation that the style editor shows. The editor keeps it up to date.
struct CEditedPart {
    int32_t PartNr = 1;      // 0: the style has no variation
    int32_t TrackNr = 0;     // its track being edited, or channel in the simple view
    int32_t PartOffset = 0;  // in bars from the start of the style
    int32_t PartLength = 0;  // in bars
    bool bSimple = false;    // one row a channel instead of one a track
};
inline CEditedPart EditedPart;

/// False when the style editor shows no variation; the user is told.
bool HasVariation();

/// False when a variation can't have so many bars; the user is told.
bool MayHaveBars(int32_t bars);
void TellStyleTooLong();

/// Gives a track that is not in use the default settings.
void StyleTrackDefault(int32_t style, int32_t part, int32_t track);

// In the style editor's simple view a row is a channel, for which one of the part's tracks stands. Part -1 is the
// variation that the editor shows. Everywhere else rows are tracks, and both functions give back their argument.

/// The track that stands for a channel, or -1.
int32_t SimpleChanToTrack(int32_t part, int32_t channel);

/// The channel on which a track is shown, or -1.
int32_t SimpleTrackToChan(int32_t part, int32_t track);

/// The track that plays a row in the variation that the editor shows. Without one its TrackNr is -1.
CTrack SettingsOfRow(int32_t row);

/// Whether several tracks share the row's channel, each for some chords.
bool IsAlternate(int32_t row);

/// False for such a row, whose events can't be edited; the user is told.
bool MayEditEvents(int32_t row);

/// The track that plays a row in a part, for every engine call that takes a track. A channel without one gets one,
/// with the default settings, so call it inside EditStyle. -1 when none is left.
int32_t TrackOfRow(int32_t part, int32_t row);

}  // namespace GlobalStuff
