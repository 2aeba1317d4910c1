#include "live/dialogs/KeyDialogs.h"

#include "live/Live.h"
#include "pickers/ChordPicker.h"

bool ShowChord(KeyAction& key, Live& live) {
    const bool hasChord = key.type1 == KeyActionType::Chord;
    KeyAction action{.SelectedKey = key.SelectedKey,
                     .type1 = KeyActionType::Chord,
                     .chordNote = hasChord ? key.chordNote : 0,
                     .chordType = hasChord ? key.chordType : 0,
                     .chordBass = hasChord ? key.chordBass : -1};
    if (!PickChord(action.chordNote, action.chordType, action.chordBass, &live)) return false;
    StoreKeyAction(action);
    key = action;
    return true;
}
