#include "pickers/Timesignature.h"

#include "platform/Dialog.h"
#include "platform/Forms.h"
#include "platform/WindowOrder.h"
#include "shared/engine/Engine.h"

namespace {

struct Timesignature final : Dialog {
    explicit Timesignature(QWidget* window) : Dialog("Timesignature", {255, 192}, window) {
        setWindowFlag(Qt::WindowCloseButtonHint);
        AddLabel(this, "Beats Per Measure:", {20, 20, 147, 22});
        AddLabel(this, "Beat Value:", {20, 52, 147, 22});
        AddLabel(this, "Ticks Per Quarternote:", {20, 84, 147, 22});
        Place(txtNominator, {175, 20, 60, 22},
              "Nominator of the timesignature. Indicates the number of beats in a measure.");
        Place(txtDenominator, {175, 52, 60, 22},
              "Denominator of the timesignature. Indicates the notelength of a beat. E.g. 8 is 1/8 note.");
        Place(txtDivision, {175, 84, 60, 22},
              "Number of ticks in a quarter note. If the beat value is 4 then this is also the number of ticks in a "
              "beat. "
              "This value is constant for the entire MIDI file.");
        Place(btnOK, {43, 144, 80, 22});
        Place(btnCancel, {131, 144, 80, 22});
        for (NumberField* field : {&txtNominator, &txtDenominator, &txtDivision}) field->setAlignment(Qt::AlignCenter);
        On(btnOK, "Timesignature.btnOK.Action", [this] { accept(); });
        On(btnCancel, "Timesignature.btnCancel.Action", [this] { reject(); });
    }

    NumberField txtNominator{this};
    NumberField txtDenominator{this};
    NumberField txtDivision{this};
    PushButton btnOK{"OK", this};
    PushButton btnCancel{"Cancel", this};
};

}  // namespace

std::optional<Metre> PickTimesignature(int32_t seqId, QWidget* window) {
    Metre metre;
    Engine(SmfGetTimesig)(seqId, &metre.beats, &metre.beatValue, &metre.ticksPerQuarter);
    Timesignature dialog(window);
    dialog.txtNominator.ShowValue(metre.beats);
    dialog.txtDenominator.ShowValue(metre.beatValue);
    dialog.txtDivision.ShowValue(metre.ticksPerQuarter);
    if (WindowOrder::Run(dialog) != QDialog::Accepted) return std::nullopt;
    return Metre{dialog.txtNominator.Corrected(0), dialog.txtDenominator.Corrected(0), dialog.txtDivision.Corrected(0)};
}
