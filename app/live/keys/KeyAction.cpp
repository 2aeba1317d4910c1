#include "live/keys/KeyAction.h"

#include "shared/engine/Engine.h"
#include "shared/music/Texts.h"

KeyAction ReadKeyAction(int32_t key) {
    KeyAction action{.SelectedKey = key};
    char midiDown[512] = "", midiUp[512] = "", label[512] = "", help[1024] = "";
    Engine(LiveGetKeyAction)(key, &action.type1, &action.func, &action.voice, &action.note, &action.chordNote,
                             &action.chordType, &action.chordBass, midiDown, sizeof midiDown, midiUp, sizeof midiUp,
                             nullptr, nullptr, &action.autoReturn, label, sizeof label, nullptr, 0, help, sizeof help,
                             &action.paste);
    action.KeyLabel = GlobalStuff::Decode(label);
    action.KeyDescription = GlobalStuff::Decode(help);
    action.MidiDataDown = midiDown;
    action.MidiDataUp = midiUp;
    return action;
}

void StoreKeyAction(const KeyAction& action) {
    Engine(LiveSetKeyAction)(action.SelectedKey, action.type1, action.func, action.voice, action.note, action.chordNote,
                             action.chordType, action.chordBass, action.MidiDataDown, action.MidiDataUp, 0,
                             action.autoReturn, action.KeyLabel.toUtf8(), action.KeyDescription.toUtf8());
}

QString HelpTagOf(const KeyAction& action) {
    if (action.KeyLabel.isEmpty() && action.type1 == KeyActionType::Function) return HelpTagOf({});
    const bool described = !action.KeyDescription.trimmed().isEmpty();
    switch (action.type1) {
        case KeyActionType::Function:
            return action.KeyDescription;
        case KeyActionType::Voice:
            return "Multivoice";
        case KeyActionType::Chord:
            return "Chord";
        case KeyActionType::Note:
            return "Note";
        case KeyActionType::Midi:
            return described ? action.KeyDescription : "MIDI messages";
        case KeyActionType::Preset:
            return described ? action.KeyDescription : "Preset";
        case KeyActionType::SubMenu:
            return described ? action.KeyDescription : "Submenu";
        default:
            return "Right click to assign an action to a key.";
    }
}
