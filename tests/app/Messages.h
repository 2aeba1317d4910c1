#pragma once

#include <QAbstractButton>
#include <QApplication>
#include <QEvent>
#include <QFileDialog>
#include <QLineEdit>
#include <QMessageBox>
#include <QStringList>
#include <QTimer>
#include <ostream>
#include <utility>

/// How GoogleTest shows a text.
inline void PrintTo(const QString& text, std::ostream* out) { *out << '"' << text.toStdString() << '"'; }

/// Answers the program's message boxes and file dialogs while it lives, and keeps their texts.
class Messages : public QObject {
public:
    Messages() { qApp->installEventFilter(this); }

    /// The texts since the last call, a line each.
    QString Take() { return std::exchange(texts_, {}).join('\n'); }

    /// The buttons that the next boxes get. Without one, a box gets its last button.
    QList<QMessageBox::StandardButton> Answers;

    /// What is typed into the next file dialogs. Without one, a dialog is cancelled.
    QStringList Files;

    bool eventFilter(QObject* receiver, QEvent* event) override {
        if (event->type() != QEvent::Show) return false;
        if (auto* box = qobject_cast<QMessageBox*>(receiver)) Answer(box);
        if (auto* dialog = qobject_cast<QFileDialog*>(receiver)) Answer(dialog);
        return false;
    }

private:
    void Answer(QMessageBox* box) {
        texts_ += box->text();
        QAbstractButton* button = Answers.isEmpty() ? box->buttons().last() : box->button(Answers.takeFirst());
        QTimer::singleShot(0, box, [button] { button->click(); });
    }

    void Answer(QFileDialog* dialog) {
        auto* name = dialog->findChild<QLineEdit*>("fileNameEdit");
        texts_ += dialog->windowTitle() + ": " + dialog->directory().filePath(name->text());
        if (Files.isEmpty()) return QTimer::singleShot(0, dialog, &QDialog::reject);
        name->setText(Files.takeFirst());
        QTimer::singleShot(0, dialog, [dialog] { QMetaObject::invokeMethod(dialog, "accept"); });
    }

    QStringList texts_;
};
