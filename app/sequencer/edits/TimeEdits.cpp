// The edits that move events in time, by bars or by ticks.

#include "platform/Forms.h"
#include "sequencer/edits/EditFields.h"
#include "shared/engine/Engine.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/Instruments.h"
#include "shared/play/Edits.h"
#include "shared/program/Command.h"

using namespace GlobalStuff;

namespace {

struct BarEdit {
    BarEditMode::Code mode;
    const char *title, *first, *second;
};
constexpr BarEdit deleteBars{BarEditMode::Delete, "Delete Bars", "From:", "Thru:"};
constexpr BarEdit insertBars{BarEditMode::Insert, "Insert Bars", "Insert At Bar:", "Number Of Bars:"};
constexpr BarEdit clearBars{BarEditMode::Clear, "Clear Bars", "From:", "Thru:"};

struct seqDelete final : EditDialog {
    explicit seqDelete(const BarEdit& edit) : EditDialog("seqDelete", edit.title, {300, 178}), mode(edit.mode) {
        PlaceRow(txtBar1, edit.first, {160, 32, 80, 22});
        PlaceRow(txtBar2, edit.second, {160, 76, 80, 22});
        PlaceButtons();
    }

    bool Apply() override {
        EditSong([this] { Engine(SmfEditDelete)(CurrentSeqId, WholeNumber(txtBar1), WholeNumber(txtBar2), mode); });
        return true;
    }

    const BarEditMode::Code mode;
    NumberField txtBar1{this};
    NumberField txtBar2{this};
};

struct seqSlide final : EditDialog {
    seqSlide() : EditDialog("seqSlide", "Slide Events", {366, 248}) {
        PlaceRowAs(bars.txtFrom, "txtFrom", "From Bar", {130, 20, 80, 22});
        PlaceRowAs(bars.txtThru, "txtThru", "Thru Bar", {130, 54, 80, 22});
        PlaceRow(PopChannel, "Channel", {130, 88, 80, 22});
        PlaceRow(PopType, "Type", {130, 122, 216, 22});
        PlaceRow(txtTicks, "Slide Ticks", {130, 156, 80, 22});
        PlaceButtons();
        PopChannel.SetRowsNoAction(QStringList{"All"} + NumberRows(1, 16));
        PopType.SetRowsNoAction({"Notes, Controllers etc.", "Lyrics", "Text"});
    }

    bool Apply() override {
        EditSong([this] {
            Engine(SmfEditSlide)(CurrentSeqId, bars.From(), bars.Thru(), PopChannel.currentIndex() - 1,
                                 PopType.currentIndex(), WholeNumber(txtTicks));
        });
        return true;
    }

    BarFields bars{this};
    PopUpMenuZeph PopChannel{this};
    PopUpMenuZeph PopType{this};
    NumberField txtTicks{this};
};

struct seqProcessBarTriggers final : EditDialog {
    seqProcessBarTriggers() : EditDialog("seqProcesBarTriggers", "Process bar triggers", {339, 300}) {
        PlaceRow(popChannel, "Bar trigger channel:", {209, 20, 110, 22});
        PlaceRow(popNote, "Bar trigger note:", {209, 56, 110, 22});
        PlaceRow(popSnapChannel, "Snap to notes on channel:", {209, 92, 110, 22});
        PlaceRow(popSnapResolution, "Snap to notes resolution:", {209, 128, 110, 22});
        Place(chkSnap, {20, 174, 299, 20});
        Place(chkCreate, {20, 206, 299, 20});
        PlaceButtons();
        setMaximumSize(QWIDGETSIZE_MAX, QWIDGETSIZE_MAX);

        constexpr int sixteenth = 1;
        QStringList notes{"All"};
        for (int32_t note = 0; note < 128; ++note) notes << NoteName(note);
        popChannel.SetRowsNoAction(NumberRows(1, 16), MidiChannel::Drums);
        popNote.SetRowsNoAction(notes);
        popSnapChannel.SetRowsNoAction(NumberRows(1, 16));
        popSnapResolution.SetRowsNoAction({"eighth", "sixteenth", "32nd"}, sixteenth);
        chkSnap.setChecked(true);
        chkCreate.setChecked(true);
    }

    bool Apply() override {
        EditSong([this] {
            Engine(SmfEditProcessBarTriggers)(CurrentSeqId, popChannel.currentIndex(), popNote.currentIndex() - 1,
                                              popSnapChannel.currentIndex(), popSnapResolution.currentIndex(),
                                              chkSnap.isChecked(), chkCreate.isChecked());
        });
        return true;
    }

    PopUpMenuZeph popChannel{this};
    PopUpMenuZeph popNote{this};
    PopUpMenuZeph popSnapChannel{this};
    PopUpMenuZeph popSnapResolution{this};
    CCheckBox chkSnap{"Snap bar triggers to notes", this};
    CCheckBox chkCreate{"Create bars", this};
};

const Command editDelete("EditDelete", [] { RunEdit<seqDelete>(deleteBars); });
const Command editInsert("EditInsert", [] { RunEdit<seqDelete>(insertBars); });
const Command editClear("EditClear", [] { RunEdit<seqDelete>(clearBars); });
const Command editSlide("EditSlide", RunEdit<seqSlide>);
const Command editProcessBarTriggers("EditProcessBarTriggers", RunEdit<seqProcessBarTriggers>);

}  // namespace
