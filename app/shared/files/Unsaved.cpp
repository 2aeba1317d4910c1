#include "shared/files/Unsaved.h"

#include "platform/Messages.h"
#include "shared/engine/Engine.h"
#include "shared/files/FileDialogs.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/play/Edits.h"

namespace {

bool MayReplace(int32_t slot, const char* what, GlobalStuff::SaveKind kind, bool cancelButton) {
    if (Engine(SmfIsDirty)(slot) != 1) return true;
    const QString question = QString("%1 has been changed, do you want to save it?").arg(what);
    const Answer answer = AskOrCancel(question, QString("%1 changed").arg(what), cancelButton);
    return answer == Answer::No || (answer == Answer::Yes && GlobalStuff::SaveFileAs(kind));
}

}  // namespace

bool GlobalStuff::MayReplaceSong(bool cancelButton) {
    EventEditFinish();
    LoopEditFinish();
    return MayReplace(SequenceSlot::Song, "Sequence", SaveKind::Song, cancelButton);  // also while a sheet plays
}

bool GlobalStuff::MayCloseLoops() {
    LoopEditFinish();
    if (Engine(SmfIsDirty)(SequenceSlot::Loops) != 1) return true;
    const Answer answer = AskOrCancel("MIDI loops have been changed, do you want to save them?", "MIDI loops changed");
    return answer == Answer::No || (answer == Answer::Yes && SaveMidiFile(OpenedMidiLoops, SequenceSlot::Loops));
}

bool GlobalStuff::MayReplaceStyle(bool cancelButton) {
    EventEditFinish();
    return MayReplace(SequenceSlot::OfStyle(CurrentStyleId), "Style", SaveKind::Style, cancelButton);
}
