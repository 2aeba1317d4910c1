// Playing, following the player, and recording.

#include <QPointer>
#include <limits>

#include "mirandol/MirandolPhone.h"
#include "shared/engine/Engine.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/files/Unsaved.h"
#include "shared/play/Transport.h"

using namespace GlobalStuff;

void MirandolPhone::Play() {
    form_->setFocus();
    if (!KeepTake() || (chkRecord.isChecked() && !BeginTake())) return;
    SetArrangement();
    Engine(MirandolPlayStart)();
    btnPlay.SetCaption("Stop");
    MirandolPlay.Enabled = true;
    Tick();
}

void MirandolPhone::Stop() {
    Engine(MirandolPlayStop)();
    if (MirandolPlay.Enabled) FollowConductor();
    MirandolPlay.Enabled = false;
    btnPlay.SetCaption("Play");
    txtChordsSequence.ShowPlayed(sChordSequence, 0);
    if (!txtChordsSequence.hasFocus()) txtChordsSequence.Select(0, 0);
    KeepTake();
}

void MirandolPhone::Tick() {
    int32_t playing = 0, position = 0;
    Engine(MirandolGetPlayingStatus)(&playing, &position);
    FollowConductor();
    txtChordsSequence.ShowPlayed(sChordSequence, position);
    if (playing) return;
    MirandolPlay.Enabled = false;
    AfterTicks("MirandolPhone.Stop", [self = QPointer(this)] {
        if (self && !MirandolPlay.Enabled) self->Stop();
    });
}

/// A song that has played alongside has left its own instruments on the channels.
void MirandolPhone::SongEnded() {
    if (!MirandolPlay.Enabled) return;
    for (ChannelRow& row : channels_) {
        ShowInstrument(row);
        if (row.identifier == LoopChoice::Nothing) continue;
        Engine(MirandolActivateMidiLoop)(row.channel, row.identifier);
        SetArrangementChannel(row, row.sliderVolume.value());
    }
}

// The arrangement

void MirandolPhone::SetArrangement() {
    if (MirandolPlay.Enabled) FollowConductor();  // chords that it has just replaced would stop the player
    sChordSequence = txtChordsSequence.Text().toUtf8();
    Engine(MirandolSetArrangement)(chkRecord.isChecked() && hasTake_, chkAuto.isChecked(), sliderGeneratorLoops.value(),
                                   txtTempo.Corrected(std::numeric_limits<int32_t>::min()),
                                   popBeats.currentIndex() + fewestBeats, popTicks.currentIndex() + fewestTicks,
                                   sChordSequence);
}

/// Shows what the auto-conductor has chosen, if the fields are its own.
void MirandolPhone::FollowConductor() {
    if (!txtChordsSequence.isReadOnly()) return;
    int32_t tempo = 0, beats = 0, ticks = 0;
    sChordSequence = TextOf(
        [&](char* text, int32_t size) { return Engine(MirandolGetArrangement)(text, size, &tempo, &beats, &ticks); });
    txtChordsSequence.SetTextNoAction(QString::fromUtf8(sChordSequence));
    if (txtTempo.text() != QString::number(tempo)) txtTempo.ShowValue(tempo);
    popBeats.SetIndexWithoutAction(beats - fewestBeats);
    popTicks.SetIndexWithoutAction(ticks - fewestTicks);
    for (ChannelRow& row : channels_)
        if (Engine(MirandolGetChannelIdent)(row.channel) != row.identifier) ShowInstrument(row);
}

/// Gives the four fields to the auto-conductor or to the user.
void MirandolPhone::ShowConductor() {
    const bool conducts = chkAuto.isChecked();
    QPalette colours;
    if (conducts) colours.setColor(QPalette::Base, colours.color(QPalette::Disabled, QPalette::Button));
    txtTempo.setReadOnly(conducts);
    txtTempo.setPalette(colours);
    txtChordsSequence.setReadOnly(conducts);
    txtChordsSequence.setPalette(colours);
    popBeats.setEnabled(!conducts);
    popTicks.setEnabled(!conducts);
}

// Recording

/// While it plays, a take begins with the next bar and ends at once.
void MirandolPhone::SwitchRecording() {
    const bool begins = MirandolPlay.Enabled && chkRecord.isChecked();
    if (begins && !(KeepTake() && BeginTake())) chkRecord.SetValueNoAction(false);
    SetArrangement();
    if (!begins) KeepTake();
}

/// The song makes way for the take now, so that Stop need not ask about it again.
bool MirandolPhone::BeginTake() {
    if (!MayReplaceSong()) return false;
    InitSequence();
    return hasTake_ = true;
}

/// Makes the take the song. False: the user has begun another song meanwhile and keeps it for now; the take waits.
bool MirandolPhone::KeepTake() {
    if (!hasTake_) return true;
    if (!MayReplaceSong()) return false;
    hasTake_ = false;
    StopPlayingAndWait();
    if (!Engine(MirandolKeepTake)(SequenceSlot::Song)) return true;
    ClearClipboard(SequenceSlot::Song);
    NameCurrentSong({});
    ForEach("MirandolPhone.KeepTake", [](MainWindow& window) { window.GoToStart(); });
    DisplaySequencerWindow();
    return true;
}

bool MirandolPhone::OfferToSave() {
    if (hasTake_) Stop();
    return !hasTake_;
}
