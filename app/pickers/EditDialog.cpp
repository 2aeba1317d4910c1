#include "pickers/EditDialog.h"

#include <limits>

#include "platform/Forms.h"

EditDialog::EditDialog(const char* name, const QString& title, QSize size)
    : Dialog(title, size, WindowOrder::Front()), place_(QByteArray(name) + ".btnOK.Action") {
    On(btnOK, place_.constData(), [this] {
        if (Apply()) accept();
    });
    connect(&btnCancel, &PushButton::clicked, this, &QDialog::reject);
}

void EditDialog::PlaceButtons(int within) {
    const int middle = (within ? within : width()) / 2, top = height() - 40;
    Place(btnOK, {middle - 90, top, 80, 22});
    Place(btnCancel, {middle + 10, top, 80, 22});
    TabLast({&btnOK, &btnCancel});
}

int32_t WholeNumber(NumberField& field) { return field.Corrected(std::numeric_limits<int32_t>::min()); }
