#pragma once

#include <QFont>
#include <QProxyStyle>
#include <QRect>

/// Fusion, fitted to forms in fixed pixels.
class FormStyle : public QProxyStyle {
    Q_OBJECT
public:
    FormStyle();
    QRect subControlRect(ComplexControl control, const QStyleOptionComplex* option, SubControl part,
                         const QWidget* widget) const override;
    QSize sizeFromContents(ContentsType type, const QStyleOption* option, const QSize& size,
                           const QWidget* widget) const override;
    int pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const override;
    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* data) const override;
    void drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                     const QWidget* widget) const override;
};

/// Style, colours and text of all forms, the same on every desktop. Call it once, before the first window.
void SetLook();

/// A font as the forms name it: a family, and a size in pixels. Size 0 is that of all controls, and so is a family that
/// this machine doesn't have.
QFont TextFont(const QString& family, int size, bool bold = false);

/// Shows the wait pointer over all windows, or takes it away.
void ShowWaitPointer(bool wait);

/// The text that is shown when the pointer rests on the control: plain, and broken into lines.
void SetHelpTag(QWidget* control, const QString& tag);

/// The same text for what answers QEvent::ToolTip itself.
QString HelpTag(const QString& tag);
