// How long each main window takes to open, what the program costs while all are open and nothing plays, and how exactly
// a song reaches another program while all views follow it. AllWindows [minutes]; PlayTiming says how to measure.

#include <QElapsedTimer>
#include <QTemporaryDir>
#include <QTimer>
#include <ctime>

#include "../../tests/engine/JackSession.h"
#include "../Lateness.h"
#include "platform/Controls.h"
#include "shared/engine/Engine.h"
#include "shared/play/Transport.h"
#include "shared/program/MainWindows.h"
#include "shell/App.h"

using namespace GlobalStuff;

namespace {

void Wait(double seconds) {
    QEventLoop loop;
    QTimer::singleShot(int(seconds * 1000), &loop, &QEventLoop::quit);
    loop.exec();
}

template <class Open>
void PrintOpening(const char* name, Open open) {
    QElapsedTimer time;
    time.start();
    open();
    QCoreApplication::processEvents();
    std::printf("%-30s %4lld ms\n", name, time.elapsed());
}

/// The synthesizer's threads count too.
void PrintIdleCost() {
    constexpr int seconds = 10;
    Wait(1);
    const std::clock_t before = std::clock();
    Wait(seconds);
    std::printf("idle: %.1f %% of a processor\n", 100.0 * double(std::clock() - before) / CLOCKS_PER_SEC / seconds);
}

void PrintTiming(const JackSession& listener, double minutes) {
    Engine(MidiPortSetChannelDevice)(0, Listener(Engine(MidiPortGetNameDest)));
    const auto notes = int32_t(minutes * 60000 / milliseconds);
    for (int32_t ticks = 0; ticks < notes * sixteenth; ticks += sixteenth) {
        Engine(SmfAddEventNoPointer)(SequenceSlot::Song, ticks, MidiStatus::NoteOn, 60, 100, 0, "");
        Engine(SmfAddEventNoPointer)(SequenceSlot::Song, ticks + sixteenth / 2, MidiStatus::NoteOff, 60, 0, 0, "");
        Engine(SmfAddEventNoPointer)(SequenceSlot::Song, ticks, MetaType::Lyric, 0, 0, 0, "la ");
    }
    Engine(SmfSetTempo)(SequenceSlot::Song, 120);
    PushButton* play = OpenWindow(WindowId::Sequencer)->findChild<PushButton*>("btnPlay");
    DisplaySequencerWindow();
    Wait(1);
    play->click();
    Wait(minutes * 60 + 1);

    std::vector<double> times;
    for (size_t i = 0; i < listener.Count(); ++i)
        if (IsNoteOn(listener[i].bytes[0])) times.push_back(listener[i].time);
    std::printf("%zu of %d notes arrived; lateness in ms:\n", times.size(), notes);
    if (!times.empty()) Print("all", LatenessOf(times));
}

}  // namespace

int main(int argumentCount, char** arguments) {
    const double minutes = argumentCount > 1 ? std::atof(arguments[1]) : 1;
    JackSession listener(96000, 32);
    listener.End();  // its short cycles would count as the program's cost
    const QTemporaryDir home;
    qputenv("HOME", home.path().toUtf8());
    qputenv("QT_QPA_PLATFORM", "offscreen");
    App app(argumentCount, arguments);
    PrintOpening("first start", [&app] { app.Open(EditionCode::Tavrolo); });
    for (int32_t id = WindowId::Sequencer; id <= WindowId::SongPlayer; ++id)
        if (id != WindowId::Mirandol) PrintOpening(KindOfWindow(id).title, [id] { OpenWindow(id); });
    PrintIdleCost();

    listener.Begin();
    Engine(ObjectsClose)();
    Engine(ObjectsInit)(EditionCode::Tavrolo);
    Engine(SmfInit)(SequenceSlot::Song);
    PrintTiming(listener, minutes);
    StopPlayingAndWait();
    Engine(ObjectsClose)();
}
