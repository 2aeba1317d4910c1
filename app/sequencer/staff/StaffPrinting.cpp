#include "sequencer/staff/StaffPrinting.h"

#include <QPainter>
#include <QPrinter>

#include "platform/Look.h"
#include "platform/Messages.h"

namespace {

/// One run of the printer. It measures in points, 72 an inch. Its steps answer false when the run can't go on.
class StaffSheets {
public:
    StaffSheets(QPrinter& printer, const StaffSettings& settings)
        : printer_(printer), settings_(settings), size_(printer.pageLayout().paintRectPoints().size()) {}

    bool PrintCopy() {
        for (int32_t page = 1, bar = 1; bar >= 0; ++page)
            if (!PrintPage(page, bar)) return false;
        return true;
    }

    bool HasBegun() const { return painter_.isActive(); }
    bool End() { return painter_.end(); }

private:
    /// Steps the bar on to the next page. Rows that find no room follow on further sheets of the same number.
    bool PrintPage(int32_t page, int32_t& bar) {
        const bool isWanted = printer_.printRange() != QPrinter::PageRange || printer_.pageRanges().contains(page);
        for (StaffStart start{bar, 0}; start.row >= 0;) {
            const bool hasTitle = page == 1 && start.row == 0;
            const QRect music = QRect({}, size_).marginsRemoved({50, hasTitle ? 50 : 30, 10, 30});
            const StaffStart next = LayOutStaff(settings_, StaffMedium::Paper, start, music.size()).next;
            if (next.bar == start.bar || next.row == start.row) return false;
            if (isWanted && !BeginSheet()) return false;
            if (isWanted) DrawSheet(music.topLeft(), page, hasTitle);
            bar = next.bar;
            start.row = next.row;
        }
        return true;
    }

    bool BeginSheet() {
        if (HasBegun()) return printer_.newPage();
        if (!painter_.begin(&printer_)) return false;
        painter_.scale(printer_.resolution() / 72.0, printer_.resolution() / 72.0);
        return true;
    }

    void DrawSheet(QPoint corner, int32_t page, bool hasTitle) {
        const int scale = settings_.StaffLineHeight, middle = size_.width() / 2;
        painter_.save();
        painter_.translate(corner);
        DrawStaffPage(painter_, scale);
        painter_.restore();
        if (hasTitle) {
            painter_.setFont(TextFont({}, 2 * scale));
            const QString title = printer_.docName();
            painter_.drawText(middle - painter_.fontMetrics().horizontalAdvance(title) / 2, 30, title);
        }
        painter_.setFont(TextFont({}, StaffTextSize(scale)));
        painter_.drawText(middle, size_.height() - 12, QString::number(page));
    }

    QPrinter& printer_;
    const StaffSettings settings_;
    const QSize size_;
    QPainter painter_;
};

}  // namespace

void PrintStaff(QPrinter& printer, const StaffSettings& settings) {
    const QString failure = "The staff could not be printed.";
    MeasureStaffTexts(settings.StaffLineHeight);
    StaffSheets sheets(printer, settings);
    const int copies = printer.supportsMultipleCopies() ? 1 : printer.copyCount();
    for (int copy = 0; copy < copies; ++copy)
        if (!sheets.PrintCopy()) return Tell(failure);
    if (!sheets.HasBegun()) return Tell("The song has none of these pages.");
    if (!sheets.End()) Tell(failure);
}
