#include "pickers/PatchName.h"

#include <QHeaderView>
#include <QKeyEvent>
#include <QTreeWidget>
#include <algorithm>

#include "platform/Controls.h"
#include "platform/Dialog.h"
#include "platform/Forms.h"
#include "platform/Guarded.h"
#include "platform/WindowOrder.h"
#include "shared/files/FileDialogs.h"
#include "shared/music/Instruments.h"
#include "shared/program/Program.h"
#include "zephnumbers.h"

using namespace GlobalStuff;

namespace {

constexpr int32_t generalMidi = -1;  // in place of a bank's index

/// The other editions know General MIDI only.
bool HasBanks() { return ProductCode == EditionCode::Tavrolo || ProductCode == EditionCode::Mirandol; }

class PatchName final : public Dialog {
public:
    PatchName(const PatchNumbers& present, QWidget* window)
        : Dialog("Select Patch", {460, 480}, window), present_(present) {
        setWindowFlag(Qt::WindowCloseButtonHint);
        Place(popBank, {20, 20, 420, 20});
        Place(lstPatches, {20, 48, 420, 372});
        Place(btnLoad, {20, 438, 80, 22}, "Load the voicelist contained in a (Cakewalk compatible) *.ins file.");
        Place(btnCancel, {360, 438, 80, 22});
        btnLoad.setVisible(HasBanks());

        lstPatches.setHeaderLabels({"Nr", "Bank", "Patchname"});
        lstPatches.setRootIsDecorated(false);
        lstPatches.setUniformRowHeights(true);
        lstPatches.header()->setSectionsMovable(false);
        lstPatches.setColumnWidth(0, 50);
        lstPatches.setColumnWidth(1, 60);

        const auto pick = [this](const QTreeWidgetItem* row, int /*column*/) { UpdatePatch(row); };
        On(popBank, "PatchName.popBank.Change", [this] { List(); });
        On(lstPatches, &QTreeWidget::itemClicked, "PatchName.UpdatePatch", pick);
        On(lstPatches, &QTreeWidget::itemActivated, "PatchName.UpdatePatch", pick);  // Return
        On(btnLoad, "PatchName.btnLoad.Action", [this] {
            if (OpenIns()) ShowPresent();
        });
        On(btnCancel, "PatchName.btnCancel.Action", [this] { reject(); });

        Guarded("PatchName.Activate", [&] { ShowPresent(); });
        lstPatches.setFocus();
    }

    const PatchNumbers& Picked() const { return picked_; }

protected:
    void keyPressEvent(QKeyEvent* event) override {
        if (event->key() == Qt::Key_Escape) return reject();
        Dialog::keyPressEvent(event);
    }

private:
    void ShowPresent() {
        const int32_t bankNr = present_.msb < 0 || present_.lsb < 0 ? -1 : present_.msb * 128 + present_.lsb;
        {
            const QuietChange quiet = popBank.Quiet();
            ListBanks();
            const auto isPresent = [&](int row) {
                const int32_t index = popBank.itemData(row).toInt();
                return index != generalMidi && InsBank.at(index).BankNr == bankNr;
            };
            int row = 0;
            while (row < popBank.count() && !isPresent(row)) ++row;
            popBank.setCurrentIndex(row < popBank.count() ? row : 0);
        }
        List();
        const auto rows = lstPatches.findItems(QString::number(present_.program), Qt::MatchExactly);
        if (!rows.isEmpty()) lstPatches.setCurrentItem(rows.first());
    }

    void ListBanks() {
        popBank.clear();
        popBank.addItem("General MIDI", generalMidi);
        if (!HasBanks()) return;
        std::vector<int32_t> banks;
        for (int32_t index = 0; index < std::ssize(InsBank); ++index)
            if (!InsBank.at(index).Deleted) banks.push_back(index);
        std::stable_sort(banks.begin(), banks.end(),
                         [](int32_t a, int32_t b) { return InsBank.at(a).BankNr < InsBank.at(b).BankNr; });
        for (const int32_t index : banks) {
            const CBank& bank = InsBank.at(index);
            popBank.addItem(QString("%1/%2  ").arg(bank.Msb).arg(bank.Lsb) + bank.BankName, index);
        }
    }

    /// Lists the sounds of the chosen bank.
    void List() {
        lstPatches.clear();
        const int32_t bank = popBank.currentData().toInt();
        QList<QTreeWidgetItem*> rows;
        const auto add = [&](int32_t program, int32_t bankNr, const QString& name) {
            rows += new QTreeWidgetItem({QString::number(program), QString::number(bankNr), name});
        };
        if (bank == generalMidi) {
            for (int32_t program = 0; program < 128; ++program) add(program, 0, GmPatchName(program));
        } else {
            std::vector<const CPatch*> patches;
            for (const CPatch& patch : InsPatches)
                if (!patch.Deleted && patch.BankIndex == bank && patch.PatchNr >= 0 && patch.PatchNr < 128)
                    patches.push_back(&patch);
            std::stable_sort(patches.begin(), patches.end(),
                             [](const CPatch* a, const CPatch* b) { return a->PatchNr < b->PatchNr; });
            for (const CPatch* patch : patches) add(patch->PatchNr, patch->BankNr, patch->PatchName);
        }
        lstPatches.addTopLevelItems(rows);
    }

    void UpdatePatch(const QTreeWidgetItem* row) {
        if (!row->isSelected()) return;
        const int32_t bankNr = row->text(1).toInt();
        const bool hasBank = popBank.currentData().toInt() != generalMidi;
        picked_ = {row->text(0).toInt(), hasBank ? bankNr / 128 : -1, hasBank ? bankNr % 128 : -1};
        accept();
    }

    const PatchNumbers present_;
    PatchNumbers picked_;
    PopUpMenuZeph popBank{this};
    QTreeWidget lstPatches{this};
    PushButton btnLoad{"Load", this};
    PushButton btnCancel{"Cancel", this};
};

}  // namespace

std::optional<PatchNumbers> PickPatch(const PatchNumbers& present, QWidget* window) {
    PatchName dialog(present, window);
    if (WindowOrder::Run(dialog) != QDialog::Accepted) return std::nullopt;
    return dialog.Picked();
}
