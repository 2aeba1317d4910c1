#pragma once

#include <cstdint>
#include <functional>
#include <initializer_list>

class QMenu;

// The windows that edit the events of one channel, by their WindowId: event list, piano roll and staff.

/// Opens an editor on channel 0 to 15, from a bar on; bar 0 leaves it where it is.
void OpenChannelEditor(int32_t window, int32_t channel, int32_t bar);

/// Takes track 0 to 15 of a variation out of the current style and opens an editor on it. The track goes back when the
/// editor closes, which it does when another window comes to the front.
void OpenTrackEditor(int32_t window, int32_t part, int32_t track);

/// Offers editors in a context menu; open gets the chosen one.
void AddEditors(QMenu& menu, std::initializer_list<int32_t> windows, const std::function<void(int32_t window)>& open);
