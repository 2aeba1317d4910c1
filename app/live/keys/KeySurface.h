#pragma once

#include "live/Dashboard.h"
#include "live/keys/FittedText.h"
#include "live/keys/KeyLayout.h"
#include "platform/Canvas.h"

/// What is printed on a key.
struct KeyLabel {
    QString KeyChar;    // its name: a computer key or a note
    QString KeyText;    // its action
    int32_t type1 = 0;  // the action's type, which gives its colour
    QString HelpTag;

    bool operator==(const KeyLabel&) const = default;
};

/// What the live window paints itself: the stage with its keys and their labels, the beat lamps and the dashboard. The
/// window's few controls lie on it. Keys are played with the mouse.
class KeySurface final : public Canvas {
    Q_OBJECT
public:
    explicit KeySurface(QWidget* parent = nullptr);

    /// Chooses the keys: a KeySurfaceType, and which grid of buttons.
    void SetKeys(int LiveUItype, int LiveUIbuttons);

    void SetLabels(const std::array<KeyLabel, keyCount>& labels);
    void SetDashboard(const Dashboard& dashboard);

    /// Lights the lamp of a beat, 1 to 4; 0 darkens all.
    void SetBeat(int beat);

    /// Ends the press of the key that the mouse holds.
    void ReleaseKey();

    const KeyShapes& KeyShape() const { return shapes_; }
    const std::array<KeyLabel, keyCount>& Labels() const { return labels_; }
    const Dashboard& Display() const { return dashboard_; }
    int Beat() const { return beat_; }
    LiveScale Scale() const { return LiveScale(size()); }

signals:
    /// The window has another size: what lies on the surface gets its new place.
    void LaidOut();

    void KeyPressed(int key);
    void KeyReleased(int key);
    void MenuWanted(int key);

protected:
    void Draw(QPainter& painter) override;
    void resizeEvent(QResizeEvent* event) override;
    void PressLost() override { ReleaseKey(); }
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    bool event(QEvent* event) override;

private:
    void LayOut();
    void FitAction(size_t shape);
    void DrawStage();
    void DrawArea(const QRect& area);
    int ShapeAt(QPoint point, bool available) const;

    int LiveUItype_ = 0;
    int LiveUIbuttons_ = 0;
    KeyShapes shapes_;
    std::array<KeyLabel, keyCount> labels_;
    std::array<FittedText, keyCount> actions_;  // the labels' actions, laid out
    Dashboard dashboard_;
    int beat_ = 0;
    QPixmap stage_;  // wallpaper and keys without their labels, made anew after each layout
    int MouseDownKey_ = -1;
};
