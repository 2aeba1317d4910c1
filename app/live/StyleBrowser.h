#pragma once

#include <QLabel>
#include <functional>

#include "shared/play/Choice.h"
#include "views/FolderBrowser.h"

/// The live window's way to its styles: one click opens a folder or chooses a style.
class StyleBrowser final : public QWidget {
    Q_OBJECT
public:
    /// load: gives the band a style. When it returns false, the list shows the style as not chosen.
    StyleBrowser(std::function<bool(const QString& file)> load, Choice& choice, QWidget* parent);

    /// Lists GlobalStuff::InitialStyleFolder; the devices when it is empty.
    void DisplayStyleList();

    /// The band plays this style now, or a song when it is empty. The list must not show another one as chosen: a click
    /// on it would do nothing.
    void FollowStyle(const QString& file);

    void SetTextSize(int size);

    const std::vector<FolderRow>& Rows() const { return ListStyles_->Rows(); }

    /// Does what a click on the row does.
    void ClickRow(int row) { ListStyles_->setCurrentRow(row); }

signals:
    /// There are other rows now.
    void Listed();

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    void Choose(int row);
    void Select(int row);
    void ShowHeading();

    std::function<bool(const QString& file)> load_;
    Choice& choice_;
    QLabel* ListHeading_;
    FolderBrowser* ListStyles_;
    int selected_ = -1;  // the row that counts, while the user's choice is being loaded
    QString heading_;
};
