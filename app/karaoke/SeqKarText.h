#pragma once

#include <QPoint>
#include <functional>

#include "views/lyrics/Karaoke.h"

/// Adds a chord to the current song, unless the name is that of none.
void AddChord(int32_t ticks, const QString& name);

/// Offers to delete or edit a lyric or chord of the display, and does what the user chooses. sameSong: whether the song
/// of the click is still there.
void ShowLyricMenu(const Karaoke::Pointed& pointed, QPoint onScreen, QWidget& window,
                   const std::function<bool()>& sameSong);
