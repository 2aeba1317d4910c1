#include "platform/Messages.h"

#include <QAbstractButton>
#include <QApplication>
#include <QMessageBox>

#include "platform/WindowOrder.h"

namespace {

class Box : public QMessageBox {
public:
    Box(const QString& text, const QString& title, StandardButtons buttons)
        : QMessageBox(NoIcon, title, text, buttons, BoxOwner()) {
        setTextFormat(Qt::PlainText);
    }

    int exec() override {
        if (!NobodyAnswers) return QMessageBox::exec();
        qWarning("%s", qUtf8Printable(text()));
        return Cancel;
    }
};

}  // namespace

QWidget* BoxOwner() {
    QWidget* dialog = QApplication::activeModalWidget();
    return dialog ? dialog : WindowOrder::Front();
}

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
