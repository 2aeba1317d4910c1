#pragma once

#include <QString>
#include <optional>

class QWidget;

/// Lets the user change the settings of a generator event. Its text holds them as seven numbers: type, interval,
/// chance, lowest and highest note, velocity, and the variations that it applies to.
std::optional<QString> PickNoteGenerator(const QString& present, QWidget* window);
