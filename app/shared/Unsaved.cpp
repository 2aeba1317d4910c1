#include "shared/Unsaved.h"

#include "platform/Messages.h"
#include "shared/Engine.h"
#include "shared/FileDialogs.h"
#include "shared/SongsAndStyles.h"

namespace {

bool MayReplace(int32_t slot, const char* what, int32_t kind, bool cancelButton) {
    if (Engine(SmfIsDirty)(slot) != 1) return true;
    const QString question = QString("%1 has been changed, do you want to save it?").arg(what);
    const Answer answer = AskOrCancel(question, QString("%1 changed").arg(what), cancelButton);
    return answer == Answer::No || (answer == Answer::Yes && GlobalStuff::SaveFileAs(kind));
}

}  // namespace

bool GlobalStuff::MayReplaceSong(bool cancelButton) { return MayReplace(CurrentSeqId, "Sequence", 1, cancelButton); }

bool GlobalStuff::MayReplaceStyle(bool cancelButton) {
    return MayReplace(CurrentStyleId + 100, "Style", 2, cancelButton);
}
