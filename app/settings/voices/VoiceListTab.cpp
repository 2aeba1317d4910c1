#include <QHeaderView>
#include <QPainter>
#include <QStandardPaths>
#include <QTreeWidget>
#include <algorithm>

#include "platform/Messages.h"
#include "settings/SettingsTab.h"
#include "shared/files/FileDialogs.h"
#include "shared/files/Files.h"
#include "shared/music/Instruments.h"

using namespace GlobalStuff;

namespace {

constexpr int32_t none = -1;  // in place of an index

/// A list with columns. Each row stands for an entry of InsBank or InsPatches.
class EntryList final : public QTreeWidget {
public:
    struct Entry {
        int32_t index;
        int32_t number;  // by which the rows are sorted
        QStringList texts;
    };

    EntryList(int columns, QWidget* parent) : QTreeWidget(parent) {
        setColumnCount(columns);
        setHeaderHidden(true);
        setRootIsDecorated(false);
        setUniformRowHeights(true);
        header()->setDefaultSectionSize(50);
    }

    void Show(std::vector<Entry> entries) {
        std::ranges::stable_sort(entries, {}, &Entry::number);
        clearSelection();  // clear() would report it while the rows are going
        clear();
        for (const Entry& entry : entries)
            (new QTreeWidgetItem(this, entry.texts))->setData(0, Qt::UserRole, entry.index);
    }

    int32_t Selected() const { return selectedItems().isEmpty() ? none : IndexOf(*selectedItems().first()); }

    void Select(int32_t index) {
        for (int row = 0; row < topLevelItemCount(); ++row)
            if (IndexOf(*topLevelItem(row)) == index) setCurrentItem(topLevelItem(row));
    }

    /// Selects the row that then stands in its place, or the last.
    void RemoveSelected() {
        const int row = indexOfTopLevelItem(selectedItems().first());
        setCurrentItem(nullptr);
        delete takeTopLevelItem(row);
        setCurrentItem(topLevelItem(std::min(row, topLevelItemCount() - 1)));
    }

protected:
    void drawRow(QPainter* painter, const QStyleOptionViewItem& row, const QModelIndex& index) const override {
        QTreeWidget::drawRow(painter, row, index);
        painter->fillRect(0, row.rect.bottom(), viewport()->width(), 1, QColor(0xC5CCD2));
    }

private:
    static int32_t IndexOf(const QTreeWidgetItem& row) { return row.data(0, Qt::UserRole).toInt(); }
};

/// The whole number from 0 to 127 that a field holds, else none.
int32_t MidiNumber(const QLineEdit& field) {
    bool isNumber = false;
    const int number = field.text().trimmed().toInt(&isNumber);
    return isNumber && number >= 0 && number <= 127 ? number : none;
}

/// The index of the last entry that is not deleted and fits, else none.
template <class Entry, class Test>
int32_t FindLast(const std::vector<Entry>& entries, Test fits) {
    auto index = static_cast<int32_t>(entries.size()) - 1;
    while (index != none && (entries[index].Deleted || !fits(entries[index]))) --index;
    return index;
}

/// The index of the new entry; none when there is no room, and the user is told.
template <class Entry>
int32_t Append(std::vector<Entry>& entries, size_t maximum, const Entry& entry) {
    if (entries.size() >= maximum) {
        Tell("The voicelist is full.");
        return none;
    }
    entries.push_back(entry);
    return static_cast<int32_t>(entries.size()) - 1;
}

/// A pasted name may have line ends, which would break the file's lines.
QString NameIn(const QLineEdit& field) { return field.text().replace('\r', ' ').replace('\n', ' ').trimmed(); }

/// A line with this word is passed over when the file is read again.
bool MayBeName(const QString& name) {
    if (!name.contains("BasedOn", Qt::CaseInsensitive)) return true;
    Tell("A name can't contain \"BasedOn\".");
    return false;
}

void Export() {
    const QString file = AskFileToSave("Save a voicelist", FileTypes::InsFiles,
                                       QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation), {});
    if (!file.isEmpty()) SaveIns(file);
}

/// Changes InsBank and InsPatches at once; the end of the program writes them.
class VoiceListTab final : public SettingsTab {
public:
    explicit VoiceListTab(QTabWidget& panel) : SettingsTab(panel, "Voice List") {
        AddLabel(this, "Msb", {44, 36, 46, 20});
        AddLabel(this, "Lsb", {94, 36, 46, 20});
        AddLabel(this, "Bank", {144, 36, 100, 20});
        Place(lstBanks, {40, 58, 385, 131});
        AddLabel(this, "Msb:", {450, 58, 70, 22});
        Place(txtBankMsb, {524, 58, 80, 22});
        AddLabel(this, "Lsb:", {450, 90, 70, 22});
        Place(txtBankLsb, {524, 90, 80, 22});
        AddLabel(this, "Name:", {450, 122, 70, 22});
        Place(txtBankName, {524, 122, 225, 22});
        Place(btnUpdateBank, {524, 160, 80, 20});
        Place(btnDeleteBank, {616, 160, 80, 20});
        AddLabel(this, "Nr", {44, 206, 46, 20});
        AddLabel(this, "Patchname", {94, 206, 100, 20});
        Place(lstPatches, {40, 228, 385, 131});
        AddLabel(this, "Number:", {450, 228, 70, 22});
        Place(txtPatchNumber, {524, 228, 80, 22});
        AddLabel(this, "Name:", {450, 260, 70, 22});
        Place(txtPatchName, {524, 260, 225, 22});
        Place(btnUpdatePatch, {524, 298, 80, 20});
        Place(btnDeletePatch, {616, 298, 80, 20});
        Place(btnImport, {40, 372, 80, 20}, "Load the voicelist contained in a (Cakewalk compatible) *.ins file.");
        Place(btnExport, {132, 372, 80, 20}, "Save a voicelist.");

        On(lstBanks, &QTreeWidget::itemSelectionChanged, "Preferences.lstBanks.Change", [this] { ShowBank(); });
        On(lstPatches, &QTreeWidget::itemSelectionChanged, "Preferences.lstPatches.Change", [this] { ShowPatch(); });
        On(btnUpdateBank, "Preferences.btnUpdateBank.Action", [this] { UpdateBank(); });
        On(btnDeleteBank, "Preferences.btnDeleteBank.Action", [this] { DeleteBank(); });
        On(btnUpdatePatch, "Preferences.btnUpdatePatch.Action", [this] { UpdatePatch(); });
        for (QLineEdit* field : {&txtPatchNumber, &txtPatchName})
            connect(field, &QLineEdit::returnPressed, &btnUpdatePatch, &QPushButton::click);
        On(btnDeletePatch, "Preferences.btnDeletePatch.Action", [this] { DeletePatch(); });
        On(btnImport, "Preferences.btnImport.Action", [this] {
            if (OpenIns()) PopulateBanks();
        });
        On(btnExport, "Preferences.btnExport.Action", Export);
    }

    void Fill() override { PopulateBanks(); }

private:
    void PopulateBanks() {
        std::vector<EntryList::Entry> rows;
        for (int32_t index = 0; index < std::ssize(InsBank); ++index)
            if (const CBank& bank = InsBank[index]; !bank.Deleted)
                rows.push_back(
                    {index, bank.BankNr, {QString::number(bank.Msb), QString::number(bank.Lsb), bank.BankName}});
        lstBanks.Show(std::move(rows));
    }

    void PopulatePatches() {
        const int32_t bank = lstBanks.Selected();
        std::vector<EntryList::Entry> rows;
        for (int32_t index = 0; index < std::ssize(InsPatches); ++index)
            if (const CPatch& patch = InsPatches[index]; !patch.Deleted && patch.BankIndex == bank)
                rows.push_back({index, patch.PatchNr, {QString::number(patch.PatchNr), patch.PatchName}});
        lstPatches.Show(std::move(rows));
    }

    void ShowBank() {
        PopulatePatches();
        if (lstBanks.Selected() == none) return;
        const CBank& bank = InsBank.at(lstBanks.Selected());
        txtBankMsb.ShowValue(bank.Msb);
        txtBankLsb.ShowValue(bank.Lsb);
        txtBankName.ShowValue(bank.BankName);
    }

    void ShowPatch() {
        if (lstPatches.Selected() == none) return;
        const CPatch& patch = InsPatches.at(lstPatches.Selected());
        txtPatchNumber.setText(QString::number(patch.PatchNr));
        txtPatchName.setText(patch.PatchName);
    }

    /// A file for several instruments has several banks with one number: then the selected one is meant.
    int32_t BankWithNumber(int32_t number) const {
        const int32_t selected = lstBanks.Selected();
        if (selected != none && InsBank.at(selected).BankNr == number) return selected;
        return FindLast(InsBank, [&](const CBank& bank) { return bank.BankNr == number; });
    }

    void UpdateBank() {
        const int32_t msb = MidiNumber(txtBankMsb), lsb = MidiNumber(txtBankLsb), number = msb * 128 + lsb;
        const QString name = NameIn(txtBankName);
        if (msb == none) return Tell("Msb must be 0-127.");
        if (lsb == none) return Tell("Lsb must be 0-127.");
        if (name.isEmpty()) return Tell("Enter a name for the bank.");
        if (!MayBeName(name)) return;
        int32_t index = BankWithNumber(number);
        // The file ties a bank to its number by the name.
        const int32_t namesake =
            FindLast(InsBank, [&](const CBank& bank) { return bank.BankName.compare(name, Qt::CaseInsensitive) == 0; });
        if (namesake != none && namesake != index) return Tell("Another bank has this name.");
        if (index == none) index = Append(InsBank, maximumBanks, {name, msb, lsb, false, number});
        if (index == none) return;
        InsBank[index].BankName = name;
        PopulateBanks();
        lstBanks.Select(index);
    }

    void DeleteBank() {
        const int32_t bank = lstBanks.Selected();
        if (bank == none) return Tell("Select a bank first");
        InsBank.at(bank).Deleted = true;
        for (CPatch& patch : InsPatches)
            if (patch.BankIndex == bank) patch.Deleted = true;
        lstBanks.RemoveSelected();
    }

    void UpdatePatch() {
        const int32_t bank = lstBanks.Selected(), program = MidiNumber(txtPatchNumber);
        if (bank == none) return Tell("Select a Bank first");
        if (program == none) return Tell("Patchnumber must be 0-127.");
        if (!MayBeName(NameIn(txtPatchName))) return;
        int32_t index = FindLast(
            InsPatches, [&](const CPatch& patch) { return patch.BankIndex == bank && patch.PatchNr == program; });
        if (index == none)
            index = Append(InsPatches, maximumPatches, {{}, InsBank.at(bank).BankNr, program, false, bank});
        if (index == none) return;
        InsPatches[index].PatchName = NameIn(txtPatchName);
        PopulatePatches();
        lstPatches.Select(index);
    }

    void DeletePatch() {
        if (lstPatches.Selected() == none) return Tell("Select a patch first");
        InsPatches.at(lstPatches.Selected()).Deleted = true;
        lstPatches.RemoveSelected();
    }

    EntryList lstBanks{3, this};
    NumberField txtBankMsb{this}, txtBankLsb{this}, txtBankName{this};
    PushButton btnUpdateBank{"Update", this}, btnDeleteBank{"Delete", this};
    EntryList lstPatches{2, this};
    QLineEdit txtPatchNumber{this}, txtPatchName{this};  // Return is their "Update", and they keep the focus
    PushButton btnUpdatePatch{"Update", this}, btnDeletePatch{"Delete", this};
    PushButton btnImport{"Load", this}, btnExport{"Save", this};
};

}  // namespace

SettingsTab* AddVoiceListTab(QTabWidget& panel) { return new VoiceListTab(panel); }
