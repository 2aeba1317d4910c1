#pragma once

#include <QStringList>
#include <vector>

#include "platform/Controls.h"
#include "platform/FolderRows.h"

/// A list in which the user goes from folder to folder. What a click on a row does is its window's business.
class FolderBrowser final : public CListBox {
    Q_OBJECT
public:
    /// extensions: of the files that it lists, in lower case.
    FolderBrowser(QStringList extensions, QWidget* parent);

    /// Lists a folder and selects its own row, quietly; the devices when there is no such folder.
    void ShowFolder(const QString& folder);

    /// The same, but asks before it reads a very large folder, and on No shows only the way to it.
    void AskAndShowFolder(const QString& folder);

    const std::vector<FolderRow>& Rows() const { return rows_; }

    /// -1 when the file is not listed.
    int RowOf(const QString& file) const;

private:
    void Show(std::vector<FolderRow> rows);

    QStringList extensions_;
    std::vector<FolderRow> rows_;
};
