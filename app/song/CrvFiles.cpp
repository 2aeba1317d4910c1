#include <QFileInfo>
#include <algorithm>

#include "platform/Messages.h"
#include "shared/engine/Engine.h"
#include "shared/files/FileDialogs.h"
#include "shared/files/Files.h"
#include "shared/files/Paths.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/files/Unsaved.h"
#include "shared/play/Transport.h"
#include "shared/program/Command.h"
#include "song/Crv.h"
#include "song/SongImport.h"

using namespace GlobalStuff;

namespace {

void OpenSong() {
    const QString file = AskFileToOpen("Select a song", FileTypes::SongFiles, InitialMidiFolder);
    if (file.isEmpty()) return;
    InitialMidiFolder = FolderPath(file);
    Crv::Window()->OpenSongFile(file);
}

const Command newSong(
    "FileNewSong", [] { Crv::Window()->NewSong(); }, Crv::Number);
const Command openSong("FileOpenSong", OpenSong, Crv::Number);
const Command saveSong(
    "FileSaveSong", [] { Crv::Window()->SaveSong(); }, Crv::Number);
const Command saveSongAs(
    "FileSaveSongAs", [] { Crv::Window()->SaveSongFileAs(); }, Crv::Number);
const Command exportMidiFile(
    "FileExportMidiFile", [] { Crv::Window()->ExportMidiFile(); }, Crv::Number);
const Command importMidiFile(
    "FileImportMidiFile", [] { Crv::Window()->ImportMidiFile(); }, Crv::Number);

}  // namespace

SongFile Crv::Song() const {
    return {songStyleName, int32_t(std::clamp(txtTempo.Number(), 0.0, 250.0)), txtSong.Text(), Unstructured()};
}

void Crv::NameSong(const QString& file) {
    OpenedSongFile = file;
    setWindowTitle("Chords and Lyrics - " + (file.isEmpty() ? "Untitled" : QFileInfo(file).fileName()));
    bSongIsDirty = false;
}

void Crv::ShowSongFile(const SongFile& song, const QString& file) {
    nextStyle_.Drop();
    songStyleName = song.style;
    txtTempo.ShowValue(song.tempo);
    txtSong.SetTextNoAction(song.text);
    txtSong.Select(0, 0);
    PopType.SetIndexWithoutAction(song.unstructured ? 1 : 0);
    if (song.unstructured) LoadLiveStyle(song.style);
    NameSong(file);
    ShowType();
}

bool Crv::OfferToSave() {
    if (!bSongIsDirty) return true;
    const Answer answer = AskOrCancel("Song has been changed, do you want to save it?", "Song changed");
    return answer == Answer::No || (answer == Answer::Yes && SaveSongFileAs());
}

void Crv::NewSong() {
    Stop();
    if (OfferToSave()) ShowSongFile({{}, 120, {}, Unstructured()}, {});
}

bool Crv::OpenSongFile(const QString& file) {
    Stop();
    const auto bytes = ReadFile("song", file);
    if (!bytes) return false;
    if (!IsSongFile(*bytes)) {
        Tell(
            "This is not a Corvane songfile! If it is a text file with chords and lyrics then paste it in the editor "
            "using the paste option in the Edit menu.");
        return false;
    }
    const auto song = ReadSongFile(*bytes, Song());
    if (!song) TellNotLoaded("song", file, "The file is damaged.");
    if (!song || !OfferToSave()) return false;
    ShowSongFile(*song, file);
    return true;
}

bool Crv::SaveSongFile(const QString& file) {
    const auto bytes = SongFileBytes(Song());
    if (!bytes) TellNotSaved("song", file, "The text is longer than 65,535 bytes.");
    if (!bytes || !WriteFile("song", file, *bytes)) return false;
    NameSong(file);
    return true;
}

bool Crv::SaveSong() { return OpenedSongFile.isEmpty() ? SaveSongFileAs() : SaveSongFile(OpenedSongFile); }

bool Crv::SaveSongFileAs() {
    Stop();
    const bool named = !OpenedSongFile.isEmpty();
    const QString file =
        AskFileToSave("Save a song", FileTypes::SongFiles, named ? FolderPath(OpenedSongFile) : InitialMidiFolder,
                      named ? QFileInfo(OpenedSongFile).fileName() : "untitled.sng");
    if (file.isEmpty() || !SaveSongFile(file)) return false;
    InitialMidiFolder = FolderPath(file);
    return true;
}

void Crv::ExportMidiFile() {
    Stop();
    if (CreateSeq()) SaveFileAs(SaveKind::Sheet);
}

void Crv::ImportMidiFile() {
    Stop();
    const QString file = AskFileToOpen("Select a MIDI file", FileTypes::MidiAndKarFiles, InitialMidiFolder);
    if (file.isEmpty()) return;
    InitialMidiFolder = FolderPath(file);
    if (!LoadMidiFile(file, SequenceSlot::SongPlayer)) return;
    const QString sheet = SheetOfSong(SequenceSlot::SongPlayer);
    if (!OfferToSave()) return;
    NameSong({});  // it is another song, which Save must not write over the open one
    txtSong.Replace(0, int(txtSong.Text().size()), sheet);
    txtSong.Select(0, 0);
    PopType.SetIndexWithoutAction(0);
    ShowType();
}

bool Crv::LoadLiveStyle(const QString& style) {
    if (style.isEmpty()) return false;
    const QString file = FindStyle(style);
    if (file.isEmpty()) Tell("Unable to load style " + style);
    if (file.isEmpty() || !MayReplaceStyle() || !UseStyle(file)) return false;
    txtTempo.ShowValue(Engine(SmfGetTempo)(SequenceSlot::OfStyle(CurrentStyleId)));
    return true;
}

bool Crv::ChooseStyle(const QString& file) {
    if (Engine(LiveStyleWaits)() == 1) {
        nextStyle_.Make("Crv.btnStyle", true, [this, file] { ChooseStyle(file); });
        return true;
    }
    nextStyle_.Drop();
    if (!LoadLiveStyle(file)) return false;
    songStyleName = file;
    DisplayStyleName();
    return true;
}
