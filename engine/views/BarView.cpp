#include "views/BarView.h"

#include <algorithm>

#include "sequence/MidiSequence.h"
#include "zephnumbers.h"

std::vector<BarElement> BarView(const CMidiSequence& sequence, int32_t firstBar, int32_t numberOfBars) {
    std::vector<int32_t> bars;  // the first tick of each and of the one behind them
    for (int32_t bar = 0; bar <= numberOfBars; ++bar) bars.push_back(sequence.BarStart(firstBar + bar));
    if (bars.size() < 2) return {};

    std::vector<BarElement> elements((bars.size() - 1) * 16);
    size_t column = 0;
    for (int32_t id = sequence.First(); id && sequence.At(id).ticks < bars.back(); id = sequence.Next(id)) {
        const CMidiEvent& event = sequence.At(id);
        const int32_t end = std::max(event.ticks, sequence.At(event.partner).ticks);
        if (end < bars.front() && KindOfStatus(event.status) != MidiStatus::Program) continue;  // most of a long song
        if (!IsChannelMessage(event.status)) continue;
        while (event.ticks >= bars[column + 1]) ++column;
        const size_t channel = size_t(ChannelOfStatus(event.status));
        if (KindOfStatus(event.status) == MidiStatus::Program && channel != MidiChannel::Drums)
            elements[column * 16 + channel].instrument = ProgramName(event.value1);
        if (!IsNoteOn(event.status) || event.value2 == 0) continue;
        if (event.ticks >= bars[column]) elements[column * 16 + channel].hasNotes = true;
        for (size_t bar = column; bar + 1 < bars.size() && bars[bar] < end; ++bar)
            elements[bar * 16 + channel].hasNotes = true;
    }
    elements[MidiChannel::Drums].instrument = "Drums";
    return elements;
}
