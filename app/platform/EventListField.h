#pragma once

#include "platform/NumberField.h"

/// Edits a cell of the event list in place. A time (12:03:0240) and a length (2:0120) are edited by their parts: a
/// click selects the one under the pointer, and the next edit begins with the part that was clicked last.
class CEventListField : public NumberField {
    Q_OBJECT
public:
    using NumberField::NumberField;

    /// The list's column that is being edited. 0, the time, and 5, the length, have parts.
    int CursorColumn = 0;

    /// The selected part, from 1; 0 in the other columns.
    int SelectedRange = 0;

    /// Notes the click that opens the field, which has hit the list below it.
    void ClickAt(QPoint point) { clicked_ = point; }

    /// Finds the part that was clicked last, or the one that the caret stands in.
    void SelectRange() { SelectRangeAt(cursorPositionAt(clicked_)); }
    void SelectRangeAtCaret() { SelectRangeAt(cursorPosition()); }

    /// Selects the part's characters; in the other columns the whole text.
    void HighlightRange();

protected:
    void focusInEvent(QFocusEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    void SelectRangeAt(int position);
    bool HasParts() const { return CursorColumn == 0 || CursorColumn == 5; }

    QPoint clicked_;
};
