#pragma once

#include <QByteArray>
#include <QString>
#include <cstdint>

#include "zephnumbers.h"

/// What a live key does.
struct KeyAction {
    int32_t SelectedKey = 0;  // 0 to 127, in the current menu
    int32_t type1 = KeyActionType::None;
    int32_t func = 0;
    int32_t voice = 0;
    int32_t note = 0;
    int32_t chordNote = -1;
    int32_t chordType = 0;
    int32_t chordBass = -1;
    int32_t autoReturn = 0;
    int32_t paste = 0;  // type of the action on the key clipboard, 0 when it is empty
    QString KeyLabel;
    QString KeyDescription;
    QByteArray MidiDataDown;
    QByteArray MidiDataUp;
};

/// A key of the current menu, as the engine holds it now.
KeyAction ReadKeyAction(int32_t key);

/// Gives the key this action in place of its own. A sub-menu becomes the current menu.
void StoreKeyAction(const KeyAction& action);

/// What is said about the action when the pointer rests on its key.
QString HelpTagOf(const KeyAction& action);
