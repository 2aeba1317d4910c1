#include "sequencer/staff/Staff.h"

#include <QPainter>
#include <utility>

#include "platform/Guarded.h"
#include "platform/Look.h"
#include "shared/engine/Engine.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/Texts.h"
#include "shared/play/Edits.h"
#include "shared/play/Transport.h"
#include "shared/program/MainWindows.h"

using namespace GlobalStuff;

namespace {

constexpr int32_t unchanged = -1;  // for the time and the pitch of StaffEditNote

/// Id and status of the event that is drawn at a point.
std::optional<SongEvent> EventAt(QPoint point) {
    SongEvent event;
    event.id = Engine(StaffGetEventAt)(point.x(), point.y(), nullptr);
    if (!IsEvent(event.id)) return {};
    event.status = Engine(SmfGetEventStatus)(CurrentSeqId, event.id);
    return event;
}

StaffInformation InformationOn(SongEvent event) {
    const auto text = [&](auto function) { return QString(TextOf(function, CurrentSeqId, event.id)); };
    const StaffInformation::Item start{"Start:", text(Engine(SmfGetEventTimeA))};
    const QString value = GetEventValue1(CurrentSeqId, event.id);
    if (event.status == MetaType::Text) return {start, {"Text:", value.simplified()}};
    if (event.status == MetaType::Lyric) return {start, {"Lyric:", value.simplified()}};
    if (event.status == PseudoEventStatus::Chord) return {start, {"Chord:", value}};
    return {start,
            {"Pitch:", value},
            {"Length:", text(Engine(SmfGetEventNoteLengthA))},
            {"Velocity:", text(Engine(SmfGetEventValue2))}};
}

}  // namespace

Staff::Staff(StaffHost& host, QWidget* parent) : Canvas(parent), host_(host) { setMouseTracking(true); }

// Drawing

StaffLayout Staff::PaintStaff(const StaffSettings& settings, StaffStart start) {
    scale_ = settings.StaffLineHeight;
    MeasureStaffTexts(scale_);
    const StaffLayout layout = LayOutStaff(settings, StaffMedium::Screen, start, size());
    Refresh();
    if (spot_) DragNote(spot_->point);  // something else may lie there now
    return layout;
}

void Staff::Draw(QPainter& painter) {
    if (DrawStaffPage(painter, scale_)) return;
    painter.setFont(TextFont({}, 15));
    painter.drawText(0, 30, "There are no notes in the sequence, select a channel to insert notes.");
}

void Staff::paintEvent(QPaintEvent* event) {
    Canvas::paintEvent(event);
    if (!spot_) return;
    Guarded("Staff.DrawInsert", [this] {
        QPainter painter(this);
        if (DragsWords()) return painter.drawRect(spot_->preview.adjusted(0, 0, -1, -1));
        DrawNewNote(painter, scale_, spot_->isOnColumn);
    });
}

std::optional<int32_t> Staff::MarkPlayedSigns() {
    while (!Image().isNull()) {
        int32_t mode = 0, index = 0, bar = 0;
        Engine(StaffGetLiveDisplay)(&mode, &index, &bar);
        if (mode == FollowMode::TurnPage) return bar;
        if (mode != FollowMode::Reached) break;
        QPainter painter(&DrawingImage());
        update(DrawStaffSign(painter, index, scale_, true));
    }
    return {};
}

// Following the pointer

Staff::Spot Staff::SpotAt(QPoint point) {
    Spot spot;
    char start[32] = "", pitch[32] = "";
    int32_t onColumn = 0, left = 0, right = 0, top = 0, bottom = 0;
    Engine(StaffGetTicksPitchChannelAt)(point.x(), point.y(), start, sizeof start, pitch, sizeof pitch, &onColumn,
                                        &spot.ticks, &spot.pitch, &spot.channel, &left, &right, &top, &bottom);
    spot.point = point;
    spot.isOnColumn = onColumn == 1;
    spot.startText = QString(start).trimmed();
    spot.pitchText = QString(pitch).trimmed();
    spot.preview.setCoords(left, top, right, bottom);
    return spot;
}

void Staff::DragNote(QPoint point) {
    if (spot_) update(spot_->preview);
    spot_ = SpotAt(point);
    StaffInformation information{{"Start:", spot_->startText}};
    if (DragsWords()) {
        spot_->preview = {point - QPoint(8, 5), QSize(16, 10)};
    } else {
        information.pitch = {"Pitch:", spot_->pitchText};
    }
    update(spot_->preview);
    host_.ShowInformation(information);
    setCursor(spot_->ticks < 0 ? Qt::ArrowCursor : Qt::BlankCursor);  // the preview stands in for the pointer
}

void Staff::EndDrag() {
    if (spot_) update(spot_->preview);
    spot_.reset();
    held_.reset();
    host_.ShowInformation({});
    unsetCursor();
}

void Staff::Hover(QPoint point) {
    if (const auto event = EventAt(point)) return host_.ShowInformation(InformationOn(*event));
    int32_t barNumber = -1;
    Engine(StaffGetEventAt)(point.x(), point.y(), &barNumber);
    if (barNumber < 0) return;
    const QString patch = TextOfStaffSign(barNumber);
    host_.ShowInformation({{patch.isEmpty() ? "" : "Patch:", patch}});
}

void Staff::mouseMoveEvent(QMouseEvent* event) {
    Guarded("Staff.MouseMove", [&] {
        const QPoint point = event->position().toPoint();
        if (!rect().contains(point)) return EndDrag();  // with a button down no Leave comes
        if (host_.Tools().Mode() == EditMode::Insert) return DragNote(point);
        if (!held_) return Hover(point);
        if (press_.Drags(*event, scale_ / 2)) DragNote(point);  // the usual distance would be more than a third
    });
}

void Staff::leaveEvent(QEvent*) {
    Guarded("Staff.MouseExit", [this] { EndDrag(); });
}

// Editing

void Staff::mousePressEvent(QMouseEvent* event) {
    if ((event->button() != Qt::LeftButton && event->button() != Qt::RightButton) || !press_.Begin(*event)) return;
    Guarded("Staff.MouseDown", [this] { Press(press_.Start()); });
}

void Staff::Press(QPoint point) {
    StopPlayingAndWait();
    parentWidget()->setFocus();
    const bool listens = press_.Button() == Qt::RightButton;
    const EditMode mode = host_.Tools().Mode();
    if (mode == EditMode::Insert && !listens) return Insert(point);

    auto event = EventAt(point);
    if (!event) return;
    if (listens) return Listen(*event);
    if (mode == EditMode::Delete) return EditSong([&] { Engine(SmfDeleteEvent)(CurrentSeqId, &event->id); });
    held_ = Held{event->id, IsNoteOn(event->status), SpotAt(point).ticks};
}

void Staff::Listen(const SongEvent& event) {
    const auto values = ValuesOf(CurrentSeqId, event.id, "Staff.MouseDown");
    if (!values || !IsNoteOn(event.status)) return;
    sounding_ = SongEvent{*values, event.id, event.ticks, event.status};
    Engine(MidiPortSendShort)(event.status, values->value1, values->value2);
}

void Staff::Insert(QPoint point) {
    DragNote(point);
    const Spot spot = *spot_;  // a dialog ends the preview
    const auto insertion = spot.ticks >= 0 ? host_.Insertion() : std::nullopt;
    if (!insertion) return;
    EditSong([&] {
        if (const auto* note = std::get_if<NoteLength>(&*insertion))
            return Engine(StaffInsertNote)(spot.ticks, spot.pitch, note->value, note->dots, host_.InsertVelocity(),
                                           spot.channel);
        const StaffWords& words = std::get<StaffWords>(*insertion);
        Engine(SmfAddEventNoPointer)(CurrentSeqId, spot.ticks, words.status, words.values.value1, words.values.value2,
                                     words.values.value3, words.text);
    });
}

void Staff::mouseReleaseEvent(QMouseEvent* event) {
    if (event->button() != press_.Button()) return;
    Guarded("Staff.MouseUp", [this] { Drop(); });
    Guarded("Staff.MouseUp", [this] { PressLost(); });
}

void Staff::Drop() {
    if (!held_ || !spot_) return;
    // A note that only changes its pitch keeps the time at which it was played, also beside the grid.
    const int32_t ticks = spot_->ticks == held_->ticks ? unchanged : spot_->ticks;
    const int32_t pitch = held_->isNote ? spot_->pitch : unchanged;
    EditSong([&] { Engine(StaffEditNote)(held_->id, ticks, pitch, 0, 0); });
}

void Staff::PressLost() {
    if (!press_.End()) return;
    if (const auto note = std::exchange(sounding_, {})) Engine(MidiPortSendShort)(note->status, note->value1, 0);
    if (held_ && spot_) EndDrag();
    held_.reset();
}

void Staff::wheelEvent(QWheelEvent* event) {
    Guarded("Staff.MouseWheel", [&] {
        const int step = wheel_.Take(*event);
        const auto note = EventAt(event->position().toPoint());
        if (step == 0 || held_ || !note || !IsNoteOn(note->status)) return;
        const int louder = host_.Tools().VelocityWheel() ? step : 0;
        const int longer = host_.Tools().LengthWheel() && !louder ? step : 0;
        if (louder || longer) {
            Engine(StaffEditNote)(note->id, unchanged, unchanged, longer, louder);
            DisplaySequencerWindow();
        }
        host_.ShowInformation(InformationOn(*note));
    });
}
