#pragma once

#include <QByteArray>
#include <cstdint>

#include "platform/Controls.h"
#include "platform/Dialog.h"
#include "platform/NumberField.h"
#include "platform/WindowOrder.h"
#include "shared/play/Transport.h"

/// The frame of the dialogs that make one edit of the song or of the style: OK makes it, Cancel nothing.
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
