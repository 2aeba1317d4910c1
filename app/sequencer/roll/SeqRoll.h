#pragma once

#include <QLabel>
#include <vector>

#include "sequencer/EditorWindow.h"
#include "sequencer/NoteTools.h"
#include "sequencer/roll/PianoRoll.h"

/// Captions along an edge of the roll.
class RollLabels final : public Canvas {
public:
    struct Label {
        QString text;
        QPoint middle;  // in the form
    };

    using Canvas::Canvas;

    void Show(std::vector<Label> labels);

private:
    void Draw(QPainter& painter) override;

    std::vector<Label> labels_;
};

/// The piano roll with its tools, scroll bars and scales.
class SeqRoll final : public EditorWindow, public OneWindow<SeqRoll>, private PianoRollHost {
    Q_OBJECT

public:
    static constexpr int32_t Number = WindowId::PianoRoll;

    SeqRoll();

    const RollView& View() const { return view_; }

    void KeyChanged(int32_t key, bool down) override { popRollMode.KeyChanged(key, down); }
    ShownEvents EventsShown() const override { return {.channels = 1U << popRollChannel.currentIndex()}; }
    void ShowSong() override { RollDisplayNotes(); }
    void GoToStart() override { view_.TicksOffset = 0; }
    void ShowChannel(int32_t channel, int32_t bar) override;

private:
    void PlaceTools();
    void ConnectView();
    void LayOut() override;

    /// Brings the view into range and shows it, with its labels and scroll bars.
    void RollDisplayNotes();
    void ShowTimeLabels();
    void ShowOctaveLabels();
    void ScaleRows(int32_t change);
    void ScaleBeats(int32_t beatLength);
    int32_t TicksOnPage() const;
    int32_t LastTicksOffset() const;

    int32_t StartBar() const override;
    void Follow(const SongPosition& position, bool jumped) override;

    Tools RollTools() override;
    std::optional<int32_t> InsertLength() override;
    void RollDisplayNoteValues(const std::optional<RollNote>& note) override;
    void ScrollRows(int32_t rows) override;

    RollView view_;

    PopUpMenuZeph popRollChannel{form_};
    QLabel lblChannel{"Channel", form_};
    ModePopUp popRollMode{form_};
    PopUpMenuZeph popRollLength{form_};
    VelocityField RollInsertVelocity{form_};
    PopUpMenuZeph popRollGrid{form_};
    QLabel RollNoteStart{form_};
    QLabel RollNoteLength{form_};
    QLabel RollNotePitch{form_};
    QLabel RollNoteVelocity{form_};
    RollLabels TimeLabel{form_};
    RollLabels OctaveLabel{form_};
    PianoRoll Roll{*this, form_};
    CScrollBar YScrollBar{Qt::Vertical, form_};
    CScrollBar XScrollBar{Qt::Horizontal, form_};
    PushButton btnRollVerticalScalePlus{"+", form_};
    PushButton btnRollVerticalScaleMin{"-", form_};
    PushButton btnRollHorizontalScalePlus{"+", form_};
    PushButton btnRollHorizontalScaleMin{"-", form_};
};
