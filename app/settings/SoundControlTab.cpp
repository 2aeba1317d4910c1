#include "settings/SoundControlTab.h"

#include "shared/program/Settings.h"

using namespace GlobalStuff;

SoundControlTab::SoundControlTab(QTabWidget& panel) : SettingsTab(panel, "Sound Control") {
    const QString defaultTag =
        "If a style does not contain an initial value for this controller type, then this value will be used.";
    AddLabel(this, "Controller defaults", {40, 44, 180, 22});
    AddLabel(this, "Type 7 (volume):", {40, 76, 170, 22});
    Place(txtCtrlDefault7, {220, 76, 43, 22}, defaultTag);
    AddLabel(this, "Type 91 (reverb):", {40, 108, 170, 22});
    Place(txtCtrlDefault91, {220, 108, 43, 22}, defaultTag);
    AddLabel(this, "Type 1 (modulation):", {320, 44, 150, 22});
    Place(txtCtrlDefault1, {480, 44, 43, 22}, defaultTag);
    AddLabel(this, "Type 10 (pan):", {320, 76, 150, 22});
    Place(txtCtrlDefault10, {480, 76, 43, 22}, defaultTag);
    AddLabel(this, "Type 93 (chorus):", {320, 108, 150, 22});
    Place(txtCtrlDefault93, {480, 108, 43, 22}, defaultTag);
    AddSeparator(148);
    AddLabel(this, "Style loudness correction:", {40, 168, 175, 20});
    Place(popLoudnessCorrection, {220, 168, 130, 20},
          "The thousands of styles that you find on the internet may have a lot of variation in sound volume. To "
          "compensate for this select \"Avarage\". If there is also too many volume difference between channels you "
          "can choose (rather drastic) \"Fixed\". The resulting avarage/fixed volume and velocity can be set below.");
    AddLabel(this, "Volume:", {40, 200, 170, 22});
    Place(txtLoudnessVolume, {220, 200, 43, 22},
          "The resulting avarage/fixed volume of the accompaniment. This is before adjustments to non 100 values "
          "listed in the Live window for accompaniment/bass/drums/other.");
    AddLabel(this, "Velocity:", {320, 200, 150, 22});
    Place(txtLoudnessVelocity, {480, 200, 43, 22},
          "The resulting avarage/fixed note-on velocity of the accompaniment. ");
    AddSeparator(240);
    AddLabel(this, "Harmony velocity:", {40, 260, 170, 22});
    Place(txtHarmonyVelocityPercentage, {220, 260, 43, 22},
          "The note-on velocity of generated harmony notes in melody mulitvoices as percentage of the velocity of the "
          "original\u00A0notes they were generated from.");
    AddLabel(this, "(percentage of original melody velocity)", {275, 260, 300, 22});
    for (NumberField* field : findChildren<NumberField*>()) field->setAlignment(Qt::AlignCenter);

    const Limits midiValue{0, 127, 64};
    Bind(txtCtrlDefault1, ctrlDefault1, midiValue);
    Bind(txtCtrlDefault7, ctrlDefault7, midiValue);
    Bind(txtCtrlDefault10, ctrlDefault10, midiValue);
    Bind(txtCtrlDefault91, ctrlDefault91, midiValue);
    Bind(txtCtrlDefault93, ctrlDefault93, midiValue);
    Bind(popLoudnessCorrection, styleLoudnessCorrection, {"Avarage", "Fixed", "Unchanged"});
    Bind(txtLoudnessVolume, styleLoudnessVolume, midiValue);
    Bind(txtLoudnessVelocity, styleLoudnessVelocity, midiValue);
    Bind(txtHarmonyVelocityPercentage, harmonyPerc, {1, 100});
}

void SoundControlTab::LeaveLoudnessUnchanged() { popLoudnessCorrection.setCurrentText("Unchanged"); }
