#pragma once

#include <QTimer>
#include <functional>

#include "shared/play/Transport.h"

/// The style or song that the musician chose last. The band takes no further style while one waits for the next bar:
/// the choice is opened when that has begun, unless a newer one takes its place. Nothing can be chosen while it is
/// being opened, perhaps with a question to the user.
class Choice final {
public:
    Choice();

    /// open: runs from the event loop. place: names it in the log.
    void Make(const char* place, bool isStyle, std::function<void()> open);

    /// Forgets a choice that still waits.
    void Drop();

    bool IsOpening() const { return isOpening_; }

private:
    void Open();

    QTimer timer_;
    GlobalStuff::Ticker waiting_{"Live.Choice", [this] { timer_.start(0); }};  // on while a style waits
    const char* place_ = "";
    bool isStyle_ = false;
    bool isOpening_ = false;
    std::function<void()> open_;
};
