#include "settings/voices/VoicePanel.h"

#include <QPainter>

#include "pickers/PatchName.h"
#include "platform/Forms.h"
#include "platform/Look.h"
#include "shared/engine/Engine.h"
#include "shared/music/Instruments.h"

namespace {

namespace HandCode {
enum Code : int32_t { Off, Right, RightClose, RightWide, RightBoth, Left, Bass };
}

constexpr int32_t notSet = -1;
constexpr int lastMelodyChannel = 8;  // the band has those above

void ShowMidiValue(NumberField& field, int32_t value) {
    field.ShowValue(value == notSet ? "-" : QString::number(value));
}

/// The value of a field that holds a plain number from 0 to 127: not "012", "+12" or "12 ".
int32_t TxtVal(const NumberField& field) {
    const double number = field.Number();
    const bool plain = QString::number(number) == field.text();
    return plain && number >= 0 && number < 128 ? static_cast<int32_t>(number) : notSet;
}

}  // namespace

VoicePanel::VoicePanel(int32_t index, QRect place, QWidget* parent) : QWidget(parent), index_(index) {
    PlaceAs(*this, QString("RoundRectangle%1").arg(index + 1), place);
    LayoutFields();
    LayoutHands();
    Connect();
}

void VoicePanel::Load(int32_t multiVoice) {
    int32_t hand = 0, octave = 0, patch = 0, msb = 0, lsb = 0, channel = 0;
    int32_t volume = 0, pan = 0, reverb = 0, chorus = 0, modulation = 0;
    Engine(GetVoiceChannel)(multiVoice, index_, &hand, &octave, &patch, &msb, &lsb, &volume, &pan, &reverb, &chorus,
                            &modulation, &channel);
    const QString name = GlobalStuff::InstrumentName(msb, lsb, patch);
    lblVoice.setText(lblVoice.fontMetrics().elidedText(name, Qt::ElideRight, lblVoice.width() - 4));
    SetHelpTag(&lblVoice, name);
    txtOctave.ShowValue(octave);
    txtChannel.ShowValue(channel + 1);
    ShowMidiValue(txtPatch, patch);
    ShowMidiValue(txtMsb, msb);
    ShowMidiValue(txtLsb, lsb);
    ShowMidiValue(txtVolume, volume);
    ShowMidiValue(txtPan, pan);
    ShowMidiValue(txtReverb, reverb);
    ShowMidiValue(txtChorus, chorus);
    ShowMidiValue(txtModulation, modulation);
    ShowHand(hand);
}

void VoicePanel::Store(int32_t multiVoice) {
    const double typed = txtChannel.Number();
    const int32_t channel = typed >= 1 && typed < 17 ? static_cast<int32_t>(typed) - 1 : index_;
    Engine(SetVoiceChannel)(multiVoice, index_, Hand(), txtOctave.Corrected(-2, 2), TxtVal(txtPatch), TxtVal(txtMsb),
                            TxtVal(txtLsb), TxtVal(txtVolume), TxtVal(txtPan), TxtVal(txtReverb), TxtVal(txtChorus),
                            TxtVal(txtModulation), channel);
}

void VoicePanel::paintEvent(QPaintEvent* /*event*/) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::black);
    painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), 8, 8);
}

/// The place counts from the panel's corner.
void VoicePanel::Put(QWidget& control, const char* name, QRect place, const QString& helpTag) {
    PlaceAs(control, name + QString::number(index_), place.translated(pos()), helpTag);
}

void VoicePanel::LayoutFields() {
    const auto label = [this](const QString& caption, QRect place, Qt::Alignment side = Qt::AlignLeft) {
        AddLabel(this, caption, place.translated(pos()), side);
    };
    label(QString("Channel for voice %1:").arg(index_ + 1), {10, 11, 151, 14});
    Put(txtChannel, "txtChannel", {173, 7, 33, 20});
    label("patch", {132, 33, 42, 14}, Qt::AlignHCenter);
    label("msb", {173, 33, 33, 14}, Qt::AlignHCenter);
    label("lsb", {209, 33, 33, 14}, Qt::AlignHCenter);
    Put(lblVoice, "lblVoice", {10, 51, 124, 20});
    Put(txtPatch, "txtPatch", {137, 51, 33, 20});
    Put(txtMsb, "txtMsb", {173, 51, 33, 20});
    Put(txtLsb, "txtLsb", {209, 51, 33, 20});
    label("Octave:", {10, 78, 63, 20});
    Put(txtOctave, "txtOctave", {94, 78, 33, 20});
    label("Volume:", {137, 78, 63, 20});
    Put(txtVolume, "txtVolume", {209, 78, 33, 20});
    label("Reverb:", {10, 105, 63, 20});
    Put(txtReverb, "txtReverb", {94, 105, 33, 20});
    label("Chorus:", {137, 105, 63, 20});
    Put(txtChorus, "txtChorus", {209, 105, 33, 20});
    label("Modulation:", {10, 132, 79, 20});
    Put(txtModulation, "txtModulation", {94, 132, 33, 20});
    label("Pan:", {137, 132, 63, 20});
    Put(txtPan, "txtPan", {209, 132, 33, 20});

    lblVoice.setText("Voice");
    lblVoice.setFrameShape(QFrame::StyledPanel);
    lblVoice.setCursor(Qt::PointingHandCursor);
    SetGround(lblVoice, Qt::white);
    for (NumberField* field : findChildren<NumberField*>()) {
        field->setAlignment(Qt::AlignCenter);
        field->setFocusPolicy(Qt::StrongFocus);  // no key plays in this window, so Tab is free
    }
}

void VoicePanel::LayoutHands() {
    for (CCheckBox* box : findChildren<CCheckBox*>()) box->setVisible(index_ == 0);
    for (RadioButtonZeph* option : findChildren<RadioButtonZeph*>()) option->setVisible(index_ > 0);
    if (index_ == 0) {
        Put(chkRightHand, "chkRightHand", {10, 160, 124, 20});
        Put(chkCloseHarmony, "chkCloseHarmony", {10, 182, 124, 20});
        Put(chkWideHarmony, "chkWideHarmony", {10, 204, 124, 20});
        return;
    }
    AddGroup(this, {}, QRect(10, 158, 232, 54).translated(pos()));
    Put(optRightHand, "optRightHand", {16, 163, 100, 20},
        "Apply this voice to the right hand melody, played on the keyboard area to the right opt the chord area.");
    Put(optLeftHand, "optLeftHand", {128, 163, 100, 20},
        "Apply this voice to the left hand, played in the chord area of the keyboard.");
    Put(optBassSplit, "optBassSplit", {16, 188, 100, 20},
        "Apply this voice to the keyboard split and/or the bass channel, both as defined in Preferences/Live-Control.");
    Put(optNotEnabled, "optNotEnabled", {128, 188, 107, 20}, "Do not apply this voice");
}

void VoicePanel::Connect() {
    const char* const place = "MultiVoiceDefinition.UpdateMultivoice";
    On(txtChannel, place, [this] {
        if (txtChannel.Number() < 1 || txtChannel.Number() > lastMelodyChannel) txtChannel.ShowValue(index_ + 1);
    });
    for (NumberField* field : findChildren<NumberField*>()) On(*field, place, [this] { emit Changed(); });
    const auto handChanged = [this] {
        NumberField::EndEdit();
        emit Changed();
    };
    for (CCheckBox* box : findChildren<CCheckBox*>()) On(*box, place, handChanged);
    for (RadioButtonZeph* option : findChildren<RadioButtonZeph*>()) On(*option, place, handChanged);
    On(lblVoice, &ClickLabel::Pressed, "MultiVoiceDefinition.lblVoice.MouseDown", [this] { ChoosePatch(); });
}

void VoicePanel::ShowHand(int32_t handCode) {
    using namespace HandCode;
    if (index_ == 0) {
        chkRightHand.SetValueNoAction(handCode >= Right && handCode <= RightBoth);
        chkCloseHarmony.SetValueNoAction(handCode == RightClose || handCode == RightBoth);
        chkWideHarmony.SetValueNoAction(handCode == RightWide || handCode == RightBoth);
        return;
    }
    RadioButtonZeph& option = handCode == Right  ? optRightHand
                              : handCode == Left ? optLeftHand
                              : handCode == Bass ? optBassSplit
                                                 : optNotEnabled;
    option.SetValueWithoutAction(true);
}

int32_t VoicePanel::Hand() const {
    using namespace HandCode;
    if (index_ > 0)
        return optRightHand.isChecked()   ? Right
               : optLeftHand.isChecked()  ? Left
               : optBassSplit.isChecked() ? Bass
                                          : Off;
    if (!chkRightHand.isChecked()) return Off;
    if (chkCloseHarmony.isChecked()) return chkWideHarmony.isChecked() ? RightBoth : RightClose;
    return chkWideHarmony.isChecked() ? RightWide : Right;
}

void VoicePanel::ChoosePatch() {
    NumberField::EndEdit();
    const std::optional<PatchNumbers> picked = PickPatch({TxtVal(txtPatch), TxtVal(txtMsb), TxtVal(txtLsb)}, window());
    if (!picked) return;
    ShowMidiValue(txtPatch, picked->program);
    ShowMidiValue(txtMsb, picked->msb);
    ShowMidiValue(txtLsb, picked->lsb);
    emit Changed();
}
