#include "tools/MirandolPhone.h"

#include <algorithm>
#include <mutex>
#include <tuple>

#include "zephnumbers.h"

namespace {

constexpr std::array<CPercussion, 16> defaultPercussions{{
    {0, 36, 8, 0, 0, 100},
    {1, 36, 0, 8, 0, 100},
    {2, 38, 0, 3, 0, 90},
    {3, 37, 0, 4, 1, 80},
    {4, 42, 0, 0, 8, 70},
    {5, 42, 0, 8, 0, 80},
    {6, 46, 0, 2, 0, 75},
    {7, 49, 3, 0, 0, 85},
    {8, 51, 0, 7, 3, 70},
    {9, 54, 0, 5, 0, 70},
    {10, 56, 0, 3, 1, 70},
    {11, 63, 0, 2, 3, 80},
    {12, 64, 0, 4, 2, 80},
    {13, 69, 0, 0, 6, 60},
    {14, 70, 0, 0, 7, 60},
    {15, 75, 0, 3, 2, 70},
}};

/// The place of the last generator with this id, -1 none. Deleted ones have none.
int32_t PlaceOf(const auto& generators, int32_t id) {
    if (id < 0) return -1;
    for (size_t place = generators.size(); place--;)
        if (generators[place].id == id) return int32_t(place);
    return -1;
}

auto At(const auto& generators, int32_t place) {
    using Generator = std::decay_t<decltype(generators[0])>;
    const bool exists = place >= 0 && size_t(place) < generators.size();
    return exists ? std::optional(generators[size_t(place)]) : std::optional<Generator>();
}

}  // namespace

CMirandolPhone::CMirandolPhone(CMidiPort& port)
    : output_(port), percussions_(defaultPercussions.begin(), defaultPercussions.end()) {}

CMirandolPhone::~CMirandolPhone() { Halt(); }

// Channels

void CMirandolPhone::Choose(int32_t channel, int32_t identifier) {
    const std::lock_guard lock(lock_);
    Channel& chosen = channels_[size_t(channel)];
    Choices next;
    if (identifier >= 0 && size_t(identifier) < loops_.size()) {
        next = {loops_[size_t(identifier)], identifier, nothing};
    } else if (identifier != nothing) {
        const int32_t found = PlaceOf(instruments_, identifier - firstInstrument);
        next.instrument = found < 0 ? chosen.Wanted().instrument : found;
    }
    chosen.next = std::move(next);
    chosen.waits = true;
    chosen.volume = -1;
    if (!playing_) TakeNext(channel);
}

int32_t CMirandolPhone::Choice(int32_t channel) const {
    const std::lock_guard lock(lock_);
    const Choices& wanted = channels_[size_t(channel)].Wanted();
    if (wanted.loop) return wanted.number;
    return wanted.instrument < 0 ? nothing : firstInstrument + instruments_[size_t(wanted.instrument)].id;
}

void CMirandolPhone::TakeNext(int32_t channel) {
    Channel& taking = channels_[size_t(channel)];
    EndNotes(channel);
    std::swap(taking.now, taking.next);  // what is over is freed by the program's thread
    taking.waits = false;
    taking.generator = {};
    SetUp(channel);
}

/// Sends the instrument of what the channel plays.
void CMirandolPhone::SetUp(int32_t channel) {
    Channel& chosen = channels_[size_t(channel)];
    const auto send = [&](int32_t kind, int32_t data1, int32_t data2) { output_.Send(kind | channel, data1, data2); };
    if (chosen.now.loop) {
        for (const MidiLoop::Event& event : chosen.now.loop->setUp) send(event.kind, event.data1, event.data2);
    } else if (chosen.now.instrument >= 0) {
        const CInstrument& instrument = instruments_[size_t(chosen.now.instrument)];
        send(MidiStatus::Controller, ControllerNumber::BankMsb, instrument.bankMsb);
        send(MidiStatus::Controller, ControllerNumber::BankLsb, instrument.bankLsb);
        send(MidiStatus::Program, instrument.program, 0);
        send(MidiStatus::Controller, ControllerNumber::Volume, instrument.volume);
    }
    if (chosen.volume >= 0) send(MidiStatus::Controller, ControllerNumber::Volume, chosen.volume);
}

void CMirandolPhone::Clear(int32_t channel) {
    EndNotes(channel);
    channels_[size_t(channel)].now = {};
}

/// Of a loop, also what its pedal holds and its wheel bends.
void CMirandolPhone::EndNotes(int32_t channel) {
    notes_.EndIf([=](const HeldNotes::Note& note) { return note.channel == channel; });
    if (!channels_[size_t(channel)].now.loop) return;
    const ChannelState state = output_.State(channel);
    if (state.values[ControllerNumber::Pedal] > 0)
        output_.Send(MidiStatus::Controller | channel, ControllerNumber::Pedal, 0);
    if (const int32_t wheel = state.values[ChannelState::wheel]; wheel >= 0 && wheel != ChannelState::centre)
        output_.Send(MidiStatus::PitchWheel | channel, 0, wheelAtRest);
}

// Loops

void CMirandolPhone::SetLibrary(const CMidiSequence& library) {
    MidiLoops loops = ReadLoops(library);
    const std::lock_guard lock(lock_);
    loops_.swap(loops);
    for (int32_t i = 0; i < 16; ++i) {
        Channel& channel = channels_[size_t(i)];
        for (Choices* choices : {&channel.now, &channel.next}) {
            if (!choices->loop) continue;
            const MidiLoop& old = *choices->loop;
            auto same = std::ranges::find_if(
                loops_, [&](const auto& loop) { return loop->IsLike(old) && loop->HasSoundOf(old); });
            if (same == loops_.end())
                same = std::ranges::find_if(loops_, [&](const auto& loop) { return loop->IsLike(old); });
            if (same != loops_.end()) {
                const bool soundsOther = choices == &channel.now && (*same)->setUp != old.setUp;
                if ((*same)->volume != old.volume && (*same)->volume != channel.volume) channel.volume = -1;
                choices->loop = *same;
                choices->number = int32_t(same - loops_.begin());
                if (soundsOther && playing_) SetUp(i);
            } else if (choices == &channel.now) {
                Clear(i);
            } else {
                *choices = {};
            }
        }
        SeekLoop(channel, tick_ + 1);
    }
}

std::shared_ptr<const MidiLoop> CMirandolPhone::Loop(int32_t number) const {
    const std::lock_guard lock(lock_);
    return number >= 0 && size_t(number) < loops_.size() ? loops_[size_t(number)] : nullptr;
}

std::shared_ptr<const MidiLoop> CMirandolPhone::ChannelLoop(int32_t channel) const {
    const std::lock_guard lock(lock_);
    return channels_[size_t(channel)].Wanted().loop;
}

// Note generators

std::optional<CInstrument> CMirandolPhone::Instrument(int32_t index) const {
    const std::lock_guard lock(lock_);
    for (const CInstrument& instrument : instruments_)
        if (instrument.id >= 0 && index-- == 0) return instrument;
    return {};
}

void CMirandolPhone::AddInstrument(CInstrument instrument) {
    const std::lock_guard lock(lock_);
    instrument.id = int32_t(instruments_.size());
    instruments_.push_back(instrument);
}

std::optional<CInstrument> CMirandolPhone::ChannelInstrument(int32_t channel) const {
    const std::lock_guard lock(lock_);
    return At(instruments_, channels_[size_t(channel)].Instrument());
}

void CMirandolPhone::SetChannelInstrument(int32_t channel, CInstrument instrument) {
    const std::lock_guard lock(lock_);
    Channel& chosen = channels_[size_t(channel)];
    const int32_t place = chosen.Instrument();
    if (place < 0) return;
    CInstrument& changed = instruments_[size_t(place)];
    instrument.id = changed.id;
    const auto soundOf = [](const CInstrument& one) {
        return std::tuple(one.program, one.bankMsb, one.bankLsb, one.volume);
    };
    const bool soundsOther = soundOf(instrument) != soundOf(changed);
    if (instrument.volume != changed.volume) chosen.volume = -1;
    changed = instrument;
    if (!soundsOther) return;
    for (int32_t i = 0; i < 16; ++i)
        if (channels_[size_t(i)].now.instrument == place) SetUp(i);
}

void CMirandolPhone::DeleteInstrument(int32_t channel) {
    const std::lock_guard lock(lock_);
    const int32_t place = channels_[size_t(channel)].Instrument();
    if (place >= 0) instruments_[size_t(place)].id = -1;
}

void CMirandolPhone::SaveInstrument(int32_t channel) {
    const std::lock_guard lock(lock_);
    const int32_t place = channels_[size_t(channel)].Instrument();
    if (place >= 0) savedInstrument_ = {size_t(place), instruments_[size_t(place)]};
}

void CMirandolPhone::RestoreInstrument(int32_t channel) {
    const std::lock_guard lock(lock_);
    if (!savedInstrument_) return;
    const auto& [place, instrument] = *savedInstrument_;
    Channel& chosen = channels_[size_t(channel)];
    if (instrument.id < 0) {
        chosen.waits = false;
        return Clear(channel);
    }
    instruments_[place] = instrument;
    chosen.generator = {};
    for (int32_t i = 0; i < 16; ++i) {
        const int32_t played = channels_[size_t(i)].now.instrument;
        if (played >= 0 && (i == channel || size_t(played) == place)) SetUp(i);
    }
}

// Drums

void CMirandolPhone::ChoosePercussion(int32_t slot, int32_t id) {
    const std::lock_guard lock(lock_);
    Slot& chosen = slots_[size_t(slot)];
    const int32_t found = PlaceOf(percussions_, id);
    chosen.next = id == nothing || found >= 0 ? found : chosen.Wanted();
    chosen.waits = true;
    if (!playing_) TakeNext(chosen);
}

void CMirandolPhone::TakeNext(Slot& slot) {
    EndNotes(MidiChannel::Drums);
    slot.now = slot.next;
    slot.waits = false;
}

std::optional<CPercussion> CMirandolPhone::Percussion(int32_t index) const {
    const std::lock_guard lock(lock_);
    return At(percussions_, index);
}

void CMirandolPhone::AddPercussion(CPercussion percussion) {
    const std::lock_guard lock(lock_);
    percussion.id = 0;
    for (const CPercussion& other : percussions_) percussion.id = std::max(percussion.id, other.id + 1);
    percussions_.push_back(percussion);
}

std::optional<CPercussion> CMirandolPhone::SlotPercussion(int32_t slot) const {
    const std::lock_guard lock(lock_);
    return At(percussions_, slots_[size_t(slot)].Wanted());
}

void CMirandolPhone::SetSlotPercussion(int32_t slot, CPercussion percussion) {
    const std::lock_guard lock(lock_);
    const int32_t place = slots_[size_t(slot)].Wanted();
    if (place < 0) return;
    percussion.id = percussions_[size_t(place)].id;
    percussions_[size_t(place)] = percussion;
}

void CMirandolPhone::SavePercussion(int32_t slot) {
    const std::lock_guard lock(lock_);
    const int32_t place = slots_[size_t(slot)].Wanted();
    if (place >= 0) savedPercussion_ = {size_t(place), percussions_[size_t(place)]};
}

void CMirandolPhone::RestorePercussion() {
    const std::lock_guard lock(lock_);
    if (savedPercussion_) percussions_[savedPercussion_->first] = savedPercussion_->second;
}

// Arrangement

void CMirandolPhone::SetArrangement(const Arrangement& arrangement, std::string_view chords) {
    const std::lock_guard lock(lock_);
    if (arrangement.record) output_.Reserve();
    if (!arrangement.record) output_.End();
    if (arrangement.record && !arrangement_.record && playing_) DropTake();
    arrangement_ = arrangement;
    chords = chords.substr(0, ChordSheet::longest);
    if (chords == sheet_.Text()) return;
    sheet_.SetText(chords);
    reader_.Restart();
    stop_ = true;
}

std::pair<CMirandolPhone::Arrangement, std::string> CMirandolPhone::GetArrangement() const {
    const std::lock_guard lock(lock_);
    return {arrangement_, sheet_.Text()};
}

void CMirandolPhone::SetMute(int32_t channel, bool autoInstrument, bool mute) {
    const std::lock_guard lock(lock_);
    Channel& chosen = channels_[size_t(channel)];
    chosen.autoInstrument = autoInstrument;
    if (mute && !chosen.mute) EndNotes(channel);
    chosen.mute = mute;
}

void CMirandolPhone::SetVolume(int32_t channel, int32_t volume, bool keepInGenerator) {
    const std::lock_guard lock(lock_);
    Channel& chosen = channels_[size_t(channel)];
    output_.Send(MidiStatus::Controller | channel, ControllerNumber::Volume, volume);
    chosen.volume = volume;
    const Choices& wanted = chosen.Wanted();
    if (keepInGenerator && !wanted.loop && wanted.instrument >= 0)
        instruments_[size_t(wanted.instrument)].volume = volume;
}

// The take

void CMirandolPhone::FetchTake() {
    const std::lock_guard lock(lock_);
    output_.Fetch(take_);
}

void CMirandolPhone::DropTake() {
    output_.Fetch(take_);
    take_.clear();
}

bool CMirandolPhone::KeepTake(CMidiSequence& song) {
    {
        const std::lock_guard lock(lock_);
        output_.End();
        output_.Fetch(take_);
    }
    if (take_.empty()) return false;
    WriteTake(std::exchange(take_, {}), song);
    return true;
}

// Configuration

GeneratorSettings CMirandolPhone::Settings() const {
    const std::lock_guard lock(lock_);
    return {instruments_, percussions_};
}

void CMirandolPhone::Use(GeneratorSettings settings) {
    auto [instruments, percussions] = std::move(settings);
    const std::lock_guard lock(lock_);
    instruments_.swap(instruments);
    percussions_.swap(percussions);
    savedInstrument_.reset();
    savedPercussion_.reset();
    const auto loses = [](int32_t& place, const auto& old, const auto& now) {
        if (place < 0) return false;
        place = PlaceOf(now, old[size_t(place)].id);
        return place < 0;
    };
    for (int32_t i = 0; i < 16; ++i) {
        Channel& channel = channels_[size_t(i)];
        loses(channel.next.instrument, instruments, instruments_);
        if (loses(channel.now.instrument, instruments, instruments_)) EndNotes(i);
    }
    for (Slot& slot : slots_) {
        loses(slot.next, percussions, percussions_);
        if (loses(slot.now, percussions, percussions_)) EndNotes(MidiChannel::Drums);
    }
}
