// Edit > Tweak: the window that edits the engine's conversion scheme and starts conversions. It keeps no copy of the
// scheme: each change goes to the engine at once.

#include <QFileInfo>
#include <QKeyEvent>
#include <QTabWidget>
#include <algorithm>
#include <array>

#include "platform/Dialog.h"
#include "platform/Forms.h"
#include "platform/Look.h"
#include "platform/Messages.h"
#include "shared/engine/Engine.h"
#include "shared/files/Files.h"
#include "shared/files/TableFiles.h"
#include "shared/music/Texts.h"
#include "shared/play/Transport.h"
#include "shared/program/Command.h"
#include "shared/program/MainWindows.h"
#include "tweaker/Conversion.h"
#include "tweaker/RulePage.h"
#include "tweaker/TablePages.h"

using namespace GlobalStuff;

namespace {

/// One line, which wraps in a tall frame.
class CommentField final : public CTextField {
public:
    using CTextField::CTextField;

protected:
    void keyPressEvent(QKeyEvent* event) override {
        if (event->key() != Qt::Key_Return && event->key() != Qt::Key_Enter) CTextField::keyPressEvent(event);
    }
};

void ChooseFolder(QString& folder, QLabel& label) {
    const QString chosen = AskFolder(folder);
    if (chosen.isEmpty()) return;
    folder = chosen;
    label.setText(label.fontMetrics().elidedText(folder, Qt::ElideLeft, label.width()));
}

class seqTweaker final : public Dialog {
public:
    explicit seqTweaker(Tweaked kind) : Dialog("Tweak", {805, 447}), kind_(kind) {
        LayoutScheme();
        LayoutConversion();
        Connect();
        TweakerDisplay();
    }

private:
    static constexpr int32_t filters = 5;
    static constexpr int singleFile = 0;

    void LayoutScheme() {
        AddLabel(this, "Channel conversion rules", {10, 8, 240, 22}, Qt::AlignHCenter);
        Place(lstRules, {10, 32, 240, 196},
              "Each line line in this table represents a conversion rule to be applied on a file. The definition of "
              "the selection and conversion for the selected rule is shown on the right and below.");
        lstRules.setFont(TextFont({}, 12));
        lstRules.setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        lstRules.setTextElideMode(Qt::ElideMiddle);
        Place(btnAddRule, {10, 236, 76, 22}, "Add a conversion rule.");
        Place(btnDeleteRule, {92, 236, 76, 22});
        Place(btnResetRule, {174, 236, 76, 22}, "Reset the selected rule to default values.");
        Place(TabPanel1, {258, 8, 539, 250});

        AddLabel(this, "Sysex filter:", {10, 272, 76, 22});
        for (int32_t i = 0; i < filters; ++i) {
            PlaceAs(SysexFilter[i], QString("SysexFilter%1").arg(i), {88 + 88 * i, 272, 84, 22},
                    "Specify the first positions (hexadecimal) of Sysex messages that should be filtered out. E.g. F0 "
                    "43 10 will remove all the Sysex messages that start with this 3 bytes. Specifying F0 will remove "
                    "all Sysex messages because they all start with F0.");
        }
        AddLabel(this, "Comment:", {536, 272, 64, 22});
        Place(txtComment, {602, 272, 195, 128});
    }

    void LayoutConversion() {
        Place(popSingleMultiFile, {10, 314, 190, 22}, "Type of conversion to start.");
        popSingleMultiFile.SetRowsNoAction({"Single file conversion", "Multi file conversion"}, singleFile);
        Place(btnImportScheme, {264, 314, 84, 22}, "Import a complete conversion scheme that you previously exported.");
        Place(btnExportScheme, {352, 314, 84, 22}, "Export a complete conversion scheme for later use.");
        Place(btnResetScheme, {440, 314, 84, 22}, "Reset the complete conversion scheme to default values.");
        Place(btnFromFolder, {10, 346, 96, 22},
              "Specify the folder where the files are that will be processed in a multifile conversion.");
        Place(txtFromFolder, {114, 346, 480, 22});
        Place(btnToFolder, {10, 378, 96, 22},
              "Specify the folder where the files will be placed after processing in a multifile conversion. This "
              "folder should be empty, when a processed file already exists then further processing will be stopped.");
        Place(txtToFolder, {114, 378, 480, 22});
        for (QLabel* folder : {&txtFromFolder, &txtToFolder}) folder->setTextFormat(Qt::PlainText);
        Place(btnStart, {317, 413, 80, 22}, "Start the conversion of the file(s).");
        Place(btnCancel, {407, 413, 80, 22});
    }

    void Connect() {
        On(lstRules, "seqTweaker.TweakerDisplayRule", [this] { TweakerDisplayRule(); });
        On(btnAddRule, "seqTweaker.btnAddRule.Action", [this] { AddRule(); });
        On(btnDeleteRule, "seqTweaker.btnDeleteRule.Action", [this] { DeleteRule(); });
        On(btnResetRule, "seqTweaker.btnResetRule.Action", [this] { ResetRule(); });
        for (NumberField& filter : SysexFilter)
            On(filter, &QLineEdit::textEdited, "seqTweaker.TweakerSetSysex", [this] { TweakerSetSysex(); });
        On<CTextField>(txtComment, "seqTweaker.txtComment.Change",
                       [this] { Engine(TweakerSetComment)(txtComment.Text().toUtf8()); });
        On(btnImportScheme, "seqTweaker.btnImportScheme.Action", [this] { ImportScheme(); });
        On(btnExportScheme, "seqTweaker.btnExportScheme.Action", ExportScheme);
        On(btnResetScheme, "seqTweaker.btnResetScheme.Action", [this] { ResetScheme(); });
        On(btnFromFolder, "seqTweaker.btnFromFolder.Action",
           [this] { ChooseFolder(TweakerFromFolder, txtFromFolder); });
        On(btnToFolder, "seqTweaker.btnToFolder.Action", [this] { ChooseFolder(TweakerToFolder, txtToFolder); });
        On(btnStart, "seqTweaker.btnStart.Action", [this] { Start(); });
        On(btnCancel, "seqTweaker.btnCancel.Action", [this] { reject(); });
    }

    // Rules

    /// Deleted rules keep their numbers, so this is not the row's.
    int32_t SelectedRule() const {
        return lstRules.ListIndex() < 0 ? TweakerRule::none : lstRules.RowData(lstRules.ListIndex()).toInt();
    }

    void AddRow(int32_t rule) { lstRules.AddRowNoAction(rulePage_.TweakerRuleRowDisplay(rule), rule); }

    void RenameRow() {
        if (SelectedRule() == TweakerRule::none) return;
        lstRules.item(lstRules.ListIndex())->setText(rulePage_.TweakerRuleRowDisplay(SelectedRule()));
    }

    /// Selects the row, or the last one if there are fewer.
    void SelectRow(int row) {
        lstRules.SetListIndexNoAction(std::min(row, lstRules.count() - 1));
        TweakerDisplayRule();
    }

    void TweakerDisplay() {
        lstRules.DeleteAllRowsNoAction();
        for (int32_t number = 0; const auto rule = TweakerRule::Read(number); ++number)
            if (!rule->deleted) AddRow(number);
        SelectRow(0);
    }

    void TweakerDisplayRule() {
        rulePage_.Show(SelectedRule());
        notePage_.Show(SelectedRule());
        controllerPage_.Show(SelectedRule());
        RenameRow();
        for (int32_t i = 0; i < filters; ++i) {
            SysexFilter[i].ShowValue(QString::fromUtf8(TextOf(Engine(TweakerGetSysexFilter), i)));
            SysexFilter[i].home(false);
        }
        txtComment.SetTextNoAction(Decode(TextOf(Engine(TweakerGetComment))));
    }

    void AddRule() {
        AddRow(Engine(TweakerAddRule)());
        SelectRow(lstRules.count() - 1);
    }

    void DeleteRule() {
        const int row = lstRules.ListIndex();
        if (row < 0) return;
        if (lstRules.count() == 1) return ResetScheme();
        Engine(TweakerDeleteRule)(SelectedRule());
        const QuietChange quiet = lstRules.Quiet();
        delete lstRules.takeItem(row);
        SelectRow(row);
    }

    void ResetRule() {
        Engine(TweakerInitRule)(SelectedRule());
        TweakerDisplayRule();
    }

    // The scheme as a whole

    void TweakerSetSysex() {
        for (int32_t i = 0; i < filters; ++i) Engine(TweakerSetSysexFilter)(i, SysexFilter[i].text().toUtf8());
    }

    void ImportScheme() {
        if (ImportTable("Import Tweaker Scheme", "tweaker scheme", FileTypes::TweakerScheme, Engine(TweakerLoadScheme)))
            TweakerDisplay();
    }

    static void ExportScheme() {
        ExportTable("Export Tweaker Scheme", "tweaker scheme", FileTypes::TweakerScheme,
                    Engine(TweakerSaveSchemePrepare));
    }

    void ResetScheme() {
        Engine(TweakerInit)();
        TweakerDisplay();
    }

    void Start() {
        if (popSingleMultiFile.currentIndex() == singleFile) {
            ConvertCurrent(kind_);
            return accept();
        }
        const QFileInfo from(TweakerFromFolder);
        if (!from.isDir() || !from.isReadable()) return Tell("Specify from folder first.");
        if (!QFileInfo(TweakerToFolder).isDir()) return Tell("Specify to folder first.");
        if (ConvertFolder(kind_, TweakerFromFolder, TweakerToFolder)) accept();
    }

    CListBox lstRules{this};
    PushButton btnAddRule{"Add", this}, btnDeleteRule{"Delete", this}, btnResetRule{"Reset", this};
    QTabWidget TabPanel1{this};
    RulePage rulePage_{TabPanel1, [this] { RenameRow(); }};
    NotePage notePage_{TabPanel1};
    ControllerPage controllerPage_{TabPanel1};
    std::array<NumberField, filters> SysexFilter{NumberField(this), NumberField(this), NumberField(this),
                                                 NumberField(this), NumberField(this)};
    CommentField txtComment{this};
    PopUpMenuZeph popSingleMultiFile{this};
    PushButton btnImportScheme{"Import", this}, btnExportScheme{"Export", this}, btnResetScheme{"Reset", this};
    PushButton btnFromFolder{"From folder", this}, btnToFolder{"To folder", this};
    QLabel txtFromFolder{this}, txtToFolder{this};
    PushButton btnStart{"Start", this}, btnCancel{"Cancel", this};
    QString TweakerFromFolder, TweakerToFolder;
    Tweaked kind_;
};

const Command editTweak("EditTweak", [] {
    StopPlayingAndWait();
    seqTweaker dialog(CurrentWindow == WindowId::StyleEditor ? Tweaked::Styles : Tweaked::Songs);
    WindowOrder::Run(dialog);
});

}  // namespace
