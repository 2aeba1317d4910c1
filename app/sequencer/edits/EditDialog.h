#pragma once

#include <QByteArray>
#include <array>
#include <bitset>
#include <cstdint>

#include "platform/Controls.h"
#include "platform/Dialog.h"
#include "platform/NumberField.h"
#include "platform/WindowOrder.h"
#include "shared/play/Transport.h"

/// The frame of the dialogs that make one edit of the song or of a style's track: OK makes it, Cancel nothing.
class EditDialog : public Dialog {
public:
    /// name: what the log calls it.
    EditDialog(const char* name, const QString& title, QSize size);

protected:
    /// Makes the edit. False keeps the dialog open; the user has been told why.
    virtual bool Apply() = 0;

    /// Puts OK and Cancel side by side at the bottom, in the middle of the form's first pixels or of all of them. Comes
    /// last in a form.
    void PlaceButtons(int within = 0);

private:
    PushButton btnOK{"OK", this};
    PushButton btnCancel{"Cancel", this};
    QByteArray place_;
};

/// Stops the music and runs an edit dialog.
template <class Edit, class... Arguments>
void RunEdit(Arguments... arguments) {
    GlobalStuff::StopPlayingAndWait();
    Edit dialog(arguments...);
    WindowOrder::Run(dialog);
}

/// The number that a field's text begins with, without its fraction; 0 when there is none.
int32_t WholeNumber(NumberField& field);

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
