#include <gtest/gtest.h>

#include <chrono>

#include "Sent.h"
#include "play/MidiOut.h"
#include "ports/Cable.h"
#include "ports/MidiPort.h"

namespace {

/// Test destinations 2 to 4 and sources 0 and 1; all channels go to the synthesizer at first.
struct Ports : testing::Test {
    CMidiPort port{(ZephTestMidi(3, 2, 1), PortLayer::Make()), [](std::span<const uint8_t>) {}};
};

}  // namespace

TEST_F(Ports, EndAllNotesWhereTheyBeganTheLastFirst) {
    port.SetDestination(1, 3);
    port.SendMidiMessage(0x90, 60, 100);
    port.SendMidiMessage(0x91, 64, 100);
    port.SendMidiMessage(0x90, 67, 100);
    port.SendMidiMessage(0x90, 62, 100);
    port.SendMidiMessage(0x80, 62, 64);
    SentText();
    port.AllNotesOff();
    const std::vector<SentMessage> sent = TakeSent();
    ASSERT_EQ(sent.size(), 3U + 48U);
    EXPECT_EQ(sent[0].bytes, "80 43 00");
    EXPECT_EQ(sent[1].bytes, "81 40 00");
    EXPECT_EQ(sent[1].destination, 3);
    EXPECT_EQ(sent[2].bytes, "80 3c 00");
    EXPECT_EQ(sent[3 + 2 * 3].bytes, "b2 7b 00");
    EXPECT_EQ(sent[3 + 2 * 3 + 1].bytes, "b2 78 00");
    EXPECT_EQ(sent[3 + 2 * 3 + 2].bytes, "e2 00 40");
}

TEST_F(Ports, MoveAChannelWithItsSoundButNotItsNotes) {
    for (const auto& [status, data1, data2] : {std::array{0xB0, 0, 8},
                                               {0xB0, 32, 1},
                                               {0xC0, 5, 0},
                                               {0xB0, 7, 90},
                                               {0xB0, 101, 0},
                                               {0xB0, 6, 12},
                                               {0xB0, 64, 127},
                                               {0xE0, 0, 80}})
        port.SendMidiMessage(status, data1, data2);
    port.SendMidiMessage(0xB0, 1, 20);
    port.SendMidiMessage(0xB0, 121, 0);  // takes modulation, pedal and wheel back
    port.SendMidiMessage(0xD0, 30, 0);
    port.SendMidiMessage(0x90, 60, 100);
    SentText();
    port.SetDestination(0, 2);
    EXPECT_EQ(SentText(), "1: 80 3c 00, 2: b0 00 08, 2: b0 20 01, 2: c0 05, 2: b0 07 5a, 2: d0 1e");
    port.SendMidiMessage(0xB0, 64, 127);
    SentText();
    port.SetDestination(0, 9);
    EXPECT_EQ(SentText(), "2: b0 40 00");
    EXPECT_EQ(port.Destination(0), 0);
    port.SendMidiMessage(0x90, 60, 100);
    EXPECT_EQ(SentText(), "");
}

TEST_F(Ports, BringADeviceThatIsBackUpToDate) {
    port.SetDestination(0, 4);
    port.SendMidiMessage(0xC0, 5, 0);
    port.SendMidiMessage(0x90, 60, 100);
    ZephTestMidi(2, 2, 1);  // its cable is pulled
    port.ReadPorts();
    port.SendMidiMessage(0x80, 60, 0);
    port.SendMidiMessage(0xB0, 7, 90);
    EXPECT_EQ(SentText(), "");
    ZephTestMidi(3, 2, 1);
    port.ReadPorts();
    EXPECT_EQ(SentText(), "4: b0 7b 00, 4: c0 05, 4: b0 07 5a");
    port.ReadPorts();
    EXPECT_EQ(SentText(), "");
}

TEST_F(Ports, SendMessagesWrittenAsText) {
    port.SetDestination(4, 2);
    port.SetDestination(3, 4);
    const struct {
        const char* text;
        const char* sent;
    } cases[] = {
        {"90 3c fa f2 05 01 f4 f8 ", "1: 90 3c 00, 2: fa, 4: fa, 2: f2 05 01, 4: f2 05 01, 2: f8, 4: f8"},
        {"05 93 3c 64 11 c3 07", "4: 93 3c 64, 4: c3 07"},
        {"f0 43 10 f7 05 b0 07", "2: f0 43 10 f7, 4: f0 43 10 f7, 1: b0 07 00"},
        {"f0 43 10 f7", "2: f0 43 10 f7, 4: f0 43 10 f7"},
        {"f0 43 10", ""},
        {"f7 f0 43 b0 07 10", "1: b0 07 10"},
        {"", ""},
    };
    for (const auto& [text, sent] : cases) {
        port.SendMidiData(text);
        EXPECT_EQ(SentText(), sent) << text;
    }
}

TEST_F(Ports, ForgetWhatAResetDeviceHeld) {
    port.SetDestination(4, 2);
    port.SendMidiMessage(0x94, 60, 100);
    port.SendMidiMessage(0xC4, 60, 0);
    port.SendMidiMessage(0x90, 60, 100);
    port.SendMidiMessage(0xC0, 60, 0);
    port.SysexMessage("F0 7E 7F 09 01 F7 ");
    EXPECT_EQ(port.State(4), ChannelState());
    EXPECT_EQ(port.State(0).program, 60);  // the synthesizer gets no system messages
    SentText();
    port.AllNotesOff();
    EXPECT_EQ(SentText().substr(0, 24), "1: 80 3c 00, 1: b0 7b 00");
    port.SysexMessage(std::string(1501, '0'));
    EXPECT_EQ(SentText(), "");
}

namespace {

/// Devices that come, go and change their places.
struct Cables final : PortLayer {
    static inline std::vector<std::string> names;
    static inline std::string sent;
    static inline int pulled = 0;  // how often all were

    struct Out final : OutPort {
        explicit Out(std::string name) : name(std::move(name)) {}
        bool IsConnected() const override { return since == pulled; }
        void Send(const uint8_t*, int) noexcept override {
            if (IsConnected()) sent += name + " ";
        }
        std::string name;
        int since = pulled;
    };

    std::vector<std::string> Destinations() override { return names; }
    std::vector<std::string> Sources() override { return names; }
    std::unique_ptr<OutPort> OpenOut(int index) override {
        const std::string& name = names[size_t(index)];
        return name.starts_with("Held") ? nullptr : std::make_unique<Out>(name);
    }
    std::unique_ptr<InPort> OpenIn(int, bool, Received) override { return std::make_unique<InPort>(); }
    std::unique_ptr<OutPort> OpenSynth() override { return nullptr; }
};

std::string WhereItGoes(CMidiPort& port, int32_t channel) {
    Cables::sent.clear();
    port.SendMidiMessage(0x90 + channel, 60, 100);
    port.SendMidiMessage(0x80 + channel, 60, 0);
    return Cables::sent.substr(0, Cables::sent.size() / 2);
}

}  // namespace

TEST(Cables, AreFollowedByName) {
    Cables::names = {"Keys 20:0", "Keys 24:0", "Box 28:0"};
    CMidiPort port(std::make_unique<Cables>(), [](std::span<const uint8_t>) {});
    port.SetDestination(0, 2);
    port.SetDestination(1, 3);
    port.SetDestination(2, 4);
    port.SetOpen(2, true);
    EXPECT_EQ(port.Destinations()[2], "Keys");

    Cables::names = {"Box 16:0", "Keys 24:0", "Keys 32:0"};
    port.ReadPorts();
    EXPECT_EQ(port.Destination(0), 4);
    EXPECT_EQ(port.Destination(1), 3);
    EXPECT_EQ(port.Destination(2), 2);
    EXPECT_TRUE(port.IsOpen(0));
    EXPECT_EQ(WhereItGoes(port, 0), "Keys 32:0 ");
    EXPECT_EQ(WhereItGoes(port, 2), "Box 16:0 ");

    Cables::names = {"Keys 24:0"};
    port.ReadPorts();
    EXPECT_EQ(port.Destination(0), 0);
    EXPECT_EQ(WhereItGoes(port, 0), "");
    EXPECT_EQ(port.DestinationNames()[0], "Keys 32:0");
    EXPECT_EQ(port.OpenSources(), std::vector<std::string>{"Box 16:0"});

    ++Cables::pulled;  // and plugged in again before anybody looked
    EXPECT_EQ(WhereItGoes(port, 1), "");
    port.ReadPorts();
    EXPECT_EQ(WhereItGoes(port, 1), "Keys 24:0 ");

    // A stored configuration on the next day, with one device missing
    Cables::names = {"Keys 40:0", "Keys 44:0"};
    CMidiPort next(std::make_unique<Cables>(), [](std::span<const uint8_t>) {});
    next.SetDestinations(port.DestinationNames());
    next.SetOpenSources(port.OpenSources());
    EXPECT_EQ(next.Destination(0) + next.Destination(1), 2 + 3);
    EXPECT_EQ(next.Destination(2), 0);
    EXPECT_EQ(next.Destination(3), 1);
    Cables::names.push_back("Box 48:0");
    next.ReadPorts();
    EXPECT_EQ(WhereItGoes(next, 2), "Box 48:0 ");
    EXPECT_TRUE(next.IsOpen(2));
}

TEST(Cables, AreWatchedWithoutChangingTheirNumbers) {
    Cables::names = {"Midi Through 14:0", "Keys 20:0", "Box 24:0"};
    CMidiPort port(std::make_unique<Cables>(), [](std::span<const uint8_t>) {});
    port.OpenEverySource();
    Cables::names = {"Midi Through 14:0", "Box 24:0", "Pads 28:0"};
    EXPECT_TRUE(port.Watch()) << "keys may have been down";
    EXPECT_FALSE(port.Watch());
    EXPECT_EQ(port.OpenSources(), (std::vector<std::string>{"Box 24:0", "Pads 28:0"}));
    EXPECT_FALSE(port.IsOpen(1));
    EXPECT_FALSE(port.SetDestination(0, 3));
    EXPECT_TRUE(port.SetDestination(0, 4));
    EXPECT_EQ(port.Destination(0), 4);
    EXPECT_EQ(WhereItGoes(port, 0), "Box 24:0 ");

    port.SetOpen(2, false);  // from now on the musician chooses
    Cables::names.push_back("Keys 32:0");
    port.Watch();
    EXPECT_EQ(port.OpenSources(), std::vector<std::string>{"Pads 28:0"});
}

TEST(Cables, ThatAnotherProgramHoldsAreNotChosen) {
    Cables::names = {"Held 20:0"};
    CMidiPort port(std::make_unique<Cables>(), [](std::span<const uint8_t>) {});
    EXPECT_FALSE(port.SetDestination(0, 2));
    EXPECT_EQ(port.Destination(0), CMidiPort::synth);
    EXPECT_EQ(port.SynthProblem(), "no sound output found");
}

TEST(Cables, CarryMoreThanTheSystemHoldsInOrderAndNoFasterThanTheyCan) {
    using Time = std::chrono::steady_clock;
    struct Device final : OutPort {
        explicit Device(std::vector<uint8_t>& got) : got(got) {}
        void Send(const uint8_t* data, int size) noexcept override {
            got.insert(got.end(), data, data + size);
            const double carried = std::chrono::duration<double>(Time::now() - start).count() * 3125;
            EXPECT_LE(double(got.size()) - carried, 4096);
        }
        std::vector<uint8_t>& got;
        const Time::time_point start = Time::now();
    };
    std::vector<uint8_t> dump(5000), got;
    for (size_t i = 0; i < dump.size(); ++i) dump[i] = uint8_t(i % 127);
    dump.front() = 0xF0;
    dump.back() = 0xF7;
    const std::vector<uint8_t> note{0x90, 60, 100};
    std::vector<uint8_t> sent;
    std::unique_ptr<OutPort> cable = AtCableSpeed(std::make_unique<Device>(got));
    for (const std::vector<uint8_t>& message : {note, dump, note}) {
        cable->Send(message.data(), int(message.size()));
        if (sent.empty()) {
            EXPECT_EQ(got, note) << "what fits goes at once";
        }
        sent.insert(sent.end(), message.begin(), message.end());
    }
    cable.reset();
    EXPECT_EQ(got, sent);
}

namespace {
struct Semitones final : LiveMessages {
    int32_t semitones = 0;
    std::string recorded;
    int32_t Transposition() noexcept override { return semitones; }
    void Record(int32_t, int32_t data1, int32_t) noexcept override { recorded += std::to_string(data1) + " "; }
};
}  // namespace

TEST_F(Ports, LiveNotesAreTransposedAndEndAsTheyBegan) {
    std::atomic<int32_t> window{4};
    MidiMessageOut out(port, window);
    Semitones live;
    out.Use(&live);
    live.semitones = 3;
    out(0x90, 60, 100);
    out(0x90, 126, 100);
    out(0x99, 60, 100);
    out(0x92, 60, 100, true);
    out(0xB0, 60, 100);
    live.semitones = -5;
    out(0x90, 2, 100);
    out(0xA0, 60, 5);
    out(0x90, 60, 90);  // struck again: the old sound must not stay
    window = 1;
    out(0x80, 60, 0);
    out(0x90, 126, 0);
    EXPECT_EQ(live.recorded, "63 117 60 60 60 9 63 63 55 55 117 ");
    EXPECT_EQ(SentText(),
              "1: 90 3f 64, 1: 90 75 64, 1: 99 3c 64, 1: 92 3c 64, 1: b0 3c 64, 1: 90 09 64, 1: a0 3f 05, "
              "1: 80 3f 00, 1: 90 37 5a, 1: 80 37 00, 1: 90 75 00");
}
