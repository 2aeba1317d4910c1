#include "interface/Export.h"
#include "tools/Accompaniment.h"
#include "tools/Harmony.h"
#include "zephnumbers.h"

// The accompaniment and harmony of a song, built from its styles, chords and multi-voices. The program saves the undo
// step.

namespace {

/// Styles have no accompaniment.
template <class Body>
void EditSong(const char* name, int32_t slot, Body body) {
    if (!SequenceSlot::IsStyle(slot)) EditSlot(name, slot, body);
}

}  // namespace

void AccompDeleteSequence(int32_t slot) { EditSong("AccompDeleteSequence", slot, RemoveAccompaniment); }

void AccompCreateSequence(int32_t slot) {
    EditSong("AccompCreateSequence", slot, [](CMidiSequence& song) {
        zephSeq->live.SwitchAccompanimentOn();
        BuildAccompaniment(song, zephSeq->preferences.style);
    });
}

void HarmonyDeleteSequence(int32_t slot) {
    EditSong("HarmonyDeleteSequence", slot,
             [](CMidiSequence& song) { RemoveHarmony(song, zephSeq->live.Melody().Voices()); });
}

void HarmonyCreateSequence(int32_t slot) {
    EditSong("HarmonyCreateSequence", slot, [](CMidiSequence& song) {
        BuildHarmony(song, zephSeq->live.Melody().Voices(), zephSeq->preferences.style,
                     zephSeq->preferences.live.harmonyPercent);
    });
}
