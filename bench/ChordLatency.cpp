// How long the band takes to follow a chord, through real ports on a JACK server without sound hardware: from the last
// key at the MIDI input to the first new note at another program, less the time that a grip is given to settle.
// ChordLatency [chords]: 500. On a virtual machine "taskset -c 1 ChordLatency", see PlayTiming.

#include <chrono>
#include <cstdio>

#include "../tests/engine/JackSession.h"
#include "../tests/engine/TestStyle.h"
#include "Lateness.h"
#include "interface/ZephSeq.h"

namespace {

constexpr double settling = 20;  // milliseconds
constexpr uint8_t padOn = MidiStatus::NoteOn + 12;

/// A program beside the engine that presses chords.
class JackKeyboard {
public:
    JackKeyboard() : client_(jack_client_open("keyboard", JackNoStartServer, nullptr)) {
        port_ = jack_port_register(client_, "keys", JACK_DEFAULT_MIDI_TYPE, JackPortIsOutput, 0);
        jack_set_process_callback(
            client_,
            [](jack_nframes_t frames, void* self) {
                static_cast<JackKeyboard*>(self)->Process(frames);
                return 0;
            },
            this);
        jack_activate(client_);
    }
    ~JackKeyboard() { jack_client_close(client_); }

    /// Lets go of the old keys and presses three new ones together. Returns when, in milliseconds on the server's
    /// clock.
    double Press(const std::array<uint8_t, 3>& keys) {
        next_ = keys;
        waits_ = true;
        while (waits_) std::this_thread::sleep_for(std::chrono::microseconds(100));
        return time_;
    }

private:
    void Process(jack_nframes_t frames) {
        void* const buffer = jack_port_get_buffer(port_, frames);
        jack_midi_clear_buffer(buffer);
        if (!waits_) return;
        const auto send = [&](uint8_t key, uint8_t velocity) {
            const uint8_t message[] = {MidiStatus::NoteOn, key, velocity};
            jack_midi_event_write(buffer, 0, message, sizeof message);
        };
        for (const uint8_t key : held_) send(key, 0);
        for (const uint8_t key : next_) send(key, 90);
        held_ = next_;
        time_ = double(Clock::Now()) / 1e6;
        waits_ = false;
    }

    jack_client_t* client_;
    jack_port_t* port_;
    std::array<uint8_t, 3> held_{}, next_{};
    std::atomic<bool> waits_{false};
    double time_ = 0;
};

}  // namespace

int main(int count, char** arguments) {
    const int32_t chords = count > 1 ? std::atoi(arguments[1]) : 500;
    JackSession listener(96000, 32);  // cycles of a third of a millisecond
    JackKeyboard keyboard;
    ObjectsInit(EditionCode::Tavrolo);
    const int32_t destination = Listener(MidiPortGetNameDest);
    for (int32_t channel = 0; channel < 16; ++channel) MidiPortSetChannelDevice(channel, destination);
    MidiPortSetMidiInOpen(PortNamed(MidiPortGetNameSource, "keyboard:keys"), 1);
    SetWindow(WindowId::Live);
    zephSeq->styles[0] = TestStyle();
    zephSeq->live.StyleLoaded(0, "Test.sty");

    std::vector<double> delays;
    for (int32_t i = 0; i < chords; ++i) {
        while (zephSeq->live.Place().tick > 1600)  // a chord just ahead of a bar line is heard with the new bar
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
        const size_t before = listener.Count();
        const double pressed =
            keyboard.Press(i % 2 ? std::array<uint8_t, 3>{41, 45, 48} : std::array<uint8_t, 3>{36, 40, 43});
        std::this_thread::sleep_for(std::chrono::milliseconds(60 + i * 7 % 90));
        for (size_t message = before; message < listener.Count(); ++message) {
            const JackSession::Arrival& arrival = listener[message];
            if (arrival.bytes[0] != padOn || arrival.time < pressed + settling / 2)
                continue;  // a note of the old chord
            delays.push_back(arrival.time - pressed - settling);
            break;
        }
    }
    ObjectsClose();
    if (delays.empty()) return 1;
    std::printf("%zu of %d chords were followed; milliseconds beyond the settling time:\n", delays.size(), chords);
    Print("all", delays);
}
