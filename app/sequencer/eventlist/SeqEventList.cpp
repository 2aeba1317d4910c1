#include "sequencer/eventlist/SeqEventList.h"

#include "platform/Forms.h"
#include "shared/engine/Engine.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/play/Edits.h"
#include "shared/program/Command.h"

using namespace GlobalStuff;

namespace {

const Command windowEventList("WindowSeqEventlist", SeqEventList::Open);

}  // namespace

SeqEventList::SeqEventList() : EditorWindow(Number, {490, 200}) {
    PlacePlayButton({10, 16, 53, 21});
    Place(lblEventTypes, {68, 16, 112, 20});
    Place(popIncludeTypes, {184, 16, 160, 20}, "Select which event types to include.");
    Place(lblChannel, {350, 16, 66, 20});
    Place(popIncludeChannels, {420, 16, 60, 20}, "Select which channels to include.");
    PlaceAs(eventList, "EventList", {10, 54, 536, 342});
    for (QLabel* label : {&lblEventTypes, &lblChannel}) label->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    SetChoosers({&lblEventTypes, &popIncludeTypes, &lblChannel, &popIncludeChannels});

    popIncludeTypes.SetRowsNoAction({"All", "Notes", "Controllers", "Patches", "Wheel & Aftertouch", "Tempo & TimeSign",
                                     "System Exclusive", "Markers, Lyrics, Text", "Chords", "Styles & Variations",
                                     "Multivoices"});
    popIncludeChannels.SetRowsNoAction(QStringList{"All"} + ChannelNumbers());

    On(popIncludeTypes, "SeqEventList.popIncludeTypes.Change", [this] { eventList.ListOtherEvents(); });
    On(popIncludeChannels, "SeqEventList.popIncludeChannels.Change", [this] { eventList.ListOtherEvents(); });
    LayOut();
}

void SeqEventList::LayOut() {
    constexpr int margin = 10;
    eventList.resize(FormSize() - QSize(eventList.x() + EventList::ScrollBarWidth + margin, eventList.y() + margin));
}

ShownEvents SeqEventList::EventsShown() const {
    using namespace EditKindMask;
    constexpr uint16_t kindsOfRow[] = {0xFFFF,
                                       1 << Notes,
                                       1 << Controllers,
                                       1 << Programs,
                                       1 << Wheel | 1 << ChannelPressure,
                                       1 << Tempo | 1 << TimeSignatures,
                                       1 << SystemExclusive,
                                       1 << Markers | 1 << Lyrics | 1 << Texts,
                                       1 << Chords,
                                       1 << Styles | 1 << Variations,
                                       1 << MultiVoices};
    ShownEvents shown;
    shown.kinds |= kindsOfRow[popIncludeTypes.currentIndex()];
    if (const int channel = popIncludeChannels.currentIndex(); channel > 0) shown.channels = 1U << (channel - 1);
    return shown;
}

ListedEvents SeqEventList::EventsToList() const {
    return {.slot = CurrentSeqId, .channel = popIncludeChannels.currentIndex(), .kind = popIncludeTypes.currentIndex()};
}

void SeqEventList::ChangeEvents(const std::function<void()>& work) { EditSong(work); }

void SeqEventList::ShowSong() { eventList.ListEvents(); }

void SeqEventList::GoToStart() { eventList.ListEvents(1); }

void SeqEventList::ShowChannel(int32_t channel, int32_t bar) {
    popIncludeChannels.setCurrentIndex(channel + 1);
    eventList.ListEventsTicksOffset(bar > 0 ? StartOfBar(bar) : 0);
}

void SeqEventList::ShowStyleTrack(int32_t channel) {
    popIncludeTypes.SetIndexWithoutAction(0);
    EditorWindow::ShowStyleTrack(channel);
}

int32_t SeqEventList::StartBar() const { return Engine(SmfTicksToBars)(CurrentSeqId, eventList.CursorTicks()); }

void SeqEventList::Follow(const SongPosition& position, bool jumped) {
    if (jumped) eventList.TurnBackTo(StartOfBar(position.bar));
    eventList.Follow(position.ticks);
}
