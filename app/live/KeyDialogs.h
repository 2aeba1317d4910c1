#pragma once

#include <QByteArray>
#include <QSize>
#include <QString>
#include <cstdint>

class QWidget;

/// What a key of the live window does, as the engine held it when the key menu was opened.
struct KeyAction {
    int32_t SelectedKey = 0;  // 0 to 127, in the current menu
    int32_t type1 = 0;        // 0 none, 1 function, 2 voice, 3 chord, 4 note, 5 MIDI messages, 6 preset, 7 sub-menu
    int32_t func = 0;
    int32_t voice = 0;
    int32_t note = 0;
    int32_t chordNote = -1;
    int32_t chordType = 0;
    int32_t chordBass = -1;
    int32_t menu = 0;
    int32_t autoReturn = 0;
    int32_t paste = 0;  // type of the action on the key clipboard, 0 when it is empty
    QString KeyLabel;
    QString KeyDescription;
    QByteArray MidiDataDown;
    QByteArray MidiDataUp;

    QSize LabelSize;  // of the key's label in the live window, for a preview of it
    int TextSize = 13;
};

// The dialogs that give a key another action. Each is modal, belongs to the live window and shows what the key does now
// when that is of its kind. True when it has stored an action: the key menu then shows the new labels.

bool ShowFunctionPicker(const KeyAction& key, QWidget& live);
bool ShowVoicePicker(const KeyAction& key, QWidget& live);
bool ShowPresetDefinition(const KeyAction& key, QWidget& live);
bool ShowMenuDefinition(const KeyAction& key, QWidget& live);
bool ShowChord(const KeyAction& key, QWidget& live);
bool ShowNotePicker(const KeyAction& key, QWidget& live);
bool ShowMidiMessage(const KeyAction& key, QWidget& live);
