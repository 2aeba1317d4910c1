#include "karaoke/SeqKaraoke.h"

#include <QMouseEvent>
#include <QResizeEvent>
#include <cstdlib>

#include "karaoke/SeqKarText.h"
#include "platform/Forms.h"
#include "platform/Look.h"
#include "shared/engine/Engine.h"
#include "shared/files/FileTypes.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/Channels.h"
#include "shared/program/Command.h"
#include "shared/program/Program.h"
#include "shared/program/Settings.h"

using namespace GlobalStuff;

namespace {

constexpr int bandHeight = 122;  // of the controls above the display

template <bool playlist>
void OpenView() {
    SeqKaraoke::Open();
    SeqKaraoke::Window()->ShowView(playlist);
}

template <Extracted kind>
void ExtractAll() {
    SeqKaraoke::Window()->ExtractToEditor(kind);
}

const Command windowKaraoke("WindowSeqKaraoke", SeqKaraoke::Open);
const Command windowEditor("WindowEditor", OpenView<false>);
const Command windowPlaylist("WindowPlaylist", OpenView<true>);
const Command extractLyrics("EditExtractLyrics", ExtractAll<Extracted::Lyrics>, WindowId::Karaoke);
const Command extractChords("EditExtractChords", ExtractAll<Extracted::Chords>, WindowId::Karaoke);
const Command extractBoth("EditExtractChordsLyrics", ExtractAll<Extracted::ChordsAndLyrics>, WindowId::Karaoke);

void MuteForPause() {
    for (int32_t channel = 0; channel < 16; ++channel) {
        if (channel == MidiChannel::Drums && bPauseDrumloop) continue;
        Engine(SetChannelMute)(channel, 1);
        Engine(MidiPortSendShort)(MidiStatus::Controller + channel, ControllerNumber::AllNotesOff, 0);
        Engine(MidiPortSendShort)(MidiStatus::Controller + channel, ControllerNumber::AllSoundOff, 0);
        Engine(MidiPortSendShort)(MidiStatus::PitchWheel + channel, 0, wheelAtRest);
    }
}

}  // namespace

SeqKaraoke::SeqKaraoke()
    : MainWindow(Number),
      ListFiles(
          FileTypes::MidiAndKarFiles.Extensions + FileTypes::Playlists.Extensions + FileTypes::PictureFiles.Extensions,
          &playlistView_),
      bPlayList(ProductCode == EditionCode::Lumirel) {
    SetGround(*centralWidget(), QColor(218, 218, 218));
    centralWidget()->setMinimumSize(400, bandHeight + 100);  // room beside the buttons, and for a line to sing
    centralWidget()->installEventFilter(this);
    display_.installEventFilter(this);
    display_.setMouseTracking(true);
    YScrollBar.setTracking(false);
    MouseDisplay.setTextFormat(Qt::PlainText);
    MouseDisplay.setWordWrap(true);
    txtFrom.setAlignment(Qt::AlignCenter);
    txtFrom.SetBarBounds();
    PopMode.SetRowsNoAction({"Words", "Lines", "Chords", "Chords and lyrics", "Characters"}, KaraokeMode);
    PlaceControls();
    Connect();
    SetSize();
    ShowKaraokeSettings();
    ListFiles.ShowFolder(InitialMidiFolder);
    OpenInitialPlaylist();
}

void SeqKaraoke::PlaceControls() {
    Place(btnPlay, {20, 9, 53, 21}, "Start playing the MIDI file or stop when it is already playing");
    AddLabel(&editorView_, "from:", {79, 9, 38, 20});
    Place(txtFrom, {115, 8, 36, 22}, "Specify at which bar to start playing.");
    Place(lblBar, {175, 9, 44, 20});
    Place(chkHalfSpeed, {14, 38, 107, 20}, "Check before playing for slow playing.");
    AddLabel(&editorView_, "Mode:", {14, 66, 53, 20});
    Place(PopMode, {73, 66, 152, 20},
          "Word: Insert words/syllables, display lyrics. \n"
          "Lines: insert complete lines of lyrics, display lyrics. \n"
          "Chords: insert and display chords. \n"
          "Chords and lyrics: insert and display chords and lyrics.\n"
          "Characters: insert one character at a time.");
    Place(MouseDisplay, {8, 90, 295, 32});

    Place(btnPlayList, {11, 5, 90, 22}, "Play starting with the file selected in the list on the right.");
    Place(
        btnPause, {11, 33, 90, 22},
        "Pause and resume while playing. If specified in the karaoke preferences a drumloop will sound while paused.");
    Place(btnFullScreen, {11, 61, 90, 22}, "Switch to full screen, any mouse click wil return to normal screen.");
    Place(btnAdd, {110, 5, 92, 22}, "Add the selected song in the filelist on the left to the playlist on the right.");
    Place(btnRemove, {110, 33, 92, 22}, "Remove the selected song on the right from the playlist.");
    Place(btnUp, {110, 61, 92, 22}, "Move the selected song up in the playlist");
    Place(btnDown, {110, 89, 92, 22}, "Move the selected song down in the playlist");
}

void SeqKaraoke::Connect() {
    SpinWheel1.Serve(&txtFrom);
    On(btnPlay, "SeqKaraoke.btnPlay.Action", [this] {
        if (JustStopped()) return;
        Editor.setFocus();
        PlayButtonAction(btnPlay, txtFrom.Number() < 1 ? 0 : txtFrom.Corrected(1), 0, false, chkHalfSpeed.isChecked());
    });
    On(PopMode, "SeqKaraoke.PopMode.Change", [](int row) {
        KaraokeMode = row;
        DisplayKaraokeSettings();
    });
    On(YScrollBar, "SeqKaraoke.YScrollBar.ValueChanged", [this](int line) {
        display_.ScrollbarChanged(line, std::abs(line - YScrollBar.PrevValue) > YScrollBar.pageStep());
    });
    On(btnPlayList, "SeqKaraoke.btnPlayList.Action", [this] { PlayOrStopPlaylist(); });
    On(btnPause, "SeqKaraoke.btnPause.Action", [this] { PauseOrResume(); });
    On(btnFullScreen, "SeqKaraoke.btnFullScreen.Action", [this] { Fullscreen(!bFullscreen); });
    On(btnAdd, "SeqKaraoke.btnAdd.Action", [this] { AddChosenFile(); });
    On(btnRemove, "SeqKaraoke.btnRemove.Action", [this] { PlayList.RemoveSelected(); });
    On(btnUp, "SeqKaraoke.btnUp.Action", [this] { PlayList.MoveSelected(-1); });
    On(btnDown, "SeqKaraoke.btnDown.Action", [this] { PlayList.MoveSelected(1); });
    On(ListFiles, "SeqKaraoke.ListFiles.Change", [this](int row) { ChooseFileRow(row, true); });
    On(ListFiles, &CListBox::DoubleClicked, "SeqKaraoke.ListFiles.DoubleClick",
       [this] { ListFilesDoubleClickAction(); });
    On(PlayList, &CListBox::DoubleClicked, "SeqKaraoke.PlayList.DoubleClick", [this] { PlayOrStopPlaylist(); });
}

// Views and sizes

void SeqKaraoke::SetSize() {
    constexpr int editorLeft = 309, buttonsWidth = 212;
    const int width = centralWidget()->width();
    const int top = bFullscreen ? 0 : bandHeight;
    const int barWidth = bFullscreen ? 0 : 16;
    const int filesWidth = (width - buttonsWidth) / 2;
    editorView_.setVisible(!bFullscreen && !bPlayList);
    playlistView_.setVisible(!bFullscreen && bPlayList);
    Place(editorView_, {0, 0, width, bandHeight});
    Place(playlistView_, {0, 0, width, bandHeight});
    Place(Editor, {editorLeft, 0, width - editorLeft, bandHeight});
    Place(
        ListFiles, {0, 0, filesWidth, bandHeight},
        "Doubleclick to play a karaoke file, display a picture, add the contents of a playlist to the playlist or add "
        "all the karaoke files in a folder to the playlist.");
    Place(CanvasPlayList, {filesWidth, 0, buttonsWidth, bandHeight});
    Place(PlayList, {filesWidth + buttonsWidth, 0, width - filesWidth - buttonsWidth, bandHeight});
    PlaceAs(display_, "Karaoke", {0, top, width - barWidth, centralWidget()->height() - top});
    Place(YScrollBar, {width - barWidth, top, barWidth, display_.height()});
}

void SeqKaraoke::ShowView(bool playlist) {
    StopPlayingAndWait();
    NumberField::EndEdit();
    Fullscreen(false);
    bPlayList = playlist;
    SetSize();
    (playlist ? centralWidget() : &Editor)->setFocus();
    ShowSong();
}

void SeqKaraoke::Fullscreen(bool on) {
    if (bFullscreen == on) return;
    bFullscreen = on;
    ownResizesUntil_ = Now() + 2000;
    display_.setCursor(on ? Qt::BlankCursor : Qt::ArrowCursor);
    setWindowState(windowState().setFlag(Qt::WindowFullScreen, on));
    ShowMenus(!on);
    SetSize();
}

void SeqKaraoke::resizeEvent(QResizeEvent* event) {
    MainWindow::resizeEvent(event);
    if (event->spontaneous() && !bFullscreen && Now() >= ownResizesUntil_) StopPlayingAndWait();
}

void SeqKaraoke::Activate(bool back) {
    MainWindow::Activate(back);
    if (!back) Fullscreen(false);
    DisplaySequencerWindow(this);
}

/// The question about the song follows, and must know of the taps.
bool SeqKaraoke::OfferToSave() {
    if (Editor.HasTaps()) StopPlayingAndWait();
    return true;
}

// The display

void SeqKaraoke::ShowSong() { display_.InitKaraokeText(false, bPlayList); }

void SeqKaraoke::ShowKaraokeSettings() {
    Editor.setFont(TextFont(KaraokeFontNameEditor, KaraokeFontSizeEditor));
    MouseDisplay.setFont(TextFont(KaraokeFontNameEditor == "Courier New" ? QString() : KaraokeFontNameEditor, 0));
    ShowSong();
}

void SeqKaraoke::GoToStart() {
    ++songsShown_;
    display_.Rewind();
}

void SeqKaraoke::ShowScrollPosition(int line, int lastLine, int pageLines) {
    YScrollBar.setPageStep(pageLines);
    YScrollBar.SetRangeWithoutAction(lastLine, line);
}

void SeqKaraoke::ExtractToEditor(Extracted kind) {
    Editor.Replace(static_cast<int>(Editor.Text().size()), 0, Extract(display_.Layout(), kind));
}

bool SeqKaraoke::eventFilter(QObject* receiver, QEvent* event) {
    if (!IsOpen()) return false;
    Guarded("Karaoke.MouseMove", [&] {
        if (receiver == centralWidget() && event->type() == QEvent::Resize) SetSize();
        if (receiver != &display_) return;
        if (event->type() == QEvent::MouseMove) ShowHint(static_cast<QMouseEvent*>(event)->pos());
        if (event->type() == QEvent::Leave) MouseDisplay.clear();
        if (event->type() == QEvent::MouseButtonPress) PressDisplay(*static_cast<QMouseEvent*>(event));
    });
    return MainWindow::eventFilter(receiver, event);
}

void SeqKaraoke::ShowHint(QPoint point) {
    const auto pointed = display_.FindKaraoke(point);
    if (!pointed || (pointed->InChordArea && pointed->text.Chord.isEmpty())) return MouseDisplay.clear();
    const CKaraokeText& text = pointed->text;
    MouseDisplay.setText(
        (pointed->InChordArea ? "Rightclick to edit chord: " + text.Chord : "Rightclick to edit lyric: " + text.Text) +
        " at bar: " + QString::number(Engine(SmfTicksToBars)(CurrentSeqId, text.Ticks)));
}

void SeqKaraoke::PressDisplay(const QMouseEvent& press) {
    if (bFullscreen) return Fullscreen(false);
    if (press.button() != Qt::RightButton || bPlayList) return;
    if (const auto pointed = display_.FindKaraoke(press.pos()))
        ShowLyricMenu(*pointed, press.globalPosition().toPoint(), *this,
                      [this, song = songsShown_] { return song == songsShown_; });
}

// Playing

void SeqKaraoke::KeyChanged(int32_t key, bool down) {
    constexpr int32_t keyA = 0, keyF = 3, keyP = 35;
    if (!down || !bPlayList) return;
    PushButton* button = key == keyP ? &btnPlayList : key == keyA ? &btnPause : key == keyF ? &btnFullScreen : nullptr;
    if (button) QMetaObject::invokeMethod(button, &QPushButton::click, Qt::QueuedConnection);  // Play may ask
}

void SeqKaraoke::SongStarts(int32_t fromBar) {
    btnPlay.SetCaption("Stop");
    btnPlayList.SetCaption("Stop");
    Editor.BeginRecording();
    display_.Rewind();
    if (fromBar > 1) display_.ShowOffset(fromBar);
}

void SeqKaraoke::FollowSong(const SongPosition& position) {
    if (position.newBar) lblBar.setNum(position.bar);
    if (!bPaused) display_.LiveDisplay(position.ticks);
}

void SeqKaraoke::SongEnded() {
    ResetPlayButton();
    lblBar.clear();
    display_.Rewind();
    if (Editor.CommitRecording()) DisplaySequencerWindow();
    if (WindowOrder::Front() != this) bPlaylistPlaying = false;
    if (WindowOrder::Front() == this) EntryEnded(KaraokeSongDelay);
}

void SeqKaraoke::ResetPlayButton() {
    btnPlay.SetCaption("Play");
    btnPlayList.SetCaption("Play");
    btnPause.SetCaption("Pause");
}

/// A pause repeats its bar, muted.
void SeqKaraoke::PauseOrResume() {
    if (!bPaused && Engine(IsPlaying)() != 1) return;
    bPaused = !bPaused;
    btnPause.SetCaption(bPaused ? "Resume" : "Pause");
    Engine(StopPlaying)();
    for (int waited = 0; waited < 1000 && Engine(IsPlaying)() == 1; ++waited) WaitAMillisecond();
    bPaused ? MuteForPause() : UnmuteAll();
    Engine(SmfPlay)(CurrentSeqId, playbar, bPaused ? playbar : 0, bPaused, 0, false, false);
}
