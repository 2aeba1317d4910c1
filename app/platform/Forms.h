#pragma once

#include <QLabel>
#include <type_traits>

#include "platform/Controls.h"
#include "platform/Guarded.h"
#include "platform/NumberField.h"

class QGroupBox;

// How a form is written. Its controls are value members, declared in the order of the Tab key. One function then has a
// line for each control and a line for each handler:
//
//     AddLabel(this, "Bank:", {20, 20, 60, 20});
//     Place(btnLoad, {20, 438, 80, 22}, "Load instrument names from a file.");
//     On(btnLoad, "PatchName.btnLoad.Action", [this] { Load(); });
//
// Places count from the form's own corner, also for a control in a group box or on a tab page; the group box gets its
// place first.

/// Puts a control at its place, with its help tag if it has one. Tests find it by the name that it has here.
#define Place(control, ...) PlaceAs(control, #control, __VA_ARGS__)

/// The same for a control out of a table or an array, whose name the caller gives.
void PlaceAs(QWidget& control, const QString& name, QRect place, const QString& helpTag = {});

/// A caption that never changes. It belongs to its parent.
QLabel& AddLabel(QWidget* parent, const QString& caption, QRect place, Qt::Alignment side = Qt::AlignLeft);

/// A frame with a title around controls. It belongs to its parent, and lies behind them.
QGroupBox& AddGroup(QWidget* parent, const QString& title, QRect place);

/// Moves controls to the end of the Tab key's order, behind those that were made after them. For a form that isn't
/// shown yet.
void TabLast(std::initializer_list<QWidget*> controls);

/// Gives a form, or a part of it, a background colour of its own.
void SetGround(QWidget& form, const QColor& colour);

/// Handles a signal. A failure is in the log with the place. The work takes all of the signal's arguments, or none.
template <class Sender, class Owner, class... Arguments, class Work>
void On(Sender& sender, void (Owner::*signal)(Arguments...), const char* place, Work work) {
    QObject::connect(&sender, signal, &sender, [place, work]([[maybe_unused]] Arguments... arguments) {
        if constexpr (std::is_invocable_v<Work, Arguments...>)
            Guarded(place, [&] { work(arguments...); });
        else
            Guarded(place, work);
    });
}

/// Handles what a control is there for: a button's click, the end of an edit that has changed a number field, or else
/// its signal Changed.
template <class Control, class Work>
void On(Control& control, const char* place, Work work) {
    if constexpr (std::is_base_of_v<QPushButton, Control>) {
        On(control, &QAbstractButton::clicked, place, [work] { work(); });
    } else if constexpr (std::is_base_of_v<NumberField, Control>) {
        On(control, &NumberField::Left, place, [work](bool changed) {
            if (changed) work();
        });
    } else {
        On(control, &Control::Changed, place, work);
    }
}
