#pragma once

#include <QString>

// Message boxes. Texts may come from files: they are shown as they are, never as markup.

class QWidget;

/// The window that a message or file box belongs to. Qt's active one may be none: right after another box has closed.
QWidget* BoxOwner();

/// The system ends the program: messages go to standard error, and questions count as cancelled.
inline bool NobodyAnswers = false;

enum class Answer { Yes, No, Cancel };

void Tell(const QString& text, const QString& title = {});

/// Escape and closing the box are a No. Only for questions where No changes nothing.
bool Ask(const QString& question, const QString& title = {});

/// Escape and closing the box are a Cancel, also where the question has no button for it.
Answer AskOrCancel(const QString& question, const QString& title, bool cancelButton = true);
