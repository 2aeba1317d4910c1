#include "sequencer/roll/SeqRoll.h"

#include <QPainter>
#include <algorithm>
#include <utility>

#include "pickers/NoteLengths.h"
#include "platform/Forms.h"
#include "shared/engine/Engine.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/Texts.h"
#include "shared/program/Command.h"

using namespace GlobalStuff;

namespace {

const Command windowRoll("WindowSeqRoll", SeqRoll::Open);

constexpr QPoint rollCorner{28, 69};
constexpr int highestRoll = 641;  // all notes in rows of 5 pixels
constexpr int labelHeight = 14;
constexpr int32_t unitsAQuarter = 12;  // of the horizontal scroll bar

int32_t TicksPerQuarter() {
    int32_t ticks = 0;
    Engine(SmfGetTimesig)(CurrentSeqId, nullptr, nullptr, &ticks);
    return std::max(ticks, 1);
}

/// The ticks of one unit of the horizontal scroll bar.
int32_t RollXScrollScale() { return std::max(TicksPerQuarter() / unitsAQuarter, 1); }

}  // namespace

void RollLabels::Show(std::vector<Label> labels) {
    labels_ = std::move(labels);
    Refresh();
}

void RollLabels::Draw(QPainter& painter) {
    constexpr QSize room(46, labelHeight);
    for (const Label& label : labels_) {
        const QPoint corner = label.middle - pos() - QPoint(room.width(), room.height()) / 2;
        painter.drawText(QRect(corner, room), Qt::AlignCenter | Qt::TextDontClip, label.text);
    }
}

// The form

SeqRoll::SeqRoll() : EditorWindow(Number, {795, 200}) {
    PlaceTools();
    ConnectView();
    LayOut();
}

void SeqRoll::PlaceTools() {
    PlacePlayButton({21, 4, 53, 21});
    Place(popRollChannel, {91, 4, 58, 20}, "Select which channels to include.");
    Place(lblChannel, {91, 28, 58, 20});
    Place(popRollMode, {161, 4, 84, 20}, "Modify, insert or delete notes.");
    AddLabel(form_, "Mode", {161, 28, 84, 20}, Qt::AlignHCenter);
    Place(popRollLength, {257, 4, 90, 20}, "Length of inserted notes.");
    AddLabel(form_, "Length", {257, 28, 90, 20}, Qt::AlignHCenter);
    Place(RollInsertVelocity, {357, 4, 45, 23}, "Velocity of inserted notes.");
    AddLabel(form_, "Velocity", {349, 28, 61, 20}, Qt::AlignHCenter);
    Place(popRollGrid, {434, 4, 144, 20}, "Snap inserted and edited notes to the specified interval.");
    AddLabel(form_, "Grid", {434, 28, 144, 20}, Qt::AlignHCenter);
    AddLabel(form_, "Start:", {590, 4, 35, 20});
    Place(RollNoteStart, {627, 4, 83, 20});
    AddLabel(form_, "Length:", {590, 28, 50, 20});
    Place(RollNoteLength, {641, 28, 53, 20});
    AddLabel(form_, "Pitch:", {712, 4, 36, 20}, Qt::AlignRight);
    Place(RollNotePitch, {752, 4, 40, 20});
    AddLabel(form_, "Velocity:", {694, 28, 54, 20}, Qt::AlignRight);
    Place(RollNoteVelocity, {752, 28, 40, 20});
    lblChannel.setAlignment(Qt::AlignCenter);
    SetChoosers({&popRollChannel, &lblChannel});

    popRollChannel.SetRowsNoAction(ChannelNumbers());
    popRollLength.SetRowsNoAction({"Variable", "Full", "Half", "1/4", "1/8", "1/16", "1/32"});
    popRollGrid.SetRowsNoAction({"None", "Quarter", "Quarter Triplet", "Eighth", "Eighth Triplet", "Sixteenth",
                                 "Sixteenth Triplet", "32nd", "32nd Triplet"});
    for (PopUpMenuZeph* tool : findChildren<PopUpMenuZeph*>())
        On(*tool, "SeqRoll.Tool.Change", [this] { form_->setFocus(); });
}

void SeqRoll::ConnectView() {
    XScrollBar.setTracking(false);
    YScrollBar.setTracking(false);
    YScrollBar.setPageStep(20);
    On(popRollChannel, "SeqRoll.popRollChannel.Change", [this] { RollDisplayNotes(); });
    On(XScrollBar, "SeqRoll.XScrollBar.ValueChanged", [this](int value) {
        view_.TicksOffset = value * RollXScrollScale();
        RollDisplayNotes();
    });
    On(YScrollBar, "SeqRoll.YScrollBar.ValueChanged", [this](int value) {
        view_.BottomOffset = YScrollBar.maximum() - value;
        RollDisplayNotes();
    });
    On(btnRollVerticalScalePlus, "SeqRoll.btnRollVerticalScalePlus.Action", [this] { ScaleRows(1); });
    On(btnRollVerticalScaleMin, "SeqRoll.btnRollVerticalScaleMin.Action", [this] { ScaleRows(-1); });
    On(btnRollHorizontalScalePlus, "SeqRoll.btnRollHorizontalScalePlus.Action",
       [this] { ScaleBeats(view_.BeatLength * 2); });
    On(btnRollHorizontalScaleMin, "SeqRoll.btnRollHorizontalScaleMin.Action",
       [this] { ScaleBeats(view_.BeatLength / 2); });
}

void SeqRoll::LayOut() {
    constexpr int bar = 16;  // scroll bars and their buttons
    const int width = FormSize().width() - 50, height = std::clamp(FormSize().height() - 95, 2 * bar, highestRoll);
    const int left = rollCorner.x(), top = rollCorner.y(), right = left + width, bottom = top + height;
    Place(Roll, {left, top, width, height});
    Place(TimeLabel, {0, top - labelHeight - 3, FormSize().width(), labelHeight});
    Place(OctaveLabel, {0, top, left, height + labelHeight / 2});
    Place(XScrollBar, {left, bottom, width - 2 * bar, bar});
    Place(btnRollHorizontalScalePlus, {right - 2 * bar, bottom, bar, bar}, "Increase horizontal scale");
    Place(btnRollHorizontalScaleMin, {right - bar, bottom, bar, bar}, "Decrease horizontal scale");
    Place(YScrollBar, {right, top, bar, height - 2 * bar});
    Place(btnRollVerticalScalePlus, {right, bottom - 2 * bar, bar, bar}, "Increase vertical scale");
    Place(btnRollVerticalScaleMin, {right, bottom - bar, bar, bar}, "Decrease vertical scale");
    view_.BottomOffset = RollView().BottomOffset;
    RollDisplayNotes();
}

// The view

int32_t SeqRoll::TicksOnPage() const {
    return static_cast<int32_t>(int64_t{Roll.width()} * TicksPerQuarter() / view_.BeatLength);
}

int32_t SeqRoll::LastTicksOffset() const {
    const int64_t last = int64_t{Engine(SmfGetLastTick)(CurrentSeqId)} + int64_t{4} * TicksPerQuarter();
    return static_cast<int32_t>(std::min<int64_t>(last, INT32_MAX));
}

void SeqRoll::RollDisplayNotes() {
    const int32_t lastBottom = std::max(static_cast<int32_t>(127 - double(Roll.height()) / view_.NoteHeight), 0);
    view_.Channel = popRollChannel.currentIndex();
    view_.BottomOffset = std::clamp(view_.BottomOffset, 0, lastBottom);
    view_.TicksOffset = std::clamp(view_.TicksOffset, 0, LastTicksOffset());
    Roll.Show(view_);
    ShowTimeLabels();
    ShowOctaveLabels();

    constexpr int32_t lineStep = 16;  // units at the first scale; as many pixels at all others
    const int32_t unit = RollXScrollScale();
    YScrollBar.SetRangeWithoutAction(lastBottom, lastBottom - view_.BottomOffset);
    XScrollBar.SetRangeWithoutAction(LastTicksOffset() / unit, view_.TicksOffset / unit);
    XScrollBar.setPageStep(TicksOnPage() / unit);
    XScrollBar.setSingleStep(lineStep * RollView().BeatLength / view_.BeatLength);
}

void SeqRoll::ShowTimeLabels() {
    constexpr int32_t roomForBeats = 80;
    const std::vector<RollBeat> beats = PianoRoll::Beats();
    std::vector<RollLabels::Label> labels;
    for (size_t index = 0; index + 1 < beats.size(); ++index) {  // the last one lies beyond the edge
        const RollBeat& beat = beats[index];
        const bool hasRoom = beats[index + 1].x - beat.x >= roomForBeats;
        if (beat.x < 0 || (beat.beat != 1 && !hasRoom)) continue;
        const QString text = hasRoom ? QString::asprintf("%d:%02d", beat.bar, beat.beat) : QString::number(beat.bar);
        labels.push_back({text, {Roll.x() + beat.x, TimeLabel.y() + labelHeight / 2}});
    }
    TimeLabel.Show(std::move(labels));
}

void SeqRoll::ShowOctaveLabels() {
    std::vector<RollLabels::Label> labels;
    for (int32_t octave = 0; octave <= 10; ++octave) {
        const int above = view_.NoteHeight * (12 * octave - view_.BottomOffset);
        if (above < 0 || above > Roll.height() - labelHeight) continue;
        labels.push_back({QString("C%1").arg(octave), {Roll.x() / 2, Roll.y() + Roll.height() - above}});
    }
    OctaveLabel.Show(std::move(labels));
}

void SeqRoll::ScaleRows(int32_t change) {
    view_.NoteHeight = std::clamp(view_.NoteHeight + change, 4, 20);
    form_->setFocus();
    RollDisplayNotes();
}

void SeqRoll::ScaleBeats(int32_t beatLength) {
    view_.BeatLength = std::clamp(beatLength, 10, 320);
    form_->setFocus();
    RollDisplayNotes();
}

void SeqRoll::ScrollRows(int32_t rows) {
    view_.BottomOffset += rows;
    RollDisplayNotes();
}

void SeqRoll::ShowChannel(int32_t channel, int32_t bar) {
    popRollChannel.SetIndexWithoutAction(channel);
    if (bar > 0) view_.TicksOffset = StartOfBar(bar);
    RollDisplayNotes();
}

// Playing

int32_t SeqRoll::StartBar() const { return Engine(SmfTicksToBars)(CurrentSeqId, view_.TicksOffset); }

void SeqRoll::Follow(const SongPosition& position, bool jumped) {
    const int32_t page = TicksOnPage(), onPage = position.ticks - view_.TicksOffset;
    int32_t offset = view_.TicksOffset;
    if (onPage >= page && onPage < 2 * page && !jumped) {
        offset += page;
    } else if (onPage >= page || (jumped && onPage < 0)) {
        offset = std::max(StartOfBar(position.bar), position.ticks - page / 2);
    }
    offset = std::min(offset, LastTicksOffset());
    if (jumped || (offset != view_.TicksOffset && !Roll.IsPressed())) {  // no page turns under the hand
        view_.TicksOffset = offset;
        RollDisplayNotes();
    }
    Roll.MarkPlayedNotes();
}

// For the roll

PianoRollHost::Tools SeqRoll::RollTools() {
    return {popRollMode.Mode(), popRollGrid.currentIndex(), RollInsertVelocity.Velocity(), popRollMode.VelocityWheel()};
}

std::optional<int32_t> SeqRoll::InsertLength() {
    const int row = popRollLength.currentIndex();
    const std::optional<NoteLength> length = row > 0 ? NoteLength::OfRow(row) : PickNoteLength(this);
    if (!length) return {};
    return length->Ticks(TicksPerQuarter());
}

void SeqRoll::RollDisplayNoteValues(const std::optional<RollNote>& note) {
    int32_t id = note ? note->eventId : 0;
    RollNotePitch.setText(note ? GetEventValue1(CurrentSeqId, id) : QString());
    RollNoteVelocity.setText(note ? QString::number(note->velocity) : QString());
    RollNoteStart.setText(note ? TextOf(Engine(SmfGetEventTimeA), CurrentSeqId, id) : QByteArray());
    RollNoteLength.setText(note ? TextOf(Engine(SmfGetEventNoteLengthA), CurrentSeqId, id) : QByteArray());
}
