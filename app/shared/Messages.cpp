#include "shared/Messages.h"

#include <QMessageBox>

namespace {

int Run(const QString& text, const QString& title, QMessageBox::StandardButtons buttons) {
    QMessageBox box(QMessageBox::NoIcon, title, text, buttons);
    box.setTextFormat(Qt::PlainText);
    return box.exec();
}

}  // namespace

void GlobalStuff::Tell(const QString& text) { Run(text, QString(), QMessageBox::Ok); }

bool GlobalStuff::Ask(const QString& question, const QString& title) {
    return Run(question, title, QMessageBox::Yes | QMessageBox::No) == QMessageBox::Yes;
}
