#pragma once

#include <cstdint>

class QWidget;

// The dialogs of the generators. A new one reaches the engine with OK. Changes to one that a channel or slot plays are
// heard at once, and Cancel takes them back.

void NewNoteGenerator(QWidget* window);

/// When the user deletes it, the channels that played it play nothing.
void EditNoteGenerator(int32_t channel, QWidget* window);

void NewPercussionGenerator(QWidget* window);
void EditPercussionGenerator(int32_t slot, QWidget* window);
