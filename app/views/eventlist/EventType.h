#pragma once

#include <cstdint>
#include <optional>

class QWidget;

/// Where an event stands. Each place takes fewer kinds of events than the one before.
enum class EventPlace { Song, StyleTrack, ControlArea };

/// Lets the user choose what kind of event one of this status becomes. The answer is a status without a channel.
std::optional<int32_t> PickEventType(int32_t status, EventPlace place, QWidget* window);
