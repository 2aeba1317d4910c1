#include "shared/play/Choice.h"

#include <QScopedValueRollback>

#include "platform/Guarded.h"
#include "shared/engine/Engine.h"

Choice::Choice() {
    timer_.setSingleShot(true);
    timer_.callOnTimeout([this] { Guarded(place_, [this] { Open(); }); });
}

void Choice::Make(const char* place, bool isStyle, std::function<void()> open) {
    if (isOpening_) return;
    place_ = place;
    isStyle_ = isStyle;
    open_ = std::move(open);
    timer_.start(0);
}

void Choice::Drop() {
    timer_.stop();
    waiting_.Enabled = false;
}

void Choice::Open() {
    waiting_.Enabled = isStyle_ && Engine(LiveStyleWaits)() == 1;
    if (waiting_.Enabled) return;
    const QScopedValueRollback opening(isOpening_, true);
    std::exchange(open_, nullptr)();
}
