#pragma once

#include <QDialog>
#include <QTimer>
#include <functional>

#include "User.h"
#include "platform/Guarded.h"

/// Presses the style editor's button, makes a choice in the start dialog, and does the work in the wizard, which is
/// cancelled if that leaves it open. False when it has not opened.
inline bool RunWizard(const char* choice, const std::function<void()>& work) {
    bool opened = false;
    QTimer watch;
    watch.callOnTimeout([&] {
        QWidget& form = InFront();
        if (!qobject_cast<QDialog*>(&form) || !form.findChild<QWidget*>("btnSave")) return;
        watch.stop();
        opened = true;
        Guarded("RunWizard", work);
        form.close();
    });
    InDialog([] { Click("btnWizard"); },
             [&] {
                 Click(choice);
                 Click("btnOK");
                 watch.start(1);
             });
    return opened;
}
