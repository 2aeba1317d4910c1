#include <QFileInfo>
#include <optional>

#include "karaoke/SeqKaraoke.h"
#include "shared/files/Files.h"
#include "shared/files/Paths.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/files/Unsaved.h"
#include "shared/program/Command.h"
#include "shared/program/Log.h"
#include "shared/program/Program.h"
#include "shared/program/Settings.h"

using namespace GlobalStuff;

namespace {

void OpenPlaylist() {
    const QString file = AskFileToOpen("Select a playlist", FileTypes::Playlists, InitialMidiFolder);
    if (file.isEmpty()) return;
    InitialMidiFolder = FolderPath(file);
    SeqKaraoke::Window()->LoadPlaylist(file);
}

void SavePlaylistAs() {
    const QString folder = OpenedPlaylist.isEmpty() ? InitialMidiFolder : FolderPath(OpenedPlaylist);
    const QString file =
        AskFileToSave("Save a Playlist", FileTypes::Playlists, folder, QFileInfo(OpenedPlaylist).fileName());
    if (!file.isEmpty()) SeqKaraoke::Window()->SavePlaylist(file);
}

void SaveOpenedPlaylist() {
    OpenedPlaylist.isEmpty() ? SavePlaylistAs() : SeqKaraoke::Window()->SavePlaylist(OpenedPlaylist);
}

const Command newPlaylist(
    "FileNewPlaylist", [] { SeqKaraoke::Window()->NewPlaylist(); }, WindowId::Karaoke);
const Command openPlaylist("FileOpenPlaylist", OpenPlaylist, WindowId::Karaoke);
const Command savePlaylist("FileSavePlaylist", SaveOpenedPlaylist, WindowId::Karaoke);
const Command savePlaylistAs("FileSavePlaylistAs", SavePlaylistAs, WindowId::Karaoke);

std::optional<QStringList> ReadPlaylist(const QString& file) {
    const std::optional<QByteArray> data = ReadFile("playlist", file);
    if (!data) return std::nullopt;
    InitialPlaylist = file;
    return ParsePlaylist(*data);
}

}  // namespace

// Playlist files

void SeqKaraoke::OpenInitialPlaylist() {
    NewPlaylist();  // the name may still be that of the list which this window had the last time
    const QString file = PathInPlaylist(InitialPlaylist);
    const auto files = QFileInfo(file).isFile() ? ReadPlaylist(file) : std::nullopt;
    if (!files) return;
    PlayList.Add(*files);
    OpenedPlaylist = file;
}

void SeqKaraoke::NewPlaylist() {
    PlayList.Clear();
    OpenedPlaylist.clear();
}

void SeqKaraoke::LoadPlaylist(const QString& file) {
    ShowView(true);
    const auto files = ReadPlaylist(file);
    if (!files) return;
    PlayList.Clear();
    PlayList.Add(*files);
    OpenedPlaylist = file;
}

void SeqKaraoke::SavePlaylist(const QString& file) {
    QByteArray lines;
    for (const QString& entry : PlayList.Files()) lines += entry.toUtf8() + '\n';
    if (WriteFile("playlist", file, lines)) OpenedPlaylist = InitialPlaylist = file;
}

// The file list

void SeqKaraoke::ChooseFileRow(int row, bool mayAsk) {
    // The second click of a double click may fall on a list that the first one has filled anew.
    if (Now() - ListfilesClickTime < 500) return ListFiles.SetListIndexNoAction(ListfilesPrevIndex);
    if (row < 0) return;
    ListfilesClickTime = Now();
    const FolderRow chosen = ListFiles.Rows().at(row);
    if (chosen.kind != FolderRow::Kind::File && chosen.kind != FolderRow::Kind::Shown) {
        InitialMidiFolder = chosen.path;
        mayAsk ? ListFiles.AskAndShowFolder(chosen.path) : ListFiles.ShowFolder(chosen.path);
    }
    ListfilesPrevIndex = ListFiles.ListIndex();
}

void SeqKaraoke::ListFilesDoubleClickAction() {
    if (ListFiles.ListIndex() < 0) return;
    const FolderRow chosen = ListFiles.Rows().at(ListFiles.ListIndex());
    if (chosen.kind == FolderRow::Kind::Shown) {
        QStringList songs;
        for (const FolderRow& row : ListFiles.Rows())
            if (row.kind == FolderRow::Kind::File && FileTypes::MidiAndKarFiles.Has(row.path)) songs << row.path;
        return PlayList.Add(songs);
    }
    if (!QFileInfo(chosen.path).isFile()) return;
    if (FileTypes::Playlists.Has(chosen.path)) return LoadPlaylist(chosen.path);
    if (FileTypes::PictureFiles.Has(chosen.path)) return display_.ChoosePicture(chosen.path);
    PlayAlone(chosen.path);
}

void SeqKaraoke::AddChosenFile() {
    if (ListFiles.ListIndex() < 0) return;
    const FolderRow chosen = ListFiles.Rows().at(ListFiles.ListIndex());
    if (chosen.kind != FolderRow::Kind::File) return;
    if (!FileTypes::Playlists.Has(chosen.path)) return PlayList.Add({chosen.path});
    if (const auto files = ReadPlaylist(chosen.path)) PlayList.Add(*files);
}

// Playing

bool SeqKaraoke::LoadSong(const QString& file) {
    if (!LoadMidiFile(file, SequenceSlot::Song)) return false;
    OpenedMidiFile = file;
    DisplaySequencerWindow();
    ResetPlayButton();
    return true;
}

void SeqKaraoke::PlayAlone(const QString& file) {
    StopPlayingAndWait();
    betweenEntries_.Run();  // gives up waiting
    if (MayReplaceSong() && LoadSong(file)) PlayButtonAction(btnPlayList, 1, 0, false, false);
}

void SeqKaraoke::PlayOrStopPlaylist() {
    if (JustStopped()) return;
    if (btnPlayList.Caption() == "Stop") return StopPlayingAndWait();
    if (PlayList.SelectedFile().isEmpty()) PlayList.SetListIndexNoAction(0);
    StartPlaylistFile();
}

void SeqKaraoke::StartPlaylistFile() {
    const QString file = PlayList.SelectedFile();
    const bool isSong = FileTypes::MidiAndKarFiles.Has(file);
    bPlaylistPlaying = !file.isEmpty() && (!isSong || MayReplaceSong());
    if (!bPlaylistPlaying) return ResetPlayButton();
    if (!QFileInfo(file).isFile())
        LogLine(1, ("Playlist entry not found: " + file).toUtf8().constData());
    else if (FileTypes::PictureFiles.Has(file))
        display_.ChoosePicture(file);
    else if (isSong && LoadSong(file))
        return PlayButtonAction(btnPlayList, 1, 0, false, false);
    EntryEnded(0);
}

/// pauseSeconds: -1 stops the playlist at its next entry.
void SeqKaraoke::EntryEnded(int32_t pauseSeconds) {
    PlayList.SelectNext();
    const bool atEnd = PlayList.SelectedFile().isEmpty();
    if (atEnd && bPlaylistPlaying) display_.ChoosePicture({});
    if (atEnd || pauseSeconds < 0) bPlaylistPlaying = false;
    if (!bPlaylistPlaying) return ResetPlayButton();
    btnPlay.SetCaption("Stop");
    btnPlayList.SetCaption("Stop");
    nextEntryAt_ = Now() + int64_t{pauseSeconds} * 1000;
    betweenEntries_.Enabled = true;
}

void SeqKaraoke::WaitForNextEntry() {
    if (bPlaylistPlaying && Now() < nextEntryAt_) return;
    betweenEntries_.Enabled = false;
    if (!bPlaylistPlaying) return ResetPlayButton();
    AfterTicks("SeqKaraoke.StartPlaylistFile", [] {
        SeqKaraoke* window = IfOpen();
        if (window) bPlaylistPlaying && !bClosing ? window->StartPlaylistFile() : window->ResetPlayButton();
    });
}
