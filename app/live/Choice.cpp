#include "live/Choice.h"

#include <QScopedValueRollback>

#include "platform/Guarded.h"
#include "shared/engine/Engine.h"

namespace {

/// The engine then refuses even a style without a byte before it has read it.
bool StyleWaits() {
    int32_t slot = -2;
    Engine(StyleLoad)(&slot, nullptr, 0, -1, -1, "");
    return slot == -2;
}

}  // namespace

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

void Choice::Open() {
    if (isStyle_ && StyleWaits()) return timer_.start(15);
    const QScopedValueRollback opening(isOpening_, true);
    std::exchange(open_, nullptr)();
}
