// Cut and copy: events go to the clipboard of the song or style that they come from.

#include <QScopeGuard>
#include <algorithm>
#include <array>

#include "platform/Forms.h"
#include "platform/Look.h"
#include "platform/Messages.h"
#include "sequencer/edits/ChosenTrack.h"
#include "sequencer/edits/EditFields.h"
#include "shared/engine/Engine.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/StyleTracks.h"
#include "shared/play/Edits.h"
#include "shared/program/Command.h"
#include "shared/program/MainWindows.h"

using namespace GlobalStuff;

namespace {

struct KindBox {
    EditKindMask::Code kind;
    const char *name, *caption;
    bool inStyles = false;
};
constexpr KindBox kindBoxes[] = {
    {EditKindMask::Notes, "chkNotes", "Notes", true},
    {EditKindMask::Controllers, "chkControllers", "Controllers", true},
    {EditKindMask::Programs, "chkPatches", "Patches", true},
    {EditKindMask::Wheel, "chkWheel", "Wheel", true},
    {EditKindMask::ChannelPressure, "chkAfterTouch", "Aftertouch", true},
    {EditKindMask::Lyrics, "chkLyrics", "Lyrics"},
    {EditKindMask::Texts, "chkText", "Text"},
    {EditKindMask::Markers, "chkMarkers", "Markers"},
    {EditKindMask::Chords, "chkChords", "Chords"},
    {EditKindMask::Styles, "chkStyles", "Styles"},
    {EditKindMask::Variations, "chkParts", "Parts"},
    {EditKindMask::MultiVoices, "chkVoices", "Multivoices"},
    {EditKindMask::Melody, "chkMelody", "Melody"},
    {EditKindMask::SystemExclusive, "chkSysEx", "System Exclusive", true},
    {EditKindMask::Tempo, "chkTempo", "Tempo", true},
    {EditKindMask::TimeSignatures, "chkTimesign", "Timesign"},
};

/// What the dialogs for songs and for styles share: boxes for the kinds of events, and the edit itself.
class CopyDialog : public EditDialog {
public:
    CopyDialog(CopyMode::Code mode, QSize size)
        : EditDialog("seqCopy", mode == CopyMode::Cut ? "cut events" : "copy events", size), mode_(mode) {}

protected:
    bool Cuts() const { return mode_ == CopyMode::Cut; }

    /// The boxes fill columns of eight.
    CCheckBox& AddKind(const KindBox& box, int left, bool checked) {
        const int index = added_++;
        auto* control = kinds_.at(static_cast<size_t>(box.kind)) = new CCheckBox(box.caption, this);
        PlaceAs(*control, box.name, {left + index / 8 * 200, 20 + index % 8 * 32, 140, 20});
        control->setChecked(checked);
        return *control;
    }

    void Copy(int32_t slot, int32_t from, int32_t thru, const QByteArray& channels, int32_t controllerType) const {
        QByteArray kinds;
        for (const CCheckBox* box : kinds_) kinds += box && box->isChecked() ? '1' : '0';
        ShowWaitPointer(true);
        const auto arrow = qScopeGuard([] { ShowWaitPointer(false); });
        Engine(SmfEditCopy)(slot, from, thru, channels, kinds, controllerType, mode_);
        ClipBoardId = slot;
    }

private:
    const CopyMode::Code mode_;
    std::array<CCheckBox*, EditKindMask::Count> kinds_{};
    int added_ = 0;
};

/// Begins with the events that the current window shows.
struct seqCopy final : CopyDialog {
    explicit seqCopy(CopyMode::Code mode) : CopyDialog(mode, {652, 286}) {
        const MainWindow* window = MainWindow::Find(CurrentWindow);
        const ShownEvents shown = window ? window->EventsShown() : ShownEvents{};
        include.PlaceAt(20, popControllerType);
        bars.PlaceAt(56);
        channels.PlaceAt(94);
        channels.Check(shown.channels);
        for (const KindBox& box : kindBoxes) {
            CCheckBox& control = AddKind(box, 298, shown.kinds[static_cast<size_t>(box.kind)]);
            if (box.kind != EditKindMask::Controllers) continue;
            control.resize(100, control.height());
            Place(popControllerType, {402, control.y() - 1, 64, 22});
            TabLast({&popControllerType});
        }
        PlaceButtons(280);
    }

    bool Apply() override {
        const int32_t from = bars.From(), thru = bars.Thru();
        if (from == 0 || thru == 0) {
            Tell("Bar from and bar thru must be specified");
            return false;
        }
        EditSong(
            [&] { Copy(CurrentSeqId, from, std::max(from, thru), channels.Mask(), popControllerType.currentIndex()); });
        return true;
    }

    IncludeButtons include{this};
    BarFields bars{this};
    ChannelBoxes channels{this};
    PopUpMenuZeph popControllerType{this};
};

struct TrackCopy final : CopyDialog {
    TrackCopy(CopyMode::Code mode, const ChosenTrack& chosen) : CopyDialog(mode, {233, 294}), track(chosen) {
        for (const KindBox& box : kindBoxes)
            if (box.inStyles) AddKind(box, 20, box.kind == EditKindMask::Notes);
        PlaceButtons();
    }

    bool Apply() override {
        constexpr int32_t allControllers = 0;
        const auto copy = [this] { Copy(track.slot, track.firstBar, track.lastBar, track.Mask(), allControllers); };
        if (Cuts())
            EditStyle(track.UndoName("Cut events"), copy);
        else
            copy();
        return true;
    }

    const ChosenTrack track;
};

void CopyTrack(CopyMode::Code mode) {
    if (const auto track = ChosenTrack::Find(); track && MayEditEvents(track->row)) RunEdit<TrackCopy>(mode, *track);
}

const Command editCut("EditCutEvents", [] { RunEdit<seqCopy>(CopyMode::Cut); });
const Command editCopy("EditCopyEvents", [] { RunEdit<seqCopy>(CopyMode::Copy); });
const Command trackCut(
    "TrackCutEvents", [] { CopyTrack(CopyMode::Cut); }, WindowId::StyleEditor);
const Command trackCopy(
    "TrackCopyEvents", [] { CopyTrack(CopyMode::Copy); }, WindowId::StyleEditor);

}  // namespace
