#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "live/LiveSettings.h"

/// The live keys: menus with the way through them, presets, the key clipboard, and the computer keys that play them.
/// Keys are numbers 0 to 127 of the current menu.
class KeyMenus {
public:
    KeyMenus();

    /// The voices are not kept here.
    const LiveSettings::Keys& Settings() const { return keys_; }
    void Use(LiveSettings::Keys keys);

    void ChangeSurface(LiveSettings::Surface from, LiveSettings::Surface to) {
        LiveSettings::FitDeliveredKeys(keys_.menus[0], from, to);
    }

    // The current menu

    const CKeyAction& Key(int32_t key) const { return Menu().keys[size_t(key)]; }
    bool ReturnsAutomatically() const { return Menu().autoReturn; }
    void Enter(int32_t menu) { path_.push_back(menu); }
    void Exit();  ///< to the first higher menu that doesn't return automatically

    /// Everything but its sub-menu, which a key of that type keeps.
    void SetKey(int32_t key, CKeyAction action);
    void SetPresetKey(int32_t key, CKeyAction action, CPreset preset);
    void SetSubMenuKey(int32_t key, CKeyAction action, bool autoReturn);  ///< enters the sub-menu
    void Cut(int32_t key);
    void Paste(int32_t key);
    KeyActionType::Code ClipboardType() const { return clipboard_.type; }

    bool AutoReturn(int32_t menu) const { return keys_.menus[size_t(menu)].autoReturn; }

    // Presets of all menus

    int32_t PresetCount() const { return int32_t(keys_.presets.size()); }
    const CPreset& Preset(int32_t preset) const { return keys_.presets[size_t(preset)]; }
    CPreset& Preset(int32_t preset) { return keys_.presets[size_t(preset)]; }

    // Computer keys, by their codes 0 to 127

    int32_t KeyCode(int32_t slot) const { return keys_.codes[size_t(slot)]; }
    void SetKeyCode(int32_t slot, int32_t code);
    int32_t KeyOfCode(int32_t code) const { return keyOfCode_[size_t(code)]; }

private:
    static constexpr int32_t withCodes = 78;  // slots that computer keys play
    static constexpr uint8_t noKey = 127;

    void MapCode(uint8_t code);
    CSubMenu& Menu() { return keys_.menus[size_t(path_.back())]; }
    const CSubMenu& Menu() const { return keys_.menus[size_t(path_.back())]; }

    LiveSettings::Keys keys_;
    std::vector<int32_t> path_{0};  // menus entered, from the top
    CKeyAction clipboard_;
    std::array<uint8_t, 128> keyOfCode_;
};
