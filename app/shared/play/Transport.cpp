#include "shared/play/Transport.h"

#include <QCoreApplication>
#include <QPointer>
#include <QTimer>
#include <algorithm>
#include <vector>

#include "platform/Guarded.h"
#include "platform/Progress.h"
#include "shared/engine/Engine.h"
#include "shared/music/Channels.h"
#include "shared/program/Log.h"

namespace {

QPointer<QTimer> timer;

std::vector<GlobalStuff::Ticker*>& Tickers() {
    static std::vector<GlobalStuff::Ticker*> tickers;
    return tickers;
}

/// All that play buttons start has a follower. The live window's band has neither.
constexpr GlobalStuff::Ticker* followers[] = {&GlobalStuff::SequencerPlay, &GlobalStuff::StyleEditorPlay,
                                              &GlobalStuff::CrvPlay, &GlobalStuff::CrvPlayUnstructured};

bool Followed() {
    using namespace GlobalStuff;
    return bSequencerPlaying || bStylePlaying || bCrvPlaying || std::ranges::any_of(followers, &Ticker::Enabled);
}

bool Busy() { return Engine(IsPlaying)() == 1 || Followed(); }

void EndPause() {
    if (std::exchange(GlobalStuff::bPaused, false)) GlobalStuff::UnmuteAll();
}

}  // namespace

GlobalStuff::Ticker::Ticker(const char* place, std::function<void()> tick) : Tick(std::move(tick)), place_(place) {
    Tickers().push_back(this);
}

GlobalStuff::Ticker::~Ticker() { std::erase(Tickers(), this); }

void GlobalStuff::Ticker::Run() {
    if (Enabled && Tick) Guarded(place_, Tick);
}

void GlobalStuff::StartTickers() {
    timer = new QTimer(qApp);
    timer->setTimerType(Qt::PreciseTimer);
    timer->callOnTimeout(RunTickers);
    timer->start(15);
}

void GlobalStuff::StopTickers() { delete timer; }

void GlobalStuff::RunTickers() {
    if (Progress::IsOpen()) return;
    for (size_t i = 0; i < Tickers().size(); ++i) Tickers()[i]->Run();  // a tick may make or end another
}

void GlobalStuff::AfterTicks(const char* place, std::function<void()> work) {
    QTimer::singleShot(0, qApp, [place, work = std::move(work)] { Guarded(place, work); });
}

int64_t (*GlobalStuff::Now)() = []() -> int64_t {
    return std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::steady_clock::now().time_since_epoch())
        .count();
};

bool GlobalStuff::JustStopped() { return Now() - StopPlayingAndWaitTime < 500; }

void GlobalStuff::StopPlayingAndWait() {
    Guarded("Global.StopPlayingAndWait", [] {
        bPlaylistPlaying = false;  // also between two songs
        if (!Busy()) return;
        if (Followed()) StopPlayingAndWaitTime = Now();
        EndPause();
        StyleRecordedEvents = Engine(StopPlaying)();
        for (int32_t waited = 0; Busy(); ++waited) {
            if (waited == 5000) return LogLine(1, "Playing did not stop within 5 seconds");
            for (Ticker* follower : followers) follower->Run();
            WaitAMillisecond();
        }
    });
}
