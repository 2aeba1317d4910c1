#include "sequencer/EditorWindow.h"

#include <QResizeEvent>
#include <utility>

#include "platform/Forms.h"
#include "shared/engine/Engine.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/play/Edits.h"
#include "shared/play/Transport.h"

using namespace GlobalStuff;

EditorWindow::EditorWindow(int32_t id, QSize smallest) : MainWindow(id) {
    form_->setMinimumSize(smallest);
    On(btnPlay, "EditorWindow.btnPlay.Action", [this] {
        if (JustStopped()) return;
        form_->setFocus();  // ends an edit, which stops the music
        PlayButtonAction(btnPlay, StartBar(), 0, false, false);
    });
}

void EditorWindow::PlacePlayButton(QRect place) {
    Place(btnPlay, place, "Start playing the MIDI file or stop when it is already playing");
}

QStringList EditorWindow::ChannelNumbers() {
    QStringList numbers;
    for (int channel = 1; channel <= 16; ++channel) numbers << QString::number(channel);
    return numbers;
}

int32_t EditorWindow::StartOfBar(int32_t bar) { return Engine(SmfBarBeatTickToTicks)(CurrentSeqId, bar, 1, 0); }

void EditorWindow::Activate(bool back) {
    MainWindow::Activate(back);
    DisplaySequencerWindow(this);
}

void EditorWindow::resizeEvent(QResizeEvent* event) {
    MainWindow::resizeEvent(event);
    Guarded("EditorWindow.Resized", [&] {
        if (event->spontaneous()) StopPlayingAndWait();
        LayOut();
    });
}

// Playing

void EditorWindow::SongStarts(int32_t /*fromBar*/) { btnPlay.SetCaption("Stop"); }

void EditorWindow::FollowSong(const SongPosition& position) {
    Follow(position, position.ticks < std::exchange(followed_, position.ticks));
}

void EditorWindow::SongEnded() {
    btnPlay.SetCaption("Play");
    followed_ = notPlaying;
    ShowSong();
}

// A track of a style

void EditorWindow::SetHasTrack(bool hasTrack) {
    hasTrack_ = hasTrack;
    ShowMenus(!hasTrack);
    for (QWidget* control : choosers_) control->setVisible(!hasTrack);
    LayOut();
}

void EditorWindow::ShowStyleTrack(int32_t channel) {
    SetHasTrack(true);
    ShowChannel(channel, 1);
}

void EditorWindow::Deactivate(OrderedWindow* next) {
    MainWindow::Deactivate(next);
    if (hasTrack_ && next) EventEditFinish();
}

void EditorWindow::StyleTrackReturned() {
    if (!hasTrack_) return;
    SetHasTrack(false);
    if (windowsOpenCount > 1) close();  // the last window stays, and shows the song
}

void EditorWindow::Closing() {
    if (std::exchange(hasTrack_, false)) EventEditFinish();
}
