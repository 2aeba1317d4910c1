// How long the settings window takes to stand, with 500 multi-voices in use and 20 ports in each list.

#include <benchmark/benchmark.h>
#include <jack/jack.h>

#include <QTimer>
#include <string>

#include "WindowBench.h"
#include "shared/engine/Engine.h"
#include "shared/music/Instruments.h"
#include "shared/program/Command.h"

namespace {

constexpr int ports = 20;

void OpenAndLeave(benchmark::State& state) {
    for (auto run : state) {
        QTimer::singleShot(0, [] {
            QApplication::activeModalWidget()->grab();
            QApplication::activeModalWidget()->close();
        });
        Command::Find("FilePreference")->Run();
    }
    int32_t last = ports - 1;
    Engine(MidiPortGetNameSource)(&last, nullptr, 0);
    if (last < 0) state.SetLabel("without the ports: no JACK server runs");
}
BENCHMARK(OpenAndLeave)->Unit(benchmark::kMillisecond);

void AddPorts() {
    jack_client_t* client = jack_client_open("bench", JackNoStartServer, nullptr);
    if (!client) return;
    for (int port = 0; port < 2 * ports; ++port)
        jack_port_register(client, ("port " + std::to_string(port)).c_str(), JACK_DEFAULT_MIDI_TYPE,
                           port < ports ? JackPortIsInput : JackPortIsOutput, 0);
    jack_activate(client);
}

void Prepare() {
    for (int32_t voice = 0; voice < GlobalStuff::multiVoiceCount; ++voice)
        Engine(SetVoiceName)(voice, QByteArray("Voice " + QByteArray::number(voice)));
}

}  // namespace

int main(int count, char** arguments) {
    AddPorts();
    return RunWindowBench(count, arguments, EditionCode::Tavrolo, Prepare);
}
