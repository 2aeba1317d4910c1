#pragma once

#include <QDialog>

/// Base of all the program's own dialogs: a form of fixed size that ends only by its buttons. Return and Escape press
/// none. Show it with WindowOrder::Run, which gives QDialog::Accepted or Rejected; the user's desktop may close it,
/// which counts as Cancel.
///
/// Controls are created in the order of the Tab key. The dialog takes its values when it is made, not when it is
/// activated: that comes again after each look at another program.
class Dialog : public QDialog {
    Q_OBJECT
public:
    explicit Dialog(const QString& title, QSize size, QWidget* parent = nullptr);

    void setVisible(bool visible) override;

protected:
    void keyPressEvent(QKeyEvent* event) override;
};
