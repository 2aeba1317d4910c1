#pragma once

#include <QStringList>

// Message boxes. Texts may come from files: they are shown as they are, never as markup.

class QWidget;

/// The window that a message or file box belongs to. Qt's active one may be none: right after another box has closed.
QWidget* BoxOwner();

/// The system ends the program: messages go to standard error, and questions count as cancelled.
inline bool NobodyAnswers = false;

enum class Answer { Yes, No, Cancel };

void Tell(const QString& text, const QString& title = {});

/// The text, and below it a line for each name. A list too long for the screen is whole in the box's details.
void TellWithList(const QString& text, const QStringList& names);

/// Escape and closing the box are a No. Only for questions where No changes nothing.
bool Ask(const QString& question, const QString& title = {});

/// Escape and closing the box are a Cancel, also where the question has no button for it.
Answer AskOrCancel(const QString& question, const QString& title, bool cancelButton = true);
