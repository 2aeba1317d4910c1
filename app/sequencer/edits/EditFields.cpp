#include "sequencer/edits/EditFields.h"

#include "platform/Forms.h"

namespace {

constexpr int margin = 20;
constexpr int column = 92;  // where the controls of bars, channels and "Include" begin

}  // namespace

QStringList NumberRows(int first, int last) {
    QStringList rows;
    for (int number = first; number <= last; ++number) rows << QString::number(number);
    return rows;
}

void PlaceRowAs(QWidget& control, const QString& name, const QString& caption, QRect place) {
    AddLabel(control.parentWidget(), caption, {margin, place.top(), place.left() - margin - 2, place.height()});
    PlaceAs(control, name, place);
}

BarFields::BarFields(QWidget* dialog) : txtFrom(dialog), txtThru(dialog) {
    txtFrom.ShowValue(1);
    txtThru.ShowValue(9999);
}

void BarFields::PlaceAt(int top) {
    PlaceRow(txtFrom, "Bars:", {column, top, 56, 22});
    AddLabel(txtThru.parentWidget(), "Thru", {column + 56, top, 56, 22}, Qt::AlignHCenter);
    Place(txtThru, {column + 112, top, 56, 22});
}

ChannelBoxes::ChannelBoxes(QWidget* dialog) {
    int number = 0;
    for (CCheckBox*& box : chkChannel) box = new CCheckBox(QString::number(++number), dialog);
    Check(std::bitset<16>().set());
}

void ChannelBoxes::PlaceAt(int top) {
    AddLabel(chkChannel[0]->parentWidget(), "Channels:", {margin, top, column - margin, 20});
    int index = 0;
    for (CCheckBox* box : chkChannel) {
        PlaceAs(*box, "chkChannel" + QString::number(index), {column + index % 4 * 42, top + index / 4 * 20, 42, 20});
        ++index;
    }
}

void ChannelBoxes::Check(std::bitset<16> channels) {
    for (size_t channel = 0; channel < chkChannel.size(); ++channel) chkChannel[channel]->setChecked(channels[channel]);
}

QByteArray ChannelBoxes::Mask() const {
    QByteArray mask;
    for (const CCheckBox* box : chkChannel) mask += box->isChecked() ? '1' : '0';
    return mask;
}

void IncludeButtons::PlaceAt(int top, PopUpMenuZeph& controllers) {
    PlaceRow(btnIncludeAll, "Include:", {column, top, 78, 22});
    Place(btnIncludeNone, {column + 90, top, 78, 22});
    controllers.SetRowsNoAction(QStringList{"All"} + NumberRows(0, 127));

    const auto check = [dialog = btnIncludeAll.parentWidget()](bool checked) {
        for (CCheckBox* box : dialog->findChildren<CCheckBox*>()) box->setChecked(checked);
    };
    On(btnIncludeAll, "EditDialog.btnIncludeAll.Action", [check, &controllers] {
        check(true);
        controllers.setCurrentIndex(0);
    });
    On(btnIncludeNone, "EditDialog.btnIncludeNone.Action", [check] { check(false); });
}
