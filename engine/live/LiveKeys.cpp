#include <algorithm>
#include <mutex>
#include <utility>

#include "live/LiveControl.h"
#include "live/LiveFunctions.h"
#include "play/Clock.h"

// The live keys: what CLiveControl does when one is pressed, and how it shows and stores their actions.

namespace {

constexpr int32_t noteVelocity = 100;
constexpr std::string_view voiceHelp = "Select this multivoice as defined in the Multivoice Definition Window";

// Bytes of texts, so that no caller's buffer cuts them
constexpr size_t longText = 511, description = 1023, path = 4095, shortText = 79, lyrics = 9999, saveInfo = 4000;

}  // namespace

// Pressing

bool CLiveControl::PressKey(int32_t key, std::optional<PresetFile>& file) {
    FollowStyles();
    std::unique_lock lock(state_.lock);
    const bool exists = key >= 0 && key < 128;
    const CKeyAction action = exists ? menus_.Key(key) : CKeyAction();
    if (exists) EndHeld(heldKeys_[size_t(key)]);
    bool changed = false;
    switch (action.type) {
        case KeyActionType::None:
            break;
        case KeyActionType::Function:
            heldKeys_[size_t(key)].function = action.function;
            changed = Do(action.function, Press::Down);
            break;
        case KeyActionType::Voice:
            SelectVoice(action.voice);
            break;
        case KeyActionType::Chord:
            player_.SetChord(action.chord);
            break;
        case KeyActionType::Note:
            heldKeys_[size_t(key)].note = action.note & 127;
            melody_.NoteOn(CMelody::Hand::Right, action.note & 127, noteVelocity);
            break;
        case KeyActionType::Midi:
            parts_.port.SendMidiData(action.midiDown);
            break;
        case KeyActionType::Preset:
            lock.unlock();
            StopSong();
            lock.lock();
            file = PressPreset(action.preset);
            changed = true;
            break;
        case KeyActionType::SubMenu:
            menus_.Enter(action.subMenu);
            return true;
    }
    if (!menus_.ReturnsAutomatically()) return changed;
    menus_.Exit();
    return true;
}

void CLiveControl::ReleaseKey(int32_t key) {
    if (key < 0 || key > 127) return;
    const std::lock_guard lock(state_.lock);
    if (EndHeld(heldKeys_[size_t(key)])) return;
    const CKeyAction& action = menus_.Key(key);
    if (action.type == KeyActionType::Midi) parts_.port.SendMidiData(action.midiUp);
}

/// False when the key's press began nothing that lasts.
bool CLiveControl::EndHeld(HeldKey& held) {
    const auto [note, function] = std::exchange(held, {});
    if (note >= 0) melody_.NoteOff(CMelody::Hand::Right, note);
    if (function >= 0) Do(function, Press::Up);
    return note >= 0 || function >= 0;
}

/// A preset's file takes the place of a song that plays. Without the lock.
void CLiveControl::StopSong() {
    {
        const std::lock_guard lock(state_.lock);
        if (state_.fileType == LiveFileType::Style || player_.IsRunning()) return;
    }
    parts_.transport.RequestStop();
    while (parts_.transport.IsPlaying()) Clock::SleepUntil(Clock::Now() + 10'000'000);
}

CLiveControl::PresetFile CLiveControl::PressPreset(int32_t number) {
    const CPreset& preset = menus_.Preset(number);
    const bool afterSong = state_.fileType != LiveFileType::Style;
    UseFileType(preset.fileType);
    state_.lyrics.font = preset.lyricsFont;
    state_.lyrics.size = preset.lyricsSize;
    state_.lyrics.option = preset.lyricsOption;
    state_.lyrics.text = preset.lyrics;
    if (afterSong && preset.fileType == LiveFileType::Style && !player_.IsRunning()) {
        EndFades();
        player_.SendControlData();
    }
    if (preset.fileType == LiveFileType::Style && preset.path.empty()) {
        Apply(preset);
    } else if (preset.fileType == LiveFileType::Style) {
        waitingPresets_.push_back(number);
    }
    return {preset.fileType, preset.path, preset.saveInfo};
}

void CLiveControl::Apply(const CPreset& preset) {
    const auto set = [](int32_t value, int32_t& target, int32_t least, int32_t most) {
        if (CPreset::IsSet(value)) target = std::clamp(value, least, most);
    };
    const auto setVolume = [&](int32_t value, int32_t& volume) { set(value, volume, 0, 200); };
    const auto setGroup = [&](int32_t value, int32_t off, int32_t& volume, bool& isOff) {
        if (CPreset::IsSet(value)) isOff = off == 1;
        setVolume(value, volume);
    };
    if (const LiveStyle* style = player_.Style())
        if (const int32_t part = style->style->PartNamed(preset.variation); part > 0) player_.SelectPart(part);
    if (CPreset::IsSet(preset.tempo) && !state_.tempoBlocked) ChangeTempo(preset.tempo);
    for (size_t i = 0; i < preset.voices.size(); ++i)
        if (CMelody::HasVoice(preset.voices[i])) state_.presetVoices[i] = preset.voices[i];
    SelectVoice(preset.voices[0]);
    if (CPreset::IsSet(preset.transposition)) state_.transposition = preset.transposition;

    LiveVolumes& volumes = state_.volumes;
    setGroup(preset.drumsVolume, preset.drumsOff, volumes.drums, state_.drumsOff);
    setGroup(preset.bassVolume, preset.bassOff, volumes.bass, state_.bassOff);
    setGroup(preset.otherVolume, preset.otherOff, volumes.other, state_.otherOff);
    setGroup(preset.leftVolume, preset.leftOff, volumes.leftHand, state_.leftOff);
    setVolume(preset.accompanimentVolume, volumes.accompaniment);
    setVolume(preset.melodyVolume, volumes.melody);
    if (state_.leftOff) melody_.EndNotes(CMelody::Hand::Left);
    if (CPreset::IsSet(preset.highestChordKey))
        preferences_.highestChordKey = std::clamp(preset.highestChordKey, 0, 127);
    if (CPreset::IsSet(preset.splitKey)) preferences_.split = std::clamp(preset.splitKey, -1, 127);
    VolumesChanged();
}

// Showing and storing

CLiveControl::FunctionNames CLiveControl::NamesOf(int32_t function) const {
    if (function >= LiveFunctionNumber::FirstMultiVoice && function < 2 * LiveFunctionNumber::FirstMultiVoice) {
        const std::string name = melody_.VoiceName(function - LiveFunctionNumber::FirstMultiVoice);
        return {name, name, std::string(voiceHelp)};
    }
    const FunctionTexts& texts = TextsOf(function);
    return {std::string(texts.shortName), std::string(texts.name), std::string(texts.help)};
}

CLiveControl::KeyView CLiveControl::Key(int32_t key) const {
    const std::lock_guard lock(state_.lock);
    KeyView view{.action = menus_.Key(key), .clipboard = menus_.ClipboardType()};
    const CKeyAction& action = view.action;
    view.autoReturn = menus_.AutoReturn(action.subMenu);
    std::string label;
    switch (action.type) {
        case KeyActionType::None:
            return view;
        case KeyActionType::Function:
            view.names = NamesOf(action.function);
            if (action.function >= LiveFunctionNumber::PresetVoice1 &&
                action.function <= LiveFunctionNumber::PresetVoice4)
                view.names.shortName =
                    melody_.VoiceName(state_.presetVoices[size_t(action.function - LiveFunctionNumber::PresetVoice1)]);
            return view;
        case KeyActionType::Voice:
            label = melody_.VoiceName(action.voice);
            break;
        case KeyActionType::Chord:
            label = action.chord.Name();
            break;
        case KeyActionType::Note:
            label = NoteName(action.note);
            break;
        case KeyActionType::Midi:
        case KeyActionType::Preset:
        case KeyActionType::SubMenu:
            view.names = {action.label, "", action.description};
            return view;
    }
    view.names = {label, label, ""};
    return view;
}

void CLiveControl::SetKey(int32_t key, CKeyAction action, bool autoReturn) {
    for (std::string* text : {&action.label, &action.midiDown, &action.midiUp}) *text = Limited(*text, longText);
    action.description = Limited(action.description, description);
    const std::lock_guard lock(state_.lock);
    if (action.type == KeyActionType::Preset) {
        menus_.SetPresetKey(key, std::move(action), PresentSettings());
    } else if (action.type == KeyActionType::SubMenu) {
        menus_.SetSubMenuKey(key, std::move(action), autoReturn);
    } else {
        menus_.SetKey(key, std::move(action));
    }
}

void CLiveControl::CutKey(int32_t key) {
    const std::lock_guard lock(state_.lock);
    menus_.Cut(key);
}

void CLiveControl::PasteKey(int32_t key) {
    const std::lock_guard lock(state_.lock);
    menus_.Paste(key);
}

CPreset CLiveControl::PresentSettings() const {
    CPreset preset;
    if (const LiveStyle* style = player_.Style()) {
        preset.path = style->path;
        preset.variation = style->style->Part(player_.Parts().Part()).name;
    }
    preset.tempo = parts_.transport.Tempo();
    preset.voices = {melody_.Voice(), -1, -1, -1};
    preset.transposition = state_.transposition;
    preset.drumsOff = state_.drumsOff;
    preset.drumsVolume = state_.volumes.drums;
    preset.bassOff = state_.bassOff;
    preset.bassVolume = state_.volumes.bass;
    preset.otherOff = state_.otherOff;
    preset.otherVolume = state_.volumes.other;
    preset.leftOff = state_.leftOff;
    preset.leftVolume = state_.volumes.leftHand;
    preset.accompanimentVolume = state_.volumes.accompaniment;
    preset.melodyVolume = state_.volumes.melody;
    return preset;
}

CPreset CLiveControl::Preset(int32_t key) const {
    const std::lock_guard lock(state_.lock);
    const CKeyAction& action = menus_.Key(key);
    if (action.type == KeyActionType::Preset) return menus_.Preset(action.preset);

    CPreset preset = PresentSettings();  // offered, with most of it left out
    preset.variation = '*' + preset.variation;
    std::copy(state_.presetVoices.begin() + 1, state_.presetVoices.end(), preset.voices.begin() + 1);
    preset.highestChordKey = preferences_.highestChordKey;
    preset.splitKey = preferences_.split;
    for (int32_t* value :
         {&preset.voices[1], &preset.voices[2], &preset.voices[3], &preset.transposition, &preset.drumsVolume,
          &preset.bassVolume, &preset.otherVolume, &preset.leftVolume, &preset.accompanimentVolume,
          &preset.melodyVolume, &preset.highestChordKey, &preset.splitKey})
        *value -= CPreset::unset;
    preset.lyricsFont = "Monaco";
    preset.lyricsSize = 15;
    preset.lyricsOption = 1;
    return preset;
}

void CLiveControl::SetPreset(int32_t key, CPreset preset) {
    preset.path = Limited(preset.path, path);
    preset.variation = Limited(preset.variation, shortText);
    preset.lyricsFont = Limited(preset.lyricsFont, shortText);
    preset.lyrics = Limited(preset.lyrics, lyrics);
    if (preset.saveInfo.size() > saveInfo) preset.saveInfo.clear();  // a part of it would be of no use
    const std::lock_guard lock(state_.lock);
    const CKeyAction& action = menus_.Key(key);
    if (action.type == KeyActionType::Preset) menus_.Preset(action.preset) = std::move(preset);
}

int32_t CLiveControl::KeyCode(int32_t slot) const {
    const std::lock_guard lock(state_.lock);
    return menus_.KeyCode(slot);
}

void CLiveControl::SetKeyCode(int32_t slot, int32_t code) {
    const std::lock_guard lock(state_.lock);
    menus_.SetKeyCode(slot, code);
}

int32_t CLiveControl::KeyOfCode(int32_t code) const {
    const std::lock_guard lock(state_.lock);
    return menus_.KeyOfCode(code);
}

int32_t CLiveControl::PresetCount() const {
    const std::lock_guard lock(state_.lock);
    return menus_.PresetCount();
}

std::string CLiveControl::PresetPath(int32_t preset) const {
    const std::lock_guard lock(state_.lock);
    return menus_.Preset(preset).path;
}

void CLiveControl::SetPresetSaveInfo(int32_t preset, std::vector<uint8_t> info) {
    const std::lock_guard lock(state_.lock);
    menus_.Preset(preset).saveInfo = std::move(info);
}
