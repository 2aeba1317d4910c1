#include "sequencer/Sequencer.h"

#include <algorithm>

#include "pickers/Timesignature.h"
#include "platform/Forms.h"
#include "platform/Guarded.h"
#include "shared/engine/Engine.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/Channels.h"
#include "shared/play/Edits.h"
#include "shared/play/Transport.h"
#include "shared/program/Command.h"
#include "shared/program/Settings.h"

using namespace GlobalStuff;

namespace {

const Command windowSequencer("WindowSequencer", Sequencer::Open);

/// An empty field is 0: the start or the end of the song.
int32_t BarIn(const NumberField& field) {
    return static_cast<int32_t>(std::clamp<double>(field.Number(), 0, std::numeric_limits<int32_t>::max()));
}

}  // namespace

Sequencer::Sequencer() : MainWindow(Number) {
    Layout();
    ConnectTransport();
    ConnectFields();
    Engine(MidiPortSetSequencerChannel)(0);  // the engine still has the last window's
    SetSize();
}

void Sequencer::Layout() {
    form_->setMinimumSize(830, 490);
    SetGround(*form_, QColor(0xC6, 0xC8, 0xD7));

    Place(btnPlay, {10, 14, 53, 21}, "Start playing the MIDI file or stop when it is already playing");
    Place(lblTimeList, {64, 18, 55, 14});
    Place(txtFrom, {160, 14, 36, 22}, "Specify at which measure to start playing.");
    Place(txtThru, {242, 14, 36, 22}, "Specify at which measure to stop playing. Empty plays thru end.");
    Place(chkLoop, {290, 15, 55, 20}, "Check for continuous play of selected range.");
    Place(popChannelDirection, {344, 14, 119, 20}, "Select channel where MIDI In will be played.");
    Place(chkRecord, {475, 15, 68, 20}, "Check and then press Play to record.  ");
    Place(chkMetronome, {545, 15, 55, 20}, "Check to play metronome ticks while recording.");
    Place(txtTempo, {651, 14, 36, 22}, "Initial tempo, may be overridden by tempo events in the sequence.");
    Place(btnTimesig, {701, 15, 44, 20},
          "Initial timesignature, may be overridden by timesignature events in the sequence.");
    Place(btnSilence, {757, 15, 64, 20}, "Silence hanging notes.");
    Place(btnLeft, {70, 383, 30, 16}, "Move the mapping of keyboard keys to the left.");
    Place(btnRight, {110, 383, 30, 16}, "Move the mapping of keyboard keys to the right.");
    Place(txtMChannel, {71, 421, 29, 22}, "Specify the melody channel for the on screen keyboard. ");
    Place(txtMVelocity, {111, 421, 35, 22}, "Specify the velocity of the melody notes from the on screen keyboard.");
    Place(txtCChannel, {71, 453, 28, 22},
          "Specify the chord channel for the programmable chord keys (F1-F12, ins, del, home, end, PgUp, PgDn).  To "
          "define chordkeys, click on the keyboard while the chordkey is pressed.");
    Place(
        txtCVelocity, {111, 453, 35, 22},
        "Specify the velocity of the chord notes from the programmable chord keys (F1-F12, ins, del, home, end, PgUp, "
        "PgDn).");

    AddLabel(form_, "from:", {120, 15, 38, 20});
    AddLabel(form_, "thru:", {208, 15, 30, 20});
    AddLabel(form_, "Tempo:", {602, 15, 51, 20});
    AddLabel(form_, "ch.", {75, 400, 25, 19}, Qt::AlignHCenter);
    AddLabel(form_, "vel.", {111, 400, 29, 19}, Qt::AlignHCenter);
    AddLabel(form_, "Melody:", {10, 422, 59, 20});
    AddLabel(form_, "Chords:", {10, 454, 59, 20});

    lblTimeList.setAlignment(Qt::AlignCenter);  // bar 1000 and beyond just fits in
    for (NumberField* field : form_->findChildren<NumberField*>()) field->setAlignment(Qt::AlignCenter);
    QStringList channels{"Unchanged"};
    for (int32_t channel = 1; channel <= 16; ++channel) channels += "Channel " + QString::number(channel);
    popChannelDirection.SetRowsNoAction(channels);
    seqView.move(-1, 47);
    lblInfo.setGeometry(seqView.x() + 3, seqView.geometry().bottom() + 1, seqView.width(), 18);
    Place(BarView, {{seqView.geometry().right() + 4, 48}, BarView.size()});
    Place(Piano, {{158, 383}, Piano.size()});
}

void Sequencer::ConnectTransport() {
    On(btnPlay, "Sequencer.btnPlay.Action", [this] {
        if (!JustStopped()) Play(BarIn(txtFrom), BarIn(txtThru), chkLoop.isChecked());
    });
    On(btnSilence, "Sequencer.btnSilence.Action", [] {
        NumberField::EndEdit();
        AllNotesOff();
    });
    On(btnTimesig, "Sequencer.btnTimesig.Action", [this] { ChangeTimesig(); });
    On(popChannelDirection, "Sequencer.popChannelDirection.Change", [this] {
        NumberField::EndEdit();
        Engine(MidiPortSetSequencerChannel)(popChannelDirection.currentIndex());
    });
    for (CCheckBox* box : {&chkLoop, &chkRecord, &chkMetronome})
        On(*box, "Sequencer.CheckBox.Action", &NumberField::EndEdit);
    On(btnLeft, "Sequencer.btnLeft.Action", [this] { Piano.Shift(-1); });
    On(btnRight, "Sequencer.btnRight.Action", [this] { Piano.Shift(1); });
    On(txtTempo, &NumberField::Stepped, "Sequencer.SetTempo", [this] { SetTempo(); });
    On(BarView, &BarOverview::PlayFromHere, "Sequencer.BarView.PlayFromHere",
       [this](int32_t bar) { Play(bar, 0, false); });
    connect(&seqView, &SeqView::InfoChanged, &lblInfo, &InfoLine::ShowText);
    connect(&seqView, &SeqView::InstrumentChanged, &BarView, &Canvas::RefreshLater);
}

void Sequencer::ConnectFields() {
    const auto serve = [this](NumberField& field, const char* place, auto apply) {
        SpinWheel1.Serve(&field);
        On(field, place, apply);
    };
    serve(txtFrom, "Sequencer.txtFrom.LostFocus", [this] {
        if (BarIn(txtFrom) == 0) txtFrom.clear();
        seqView.ShowBar(BarIn(txtFrom));
        if (playbar == 0) SequencerSendChannels();  // a song that plays has the channels to itself
    });
    serve(txtThru, "Sequencer.txtThru.LostFocus", [this] {
        if (BarIn(txtThru) == 0) txtThru.clear();
    });
    serve(txtTempo, "Sequencer.txtTempo.LostFocus", [this] {
        txtTempo.Corrected(10, 500);
        SetTempo();
    });
    const auto serveChannel = [&](NumberField& field, const char* place, int32_t& channel) {
        serve(field, place, [this, &field, &channel] {
            channel = field.Corrected(1, 16) - 1;
            Piano.PianoClear();
        });
    };
    const auto serveVelocity = [&](NumberField& field, const char* place, int32_t& velocity) {
        serve(field, place, [&field, &velocity] { velocity = field.Corrected(1, 127); });
    };
    serveChannel(txtMChannel, "Sequencer.txtMChannel.LostFocus", PianoChannel);
    serveVelocity(txtMVelocity, "Sequencer.txtMVelocity.LostFocus", PianoVelocity);
    serveChannel(txtCChannel, "Sequencer.txtCChannel.LostFocus", ChordChannel);
    serveVelocity(txtCVelocity, "Sequencer.txtCVelocity.LostFocus", ChordVelocity);

    txtFrom.SetBarBounds();
    txtThru.SetBarBounds();
    txtTempo.SetBounds(10, 1000);
    for (NumberField* field : {&txtMChannel, &txtCChannel}) field->SetBounds(1, 16);
    for (NumberField* field : {&txtMVelocity, &txtCVelocity}) field->SetBounds(1, 127);
}

void Sequencer::Play(int32_t fromBar, int32_t thruBar, bool loop) {
    NumberField::EndEdit();
    const int32_t record = chkRecord.isChecked() ? popChannelDirection.currentIndex() + 1 : 0;
    PlayButtonAction(btnPlay, fromBar, thruBar, loop, false, record, chkMetronome.isChecked());
}

void Sequencer::SetTempo() { Engine(SmfSetTempo)(CurrentSeqId, static_cast<int32_t>(txtTempo.Number())); }

void Sequencer::ChangeTimesig() {
    StopPlayingAndWait();
    const std::optional<Metre> metre = PickTimesignature(CurrentSeqId, this);
    if (!metre) return;
    EditSong([&] { Engine(SmfSetTimesig)(CurrentSeqId, metre->beats, metre->beatValue, metre->ticksPerQuarter); });
}

void Sequencer::DisplayTempoAndTimesig() {
    txtTempo.ShowValue(Engine(SmfGetTempo)(CurrentSeqId));
    int32_t beats = 0;
    int32_t beatValue = 0;
    Engine(SmfGetTimesig)(CurrentSeqId, &beats, &beatValue, nullptr);
    btnTimesig.SetCaption(QString("%1/%2").arg(beats).arg(beatValue));
}

void Sequencer::Activate(bool back) {
    MainWindow::Activate(back);
    DisplaySequencerWindow(this);
}

void Sequencer::KeyChanged(int32_t key, bool down) { Piano.ProcessKey(key, down); }

void Sequencer::ShowSong() {
    DisplayTempoAndTimesig();
    txtMChannel.ShowValue(PianoChannel + 1);
    txtMVelocity.ShowValue(PianoVelocity);
    txtCChannel.ShowValue(ChordChannel + 1);
    txtCVelocity.ShowValue(ChordVelocity);
    BarView.Refresh();
    seqView.ShowChannels();
}

void Sequencer::GoToStart() { BarView.GoToStart(); }

void Sequencer::SongStarts(int32_t /*fromBar*/) { btnPlay.SetCaption("Stop"); }

void Sequencer::FollowSong(const SongPosition& position) {
    if (position.newBeat) lblTimeList.setText(position.time);
    if (position.newBar) BarView.MarkBar(position.bar);
}

void Sequencer::FollowChannels(const SongChanges& changes) {
    seqView.Follow(changes);
    for (const auto& [key, pressed] : changes.pianoKeys) Piano.DrawKey(key, pressed);
}

void Sequencer::SongEnded() {
    btnPlay.SetCaption("Play");
    lblTimeList.clear();
    Piano.PianoClear();
    BarView.MarkBar(0);
    BarView.GoToStart();
    ShowSong();
}

void Sequencer::resizeEvent(QResizeEvent* event) {
    MainWindow::resizeEvent(event);
    Guarded("Sequencer.SetSize", [this] { SetSize(); });
}

void Sequencer::SetSize() { BarView.FitInto(FormSize().width() - BarView.x()); }
