// Event list, piano roll and staff on a song of 100,000 events, in windows of 1600 x 1000: a page drawn anew, a step of
// a drag, and a tick of the followers.

#include <benchmark/benchmark.h>

#include <QMouseEvent>
#include <chrono>
#include <thread>

#include "LongSong.h"
#include "WindowBench.h"
#include "sequencer/eventlist/SeqEventList.h"
#include "sequencer/roll/SeqRoll.h"
#include "sequencer/staff/SeqStaff.h"
#include "shared/play/Transport.h"

using namespace GlobalStuff;

namespace {

template <class Editor>
Editor& TurnedTo(int64_t bar) {
    Editor::Window()->ShowChannel(2, int32_t(bar));
    return *Editor::Window();
}

template <class Editor>
void Page(benchmark::State& state) {
    Editor& editor = TurnedTo<Editor>(state.range(0));
    for (auto run : state) editor.ShowSong();
}

void Mouse(QWidget& canvas, QEvent::Type type, QPoint point) {
    QMouseEvent event(type, point, canvas.mapToGlobal(point), Qt::LeftButton, Qt::LeftButton, Qt::NoModifier);
    QApplication::sendEvent(&canvas, &event);
}

void Drag(benchmark::State& state) {
    auto& roll = *TurnedTo<SeqRoll>(state.range(0)).findChild<PianoRoll*>();
    const QPoint note = PianoRoll::NoteAt(1).value().place.topLeft();
    Mouse(roll, QEvent::MouseButtonPress, note);
    int step = 0;
    for (auto run : state) Mouse(roll, QEvent::MouseMove, note + QPoint(20 + ++step % 50, 0));
    Mouse(roll, QEvent::MouseButtonRelease, note);
}

void AllRows(benchmark::State& state) {
    SeqStaff& window = TurnedTo<SeqStaff>(state.range(0));
    window.findChild<QComboBox*>("popStaffChannel")->setCurrentText("All");
    for (auto run : state) window.ShowSong();
}

void StaffDrag(benchmark::State& state) {
    auto& staff = *TurnedTo<SeqStaff>(state.range(0)).findChild<Staff*>();
    QPoint note(0, 0);
    for (int at = 0; at < 100'000 && Engine(StaffGetEventAt)(note.x(), note.y(), nullptr) < 0; ++at)
        note = {at / 100, at % 100};
    Mouse(staff, QEvent::MouseButtonPress, note);
    int step = 0;
    for (auto run : state) {
        Mouse(staff, QEvent::MouseMove, note + QPoint(20 + ++step % 50, 0));
        QCoreApplication::processEvents();  // the preview is drawn by the paint event
    }
    Mouse(staff, QEvent::MouseButtonRelease, note);
}

/// Ticks come at their usual distance: read the processor time, which includes the turning of pages.
void Follow(benchmark::State& state) {
    Engine(SmfPlay)(0, int32_t(state.range(0)), 0, 0, 0, 0, 0);
    SequencerPlay.Enabled = true;
    for (auto run : state) {
        SequencerPlay.Run();
        std::this_thread::sleep_for(std::chrono::milliseconds(15));
    }
    StopPlayingAndWait();
}

void FirstAndLastBars(benchmark::internal::Benchmark* bench) {
    bench->ArgName("bar")->Arg(1)->Arg(980)->Iterations(200)->Unit(benchmark::kMillisecond);
}

BENCHMARK(Page<SeqEventList>)->Apply(FirstAndLastBars);
BENCHMARK(Page<SeqRoll>)->Apply(FirstAndLastBars);
BENCHMARK(Page<SeqStaff>)->Apply(FirstAndLastBars);
BENCHMARK(AllRows)->Apply(FirstAndLastBars);
BENCHMARK(StaffDrag)->Apply(FirstAndLastBars);
BENCHMARK(Drag)->Apply(FirstAndLastBars);
BENCHMARK(Follow)->Apply(FirstAndLastBars);

void Prepare() {
    MakeLongSong();
    for (const int32_t id : {WindowId::Sequencer, WindowId::Staff, WindowId::EventList, WindowId::PianoRoll})
        if (MainWindow* window = OpenWindow(id)) window->SetFormSize({1600, 1000});
}

}  // namespace

int main(int count, char** arguments) { return RunWindowBench(count, arguments, EditionCode::Tavrolo, Prepare); }
