#include "platform/Progress.h"

#include <QCoreApplication>
#include <QEvent>

#include "platform/Forms.h"
#include "platform/Look.h"

Progress::Progress() : Dialog("", {254, 100}) {
    Place(Bar, {20, 24, 214, 20});
    Place(btnCancel, {87, 60, 80, 22});
    connect(&btnCancel, &QPushButton::clicked, this, &Progress::reject);
    btnCancel.installEventFilter(this);
    open_ = true;
    ShowWaitPointer(true);
    setWindowModality(Qt::ApplicationModal);
    show();
    QCoreApplication::processEvents();
}

Progress::~Progress() {
    open_ = false;
    hide();  // the pointer leaves the button now, not later
    ShowWaitPointer(false);
}

bool Progress::Show(size_t done, size_t total) {
    Bar.setValue(static_cast<int>(done * 100 / total));
    QCoreApplication::processEvents();
    return !cancelled_;
}

bool Progress::eventFilter(QObject* button, QEvent* event) {
    if (event->type() == QEvent::Enter) ShowWaitPointer(false);  // over the button the arrow points
    if (event->type() == QEvent::Leave) ShowWaitPointer(true);
    return Dialog::eventFilter(button, event);
}
