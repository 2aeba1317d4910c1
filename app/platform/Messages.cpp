#include "platform/Messages.h"

#include <QAbstractButton>
#include <QApplication>
#include <QMessageBox>

#include "platform/Look.h"
#include "platform/WindowOrder.h"

namespace {

class Box : public QMessageBox {
public:
    Box(const QString& text, const QString& title, StandardButtons buttons)
        : QMessageBox(NoIcon, title, text, buttons, BoxOwner()) {
        setTextFormat(Qt::PlainText);
    }

    int exec() override {
        ShowWaitPointer(false);  // now it is the program that waits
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

void TellWithList(const QString& text, const QStringList& names) {
    constexpr qsizetype shown = 20;
    const bool more = names.size() > shown;
    Box box(text + "\n\n" + names.mid(0, shown).join('\n') + (more ? "\n…" : ""), {}, QMessageBox::Ok);
    if (more) box.setDetailedText(names.join('\n'));
    box.exec();
}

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
