#pragma once

#include <cstdint>
#include <initializer_list>

class QMenu;

/// A window that edits the events of one channel, as context menus offer it.
struct ChannelEditor {
    const char* caption;

    /// Shows channel 0 to 15 from a bar on; bar 0 leaves a view where it is. Null while there is no such window.
    void (*open)(int32_t channel, int32_t bar);
};

inline constexpr ChannelEditor eventListEditor{"Event List", nullptr};
inline constexpr ChannelEditor pianoRollEditor{"Piano Roll", nullptr};
inline constexpr ChannelEditor staffEditor{"Staff", nullptr};

void AddEditors(QMenu& menu, std::initializer_list<ChannelEditor> editors, int32_t channel, int32_t bar);
