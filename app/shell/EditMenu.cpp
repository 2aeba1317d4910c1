#include "shared/Command.h"
#include "shared/Engine.h"
#include "shared/MainWindows.h"
#include "shared/SongsAndStyles.h"
#include "shared/Transport.h"
#include "shell/MenuBar.h"

using namespace GlobalStuff;

namespace {

const Command undo("EditUndo", [] {
    StopPlayingAndWait();
    Engine(SmfUndo)(MenuBar1::UndoSlot());
    EnsureSequenceStyles(CurrentSeqId);
    if (CurrentWindow == 2)
        MainWindow::ForEach("MainWindow.ShowStyle", [](MainWindow& window) { window.ShowStyle(); });
    else
        DisplaySequencerWindow();
});

/// Cuts all events of some kinds out of the song. A 1 in kinds stands for each: the fifth for lyrics, the sixth for
/// chords, the twelfth for texts.
void Remove(const char* kinds) {
    StopPlayingAndWait();
    constexpr int32_t toTheEnd = 99999;
    Engine(SmfEditCopy)(CurrentSeqId, 1, toTheEnd, "1111111111111111", kinds, 0, 2);
    DisplaySequencerWindow();
}

const Command removeLyrics("EditRemoveLyrics", [] { Remove("0000100000010000"); });
const Command removeChords("EditRemoveChords", [] { Remove("0000010000000000"); });
const Command removeChordsLyrics("EditRemoveChordsLyrics", [] { Remove("0000110000010000"); });

}  // namespace
