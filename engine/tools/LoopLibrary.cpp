#include "tools/LoopLibrary.h"

#include <algorithm>
#include <cctype>

#include "tools/BeatCount.h"
#include "zephnumbers.h"

namespace {

bool IsEnd(std::string_view name) {
    constexpr std::string_view end = "END";
    return std::equal(name.begin(), name.end(), end.begin(), end.end(),
                      [](char a, char b) { return std::toupper(uint8_t(a)) == b; });
}

/// Calls for each event of a channel in a stretch.
template <class Body>
void ForChannel(const CMidiSequence& library, int32_t from, int32_t to, int32_t channel, Body body) {
    for (int32_t id = library.FirstAt(from); id && library.At(id).ticks < to; id = library.Next(id)) {
        const CMidiEvent& event = library.At(id);
        if (IsChannelMessage(event.status) && ChannelOfStatus(event.status) == channel)
            body(id, KindOfStatus(event.status), event);
    }
}

/// A loop with all that its channel has in the group; null when it plays nothing.
std::shared_ptr<const MidiLoop> MakeLoop(const CMidiSequence& library, MidiLoop loop, bool hasProgram) {
    const auto scaled = [&](int32_t ticks) {
        return int32_t(int64_t{ticks} * BeatCount::beatTicks / library.ticksPerQuarter);
    };
    loop.barTicks = std::max(scaled(library.BarTicks(loop.start)), 1);
    loop.bars = std::max((scaled(loop.end - loop.start) + loop.barTicks - 1) / loop.barTicks, 1);

    bool hasMsb = !loop.IsDrums(), hasLsb = hasMsb, plays = false;
    std::vector<MidiLoop::Event> controllers;  // at the marker, but for the banks
    ForChannel(library, loop.start, loop.end, loop.channel, [&](int32_t, int32_t kind, const CMidiEvent& event) {
        const int32_t number = event.value1, tick = scaled(event.ticks - loop.start);
        const bool isController = kind == MidiStatus::Controller, atMarker = event.ticks == loop.start;
        if (isController && number == ControllerNumber::Volume) loop.volume = event.value2;
        if (isController && atMarker && number == ControllerNumber::BankMsb) loop.bankMsb = event.value2, hasMsb = true;
        if (isController && atMarker && number == ControllerNumber::BankLsb) loop.bankLsb = event.value2, hasLsb = true;
        if (kind == MidiStatus::Program && atMarker && loop.IsDrums()) loop.program = number, hasProgram = true;
        const bool isBankOrVolume = isController && (IsBankSelect(number) || number == ControllerNumber::Volume);
        if (isController && atMarker && !IsBankSelect(number)) {
            controllers.push_back({0, 0, kind, number, event.value2});
        } else if (kind != MidiStatus::Program && !IsNoteOff(event.status) && !isBankOrVolume) {
            const int32_t length = event.partner ? scaled(library.At(event.partner).ticks - event.ticks) : 0;
            loop.events.push_back({tick, std::max(length, 1), kind, number, event.value2});
            plays |= kind == MidiStatus::NoteOn;
        }
    });
    if (!plays) return nullptr;
    if (hasMsb) loop.setUp.push_back({0, 0, MidiStatus::Controller, ControllerNumber::BankMsb, loop.bankMsb});
    if (hasLsb) loop.setUp.push_back({0, 0, MidiStatus::Controller, ControllerNumber::BankLsb, loop.bankLsb});
    if (hasProgram) loop.setUp.push_back({0, 0, MidiStatus::Program, loop.program, 0});
    loop.setUp.insert(loop.setUp.end(), controllers.begin(), controllers.end());
    return std::make_shared<const MidiLoop>(std::move(loop));
}

void AddGroup(const CMidiSequence& library, const std::string& name, int32_t start, int32_t end, MidiLoops& loops) {
    const auto add = [&](int32_t channel, int32_t chosen, bool hasProgram) {
        const MidiLoop loop{.name = name, .channel = channel, .program = chosen, .start = start, .end = end};
        if (auto made = MakeLoop(library, loop, hasProgram)) loops.push_back(std::move(made));
    };
    add(MidiChannel::Drums, 0, false);
    for (int32_t id = library.FirstAt(start); id && library.At(id).ticks == start; id = library.Next(id)) {
        const CMidiEvent& event = library.At(id);
        const int32_t channel = ChannelOfStatus(event.status);
        if (KindOfStatus(event.status) == MidiStatus::Program && channel != MidiChannel::Drums)
            add(channel, event.value1, true);
    }
}

}  // namespace

MidiLoops ReadLoops(const CMidiSequence& library) {
    MidiLoops loops;
    int32_t marker = 0;  // that opened the group, 0 none
    const auto close = [&](int32_t end) {
        if (marker) AddGroup(library, library.Details(marker).text, library.At(marker).ticks, end, loops);
    };
    for (int32_t id = library.First(); id; id = library.Next(id)) {
        if (library.At(id).status != MetaType::Marker) continue;
        close(library.At(id).ticks);
        marker = IsEnd(library.Details(id).text) ? 0 : id;
    }
    close(library.BarStart(library.BarAt(library.LastTick()) + 1));
    return loops;
}

void SetLoopVolume(CMidiSequence& library, const MidiLoop& loop, int32_t volume) {
    int32_t last = 0;
    ForChannel(library, loop.start, loop.end, loop.channel, [&](int32_t id, int32_t kind, const CMidiEvent& event) {
        if (kind == MidiStatus::Controller && event.value1 == ControllerNumber::Volume) last = id;
    });
    const auto step = library.Record(last ? "Edit" : "Add", last);
    CMidiEvent event{.ticks = loop.start,
                     .value1 = ControllerNumber::Volume,
                     .status = int16_t(MidiStatus::Controller | loop.channel)};
    if (last) event = library.At(last);
    event.value2 = volume;
    if (last) library.Change(last, event);
    if (!last) library.Add(event);
}
