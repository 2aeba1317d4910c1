// The dialogs that take a variation, or one of its tracks, from another style file.

#include "pickers/EditDialog.h"
#include "platform/Forms.h"
#include "shared/engine/Engine.h"
#include "shared/files/Files.h"
#include "shared/files/Paths.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/Channels.h"
#include "shared/music/StyleTracks.h"
#include "shared/music/Texts.h"
#include "shared/play/Edits.h"
#include "shared/program/Command.h"
#include "style/editor/StyleEditor.h"
#include "style/editor/StyleNames.h"
#include "style/editor/StylePlay.h"

using namespace GlobalStuff;

namespace {

/// Lists the variations of the style in the import slot and lets the user listen to them.
class ImportDialog : public EditDialog {
public:
    ImportDialog(const char* name, const QString& title, QSize size) : EditDialog(name, title, size) {
        AddLabel(this, "Variation:", {20, 20, 70, 22});
        Place(PopPart, {92, 20, 170, 22}, "Select a variation in this style.");
        PopPart.SetRowsNoAction(PartNames(StyleSlot::Import));
        optToControl.SetValueWithoutAction(true);
        On(btnPlay, "LoadPart.btnPlay.Action", [this] { PlayOrStop(); });
    }

    void done(int result) override {
        StopPlayingAndWait();
        EditDialog::done(result);
    }

protected:
    static constexpr char playHelp[] = "Play the selected track in the selected variation. ";

    /// Copies into the edited style, which is the current one again by now. False when that was refused.
    virtual bool Import(ImportAction::Code action) = 0;

    /// 0 when the style has no variation.
    int32_t SourcePart() const { return PopPart.currentIndex() + 1; }

    PopUpMenuZeph PopPart{this};
    PushButton btnPlay{"Play", this};
    RadioButtonZeph optToControl{"Copy initial controllers to initial controllers", this};
    RadioButtonZeph optToVariation{"Copy initial controllers to variation eventlist", this};
    RadioButtonZeph optNo{"Don't copy initial controllers", this};

private:
    bool Apply() final {
        StopPlayingAndWait();
        if (SourcePart() < 1) return true;
        if (optNo.isChecked()) return Import(ImportAction::NoControllers);
        return Import(optToControl.isChecked() ? ImportAction::ToControlArea : ImportAction::ToVariation);
    }

    void PlayOrStop() {
        if (JustStopped() || SourcePart() < 1) return;
        if (btnPlay.Caption() == "Stop") return StopPlayingAndWait();
        Engine(StyleSimplifyPrepare)(StyleSlot::Import, false);  // so that a mute means a track
        const Audition audition{.part = SourcePart(),
                                .showTime = [](const QString& time) { StyleEditor::Window()->ShowTime(time); },
                                .ended = [this] { btnPlay.SetCaption("Play"); }};
        if (PlayVariationOf(StyleSlot::Import, audition)) btnPlay.SetCaption("Stop");
    }
};

class LoadPart final : public ImportDialog {
public:
    LoadPart() : ImportDialog("LoadPart", "Load style variation", {400, 262}) {
        Place(btnPlay, {282, 20, 80, 22}, playHelp);
        Place(optToControl, {20, 66, 370, 20},
              "The instrument setting in this imported style will be applied to all the variations in the edited "
              "style.");
        Place(optToVariation, {20, 96, 370, 20},
              "Place the instrument settings of the imported style (in the control area) at the start of the eventlist "
              "of this variation (before the notes). At the same time the instument settings in the current style are "
              "placed in all the other variations. The control area will be cleared. This way you create a style with "
              "different instrument settings for each variation instead of fixed instrument settings for all "
              "variations.");
        Place(optNo, {20, 126, 370, 20},
              "Do not copy the style-wide instrument settings, the orginal settings in the style will apply to this "
              "imported variation.");
        Place(chkCopyTempo, {20, 170, 370, 20},
              "Copy the tempo of the imported style to the variation eventlist.  At the same time the tempo of the "
              "current style will be placed in all the other variations. If unchecked the variation will be played in "
              "the tempo of the modified style.");
        PlaceButtons();
        optNo.setText("Don't copy initial controllers (instrument settings)");
        UnmuteAll();
        AllNotesOff();
    }

private:
    bool Import(ImportAction::Code action) override {
        const int32_t part = EditedPart.PartNr;
        return EditStyle("Import (Variation " + PartName(CurrentStyleId, part) + ')', [&] {
            Engine(StyleImportPart)(CurrentStyleId, SourcePart(), part, action, chkCopyTempo.isChecked());
        });
    }

    CCheckBox chkCopyTempo{"Copy tempo to variation eventlist", this};
};

class LoadTrack final : public ImportDialog {
public:
    LoadTrack() : ImportDialog("LoadTrack", "Load style track", {382, 376}) {
        AddLabel(this, "Track:", {20, 56, 70, 22});
        Place(PopTrack, {92, 56, 170, 22}, "Select a track in this variation.");
        Place(btnPlay, {282, 56, 80, 22}, playHelp);
        Place(optToControl, {20, 106, 350, 20},
              "The track instrument setting in this imported style will be applied to the corresponding tracks in all "
              "the variations in the edited style.");
        Place(optToVariation, {20, 136, 350, 20},
              "Place the track instrument settings of this imported style at the start of the eventlist of this "
              "variation. ");
        Place(optNo, {20, 166, 350, 20},
              "Do not copy the style-wide instrument settings, the orginal track instrument settings in the style will "
              "apply to this imported track.");
        Place(chkCopySettings, {20, 216, 350, 20},
              "Copy the track settings in the imported style to the edited style.");
        Place(chkClearTrack, {20, 246, 350, 20},
              "Remove any existing MIDI events from the track of the edited style before copying the events of the "
              "imported style.");
        Place(chkFillToLength, {20, 276, 350, 20},
              "If there are more bars in the imported track than in the variation where it is placed, then repeat the "
              "track events to fill the gap. ");
        TabLast({&btnPlay, &optToControl, &optToVariation, &optNo, &chkCopySettings, &chkClearTrack, &chkFillToLength});
        PlaceButtons();
        for (CCheckBox* box : {&chkCopySettings, &chkClearTrack, &chkFillToLength}) box->SetValueNoAction(true);
        ListTracks();

        On(PopPart, "LoadTrack.PopPart.Change", [this] { ListTracks(); });
        On(PopTrack, "LoadTrack.PopTrack.Change", [this] { Solo(); });
    }

private:
    void ListTracks() {
        if (SourcePart() < 1) return;
        QStringList rows;
        for (int32_t number = 0; number < 16; ++number) {
            CTrack track;
            track.GetTrack(StyleSlot::Import, SourcePart(), number);
            rows << QString::number(number + 1) + '.' + Decode(track.Name);
        }
        PopTrack.SetRowsNoAction(rows, MidiChannel::Drums);
        Solo();
    }

    void Solo() {
        for (int32_t track = 0; track < 16; ++track) Engine(SetChannelMute)(track, track != PopTrack.currentIndex());
        AllNotesOff();
    }

    bool Import(ImportAction::Code action) override {
        const int32_t part = EditedPart.PartNr, row = EditedPart.TrackNr;
        const int32_t present = SettingsOfRow(row).DestChan, channel = present < 0 ? row : present;
        const QByteArray name =
            "Import (Variation " + PartName(CurrentStyleId, part) + ", Track " + QByteArray::number(row + 1) + ')';
        return EditStyle(name, [&] {
            const int32_t track = TrackOfRow(part, row);
            Engine(StyleImportTrack)(CurrentStyleId, SourcePart(), PopTrack.currentIndex(), part, track, action,
                                     chkCopySettings.isChecked(), chkClearTrack.isChecked(),
                                     chkFillToLength.isChecked());
            // The settings that came along would send the track to the channel of its number.
            Engine(StyleTrackUpdate)(CurrentStyleId, part, track, TrackFieldCode::Channel, channel, UpdateScope::Part,
                                     "");
        });
    }

    PopUpMenuZeph PopTrack{this};
    CCheckBox chkCopySettings{"Copy track settings", this};
    CCheckBox chkClearTrack{"Clear track first", this};
    CCheckBox chkFillToLength{"Fill to length", this};
};

/// Asks for a style and loads it into the import slot.
bool LoadSource() {
    StopPlayingAndWait();
    const QString file = AskFileToOpen("Select a style file", FileTypes::StyleFiles, InitialStyleFolder);
    if (file.isEmpty()) return false;
    InitialStyleFolder = FolderPath(file);
    int32_t slot = StyleSlot::Import;
    return LoadStyle(file, slot, -1, -1, file);
}

void ImportVariation() {
    if (HasVariation() && LoadSource()) RunEdit<LoadPart>();
}

void ImportTrack() {
    if (HasVariation() && MayEditEvents(EditedPart.TrackNr) && LoadSource()) RunEdit<LoadTrack>();
}

const Command variationImport("VariationImport", ImportVariation, WindowId::StyleEditor);
const Command trackImport("TrackImport", ImportTrack, WindowId::StyleEditor);

}  // namespace
