#include "platform/EventListField.h"

#include <QMouseEvent>

void CEventListField::SelectRangeAt(int position) {
    // Directly behind a ":" still counts to the part before it.
    const int before = std::max(position - 1, 0);
    const auto colons = static_cast<int>(QStringView(text()).left(before).count(':'));
    SelectedRange = HasParts() ? 1 + std::min(colons, 2) : 0;
}

void CEventListField::HighlightRange() {
    if (!HasParts()) return selectAll();
    if (SelectedRange == 0) return;
    const QString parts = text();
    qsizetype start = 0;
    for (int part = 1; part < SelectedRange; ++part) {
        start = parts.indexOf(':', start) + 1;
        if (start == 0) return;
    }
    const qsizetype end = SelectedRange < 3 ? parts.indexOf(':', start) : -1;
    setSelection(static_cast<int>(start), static_cast<int>((end < 0 ? parts.size() : end) - start));
}

void CEventListField::focusInEvent(QFocusEvent* event) {
    NumberField::focusInEvent(event);
    SelectRange();
    HighlightRange();
}

void CEventListField::mouseReleaseEvent(QMouseEvent* event) {
    NumberField::mouseReleaseEvent(event);
    clicked_ = event->position().toPoint();
    SelectRange();
    HighlightRange();
}
