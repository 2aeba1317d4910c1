#include "shared/engine/Engine.h"
#include "shared/engine/Events.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/play/Edits.h"
#include "shared/play/Transport.h"
#include "shared/program/Command.h"
#include "shared/program/MainWindows.h"
#include "shell/MenuBar.h"

using namespace GlobalStuff;

namespace {

const Command undo("EditUndo", [] {
    StopPlayingAndWait();
    Engine(SmfUndo)(MenuBar1::UndoSlot());
    EnsureSequenceStyles(CurrentSeqId);
    if (CurrentWindow == WindowId::StyleEditor)
        DisplayStyle();
    else
        ShowAndSendSong();
});

/// Cuts all events of some kinds out of the song.
void Remove(std::initializer_list<EditKindMask::Code> kinds) {
    constexpr int32_t toTheEnd = 99999;
    EditSong([kinds] {
        Engine(SmfEditCopy)(CurrentSeqId, 1, toTheEnd, allChannels, KindMask(kinds), 0, CopyMode::Cut);
        if (MainWindow* karaoke = MainWindow::Find(WindowId::Karaoke)) karaoke->GoToStart();
    });
}

const Command removeLyrics("EditRemoveLyrics", [] { Remove({EditKindMask::Lyrics, EditKindMask::Texts}); });
const Command removeChords("EditRemoveChords", [] { Remove({EditKindMask::Chords}); });
const Command removeChordsLyrics("EditRemoveChordsLyrics", [] {
    Remove({EditKindMask::Lyrics, EditKindMask::Texts, EditKindMask::Chords});
});

}  // namespace
