#include "live/KeyMenus.h"

#include <utility>

#include "live/LiveFunctions.h"

KeyMenus::KeyMenus() { Use(std::move(*LiveSettings::Default().keys)); }

void KeyMenus::Use(LiveSettings::Keys keys) {
    keys_ = std::move(keys);
    keys_.voices.clear();
    keys_.menus[0].autoReturn = false;
    path_ = {0};
    clipboard_ = {};
    for (uint8_t code = 0; code <= LiveSettings::noKeyCode; ++code) MapCode(code);
}

void KeyMenus::Exit() {
    if (path_.size() > 1) path_.pop_back();
    while (path_.size() > 1 && ReturnsAutomatically()) path_.pop_back();
}

void KeyMenus::SetKey(int32_t key, CKeyAction action) {
    CKeyAction& old = Menu().keys[size_t(key)];
    action.subMenu = old.subMenu;
    old = std::move(action);
}

void KeyMenus::SetPresetKey(int32_t key, CKeyAction action, CPreset preset) {
    action.preset = PresetCount();
    keys_.presets.push_back(std::move(preset));
    SetKey(key, std::move(action));
}

void KeyMenus::SetSubMenuKey(int32_t key, CKeyAction action, bool autoReturn) {
    const bool isNew = Key(key).type != KeyActionType::SubMenu;
    SetKey(key, std::move(action));
    if (isNew) {
        Menu().keys[size_t(key)].subMenu = int32_t(keys_.menus.size());
        CKeyAction& exit = keys_.menus.emplace_back().keys[0];
        exit.type = KeyActionType::Function;
        exit.function = LiveFunctionNumber::ExitMenu;
    }
    const int32_t menu = Key(key).subMenu;
    keys_.menus[size_t(menu)].autoReturn = autoReturn;
    Enter(menu);
}

void KeyMenus::Cut(int32_t key) {
    clipboard_ = Key(key);
    Menu().keys[size_t(key)].type = KeyActionType::None;
}

void KeyMenus::Paste(int32_t key) {
    if (clipboard_.type != KeyActionType::None) Menu().keys[size_t(key)] = clipboard_;
}

void KeyMenus::SetKeyCode(int32_t slot, int32_t code) {
    const uint8_t old = std::exchange(keys_.codes[size_t(slot)], uint8_t(code));
    MapCode(old);
    if (slot < withCodes && code != LiveSettings::noKeyCode) keyOfCode_[size_t(code)] = uint8_t(slot);
}

/// The lowest slot with the code.
void KeyMenus::MapCode(uint8_t code) {
    int32_t slot = 0;
    while (slot < withCodes && keys_.codes[size_t(slot)] != code) ++slot;
    keyOfCode_[code] = slot == withCodes || code == LiveSettings::noKeyCode ? noKey : uint8_t(slot);
}
