#include "platform/Messages.h"

#include <QAbstractButton>
#include <QApplication>
#include <QMessageBox>

#include "platform/WindowOrder.h"

namespace {

/// The window that asks. After another box has closed, the system may not have made one active yet.
QWidget* Owner() {
    QWidget* active = QApplication::activeWindow();
    return active ? active : WindowOrder::Front();
}

class Box : public QMessageBox {
public:
    Box(const QString& text, const QString& title, StandardButtons buttons)
        : QMessageBox(NoIcon, title, text, buttons, Owner()) {
        setTextFormat(Qt::PlainText);
    }
};

}  // namespace

void Tell(const QString& text, const QString& title) { Box(text, title, QMessageBox::Ok).exec(); }

bool Ask(const QString& question, const QString& title) {
    return Box(question, title, QMessageBox::Yes | QMessageBox::No).exec() == QMessageBox::Yes;
}

Answer AskOrCancel(const QString& question, const QString& title, bool cancelButton) {
    Box box(question, title, QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel);
    box.button(QMessageBox::Cancel)->setVisible(cancelButton);
    switch (box.exec()) {
        case QMessageBox::Yes:
            return Answer::Yes;
        case QMessageBox::No:
            return Answer::No;
        default:
            return Answer::Cancel;
    }
}
