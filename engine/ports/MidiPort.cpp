#include "ports/MidiPort.h"

#include <algorithm>
#include <chrono>
#include <mutex>
#include <set>
#include <utility>

#include "chords/Chord.h"

namespace {

/// "USB Keys 20:0" without the numbers, which change with every plugging in.
std::string_view WithoutNumbers(std::string_view name) {
    const size_t blank = name.rfind(' ');
    if (blank == name.npos || blank + 1 == name.size()) return name;
    const std::string_view numbers = name.substr(blank + 1);
    const bool address = std::count(numbers.begin(), numbers.end(), ':') == 1 &&
                         numbers.find_first_not_of("0123456789:") == numbers.npos;
    return address ? name.substr(0, blank) : name;
}

/// The place of a port in a list, by its full name or else without numbers; -1 none.
int32_t Find(const std::vector<std::string>& names, const std::string& name) {
    auto found = std::ranges::find(names, name);
    if (found == names.end()) found = std::ranges::find(names, WithoutNumbers(name), WithoutNumbers);
    return found == names.end() ? -1 : int32_t(found - names.begin());
}

/// The place in the present list of the port that has this number in an earlier one; -1 none.
int32_t Find(const std::vector<std::string>& names, const std::vector<std::string>& earlier, int32_t number) {
    return number >= 0 && size_t(number) < earlier.size() ? Find(names, earlier[size_t(number)]) : -1;
}

int32_t Digit(char digit) {
    if (digit >= '0' && digit <= '9') return digit - '0';
    if (digit >= 'a' && digit <= 'f') return digit - 'a' + 10;
    if (digit >= 'A' && digit <= 'F') return digit - 'A' + 10;
    return 0;
}

/// The byte at a place of a text that gives each byte two digits and a separator.
uint8_t HexByte(std::string_view hex, size_t place) { return uint8_t(Digit(hex[place]) * 16 + Digit(hex[place + 1])); }

/// Data bytes of a system message, -1 for one that is not sent.
int32_t DataBytes(uint8_t status) {
    switch (status) {
        case 0xF2:
            return 2;
        case 0xF1:
        case 0xF3:
            return 1;
        case 0xF6:
        case 0xF8:
        case 0xFA:
        case 0xFB:
        case 0xFC:
        case 0xFE:
        case 0xFF:
            return 0;
        default:
            return -1;
    }
}

void ReportSilence(const PortLayer& layer) {
    PortLayer::Report(std::string("The software synthesizer is silent: ") + layer.SynthProblem());
}

}  // namespace

CMidiPort::CMidiPort(std::unique_ptr<PortLayer> layer, Input input)
    : layer_(std::move(layer)), input_(std::move(input)) {
    for (Channel& channel : channels_) channel.device = &synth_;
    Open(synth_);
    ReadPorts();
}

CMidiPort::~CMidiPort() {
    inputs_.clear();  // first, since what arrives may be sent on
}

// Sending

void CMidiPort::SendMidiMessage(int32_t status, int32_t data1, int32_t data2) noexcept {
    if (status < 0x80 || status >= 0xF0) return;
    data1 = std::clamp(data1, 0, 127);
    data2 = std::clamp(data2, 0, 127);
    const uint8_t message[] = {uint8_t(status), uint8_t(data1), uint8_t(data2)};
    const int32_t kind = status & 0xF0;

    const std::lock_guard lock(lock_);
    Channel& channel = channels_[size_t(status & 15)];
    Device* device = channel.device;
    if (kind <= 0xA0) {
        Note& note = channel.notes[size_t(data1)];
        if (kind == 0x90 && data2 > 0)
            note = {device, ++order_};
        else if (note.device)
            device = kind == 0xA0 ? note.device : std::exchange(note.device, nullptr);
    } else {
        channel.state.Apply(status, data1, data2);
    }
    if (device->port) device->port->Send(message, kind == 0xC0 || kind == 0xD0 ? 2 : 3);
}

void CMidiPort::SendMidiData(std::string_view hex) noexcept {
    std::array<uint8_t, 512> message;
    size_t size = 0;
    const auto send = [&] {
        if (size == 0) return;
        std::fill(message.begin() + ptrdiff_t(size), message.begin() + ptrdiff_t(std::max<size_t>(size, 3)), 0);
        if (message[0] < 0xF0) return SendMidiMessage(message[0], message[1], message[2]);
        if (message[0] == 0xF0 && message[size - 1] == 0xF7) return SendSystem({message.data(), size});
        const int32_t data = DataBytes(message[0]);
        if (data >= 0) SendSystem({message.data(), size_t(data) + 1});
    };
    for (size_t place = 0; place + 1 < hex.size(); place += 3) {
        const uint8_t byte = HexByte(hex, place);
        const bool endsSysex = byte == 0xF7 && size > 0 && message[0] == 0xF0;
        if (byte >= 0x80 && !endsSysex) {
            send();
            size = 0;
        } else if (size == 0) {
            continue;
        }
        if (size < message.size()) message[size++] = byte;
        if (!endsSysex) continue;
        send();
        size = 0;
    }
    send();
}

void CMidiPort::SysexMessage(std::string_view hex) noexcept {
    std::array<uint8_t, 500> message;
    hex = Trimmed(hex);
    if (hex.size() > 3 * message.size()) return;
    size_t size = 0;
    for (size_t place = 0; place + 1 < hex.size(); place += 3) message[size++] = HexByte(hex, place);
    if (size >= 2 && message[0] == 0xF0 && message[size - 1] == 0xF7) SendSystem({message.data(), size});
}

void CMidiPort::SendSystem(std::span<const uint8_t> message) noexcept {
    static constexpr uint8_t generalMidiOn[] = {0xF0, 0x7E, 0x7F, 0x09, 0x01, 0xF7};
    const std::lock_guard lock(lock_);
    for (OutPort* port : systemPorts_) port->Send(message.data(), int(message.size()));
    if (std::ranges::equal(message, generalMidiOn)) Forget();
}

/// All devices that get system messages have been reset.
void CMidiPort::Forget() noexcept {
    for (Channel& channel : channels_) {
        if (channel.device != &synth_) channel.state = {};
        for (Note& note : channel.notes)
            if (note.device != &synth_) note.device = nullptr;
    }
}

void CMidiPort::AllNotesOff() noexcept {
    EndNotes(-1);
    for (int32_t channel = 0; channel < 16; ++channel) {
        SendMidiMessage(0xB0 + channel, 123, 0);
        SendMidiMessage(0xB0 + channel, 120, 0);
        SendMidiMessage(0xE0 + channel, 0, 64);
    }
}

/// Ends the notes that sound at the call, the last first, of one channel or with -1 of all.
void CMidiPort::EndNotes(int32_t onlyChannel) noexcept {
    uint32_t before = UINT32_MAX;
    for (;;) {
        int32_t lastChannel = -1, lastKey = 0;
        {
            const std::lock_guard lock(lock_);
            before = std::min(before, order_ + 1);
            uint32_t last = 0;
            for (int32_t channel = 0; channel < 16; ++channel) {
                if (onlyChannel >= 0 && channel != onlyChannel) continue;
                for (int32_t key = 0; key < 128; ++key) {
                    const Note& note = channels_[size_t(channel)].notes[size_t(key)];
                    if (!note.device || note.order >= before || note.order < last) continue;
                    last = note.order;
                    lastChannel = channel;
                    lastKey = key;
                }
            }
            before = last;
        }
        if (lastChannel < 0) return;
        SendMidiMessage(0x80 + lastChannel, lastKey, 0);
    }
}

bool CMidiPort::IsSynth(int32_t channel) const noexcept {
    const std::lock_guard lock(lock_);
    return channel >= 0 && channel < 16 && channels_[size_t(channel)].device == &synth_;
}

ChannelState CMidiPort::State(int32_t channel) const noexcept {
    const std::lock_guard lock(lock_);
    return channels_[size_t(channel)].state;
}

// Destinations

std::vector<std::string> CMidiPort::Destinations() const {
    std::vector<std::string> names{none_.name, synth_.name};
    for (const std::string& name : listedDestinations_) names.emplace_back(WithoutNumbers(name));
    return names;
}

int32_t CMidiPort::Destination(int32_t channel) const {
    const Device* device = channels_[size_t(channel)].device;
    if (device == &synth_) return synth;
    const int32_t place = device->port ? Find(listedDestinations_, device->name) : -1;
    return place < 0 ? none : place + firstSystem;
}

bool CMidiPort::SetDestination(int32_t channel, int32_t destination) {
    if (destination < firstSystem || size_t(destination - firstSystem) >= listedDestinations_.size()) {
        Device& device = destination == synth ? synth_ : none_;
        Open(device);
        Route(channel, device);
        return true;
    }
    const int32_t index = Find(destinations_, listedDestinations_, destination - firstSystem);
    if (index < 0) return false;
    Device& device = Named(destinations_[size_t(index)]);
    FindPorts();
    Open(device);
    if (!device.port) return false;
    Route(channel, device);
    return true;
}

std::string_view CMidiPort::SynthProblem() const {
    return synth_.port && synth_.port->IsConnected() ? "" : layer_->SynthProblem();
}

std::string_view CMidiPort::AwaitedDevice(int32_t channel) const {
    const Device* device = channels_[size_t(channel)].device;
    return device == &none_ || device == &synth_ || device->port ? "" : WithoutNumbers(device->name);
}

std::array<std::string, 16> CMidiPort::DestinationNames() const {
    std::array<std::string, 16> names;
    std::ranges::transform(channels_, names.begin(), [](const Channel& channel) { return channel.device->name; });
    return names;
}

void CMidiPort::SetDestinations(const std::array<std::string, 16>& names) {
    for (int32_t channel = 0; channel < 16; ++channel) Route(channel, none_);
    std::array<Device*, 16> devices;
    std::ranges::transform(names, devices.begin(), [&](const std::string& name) { return &Named(name); });
    FindPorts();
    for (Device* device : std::set(devices.begin(), devices.end()))
        Open(*device);  // once: a failure takes half a second
    for (int32_t channel = 0; channel < 16; ++channel) Route(channel, *devices[size_t(channel)]);
}

CMidiPort::Device& CMidiPort::Named(const std::string& name) {
    for (Device* device : {&none_, &synth_})
        if (device->name == name) return *device;
    for (const auto& device : devices_)
        if (device->name == name) return *device;
    devices_.push_back(std::make_unique<Device>(Device{name}));
    return *devices_.back();
}

void CMidiPort::ReopenDestinations() {
    WatchSynth();
    synthTried_ = false;
    EndNotes(-1);
    for (const auto& device : devices_) Exchange(*device, nullptr);
    std::set<Device*> used;
    for (const Channel& channel : channels_) used.insert(channel.device);
    for (Device* device : used) OpenAgain(*device);
}

/// The channel's notes end where they began, and the new device gets what the channel was last sent.
void CMidiPort::Route(int32_t channel, Device& device) {
    Device& old = *channels_[size_t(channel)].device;
    if (&old == &device) return;
    EndNotes(channel);
    SendState(device, channel);
    {
        const std::lock_guard lock(lock_);
        channels_[size_t(channel)].device = &device;
    }
    EndNotes(channel);                                                      // those that a player has begun meanwhile
    if (State(channel).values[64] > 0) SendTo(old, 0xB0 + channel, 64, 0);  // a pedal that stays down would hold them
    if (&old == &none_ || &old == &synth_ || IsUsed(old)) return;
    Exchange(old, nullptr);
    std::erase_if(devices_, [&](const auto& known) { return known.get() == &old; });
}

void CMidiPort::SendTo(Device& device, int32_t status, int32_t data1, int32_t data2) {
    const uint8_t message[] = {uint8_t(status), uint8_t(data1), uint8_t(data2)};
    const int32_t kind = status & 0xF0;
    const std::lock_guard lock(lock_);
    if (device.port) device.port->Send(message, kind == 0xC0 || kind == 0xD0 ? 2 : 3);
}

void CMidiPort::SendState(Device& device, int32_t channel) {
    State(channel).Complete(
        {}, [&](int32_t kind, int32_t data1, int32_t data2) { SendTo(device, kind + channel, data1, data2); });
}

bool CMidiPort::IsUsed(const Device& device) const {
    return std::ranges::any_of(channels_, [&](const Channel& channel) { return channel.device == &device; });
}

void CMidiPort::Open(Device& device) {
    if (device.port) return;
    if (&device == &synth_) return OpenSynth();
    if (device.index >= 0) Exchange(device, layer_->OpenOut(device.index));
}

void CMidiPort::OpenSynth() {
    if (std::exchange(synthTried_, true)) return;
    Exchange(synth_, layer_->OpenSynth());
    if (!synth_.port) ReportSilence(*layer_);
}

void CMidiPort::OpenAgain(Device& device) {
    if (device.port) return;
    Open(device);
    Restore(device);
}

/// A device that was closed or away has missed the ends of notes, and perhaps forgotten its sounds.
void CMidiPort::Restore(Device& device) {
    for (int32_t channel = 0; channel < 16; ++channel) {
        if (channels_[size_t(channel)].device != &device) continue;
        SendTo(device, 0xB0 + channel, 123, 0);
        SendState(device, channel);
    }
}

/// Opening and closing take their time, so they happen outside of the lock. Returns the port that was there.
std::unique_ptr<OutPort> CMidiPort::Exchange(Device& device, std::unique_ptr<OutPort> port) {
    std::vector<OutPort*> systemPorts;
    for (const auto& other : devices_) {
        OutPort* open = other.get() == &device ? port.get() : other->port.get();
        if (open) systemPorts.push_back(open);
    }
    const std::lock_guard lock(lock_);
    systemPorts_.swap(systemPorts);
    return std::exchange(device.port, std::move(port));
}

// Sources

std::vector<std::string> CMidiPort::Sources() const {
    std::vector<std::string> names;
    for (const std::string& name : listedSources_) names.emplace_back(WithoutNumbers(name));
    if (names.size() > maxSources) names.resize(maxSources);
    return names;
}

bool CMidiPort::IsOpen(int32_t source) const {
    const int32_t index = Find(sources_, listedSources_, source);
    return std::ranges::any_of(inputs_, [&](const auto& input) { return input->index == index && input->port; });
}

void CMidiPort::SetOpen(int32_t source, bool open) {
    everySource_ = false;
    const int32_t index = Find(sources_, listedSources_, source);
    if (index < 0 || source >= maxSources) return;
    std::erase_if(inputs_, [&](const auto& input) { return input->index == index; });
    if (open) Listen(index);
}

void CMidiPort::Listen(int32_t index) {
    inputs_.push_back(std::make_unique<Source>(Source{sources_[size_t(index)], index}));
    Open(*inputs_.back());
}

std::vector<std::string> CMidiPort::OpenSources() const {
    std::vector<std::string> names;
    for (const auto& input : inputs_) names.push_back(input->name);
    return names;
}

void CMidiPort::SetOpenSources(std::span<const std::string> names) {
    everySource_ = false;
    inputs_.clear();
    for (const std::string& name : names) inputs_.push_back(std::make_unique<Source>(Source{name}));
    FindPorts();
}

void CMidiPort::OpenEverySource() {
    SetOpenSources({});
    everySource_ = true;
    ListenToNewSources();
}

void CMidiPort::ListenToNewSources() {
    std::erase_if(inputs_, [](const auto& input) { return input->index < 0; });
    for (int32_t index = 0; size_t(index) < sources_.size(); ++index) {
        const bool isKnown = std::ranges::any_of(inputs_, [&](const auto& input) { return input->index == index; });
        if (!isKnown && !sources_[size_t(index)].starts_with(PortLayer::throughName)) Listen(index);
    }
}

void CMidiPort::SetClockSource(int32_t source) {
    const int32_t index = Find(sources_, listedSources_, source);
    const std::string name(index < 0 ? "" : WithoutNumbers(sources_[size_t(index)]));
    const std::string old = std::exchange(clockSource_, name);
    if (old == name) return;
    for (const auto& input : inputs_)
        if (const std::string_view own = WithoutNumbers(input->name); own == old || own == name) Open(*input);
    if (index >= 0 && std::ranges::none_of(inputs_, [&](const auto& input) { return input->index == index; }))
        Listen(index);
}

void CMidiPort::Open(Source& source) {
    source.port.reset();
    if (source.index < 0) return;
    const bool timing = WithoutNumbers(source.name) == clockSource_;
    source.port = layer_->OpenIn(source.index, timing, [this](const uint8_t* data, int size) {
        input_({data, size_t(size)});
    });
}

// Devices that come and go

bool CMidiPort::ReadPorts() {
    const bool lost = Watch();
    listedDestinations_ = destinations_;
    listedSources_ = sources_;
    return lost;
}

bool CMidiPort::Watch() {
    WatchSynth();
    destinations_ = layer_->Destinations();
    sources_ = layer_->Sources();
    return FindPorts();
}

void CMidiPort::WatchSynth() {
    if (synth_.port && !synth_.port->IsConnected()) {
        ReportSilence(*layer_);
        std::unique_ptr<OutPort> ended = Exchange(synth_, nullptr);
        if (!resumedSynth_.valid()) return ResumeSynth(std::move(ended));
    }
    if (!resumedSynth_.valid() || resumedSynth_.wait_for(std::chrono::seconds(0)) != std::future_status::ready) return;
    std::unique_ptr<OutPort> resumed = resumedSynth_.get();
    if (synth_.port) return;  // it was chosen again meanwhile
    if (!resumed) return ResumeSynth(nullptr);
    Exchange(synth_, std::move(resumed));
    Restore(synth_);
    PortLayer::Report("The software synthesizer sounds again");
}

/// Leaving a sound server that stands still, or joining one, can take any time.
void CMidiPort::ResumeSynth(std::unique_ptr<OutPort> ended) {
    resumedSynth_ = std::async(std::launch::async, [this, ended = std::move(ended)]() mutable {
        ended.reset();
        return layer_->ResumeSynth();
    });
}

/// Finds each port by its full name, else by its name without numbers, which may have changed with its socket.
template <class Port>
void CMidiPort::Locate(std::vector<std::unique_ptr<Wanted<Port>>>& wanted, const std::vector<std::string>& names) {
    std::vector<bool> taken(names.size());
    for (const auto& one : wanted) one->index = -1;
    for (const bool exact : {true, false})
        for (const auto& one : wanted)
            for (size_t i = 0; i < names.size() && one->index < 0; ++i) {
                if (taken[i]) continue;
                if (exact ? names[i] != one->name : WithoutNumbers(names[i]) != WithoutNumbers(one->name)) continue;
                taken[i] = true;
                one->index = int32_t(i);
            }
}

/// Whether what is open under this name leads nowhere any more. Takes over the new name.
template <class Port>
bool CMidiPort::Moved(Wanted<Port>& wanted, const std::vector<std::string>& names) {
    if (wanted.index < 0) return true;
    const bool renamed = std::exchange(wanted.name, names[size_t(wanted.index)]) != wanted.name;
    return renamed || (wanted.port && !wanted.port->IsConnected());
}

/// Brings everything that is wanted in line with the system's lists. Says whether an open source was lost.
bool CMidiPort::FindPorts() {
    Locate(devices_, destinations_);
    Locate(inputs_, sources_);
    for (const auto& device : devices_) {
        if (Moved(*device, destinations_)) Exchange(*device, nullptr);
        if (IsUsed(*device)) OpenAgain(*device);
    }
    bool lost = false;
    for (const auto& input : inputs_) {
        const bool wasOpen = input->port != nullptr;
        if (!Moved(*input, sources_) && wasOpen) continue;
        lost = lost || wasOpen;
        Open(*input);
    }
    if (everySource_) ListenToNewSources();
    return lost;
}
