#pragma once

#include <QStringView>
#include <vector>

/// A line of a sheet without its end, and where it begins.
struct SheetLine {
    qsizetype start = 0;
    QStringView text;

    bool IsChordLine() const { return text.startsWith(u'.'); }
};

inline bool IsLineEnd(QChar c) { return c == u'\r' || c == u'\n'; }

/// The lines point into the sheet, which must outlive them. There is always one.
inline std::vector<SheetLine> LinesOf(QStringView sheet) {
    std::vector<SheetLine> lines;
    qsizetype start = 0;
    for (qsizetype end = 0; end <= sheet.size(); ++end) {
        if (end < sheet.size() && !IsLineEnd(sheet[end])) continue;
        lines.push_back({start, sheet.sliced(start, end - start)});
        start = end + 1;
    }
    return lines;
}
