#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <future>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "ports/ChannelState.h"
#include "ports/PortLayer.h"
#include "ports/ShortLock.h"

/// All MIDI that leaves or reaches the engine. Each of the 16 channels has a destination: 0 none, 1 the software
/// synthesizer, n system destination n - 2. Sending may be done on any thread and never waits longer than for one
/// message; the rest belongs to the program's thread.
///
/// Devices are known by their names, so that they keep their channels when cables change; one that has gone sends
/// nothing until it is back. Their numbers are those of the last ReadPorts.
class CMidiPort {
public:
    static constexpr int32_t none = 0, synth = 1, firstSystem = 2;
    static constexpr int32_t maxSources = 20;
    static constexpr const char* synthName = "Software synthesizer";

    /// Takes every message from the open sources, on the source's thread.
    using Input = std::function<void(std::span<const uint8_t> message)>;

    CMidiPort(std::unique_ptr<PortLayer> layer, Input input);
    ~CMidiPort();

    // Sending

    /// A channel message as it is; data is held within 0 to 127. A note-off goes where its note began.
    void SendMidiMessage(int32_t status, int32_t data1, int32_t data2) noexcept;

    /// Messages as text, a byte every three characters: "90 3c 64 f8 ".
    void SendMidiData(std::string_view hex) noexcept;

    /// A system exclusive message as text, to every open system destination: "F0 7E 7F 09 01 F7 ".
    void SysexMessage(std::string_view hex) noexcept;

    /// The same as bytes; any system message.
    void SendSystem(std::span<const uint8_t> message) noexcept;

    /// Ends every sounding note, the last first, and silences all channels.
    void AllNotesOff() noexcept;

    bool IsSynth(int32_t channel) const noexcept;
    ChannelState State(int32_t channel) const noexcept;  ///< what the channel was last sent

    // Destinations

    std::vector<std::string> Destinations() const;              ///< "None", "Software synthesizer", then the system's
    int32_t Destination(int32_t channel) const;                 ///< 0 while its device is not there or can't be opened
    bool SetDestination(int32_t channel, int32_t destination);  ///< false, and no change, when it can't be opened
    void ReopenDestinations();  ///< the system's; tries again for a synthesizer that is silent
    std::array<std::string, 16> DestinationNames() const;  ///< for keeping; also of devices that are not there
    void SetDestinations(const std::array<std::string, 16>& names);
    std::string_view SynthProblem() const;                  ///< why the synthesizer is silent; empty when it sounds
    std::string_view AwaitedDevice(int32_t channel) const;  ///< one that is away or can't be opened; else empty

    // Sources

    std::vector<std::string> Sources() const;
    bool IsOpen(int32_t source) const;
    void SetOpen(int32_t source, bool open);
    std::vector<std::string> OpenSources() const;  ///< names for keeping; also of sources that are not there
    void SetOpenSources(std::span<const std::string> names);

    /// Listens to all that there are and that come later, but not to "Midi Through", until sources are chosen.
    void OpenEverySource();
    bool OpensEverySource() const { return everySource_; }

    /// The source whose clock is wanted too, -1 for none. It is opened.
    void SetClockSource(int32_t source);

    /// Looks for the system's ports anew. Numbers may change; channels and open sources find their devices again. Says
    /// whether an open source was lost, perhaps with keys down.
    bool ReadPorts();

    /// The same, but the numbers stay, and a synthesizer whose output has ended comes back with it. To be called twice
    /// a second or so.
    bool Watch();

private:
    /// A port of the system that somebody wants, whether it is there or not.
    template <class Port>
    struct Wanted {
        std::string name;    // as the system gives it
        int32_t index = -1;  // in the system's list, -1 while it is not there
        std::unique_ptr<Port> port;
    };
    using Device = Wanted<OutPort>;
    using Source = Wanted<InPort>;

    struct Note {
        Device* device = nullptr;  // null: silent
        uint32_t order = 0;
    };
    struct Channel {
        Device* device = nullptr;
        ChannelState state;
        std::array<Note, 128> notes;
    };

    template <class Port>
    static void Locate(std::vector<std::unique_ptr<Wanted<Port>>>& wanted, const std::vector<std::string>& names);
    template <class Port>
    static bool Moved(Wanted<Port>& wanted, const std::vector<std::string>& names);
    bool FindPorts();
    void ListenToNewSources();
    void WatchSynth();
    void ResumeSynth(std::unique_ptr<OutPort> ended);

    Device& Named(const std::string& name);
    void Route(int32_t channel, Device& device);
    void SendTo(Device& device, int32_t status, int32_t data1, int32_t data2);
    void SendState(Device& device, int32_t channel);
    void Open(Device& device);
    void OpenSynth();
    void Restore(Device& device);
    void OpenAgain(Device& device);
    std::unique_ptr<OutPort> Exchange(Device& device, std::unique_ptr<OutPort> port);
    bool IsUsed(const Device& device) const;
    void Listen(int32_t index);
    void Open(Source& source);

    void Forget() noexcept;
    void EndNotes(int32_t onlyChannel) noexcept;

    std::unique_ptr<PortLayer> layer_;
    Input input_;
    std::vector<std::string> destinations_, sources_;              // as the system gives them
    std::vector<std::string> listedDestinations_, listedSources_;  // the same at the last ReadPorts
    Device none_{"None"}, synth_{synthName};
    bool synthTried_ = false;                       ///< opening one that has no sound takes half a second
    std::vector<std::unique_ptr<Device>> devices_;  // all others that were ever chosen
    std::vector<std::unique_ptr<Source>> inputs_;
    std::string clockSource_;
    bool everySource_ = false;
    std::future<std::unique_ptr<OutPort>> resumedSynth_;  // valid from the end of its output until it sounds again

    mutable ShortLock lock_;  // for what follows, and the devices' ports
    std::array<Channel, 16> channels_;
    std::vector<OutPort*> systemPorts_;  // open ones
    uint32_t order_ = 0;
};
