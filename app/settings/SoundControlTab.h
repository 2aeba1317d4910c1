#pragma once

#include "settings/SettingsTab.h"

/// What styles get for the controllers that they don't set, how loud they play, and how loud harmony notes are.
class SoundControlTab final : public SettingsTab {
public:
    explicit SoundControlTab(QTabWidget& panel);

    /// Chooses "Unchanged" for the loudness of styles.
    void LeaveLoudnessUnchanged();

private:
    NumberField txtCtrlDefault7{this}, txtCtrlDefault91{this};
    NumberField txtCtrlDefault1{this}, txtCtrlDefault10{this}, txtCtrlDefault93{this};
    PopUpMenuZeph popLoudnessCorrection{this};
    NumberField txtLoudnessVolume{this}, txtLoudnessVelocity{this};
    NumberField txtHarmonyVelocityPercentage{this};
};
