#pragma once

#include <QByteArray>
#include <cstdint>
#include <optional>
#include <variant>

#include "pickers/NoteLengths.h"
#include "shared/engine/Events.h"

/// A chord, lyric or text, as a song holds it.
struct StaffWords {
    int32_t status;
    EventValues values;
    QByteArray text;
};

using StaffInsertion = std::variant<NoteLength, StaffWords>;

/// Asks what a click on the staff inserts. Nothing after Cancel, an empty text, or a chord that is none.
std::optional<StaffInsertion> PickStaffInsertion(QWidget* window);
