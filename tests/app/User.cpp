#include "User.h"

#include <gtest/gtest.h>

#include <QFileDialog>
#include <QLineEdit>
#include <QMenu>
#include <QMessageBox>
#include <QPointer>
#include <QTest>
#include <QTimer>

#include "platform/Controls.h"
#include "platform/Guarded.h"
#include "platform/Progress.h"
#include "shell/App.h"

namespace {

QWidget& Usable(const QString& name) {
    QWidget& control = Control(name);
    EXPECT_TRUE(control.isVisible() && control.isEnabled()) << name.toStdString() << " is hidden or disabled";
    return control;
}

void SendKey(QEvent::Type type, int position) {
    QWidget* receiver = QApplication::focusWidget();
    for (quint32 scanCode = 0; scanCode < 256; ++scanCode) {
        QKeyEvent event(type, Qt::Key_unknown, Qt::NoModifier, scanCode, scanCode, 0);
        if (KeyTable::Code(event) != position) continue;
        QCoreApplication::sendEvent(receiver ? receiver : &InFront(), &event);
        return;
    }
    ADD_FAILURE() << "no key at " << position;
}

void DoStep(const QString& step) {
    const QString name = step.section('=', 0, 0), value = step.section('=', 1);
    QWidget* const control = &Control(name);
    if (!step.contains('=')) return Click(name);
    if (qobject_cast<QComboBox*>(control)) return Choose(name, value);
    if (qobject_cast<QListWidget*>(control)) return Choose(name, value.toInt());
    const auto* box = qobject_cast<QCheckBox*>(control);
    if (!box) Type(name, value);
    if (box && box->isChecked() != (value == "1")) Click(name);
}

/// Does some work in the next dialog or context menu, as soon as that waits for the user.
class DialogWork : public QObject {
public:
    explicit DialogWork(std::function<void()> work) : work_(std::move(work)) { qApp->installEventFilter(this); }

    bool eventFilter(QObject* receiver, QEvent* event) override {
        if (event->type() != QEvent::Show || !IsWorked(receiver)) return false;
        qApp->removeEventFilter(this);
        QTimer::singleShot(0, this, [this, form = QPointer(static_cast<QWidget*>(receiver))] {
            done_ = true;
            Guarded("InDialog", work_);
            if (form && form->isVisible()) form->close();
        });
        return false;
    }

    /// False when none has opened.
    bool In(const std::function<void()>& open) {
        open();
        if (!done_) RunEventLoop();  // it opens from there, or does not wait for its end
        return done_;
    }

private:
    static bool IsWorked(QObject* form) {
        if (qobject_cast<QMessageBox*>(form) || qobject_cast<QFileDialog*>(form) || qobject_cast<Progress*>(form))
            return false;
        return qobject_cast<QDialog*>(form) || qobject_cast<QMenu*>(form);
    }

    std::function<void()> work_;
    bool done_ = false;
};

}  // namespace

QWidget& InFront() {
    for (QWidget* form : {QApplication::activePopupWidget(), QApplication::activeModalWidget(),
                          static_cast<QWidget*>(WindowOrder::Front()), QApplication::activeWindow()})
        if (form) return *form;
    throw std::runtime_error("no window is open");
}

QString Shown(const QString& name) {
    const QWidget& control = Control(name);
    if (const auto* button = qobject_cast<const PushButton*>(&control)) return button->Caption();
    if (const auto* field = qobject_cast<const CTextField*>(&control)) return field->Text();
    if (const auto* popUp = qobject_cast<const QComboBox*>(&control)) return popUp->currentText();
    if (const auto* list = qobject_cast<const QListWidget*>(&control))
        return list->selectedItems().isEmpty() ? QString() : list->selectedItems().first()->text();
    return control.property("text").toString();
}

void Click(const QString& name) {
    QWidget& control = Usable(name);
    const bool hasMark = qobject_cast<QCheckBox*>(&control) || qobject_cast<QRadioButton*>(&control);
    Click(control, hasMark ? QPoint(6, control.height() / 2) : control.rect().center());
}

void Click(QWidget& surface, QPoint point, Qt::MouseButton button, Qt::KeyboardModifiers keys) {
    QTest::mouseClick(&surface, button, keys, point);
}

void MoveMouse(QWidget& surface, QPoint point, Qt::MouseButtons buttons) {
    QMouseEvent move(QEvent::MouseMove, point, surface.mapToGlobal(point), Qt::NoButton, buttons, Qt::NoModifier);
    QCoreApplication::sendEvent(&surface, &move);
}

QString Type(const QString& name, const QString& text) {
    QWidget& control = Usable(name);
    if (auto* lines = qobject_cast<CTextField*>(&control)) {
        lines->Replace(0, int(lines->Text().size()), text);
        return lines->Text();
    }
    auto& field = dynamic_cast<QLineEdit&>(control);
    // Only then it gets the focus. A dialog calls itself active as long as the window below it is.
    const auto isActive = [&] { return QApplication::activeWindow() == field.window(); };
    if (!isActive()) field.activateWindow();
    (void)QTest::qWaitFor(isActive);
    Click(name);
    field.selectAll();
    QKeyEvent typing(QEvent::KeyPress, text.isEmpty() ? Qt::Key_Delete : Qt::Key_unknown, Qt::NoModifier, text);
    QCoreApplication::sendEvent(&field, &typing);
    QTest::keyClick(&field, Qt::Key_Return);
    return field.text();
}

void Choose(const QString& name, int row) {
    QWidget& control = Usable(name);
    if (auto* popUp = qobject_cast<QComboBox*>(&control)) {
        ASSERT_TRUE(row >= 0 && row < popUp->count()) << name.toStdString() << " has no such row";
        popUp->setCurrentIndex(row);
        emit popUp->activated(row);
        return;
    }
    auto& list = dynamic_cast<QListWidget&>(control);
    ASSERT_TRUE(list.item(row)) << name.toStdString() << " has no such row";
    list.scrollToItem(list.item(row));
    Click(*list.viewport(), (list.visualItemRect(list.item(row)) & list.viewport()->rect()).center());
}

void Choose(const QString& name, const QString& text) {
    QWidget& control = Control(name);
    if (const auto* popUp = qobject_cast<QComboBox*>(&control)) return Choose(name, popUp->findText(text));
    const auto& list = dynamic_cast<QListWidget&>(control);
    Choose(name, list.row(list.findItems(text, Qt::MatchExactly).value(0)));
}

void InDialog(const std::function<void()>& open, const std::function<void()>& work) {
    EXPECT_TRUE(DialogWork(work).In(open)) << "no dialog has opened";
}

bool InDialog(const std::function<void()>& open, const QString& steps) {
    bool closed = false;
    InDialog(open, [&] {
        const QWidget& dialog = InFront();
        for (const QString& step : steps.split(';', Qt::SkipEmptyParts)) DoStep(step);
        closed = !dialog.isVisible();
    });
    return closed;
}

bool InDialogOf(const QString& menuItem, const QString& steps) {
    return InDialog([&] { RunMenuItem(menuItem); }, steps);
}

bool OpensDialog(const std::function<void()>& open) {
    return DialogWork([] {}).In(open);
}

void ChooseItem(const QString& caption) {
    auto& menu = dynamic_cast<QMenu&>(InFront());
    for (QAction* item : menu.actions()) {
        if (item->text() != caption || !item->isEnabled()) continue;
        menu.setActiveAction(item);  // a menu may ignore the click of a pointer that it has not seen move
        return QTest::keyClick(&menu, Qt::Key_Return);
    }
    ADD_FAILURE() << "the menu does not offer " << caption.toStdString();
}

void RunMenuItem(const QString& item) {
    MenuBar1& menus = App::Instance().Menus;
    menus.EnableItems();
    QAction* action = menus.Item(item);
    ASSERT_TRUE(action && action->isVisible() && action->isEnabled()) << "no menu offers " << item.toStdString();
    action->trigger();
}

void KeyDown(int position) { SendKey(QEvent::KeyPress, position); }

void KeyUp(int position) { SendKey(QEvent::KeyRelease, position); }

void PressKey(int position) {
    KeyDown(position);
    KeyUp(position);
}

void RunEventLoop() {
    QCoreApplication::processEvents();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
}
