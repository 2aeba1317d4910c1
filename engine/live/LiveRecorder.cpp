#include "live/LiveRecorder.h"

#include <algorithm>
#include <ctime>
#include <mutex>
#include <utility>

#include "zephnumbers.h"

namespace {

constexpr size_t room = 1 << 16;  // messages between two looks of the program, which come every few milliseconds
constexpr int32_t slots = SequenceSlot::LastRecording - SequenceSlot::FirstRecording + 1;
constexpr int32_t ticksPerQuarter = 480;

/// A file's name without folder and extension.
std::string_view Stem(std::string_view path) {
    path = path.substr(path.rfind('/') + 1);
    return path.substr(0, path.rfind('.'));
}

}  // namespace

void CLiveRecorder::SetOn(bool on) {
    if (on) {
        const std::lock_guard lock(lock_);
        entries_.reserve(room);
        taken_.reserve(room);
    }
    on_ = on;
}

std::vector<CLiveRecorder::Recording> CLiveRecorder::Collect(
    const std::function<std::shared_ptr<CMidiSequence>()>& newSong) {
    std::vector<Recording> finished;
    taken_.clear();
    {
        const std::lock_guard lock(lock_);
        taken_.swap(entries_);
    }
    for (const Entry& entry : taken_) {
        if (entry.status == beginning) {
            song_ = newSong();
            Open(entry);
        } else if (!song_) {
            continue;  // of a thread that didn't know yet that the recording had ended
        } else if (entry.status != ending) {
            Write(entry);
        } else {
            EndNotes(entry.tick);
            song_->PairNotes();
            song_->SetBatch(false);
            song_->SetChanged(false);
            finished.push_back({SequenceSlot::FirstRecording + ++count_ % slots, std::move(song_)});
        }
    }
    return finished;
}

void CLiveRecorder::Begin(const LiveStyle& style, int32_t part) {
    if (!on_) return;
    records_ = true;
    Add({0, beginning, parts_.transport.Tempo(), melody_.Voice(), 0, &style});
    Add({0, PseudoEventStatus::Style, 0, 0, 0, &style});
    Part(style, part, 0);
    Chord(state_.chord, 0);
    Add({0, PseudoEventStatus::MultiVoice, melody_.Voice(), 0, 0, nullptr});
    AddSound();
}

void CLiveRecorder::End() {
    Add(ending);
    records_ = false;
}

void CLiveRecorder::Style(const LiveStyle& style, int32_t tick) {
    const TimeSignature signature = style.style->SignatureAt(0);
    Add({tick, MetaType::TimeSignature, signature.numerator, signature.denominator, 0, nullptr});
    Add({tick, PseudoEventStatus::Style, 0, 0, 0, &style});
}

void CLiveRecorder::Part(const LiveStyle& style, int32_t part, int32_t tick) {
    Add({tick, PseudoEventStatus::Variation, part, 0, 0, &style});
}

void CLiveRecorder::Chord(const CChord& chord, int32_t tick) {
    const int32_t moved = state_.transposition;  // as the notes are
    Add({tick, PseudoEventStatus::Chord, TransposedRoot(chord.root, moved), chord.type,
         TransposedRoot(chord.bass, moved), nullptr});
}

void CLiveRecorder::Message(int32_t status, int32_t data1, int32_t data2) {
    const int32_t kind = KindOfStatus(status);
    if (kind <= MidiStatus::NoteOn)
        held_[size_t(ChannelOfStatus(status))][size_t(data1)] = uint8_t(kind == MidiStatus::NoteOn ? data2 : 0);
    Add(status, data1, data2);
}

void CLiveRecorder::Add(Entry entry) {
    if (!records_) return;
    if (entry.tick == here) entry.tick = int32_t(parts_.transport.Position() / 1000);
    const size_t kept = entry.status == ending || entry.status == beginning ? 0 : 16;  // room for ends and beginnings
    const std::lock_guard lock(lock_);
    if (entries_.size() + kept < entries_.capacity()) entries_.push_back(entry);
}

/// What the channels were set to before the recording began, and the keys that were down.
void CLiveRecorder::AddSound() {
    for (int32_t channel = 0; channel < 16; ++channel) {
        const auto add = [&](int32_t kind, int32_t data1, int32_t data2) {
            Add({0, kind | channel, data1, data2, 0, nullptr});
        };
        parts_.port.State(channel).Complete({}, add);
        for (int32_t key = 0; key < 128; ++key)
            if (const int32_t velocity = held_[size_t(channel)][size_t(key)]) add(MidiStatus::NoteOn, key, velocity);
    }
}

void CLiveRecorder::Open(const Entry& entry) {
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    localtime_r(&now, &local);
    std::array<char, 32> date{};
    std::strftime(date.data(), date.size(), "%Y-%m-%d %H:%M:%S", &local);
    song_->name =
        std::string(date.data()) + " " + std::string(Stem(entry.style->path)) + " " + melody_.VoiceName(entry.value2);
    song_->SetBatch(true);
    song_->SetSignature(entry.style->style->SignatureAt(0), ticksPerQuarter);
    song_->SetTempo(entry.value1);
    sounding_ = {};
}

void CLiveRecorder::Write(const Entry& entry) {
    CMidiEvent event{.ticks = entry.tick,
                     .value1 = entry.value1,
                     .value2 = entry.value2,
                     .value3 = entry.value3,
                     .status = int16_t(entry.status),
                     .track = -1};
    const int32_t kind = KindOfStatus(entry.status);
    if (entry.status >= MidiStatus::NoteOff && kind <= MidiStatus::NoteOn) {
        const bool on = kind == MidiStatus::NoteOn && entry.value2 > 0;
        if (!on) event.status = int16_t(MidiStatus::NoteOff | ChannelOfStatus(entry.status));
        sounding_[size_t(ChannelOfStatus(entry.status))][size_t(entry.value1)] = on;
    }
    if (entry.status == PseudoEventStatus::Style) {
        song_->Add(event, entry.style->path);
    } else if (entry.status == PseudoEventStatus::Variation) {
        event.value1 = 0;
        song_->Add(event, entry.style->style->Part(entry.value1).name);
    } else {
        song_->Add(event);
    }
}

void CLiveRecorder::EndNotes(int32_t tick) {
    for (int32_t channel = 0; channel < 16; ++channel)
        for (int32_t key = 0; key < 128; ++key)
            if (sounding_[size_t(channel)][size_t(key)])
                Write({tick, MidiStatus::NoteOff | channel, key, 0, 0, nullptr});
}
