#pragma once

#include <QWidget>
#include <cstdint>
#include <optional>

struct NoteLength {
    int32_t value = 4;  // as a part of the whole note: 1, 2, 4, 8, 16 or 32
    int32_t dots = 0;   // up to 2

    int32_t Ticks(int32_t ticksPerQuarter) const {
        const int32_t plain = 4 * ticksPerQuarter / value;
        return dots == 0 ? plain : dots == 1 ? plain * 3 / 2 : plain * 7 / 4;
    }

    /// The plain length of a row in an editor's pop-up: 1 is the whole note, and each further one half as long.
    static NoteLength OfRow(int row) { return {1 << (row - 1), 0}; }
};

/// Eighteen buttons: whole note to thirty-second, in rows for no dot, one and two. It has its own size.
class NoteLengths final : public QWidget {
    Q_OBJECT

public:
    explicit NoteLengths(QWidget* parent);

signals:
    void Picked(NoteLength length);
};

/// Asks for a length with these buttons. Nothing when the user closes the dialog.
std::optional<NoteLength> PickNoteLength(QWidget* window);
