#include "style/wizard/WizardStart.h"

#include <QFileInfo>

#include "pickers/EditDialog.h"
#include "platform/Forms.h"
#include "platform/Messages.h"
#include "shared/engine/Engine.h"
#include "shared/files/FileDialogs.h"
#include "shared/files/Files.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/files/Unsaved.h"
#include "style/wizard/StyleWizard.h"
#include "style/wizard/Template.h"

using namespace GlobalStuff;

namespace {

enum class StyleWizardAction { Cancel, MidiFile, Template, Continue };

class StyleWizardChoice final : public EditDialog {
public:
    StyleWizardChoice() : EditDialog("StyleWizardChoice", "Style Wizard", {379, 168}) {
        Place(optMidiFile, {20, 14, 339, 20});
        Place(optTemplate, {20, 46, 339, 20});
        Place(optContinue, {20, 78, 339, 20});
        PlaceButtons();
        optContinue.setEnabled(!TemplateMidiFile.isEmpty());
        (optContinue.isEnabled() ? optContinue : optMidiFile).SetValueWithoutAction(true);
    }

    StyleWizardAction Ask() {
        if (WindowOrder::Run(*this) != QDialog::Accepted) return StyleWizardAction::Cancel;
        if (optMidiFile.isChecked()) return StyleWizardAction::MidiFile;
        return optTemplate.isChecked() ? StyleWizardAction::Template : StyleWizardAction::Continue;
    }

private:
    bool Apply() override { return true; }

    RadioButtonZeph optMidiFile{"Load a midfile", this};
    RadioButtonZeph optTemplate{"Load a previously saved template", this};
    RadioButtonZeph optContinue{"Continue editing current template", this};
};

bool OpenTemplate() {
    const QString file = AskFileToOpen("Load Template", FileTypes::Template, {});
    return !file.isEmpty() && LoadTemplate(file);
}

/// Without the template's song the one that is open serves. False when there is none either.
bool OpenSongOfTemplate() {
    if (QFileInfo::exists(TemplateMidiFile))
        OpenMidiFile(TemplateMidiFile);
    else
        Tell("MIDI file " + TemplateMidiFile + " does not exist.");
    return !OpenedMidiFile.isEmpty();
}

void RunWizard(StyleWizardAction action) {
    if (action == StyleWizardAction::Cancel) return;
    if (action == StyleWizardAction::MidiFile) {
        if (OpenMidiFile()) ShowStyleWizard(WizardRows::Suggested);
        return;
    }
    if (action == StyleWizardAction::Template && !OpenTemplate()) return;
    if (OpenSongOfTemplate()) ShowStyleWizard(WizardRows::OfTemplate);
}

}  // namespace

void StartStyleWizard() {
    NumberField::EndEdit();
    StopPlayingAndWait();
    if (!MayReplaceStyle() || !MayReplaceSong()) return;
    RunWizard(StyleWizardChoice().Ask());
    Engine(SendControlData)();  // the channels may have the song's instruments by now
}
