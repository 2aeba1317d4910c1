#include "sequencer/arranger/SeqArranger.h"

#include <QResizeEvent>

#include "platform/Forms.h"
#include "sequencer/arranger/SeqArrangerEdit.h"
#include "shared/engine/Engine.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/play/Edits.h"
#include "shared/play/Transport.h"
#include "shared/program/Command.h"

using namespace GlobalStuff;

namespace {

const Command windowArranger("WindowSeqArranger", SeqArranger::Open);

}  // namespace

SeqArranger::SeqArranger() : MainWindow(Number) {
    form_->setMinimumSize(690, 300);
    SetGround(*form_, QColor(0xE6E6E6));
    Place(btnPlay, {21, 5, 53, 22}, "Start playing the MIDI file or stop when it is already playing");
    AddLabel(form_, "from:", {86, 6, 38, 20});
    Place(txtFrom, {123, 5, 36, 22}, "Specify at which measure to start playing.");
    AddLabel(form_, "thru:", {171, 6, 32, 20});
    Place(txtThru, {205, 5, 36, 22}, "Specify at which measure to stop playing. Empty plays thru end.");
    Place(chkLoop, {257, 6, 55, 20}, "Check for continuous play of selected range.");
    Place(btnGenerate, {358, 5, 77, 22}, "Create accompaniment and/or harmony");
    Place(chkAccomp, {447, 6, 113, 20}, "Create accompaniment in channels 9-16 based on the chords, styles and parts.");
    Place(chkHarmony, {563, 6, 118, 20},
          "Create melody harmony in channel 1-4 using  the melody in channel 1, the multivoice directives and the "
          "chords.");
    Place(Arranger, {21, 37, 632, 253});
    Place(YScrollBar, {658, 37, 16, 253});
    for (NumberField* field : {&txtFrom, &txtThru}) {
        field->setAlignment(Qt::AlignCenter);
        field->SetBarBounds();
        SpinWheel1.Serve(field);
    }
    chkAccomp.setChecked(true);
    chkHarmony.setChecked(true);

    On(btnPlay, "SeqArranger.btnPlay.Action", [this] { Play(); });
    On(btnGenerate, "SeqArranger.btnGenerate.Action", [this] { Generate(); });
    On(Arranger, &ArrangerGrid::BarClicked, "SeqArranger.Arranger.MouseDown",
       [this](int32_t bar) { EditArrangerBar(bar, this); });
    for (CCheckBox* box : {&chkLoop, &chkAccomp, &chkHarmony})
        On(*box, "SeqArranger.CheckBox.Action", [] { NumberField::EndEdit(); });
    SetSize();
}

void SeqArranger::Activate(bool back) {
    MainWindow::Activate(back);
    DisplaySequencerWindow(this);
}

void SeqArranger::resizeEvent(QResizeEvent* event) {
    MainWindow::resizeEvent(event);
    Guarded("SeqArranger.resized", [&] {
        if (event->spontaneous()) StopPlayingAndWait();
        SetSize();
    });
}

void SeqArranger::SetSize() {
    constexpr int margin = 10;
    const QSize form = FormSize().expandedTo(form_->minimumSize());
    const int rows = (form.height() - Arranger.y() - margin) / ArrangerGrid::RowHeight;
    Arranger.resize(form.width() - Arranger.x() - YScrollBar.width() - margin, rows * ArrangerGrid::RowHeight);
    YScrollBar.setGeometry(Arranger.x() + Arranger.width(), Arranger.y(), YScrollBar.width(), Arranger.height());
}

void SeqArranger::Play() {
    if (JustStopped()) return;
    NumberField::EndEdit();
    PlayButtonAction(btnPlay, txtFrom.Corrected(0), txtThru.Corrected(0), chkLoop.isChecked(), false);
}

void SeqArranger::Generate() {
    NumberField::EndEdit();
    EditSong([this] {
        const bool accompaniment = chkAccomp.isChecked(), harmony = chkHarmony.isChecked();
        EnsureSequenceStyles(CurrentSeqId);
        Engine(SmfSaveBatchMut)(CurrentSeqId, "Generate");
        if (accompaniment) Engine(AccompDeleteSequence)(CurrentSeqId);
        if (harmony) Engine(HarmonyDeleteSequence)(CurrentSeqId);
        if (accompaniment) Engine(AccompCreateSequence)(CurrentSeqId);
        if (harmony) Engine(HarmonyCreateSequence)(CurrentSeqId);
    });
}

void SeqArranger::SongStarts(int32_t /*fromBar*/) { btnPlay.SetCaption("Stop"); }

void SeqArranger::FollowSong(const SongPosition& position) {
    if (position.newBar) Arranger.MarkBar(position.bar);
}

void SeqArranger::SongEnded() {
    btnPlay.SetCaption("Play");
    Arranger.MarkBar(0);
}
