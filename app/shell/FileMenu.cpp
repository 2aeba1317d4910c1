#include "shared/Command.h"
#include "shared/Engine.h"
#include "shared/FileDialogs.h"
#include "shared/MainWindows.h"
#include "shared/SongsAndStyles.h"
#include "shared/Transport.h"
#include "shared/Unsaved.h"

using namespace GlobalStuff;

namespace {

constexpr char maker[] = "Dravmoor";  // in the copyright notice of new styles

const Command newMidiFile("FileNewMidiFile", [] {
    StopPlayingAndWait();
    for (int32_t channel = 0; channel < 16; ++channel) Engine(SetChannelMute)(channel, 0);
    if (MayReplaceSong()) InitSequence();
});

const Command openMidiFile("FileOpenMidiFile", [] {
    StopPlayingAndWait();
    if (MayReplaceSong()) OpenMidiFile();
});

const Command saveMidiFile("FileSaveMidiFile", [] {
    if (OpenedMidiFile.isEmpty())
        SaveFileAs(1);
    else
        SaveMidiFile(OpenedMidiFile, CurrentSeqId);
});

const Command saveMidiFileAs("FileSaveMidiFileAs", [] { SaveFileAs(1); });

/// What the first events of a style have to be, in this order, for other instruments to accept it.
void WriteStyleHead(int32_t slot) {
    const struct {
        int32_t status;
        const char* text;
    } events[] = {
        {2, maker},
        {6, "SFF1"},
        {6, "SInt"},
        {-1, "F0 7E 7F 09 01 F7 "},           // General MIDI on
        {-1, "F0 43 10 4C 00 00 7E 00 F7 "},  // XG on
    };
    for (const auto& event : events) Engine(SmfAddEventNoPointer)(slot, 0, event.status, 0, 0, 0, event.text);
}

const Command newStyleFile("FileNewStyleFile", [] {
    StopPlayingAndWait();
    if (!MayReplaceStyle(false)) return;
    InitStyle();
    WriteStyleHead(CurrentStyleId + 100);
    Engine(StylePartAdd)(CurrentStyleId, "Main A", 2, 0, false, false);
    liveFileType = 0;
    MainWindow::ForEach("MainWindow.ShowStyle", [](MainWindow& window) { window.ShowStyle(); });
});

const Command openStyleFile("FileOpenStyleFile", [] {
    if (liveFileType != 0) StopPlayingAndWait();  // a style plays on while another one is chosen
    if (MayReplaceStyle(false)) OpenStyle();
});

const Command saveStyleFile("FileSaveStyleFile", [] {
    if (OpenedStyleFile.isEmpty())
        SaveFileAs(2);
    else
        SaveStyleFile(OpenedStyleFile, CurrentStyleId);
});

const Command saveStyleFileAs("FileSaveStyleFileAs", [] { SaveFileAs(2); });

}  // namespace
