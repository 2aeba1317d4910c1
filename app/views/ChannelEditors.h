#pragma once

#include <cstdint>
#include <functional>
#include <initializer_list>

class QMenu;

// The windows that edit the events of one channel, by their WindowId: event list, piano roll and staff.

/// Opens an editor on channel 0 to 15, from a bar on; bar 0 leaves it where it is.
void OpenChannelEditor(int32_t window, int32_t channel, int32_t bar);

/// Offers editors in a context menu; open gets the chosen one.
void AddEditors(QMenu& menu, std::initializer_list<int32_t> windows, const std::function<void(int32_t window)>& open);
