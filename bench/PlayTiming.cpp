// How exactly a song reaches another program, through real ports on a JACK server without sound hardware.
// PlayTiming [minutes] [busy]: ten minutes of sixteenth notes, with "busy" while all processors work.
//
// Each processor of a virtual machine can be held up for some milliseconds, and a message passes through four threads.
// Measure there on one processor, "taskset -c 1 PlayTiming". "alone" is how late a thread wakes up that does nothing
// but wait for the same places: no program can be better.

#include <algorithm>
#include <chrono>
#include <cstdio>

#include "../tests/engine/JackSession.h"
#include "Lateness.h"
#include "interface/ZephSeq.h"
#include "play/Clock.h"

int main(int count, char** arguments) {
    const double minutes = count > 1 ? std::atof(arguments[1]) : 10;
    std::atomic<bool> busy{count > 2};
    std::vector<std::thread> workers;
    for (unsigned i = 0; busy && i < std::thread::hardware_concurrency(); ++i)
        workers.emplace_back([&] {
            while (busy) {
            }
        });

    JackSession listener(96000, 32);  // cycles of a third of a millisecond
    ObjectsInit(EditionCode::Tavrolo);
    MidiPortSetChannelDevice(0, Listener(MidiPortGetNameDest));
    SmfInit(0);
    const int32_t notes = int32_t(minutes * 60000 / milliseconds);
    for (int32_t i = 0; i < notes; ++i)
        zephSeq->Edit(0)->AddNote({i * sixteenth, 60, 100, 0, 0, 0, 0, MidiStatus::NoteOn},
                                  i * sixteenth + sixteenth / 2);
    SmfPlay(0, 1, 0, 0, 0, 0, 0);
    std::this_thread::sleep_for(std::chrono::milliseconds(15));
    const double start = double(zephSeq->transport.TimeOf(0)) / 1e6;
    std::vector<double> alone;
    std::thread witness = Clock::StartThread([&] {
        for (int32_t i = 1; i < notes; ++i) {
            const double place = start + i * milliseconds;
            Clock::SleepUntil(int64_t(place * 1e6));
            alone.push_back(double(Clock::Now()) / 1e6 - place);
        }
    });
    while (IsPlaying()) std::this_thread::sleep_for(std::chrono::milliseconds(15));
    witness.join();
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
    ObjectsClose();
    busy = false;
    for (std::thread& worker : workers) worker.join();

    std::vector<double> lateness;
    for (size_t note = 0; 2 * note < listener.Count(); ++note)
        lateness.push_back(listener[2 * note].time - start - double(note) * milliseconds);
    std::printf("%zu of %d messages arrived; lateness in ms:\n", listener.Count(), notes * 2);
    if (lateness.size() < 10) return 1;
    const auto tenth = ptrdiff_t(lateness.size() / 10);
    Print("all", lateness);
    Print("first tenth", {lateness.begin(), lateness.begin() + tenth});
    Print("last tenth", {lateness.end() - tenth, lateness.end()});
    Print("alone", alone);
}
