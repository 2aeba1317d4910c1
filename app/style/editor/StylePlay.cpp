#include "style/editor/StylePlay.h"

#include <utility>

#include "platform/Guarded.h"
#include "shared/engine/Engine.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/play/Edits.h"
#include "shared/play/Transport.h"

using namespace GlobalStuff;

namespace {

void ShowTime(const Audition& audition, int32_t barsOffset) {
    const auto ticks = static_cast<int32_t>(Engine(GetSeqPlayTime)() / 1000);
    const QString time = TextOf(Engine(SmfGetTimeA), SequenceSlot::OfStyle(CurrentStyleId), ticks);
    const int32_t bar = time.section(':', 0, 0).toInt() - barsOffset;
    if (bar > 0) audition.showTime(QString::number(bar) + ':' + time.section(':', 1, 1));
}

void BackToEditedStyle() {
    if (SaveCurrentStyleId < 0) return;
    CurrentStyleId = std::exchange(SaveCurrentStyleId, -1);
    Guarded("CStyleEditorPlay.SwitchStyle", [] { Engine(SwitchStyle)(CurrentStyleId); });
}

/// The flags go first: no failure below may keep a stop waiting.
void End(const Audition& audition) {
    StyleEditorPlay.Enabled = bStylePlaying = false;
    const bool hasTake = std::exchange(StyleRecording, false) && StyleRecordedEvents == 1;
    BackToEditedStyle();
    Guarded("CStyleEditorPlay.Ended", [&] {
        audition.showTime({});
        audition.ended();
    });
    if (hasTake) EditStyle(audition.take, [] { Engine(SmfKeepRecording)(SequenceSlot::OfStyle(CurrentStyleId)); });
}

}  // namespace

bool PlayVariation(Audition audition) {
    int32_t part = audition.part, barsOffset = 0, bars = 0;
    Engine(StyleGetPartBars)(CurrentStyleId, &part, &barsOffset, &bars);
    if (part < 1) return false;
    const bool record = !audition.take.isEmpty(), loop = true, halfSpeed = false;
    const int32_t refused = Engine(SmfPlay)(SequenceSlot::OfStyle(CurrentStyleId), barsOffset + 1, barsOffset + bars,
                                            loop, record, audition.metronome, halfSpeed);
    if (refused) return false;

    StyleRecording = record;
    StyleRecordedEvents = 0;
    StyleEditorPlay.Tick = [audition = std::move(audition), barsOffset] {
        if (Engine(IsPlaying)() == 1)
            ShowTime(audition, barsOffset);
        else
            End(audition);
    };
    StyleEditorPlay.Enabled = bStylePlaying = true;
    return true;
}

bool PlayVariationOf(int32_t style, Audition audition) {
    SaveCurrentStyleId = std::exchange(CurrentStyleId, style);
    Engine(SwitchStyle)(style);
    Engine(StyleSetPart)(audition.part);
    if (PlayVariation(std::move(audition))) return true;
    BackToEditedStyle();
    return false;
}
