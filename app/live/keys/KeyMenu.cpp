#include "live/keys/KeyMenu.h"

#include <QMenu>

#include "live/dialogs/KeyDialogs.h"
#include "live/keys/LiveKeys.h"
#include "shared/engine/Engine.h"

bool ShowKeyMenu(int32_t key, LiveKeys& keys, Live& live) {
    const struct {
        const char* text;
        int32_t type1;
        bool (*show)(KeyAction& key, Live& live);
    } dialogs[] = {
        {"Assign to Function...", KeyActionType::Function, ShowFunctionPicker},
        {"Assign to Voice...", KeyActionType::Voice, ShowVoicePicker},
        {"Assign to Preset...", KeyActionType::Preset, ShowPresetDefinition},
        {"Assign to Menu...", KeyActionType::SubMenu, ShowMenuDefinition},
        {"Assign to Chord...", KeyActionType::Chord, ShowChord},
        {"Assign to Note...", KeyActionType::Note, ShowNotePicker},
        {"Assign to MIDI-messages...", KeyActionType::Midi, ShowMidiMessage},
    };

    const QuietChange sameMenu = keys.KeepMenu();
    KeyAction action = ReadKeyAction(key);
    QMenu menu;
    for (const auto& dialog : dialogs) {
        QAction* item = menu.addAction(dialog.text);
        item->setCheckable(dialog.type1 == action.type1 && !action.KeyLabel.isEmpty());
        item->setChecked(item->isCheckable());
    }
    QAction* const cut = menu.addAction("Cut Action");
    QAction* const paste = menu.addAction("Paste Action");
    cut->setEnabled(action.type1 != KeyActionType::None);
    paste->setEnabled(action.paste != KeyActionType::None);

    const QAction* chosen = menu.exec(QCursor::pos());
    if (!chosen) return false;
    if (chosen == cut) return Engine(LiveCutKey)(key), true;
    if (chosen == paste) return Engine(LivePasteKey)(key), true;
    const auto& dialog = dialogs[menu.actions().indexOf(chosen)];
    if (!dialog.show(action, live)) return false;
    if (dialog.type1 == KeyActionType::SubMenu) keys.MenuEntered(action.autoReturn == 1);
    return true;
}
