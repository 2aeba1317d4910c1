#pragma once

#include <QLabel>
#include <cstdint>

#include "karaoke/Playlist.h"
#include "karaoke/SeqKaraokeRemote.h"
#include "karaoke/TapEditor.h"
#include "platform/Controls.h"
#include "platform/NumberField.h"
#include "platform/SpinWheel.h"
#include "shared/play/Transport.h"
#include "shared/program/MainWindows.h"
#include "views/FolderBrowser.h"
#include "views/lyrics/Karaoke.h"

/// The karaoke window: the display, and above it either the lyrics editor or the playlist with the files to fill it.
class SeqKaraoke final : public MainWindow, public OneWindow<SeqKaraoke>, private KaraokeHost {
    Q_OBJECT
public:
    static constexpr int32_t Number = WindowId::Karaoke;

    SeqKaraoke();

    /// Stops the music and shows the playlist, or else the editor.
    void ShowView(bool playlist);
    void Fullscreen(bool on);
    void ExtractToEditor(Extracted kind);

    // Playlist files

    void NewPlaylist();
    void LoadPlaylist(const QString& file);
    void SavePlaylist(const QString& file);

    void Activate(bool back) override;
    bool OfferToSave() override;
    void KeyChanged(int32_t key, bool down) override;
    void ShowSong() override;
    void ShowKaraokeSettings() override;
    void GoToStart() override;
    void SongStarts(int32_t fromBar) override;
    void FollowSong(const SongPosition& position) override;
    void SongEnded() override;

protected:
    void resizeEvent(QResizeEvent* event) override;
    bool eventFilter(QObject* receiver, QEvent* event) override;

private:
    friend class SeqKaraokeRemote;

    void PlaceControls();
    void Connect();
    void SetSize();
    void ShowScrollPosition(int line, int lastLine, int pageLines) override;
    void ShowHint(QPoint point);
    void PressDisplay(const QMouseEvent& press);
    void ResetPlayButton();
    void PauseOrResume();

    // The file list and the playlist: SeqKaraokePlaylist.cpp

    void OpenInitialPlaylist();
    void ChooseFileRow(int row, bool mayAsk);
    void ListFilesDoubleClickAction();
    void AddChosenFile();
    void PlayAlone(const QString& file);
    bool LoadSong(const QString& file);
    void PlayOrStopPlaylist();
    void StartPlaylistFile();
    void EntryEnded(int32_t pauseSeconds);
    void WaitForNextEntry();

    Karaoke display_{centralWidget(), this};
    CScrollBar YScrollBar{Qt::Vertical, centralWidget()};

    QWidget editorView_{centralWidget()};
    PushButton btnPlay{"Play", &editorView_};
    NumberField txtFrom{&editorView_};
    SpinWheel SpinWheel1{&editorView_};
    QLabel lblBar{&editorView_};
    CCheckBox chkHalfSpeed{"Half speed", &editorView_};
    PopUpMenuZeph PopMode{&editorView_};
    QLabel MouseDisplay{&editorView_};
    TapEditor Editor{&editorView_};

    QWidget playlistView_{centralWidget()};
    FolderBrowser ListFiles;
    QWidget CanvasPlayList{&playlistView_};
    PushButton btnPlayList{"Play", &CanvasPlayList};
    PushButton btnPause{"Pause", &CanvasPlayList};
    PushButton btnFullScreen{"Full screen", &CanvasPlayList};
    PushButton btnAdd{"Add", &CanvasPlayList};
    PushButton btnRemove{"Remove", &CanvasPlayList};
    PushButton btnUp{"Move up", &CanvasPlayList};
    PushButton btnDown{"Move down", &CanvasPlayList};
    Playlist PlayList{&playlistView_};
    SeqKaraokeRemote remote_{*this};

    bool bPlayList = false;
    bool bFullscreen = false;
    int64_t ownResizesUntil_ = 0;  // the desktop reports those of full screen late, and like the user's
    int64_t ListfilesClickTime = -1000;
    int ListfilesPrevIndex = 0;
    int songsShown_ = 0;

    GlobalStuff::Ticker betweenEntries_{"CSequencerPlay.KaraokeFinish", [this] { WaitForNextEntry(); }};
    int64_t nextEntryAt_ = 0;
};
