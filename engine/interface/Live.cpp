#include <algorithm>
#include <cstring>

#include "interface/Export.h"
#include "live/LiveFunctions.h"

namespace {

bool IsKey(int32_t key) { return key >= 0 && key < 128; }
bool IsVoiceChannel(int32_t voice, int32_t index) { return CMelody::HasVoice(voice) && index >= 0 && index < 4; }

/// Whatever is no chord counts as none.
CChord ChordOf(int32_t root, int32_t type, int32_t bass) {
    CChord chord;
    if (root >= 0 && root < 12) chord.root = root;
    if (type >= 0 && type < CChord::types) chord.type = type;
    if (bass >= 0 && bass < 12) chord.bass = bass;
    return chord;
}

/// Starts the song at the bar that holds a tick.
bool StartSong(CZephSeq& engine, int32_t tick) {
    const std::shared_ptr<CMidiSequence>& song = engine.songs[SequenceSlot::Song];
    return song && engine.player.Play(song, {.startBar = song->BarAt(tick)});
}

}  // namespace

// Functions and what they change

int32_t LiveDoFunction(int32_t functionNumber) {
    return Export("LiveDoFunction", [&](CZephSeq& engine) { return int32_t(engine.live.DoFunction(functionNumber)); });
}

void GetFunctionDescription(int32_t functionNumber, char* shortName, int32_t shortNameSize, char* name,
                            int32_t nameSize, char* help, int32_t helpSize) {
    Export("GetFunctionDescription", [&](const CZephSeq& engine) {
        if (functionNumber >= 2 * LiveFunctionNumber::FirstMultiVoice) return;
        const auto names = engine.live.NamesOf(functionNumber);
        CopyText(names.shortName, shortName, shortNameSize);
        if (functionNumber < 0 ||
            (functionNumber >= LiveFunctionNumber::Count && functionNumber < LiveFunctionNumber::FirstMultiVoice))
            return;
        CopyText(names.name, name, nameSize);
        CopyText(names.help, help, helpSize);
    });
}

void LiveGetActions(int32_t* beat, int32_t* dashboardChanged, int32_t* startRequest, int32_t* key, int32_t* keyValue) {
    Export("LiveGetActions", [&](CZephSeq& engine) {
        engine.Follow();
        const CLiveControl::Actions actions = engine.live.TakeActions();
        Put(beat, actions.beat);
        Put(dashboardChanged, actions.dashboardChanged);
        Put(startRequest, actions.songStart && StartSong(engine, *actions.songStart));
        Put(key, actions.key ? actions.key->note : 0);
        Put(keyValue, actions.key && actions.key->released);
    });
}

void LiveGetBarBeat(int32_t* bar, int32_t* beat) {
    Export("LiveGetBarBeat", [&](const CZephSeq& engine) {
        const CStylePlayer::Place place = engine.live.Place();
        int32_t nearest = place.beatTicks ? (place.tick + (place.beatTicks - 1) / 2) / place.beatTicks : 0;
        const bool isNextBar = nearest && nearest * place.beatTicks >= place.barTicks;
        Put(bar, place.bar + isNextBar);
        Put(beat, isNextBar ? 0 : nearest);
    });
}

void LiveGetDashboardInfo(char* partName, int32_t partNameSize, char* chord, int32_t chordSize, int32_t* tempo,
                          int32_t* tempoBlocked, char* voiceName, int32_t voiceNameSize, int32_t* transposition,
                          int32_t* drumsOff, int32_t* drumsVolume, int32_t* bassOff, int32_t* bassVolume,
                          int32_t* otherOff, int32_t* otherVolume, int32_t* accompVolume, int32_t* leftOff,
                          int32_t* leftVolume, int32_t* melodyVolume, int32_t* lyricsMaximised, int32_t* lyricsScroll,
                          int32_t* lyricsBigFont, int32_t* paused, int32_t* velocityVariety, int32_t* pitchVariety,
                          int32_t* bassVariety) {
    Export("LiveGetDashboardInfo", [&](CZephSeq& engine) {
        const CLiveControl::Dashboard now = engine.live.TakeDashboard();
        if (!now.part.empty()) CopyText(now.part, partName, partNameSize);
        CopyText(now.chord, chord, chordSize);
        CopyText(now.voice, voiceName, voiceNameSize);
        Put(tempo, now.tempo);
        Put(tempoBlocked, now.tempoBlocked);
        Put(transposition, now.transposition);
        Put(drumsOff, now.drumsOff);
        Put(drumsVolume, now.volumes.drums);
        Put(bassOff, now.bassOff);
        Put(bassVolume, now.volumes.bass);
        Put(otherOff, now.otherOff);
        Put(otherVolume, now.volumes.other);
        Put(accompVolume, now.volumes.accompaniment);
        Put(leftOff, now.leftOff);
        Put(leftVolume, now.volumes.leftHand);
        Put(melodyVolume, now.volumes.melody);
        Put(lyricsMaximised, now.lyricsMaximised);
        Put(lyricsScroll, now.lyricsScroll);
        Put(lyricsBigFont, now.bigFont);
        Put(paused, now.paused);
        Put(velocityVariety, now.velocityVariety);
        Put(pitchVariety, now.pitchVariety);
        Put(bassVariety, now.bassVariety);
    });
}

void LiveGetLyrics(int32_t* maximised, char* fontName, int32_t fontNameSize, int32_t* fontSize, int32_t* option,
                   char* text, int32_t textSize) {
    Export("LiveGetLyrics", [&](const CZephSeq& engine) {
        const LiveState::Lyrics lyrics = engine.live.Lyrics();
        Put(maximised, lyrics.maximised);
        CopyText(lyrics.font, fontName, fontNameSize);
        Put(fontSize, lyrics.size);
        Put(option, lyrics.option);
        CopyText(lyrics.text, text, textSize);
    });
}

void LiveSetChord(int32_t root, int32_t type, int32_t bass) {
    Export("LiveSetChord", [&](CZephSeq& engine) { engine.live.SetChord(ChordOf(root, type, bass)); });
}

void LiveSetTempo(int32_t tempo) {
    Export("LiveSetTempo",
           [&](CZephSeq& engine) { engine.live.SetTempo(engine.player.PlaysHalfTempo() ? tempo / 2 : tempo); });
}

int32_t LiveGetTempo(void) {
    return Export("LiveGetTempo", [](const CZephSeq& engine) { return engine.transport.Tempo(); });
}

int32_t LiveStyleWaits(void) {
    return Export("LiveStyleWaits", [](const CZephSeq& engine) { return int32_t{engine.live.SlotForStyle() < 0}; });
}

int32_t LiveSongWaits(void) {
    return Export("LiveSongWaits", [](const CZephSeq& engine) { return int32_t{engine.live.SongWaits()}; });
}

void LiveSetRecording(int32_t on) {
    Export("LiveSetRecording", [&](CZephSeq& engine) { engine.live.SetRecording(on == 1); });
}

// Keys

int32_t LiveDoKeyAction(int32_t source, int32_t key, int32_t release, int32_t* fileType, char* fileName,
                        int32_t fileNameSize, uint8_t* saveInfo, int32_t saveInfoSize, int32_t* saveInfoLength) {
    return Export("LiveDoKeyAction", [&](CZephSeq& engine) {
        if (source == KeySource::ComputerKeyboard)
            key = engine.live.KeyOfCode(IsKey(key) ? key : LiveSettings::noKeyCode);
        if (release) return engine.live.ReleaseKey(key), 0;

        std::optional<CLiveControl::PresetFile> file;
        const bool changed = engine.live.PressKey(key, file);
        if (!file) return int32_t(changed);
        Put(fileType, file->type);
        CopyText(file->path, fileName, fileNameSize);
        const auto size = int32_t(file->saveInfo.size());
        const bool fits = saveInfo && size <= saveInfoSize;
        if (fits) std::copy(file->saveInfo.begin(), file->saveInfo.end(), saveInfo);
        Put(saveInfoLength, fits ? size : 0);
        return int32_t(changed);
    });
}

void LiveGetKeyAction(int32_t key, int32_t* actionType, int32_t* functionNumber, int32_t* voiceNumber,
                      int32_t* noteNumber, int32_t* chordRoot, int32_t* chordType, int32_t* chordBass, char* midiDown,
                      int32_t midiDownSize, char* midiUp, int32_t midiUpSize, int32_t* presetNumber, int32_t* subMenu,
                      int32_t* autoReturn, char* label, int32_t labelSize, char* name, int32_t nameSize, char* help,
                      int32_t helpSize, int32_t* clipboardType) {
    Export("LiveGetKeyAction", [&](const CZephSeq& engine) {
        for (const auto& [text, size] :
             {std::pair(midiDown, midiDownSize), std::pair(midiUp, midiUpSize), std::pair(label, labelSize),
              std::pair(name, nameSize), std::pair(help, helpSize)})
            CopyText("", text, size);
        if (!IsKey(key)) return;
        const CLiveControl::KeyView view = engine.live.Key(key);
        const CKeyAction& action = view.action;
        Put(actionType, int32_t(action.type));
        Put(functionNumber, action.function);
        Put(voiceNumber, action.voice);
        Put(noteNumber, action.note);
        Put(chordRoot, action.chord.root);
        Put(chordType, action.chord.type);
        Put(chordBass, action.chord.bass);
        Put(presetNumber, action.preset);
        Put(subMenu, action.subMenu);
        CopyText(action.midiDown, midiDown, midiDownSize);
        CopyText(action.midiUp, midiUp, midiUpSize);
        Put(autoReturn, view.autoReturn);
        CopyText(view.names.shortName, label, labelSize);
        CopyText(view.names.name, name, nameSize);
        CopyText(view.names.help, help, helpSize);
        Put(clipboardType, int32_t(view.clipboard));
    });
}

void LiveSetKeyAction(int32_t key, int32_t actionType, int32_t functionNumber, int32_t voiceNumber, int32_t noteNumber,
                      int32_t chordRoot, int32_t chordType, int32_t chordBass, const char* midiDown, const char* midiUp,
                      int32_t presetNumber, int32_t autoReturn, const char* label, const char* description) {
    Export("LiveSetKeyAction", [&](CZephSeq& engine) {
        if (!IsKey(key) || actionType < int32_t(KeyActionType::Function) ||
            actionType > int32_t(KeyActionType::SubMenu))
            return;
        engine.live.SetKey(key,
                           {.type = KeyActionType::Code(actionType),
                            .function = functionNumber,
                            .voice = voiceNumber,
                            .note = noteNumber,
                            .chord = {chordRoot, chordType, chordBass},
                            .midiDown = std::string(View(midiDown)),
                            .midiUp = std::string(View(midiUp)),
                            .preset = presetNumber,
                            .label = std::string(View(label)),
                            .description = std::string(View(description))},
                           autoReturn == 1);
    });
}

void LiveCutKey(int32_t key) {
    Export("LiveCutKey", [&](CZephSeq& engine) {
        if (IsKey(key)) engine.live.CutKey(key);
    });
}

void LivePasteKey(int32_t key) {
    Export("LivePasteKey", [&](CZephSeq& engine) {
        if (IsKey(key)) engine.live.PasteKey(key);
    });
}

void LiveGetPreset(int32_t key, int32_t* fileType, char* filePath, int32_t filePathSize, char* variation,
                   int32_t variationSize, int32_t* tempo, int32_t* voice1, int32_t* voice2, int32_t* voice3,
                   int32_t* voice4, int32_t* transposition, int32_t* drumsMute, int32_t* drumsVolume, int32_t* bassMute,
                   int32_t* bassVolume, int32_t* otherMute, int32_t* otherVolume, int32_t* leftMute,
                   int32_t* leftVolume, int32_t* accompVolume, int32_t* rightVolume, int32_t* reserved,
                   char* lyricsFont, int32_t lyricsFontSize, int32_t* lyricsFontPoints, int32_t* lyricsOption,
                   char* lyricsText, int32_t lyricsTextSize, int32_t* highestChordKey, int32_t* keyboardSplit) {
    Export("LiveGetPreset", [&](const CZephSeq& engine) {
        for (const auto& [text, size] : {std::pair(filePath, filePathSize), std::pair(variation, variationSize),
                                         std::pair(lyricsFont, lyricsFontSize), std::pair(lyricsText, lyricsTextSize)})
            CopyText("", text, size);
        if (!IsKey(key)) return;
        const CPreset preset = engine.live.Preset(key);
        Put(fileType, preset.fileType);
        CopyText(preset.path, filePath, filePathSize);
        CopyText(preset.variation, variation, variationSize);
        PutFields(preset, tempo, voice1, voice2, voice3, voice4, transposition, drumsMute, drumsVolume, bassMute,
                  bassVolume, otherMute, otherVolume, leftMute, leftVolume, accompVolume, rightVolume, reserved);
        CopyText(preset.lyricsFont, lyricsFont, lyricsFontSize);
        Put(lyricsFontPoints, preset.lyricsSize);
        Put(lyricsOption, preset.lyricsOption);
        CopyText(preset.lyrics, lyricsText, lyricsTextSize);
        Put(highestChordKey, preset.highestChordKey);
        Put(keyboardSplit, preset.splitKey + 1);
    });
}

void LiveSetPreset(int32_t key, int32_t fileType, const char* filePath, const uint8_t* saveInfo, int32_t saveInfoSize,
                   const char* variation, int32_t tempo, int32_t voice1, int32_t voice2, int32_t voice3, int32_t voice4,
                   int32_t transposition, int32_t drumsMute, int32_t drumsVolume, int32_t bassMute, int32_t bassVolume,
                   int32_t otherMute, int32_t otherVolume, int32_t leftMute, int32_t leftVolume, int32_t accompVolume,
                   int32_t rightVolume, int32_t reserved, const char* lyricsFont, int32_t lyricsFontPoints,
                   int32_t lyricsOption, const char* lyricsText, int32_t highestChordKey, int32_t keyboardSplit) {
    Export("LiveSetPreset", [&](CZephSeq& engine) {
        if (!IsKey(key)) return;
        CPreset preset{.fileType = fileType,
                       .path = std::string(View(filePath)),
                       .variation = std::string(View(variation)),
                       .lyricsFont = std::string(View(lyricsFont)),
                       .lyricsSize = lyricsFontPoints,
                       .lyricsOption = lyricsOption,
                       .lyrics = std::string(View(lyricsText)),
                       .highestChordKey = highestChordKey,
                       .splitKey = keyboardSplit - 1};
        if (saveInfo && saveInfoSize > 0) preset.saveInfo.assign(saveInfo, saveInfo + saveInfoSize);
        const std::array values{tempo,     voice1,      voice2,       voice3,      voice4,    transposition,
                                drumsMute, drumsVolume, bassMute,     bassVolume,  otherMute, otherVolume,
                                leftMute,  leftVolume,  accompVolume, rightVolume, reserved};
        const auto fields = CPreset::Fields(preset);
        for (size_t i = 0; i < fields.size(); ++i) *fields[i] = values[i];
        engine.live.SetPreset(key, std::move(preset));
    });
}

int32_t GetKeyCode(int32_t slot) {
    return Export("GetKeyCode", [&](const CZephSeq& engine) {
        return IsKey(slot) ? engine.live.KeyCode(slot) : int32_t{LiveSettings::noKeyCode};
    });
}

void SetKeyCode(int32_t slot, int32_t code) {
    Export("SetKeyCode", [&](CZephSeq& engine) {
        if (IsKey(slot) && IsKey(code)) engine.live.SetKeyCode(slot, code);
    });
}

// Multi-voices

int32_t GetVoiceName(int32_t voice, char* text, int32_t textSize) {
    return Export("GetVoiceName",
                  [&](CZephSeq& engine) { return CopyText(engine.live.Melody().VoiceName(voice), text, textSize); });
}

void SetVoiceName(int32_t voice, const char* name) {
    Export("SetVoiceName", [&](CZephSeq& engine) { engine.live.Melody().SetVoiceName(voice, View(name)); });
}

void GetVoiceChannel(int32_t voice, int32_t index, int32_t* handCode, int32_t* octave, int32_t* patch, int32_t* bankMsb,
                     int32_t* bankLsb, int32_t* volume, int32_t* pan, int32_t* reverb, int32_t* chorus,
                     int32_t* modulation, int32_t* midiChannel) {
    Export("GetVoiceChannel", [&](CZephSeq& engine) {
        if (!IsVoiceChannel(voice, index)) return;
        const VoiceChannel channel = engine.live.Melody().Channel(voice, index);
        PutFields(channel, handCode, octave, patch, bankMsb, bankLsb, volume, pan, reverb, chorus, modulation,
                  midiChannel);
    });
}

void SetVoiceChannel(int32_t voice, int32_t index, int32_t handCode, int32_t octave, int32_t patch, int32_t bankMsb,
                     int32_t bankLsb, int32_t volume, int32_t pan, int32_t reverb, int32_t chorus, int32_t modulation,
                     int32_t midiChannel) {
    Export("SetVoiceChannel", [&](CZephSeq& engine) {
        if (IsVoiceChannel(voice, index))
            engine.live.Melody().SetChannel(
                voice, index,
                {handCode, octave, patch, bankMsb, bankLsb, volume, pan, reverb, chorus, modulation, midiChannel});
    });
}

void SetVoice(int32_t voice) {
    Export("SetVoice", [&](CZephSeq& engine) { engine.live.SetVoice(voice); });
}

int32_t LiveGetCurrentVoiceNr(void) {
    return Export("LiveGetCurrentVoiceNr", [](CZephSeq& engine) { return engine.live.Melody().Voice(); });
}

// The active style

void SwitchStyle(int32_t slot) {
    Export("SwitchStyle", [&](CZephSeq& engine) {
        if (engine.EditStyle(slot)) engine.live.SwitchStyle(slot);
    });
}

void StyleSetPart(int32_t part) {
    Export("StyleSetPart", [&](CZephSeq& engine) { engine.live.SelectPart(part); });
}

void SendControlData(void) {
    Export("SendControlData", [](CZephSeq& engine) { engine.live.SendControlData(); });
}

void StyleEditorSetChord(int32_t root, int32_t type, int32_t bass) {
    Export("StyleEditorSetChord", [&](CZephSeq& engine) {
        engine.live.SetAuditionChord(ChordOf(root, type, bass - 1));
        engine.Follow();
        engine.player.ReleaseNotes();
    });
}
