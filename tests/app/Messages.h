#pragma once

#include <QAbstractButton>
#include <QApplication>
#include <QEvent>
#include <QMessageBox>
#include <QStringList>
#include <QTimer>
#include <utility>

/// Answers the program's message boxes while it lives, and keeps their texts.
class Messages : public QObject {
public:
    Messages() { qApp->installEventFilter(this); }

    /// The texts since the last call, a line each.
    QString Take() { return std::exchange(texts_, {}).join('\n'); }

    /// The buttons that the next boxes get. Without one, a box gets its last button.
    QList<QMessageBox::StandardButton> Answers;

    bool eventFilter(QObject* receiver, QEvent* event) override {
        auto* box = event->type() == QEvent::Show ? qobject_cast<QMessageBox*>(receiver) : nullptr;
        if (!box) return false;
        texts_ += box->text();
        QAbstractButton* button = Answers.isEmpty() ? box->buttons().last() : box->button(Answers.takeFirst());
        QTimer::singleShot(0, box, [button] { button->click(); });
        return false;
    }

private:
    QStringList texts_;
};
