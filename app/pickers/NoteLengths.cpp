#include "pickers/NoteLengths.h"

#include "platform/Controls.h"
#include "platform/Dialog.h"
#include "platform/Forms.h"
#include "platform/Picture.h"
#include "platform/WindowOrder.h"

namespace {

constexpr int side = 38, distance = 50;

constexpr struct {
    const char* name;
    const char* tag;
    Picture pictures[3];  // by dots
} values[] = {
    {"btnFull", "Full", {"nootheel", "nootheelpunt", "nootheelpuntpunt"}},
    {"btnHalf", "Half", {"noothalf", "noothalfpunt", "noothalfpuntpunt"}},
    {"btnQuarter", "1/4", {"nootkwart", "nootkwartpunt", "nootkwartpuntpunt"}},
    {"btn8", "1/8", {"noot8ste", "noot8stepunt", "noot8stepuntpunt"}},
    {"btn16", "1/16", {"noot16de", "noot16depunt", "noot16depuntpunt"}},
    {"btn32", "1/32", {"noot32de", "noot32depunt", "noot32depuntpunt"}},
};

constexpr const char* dotTags[] = {"", " + 50%", " + 75%"};

}  // namespace

NoteLengths::NoteLengths(QWidget* parent) : QWidget(parent) {
    setFixedSize(5 * distance + side, 2 * distance + side);
    for (int dots = 0; dots < std::ssize(dotTags); ++dots) {
        for (int column = 0; column < std::ssize(values); ++column) {
            const auto& value = values[column];
            const Picture picture = value.pictures[dots];
            auto& button = *new PushButton({}, this);
            PlaceAs(button, value.name + QString("Dot").repeated(dots), {0, 0, side, side},
                    QString(value.tag) + dotTags[dots]);
            button.move(column * distance, dots * distance);
            button.setIcon(picture.Scaled(picture.Size() * devicePixelRatioF()));
            button.setIconSize(picture.Size());
            On(button, "NoteType.Action", [this, column, dots] { emit Picked({1 << column, dots}); });
        }
    }
}

std::optional<NoteLength> PickNoteLength(QWidget* window) {
    Dialog dialog("Select Notelength", {328, 172}, window);
    dialog.setWindowFlag(Qt::WindowCloseButtonHint);
    NoteLengths lengths(&dialog);
    lengths.move(20, 14);
    std::optional<NoteLength> picked;
    On(lengths, &NoteLengths::Picked, "NoteType.Action", [&](NoteLength length) {
        picked = length;
        dialog.accept();
    });
    dialog.setFocus();  // no button is proposed
    WindowOrder::Run(dialog);
    return picked;
}
