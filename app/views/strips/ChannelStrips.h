#pragma once

#include <array>
#include <optional>
#include <vector>

#include "platform/Canvas.h"
#include "platform/Mouse.h"
#include "views/strips/StripsHost.h"

class NumberField;
struct SongChanges;

/// A column of the channel strips. From Modulation on they are knobs.
enum class SeqElementType { Mute, Instrument, Patch, Msb, Lsb, Events, Modulation, Volume, Pan, Reverb, Chorus };

/// A cell of the channel strips.
struct CSeqElement {
    int32_t channel;  // or track, from 0; -1 in the row of captions
    SeqElementType type;

    bool operator==(const CSeqElement&) const = default;
};

/// What a strip shows.
struct ChannelStrip {
    struct Knob {
        int32_t value = 0;
        bool isSet = false;  // else it is the default
    };
    StripRow row;
    std::array<QString, 5> captions;  // from Instrument to Events
    std::array<Knob, 5> knobs;
};

/// The channel strips: a row of cells for each channel of the song or, in the style editor, for each track. They show
/// what is in force at a bar and change it by mouse.
class SeqView : public Canvas {
    Q_OBJECT
public:
    SeqView(StripsHost& host, QWidget* parent);

    /// Finds what is in force, and shows it at once; SeqChannel then names its events.
    void ShowChannels();

    /// The same, for another bar. That one is shown from now on while nothing plays.
    void ShowBar(int32_t bar);

    /// Draws the cells that the song which plays has changed.
    void Follow(const SongChanges& changes);

    const ChannelStrip& Strip(int32_t channel) const { return strips_.at(channel); }
    QRect PlaceOf(const CSeqElement& element) const;

signals:
    /// What the cell under the pointer is and does; empty when the pointer leaves the strips.
    void InfoChanged(const QString& text);

    /// A channel has another program: what names the instruments is due for a refresh.
    void InstrumentChanged();

protected:
    void Draw(QPainter& painter) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void leaveEvent(QEvent* event) override;
    void PressLost() override;

private:
    std::optional<CSeqElement> GetElement(QPoint point) const;
    bool IsEditable(const std::optional<CSeqElement>& element) const;
    void FitRows();

    void Read(int32_t channel);
    void ReadInstrument(int32_t channel);
    void ReadKnob(int32_t channel, size_t knob);
    void DrawElement(QPainter& painter, const CSeqElement& element) const;
    void Redraw(const std::vector<CSeqElement>& elements);

    QString GetInfo(const CSeqElement& element) const;
    QString KnobInfo(const CSeqElement& element) const;
    void DisplayInfo(const CSeqElement& element);

    void Press(const CSeqElement& element);
    void Clear(const CSeqElement& element);
    void ChooseInstrument(int32_t channel);
    void EditNumber(const CSeqElement& element);
    void StoreNumber(const CSeqElement& element, const NumberField& field);
    void ElementSetValue(const CSeqElement& element, int32_t value);

    StripsHost& host_;
    int32_t bar_ = 0;
    std::array<ChannelStrip, 16> strips_;

    MousePress press_;
    std::optional<CSeqElement> told_;  // whose info is shown
    std::optional<CSeqElement> ElementMouseDown;
    int32_t ValueMouseDown = 0;  // of the pressed knob
    WheelSteps wheel_;
};

/// The line below the strips that tells of the cell under the pointer.
class InfoLine : public Canvas {
    Q_OBJECT
public:
    explicit InfoLine(QWidget* parent);

    void ShowText(const QString& text);

protected:
    void Draw(QPainter& painter) override;

private:
    QString text_;
};
