#include "pickers/Timesignature.h"

#include <QLabel>
#include <algorithm>

#include "platform/Forms.h"
#include "platform/Guarded.h"
#include "platform/Look.h"
#include "shared/engine/Engine.h"

Timesignature::Timesignature(int32_t seqId, QWidget* parent)
    : Dialog("Timesignature", {255, 192}, parent), seqId_(seqId) {
    setWindowFlag(Qt::WindowCloseButtonHint);
    int32_t beats = 0;
    int32_t beatValue = 0;
    int32_t ticksPerQuarter = 0;
    Engine(SmfGetTimesig)(seqId_, &beats, &beatValue, &ticksPerQuarter);

    const struct {
        const char* caption;
        NumberField& field;
        int32_t value;
        const char* help;
    } rows[] = {
        {"Beats Per Measure:", txtNominator, beats,
         "Nominator of the timesignature. Indicates the number of beats in a measure."},
        {"Beat Value:", txtDenominator, beatValue,
         "Denominator of the timesignature. Indicates the notelength of a beat. E.g. 8 is 1/8 note."},
        {"Ticks Per Quarternote:", txtDivision, ticksPerQuarter,
         "Number of ticks in a quarter note. If the beat value is 4 then this is also the number of ticks in a beat. "
         "This value is constant for the entire MIDI file."},
    };
    int top = 20;
    for (const auto& row : rows) {
        AddLabel(this, row.caption, {20, top, 147, 22});
        Place(row.field, {175, top, 60, 22});
        row.field.setAlignment(Qt::AlignCenter);
        row.field.ShowValue(QString::number(row.value));
        SetHelpTag(&row.field, row.help);
        top += 32;
    }
    Place(btnOK, {43, 144, 80, 22});
    Place(btnCancel, {131, 144, 80, 22});
    connect(&btnOK, &QPushButton::clicked, this,
            [this] { Guarded("Timesignature.btnOK.Action", [this] { Apply(); }); });
    connect(&btnCancel, &QPushButton::clicked, this, &Timesignature::reject);
}

void Timesignature::Apply() {
    const auto number = [](const NumberField& field) { return int32_t(std::clamp(field.Number(), 0.0, 9999.0)); };
    Engine(SmfSetTimesig)(seqId_, number(txtNominator), number(txtDenominator), number(txtDivision));
    accept();
}
