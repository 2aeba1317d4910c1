#include "shared/play/Edits.h"

#include <QScopeGuard>

#include "platform/NumberField.h"
#include "shared/engine/Engine.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/Channels.h"
#include "shared/music/StyleTracks.h"
#include "shared/play/Transport.h"
#include "shared/program/MainWindows.h"

namespace {

void SwitchSong(int32_t slot) {
    using namespace GlobalStuff;
    NumberField::EndEdit();
    StopPlayingAndWait();
    CurrentSeqId = slot;
    MainWindow::ForEach("Global.SwitchSong", [](MainWindow& window) { window.GoToStart(); });
    DisplaySequencerWindow();
}

}  // namespace

void GlobalStuff::EditSong(const std::function<void()>& work) {
    StopPlayingAndWait();
    const auto show = qScopeGuard([] { DisplaySequencerWindow(); });
    work();
}

void GlobalStuff::ShowAndSendSong() {
    SequencerSetBar(1);
    DisplaySequencerWindow();  // the strips turn to the bar that they show
    if (!bEditStyleTrack) SequencerSendChannels();
}

bool GlobalStuff::EditStyle(const QByteArray& name, const std::function<void()>& work) {
    StopPlayingAndWait();
    const int32_t slot = CurrentStyleId;
    Engine(StyleSaveUndo)(slot, {});  // a step of the same name before it would swallow this one
    Engine(StyleSaveUndoEdit)(slot, name, 1);
    bool refused = false;
    const auto finish = qScopeGuard([&] {
        if (!refused) Engine(StyleSaveUndoEdit)(slot, name, 0);  // else it would rename the step before
        DisplayStyle();
    });
    work();
    refused = Engine(StyleIsTooLong)(slot);
    if (!refused) return true;
    Engine(SmfUndo)(SequenceSlot::OfStyle(slot));
    TellStyleTooLong();
    return false;
}

int32_t GlobalStuff::EventEditInit(int32_t part, int32_t track, const QByteArray& editorName) {
    EventEditFinish();
    StopPlayingAndWait();
    StyleTrackDefault(CurrentStyleId, part, track);
    Engine(SendControlData)();
    CTrack settings;
    settings.GetTrack(CurrentStyleId, part, track);
    if (Engine(StyleExtractTrack)(CurrentStyleId, part, track, editorName) == 0) return -1;
    CurrentSeqId = SequenceSlot::StyleTrack;
    bEditStyleTrack = true;
    return settings.DestChan;
}

void GlobalStuff::LoopEditInit() {
    bEditLoops = true;
    SwitchSong(SequenceSlot::Loops);
}

void GlobalStuff::LoopEditFinish() {
    if (std::exchange(bEditLoops, false)) SwitchSong(SequenceSlot::Song);
}

void GlobalStuff::EventEditFinish() {
    if (!bEditStyleTrack) return;
    NumberField::EndEdit();
    StopPlayingAndWait();
    Engine(StyleInsertTrack)(CurrentStyleId);
    CurrentSeqId = SequenceSlot::Song;
    bEditStyleTrack = false;
    MainWindow::ForEach("StyleEditor.EventEditFinish", [](MainWindow& window) { window.StyleTrackReturned(); });
    DisplaySequencerWindow();
}
