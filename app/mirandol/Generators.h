#pragma once

#include <QString>
#include <bitset>
#include <cstdint>
#include <vector>

#include "zephnumbers.h"

// What the loop generator can play, as the engine holds it and as the pop-ups name it.

/// How likely a generator plays at each bar, beat and tick: 0 never to 8 always.
struct Frequencies {
    int32_t bar = 0, beat = 0, tick = 0;
};

/// A note generator; as it stands here, a new one.
struct NoteDefinition {
    int32_t program = 0, msb = 0, lsb = 0;
    int32_t type = GeneratorType::Arpeggio, subtype = ArpeggioType::AtRandom;
    int32_t lowestNote = 36, highestNote = 72;
    Frequencies frequencies{.beat = 5};
    int32_t volume = 90, velocity = 90;
};

NoteDefinition DefinitionOfChannel(int32_t channel);
void SetDefinitionOfChannel(int32_t channel, const NoteDefinition& definition);
void AddDefinition(const NoteDefinition& definition);

/// A percussion generator; as it stands here, a new one.
struct PercussionDefinition {
    int32_t id = LoopChoice::Nothing;
    int32_t drumNote = 42;
    Frequencies frequencies{.beat = 5};
    int32_t velocity = 90;
};

PercussionDefinition DefinitionOfSlot(int32_t slot);
void SetDefinitionOfSlot(int32_t slot, const PercussionDefinition& definition);
void AddDefinition(const PercussionDefinition& definition);

/// A row of a pop-up.
struct PopUpEntry {
    QString text;
    int32_t identifier = LoopChoice::Nothing;  // a LoopChoice, or the id of a percussion generator
    std::bitset<16> channels = 0xFFFF;         // that are offered it
};

/// "None", the note generators, then the loops; each kind sorted by its texts.
std::vector<PopUpEntry> InstrumentEntries();

/// "None", then the percussion generators, sorted.
std::vector<PopUpEntry> PercussionEntries();

constexpr int32_t noVolume = -1;

/// The volume that comes with the channel's loop or note generator; noVolume when it has neither.
int32_t VolumeOfChannel(int32_t channel);
