#pragma once

#include <QComboBox>
#include <QTest>
#include <functional>

#include "ProgramTest.h"
#include "platform/Controls.h"
#include "shared/engine/Events.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/program/Command.h"

/// Tests that change a song through dialogs.
struct Editing : ProgramTest {
    using ProgramTest::ProgramTest;

    /// Works the dialog that `open` opens. Steps, with ";" between them, are "txtFrom=3", "chkNotes=0", "popBass=4" (a
    /// row's text) or a button's name. Gives whether they have closed it; if not, it is cancelled.
    static bool Work(const std::function<void()>& open, const QString& steps) {
        bool closed = false;
        InDialog(open, [&] {
            const QWidget& dialog = InFront();
            for (const QString& step : steps.split(';', Qt::SkipEmptyParts)) Step(dialog, step);
            closed = !dialog.isVisible();
        });
        return closed;
    }

    static bool Edit(const char* item, const QString& steps) {
        return Work([item] { Command::Find(item)->Run(); }, steps);
    }

    static QString UndoName(int32_t slot = 0) { return TextOf(Engine(SmfGetUndoDescription), slot); }

    static QString StyleFile(const QString& name) { return qApp->applicationDirPath() + "/resources/Styles/" + name; }

private:
    static void Step(const QWidget& dialog, const QString& step) {
        const QString value = step.section('=', 1);
        auto* control = &Control(step.section('=', 0, 0), dialog);
        if (auto* field = qobject_cast<QLineEdit*>(control)) return field->setText(value);
        if (auto* box = qobject_cast<QCheckBox*>(control)) return box->setChecked(value == "1");
        if (auto* popUp = qobject_cast<QComboBox*>(control)) return popUp->setCurrentIndex(popUp->findText(value));
        if (auto* list = qobject_cast<QListWidget*>(control)) return list->setCurrentRow(value.toInt());
        qobject_cast<QAbstractButton*>(control)->click();
    }
};
