#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <optional>

#include "Process.h"
#include "ports/Synthesizer.h"

namespace {

OpenedSynthesizer OpenOnPulse() { return OpenSynthesizer(std::array{SoundOutput::PulseAudio}); }

/// The synthesizer on a PulseAudio server of its own, without sound hardware.
struct Pulse : testing::Test {
    void SetUp() override {
        std::string name = std::filesystem::temp_directory_path() / "pulse-XXXXXX";
        home = mkdtemp(name.data());
        const bool isInstalled = Process("sh -c 'command -v pulseaudio' > /dev/null").EndsWell();
        ASSERT_TRUE(isInstalled || !std::getenv("CI")) << "PulseAudio is not installed";
        if (!isInstalled) GTEST_SKIP() << "PulseAudio is not installed";
        setenv("PULSE_SERVER", (home / "socket").c_str(), 1);
        server.emplace("env -i PATH=\"$PATH\" HOME='" + home.string() +
                       "' pulseaudio -n --exit-idle-time=20 -L 'module-null-sink sink_name=out norewinds=1'"
                       " -L 'module-native-protocol-unix auth-anonymous=1 socket=" +
                       (home / "socket").string() + "' 2> /dev/null");
        ASSERT_TRUE(Eventually([this] { return (synthesizer = OpenOnPulse().port) != nullptr; }));
    }

    void TearDown() override {
        server.reset();
        std::filesystem::remove_all(home);
        unsetenv("PULSE_SERVER");
    }

    std::filesystem::path home;
    std::optional<Process> server;
    std::unique_ptr<OutPort> synthesizer;
};

/// Left and right, of a file of such pairs.
std::array<float, 2> Loudest(const std::filesystem::path& recording) {
    std::array<float, 2> loudest{}, frame{};
    std::ifstream file(recording, std::ios::binary);
    while (file.read(reinterpret_cast<char*>(frame.data()), sizeof frame))
        for (const size_t side : {0, 1}) loudest[side] = std::max(loudest[side], std::fabs(frame[side]));
    return loudest;
}

}  // namespace

TEST_F(Pulse, TheSynthesizerSoundsOnItsSideAndNoticesTheServersEnd) {
    const std::filesystem::path recording = home / "recording";
    const Process recorder("parec -d out.monitor --format=float32ne --channels=2 --latency-msec=50 2> /dev/null > '" +
                           recording.string() + "'");
    using Message = std::array<uint8_t, 3>;
    for (const Message organOnTheLeft : {Message{0xC0, 16}, {0xB0, 10, 0}, {0xB0, 91, 0}, {0x90, 60, 127}})
        synthesizer->Send(organOnTheLeft.data(), 3);
    EXPECT_TRUE(Eventually([&] { return Loudest(recording)[0] > 0.01F; }));
    const auto [left, right] = Loudest(recording);
    EXPECT_LT(right, left / 2);
    EXPECT_LT(left, 1);

    server->Signal(SIGKILL);
    EXPECT_TRUE(Eventually([this] { return !synthesizer->IsConnected(); }));
}

TEST_F(Pulse, AServerThatStandsStillHoldsNobodyUp) {
    server->Signal(SIGSTOP);
    synthesizer.reset();
    EXPECT_STREQ(OpenOnPulse().problem, "no sound output found");
    server->Signal(SIGCONT);
    EXPECT_TRUE(Eventually([] { return OpenOnPulse().port != nullptr; }));
}
