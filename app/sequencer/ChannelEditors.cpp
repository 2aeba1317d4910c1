#include "sequencer/ChannelEditors.h"

#include <QMenu>

#include "platform/Guarded.h"

void AddEditors(QMenu& menu, std::initializer_list<ChannelEditor> editors, int32_t channel, int32_t bar) {
    for (const ChannelEditor& editor : editors) {
        const auto open = [=] { Guarded("ChannelEditor.open", [=] { editor.open(channel, bar); }); };
        menu.addAction(editor.caption, &menu, open)->setEnabled(editor.open != nullptr);
    }
}
