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
        {"Assign to Function...", 1, ShowFunctionPicker},
        {"Assign to Voice...", 2, ShowVoicePicker},
        {"Assign to Preset...", 6, ShowPresetDefinition},
        {"Assign to Menu...", 7, ShowMenuDefinition},
        {"Assign to Chord...", 3, ShowChord},
        {"Assign to Note...", 4, ShowNotePicker},
        {"Assign to MIDI-messages...", 5, ShowMidiMessage},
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
    cut->setEnabled(action.type1 != 0);
    paste->setEnabled(action.paste != 0);

    const QAction* chosen = menu.exec(QCursor::pos());
    if (!chosen) return false;
    if (chosen == cut) return Engine(LiveCutKey)(key), true;
    if (chosen == paste) return Engine(LivePasteKey)(key), true;
    const auto& dialog = dialogs[menu.actions().indexOf(chosen)];
    if (!dialog.show(action, live)) return false;
    if (dialog.type1 == 7) keys.MenuEntered(action.autoReturn == 1);
    return true;
}
