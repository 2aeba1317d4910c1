#include "interface/Preferences.h"

#include <algorithm>

#include "interface/Export.h"

Preferences::LiveControl Preferences::GetLiveControl() const {
    return {live.method,       live.chordChannel,   live.highestChordKey, live.bassChannel + 1, live.split + 1,
            live.programVoice, live.confirmRestart, live.touchVariations, live.surface,         live.surfaceChannel,
            live.activation,   live.buttons,        live.fixation};
}

void Preferences::SetLiveControl(const LiveControl& values) {
    live.method = values[0];
    live.chordChannel = values[1];
    live.highestChordKey = values[2];
    live.bassChannel = values[3] - 1;
    live.split = values[4] - 1;
    live.programVoice = values[5];
    live.confirmRestart = values[6];
    live.touchVariations = values[7] != 0;
    live.surface = values[8];
    live.surfaceChannel = values[9];
    live.activation = values[10];
    live.buttons = values[11];
    live.fixation = values[12];
}

Preferences::Advanced Preferences::GetAdvanced() const {
    const auto& defaults = style.controllers;
    return {defaults[0],      defaults[1],         defaults[2],          defaults[3],
            defaults[4],      style.loudnessMode,  style.loudnessVolume, style.loudnessVelocity,
            files.metaChords, live.harmonyPercent, files.type,           files.subType};
}

void Preferences::SetAdvanced(const Advanced& values) {
    std::copy_n(values.begin(), style.controllers.size(), style.controllers.begin());
    style.loudnessMode = values[5];
    style.loudnessVolume = values[6];
    style.loudnessVelocity = values[7];
    files.metaChords = values[8];
    live.harmonyPercent = values[9];
    files.type = values[10];
    files.subType = values[11];
}

namespace {

template <size_t count>
void Write(const std::array<int32_t, count>& values, const std::array<int32_t*, count>& targets) {
    for (size_t i = 0; i < count; ++i) Put(targets[i], values[i]);
}

void GetTrigger(auto& triggers, int32_t index, int32_t* code, int32_t* context) {
    const bool known = index >= 0 && size_t(index) < triggers.size();
    const MidiTrigger trigger = known ? triggers[size_t(index)].load() : MidiTrigger();
    Write<2>({trigger.code, trigger.context}, {code, context});
}

void SetTrigger(auto& triggers, int32_t index, MidiTrigger trigger) {
    if (index >= 0 && size_t(index) < triggers.size()) triggers[size_t(index)] = trigger;
}

}  // namespace

void GetPrefMidiDevices(int32_t* device, int32_t* compatibility, int32_t* gmMsb, int32_t* gmLsb, int32_t* master,
                        int32_t* masterOpen) {
    Export("GetPrefMidiDevices", [&](const CZephSeq& engine) {
        const auto& [style, live, files, devices] = engine.preferences;
        Write<6>({devices.output, style.compatibility, style.gmMsb, style.gmLsb, devices.master, devices.masterOpen},
                 {device, compatibility, gmMsb, gmLsb, master, masterOpen});
    });
}

void SetPrefMidiDevices(int32_t device, int32_t compatibility, int32_t gmMsb, int32_t gmLsb, int32_t master,
                        int32_t masterOpen) {
    Export("SetPrefMidiDevices", [&](CZephSeq& engine) {
        engine.preferences.devices = {device, master, masterOpen};
        engine.preferences.style.compatibility = compatibility;
        engine.preferences.style.gmMsb = gmMsb;
        engine.preferences.style.gmLsb = gmLsb;
        engine.port.SetClockSource(masterOpen ? master - 1 : -1);
        engine.port.ReopenDestinations();
    });
}

void GetPrefLiveControl(int32_t* method, int32_t* chordChannel, int32_t* highestChordKey, int32_t* bassChannel,
                        int32_t* split, int32_t* programVoice, int32_t* confirmRestart, int32_t* touchVariations,
                        int32_t* surface, int32_t* surfaceChannel, int32_t* activation, int32_t* buttons,
                        int32_t* fixation) {
    Export("GetPrefLiveControl", [&](const CZephSeq& engine) {
        Write(engine.preferences.GetLiveControl(),
              {method, chordChannel, highestChordKey, bassChannel, split, programVoice, confirmRestart, touchVariations,
               surface, surfaceChannel, activation, buttons, fixation});
    });
}

void SetPrefLiveControl(int32_t method, int32_t chordChannel, int32_t highestChordKey, int32_t bassChannel,
                        int32_t split, int32_t programVoice, int32_t confirmRestart, int32_t touchVariations,
                        int32_t surface, int32_t surfaceChannel, int32_t activation, int32_t buttons,
                        int32_t fixation) {
    Export("SetPrefLiveControl", [&](CZephSeq& engine) {
        const LiveSettings::Surface before{engine.preferences.live.surface, engine.preferences.live.buttons};
        engine.preferences.SetLiveControl({method, chordChannel, highestChordKey, bassChannel, split, programVoice,
                                           confirmRestart, touchVariations, surface, surfaceChannel, activation,
                                           buttons, fixation});
        if (before.type != surface || before.buttons != buttons) engine.live.SurfaceChanged(before);
        engine.live.PreferencesChanged();
    });
}

void GetPrefAdvanced(int32_t* ctrl1, int32_t* ctrl7, int32_t* ctrl10, int32_t* ctrl91, int32_t* ctrl93,
                     int32_t* loudnessMode, int32_t* loudnessVolume, int32_t* loudnessVelocity, int32_t* xfChords,
                     int32_t* harmonyPercent, int32_t* fileType, int32_t* fileSubType) {
    Export("GetPrefAdvanced", [&](const CZephSeq& engine) {
        Write(engine.preferences.GetAdvanced(), {ctrl1, ctrl7, ctrl10, ctrl91, ctrl93, loudnessMode, loudnessVolume,
                                                 loudnessVelocity, xfChords, harmonyPercent, fileType, fileSubType});
    });
}

void SetPrefAdvanced(int32_t ctrl1, int32_t ctrl7, int32_t ctrl10, int32_t ctrl91, int32_t ctrl93, int32_t loudnessMode,
                     int32_t loudnessVolume, int32_t loudnessVelocity, int32_t xfChords, int32_t harmonyPercent,
                     int32_t fileType, int32_t fileSubType) {
    Export("SetPrefAdvanced", [&](CZephSeq& engine) {
        engine.preferences.SetAdvanced({ctrl1, ctrl7, ctrl10, ctrl91, ctrl93, loudnessMode, loudnessVolume,
                                        loudnessVelocity, xfChords, harmonyPercent, fileType, fileSubType});
    });
}

void GetPrefSliderControl(int32_t action, int32_t* controllerCode, int32_t* channelCode) {
    Export("GetPrefSliderControl", [&](const CZephSeq& engine) {
        GetTrigger(engine.preferences.live.bindings, action, controllerCode, channelCode);
    });
}

void SetPrefSliderControl(int32_t action, int32_t controllerCode, int32_t channelCode) {
    Export("SetPrefSliderControl", [&](CZephSeq& engine) {
        SetTrigger(engine.preferences.live.bindings, action, {controllerCode, channelCode});
    });
}

void GetPrefFunctionControl(int32_t function, int32_t* triggerCode, int32_t* context) {
    Export("GetPrefFunctionControl", [&](const CZephSeq& engine) {
        GetTrigger(engine.preferences.live.triggers, function, triggerCode, context);
    });
}

void SetPrefFunctionControl(int32_t function, int32_t triggerCode, int32_t context) {
    Export("SetPrefFunctionControl", [&](CZephSeq& engine) {
        SetTrigger(engine.preferences.live.triggers, function, {triggerCode, context});
    });
}
