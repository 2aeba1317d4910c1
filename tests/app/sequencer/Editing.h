#pragma once

#include <QComboBox>
#include <QTest>
#include <functional>

#include "WithEngine.h"
#include "platform/Controls.h"
#include "platform/Dialog.h"
#include "shared/engine/Events.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/program/Command.h"

/// Tests that change a song through dialogs.
struct Editing : WithEngine {
    /// Works the dialog that `open` opens. Steps, with ";" between them, are "txtFrom=3", "chkNotes=0", "popBass=4" (a
    /// row's text) or a button's name. Gives whether they have closed it; if not, it is cancelled.
    static bool Work(const std::function<void()>& open, const QString& steps) {
        bool closed = false;
        QTimer timer;
        timer.callOnTimeout([&] {
            auto* dialog = qobject_cast<Dialog*>(QApplication::activeModalWidget());
            if (!dialog) return;
            timer.stop();
            for (const QString& step : steps.split(';', Qt::SkipEmptyParts)) Step(*dialog, step);
            closed = !dialog->isVisible();
            if (!closed) dialog->reject();
        });
        timer.start();
        open();
        return closed;
    }

    static bool Edit(const char* item, const QString& steps) {
        return Work([item] { Command::Find(item)->Run(); }, steps);
    }

    static QByteArray Bytes(int32_t slot = 0) {
        QByteArray file(Engine(SmfSavePrepare)(slot, "song"), '\0');
        Engine(SmfSaveGetBuffer)(slot, RoomIn(file), static_cast<int32_t>(file.size()));
        return file;
    }

    static QString UndoName(int32_t slot = 0) { return TextOf(Engine(SmfGetUndoDescription), slot); }

    static QString StyleFile(const QString& name) { return qApp->applicationDirPath() + "/resources/Styles/" + name; }

private:
    static void Step(Dialog& dialog, const QString& step) {
        const QString value = step.section('=', 1);
        auto* control = dialog.findChild<QWidget*>(step.section('=', 0, 0));
        ASSERT_TRUE(control) << step.toStdString();
        if (auto* field = qobject_cast<QLineEdit*>(control)) return field->setText(value);
        if (auto* box = qobject_cast<QCheckBox*>(control)) return box->setChecked(value == "1");
        if (auto* popUp = qobject_cast<QComboBox*>(control)) return popUp->setCurrentIndex(popUp->findText(value));
        if (auto* list = qobject_cast<QListWidget*>(control)) return list->setCurrentRow(value.toInt());
        qobject_cast<QAbstractButton*>(control)->click();
    }
};
