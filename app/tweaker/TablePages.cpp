#include "tweaker/TablePages.h"

#include <QTabWidget>
#include <algorithm>

#include "platform/Forms.h"
#include "platform/Look.h"
#include "platform/Messages.h"
#include "shared/engine/Engine.h"
#include "shared/files/TableFiles.h"
#include "shared/music/Instruments.h"
#include "shared/music/Texts.h"

namespace {

constexpr int32_t entries = 128;
constexpr double mostIncrease = 99;

constexpr QRect listPlace{10, 10, 200, 170}, deletePlace{230, 16, 290, 22};
constexpr QRect importPlace{10, 188, 64, 22}, exportPlace{78, 188, 64, 22}, resetPlace{146, 188, 64, 22};

}  // namespace

TablePage::TablePage(Table table, const QString& deleteCaption)
    : delete_(deleteCaption, this), table_(std::move(table)) {
    list_.setFont(TextFont({}, 12));
    becomes_.SetRowsNoAction(table_.names);
    On(list_, "seqTweaker.ShowEntry", [this] { ShowEntry(); });
    On(delete_, "seqTweaker.StoreEntry", [this] { StoreEntry(); });
    On(becomes_, "seqTweaker.StoreEntry", [this] { StoreEntry(); });
    On(increase_, "seqTweaker.StoreEntry", [this] { StoreEntry(); });
    On(import_, "seqTweaker.ImportTable", [this] { Import(); });
    On(export_, "seqTweaker.ExportTable", [this] { Export(); });
    On(reset_, "seqTweaker.ResetTable", [this] { Reset(); });
}

void TablePage::Show(int32_t rule) {
    NumberField::EndEdit();
    rule_ = rule;
    if (rule_ != TweakerRule::none) {
        list_.DeleteAllRowsNoAction();
        for (int32_t number = 0; number < entries; ++number) list_.AddRowNoAction(RowText(number));
        list_.SetListIndexNoAction(0);
    }
    ShowEntry();
}

TablePage::Entry TablePage::Read(int32_t number) const {
    Entry entry = table_.read(rule_, number);
    entry.becomes = std::clamp(entry.becomes, 0, entries - 1);  // as the conversion takes that of a foreign file
    return entry;
}

QString TablePage::RowText(int32_t number) const {
    const Entry entry = Read(number);
    QString text = table_.names[number];
    if (entry.deleted) return text + " delete";
    if (entry.becomes != number) text += " -> " + table_.names[entry.becomes];
    if (entry.increase != 0) text += " (" + GlobalStuff::PlusMinString(entry.increase) + ')';
    return text;
}

void TablePage::ShowEntry() {
    NumberField::EndEdit();
    entry_ = rule_ == TweakerRule::none ? -1 : list_.ListIndex();
    const Entry entry = entry_ < 0 ? Entry() : Read(entry_);
    delete_.SetValueNoAction(entry.deleted != 0);
    becomes_.SetIndexWithoutAction(entry.becomes);
    increase_.ShowValue(entry_ < 0 ? QString() : QString::number(entry.increase));
}

void TablePage::StoreEntry() {
    if (entry_ < 0) return;
    const auto increase = static_cast<int32_t>(std::clamp(increase_.Number(), -mostIncrease, mostIncrease));
    table_.store(rule_, entry_, {delete_.isChecked(), becomes_.currentIndex(), increase});
    list_.item(entry_)->setText(RowText(entry_));
}

void TablePage::Import() {
    if (rule_ == TweakerRule::none) return Tell("Add a rule first.");
    const auto load = [this](const uint8_t* data, int32_t size) { return table_.load(rule_, data, size); };
    if (GlobalStuff::ImportTable("Import " + table_.title, table_.title.toLower(), table_.type, load)) Show(rule_);
}

void TablePage::Export() {
    if (rule_ == TweakerRule::none) return;
    GlobalStuff::ExportTable("Export " + table_.title, table_.title.toLower(), table_.type,
                             [this] { return table_.savePrepare(rule_); });
}

void TablePage::Reset() {
    table_.reset(rule_);
    Show(rule_);
}

TablePage::Table NotePage::Notes() {
    return {"Note Conversion Table",
            FileTypes::NoteConversionTable,
            GlobalStuff::NoteNames(),
            [](int32_t rule, int32_t note) {
                Entry entry;
                Engine(TweakerGetNote)(rule, note, &entry.deleted, &entry.becomes, &entry.increase);
                return entry;
            },
            [](int32_t rule, int32_t note, Entry entry) {
                Engine(TweakerSetNote)(rule, note, entry.deleted, entry.becomes, entry.increase);
            },
            Engine(TweakerInitNotes),
            Engine(TweakerLoadNct),
            Engine(TweakerSaveNctPrepare)};
}

NotePage::NotePage(QTabWidget& tabs) : TablePage(Notes(), "Delete notes with this pitch") {
    PlaceAs(list_, "lstNotes", listPlace,
            "Conversion definition for notes of specified pitch. The conversion definition of the selected note can be "
            "specified on the right.  Use it for drum instruments.");
    PlaceAs(delete_, "optNoteDelete", deletePlace, "Notes of this pitch will be removed in this rule.");
    AddLabel(this, "New pitch:", {230, 50, 146, 22});
    PlaceAs(becomes_, "popNewPitch", {380, 50, 66, 22},
            "Notes with selected pitch will get this new pitch in this rule.");
    AddLabel(this, "Velocity increase perc.", {230, 84, 146, 22});
    PlaceAs(increase_, "txtVelocityIncrease", {380, 84, 66, 22},
            "Specify a velocity increase of -99 thru 99. The resulting value will be between 1 and 127.");
    PlaceAs(import_, "btnImportNotesTable", importPlace,
            "Import a note conversion table that you previously exported.");
    PlaceAs(export_, "btnExportNotesTable", exportPlace,
            "Export this note conversion table to a file on disk so that you can import it in another channel "
            "conversion rule.");
    PlaceAs(reset_, "btnResetNotesTable", resetPlace, "Reset the note conversion table to default values. ");
    tabs.addTab(this, "Note conversion");
}

TablePage::Table ControllerPage::Controllers() {
    QStringList names;
    for (int32_t controller = 0; controller < entries; ++controller) names += QString::number(controller);
    return {"Controller Conversion Table",
            FileTypes::CtrlConversionTable,
            names,
            [](int32_t rule, int32_t controller) {
                Entry entry{.becomes = controller};
                Engine(TweakerGetCtrl)(rule, controller, &entry.deleted, &entry.increase);
                return entry;
            },
            [](int32_t rule, int32_t controller, Entry entry) {
                Engine(TweakerSetCtrl)(rule, controller, entry.deleted, entry.increase);
            },
            Engine(TweakerInitCtrls),
            Engine(TweakerLoadCct),
            Engine(TweakerSaveCctPrepare)};
}

ControllerPage::ControllerPage(QTabWidget& tabs) : TablePage(Controllers(), "Delete controllers with this type") {
    PlaceAs(list_, "lstControllers", listPlace,
            "Conversion definition for controllers of specified type. The conversion definition of the selected "
            "controller type can be specified on the right.  ");
    PlaceAs(delete_, "optControllerDelete", deletePlace, "Controllers of this type will be removed in this rule.");
    becomes_.hide();
    AddLabel(this, "Value increase perc.", {230, 50, 146, 22});
    PlaceAs(increase_, "txtValueIncrease", {380, 50, 66, 22},
            "Specify a value increase of -99 thru 99. The resulting value will be between 0 and 127.");
    PlaceAs(import_, "btnImportControllersTable", importPlace,
            "Import a controller conversion table that you previously exported.");
    PlaceAs(export_, "btnExportControllersTable", exportPlace,
            "Export this controller conversion table to a file on disk so that you can import it in another channel "
            "conversion rule");
    PlaceAs(reset_, "btnResetControllersTable", resetPlace,
            "Reset the controller conversion table to default values. ");
    tabs.addTab(this, "Controller conversion");
}
