#include "views/eventlist/NoteGenerator.h"

#include <QStringList>
#include <array>

#include "platform/Dialog.h"
#include "platform/Forms.h"
#include "platform/Look.h"
#include "platform/WindowOrder.h"
#include "shared/music/Instruments.h"

namespace {

constexpr char defaultText[] = "0,1,4,60,84,90,0";
constexpr int lowestVelocity = 1, highestVelocity = 127;

struct NoteGenerator final : Dialog {
    explicit NoteGenerator(QWidget* window) : Dialog("Note generator", {362, 325}, window) {
        setWindowFlag(Qt::WindowCloseButtonHint);
        AddLabel(this, "Type:", {20, 14, 100, 20});
        AddLabel(this, "Interval:", {20, 46, 100, 20});
        AddLabel(this, "Chance:", {20, 78, 100, 20});
        AddLabel(this, "Lowest note:", {20, 110, 100, 20});
        AddLabel(this, "Highest note:", {20, 142, 100, 20});
        AddLabel(this, "Velocity:", {20, 174, 100, 22});
        AddLabel(this, "Apply to variation:", {20, 238, 152, 20});
        Place(popType, {132, 14, 96, 20});
        Place(popInterval, {132, 46, 96, 20});
        Place(popChance, {132, 78, 96, 20});
        Place(popLowestNote, {132, 110, 96, 20});
        Place(popHighestNote, {132, 142, 96, 20});
        Place(TextField1, {132, 174, 58, 22});
        Place(popHighestNote1, {178, 238, 168, 20});
        Place(btnOK, {20, 285, 80, 22});
        Place(btnCancel, {262, 285, 80, 22});
        TextField1.setFont(TextFont("System", 14));
        popType.SetRowsNoAction({"Random", "UpDown", "Bass"});
        popInterval.SetRowsNoAction({"Bar", "Beat", "1/2 Beat", "1/3 Beat", "1/4 Beat"});
        popChance.SetRowsNoAction({"3%", "8%", "20%", "50%", "80%", "92%", "97%", "100%"});
        popLowestNote.SetRowsNoAction(GlobalStuff::NoteNames());
        popHighestNote.SetRowsNoAction(GlobalStuff::NoteNames());
        popHighestNote1.SetRowsNoAction(
            {"This variation", "All variations at this level", "All of this type", "All variations"});
        On(btnOK, "NoteGenerator.btnOK.Action", [this] { accept(); });
        On(btnCancel, "NoteGenerator.btnCancel.Action", [this] { reject(); });
    }

    /// In the order of the text; null stands for the velocity.
    std::array<PopUpMenuZeph*, 7> PopUps() {
        return {&popType, &popInterval, &popChance, &popLowestNote, &popHighestNote, nullptr, &popHighestNote1};
    }

    /// False for a text that holds anything else than the seven settings.
    bool Show(const QString& text) {
        QStringList numbers = text.split(',');
        if (numbers.size() != std::ssize(PopUps())) return false;
        for (PopUpMenuZeph* popUp : PopUps()) {
            bool isNumber = false;
            const int number = numbers.takeFirst().toInt(&isNumber);
            const int lowest = popUp ? 0 : lowestVelocity, highest = popUp ? popUp->count() - 1 : highestVelocity;
            if (!isNumber || number < lowest || number > highest) return false;
            popUp ? popUp->SetIndexWithoutAction(number) : TextField1.ShowValue(number);
        }
        return true;
    }

    QString Text() {
        QStringList numbers;
        for (const PopUpMenuZeph* popUp : PopUps())
            numbers << QString::number(popUp ? popUp->currentIndex()
                                             : TextField1.Corrected(lowestVelocity, highestVelocity));
        return numbers.join(',');
    }

    PopUpMenuZeph popType{this};
    PopUpMenuZeph popInterval{this};
    PopUpMenuZeph popChance{this};
    PopUpMenuZeph popLowestNote{this};
    PopUpMenuZeph popHighestNote{this};
    NumberField TextField1{this};
    PopUpMenuZeph popHighestNote1{this};  // the variations
    PushButton btnOK{"OK", this};
    PushButton btnCancel{"Cancel", this};
};

}  // namespace

std::optional<QString> PickNoteGenerator(const QString& present, QWidget* window) {
    NoteGenerator dialog(window);
    if (!dialog.Show(present)) dialog.Show(defaultText);
    if (WindowOrder::Run(dialog) != QDialog::Accepted) return std::nullopt;
    return dialog.Text();
}
