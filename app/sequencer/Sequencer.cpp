#include "sequencer/Sequencer.h"

#include <algorithm>

#include "pickers/Timesignature.h"
#include "platform/Forms.h"
#include "platform/Guarded.h"
#include "platform/Look.h"
#include "shared/engine/Engine.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/Channels.h"
#include "shared/play/Transport.h"
#include "shared/program/Command.h"
#include "shared/program/Settings.h"

using namespace GlobalStuff;

namespace {

const Command windowSequencer("WindowSequencer", Sequencer::Open);

/// Brings a typed number within its bounds, also in the field.
int32_t Correct(NumberField& field, int32_t lowest, int32_t highest) {
    const double number = std::clamp<double>(field.Number(), lowest, highest);
    if (number != field.Number()) field.ShowValue(QString::number(number));
    return static_cast<int32_t>(number);
}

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
    form_->setMinimumSize(64, 64);
    QPalette ground = form_->palette();
    ground.setColor(QPalette::Window, QColor(0xC6, 0xC8, 0xD7));
    form_->setPalette(ground);
    form_->setAutoFillBackground(true);

    const struct {
        QWidget& control;
        QRect place;
        const char* help;
    } controls[] = {
        {btnPlay, {10, 14, 53, 21}, "Start playing the MIDI file or stop when it is already playing"},
        {lblTimeList, {64, 18, 55, 14}, ""},
        {txtFrom, {160, 14, 36, 22}, "Specify at which measure to start playing."},
        {txtThru, {242, 14, 36, 22}, "Specify at which measure to stop playing. Empty plays thru end."},
        {chkLoop, {290, 15, 55, 20}, "Check for continuous play of selected range."},
        {popChannelDirection, {344, 14, 119, 20}, "Select channel where MIDI In will be played."},
        {chkRecord, {475, 15, 68, 20}, "Check and then press Play to record.  "},
        {chkMetronome, {545, 15, 55, 20}, "Check to play metronome ticks while recording."},
        {txtTempo, {651, 14, 36, 22}, "Initial tempo, may be overridden by tempo events in the sequence."},
        {btnTimesig,
         {701, 15, 44, 20},
         "Initial timesignature, may be overridden by timesignature events in the sequence."},
        {btnSilence, {757, 15, 64, 20}, "Silence hanging notes."},
        {btnLeft, {70, 383, 30, 16}, "Move the mapping of keyboard keys to the left."},
        {btnRight, {110, 383, 30, 16}, "Move the mapping of keyboard keys to the right."},
        {txtMChannel, {71, 421, 29, 22}, "Specify the melody channel for the on screen keyboard. "},
        {txtMVelocity, {111, 421, 35, 22}, "Specify the velocity of the melody notes from the on screen keyboard."},
        {txtCChannel,
         {71, 453, 28, 22},
         "Specify the chord channel for the programmable chord keys (F1-F12, ins, del, home, end, PgUp, PgDn).  To "
         "define chordkeys, click on the keyboard while the chordkey is pressed."},
        {txtCVelocity,
         {111, 453, 35, 22},
         "Specify the velocity of the chord notes from the programmable chord keys (F1-F12, ins, del, home, end, PgUp, "
         "PgDn)."},
    };
    for (const auto& [control, place, help] : controls) {
        Place(control, place);
        SetHelpTag(&control, help);
    }

    const struct {
        const char* caption;
        QRect place;
        Qt::Alignment alignment = Qt::AlignLeft;
    } labels[] = {
        {"from:", {120, 15, 38, 20}},
        {"thru:", {208, 15, 30, 20}},
        {"Tempo:", {602, 14, 51, 20}},
        {"ch.", {75, 400, 25, 19}, Qt::AlignHCenter},
        {"vel.", {111, 400, 29, 19}, Qt::AlignHCenter},
        {"Melody:", {10, 422, 59, 20}},
        {"Chords:", {10, 454, 59, 20}},
    };
    for (const auto& [caption, place, alignment] : labels) {
        auto* label = new QLabel(caption, form_);
        label->setAlignment(alignment | Qt::AlignVCenter);
        Place(*label, place);
    }

    lblTimeList.setAlignment(Qt::AlignCenter);  // bar 1000 and beyond just fits in
    for (NumberField* field : form_->findChildren<NumberField*>()) field->setAlignment(Qt::AlignCenter);
    {
        const QuietChange quiet = popChannelDirection.Quiet();
        popChannelDirection.addItem("Unchanged");
        for (int32_t channel = 1; channel <= 16; ++channel)
            popChannelDirection.addItem("Channel " + QString::number(channel));
    }
    seqView.move(-1, 47);
    lblInfo.setGeometry(seqView.x() + 3, seqView.geometry().bottom() + 1, seqView.width(), 18);
    BarView.move(seqView.geometry().right() + 4, 48);
    Piano.move(158, 383);
}

void Sequencer::ConnectTransport() {
    const auto on = [this](auto& control, auto signal, const char* place, auto work) {
        connect(&control, signal, this, [=] { Guarded(place, work); });
    };
    on(btnPlay, &QPushButton::clicked, "Sequencer.btnPlay.Action", [this] {
        if (!JustStopped()) Play(BarIn(txtFrom), BarIn(txtThru), chkLoop.isChecked());
    });
    on(btnSilence, &QPushButton::clicked, "Sequencer.btnSilence.Action", [] {
        NumberField::EndEdit();
        AllNotesOff();
    });
    on(btnTimesig, &QPushButton::clicked, "Sequencer.btnTimesig.Action", [this] { ChangeTimesig(); });
    on(popChannelDirection, &PopUpMenuZeph::Changed, "Sequencer.popChannelDirection.Change", [this] {
        NumberField::EndEdit();
        Engine(MidiPortSetSequencerChannel)(popChannelDirection.currentIndex());
    });
    for (CCheckBox* box : {&chkLoop, &chkRecord, &chkMetronome})
        on(*box, &CCheckBox::Changed, "Sequencer.CheckBox.Action", &NumberField::EndEdit);
    on(btnLeft, &QPushButton::clicked, "Sequencer.btnLeft.Action", [this] { Piano.Shift(-1); });
    on(btnRight, &QPushButton::clicked, "Sequencer.btnRight.Action", [this] { Piano.Shift(1); });
    on(txtTempo, &NumberField::Stepped, "Sequencer.SetTempo", [this] { SetTempo(); });
    connect(&BarView, &BarOverview::PlayFromHere, this, [this](int32_t bar) { Play(bar, 0, false); });
    connect(&seqView, &SeqView::InfoChanged, &lblInfo, &InfoLine::ShowText);
    connect(&seqView, &SeqView::InstrumentChanged, &BarView, &Canvas::RefreshLater);
}

void Sequencer::ConnectFields() {
    const auto serve = [this](NumberField& field, const char* place, auto apply) {
        SpinWheel1.Serve(&field);
        connect(&field, &NumberField::Left, this, [=](bool changed) {
            if (changed) Guarded(place, apply);
        });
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
        Correct(txtTempo, 10, 500);
        SetTempo();
    });
    const auto serveChannel = [&](NumberField& field, const char* place, int32_t& channel) {
        serve(field, place, [this, &field, &channel] {
            channel = Correct(field, 1, 16) - 1;
            Piano.PianoClear();
        });
    };
    const auto serveVelocity = [&](NumberField& field, const char* place, int32_t& velocity) {
        serve(field, place, [&field, &velocity] { velocity = Correct(field, 1, 127); });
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
    Timesignature dialog(CurrentSeqId);
    if (WindowOrder::Run(dialog) == QDialog::Accepted) DisplaySequencerWindow();
}

void Sequencer::DisplayTempoAndTimesig() {
    txtTempo.ShowValue(QString::number(Engine(SmfGetTempo)(CurrentSeqId)));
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
    txtMChannel.ShowValue(QString::number(PianoChannel + 1));
    txtMVelocity.ShowValue(QString::number(PianoVelocity));
    txtCChannel.ShowValue(QString::number(ChordChannel + 1));
    txtCVelocity.ShowValue(QString::number(ChordVelocity));
    BarView.Refresh();
    seqView.Refresh();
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

void Sequencer::SetSize() {
    const QSize size = FormSize();
    if (size.width() < 100 || size.height() < 100) return;
    BarView.FitInto(size.width() - BarView.x());
}
