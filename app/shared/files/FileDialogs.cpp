#include "shared/files/FileDialogs.h"

#include <QFileInfo>
#include <QStandardPaths>

#include "platform/Guarded.h"
#include "shared/engine/Engine.h"
#include "shared/files/Files.h"
#include "shared/files/Paths.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/Channels.h"
#include "shared/music/Instruments.h"
#include "shared/play/Edits.h"
#include "shared/play/Transport.h"
#include "shared/program/MainWindows.h"

namespace {

/// Suggests the open file or, without one, a new name in the folder used last. Remembers the folder chosen.
QString AskWhereToSave(const QString& title, const FileType& type, const QString& openFile, const QString& newName,
                       QString& folder) {
    const bool isOpen = !openFile.isEmpty();
    QString file = GlobalStuff::AskFileToSave(title, type, isOpen ? GlobalStuff::FolderPath(openFile) : folder,
                                              isOpen ? QFileInfo(openFile).fileName() : newName);
    if (!file.isEmpty()) folder = GlobalStuff::FolderPath(file);
    return file;
}

bool SaveSong() {
    const QString file =
        AskWhereToSave("Save a MIDI file", FileTypes::MidifilesAndStyles, GlobalStuff::FileOfCurrentSong(),
                       "untitled.mid", GlobalStuff::InitialMidiFolder);
    if (file.isEmpty() || !GlobalStuff::SaveMidiFile(file, GlobalStuff::CurrentSeqId)) return false;
    GlobalStuff::NameCurrentSong(file);
    GlobalStuff::DisplaySequencerWindow();
    return true;
}

bool SaveStyle() {
    const QString file = AskWhereToSave("Save a Style file", FileTypes::StyleFiles, GlobalStuff::OpenedStyleFile,
                                        "untitled.sty", GlobalStuff::InitialStyleFolder);
    if (file.isEmpty() || !GlobalStuff::SaveStyleFile(file, GlobalStuff::CurrentStyleId)) return false;
    GlobalStuff::OpenedStyleFile = file;
    GlobalStuff::DisplayStyle();
    return true;
}

bool ExportSong() {
    const QString song = QFileInfo(GlobalStuff::OpenedSongFile).baseName();
    const QString file = AskWhereToSave("Save a MIDI file", FileTypes::MidifilesAndStyles, QString(),
                                        (song.isEmpty() ? "untitled" : song) + ".mid", GlobalStuff::InitialMidiFolder);
    return !file.isEmpty() && GlobalStuff::SaveMidiFile(file, SequenceSlot::SongPlayer);
}

}  // namespace

bool GlobalStuff::OpenMidiFile() {
    const QString file = AskFileToOpen("Select a MIDI file", FileTypes::MidifilesAndStyles, InitialMidiFolder);
    if (!file.isEmpty()) InitialMidiFolder = FolderPath(file);
    return OpenMidiFile(file);
}

bool GlobalStuff::OpenMidiFile(const QString& file) {
    return Guarded("Global.OpenMidiFile", [&] {
        const bool opened = LoadMidiFile(file, CurrentSeqId);
        if (opened) {
            NameCurrentSong(file);
            LoadSequenceStyles(CurrentSeqId);
        }
        MainWindow::ForEach("Global.OpenMidiFile", [](MainWindow& window) { window.GoToStart(); });
        ShowAndSendSong();
        return opened;
    });
}

bool GlobalStuff::OpenStyle() {
    return Guarded("Global.OpenStyle", [&] {
        const QString file = AskFileToOpen("Select a style file", FileTypes::StyleFiles, InitialStyleFolder);
        if (file.isEmpty()) return false;
        InitialStyleFolder = FolderPath(file);
        const bool opened = UseStyle(file, StyleSlot::IdleLive);
        if (opened && CurrentWindow != WindowId::StyleEditor) UnmuteAll();
        return opened;
    });
}

QString GlobalStuff::PickStyleName() {
    PickedStyle = AskFileToOpen("Select a Style file", FileTypes::StyleFiles, InitialStyleFolder);
    if (!PickedStyle.isEmpty()) InitialStyleFolder = FolderPath(PickedStyle);
    return PickedStyle;
}

bool GlobalStuff::OpenIns() {
    const QString file = AskFileToOpen("Select an instrument definition file", FileTypes::InsFiles,
                                       QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation));
    return !file.isEmpty() && LoadIns(file);
}

bool GlobalStuff::SaveFileAs(SaveKind kind) {
    return Guarded("Global.SaveFileAs", [&] {
        StopPlayingAndWait();
        EventEditFinish();
        return kind == SaveKind::Song ? SaveSong() : kind == SaveKind::Style ? SaveStyle() : ExportSong();
    });
}
