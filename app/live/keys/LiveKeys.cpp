#include "live/keys/LiveKeys.h"

#include <QFileInfo>
#include <QScopedValueRollback>

#include "live/keys/KeyAction.h"
#include "live/keys/KeyLayout.h"
#include "live/keys/Preset.h"
#include "platform/Guarded.h"
#include "shared/engine/Engine.h"
#include "shared/files/Files.h"
#include "shared/files/Paths.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/files/Unsaved.h"
#include "shared/music/Channels.h"
#include "shared/play/Transport.h"
#include "shared/program/MainWindows.h"

namespace {

/// 127 for a code that no key has.
int32_t KeyOfCode(int32_t code) {
    for (int32_t key = 0; key < keyCount; ++key)
        if (Engine(GetKeyCode)(key) == code) return key;
    return 127;
}

void PlaySong(const QString& file) {
    using namespace GlobalStuff;
    StopPlayingAndWait();
    if (!LoadMidiFile(file, SequenceSlot::Song)) return;
    InitialMidiFolder = FolderPath(file);
    OpenedMidiFile = file;
    LoadSequenceStyles(CurrentSeqId);
    SendChannelsAt(1);
    Engine(SmfPlay)(CurrentSeqId, 0, 0, 0, 0, 0, 0);
    SequencerPlay.Enabled = true;
    DisplaySequencerWindow();  // the views behind this window follow the song too
}

}  // namespace

void LiveKeys::ProcessKey(int32_t source, int32_t key, int32_t release) {
    Guarded("Live.ProcessKey", [&] {
        if (release) {
            Engine(LiveDoKeyAction)(source, key, 1, &GlobalStuff::liveFileType, nullptr, 0, nullptr, 0, nullptr);
            return;
        }
        const KeyAction action = ReadKeyAction(source == KeySource::ComputerKeyboard ? KeyOfCode(key) : key);
        const bool exit = action.type1 == KeyActionType::Function && action.func == LiveFunctionNumber::ExitMenu;
        if (keepMenu_ > 0 && (action.type1 == KeyActionType::SubMenu || exit || autoReturn_)) return;
        if (action.type1 == KeyActionType::Preset) return PressPreset(source, key, action.SelectedKey);
        if (!Press(source, key)) return;
        autoReturn_ = action.type1 == KeyActionType::SubMenu && action.autoReturn == 1;
        emit LabelsChanged();
    });
}

bool LiveKeys::Press(int32_t source, int32_t key) {
    return Engine(LiveDoKeyAction)(source, key, 0, &GlobalStuff::liveFileType, nullptr, 0, nullptr, 0, nullptr) == 1;
}

void LiveKeys::PressPreset(int32_t source, int32_t key, int32_t number) {
    if (choice_.IsOpening()) return;
    const CPreset preset = ReadPreset(number);
    if (preset.FilePath.isEmpty()) {
        Press(source, key);
        autoReturn_ = false;
        return emit LabelsChanged();
    }
    const bool isStyle = preset.FileType == LiveFileType::Style;
    choice_.Make("Live.ProcessKey", isStyle, [this, source, key, number, preset, remote = bRemoteShowForm] {
        const KeyAction action = ReadKeyAction(number);
        if (action.type1 != KeyActionType::Preset || ReadPreset(number).FilePath != preset.FilePath)
            return;  // another menu has come
        const QScopedValueRollback asPressed(bRemoteShowForm, remote);
        OpenPreset(source, key, number);
    });
}

void LiveKeys::OpenPreset(int32_t source, int32_t key, int32_t number) {
    using namespace GlobalStuff;
    CPreset preset = ReadPreset(number);
    const bool style = preset.FileType == LiveFileType::Style;
    const bool isThere = QFileInfo(preset.FilePath).isFile();
    const QString file = isThere ? preset.FilePath : style ? FindStyle(preset.FilePath) : FindMidiFile(preset.FilePath);
    if (file.isEmpty()) return TellNotLoaded(style ? "style" : "MIDI file", preset.FilePath, "It doesn't exist.");
    if (!(style ? CanLoadStyle(file) && MayReplaceStyle() : CanLoadMidiFile(file) && MayReplaceSong())) return;
    preset.FilePath = file;
    if (!isThere) StorePreset(number, preset);  // the engine knows the preset's style by its path
    Press(source, key);
    autoReturn_ = false;
    if (style)
        UseStyle(file);
    else
        PlaySong(file);
    emit LabelsChanged();
    emit FileOpened();
}
