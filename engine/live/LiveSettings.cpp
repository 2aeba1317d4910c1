#include "live/LiveSettings.h"

#include <algorithm>

namespace {

constexpr int32_t endOfMenu = 9999;

// A menu can hold itself, and pasted keys can open one menu many times over: both would make a file without end.
constexpr size_t mostMenus = 2000;

class MenuWriter {
public:
    MenuWriter(CFileWriter& file, const LiveSettings::Keys& keys) : file_(file), keys_(keys) {}

    void Write(int32_t number) {
        const CSubMenu& menu = keys_.menus[size_t(number)];
        way_.push_back(number);
        ++written_;
        file_.Number(menu.autoReturn);
        for (int32_t key = 0; key < int32_t(menu.keys.size()); ++key) WriteKey(key, menu.keys[size_t(key)]);
        file_.Number(endOfMenu);
        way_.pop_back();
    }

private:
    void WriteKey(int32_t key, const CKeyAction& action) {
        if (action.type == KeyActionType::None) return;
        if (action.type == KeyActionType::SubMenu && written_ == mostMenus) return;
        file_.Number(int32_t(action.type));
        file_.Number(key);
        if (action.type >= KeyActionType::Midi) {
            file_.Text(action.label);
            file_.Text(action.description);
        }
        switch (action.type) {
            case KeyActionType::None:
                break;
            case KeyActionType::Function:
                file_.Number(action.function);
                break;
            case KeyActionType::Voice:
                file_.Number(action.voice);
                break;
            case KeyActionType::Chord:
                for (const int32_t number : {action.chord.root, action.chord.type, action.chord.bass})
                    file_.Number(number);
                break;
            case KeyActionType::Note:
                file_.Number(action.note);
                break;
            case KeyActionType::Midi:
                file_.Text(action.midiDown);
                file_.Text(action.midiUp);
                break;
            case KeyActionType::Preset:
                WritePreset(keys_.presets[size_t(action.preset)]);
                break;
            case KeyActionType::SubMenu:
                WriteSubMenu(action.subMenu);
                break;
        }
    }

    void WritePreset(const CPreset& preset) {
        file_.Number(preset.fileType);
        file_.Text(preset.path);
        file_.Block(preset.saveInfo);
        file_.Text(preset.variation);
        for (const int32_t* number : CPreset::Fields(preset)) file_.Number(*number);
        file_.Text(preset.lyricsFont);
        file_.Number(preset.lyricsSize);
        file_.Number(preset.lyricsOption);
        file_.Text(preset.lyrics);
        file_.Number(preset.highestChordKey);
        file_.Number(preset.splitKey);
    }

    /// A menu on the way here is named by the levels up to it.
    void WriteSubMenu(int32_t number) {
        const auto above = std::find(way_.begin(), way_.end(), number);
        if (above == way_.end()) return Write(number);
        file_.Number(int32_t(above - way_.end()));
    }

    CFileWriter& file_;
    const LiveSettings::Keys& keys_;
    std::vector<int32_t> way_;
    size_t written_ = 0;
};

class MenuReader {
public:
    MenuReader(CFileBuffer& file, LiveSettings::Keys& keys) : file_(file), keys_(keys) {}

    /// The menu's number; -1 when the file is damaged.
    int32_t Read() {
        const int32_t flag = file_.Number();
        if (flag < 0) return size_t(-flag) <= way_.size() ? way_[way_.size() - size_t(-flag)] : -1;
        if (!file_.Ok() || keys_.menus.size() == mostMenus) return -1;
        const auto number = int32_t(keys_.menus.size());
        way_.push_back(number);
        keys_.menus.emplace_back().autoReturn = flag != 0;
        for (int32_t type = file_.Number(); type != endOfMenu; type = file_.Number()) {
            const int32_t key = file_.Number();
            if (type < KeyActionType::Function || type > KeyActionType::SubMenu || key < 0 || key > 127) return -1;
            CKeyAction action;  // not in its place yet, which moves when menus are added
            if (!ReadKey(KeyActionType::Code(type), action)) return -1;
            keys_.menus[size_t(number)].keys[size_t(key)] = std::move(action);
        }
        way_.pop_back();
        return number;
    }

private:
    bool ReadKey(KeyActionType::Code type, CKeyAction& action) {
        action.type = type;
        if (type >= KeyActionType::Midi) {
            action.label = file_.Text();
            action.description = file_.Text();
        }
        switch (type) {
            case KeyActionType::None:
                break;
            case KeyActionType::Function:
                action.function = file_.Number();
                break;
            case KeyActionType::Voice:
                action.voice = file_.Number();
                break;
            case KeyActionType::Chord:
                for (int32_t* number : {&action.chord.root, &action.chord.type, &action.chord.bass})
                    *number = file_.Number();
                break;
            case KeyActionType::Note:
                action.note = file_.Number();
                break;
            case KeyActionType::Midi:
                action.midiDown = file_.Text();
                action.midiUp = file_.Text();
                break;
            case KeyActionType::Preset:
                action.preset = int32_t(keys_.presets.size());
                ReadPreset(keys_.presets.emplace_back());
                break;
            case KeyActionType::SubMenu:
                action.subMenu = Read();
                break;
        }
        return file_.Ok() && action.subMenu >= 0;
    }

    void ReadPreset(CPreset& preset) {
        preset.fileType = file_.Number();
        preset.path = file_.Text();
        const auto info = file_.Block();
        preset.saveInfo.assign(info.begin(), info.end());
        preset.variation = file_.Text();
        for (int32_t* number : CPreset::Fields(preset)) *number = file_.Number();
        preset.lyricsFont = file_.Text();
        preset.lyricsSize = file_.Number();
        preset.lyricsOption = file_.Number();
        preset.lyrics = file_.Text();
        preset.highestChordKey = file_.Number();
        preset.splitKey = file_.Number();
    }

    CFileBuffer& file_;
    LiveSettings::Keys& keys_;
    std::vector<int32_t> way_;
};

/// The volumes and voices in the order of the file.
auto Numbers(auto& settings) {
    auto& volumes = settings.volumes;
    auto& voices = settings.presetVoices;
    return std::array{
        &settings.voice,        &voices[0],     &voices[1],    &voices[2],     &voices[3],       &volumes.melody,
        &volumes.accompaniment, &volumes.drums, &volumes.bass, &volumes.other, &volumes.leftHand};
}

std::optional<LiveSettings::Keys> ReadKeys(CFileBuffer& file) {
    LiveSettings::Keys keys;
    for (uint8_t& code : keys.codes) code = uint8_t(std::clamp(file.Number(), 0, int32_t(LiveSettings::noKeyCode)));
    if (MenuReader(file, keys).Read() != 0) return {};
    for (int32_t i = 0; i < LiveSettings::voiceCount && file.Ok(); ++i) {
        CMultiVoice& voice = keys.voices.emplace_back();
        voice.name = file.Text();
        for (VoiceChannel& channel : voice.channels)
            for (int32_t* number : VoiceChannel::Fields(channel)) *number = file.Number();
    }
    return keys;
}

}  // namespace

void LiveSettings::Write(CFileWriter& file) const {
    for (const int32_t* number : Numbers(*this)) file.Number(*number);
    file.Number(keys.has_value());
    if (!keys) return;
    for (const uint8_t code : keys->codes) file.Number(code);
    MenuWriter(file, *keys).Write(0);
    for (const CMultiVoice& voice : keys->voices) {
        file.Text(voice.name);
        for (const VoiceChannel& channel : voice.channels)
            for (const int32_t* number : VoiceChannel::Fields(channel)) file.Number(*number);
    }
}

std::optional<LiveSettings> LiveSettings::Read(CFileBuffer& file) {
    LiveSettings settings;
    for (int32_t* number : Numbers(settings)) *number = file.Number();
    if (file.Number() != 0) {
        settings.keys = ReadKeys(file);
        if (!settings.keys) return {};
    }
    if (!file.Ok()) return {};
    return settings;
}

std::string Limited(std::string_view text, size_t bytes) {
    if (text.size() <= bytes) return std::string(text);
    while (bytes && (uint8_t(text[bytes]) & 0xC0) == 0x80) --bytes;
    return std::string(text.substr(0, bytes));
}
