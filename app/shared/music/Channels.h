#pragma once

#include <array>
#include <cstdint>

/// What is in force on a MIDI channel at a bar: ids of events, 0 where there is none.
struct CSeqChannel {
    int32_t PatchEventId = 0;
    int32_t Events = 0;  // how many the channel has, note-offs aside
    int32_t ModEventId = 0;
    int32_t VolEventId = 0;
    int32_t PanEventId = 0;
    int32_t ReverbEventId = 0;
    int32_t ChorusEventId = 0;
    int32_t MsbEventId = 0;
    int32_t LsbEventId = 0;

    // What the user has turned while recording; -1 for nothing.
    int32_t ChorusRecordingValue = -1;
    int32_t ModRecordingValue = -1;
    int32_t PanRecordingValue = -1;
    int32_t ReverbRecordingValue = -1;
    int32_t VolRecordingValue = -1;
};

namespace GlobalStuff {

inline std::array<CSeqChannel, 16> SeqChannel;

/// The engine's slot of the song being edited or, in the style editor, of the style.
int32_t DefinedSeqId();

/// Finds out for SeqChannel what is in force at the end of a bar, counted from 1. In the style editor it is always the
/// start of the current variation, for which the control area counts, and no other variation.
void SequencerSetBar(int32_t bar);

/// Sends every channel what SeqChannel names, and default values for the rest. Sends nothing during a recording, which
/// would take it down, nor while the loop generator plays on its own instruments.
void SequencerSendChannels();

/// Both: due before a song plays from a bar.
void SendChannelsAt(int32_t bar);

/// The same for the song, also while the style editor is the current window.
void SendSongChannelsAt(int32_t bar);

/// Sends one record of SeqChannel alone, on the channel where it sounds.
void SendRow(int32_t row, int32_t channel);

void UnmuteAll();
void AllNotesOff();

}  // namespace GlobalStuff
