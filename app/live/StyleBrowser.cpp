#include "live/StyleBrowser.h"

#include <QPainter>
#include <QStyledItemDelegate>

#include "platform/Guarded.h"
#include "platform/Look.h"
#include "shared/files/FileTypes.h"
#include "shared/files/SongsAndStyles.h"

namespace {

class DottedRows final : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override {
        QStyledItemDelegate::paint(painter, option, index);
        painter->setPen(QPen(QColor(0xC5, 0xCC, 0xD2), 1, Qt::DotLine));
        painter->drawLine(option.rect.bottomLeft(), option.rect.bottomRight());
    }
};

}  // namespace

StyleBrowser::StyleBrowser(std::function<bool(const QString& file)> load, Choice& choice, QWidget* parent)
    : QWidget(parent),
      load_(std::move(load)),
      choice_(choice),
      ListHeading_(new QLabel(this)),
      ListStyles_(new FolderBrowser(FileTypes::StyleFiles.Extensions, this)) {
    ListHeading_->setTextFormat(Qt::PlainText);
    ListHeading_->setFrameStyle(QFrame::StyledPanel | QFrame::Plain);
    ListHeading_->setAutoFillBackground(true);
    ListHeading_->setPalette(QPalette(Qt::black, QColor(0xCC, 0xCC, 0xCC)));
    ListStyles_->setFocusPolicy(Qt::NoFocus);
    ListStyles_->setItemDelegate(new DottedRows(ListStyles_));
    connect(ListStyles_, &CListBox::Changed, this,
            [this](int row) { Guarded("Live.ListStyles.Change", [&] { Choose(row); }); });
}

void StyleBrowser::DisplayStyleList() {
    const QString& folder = GlobalStuff::InitialStyleFolder;
    if (!folder.isEmpty()) heading_ = folder;
    ShowHeading();

    ListStyles_->ShowFolder(folder);
    const int shown = ListStyles_->ListIndex();
    Select(-1);
    FollowStyle(GlobalStuff::liveFileType == LiveFileType::Style ? GlobalStuff::OpenedStyleFile : QString());
    if (selected_ < 0) Select(shown);
    emit Listed();
}

void StyleBrowser::Select(int row) {
    selected_ = row;
    ListStyles_->SetListIndexNoAction(row);
}

void StyleBrowser::Choose(int row) {
    if (row < 0) return Select(selected_);
    const FolderRow chosen = Rows().at(static_cast<size_t>(row));
    if (chosen.kind == FolderRow::Kind::File) {
        return choice_.Make("Live.ListStyles.Change", true, [this, file = chosen.path] {
            const int row = load_(file) ? ListStyles_->RowOf(file) : -1;
            Select(row < 0 ? selected_ : row);
        });
    }
    GlobalStuff::InitialStyleFolder = chosen.path;
    DisplayStyleList();
}

void StyleBrowser::FollowStyle(const QString& file) {
    if (selected_ >= 0 && Rows().at(static_cast<size_t>(selected_)).kind != FolderRow::Kind::File) return;
    const int played = ListStyles_->RowOf(file);
    if (played != selected_) Select(played);
}

void StyleBrowser::SetTextSize(int size) {
    QFont font = ListHeading_->font();
    font.setBold(true);
    font.setPixelSize(size);
    ListHeading_->setFont(font);
    ShowHeading();
}

void StyleBrowser::ShowHeading() {
    const QFontMetrics metrics(ListHeading_->font());
    ListHeading_->setText(metrics.elidedText(heading_, Qt::ElideMiddle, ListHeading_->width() - 6));
    SetHelpTag(ListHeading_, heading_);
}

void StyleBrowser::resizeEvent(QResizeEvent*) {
    const int heading = height() * 21 / 253;
    ListHeading_->setGeometry(0, 0, width(), heading);
    ListStyles_->setGeometry(0, heading, width(), height() - heading);
    ListStyles_->setFont(TextFont("Arial", ListStyles_->height() < 200 ? 12 : 0, true));
    if (selected_ >= 0) ListStyles_->scrollToItem(ListStyles_->item(selected_));
    ShowHeading();
}
