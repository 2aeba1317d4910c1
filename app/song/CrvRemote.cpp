#include "song/CrvRemote.h"

#include <QFileInfo>
#include <QScopedValueRollback>

#include "shared/files/FileTypes.h"
#include "shared/files/Files.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/play/Transport.h"
#include "song/Crv.h"

using namespace GlobalStuff;

namespace {

enum Button { PlayStop, ShowSonglist, ShowStylelist, TempoUp, TempoDown, TransposeUp, TransposeDown, Help };

constexpr int32_t tempoStep = 10;

constexpr const char* help =
    "Play / Stop: Start playing the current song or stop if already playing.<newline>"
    "Show Songlist: List the folders and songfiles on the diskdrive of your desktop computer.<newline>"
    "Show Stylelist: List the folders and stylefiles on the diskdrive of your desktop computer.<newline>"
    "Tempo Up: Increase the tempo of the current song with 10.<newline>"
    "Tempo Down: Decrease the tempo of the current song with 10.<newline>"
    "Transp. Up: Make all the chords 1 semitone higher.<newline>"
    "Transp. Down: Make all the chords 1 semitone lower.<newline>"
    "Song- and stylelist items:<newline>"
    "<<foldername>> Is the current folder.<newline>"
    "<<foldername Is a parent of the current folder, touch it to make it the current folder.<newline>"
    "foldername>> Is a folder inside the current folder, touch it to make it the current folder.<newline>"
    "songname.sng Is a song that will start playing when you touch it (including the songs below it).<newline>"
    "stylename.sty Is a style that will be loaded and played with the current song if you touch it.<newline>";

/// What is wrong with it goes into the log: nobody is at the desktop to close a message box.
bool IsSoundSong(const QString& file) {
    const QScopedValueRollback unattended(bPlaylistPlaying, true);
    const auto bytes = ReadFile("song", file);
    if (!bytes) return false;
    if (IsSongFile(*bytes) && ReadSongFile(*bytes)) return true;
    TellNotLoaded("song", file, "The file is damaged.");
    return false;
}

}  // namespace

CrvRemote::CrvRemote(Crv& window) : RemoteForm(&window), window_(window) {}

void CrvRemote::RemoteInitForm() {
    SendPanel({"Play / Stop", "Show Songlist", "Show Stylelist", "Tempo Up", "Tempo Down", "Transp. Up", "Transp. Down",
               "Help"});
}

void CrvRemote::RemoteMessage(const RemoteCommand& command) {
    if (DesktopAsks()) return;
    if (command.kind == RemoteCommand::Kind::Press && command.twoDigits) Press(command.number);
    if (command.kind == RemoteCommand::Kind::Row) ChooseRow(command.number);
}

void CrvRemote::Press(int button) {
    switch (button) {
        case PlayStop:
            if (ComeToFront()) window_.btnPlay_Action();
            return;
        case ShowSonglist:
            return ShowList(List::Songs);
        case ShowStylelist:
            return ShowList(List::Styles);
        case TempoUp:
            return window_.SetTempo(tempoStep);
        case TempoDown:
            return window_.SetTempo(-tempoStep);
        case TransposeUp:
            return window_.Transpose(1);
        case TransposeDown:
            return window_.Transpose(-1);
        case Help:
            return ToggleHelp(help);
    }
}

void CrvRemote::ShowList(List list) {
    RemoteList = list;
    const bool songs = list == List::Songs;
    SendState(ShowSonglist, songs ? RemoteState::Marked : RemoteState::Normal);
    SendState(ShowStylelist, songs ? RemoteState::Normal : RemoteState::Marked);
    ClearList();
    SendStatus("Searching files...");
    const QString folder = QFileInfo(Folder()).isDir() ? Folder() : QString();
    ListFiles = FolderRows(folder, (songs ? FileTypes::SongFiles : FileTypes::StyleFiles).Extensions);
    SendRows(ListFiles);
    SendSelectedFolder(folder);
    if (songs) SendState(TransposeDown, RemoteState::Normal);
}

QString& CrvRemote::Folder() const { return RemoteList == List::Songs ? InitialMidiFolder : InitialStyleFolder; }

void CrvRemote::ChooseRow(int row) {
    if (row < 0 || row >= std::ssize(ListFiles)) return;
    const FolderRow chosen = ListFiles[row];
    if (chosen.kind != FolderRow::Kind::File) return OpenFolder(chosen.path);
    if (!ComeToFront()) return;
    window_.Stop();
    if (RemoteList == List::Songs) return PlayFrom(row);
    if (window_.ChooseStyle(chosen.path)) window_.Play();
}

void CrvRemote::OpenFolder(const QString& folder) {
    SendFolderOpens();
    Folder() = QFileInfo(folder).isDir() ? folder : QString();
    ShowList(RemoteList);
    SendSelectedFolder(Folder());
}

void CrvRemote::PlayFrom(int row) {
    toPlay_.clear();
    for (; row < std::ssize(ListFiles); ++row) toPlay_ += ListFiles[row].path;
    if (GetNextOnList()) window_.PlayList([this] { return GetNextOnList(); });
}

bool CrvRemote::GetNextOnList() {
    while (!toPlay_.isEmpty()) {
        const QString file = toPlay_.takeFirst();
        if (!IsSoundSong(file)) continue;
        if (!window_.OpenSongFile(file)) return false;
        SendSelectedFile(QFileInfo(file).fileName());
        return true;
    }
    return false;
}
