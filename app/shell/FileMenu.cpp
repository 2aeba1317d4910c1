#include "shared/engine/Engine.h"
#include "shared/files/FileDialogs.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/files/Unsaved.h"
#include "shared/music/Channels.h"
#include "shared/play/Edits.h"
#include "shared/play/Transport.h"
#include "shared/program/Command.h"
#include "shared/program/MainWindows.h"

using namespace GlobalStuff;

namespace {

constexpr char maker[] = "Dravmoor";  // in the copyright notice of new styles

const Command newMidiFile("FileNewMidiFile", [] {
    StopPlayingAndWait();
    UnmuteAll();
    if (MayReplaceSong()) InitSequence();
});

const Command openMidiFile("FileOpenMidiFile", [] {
    StopPlayingAndWait();
    if (MayReplaceSong()) OpenMidiFile();
});

const Command saveMidiFile("FileSaveMidiFile", [] {
    EventEditFinish();
    if (FileOfCurrentSong().isEmpty() || FilesCutShort.contains(FileOfCurrentSong()))
        SaveFileAs(SaveKind::Song);
    else
        SaveMidiFile(FileOfCurrentSong(), CurrentSeqId);
});

const Command saveMidiFileAs("FileSaveMidiFileAs", [] { SaveFileAs(SaveKind::Song); });

/// What the first events of a style have to be, in this order, for other instruments to accept it.
void WriteStyleHead(int32_t slot) {
    const struct {
        int32_t status;
        const char* text;
    } events[] = {
        {MetaType::Copyright, maker},
        {MetaType::Marker, "SFF1"},
        {MetaType::Marker, "SInt"},
        {PseudoEventStatus::SystemExclusive, "F0 7E 7F 09 01 F7 "},           // General MIDI on
        {PseudoEventStatus::SystemExclusive, "F0 43 10 4C 00 00 7E 00 F7 "},  // XG on
    };
    for (const auto& event : events) Engine(SmfAddEventNoPointer)(slot, 0, event.status, 0, 0, 0, event.text);
}

const Command newStyleFile("FileNewStyleFile", [] {
    StopPlayingAndWait();
    if (!MayReplaceStyle(false)) return;
    InitStyle();
    WriteStyleHead(SequenceSlot::OfStyle(CurrentStyleId));
    Engine(StylePartAdd)(CurrentStyleId, "Main A", 2, 0, false, false);
    liveFileType = LiveFileType::Style;
    DisplayStyle();
});

const Command openStyleFile("FileOpenStyleFile", [] {
    // the band plays on while another style is chosen
    if (liveFileType != LiveFileType::Style || CurrentWindow == WindowId::StyleEditor) StopPlayingAndWait();
    if (MayReplaceStyle(false)) OpenStyle();
});

const Command saveStyleFile("FileSaveStyleFile", [] {
    if (OpenedStyleFile.isEmpty() || FilesCutShort.contains(OpenedStyleFile))
        SaveFileAs(SaveKind::Style);
    else
        SaveStyleFile(OpenedStyleFile, CurrentStyleId);
});

const Command saveStyleFileAs("FileSaveStyleFileAs", [] { SaveFileAs(SaveKind::Style); });

}  // namespace
