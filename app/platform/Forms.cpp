#include "platform/Forms.h"

#include <QGroupBox>
#include <QMainWindow>
#include <QTabWidget>

#include "platform/Look.h"

namespace {

/// Where the pages of a tab panel will stand. Qt puts them there only when the window is shown.
QPoint PageCorner(const QTabWidget& tabs) {
    QStyleOptionTabWidgetFrame frame;
    frame.initFrom(&tabs);
    frame.tabBarSize = tabs.tabBar()->sizeHint();
    frame.lineWidth = tabs.style()->pixelMetric(QStyle::PM_DefaultFrameWidth, nullptr, &tabs);
    return tabs.style()->subElementRect(QStyle::SE_TabWidgetTabContents, &frame, &tabs).topLeft();
}

}  // namespace

void PlaceAs(QWidget& control, const QString& name, QRect place, const QString& helpTag) {
    control.setObjectName(name);
    if (!helpTag.isEmpty()) SetHelpTag(&control, helpTag);
    if (qobject_cast<QLabel*>(&control) && place.height() < 16)
        place.adjust(0, -1, 0, 1);  // else a "g" loses its last row
    const QWidget* parent = control.parentWidget();
    while (parent && !parent->isWindow() && !qobject_cast<QMainWindow*>(parent->parentWidget())) {
        const auto* tabs = qobject_cast<QTabWidget*>(parent->parentWidget());
        place.translate(tabs ? -PageCorner(*tabs) : -parent->pos());
        parent = parent->parentWidget();
    }
    control.setGeometry(place);
}

QLabel& AddLabel(QWidget* parent, const QString& caption, QRect place, Qt::Alignment side) {
    auto& label = *new QLabel(caption, parent);
    label.setTextFormat(Qt::PlainText);
    label.setAlignment(side | Qt::AlignVCenter);
    PlaceAs(label, {}, place);
    return label;
}

QGroupBox& AddGroup(QWidget* parent, const QString& title, QRect place) {
    auto& group = *new QGroupBox(title, parent);
    group.lower();
    PlaceAs(group, {}, place);
    return group;
}

/// setTabOrder would pass over controls that take no focus yet.
void TabLast(std::initializer_list<QWidget*> controls) {
    for (QWidget* control : controls) {
        QWidget* const parent = control->parentWidget();
        const QRect place = control->geometry();
        control->setParent(nullptr);
        control->setParent(parent);
        control->setGeometry(place);
    }
}

void SetGround(QWidget& form, const QColor& colour) {
    QPalette palette = form.palette();
    palette.setColor(QPalette::Window, colour);
    form.setPalette(palette);
    form.setAutoFillBackground(true);
}
