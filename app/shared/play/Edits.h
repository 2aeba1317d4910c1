#pragma once

#include <QByteArray>
#include <functional>

// The frame of an edit: the music stops, the work is done, and all windows show the result, also after a failure.
namespace GlobalStuff {

/// Edits the current song. An engine call makes its own undo step; work of several calls begins with an UndoStep.
void EditSong(const std::function<void()>& work);

/// Edits the current style, as one undo step of this name.
void EditStyle(const QByteArray& name, const std::function<void()>& work);

}  // namespace GlobalStuff
