#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>

#include "pickers/PatchName.h"
#include "shared/music/Channels.h"
#include "shared/program/Settings.h"
#include "views/strips/StripsHost.h"
#include "zephnumbers.h"

// What the channel strips change: the events of the song or style that are in force in a row, which SeqChannel names.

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
    {ControllerNumber::Modulation, "modulation", "Mod", &CSeqChannel::ModEventId, &CSeqChannel::ModRecordingValue,
     &GlobalStuff::ctrlDefault1},
    {ControllerNumber::Volume, "volume", "Vol", &CSeqChannel::VolEventId, &CSeqChannel::VolRecordingValue,
     &GlobalStuff::ctrlDefault7},
    {ControllerNumber::Pan, "pan", "Pan", &CSeqChannel::PanEventId, &CSeqChannel::PanRecordingValue,
     &GlobalStuff::ctrlDefault10},
    {ControllerNumber::Reverb, "reverb", "Reverb", &CSeqChannel::ReverbEventId, &CSeqChannel::ReverbRecordingValue,
     &GlobalStuff::ctrlDefault91},
    {ControllerNumber::Chorus, "chorus", "Chorus", &CSeqChannel::ChorusEventId, &CSeqChannel::ChorusRecordingValue,
     &GlobalStuff::ctrlDefault93},
}};

/// The value of the knob's event, if it has one. An id that the song doesn't know is logged with the place.
std::optional<int32_t> EventValue(int32_t channel, const Knob& knob, const std::string& place);

/// Where a turn of the knob begins.
int32_t KnobValue(int32_t channel, const Knob& knob);

/// Changes the knob's event, or adds one. Sends nothing. While the song records, only the knob keeps the value.
void StoreKnob(int32_t channel, NewEventPlace place, const Knob& knob, int32_t value);

/// Program and bank in force.
PatchNumbers PatchOf(int32_t channel);

/// Sets program and bank; the place is for a row without a program. Sends nothing.
void StorePatch(int32_t channel, NewEventPlace place, const PatchNumbers& patch);

/// Sends a chosen sound; one without a bank leaves the bank that the instrument is in.
void SendPatch(int32_t channel, const PatchNumbers& patch);

/// Takes events out, in one undo step: those of program and bank for a program. False when there was none.
bool RemoveEvent(int32_t channel, int32_t CSeqChannel::*eventId);
