#include "tools/MessageWriter.h"

#include <algorithm>
#include <tuple>
#include <utility>

#include "zephnumbers.h"

namespace {

/// The order of events at one tick.
int32_t Rank(const CMidiEvent& event) {
    const int32_t kind = KindOfStatus(event.status);
    if (event.status == MetaType::Tempo) return 3;
    if (kind == MidiStatus::Controller) return IsBankSelect(event.value1) ? 0 : 2;
    return kind == MidiStatus::Program ? 1 : kind == MidiStatus::NoteOn ? 4 : 2;
}

/// False when the song has no tempo at that tick.
bool ReplaceTempo(CMidiSequence& song, const CMidiEvent& tempo) {
    if (tempo.ticks == 0) song.SetTempo(tempo.value1);
    for (int32_t id = song.FirstAt(tempo.ticks); id && song.At(id).ticks == tempo.ticks; id = song.Next(id))
        if (song.At(id).status == MetaType::Tempo) return song.Change(id, tempo), true;
    return tempo.ticks == 0;
}

}  // namespace

void MessageWriter::Write(int32_t tick, int32_t status, int32_t data1, int32_t data2) {
    const bool isNote = status < MidiStatus::KeyPressure;
    size_t* const sounding = isNote ? &sounding_[size_t(ChannelOfStatus(status))][size_t(data1 & 127)] : nullptr;
    if (isNote && *sounding) events_[std::exchange(*sounding, 0) - 1].end = tick;
    if (status < MidiStatus::NoteOn) return;
    events_.push_back(
        {.event = {.ticks = tick, .value1 = data1, .value2 = data2, .value3 = mark, .status = int16_t(status)},
         .end = tick});
    if (isNote) *sounding = events_.size();
}

void MessageWriter::WriteTempo(int32_t tick, int32_t tempo) {
    for (auto event = events_.rbegin(); event != events_.rend() && event->event.ticks == tick; ++event)
        if (event->event.status == MetaType::Tempo) return void(event->event.value1 = tempo);
    events_.push_back({.event = {.ticks = tick, .value1 = tempo, .value3 = mark, .status = MetaType::Tempo}});
}

void MessageWriter::AddTo(CMidiSequence& song) {
    std::erase_if(events_, [&](const NewEvent& added) {
        return added.event.status == MetaType::Tempo && ReplaceTempo(song, added.event);
    });
    std::stable_sort(events_.begin(), events_.end(), [](const NewEvent& a, const NewEvent& b) {
        return std::tuple(a.event.ticks, Rank(a.event)) < std::tuple(b.event.ticks, Rank(b.event));
    });
    song.AddAll(events_);
    song.PairNotes();
    events_.clear();
}
