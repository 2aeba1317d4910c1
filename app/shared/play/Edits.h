#pragma once

#include <QByteArray>
#include <functional>

// The frame of an edit: the music stops, the work is done, and all windows show the result, also after a failure.
namespace GlobalStuff {

/// Edits the current song. An engine call makes its own undo step; work of several calls begins with an UndoStep.
void EditSong(const std::function<void()>& work);

/// Shows the song and sends its channels, after a change that may have touched any of them.
void ShowAndSendSong();

/// Edits the current style, as one undo step of this name. False: it would have made the style too long and has been
/// taken back; the user has been told.
bool EditStyle(const QByteArray& name, const std::function<void()>& work);

/// Takes a track out of the current style and makes it the current song, for the editors of songs. With all that they
/// do to it, that is one undo step of the style, named after the editor. Returns the channel that the track plays on,
/// or -1 when there is no such track.
int32_t EventEditInit(int32_t part, int32_t track, const QByteArray& editorName);

/// Puts the track back, if one is out, and closes its editor. Due before every question about a style or song, and
/// before every save.
void EventEditFinish();

inline bool bEditLoops = false;  // the editors of songs show the loop library

/// Makes the loop library the current song, for those editors.
void LoopEditInit();

/// Gives them the song again, if they had the library. Due before another song takes its place.
void LoopEditFinish();

}  // namespace GlobalStuff
