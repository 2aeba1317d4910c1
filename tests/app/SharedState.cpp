#include "SharedState.h"

#include "live/Live.h"
#include "platform/Messages.h"
#include "shared/files/FileDialogs.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/Channels.h"
#include "shared/music/Instruments.h"
#include "shared/music/Keyboard.h"
#include "shared/music/StyleTracks.h"
#include "shared/music/Texts.h"
#include "shared/play/Edits.h"
#include "shared/play/Transport.h"
#include "shared/program/Karaoke.h"
#include "shared/program/Log.h"
#include "shared/program/MainWindows.h"
#include "shared/program/Program.h"
#include "shared/program/Settings.h"
#include "style/wizard/Template.h"

// Every variable that outlives a window is named here, so that no test depends on the one before it.
std::vector<std::function<void()>> KeepSharedState() {
    using namespace GlobalStuff;
    std::vector<std::function<void()>> restore;
    const auto keep = [&restore](auto&... variables) {
        (restore.push_back([variable = &variables, value = variables] { *variable = value; }), ...);
    };

    // Messages.h
    keep(NobodyAnswers);

    // FileDialogs.h
    keep(PickedStyle);

    // SongsAndStyles.h
    keep(CurrentSeqId, CurrentStyleId, OpenedMidiFile, OpenedStyleFile, PrevStyleFile, OpenedSongFile, OpenedPlaylist,
         OpenedMidiLoops, bEditLoops, liveFileType, InitialMidiFolder, InitialStyleFolder, bStyleMissing,
         bEditStyleTrack, ClipBoardId, FilesCutShort);

    // Channels.h
    keep(SeqChannel);

    // Instruments.h
    keep(InsBank, InsPatches);

    // Keyboard.h
    keep(KeyChord);

    // StyleTracks.h
    keep(EditedPart);

    // Texts.h
    keep(Unicode);

    // Transport.h
    keep(KeyboardPoll.Enabled, SequencerPlay.Enabled, StyleEditorPlay.Enabled, MirandolPlay.Enabled, CrvPlay.Enabled,
         CrvPlayUnstructured.Enabled, bSequencerPlaying, bStylePlaying, bCrvPlaying, bPlaylistPlaying, bPaused,
         SequencerRecording, StyleRecording, StyleRecordedEvents, SaveCurrentStyleId, playbar, StopPlayingAndWaitTime,
         Now, WaitAMillisecond);

    // Karaoke.h
    keep(bKaraokeBarscrolling);

    // Log.h
    keep(ErrorCount);

    // MainWindows.h
    keep(CurrentWindow, foreGroundWindow);

    // Program.h
    keep(ProductCode, ProductName, ProductNameShort, CfgFileName, InsFileName, fDocuments, fStartFolder, bClosing);

    // Settings.h
    keep(SequencerTop, SequencerLeft, SequencerWidth, SequencerHeight, SeqArrangerTop, SeqArrangerLeft,
         SeqArrangerWidth, SeqArrangerHeight, seqEventListTop, seqEventListLeft, seqEventListWidth, seqEventListHeight,
         seqRollTop, seqRollLeft, seqRollWidth, seqRollHeight, seqStaffTop, seqStaffLeft, seqStaffWidth, seqStaffHeight,
         SeqKaraokeTop, SeqKaraokeLeft, SeqKaraokeWidth, SeqKaraokeHeight, LiveTop, LiveLeft, LiveWidth, LiveHeight,
         MultivoiceDefinitionTop, MultivoiceDefinitionLeft, MultivoiceDefinitionWidth, MultivoiceDefinitionHeight,
         PianoChannel, PianoVelocity, ChordChannel, ChordVelocity, SaveFontSize, SaveFontName, SaveRightToLeft,
         SaveUnicode, SaveSubtitles, KaraokeMode, KaraokeOutlineThickness, KaraokeColorLyrics, KaraokeColorChords,
         KaraokeColorSung, KaraokeColorBackground, KaraokeWallpaper, KaraokePictureFileName, KaraokeSongDelay,
         InitialPlaylist, bPauseDrumloop, KaraokeLyricsType, KaraokeLinefeedType, KaraokeNewVerseType,
         KaraokeFontSizeEditor, KaraokeFontNameEditor, bRemoteEnabled, bDirectTouch, bStyleList, AsioSelected, BufSize,
         VstFile, VstName, ctrlDefault1, ctrlDefault7, ctrlDefault10, ctrlDefault91, ctrlDefault93,
         styleLoudnessCorrection, styleLoudnessVolume, styleLoudnessVelocity, xfChords, harmonyPerc, midiFileType,
         midiFileSubType, LiveUItype, LiveUIChannel, LiveUIActivation, LiveUIbuttons);

    // Template.h
    keep(TemplateMidiFile, TemplatePart);

    // The windows
    keep(Live::Recording);

    return restore;
}
