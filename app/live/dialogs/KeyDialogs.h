#pragma once

#include "live/keys/KeyAction.h"

class Live;

// The dialogs that give a live key another action. Each is modal, belongs to the live window and shows what the key
// does now when that is of its kind. True when it has stored an action: the key menu then shows the new labels.

bool ShowFunctionPicker(KeyAction& key, Live& live);
bool ShowVoicePicker(KeyAction& key, Live& live);
bool ShowPresetDefinition(KeyAction& key, Live& live);
bool ShowChord(KeyAction& key, Live& live);
bool ShowNotePicker(KeyAction& key, Live& live);
bool ShowMidiMessage(KeyAction& key, Live& live);

/// The stored sub-menu is the current menu afterwards; key.autoReturn then tells whether it returns by itself.
bool ShowMenuDefinition(KeyAction& key, Live& live);
