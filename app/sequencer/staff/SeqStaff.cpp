#include "sequencer/staff/SeqStaff.h"

#include <QFileInfo>
#include <QPrintDialog>
#include <QPrinter>
#include <QScopeGuard>
#include <algorithm>

#include "platform/Forms.h"
#include "platform/Messages.h"
#include "sequencer/staff/StaffPrinting.h"
#include "shared/engine/Engine.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/play/Transport.h"
#include "shared/program/Command.h"

using namespace GlobalStuff;

namespace {

const Command windowStaff("WindowSeqStaff", SeqStaff::Open);
const Command print(
    "FilePrint", [] { SeqStaff::Window()->Print(); }, WindowId::Staff);

constexpr int firstChannelRow = 2;  // behind "All but 10" and "All"

/// The note value that grid or resolution is set to.
int32_t ValueOf(const PopUpMenuZeph& popUp) { return 4 << popUp.currentIndex(); }

/// Makes grid or resolution fine enough to show a note, and says so.
void Refine(PopUpMenuZeph& popUp, NoteLength note, const QString& name) {
    const int32_t finest = std::min(note.value << note.dots, 32);
    if (ValueOf(popUp) >= finest) return;
    popUp.setCurrentText(QString("1/%1").arg(finest));
    Tell(name + " has been adjusted to the inserted note length");
}

}  // namespace

// The form

SeqStaff::SeqStaff() : EditorWindow(Number, {800, 200}) {
    SetGround(*form_, Qt::white);
    PlaceTools();
    PlaceInformation();
    Connect();
    SetFirstBar(1);
    LayOut();
}

void SeqStaff::PlaceTools() {
    PlacePlayButton({9, 10, 53, 21});
    Place(popStaffChannel, {70, 10, 90, 20}, "Select channel.");
    Place(lblChannel, {70, 32, 90, 20});
    Place(popStaffMode, {166, 10, 74, 20}, "Modify, insert or delete notes.");
    AddLabel(form_, "Mode", {166, 32, 74, 20}, Qt::AlignHCenter);
    Place(popStaffLength, {246, 10, 90, 20},
          "Length of inserted notes. Select Variable to insert notes, chords, patches, lyrics and text.");
    AddLabel(form_, "Insert", {246, 32, 90, 20}, Qt::AlignHCenter);
    Place(StaffInsertVelocity, {342, 9, 45, 23}, "Velocity of inserted notes.");
    AddLabel(form_, "Velocity", {336, 32, 57, 20}, Qt::AlignHCenter);
    Place(popStaffGrid, {402, 10, 60, 20}, "Snap notes to the specified interval size. For display, insert and edit.");
    AddLabel(form_, "Grid", {402, 32, 60, 20}, Qt::AlignHCenter);
    Place(popStaffResolution, {468, 10, 60, 20},
          "Notelength resolution for display. A larger value gives a cleaner image but shows less detail about the "
          "note lengths.");
    AddLabel(form_, "Resolution", {463, 32, 70, 20}, Qt::AlignHCenter);
    lblChannel.setAlignment(Qt::AlignCenter);
    SetChoosers({&popStaffChannel, &lblChannel});

    const QStringList values{"1/4", "1/8", "1/16", "1/32"};
    popStaffChannel.SetRowsNoAction(QStringList{"All but 10", "All"} + ChannelNumbers());
    popStaffLength.SetRowsNoAction(
        {"Variable", "Full note", "Half note", "1/4 note", "1/8 note", "1/16 note", "1/32 note"});
    popStaffGrid.SetRowsNoAction(values, 2);
    popStaffResolution.SetRowsNoAction(values);
}

void SeqStaff::PlaceInformation() {
    Place(lblStart, {542, 10, 46, 20});
    Place(StaffNoteStart, {590, 10, 200, 20});  // an instrument's name has the room of the pitch too
    Place(lblLength, {542, 32, 46, 20});
    Place(StaffNoteLength, {590, 32, 70, 20});
    Place(lblPitch, {672, 10, 52, 20});
    Place(lblVelocity, {672, 32, 52, 20});
    Place(StaffNoteVelocity, {726, 32, 40, 20});
    StaffNotePitch.setTextFormat(Qt::PlainText);
}

void SeqStaff::Connect() {
    for (CScrollBar* bar : {&StaffXScrollBar, &StaffYScrollBar}) {
        bar->setTracking(false);
        bar->setPageStep(20);
        On(*bar, "SeqStaff.ScrollBar.ValueChanged", [this] { ShowSong(); });
    }
    for (PopUpMenuZeph* tool : findChildren<PopUpMenuZeph*>())
        On(*tool, "SeqStaff.Tool.Change", [this] { form_->setFocus(); });
    On(popStaffChannel, "SeqStaff.popStaffChannel.Change", [this] { LayOut(); });
    On(popStaffMode, "SeqStaff.popStaffMode.Change", [this] { staff.EndDrag(); });
    On(popStaffLength, "SeqStaff.popStaffLength.Change", [this](int row) { FitResolution(row); });
    On(popStaffGrid, "SeqStaff.popStaffGrid.Change", [this] { ShowSong(); });
    On(popStaffResolution, "SeqStaff.popStaffResolution.Change", [this] { ShowSong(); });
    On(btnStaffScalePlus, "SeqStaff.btnStaffScalePlus.Action", [this] { Scale(1); });
    On(btnStaffScaleMin, "SeqStaff.btnStaffScaleMin.Action", [this] { Scale(-1); });
}

void SeqStaff::LayOut() {
    constexpr int left = 10, top = 60, bar = 16;  // scroll bars and their buttons
    const bool hasRows = Settings().channel < 0;
    const int right = FormSize().width() - bar, bottom = FormSize().height() - bar - 5;
    Place(StaffNotePitch, {726, 10, FormSize().width() - 730, 20});  // also shows lyrics and texts
    Place(staff, {left, top, right - left + (hasRows ? 0 : bar), bottom - top});
    Place(StaffYScrollBar, {right, top, bar, bottom - bar - top});
    Place(btnStaffScaleMin, {right, bottom - bar, bar, bar}, "Decrease scale");
    Place(btnStaffScalePlus, {right - bar, bottom, bar, bar}, "Increase scale");
    Place(StaffXScrollBar, {left, bottom, right - bar - left, bar});
    StaffYScrollBar.setVisible(hasRows);
    ShowSong();
}

// The view

StaffSettings SeqStaff::Settings() const {
    return {popStaffChannel.currentIndex() - firstChannelRow, ValueOf(popStaffGrid), ValueOf(popStaffResolution),
            StaffLineHeight};
}

ShownEvents SeqStaff::EventsShown() const {
    const int32_t channel = Settings().channel;
    if (channel >= 0) return {.channels = 1U << channel};
    ShownEvents shown;
    shown.channels[MidiChannel::Drums] = channel == StaffSettings::allChannels;
    return shown;
}

void SeqStaff::SetFirstBar(int32_t bar) {
    const QuietChange quiet = StaffXScrollBar.Quiet();
    StaffXScrollBar.setRange(1, std::max(Engine(SmfGetLastBar)(CurrentSeqId), 1));
    StaffXScrollBar.setValue(bar);
}

void SeqStaff::ShowSong() {
    SetFirstBar(StartBar());
    const StaffLayout layout = staff.PaintStaff(Settings(), {StartBar(), StaffYScrollBar.value()});
    if (layout.next.bar > StartBar()) StaffXScrollBar.setPageStep(layout.next.bar - StartBar());
    StaffYScrollBar.SetRangeWithoutAction(layout.rowCount - 1, StaffYScrollBar.value());
}

void SeqStaff::ShowChannel(int32_t channel, int32_t bar) {
    popStaffChannel.SetIndexWithoutAction(firstChannelRow + channel);
    if (bar > 0) SetFirstBar(bar);
    LayOut();
}

void SeqStaff::Scale(int change) {
    StaffLineHeight = std::clamp(StaffLineHeight + change, 6, 8);
    ShowSong();
}

/// The resolution becomes twice as fine as the notes to be inserted, where there is such a one.
void SeqStaff::FitResolution(int lengthRow) {
    const int row = lengthRow - 2;
    if (row > popStaffResolution.currentIndex() && row < popStaffResolution.count())
        popStaffResolution.setCurrentIndex(row);
}

void SeqStaff::Follow(const SongPosition& position, bool jumped) {
    if (jumped) {
        SetFirstBar(std::min(position.bar, StartBar()));
        ShowSong();
    }
    const std::optional<int32_t> bar = staff.MarkPlayedSigns();
    if (!bar) return;
    StaffXScrollBar.setValue(*bar);
    staff.MarkPlayedSigns();
}

void SeqStaff::Print() {
    const QString name = QFileInfo(FileOfCurrentSong()).baseName();
    QPrinter printer(QPrinter::HighResolution);
    printer.setDocName(name.isEmpty() ? "Untitled" : name);  // the dialog proposes it for a PDF file
    QPrintDialog dialog(&printer, this);
    if (dialog.exec() != QDialog::Accepted) return;
    StopPlayingAndWait();
    const auto show = qScopeGuard([this] { DisplaySequencerWindow(this); });
    PrintStaff(printer, Settings());
}

// For the staff

std::optional<StaffInsertion> SeqStaff::Insertion() {
    const int row = popStaffLength.currentIndex();
    std::optional<StaffInsertion> insertion = row > 0 ? NoteLength::OfRow(row) : PickStaffInsertion(this);
    if (const NoteLength* note = insertion ? std::get_if<NoteLength>(&*insertion) : nullptr) {
        Refine(popStaffResolution, *note, "Resolution");
        Refine(popStaffGrid, *note, "Grid");
    }
    return insertion;
}

void SeqStaff::ShowInformation(const StaffInformation& information) {
    const auto show = [](const StaffInformation::Item& item, QLabel& caption, QLabel& value) {
        caption.setText(item.caption);
        value.setText(value.fontMetrics().elidedText(item.value, Qt::ElideRight, value.width()));
    };
    show(information.start, lblStart, StaffNoteStart);
    show(information.pitch, lblPitch, StaffNotePitch);
    show(information.length, lblLength, StaffNoteLength);
    show(information.velocity, lblVelocity, StaffNoteVelocity);
}
