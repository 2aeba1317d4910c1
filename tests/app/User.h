#pragma once

#include <QWidget>
#include <functional>
#include <stdexcept>

// What a user does, in what is in front: the open dialog, else the front window. Controls have the names that Place
// has given them. One that isn't there ends the test; one that is hidden or disabled can't be worked, and fails it.

/// The open context menu or dialog, else the front window.
QWidget& InFront();

/// The control of this name; without a name, the first of its class.
template <class Kind = QWidget>
Kind& Control(QAnyStringView name = {}, const QWidget& form = InFront()) {
    if (auto* control = form.findChild<Kind*>(name.toString())) return *control;
    throw std::runtime_error("no such control: " + name.toString().toStdString());
}

/// What a label, button, field, pop-up or list's selected row reads.
QString Shown(const QString& name);

/// Clicks a control, or a point of a surface.
void Click(const QString& name);
void Click(QWidget& surface, QPoint point, Qt::MouseButton button = Qt::LeftButton, Qt::KeyboardModifiers keys = {});

/// Moves the pointer to a point of a surface, with these buttons down.
void MoveMouse(QWidget& surface, QPoint point, Qt::MouseButtons buttons = Qt::NoButton);

/// Replaces the text of a field, ends the edit of one of one line with Return, and gives what it reads then.
QString Type(const QString& name, const QString& text);

/// Chooses a row of a pop-up or list, by its number from 0 or its text.
void Choose(const QString& name, int row);
void Choose(const QString& name, const QString& text);

/// Runs open, which brings up a dialog or context menu, and does the work in that. What the work leaves open is
/// cancelled. Message and file boxes don't count: Messages answers them.
///
///     InDialog([] { Click("btnTimesig"); }, [] { Type("txtBeats", "3"); Click("btnOK"); });
void InDialog(const std::function<void()>& open, const std::function<void()>& work);

/// The same in short, for tables of cases: "txtFrom=3;chkNotes=0;popBass=4;btnOK" types, sets a box, chooses a pop-up's
/// row by its text or a list's by its number, and clicks. Gives whether that has closed the dialog.
bool InDialog(const std::function<void()>& open, const QString& steps);
bool InDialogOf(const QString& menuItem, const QString& steps);

/// Whether open brings one up, which is then cancelled.
bool OpensDialog(const std::function<void()>& open);

/// Chooses an item of the open context menu by its caption.
void ChooseItem(const QString& caption);

/// Chooses an item of the menu bar by its name, as "EditUndo". It must be shown and enabled.
void RunMenuItem(const QString& item);

/// A key of the computer keyboard, by its position as KeyTable numbers them.
void KeyDown(int position);
void KeyUp(int position);
void PressKey(int position);

/// Does what waits in the event loop, and deletes what waits for that.
void RunEventLoop();
