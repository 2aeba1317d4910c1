#include "views/FolderBrowser.h"

#include <QDir>
#include <algorithm>
#include <utility>

#include "platform/Messages.h"

FolderBrowser::FolderBrowser(QStringList extensions, QWidget* parent)
    : CListBox(parent), extensions_(std::move(extensions)) {}

void FolderBrowser::ShowFolder(const QString& folder) {
    Show(FolderRows(QDir(folder).exists() ? folder : QString(), extensions_));
}

void FolderBrowser::AskAndShowFolder(const QString& folder) {
    constexpr qsizetype mostUnasked = 3000;
    const QDir::Filters all = QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot;
    const qsizetype entries = folder.isEmpty() ? 0 : QDir(folder).entryList(all, QDir::Unsorted).size();
    if (entries <= mostUnasked || Ask("This folder contains " + QString::number(entries) +
                                      " files, do you want to continue? This will take a long time."))
        ShowFolder(folder);
    else
        Show(RowsDownTo(folder));
}

void FolderBrowser::Show(std::vector<FolderRow> rows) {
    rows_ = std::move(rows);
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
