#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>

#include "pickers/PatchName.h"
#include "shared/music/Channels.h"
#include "shared/program/Settings.h"

// What the channel strips change: whether a channel sounds, and the events of the song in force on it, which SeqChannel
// names. Every change is heard at once, also while the song plays.

inline constexpr int32_t drumChannel = 9;

/// A controller that every strip shows as a knob.
struct Knob {
    int32_t controller;
    const char* name;
    const char* logName;
    int32_t CSeqChannel::*eventId;
    int32_t CSeqChannel::*recordingValue;
    const int32_t* defaultValue;  // where the song has no event
};

inline constexpr std::array<Knob, 5> knobs{{
    {1, "modulation", "Mod", &CSeqChannel::ModEventId, &CSeqChannel::ModRecordingValue, &GlobalStuff::ctrlDefault1},
    {7, "volume", "Vol", &CSeqChannel::VolEventId, &CSeqChannel::VolRecordingValue, &GlobalStuff::ctrlDefault7},
    {10, "pan", "Pan", &CSeqChannel::PanEventId, &CSeqChannel::PanRecordingValue, &GlobalStuff::ctrlDefault10},
    {91, "reverb", "Reverb", &CSeqChannel::ReverbEventId, &CSeqChannel::ReverbRecordingValue,
     &GlobalStuff::ctrlDefault91},
    {93, "chorus", "Chorus", &CSeqChannel::ChorusEventId, &CSeqChannel::ChorusRecordingValue,
     &GlobalStuff::ctrlDefault93},
}};

/// The value of the knob's event, if it has one. An id that the song doesn't know is logged with the place.
std::optional<int32_t> EventValue(int32_t channel, const Knob& knob, const std::string& place);

/// Where a turn of the knob begins.
int32_t KnobValue(int32_t channel, const Knob& knob);

/// Changes the knob's event, or adds one at the start of the song. During a recording the value goes into the take, and
/// the song stays as it is.
void TurnKnob(int32_t channel, const Knob& knob, int32_t value);

/// Program and bank in force.
PatchNumbers PatchOf(int32_t channel);

/// Sets program and bank, at the start of the song where it has no program. Sends nothing.
void StorePatch(int32_t channel, const PatchNumbers& patch);

/// Sends a chosen sound; one without a bank leaves the bank that the instrument is in.
void SendPatch(int32_t channel, const PatchNumbers& patch);

/// Takes events out of the song, in one undo step: those of program and bank for a program.
void RemoveEvent(int32_t channel, int32_t CSeqChannel::*eventId);

void MuteChannel(int32_t channel, bool mute);

/// Mutes all other channels. When only this one sounds already, all sound again.
void SoloChannel(int32_t channel);
