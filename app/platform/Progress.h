#pragma once

#include <QProgressBar>

#include "platform/Controls.h"
#include "platform/Dialog.h"

/// The window of long work: how much is done, and a way to end it. It is there as long as the object, with the wait
/// pointer over all windows, and keeps the user from everything else.
///
///     Progress progress;
///     for (size_t file = 0; file < files.size() && progress.Show(file, files.size()); ++file) …
class Progress final : public Dialog {
    Q_OBJECT
public:
    Progress();
    ~Progress() override;

    /// The work runs the event loop between its steps. What gives commands without a window in front, such as a timer
    /// or a socket, hands nothing on meanwhile.
    static bool IsOpen() { return open_; }

    /// Shows how much is done. False when the user has cancelled.
    bool Show(size_t done, size_t total);

    /// The window stays until the work has noticed.
    void reject() override { cancelled_ = true; }

    bool eventFilter(QObject* button, QEvent* event) override;

protected:
    /// Cancels too, and closes at once: a window that refuses would hold up a quit.
    void closeEvent(QCloseEvent* /*event*/) override { reject(); }

private:
    inline static bool open_ = false;
    QProgressBar Bar{this};
    PushButton btnCancel{"Cancel", this};
    bool cancelled_ = false;
};
