#pragma once

#include <QSize>

#include "live/KeyAction.h"

class QWidget;

// The dialogs that give a live key another action. Each is modal, belongs to the live window and shows what the key
// does now when that is of its kind. True when it has stored an action: the key menu then shows the new labels.

bool ShowFunctionPicker(const KeyAction& key, QWidget& live);
bool ShowVoicePicker(const KeyAction& key, QWidget& live);
bool ShowChord(const KeyAction& key, QWidget& live);
bool ShowNotePicker(const KeyAction& key, QWidget& live);
bool ShowMidiMessage(const KeyAction& key, QWidget& live);

/// label: the room that the key has for its text, and the text's size, for a preview.
bool ShowPresetDefinition(const KeyAction& key, QWidget& live, QSize label, int textSize);

/// The stored sub-menu is the current menu afterwards; key.autoReturn tells whether it returns by itself.
bool ShowMenuDefinition(KeyAction& key, QWidget& live);
