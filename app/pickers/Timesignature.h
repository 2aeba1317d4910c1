#pragma once

#include "platform/Controls.h"
#include "platform/Dialog.h"
#include "platform/NumberField.h"

/// Asks for the time signature at the start of a song or style, and for its resolution. OK gives them to the engine,
/// which corrects what is impossible; the windows that show them are the caller's.
class Timesignature final : public Dialog {
    Q_OBJECT
public:
    /// seqId: the engine's slot, a style's from 100 on.
    explicit Timesignature(int32_t seqId, QWidget* parent = nullptr);

private:
    void Apply();

    int32_t seqId_;
    NumberField txtNominator{this};
    NumberField txtDenominator{this};
    NumberField txtDivision{this};
    PushButton btnCancel{"Cancel", this};
    PushButton btnOK{"OK", this};
};
