#pragma once

#include <QString>

namespace GlobalStuff {

/// Shows a message until the user has confirmed it.
void Tell(const QString& text);

/// Asks a question that Yes or No answers; closing it is No.
bool Ask(const QString& question, const QString& title);

}  // namespace GlobalStuff
