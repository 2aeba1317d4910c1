#include "sequencer/arranger/ArrangerBar.h"

#include "shared/engine/Engine.h"
#include "shared/engine/Events.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/Texts.h"

using namespace GlobalStuff;

ArrangerBar ArrangerBar::Read(int32_t bar, int32_t& cursor) {
    ArrangerBar read;
    int32_t partEventId = 0, multivoiceEventId = 0;
    const int32_t start = cursor;
    read.chords = Decode(TextOf([&](char* text, int32_t size) {
        cursor = start;  // a long text is asked for twice
        return Engine(SmfGetArrangerBar)(CurrentSeqId, bar, &cursor, &read.styleEventId, &partEventId,
                                         &multivoiceEventId, text, size);
    }));
    if (IsEvent(read.styleEventId)) read.style = GetEventValue1(CurrentSeqId, read.styleEventId);
    if (IsEvent(partEventId)) read.part = GetEventValue1(CurrentSeqId, partEventId);
    if (const auto values = ValuesOf(CurrentSeqId, multivoiceEventId, "SeqArranger.CreateElement multivoice"))
        read.multiVoice = values->value1;
    return read;
}
