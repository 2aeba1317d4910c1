#include "sequencer/roll/PianoRoll.h"

#include <QPainter>
#include <algorithm>

#include "platform/Guarded.h"
#include "shared/engine/Engine.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/Keyboard.h"
#include "shared/program/MainWindows.h"

using namespace GlobalStuff;

namespace {

constexpr QRgb frameColour = 0x003377, noteColour = 0x003377, playedColour = 0xFF0000;
constexpr QRgb octaveLine = 0x4477AA, rowLine = 0x88BBEE, blackKey = 0xCCCCCC, whiteKey = 0xFFFFFF;
constexpr QRgb barLine = 0x336699, beatLine = 0xCC9966;

/// The shortest note is still a stroke that can be seen.
QRect BarOf(const RollNote& note) {
    return {note.place.topLeft(), QSize(std::max(note.place.width(), 2), note.place.height())};
}

void DrawNote(QPainter& painter, const RollNote& note, QRgb colour) {
    const QRect bar = BarOf(note);
    painter.fillRect(bar, Qt::black);
    if (bar.width() > 2) painter.fillRect(bar.adjusted(1, 1, -1, -1), colour);
}

}  // namespace

PianoRoll::PianoRoll(PianoRollHost& host, QWidget* parent) : Canvas(parent), host_(host) { setMouseTracking(true); }

void PianoRoll::Show(const RollView& view) {
    constexpr int32_t anew = 2;
    view_ = view;
    Engine(RollPrepare)(CurrentSeqId, view_.Channel, &view_.TicksOffset, view_.BottomOffset, view_.BeatLength,
                        view_.NoteHeight, width(), height(), anew);
    Refresh();
}

std::vector<RollBeat> PianoRoll::Beats() {
    std::vector<RollBeat> beats;
    for (int32_t index = 0;; ++index) {
        RollBeat beat;
        Engine(RollGetBeat)(&index, &beat.bar, &beat.beat, &beat.x);
        if (index < 0) return beats;
        beats.push_back(beat);
    }
}

std::optional<RollNote> PianoRoll::NoteAt(int32_t index) {
    int32_t x = 0, y = 0, width = 0, height = 0, eventId = 0, velocity = 0, held = 0;
    Engine(RollGetNote)(&index, &x, &y, &width, &height, &eventId, nullptr, nullptr, nullptr, nullptr, &velocity,
                        &held);
    if (index < 0) return {};
    return RollNote{{x, y, width, height}, eventId, velocity, held == 1};
}

// Drawing

void PianoRoll::Draw(QPainter& painter) {
    DrawRows(painter);
    for (const RollBeat& beat : Beats()) painter.fillRect(beat.x, 0, 1, height(), beat.beat == 1 ? barLine : beatLine);
    for (const int x : {0, width() - 1}) painter.fillRect(x, 0, 1, height(), frameColour);
    for (const int y : {0, height() - 1}) painter.fillRect(0, y, width(), 1, frameColour);

    held_.reset();
    for (int32_t index = 0; const auto note = NoteAt(index); ++index) {
        DrawNote(painter, *note, noteColour);
        if (note->isHeld) held_ = note;
    }
    if (held_) DrawNote(painter, *held_, noteColour);  // over those that it passes
}

void PianoRoll::DrawRows(QPainter& painter) const {
    int32_t note = view_.BottomOffset;
    for (int line = height() - 1; line >= 0; line -= view_.NoteHeight, ++note) {
        const int inside = view_.NoteHeight - 1;
        painter.fillRect(0, line - inside, width(), inside, IsBlackKey(note) ? blackKey : whiteKey);
        painter.fillRect(0, line, width(), 1, note % 12 == 0 ? octaveLine : rowLine);
    }
}

void PianoRoll::MarkPlayedNotes() {
    while (!Image().isNull()) {
        int32_t mode = 0, index = 0;
        Engine(RollGetLiveDisplay)(&mode, &index);
        const auto note = mode == FollowMode::Reached ? NoteAt(index) : std::nullopt;
        if (!note) return;
        QPainter painter(&DrawingImage());
        DrawNote(painter, *note, playedColour);
        update(BarOf(*note));
    }
}

// The mouse

void PianoRoll::mousePressEvent(QMouseEvent* event) {
    const bool listens = event->button() == Qt::RightButton;
    if ((!listens && event->button() != Qt::LeftButton) || !press_.Begin(*event)) return;
    Guarded("SeqRoll.Roll.MouseDown", [&] { Press(press_.Start(), listens); });
}

void PianoRoll::Press(QPoint point, bool listens) {
    parentWidget()->setFocus();
    const PianoRollHost::Tools tools = host_.RollTools();  // a dialog lets go of the mode key
    const auto length = tools.mode == EditMode::Insert && !listens ? host_.InsertLength() : 0;
    if (!length) return;
    Engine(RollMouseDown)(point.x(), point.y(), static_cast<int32_t>(tools.mode), *length, tools.velocity,
                          view_.Channel, tools.grid, listens);
    if (!listens && tools.mode != EditMode::Modify) DisplaySequencerWindow();
}

void PianoRoll::mouseMoveEvent(QMouseEvent* event) {
    Guarded("SeqRoll.Roll.MouseMove", [&] {
        if (!IsPressed()) return Hover(event->position().toPoint());
        if (press_.Drags(*event)) Drag(event->position().toPoint());
    });
}

void PianoRoll::Drag(QPoint point) {
    int32_t changed = 0;
    Engine(RollMouseMove)(point.x(), point.y(), nullptr, &changed, nullptr);
    if (!changed) return;
    Show(view_);
    if (held_) host_.RollDisplayNoteValues(held_);
}

void PianoRoll::Hover(QPoint point) {
    int32_t zone = RollZone::Nowhere;
    host_.RollDisplayNoteValues(NoteAt(Engine(RollNotePointed)(point.x(), point.y(), &zone)));
    if (zone == RollZone::Nowhere || host_.RollTools().mode != EditMode::Modify) return unsetCursor();
    setCursor(zone == RollZone::Body ? Qt::SizeVerCursor : Qt::SizeHorCursor);
}

void PianoRoll::mouseReleaseEvent(QMouseEvent* event) {
    if (event->button() == press_.Button()) Guarded("SeqRoll.Roll.MouseUp", [this] { PressLost(); });
}

void PianoRoll::PressLost() {
    const bool edits = press_.Button() == Qt::LeftButton;
    if (!press_.End()) return;
    Engine(RollMouseUp)();
    if (edits) DisplaySequencerWindow();
}

void PianoRoll::wheelEvent(QWheelEvent* event) {
    Guarded("PianoRoll.MouseWheel", [&] {
        constexpr int32_t rowsAStep = 4;
        const int step = wheel_.Take(*event);
        if (step == 0 || IsPressed()) return;
        if (host_.RollTools().velocityWheel) return ChangeVelocity(event->position().toPoint(), step);
        host_.ScrollRows(rowsAStep * step);
    });
}

void PianoRoll::ChangeVelocity(QPoint point, int step) {
    std::optional<RollNote> note = NoteAt(Engine(RollNotePointed)(point.x(), point.y(), nullptr));
    if (!note || note->velocity + step < 1 || note->velocity + step > 127) return;
    note->velocity += step;
    Engine(SmfSetEventValue2)(CurrentSeqId, note->eventId, QByteArray::number(note->velocity));
    host_.RollDisplayNoteValues(note);
    DisplaySequencerWindow();
}
