#include "platform/Look.h"

#include <QApplication>
#include <QFontDatabase>
#include <QLabel>
#include <QMainWindow>
#include <QStyleOption>
#include <QTabBar>
#include <QTabWidget>

FormStyle::FormStyle() : QProxyStyle("Fusion") {}

QRect FormStyle::subControlRect(ComplexControl control, const QStyleOptionComplex* option, SubControl part,
                                const QWidget* widget) const {
    const QRect rect = QProxyStyle::subControlRect(control, option, part, widget);
    if (control == CC_ComboBox && part == SC_ComboBoxEditField)
        return rect.adjusted(0, 0, 4, 0);  // text up to the arrow
    if (const auto* box = qstyleoption_cast<const QStyleOptionGroupBox*>(option);
        box && part == SC_GroupBoxFrame && box->text.isEmpty())
        return box->rect.adjusted(0, -3, 0, 0);  // no room kept for a title
    return rect;
}

QSize FormStyle::sizeFromContents(ContentsType type, const QStyleOption* option, const QSize& size,
                                  const QWidget* widget) const {
    const QSize fitted = QProxyStyle::sizeFromContents(type, option, size, widget);
    return type == CT_ItemViewItem ? fitted + QSize(0, 3) : fitted;  // list rows of 18 pixels
}

int FormStyle::pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const {
    const bool indicator = metric == PM_IndicatorWidth || metric == PM_IndicatorHeight ||
                           metric == PM_ExclusiveIndicatorWidth || metric == PM_ExclusiveIndicatorHeight;
    // Boxes grow with their text, where a window is scaled.
    if (indicator && widget) return std::max(13, widget->fontInfo().pixelSize());
    return QProxyStyle::pixelMetric(metric, option, widget);
}

int FormStyle::styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                         QStyleHintReturn* data) const {
    switch (hint) {
        case SH_ComboBox_Popup:            // long lists scroll in place of covering the screen
        case SH_MenuBar_AltKeyNavigation:  // Alt is a key to play
        case SH_DialogButtonBox_ButtonsHaveIcons:
            return 0;
        default:
            return QProxyStyle::styleHint(hint, option, widget, data);
    }
}

void FormStyle::drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                            const QWidget* widget) const {
    const auto* combo = qstyleoption_cast<const QStyleOptionComboBox*>(option);
    if (!combo || element != CE_ComboBoxLabel) return QProxyStyle::drawControl(element, option, painter, widget);
    QStyleOptionComboBox fitted = *combo;  // a text that is too long ends in "…", not in half a letter
    const int room = subControlRect(CC_ComboBox, combo, SC_ComboBoxEditField, widget).width() - 2;
    fitted.currentText = combo->fontMetrics.elidedText(combo->currentText, Qt::ElideRight, room);
    QProxyStyle::drawControl(element, &fitted, painter, widget);
}

void SetLook() {
    QApplication::setStyle(new FormStyle);
    QPalette colours(QColor(0xE9, 0xEB, 0xF0), QColor(0xE4, 0xE6, 0xEC));
    colours.setColor(QPalette::AlternateBase, QColor(0xF2, 0xF4, 0xF7));
    colours.setColor(QPalette::Highlight, QColor(0x00, 0x33, 0x66));
    QApplication::setPalette(colours);
    QFont font;
    font.setFamilies({"Liberation Sans", "Arimo", "Arial", "Helvetica"});
    font.setPixelSize(13);
    QApplication::setFont(font);
}

QFont TextFont(const QString& family, int size, bool bold) {
    QFont font = QApplication::font();
    const bool fixedPitch = family.startsWith("Courier");
    if (fixedPitch)
        font.setFamilies({"Liberation Mono", "Cousine", "Courier New", "Courier"});
    else if (!family.isEmpty() && family != "Arial" && QFontDatabase::hasFamily(family))  // asking is slow
        font.setFamilies({family});
    if (fixedPitch && !QFontInfo(font).fixedPitch()) font = QFontDatabase::systemFont(QFontDatabase::FixedFont);
    font.setPixelSize(size > 0 ? size : QApplication::font().pixelSize());
    font.setBold(bold);
    return font;
}

void ShowWaitPointer(bool wait) {
    while (QApplication::overrideCursor()) QApplication::restoreOverrideCursor();
    if (wait) QApplication::setOverrideCursor(Qt::WaitCursor);
}

void SetHelpTag(QWidget* control, const QString& tag) { control->setToolTip(HelpTag(tag)); }

QString HelpTag(const QString& tag) {
    return tag.isEmpty() ? QString() : "<p style='white-space:pre-wrap'>" + tag.toHtmlEscaped() + "</p>";
}
