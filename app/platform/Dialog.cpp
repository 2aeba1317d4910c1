#include "platform/Dialog.h"

#include <QAbstractButton>
#include <QAbstractScrollArea>
#include <QComboBox>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPushButton>

#include "platform/WindowOrder.h"

Dialog::Dialog(const QString& title, QSize size, QWidget* parent)
    : QDialog(parent, Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint) {
    setWindowTitle(title);
    setFixedSize(size);
}

void Dialog::setVisible(bool visible) {
    if (visible && !isVisible()) {
        for (auto* control : findChildren<QWidget*>()) {
            const bool takesKeys = qobject_cast<QAbstractButton*>(control) || qobject_cast<QComboBox*>(control) ||
                                   qobject_cast<QLineEdit*>(control) || qobject_cast<QAbstractScrollArea*>(control);
            if (takesKeys) control->setFocusPolicy(Qt::StrongFocus);
            if (auto* button = qobject_cast<QPushButton*>(control)) button->setAutoDefault(false);
        }
    }
    if (visible && !parentWidget()) adjustPosition(WindowOrder::Front());
    QDialog::setVisible(visible);
}

void Dialog::keyPressEvent(QKeyEvent* event) { event->accept(); }
