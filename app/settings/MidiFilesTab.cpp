#include "settings/SettingsTab.h"
#include "shared/program/Program.h"
#include "shared/program/Settings.h"
#include "zephnumbers.h"

using namespace GlobalStuff;

namespace {

constexpr int32_t separateTracks = 1;  // the type of file that has sub-types
constexpr int32_t keepTracks = 1;      // the sub-type that it begins with

/// The song player makes its files from nothing, so that only their type is left to choose.
bool HasOptions() { return ProductCode != EditionCode::Corvane; }

class MidiFilesTab final : public SettingsTab {
public:
    explicit MidiFilesTab(QTabWidget& panel) : SettingsTab(panel, "MIDI Files") {
        AddLabel(this, "Save MIDI files as type: ", {40, 44, 160, 20});
        Place(popMidiFileType, {204, 44, 440, 20});
        Place(popMidiFileSubType, {204, 76, 440, 20});
        if (HasOptions()) AddSeparator(114);
        Place(optChordsInXf, {40, 134, 300, 20},
              "Chord will be saved in a MIDI file in XF meta events instead of markers. This will ensure that the "
              "chords will be visible on a Yamaha keyboard when the MIDI file is loaded and played on such a "
              "keyboard. ");
        Place(optChordsInMarkers, {40, 164, 300, 20},
              "All data that is specific for this application (chord/style/variation/multivoice etc.) will be saves in "
              "a MIDI file in markers. This ensures that this data will survive loading and saving in another "
              "sequencer.");
        for (RadioButtonZeph* option : {&optChordsInXf, &optChordsInMarkers}) option->setVisible(HasOptions());

        Bind(popMidiFileType, midiFileType, {"0 (All channels in one track)", "1 (Seperate tracks for each channel)"});
        Bind(popMidiFileSubType, midiFileSubType,
             {"One track for each channel", "Maintain tracks from loaded file, place added events in new tracks "});
        Bind([this] { (xfChords == 1 ? optChordsInXf : optChordsInMarkers).SetValueWithoutAction(true); },
             [this] { xfChords = optChordsInXf.isChecked(); });

        On(popMidiFileType, "Preferences.popMidiFileType.Change", [this] {
            popMidiFileSubType.setVisible(HasSubType());
            if (HasSubType()) popMidiFileSubType.setCurrentIndex(keepTracks);
        });
    }

    void Fill() override {
        SettingsTab::Fill();
        popMidiFileSubType.setVisible(HasSubType());
    }

private:
    bool HasSubType() const { return HasOptions() && popMidiFileType.currentIndex() == separateTracks; }

    PopUpMenuZeph popMidiFileType{this}, popMidiFileSubType{this};
    RadioButtonZeph optChordsInXf{"Save chords in XF meta events", this};
    RadioButtonZeph optChordsInMarkers{"Save chords in marker events", this};
};

}  // namespace

SettingsTab* AddMidiFilesTab(QTabWidget& panel) { return new MidiFilesTab(panel); }
