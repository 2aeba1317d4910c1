#include "karaoke/SeqKaraokeRemote.h"

#include "karaoke/SeqKaraoke.h"

namespace {

enum Button { ShowPlaylist, ShowFilelist, PlayStop, PauseResume, FullScreen, AddRemove, ActivateSelected, Help };

constexpr const char* help =
    "Show Playlist: List the contents of the playlist in this device.<newline>"
    "Show Filelist: List the folders and files of the filelist in this device.<newline>"
    "Play / Stop: Start the playlist at the selected file or stop if already playing.<newline>"
    "Pause / Resume: Pause while playing or resume when already paused.<newline>"
    "Full Screen: Set the desktop computer to fullscreen, hiding the playlist and buttons. Set to normal when already "
    "in fullscreen.<newline>"
    "Add / Remove: With the filelist showing, add the selected file to the playlist. With the playlist showing, remove "
    "the selected file from the playlist.<newline>"
    "Activate Selected: With the filelist showing, if the selected file is a karaoke file then play it, if it is a "
    "picture then show it, if it is a playlist then add its files to the playlist, if it is a folder then add all the "
    "karaoke files inside it to the playlist.";

}  // namespace

SeqKaraokeRemote::SeqKaraokeRemote(SeqKaraoke& window) : RemoteForm(&window), window_(window) {}

void SeqKaraokeRemote::RemoteInitForm() {
    SendPanel({"Show Playlist", "Show Filelist", "Play / Stop", "Pause / Resume", "Full Screen", "Add / Remove",
               "Activate Selected", "Help"},
              ActivateSelected);
    RemoteShowPlaylist();
    if (!window_.bPlayList) window_.ShowView(true);
}

void SeqKaraokeRemote::RemoteMessage(const RemoteCommand& command) {
    if (DesktopAsks()) return;
    if (command.kind == RemoteCommand::Kind::Press && command.twoDigits) return Press(command.number);
    if (command.kind != RemoteCommand::Kind::Row) return;
    if (RemoteList == List::Playlist) ChooseEntry(command.number);
    if (RemoteList == List::Files) ChooseFile(command.number);
}

void SeqKaraokeRemote::Press(int button) {
    const bool needsFront = button == PlayStop || button == FullScreen || button == ActivateSelected;
    if (needsFront && !ComeToFront()) return;
    switch (button) {
        case ShowPlaylist:
            return RemoteShowPlaylist();
        case ShowFilelist:
            return RemoteShowFilelist();
        case PlayStop:
            return window_.btnPlayList.click();
        case PauseResume:
            return window_.btnPause.click();
        case FullScreen:
            return window_.btnFullScreen.click();
        case AddRemove:
            if (RemoteList == List::Files) return window_.btnAdd.click();
            window_.btnRemove.click();
            return RemoteShowPlaylist();
        case ActivateSelected:
            return window_.ListFilesDoubleClickAction();
        case Help:
            return ToggleHelp(help);
    }
}

// The playlist

void SeqKaraokeRemote::RemoteShowPlaylist() {
    ClearList();
    for (int row = 0; row < window_.PlayList.count(); ++row) SendRow(window_.PlayList.item(row)->text());
    SendSelectedEntry();
    SendState(ActivateSelected, RemoteState::Disabled);
    RemoteList = List::Playlist;
}

void SeqKaraokeRemote::ChooseEntry(int row) {
    if (row >= 0 && row < window_.PlayList.count()) window_.PlayList.setCurrentRow(row);
    SendSelectedEntry();
}

void SeqKaraokeRemote::SendSelectedEntry() const {
    const QListWidgetItem* entry = window_.PlayList.item(window_.PlayList.ListIndex());
    SendStatus("Selected song: " + (entry ? entry->text().trimmed() : QString()));
}

// The file list

void SeqKaraokeRemote::RemoteShowFilelist() {
    if (!window_.bPlayList) window_.ShowView(true);
    ClearList();
    SendRows(window_.ListFiles.Rows());
    SendSelectedRow();
    SendState(ActivateSelected, RemoteState::Normal);
    RemoteList = List::Files;
}

void SeqKaraokeRemote::ChooseFile(int row) {
    if (row < 0 || row >= window_.ListFiles.count()) return;
    if (!FileIsSelected()) SendFolderOpens();
    if (row != window_.ListFiles.ListIndex()) {
        window_.ListFiles.SetListIndexNoAction(row);
        window_.ChooseFileRow(row, false);  // nobody may be at the desktop to answer
    }
    if (!FileIsSelected()) RemoteShowFilelist();
    SendSelectedRow();
}

void SeqKaraokeRemote::SendSelectedRow() const {
    const FolderRow* row = SelectedRow();
    FileIsSelected() ? SendSelectedFile(row->text) : SendSelectedFolder(row ? row->path : QString());
}

/// Null among the devices.
const FolderRow* SeqKaraokeRemote::SelectedRow() const {
    const int row = window_.ListFiles.ListIndex();
    return row < 0 ? nullptr : &window_.ListFiles.Rows().at(row);
}

bool SeqKaraokeRemote::FileIsSelected() const { return SelectedRow() && SelectedRow()->kind == FolderRow::Kind::File; }
