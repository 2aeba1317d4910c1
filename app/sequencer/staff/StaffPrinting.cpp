#include "sequencer/staff/StaffPrinting.h"

#include <QPainter>
#include <QPrinter>
#include <algorithm>
#include <optional>
#include <vector>

#include "platform/Look.h"
#include "platform/Messages.h"

namespace {

/// What one piece of paper shows. Rows that find no room follow on further sheets of the same page.
struct Sheet {
    int32_t page;
    StaffStart start;

    bool HasTitle() const { return page == 1 && start.row == 0; }
    QPoint Corner() const { return {50, HasTitle() ? 50 : 30}; }
};

/// One run of the printer. It measures in points, 72 an inch.
class StaffSheets {
public:
    StaffSheets(QPrinter& printer, const StaffSettings& settings)
        : printer_(printer), settings_(settings), size_(printer.pageLayout().paintRectPoints().size()) {}

    /// The sheets of one copy, in the order of printing. Nothing when the paper is too small.
    std::optional<std::vector<Sheet>> Wanted() const {
        std::vector<Sheet> sheets;
        for (Sheet sheet{1, {1, 0}}; sheet.start.bar >= 0;) {
            if (printer_.printRange() != QPrinter::PageRange || printer_.pageRanges().contains(sheet.page))
                sheets.push_back(sheet);
            const StaffStart next = LayOut(sheet);
            if (next.bar == sheet.start.bar || next.row == sheet.start.row) return std::nullopt;
            sheet =
                next.row >= 0 ? Sheet{sheet.page, {sheet.start.bar, next.row}} : Sheet{sheet.page + 1, {next.bar, 0}};
        }
        if (printer_.pageOrder() == QPrinter::LastPageFirst) std::ranges::reverse(sheets);
        return sheets;
    }

    bool Print(const std::vector<Sheet>& sheets) {
        const int copies = printer_.supportsMultipleCopies() ? 1 : printer_.copyCount();
        for (int copy = 0; copy < copies; ++copy)
            for (const Sheet& sheet : sheets) {
                if (!BeginSheet()) return false;
                Draw(sheet);
            }
        return painter_.end();
    }

private:
    /// Says where the music goes on.
    StaffStart LayOut(const Sheet& sheet) const {
        const QSize room = size_.shrunkBy({sheet.Corner().x(), sheet.Corner().y(), 10, 30});
        return LayOutStaff(settings_, StaffMedium::Paper, sheet.start, room).next;
    }

    bool BeginSheet() {
        if (painter_.isActive()) return printer_.newPage();
        if (!painter_.begin(&printer_)) return false;
        painter_.scale(printer_.resolution() / 72.0, printer_.resolution() / 72.0);
        return true;
    }

    void Draw(const Sheet& sheet) {
        const int scale = settings_.StaffLineHeight, middle = size_.width() / 2;
        LayOut(sheet);
        painter_.save();
        painter_.translate(sheet.Corner());
        DrawStaffPage(painter_, scale);
        painter_.restore();
        if (sheet.HasTitle()) {
            painter_.setFont(TextFont({}, 2 * scale));
            const QString title = printer_.docName();
            painter_.drawText(middle - painter_.fontMetrics().horizontalAdvance(title) / 2, 30, title);
        }
        painter_.setFont(TextFont({}, StaffTextSize(scale)));
        painter_.drawText(middle, size_.height() - 12, QString::number(sheet.page));
    }

    QPrinter& printer_;
    const StaffSettings settings_;
    const QSize size_;
    QPainter painter_;
};

}  // namespace

void PrintStaff(QPrinter& printer, const StaffSettings& settings) {
    MeasureStaffTexts(settings.StaffLineHeight);
    StaffSheets run(printer, settings);
    const std::optional<std::vector<Sheet>> sheets = run.Wanted();
    if (sheets && sheets->empty()) return Tell("The song has none of these pages.");
    if (!sheets || !run.Print(*sheets)) Tell("The staff could not be printed.");
}
