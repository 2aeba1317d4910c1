// How fast a song of a million events is: 500,000 notes in 16 tracks.

#include <benchmark/benchmark.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <random>
#include <vector>

#include "interface/ZephSeq.h"
#include "zephseq.h"

namespace {

using Bytes = std::vector<uint8_t>;
using Seconds = std::chrono::duration<double>;

void AppendNumber(Bytes& bytes, size_t value, int32_t size) {
    while (size--) bytes.push_back(uint8_t(value >> (8 * size)));
}

/// Notes of random keys and lengths, one after the other.
Bytes TrackOf(int32_t channel, int32_t notes, std::mt19937& random) {
    struct Message {
        int32_t tick;
        uint8_t status, key, velocity;
    };
    std::vector<Message> messages;
    const auto one = [&](auto... values) { return std::array{values...}[random() % sizeof...(values)]; };
    for (int32_t tick = 0; notes--; tick += one(0, 60, 120, 240)) {
        const auto key = uint8_t(30 + random() % 60);
        messages.push_back({tick, uint8_t(MidiStatus::NoteOn | channel), key, uint8_t(40 + random() % 88)});
        messages.push_back({tick + one(50, 110, 230), uint8_t(MidiStatus::NoteOff | channel), key, 64});
    }
    std::stable_sort(messages.begin(), messages.end(), [](auto& a, auto& b) { return a.tick < b.tick; });
    Bytes track;
    int32_t last = 0;
    for (const auto& [tick, status, key, velocity] : messages) {
        const int32_t time = tick - last;
        if (time > 127) track.push_back(uint8_t(time >> 7 | 128));
        track.insert(track.end(), {uint8_t(time & 127), status, key, velocity});
        last = tick;
    }
    track.insert(track.end(), {0, 0xFF, 0x2F, 0});
    return track;
}

const Bytes& BigFile() {
    static const Bytes file = [] {
        constexpr int32_t tracks = 16, notes = 500'000;
        std::mt19937 random(1);
        Bytes bytes{'M', 'T', 'h', 'd'};
        AppendNumber(bytes, 6, 4);
        for (const size_t value : {1, tracks, 480}) AppendNumber(bytes, value, 2);
        for (int32_t channel = 0; channel < tracks; ++channel) {
            const Bytes track = TrackOf(channel, notes / tracks, random);
            bytes.insert(bytes.end(), {'M', 'T', 'r', 'k'});
            AppendNumber(bytes, track.size(), 4);
            bytes.insert(bytes.end(), track.begin(), track.end());
        }
        return bytes;
    }();
    return file;
}

template <class Work>
double Time(Work work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return Seconds(std::chrono::steady_clock::now() - start).count();
}

void LoadInAFreshProcess(benchmark::State& state) {
    const Bytes& file = BigFile();
    for (auto run : state) {
        int ends[2];
        if (pipe(ends)) return state.SkipWithError("no pipe");
        if (const pid_t child = fork(); !child) {
            const auto song = std::make_shared<CMidiSequence>();
            const double seconds = Time([&] { song->ReadFile(file); });
            _exit(write(ends[1], &seconds, sizeof seconds) < 0);
        } else {
            double seconds = 0;
            if (read(ends[0], &seconds, sizeof seconds) < 0) return state.SkipWithError("no answer");
            state.SetIterationTime(seconds);
            waitpid(child, nullptr, 0);
        }
        close(ends[0]);
        close(ends[1]);
    }
}
BENCHMARK(LoadInAFreshProcess)->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(20);

/// The engine with the big song in slot 0.
struct BigSong : benchmark::Fixture {
    void SetUp(benchmark::State&) override {
        ObjectsInit(EditionCode::Tavrolo);
        SmfLoad(0, BigFile().data(), int32_t(BigFile().size()));
    }
    void TearDown(benchmark::State&) override { ObjectsClose(); }
};

BENCHMARK_DEFINE_F(BigSong, Save)(benchmark::State& state) {
    for (auto run : state) benchmark::DoNotOptimize(SmfSavePrepare(0, "Song"));
}

BENCHMARK_DEFINE_F(BigSong, Walk)(benchmark::State& state) {
    for (auto run : state) {
        int32_t id = 0, ticks, status, value1, value2, value3;
        do SmfGetNextEvent(0, &id, &ticks, &status, &value1, &value2, &value3);
        while (id);
    }
}

/// Additions, deletions and moves anywhere, each with its undo step; now and then a copy of the whole song goes ahead,
/// as a player takes one.
BENCHMARK_DEFINE_F(BigSong, Edit)(benchmark::State& state) {
    std::mt19937 random(2);
    CMidiSequence& song = *zephSeq->Edit(0);
    const auto anywhere = [&] { return int32_t(random() % uint32_t(song.LastTick())); };
    std::shared_ptr<CMidiSequence> copy;
    std::vector<double> times;
    for (auto run : state) {
        if (times.size() % 100 == 0) copy = song.Copy();
        const int32_t tick = anywhere();
        int32_t id = song.FirstAt(tick);
        const std::string place = song.TimeText(anywhere());
        const double seconds = Time([&] {
            switch (times.size() % 3) {
                case 0:
                    return void(
                        SmfAddEventNoPointer(0, tick, MidiStatus::Controller, ControllerNumber::Volume, 100, 0, ""));
                case 1:
                    return SmfDeleteEvent(0, &id);
                default:
                    return SmfSetEventTicks(0, &id, place.c_str());
            }
        });
        state.SetIterationTime(seconds);
        times.push_back(seconds);
    }
    std::sort(times.begin(), times.end());
    state.counters["99.9%_us"] = 1e6 * times[times.size() * 999 / 1000];
    state.counters["worst_us"] = 1e6 * times.back();
    state.counters["bytes_an_event"] = double(CMidiSequence::Memory()) / song.Size();
}

BENCHMARK_DEFINE_F(BigSong, CopyForUndo)(benchmark::State& state) {
    for (auto run : state) benchmark::DoNotOptimize(zephSeq->Edit(0)->Copy());
}

BENCHMARK_DEFINE_F(BigSong, TransposeAndUndo)(benchmark::State& state) {
    for (auto run : state) {
        SmfEditTranspose(0, 0, 0, "1111111111111111", 1, 0);
        SmfUndo(0);
    }
}

BENCHMARK_DEFINE_F(BigSong, QuantizeAndUndo)(benchmark::State& state) {
    for (auto run : state) {
        SmfEditQuantize(0, 0, 0, "1111111111111111", 4);
        SmfUndo(0);
    }
}

BENCHMARK_REGISTER_F(BigSong, Save)->Unit(benchmark::kMillisecond);
BENCHMARK_REGISTER_F(BigSong, Walk)->Unit(benchmark::kMillisecond);
BENCHMARK_REGISTER_F(BigSong, Edit)->Unit(benchmark::kMicrosecond)->UseManualTime()->Iterations(20'000);
BENCHMARK_REGISTER_F(BigSong, CopyForUndo)->Unit(benchmark::kMicrosecond);
BENCHMARK_REGISTER_F(BigSong, TransposeAndUndo)->Unit(benchmark::kMillisecond);
BENCHMARK_REGISTER_F(BigSong, QuantizeAndUndo)->Unit(benchmark::kMillisecond);

}  // namespace
