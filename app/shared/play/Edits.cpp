#include "shared/play/Edits.h"

#include <QScopeGuard>

#include "shared/engine/Engine.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/play/Transport.h"
#include "shared/program/MainWindows.h"

void GlobalStuff::EditSong(const std::function<void()>& work) {
    StopPlayingAndWait();
    const auto show = qScopeGuard([] { DisplaySequencerWindow(); });
    work();
}

void GlobalStuff::EditStyle(const QByteArray& name, const std::function<void()>& work) {
    StopPlayingAndWait();
    const int32_t slot = CurrentStyleId;
    Engine(StyleSaveUndo)(slot, {});  // a step of the same name before it would swallow this one
    Engine(StyleSaveUndoEdit)(slot, name, 1);
    const auto finish = qScopeGuard([&] {
        Engine(StyleSaveUndoEdit)(slot, name, 0);
        DisplayStyle();
    });
    work();
}
