#pragma once

#include <QByteArray>
#include <array>
#include <bitset>
#include <cstdint>

#include "pickers/EditDialog.h"
#include "platform/Controls.h"
#include "platform/NumberField.h"

// What the dialogs that edit events have in common beyond their frame.

/// The rows of a pop-up that counts from first to last.
QStringList NumberRows(int first, int last);

/// A row of a form: the caption at the left, the control from a column on.
#define PlaceRow(control, ...) PlaceRowAs(control, #control, __VA_ARGS__)
void PlaceRowAs(QWidget& control, const QString& name, const QString& caption, QRect place);

/// The first and the last bar of an edit; at first all of them.
struct BarFields {
    explicit BarFields(QWidget* dialog);

    /// In one row, with their captions.
    void PlaceAt(int top);

    int32_t From() { return WholeNumber(txtFrom); }
    int32_t Thru() { return WholeNumber(txtThru); }

    NumberField txtFrom;
    NumberField txtThru;
};

/// A box for each MIDI channel, four in a row; at first all are checked.
class ChannelBoxes {
public:
    explicit ChannelBoxes(QWidget* dialog);

    void PlaceAt(int top);
    void Check(std::bitset<16> channels);

    /// As the engine's edits take it.
    QByteArray Mask() const;

private:
    std::array<CCheckBox*, 16> chkChannel;
};

/// The buttons that check all boxes of a dialog, or none.
struct IncludeButtons {
    explicit IncludeButtons(QWidget* dialog) : btnIncludeAll("All", dialog), btnIncludeNone("None", dialog) {}

    /// controllers: the pop-up that "All" sets back to all of them. It gets its rows here.
    void PlaceAt(int top, PopUpMenuZeph& controllers);

    PushButton btnIncludeAll;
    PushButton btnIncludeNone;
};
