#include "mirandol/GeneratorDialogs.h"

#include <QFrame>
#include <algorithm>
#include <functional>
#include <limits>

#include "mirandol/Generators.h"
#include "pickers/PatchName.h"
#include "platform/ClickLabel.h"
#include "platform/Dialog.h"
#include "platform/Forms.h"
#include "platform/WindowOrder.h"
#include "shared/engine/Engine.h"
#include "shared/music/Instruments.h"

using namespace GlobalStuff;

namespace {

constexpr QColor ground(0xE4, 0xE4, 0xE4);

/// The engine copes with any number.
int32_t NumberIn(NumberField& field) { return field.Corrected(std::numeric_limits<int32_t>::min()); }

/// The three rows that both dialogs have.
struct FrequencyRows {
    FrequencyRows(QWidget* dialog, int top, int width)
        : popBarFrequency(dialog), popBeatFrequency(dialog), popTickFrequency(dialog) {
        AddLabel(dialog, "Generated at bar:", {20, top, 124, 20});
        AddLabel(dialog, "Generated at beat:", {20, top + 32, 124, 20});
        AddLabel(dialog, "Generated at tick:", {20, top + 64, 124, 20});
        Place(popBarFrequency, {149, top, width, 20});
        Place(popBeatFrequency, {149, top + 32, width, 20});
        Place(popTickFrequency, {149, top + 64, width, 20});
    }

    void Show(const Frequencies& shown) {
        const QStringList levels{"0 (0%)",  "1 (3%)",  "2 (8%)",  "3 (20%)", "4 (50%)",
                                 "5 (80%)", "6 (92%)", "7 (97%)", "8 (100%)"};
        popBarFrequency.SetRowsNoAction(levels, shown.bar);
        popBeatFrequency.SetRowsNoAction(levels, shown.beat);
        popTickFrequency.SetRowsNoAction(levels, shown.tick);
    }

    Frequencies Read() const {
        return {popBarFrequency.currentIndex(), popBeatFrequency.currentIndex(), popTickFrequency.currentIndex()};
    }

    PopUpMenuZeph popBarFrequency, popBeatFrequency, popTickFrequency;
};

/// Runs the work after each change in one of the dialog's pop-ups and fields.
void OnEveryChange(QWidget& dialog, const char* place, const std::function<void()>& work) {
    for (auto* popUp : dialog.findChildren<PopUpMenuZeph*>()) On(*popUp, place, work);
    for (auto* field : dialog.findChildren<NumberField*>()) {
        field->setAlignment(Qt::AlignCenter);
        On(*field, place, work);
    }
}

class MirandolEditInstr final : public Dialog {
public:
    /// Closing the dialog keeps the changes that have been heard, so Cancel has a result of its own.
    enum Result { Cancelled = Accepted + 1, Deleted };

    MirandolEditInstr(const NoteDefinition& definition, QWidget* window);
    NoteDefinition Read();

    std::function<void()> Changed = [] {};

private:
    void Show(const NoteDefinition& definition);
    void ShowVoice();
    void UpdateDefinitions();
    void ChoosePatch();

    ClickLabel lblVoice{this};
    NumberField txtPatch{this}, txtMsb{this}, txtLsb{this};
    PopUpMenuZeph popType{this}, popSubtype{this};
    FrequencyRows frequencies_{this, 130, 80};
    PopUpMenuZeph popLowestNote{this}, popHighestNote{this};
    NumberField txtVolume{this}, txtVelocity{this};
    PushButton btnOK{"OK", this}, btnCancel{"Cancel", this}, btnDelete{"Delete", this};
};

MirandolEditInstr::MirandolEditInstr(const NoteDefinition& definition, QWidget* window)
    : Dialog("Note generator definitions", {401, 405}, window) {
    setWindowFlag(Qt::WindowCloseButtonHint);
    SetGround(*this, ground);
    AddLabel(this, "Instrument:", {20, 34, 124, 20});
    AddLabel(this, "patch", {276, 14, 33, 20}, Qt::AlignHCenter);
    AddLabel(this, "msb", {312, 14, 33, 20}, Qt::AlignHCenter);
    AddLabel(this, "lsb", {348, 14, 33, 20}, Qt::AlignHCenter);
    AddLabel(this, "Type:", {20, 66, 124, 20});
    AddLabel(this, "Subtype:", {20, 98, 124, 20});
    AddLabel(this, "Lowest note:", {20, 226, 124, 20});
    AddLabel(this, "Highest note:", {20, 258, 124, 20});
    AddLabel(this, "Volume:", {20, 290, 124, 20});
    AddLabel(this, "Velocity:", {20, 322, 124, 20});
    Place(lblVoice, {149, 34, 124, 20});
    Place(txtPatch, {276, 34, 33, 20});
    Place(txtMsb, {312, 34, 33, 20});
    Place(txtLsb, {348, 34, 33, 20});
    Place(popType, {149, 66, 108, 20});
    Place(popSubtype, {149, 98, 108, 20});
    Place(popLowestNote, {149, 226, 80, 20});
    Place(popHighestNote, {149, 258, 80, 20});
    Place(txtVolume, {149, 290, 33, 20});
    Place(txtVelocity, {149, 322, 33, 20});
    Place(btnOK, {57, 363, 80, 22});
    Place(btnCancel, {163, 363, 80, 22});
    Place(btnDelete, {265, 363, 80, 22});
    SetGround(lblVoice, Qt::white);
    lblVoice.setFrameShape(QFrame::StyledPanel);
    lblVoice.setCursor(Qt::PointingHandCursor);
    Show(definition);

    OnEveryChange(*this, "MirandolEditInstr.UpdateDefinitions", [this] { UpdateDefinitions(); });
    On(lblVoice, &ClickLabel::Pressed, "MirandolEditInstr.lblVoice.MouseDown", [this] { ChoosePatch(); });
    On(btnOK, "MirandolEditInstr.btnOK.Action", [this] { accept(); });
    On(btnCancel, "MirandolEditInstr.btnCancel.Action", [this] { done(Cancelled); });
    On(btnDelete, "MirandolEditInstr.btnDelete.Action", [this] { done(Deleted); });
}

void MirandolEditInstr::Show(const NoteDefinition& definition) {
    txtPatch.ShowValue(definition.program);
    txtMsb.ShowValue(definition.msb);
    txtLsb.ShowValue(definition.lsb);
    popType.SetRowsNoAction({"chord", "arpeggio", "bass"}, definition.type - GeneratorType::Chord);
    popSubtype.SetRowsNoAction({"random", "up & down", "single pitch"}, definition.subtype - ArpeggioType::AtRandom);
    frequencies_.Show(definition.frequencies);
    popLowestNote.SetRowsNoAction(NoteNames(), definition.lowestNote);
    popHighestNote.SetRowsNoAction(NoteNames(), definition.highestNote);
    txtVolume.ShowValue(definition.volume);
    txtVelocity.ShowValue(definition.velocity);
    ShowVoice();
}

NoteDefinition MirandolEditInstr::Read() {
    return {.program = NumberIn(txtPatch),
            .msb = NumberIn(txtMsb),
            .lsb = NumberIn(txtLsb),
            .type = GeneratorType::Chord + popType.currentIndex(),
            .subtype = ArpeggioType::AtRandom + popSubtype.currentIndex(),
            .lowestNote = popLowestNote.currentIndex(),
            .highestNote = popHighestNote.currentIndex(),
            .frequencies = frequencies_.Read(),
            .volume = NumberIn(txtVolume),
            .velocity = NumberIn(txtVelocity)};
}

void MirandolEditInstr::ShowVoice() {
    const QString name = InstrumentName(NumberIn(txtMsb), NumberIn(txtLsb), NumberIn(txtPatch));
    lblVoice.setText(fontMetrics().elidedText(name, Qt::ElideRight, lblVoice.contentsRect().width()));
}

void MirandolEditInstr::UpdateDefinitions() {
    ShowVoice();
    Changed();
}

void MirandolEditInstr::ChoosePatch() {
    const auto patch = PickPatch({NumberIn(txtPatch), NumberIn(txtMsb), NumberIn(txtLsb)}, this);
    if (!patch) return;
    txtPatch.setText(QString::number(patch->program));
    txtMsb.setText(QString::number(std::max(patch->msb, 0)));
    txtLsb.setText(QString::number(std::max(patch->lsb, 0)));
    UpdateDefinitions();
}

class MirandolEditPerc final : public Dialog {
public:
    MirandolEditPerc(const PercussionDefinition& definition, QWidget* window);

    PercussionDefinition Read() {
        return {.drumNote = popDrumNote.currentIndex(),
                .frequencies = frequencies_.Read(),
                .velocity = NumberIn(txtVelocity)};
    }

    std::function<void()> Changed = [] {};

private:
    PopUpMenuZeph popDrumNote{this};
    FrequencyRows frequencies_{this, 46, 97};
    NumberField txtVelocity{this};
    PushButton btnOK{"OK", this}, btnCancel{"Cancel", this};
};

MirandolEditPerc::MirandolEditPerc(const PercussionDefinition& definition, QWidget* window)
    : Dialog("Percussion generator definitions", {382, 229}, window) {
    SetGround(*this, ground);
    AddLabel(this, "Drum note:", {20, 14, 124, 20});
    AddLabel(this, "Velocity:", {20, 142, 124, 20});
    Place(popDrumNote, {149, 14, 213, 20});
    Place(txtVelocity, {149, 142, 33, 20});
    Place(btnOK, {79, 187, 80, 22});
    Place(btnCancel, {201, 187, 80, 22});

    QStringList drums;
    for (int32_t note = 0; note < 128; ++note) drums << PercussionName(note);
    popDrumNote.SetRowsNoAction(drums, definition.drumNote);
    frequencies_.Show(definition.frequencies);
    txtVelocity.ShowValue(definition.velocity);

    OnEveryChange(*this, "MirandolEditPerc.UpdateDefinitions", [this] { Changed(); });
    On(btnOK, "MirandolEditPerc.btnOK.Action", [this] { accept(); });
    On(btnCancel, "MirandolEditPerc.btnCancel.Action", [this] { reject(); });
}

/// Also ends an edit that is still open, which must not come after what the result asks for.
int RunToTheEnd(Dialog& dialog) {
    const int result = WindowOrder::Run(dialog);
    NumberField::EndEdit();
    return result;
}

void DeleteNoteGenerator(int32_t ofChannel) {
    Engine(MirandolDeleteInstrument)(ofChannel);
    for (int32_t channel = 0; channel < 16; ++channel)
        if (Engine(MirandolGetChannelIdent)(channel) == LoopChoice::DeletedGenerator)
            Engine(MirandolActivateMidiLoop)(channel, LoopChoice::Nothing);
}

}  // namespace

void NewNoteGenerator(QWidget* window) {
    MirandolEditInstr dialog({}, window);
    if (RunToTheEnd(dialog) == QDialog::Accepted) AddDefinition(dialog.Read());
}

void EditNoteGenerator(int32_t channel, QWidget* window) {
    Engine(MirandolSaveInstrument)(channel);
    MirandolEditInstr dialog(DefinitionOfChannel(channel), window);
    dialog.Changed = [&] { SetDefinitionOfChannel(channel, dialog.Read()); };
    const int result = RunToTheEnd(dialog);
    if (result == MirandolEditInstr::Cancelled) Engine(MirandolRestoreInstrument)(channel);
    if (result == MirandolEditInstr::Deleted) DeleteNoteGenerator(channel);
}

void NewPercussionGenerator(QWidget* window) {
    MirandolEditPerc dialog({}, window);
    if (RunToTheEnd(dialog) == QDialog::Accepted) AddDefinition(dialog.Read());
}

void EditPercussionGenerator(int32_t slot, QWidget* window) {
    Engine(MirandolSavePerc)(slot);
    MirandolEditPerc dialog(DefinitionOfSlot(slot), window);
    dialog.Changed = [&] { SetDefinitionOfSlot(slot, dialog.Read()); };
    if (RunToTheEnd(dialog) != QDialog::Accepted) Engine(MirandolRestorePerc)(slot);
}
