#include "views/FolderBrowser.h"

#include <algorithm>
#include <utility>

FolderBrowser::FolderBrowser(QStringList extensions, QWidget* parent)
    : CListBox(parent), extensions_(std::move(extensions)) {}

void FolderBrowser::ShowFolder(const QString& folder) {
    rows_ = FolderRows(folder, extensions_);
    DeleteAllRowsNoAction();
    int shown = -1;
    for (const FolderRow& row : rows_) {
        if (row.kind == FolderRow::Kind::Shown) shown = count();
        AddRowNoAction(row.text);
    }
    SetListIndexNoAction(shown);
    if (shown >= 0) scrollToItem(item(shown), PositionAtCenter);
}

int FolderBrowser::RowOf(const QString& file) const {
    const auto isFile = [&](const FolderRow& row) { return row.kind == FolderRow::Kind::File && row.path == file; };
    const auto row = std::ranges::find_if(rows_, isFile);
    return row == rows_.end() ? -1 : static_cast<int>(row - rows_.begin());
}
