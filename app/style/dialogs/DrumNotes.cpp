// The dialog that edits the engine's drum note table and applies it to the style editor's track.

#include <QPainter>
#include <QStyledItemDelegate>
#include <algorithm>

#include "pickers/EditDialog.h"
#include "platform/Forms.h"
#include "shared/engine/Engine.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/files/TableFiles.h"
#include "shared/music/Instruments.h"
#include "shared/music/StyleTracks.h"
#include "shared/play/Edits.h"
#include "shared/program/Command.h"
#include "style/editor/StyleNames.h"

using namespace GlobalStuff;

namespace {

constexpr int32_t notes = 128;
constexpr char fileKind[] = "note conversion table";

bool Exists(int32_t note) { return note >= 0 && note < notes; }

constexpr struct {
    const char* heading;
    int left;
} columns[] = {{"Old", 4}, {"New", 64}, {"Velocity", 124}, {"Delete", 214}};

/// Shows the parts of a row's text, which tabs divide, in the columns.
class Columns final : public QStyledItemDelegate {
public:
    QString displayText(const QVariant&, const QLocale&) const override { return " "; }

    void paint(QPainter* painter, const QStyleOptionViewItem& row, const QModelIndex& index) const override {
        QStyledItemDelegate::paint(painter, row, index);
        const bool selected = row.state.testFlag(QStyle::State_Selected);
        painter->setPen(row.palette.color(selected ? QPalette::HighlightedText : QPalette::Text));
        QStringList cells = index.data().toString().split('\t');
        for (const auto& column : columns)
            if (!cells.isEmpty())
                painter->drawText(row.rect.adjusted(column.left, 0, 0, 0), Qt::AlignVCenter, cells.takeFirst());
    }
};

/// What the table makes of a note.
struct Conversion {
    static Conversion Of(int32_t note) {
        Conversion entry;
        Engine(GetDrumNoteConversion)(note, &entry.newNote, &entry.velocity, &entry.remove);
        return entry;
    }
    void Store(int32_t note) const { Engine(SetDrumNoteConversion)(note, newNote, velocity, remove); }

    int32_t newNote = 0;  // a file may name one that does not exist
    int32_t velocity = 0;
    bool remove = false;
};

class DrumNoteDialog final : public Dialog {
public:
    DrumNoteDialog() : Dialog("Drum note conversion for " + EditedTrackName(), {498, 391}, WindowOrder::Front()) {
        Layout();
        Connect();
        for (int32_t note = 0; note < notes; ++note) lbNotes.AddRowNoAction({});
        ShowConversionTable();
    }

private:
    void Layout() {
        for (const auto& [heading, left] : columns) AddLabel(this, heading, {21 + left, 12, 58, 20});
        Place(lbNotes, {20, 34, 292, 302},
              "Select a drumnote in this tabel and edit the conversion values on the right.");
        AddGroup(this, "Notation", {328, 14, 150, 80});
        Place(optNotes, {342, 40, 120, 20}, "Display note pitches as C0 thru G10.");
        Place(optDecimal, {342, 64, 120, 20}, "Display note pitches as 0 thru 127.");
        AddLabel(this, "Edit values:", {328, 112, 150, 20});
        AddLabel(this, "New:", {328, 140, 62, 22});
        Place(popNew, {392, 140, 86, 22},
              "Select the new note pitch (=druminstrument) to which the old note pitch must be converted.");
        AddLabel(this, "Velocity:", {328, 172, 62, 22});
        Place(txtVelocity, {392, 172, 56, 22},
              "Specify an increase or decrease value for the velocity (loudness) of this note. A value of 100 leads to "
              "the maximum value of 127 and a value of -100 leads to the minimum value of 1.");
        Place(chkDelete, {328, 204, 150, 20}, "Select delete if you want to remove these notes.");
        Place(chkInAllVariations, {328, 284, 150, 20},
              "Select this option if you want to apply the conversion not only on the current variation but on all "
              "variations in the style.");
        Place(btnApply, {328, 314, 150, 22}, "Apply the conversion.");
        Place(btnLoad, {20, 352, 80, 22}, "Load a conversion table.");
        Place(btnSave, {126, 352, 80, 22}, "Save this conversion table for later use.");
        Place(btnNew, {232, 352, 80, 22}, "Set default values for all the notes in the conversion table.");
        Place(btnExit, {398, 352, 80, 22}, "Exit this window.");
        lbNotes.setItemDelegate(&columns_);
        optNotes.SetValueWithoutAction(true);
    }

    void Connect() {
        On(lbNotes, "DrumNoteConversion.lbNotes.Change", [this] { ShowEntry(); });
        On(optNotes, "DrumNoteConversion.optNotes.Action", [this] { ShowConversionTable(); });
        On(optDecimal, "DrumNoteConversion.optDecimal.Action", [this] { ShowConversionTable(); });
        On(popNew, "DrumNoteConversion.popNew.Change", [this] { SetDrumNote(); });
        On(txtVelocity, "DrumNoteConversion.txtVelocity.LostFocus", [this] { SetDrumNote(); });
        On(chkDelete, "DrumNoteConversion.chkDelete.Action", [this] { SetDrumNote(); });
        On(btnApply, "DrumNoteConversion.btnApply.Action", [this] { Apply(); });
        On(btnLoad, "DrumNoteConversion.btnLoad.Action", [this] { Load(); });
        On(btnSave, "DrumNoteConversion.btnSave.Action", Save);
        On(btnNew, "DrumNoteConversion.btnNew.Action", [this] {
            for (int32_t note = 0; note < notes; ++note) Conversion{.newNote = note}.Store(note);
            ShowConversionTable();
        });
        connect(&btnExit, &PushButton::clicked, this, &QDialog::accept);
    }

    QString Name(int32_t note) const {
        return optNotes.isChecked() && Exists(note) ? NoteName(note) : QString::number(note);
    }

    void ShowConversionTable() {
        QStringList names;
        for (int32_t note = 0; note < notes; ++note) {
            names << Name(note);
            ShowRow(note);
        }
        popNew.SetRowsNoAction(names);
        lbNotes.SetListIndexNoAction(0);
        ShowEntry();
    }

    void ShowRow(int32_t note) {
        const Conversion entry = Conversion::Of(note);
        const QStringList cells{Name(note), Name(entry.newNote), QString::number(entry.velocity),
                                entry.remove ? "delete" : ""};
        lbNotes.item(note)->setText(cells.join('\t'));
    }

    void ShowEntry() {
        if (lbNotes.ListIndex() < 0) return;
        const Conversion entry = Conversion::Of(lbNotes.ListIndex());
        popNew.SetIndexWithoutAction(Exists(entry.newNote) ? entry.newNote : -1);
        txtVelocity.ShowValue(entry.velocity);
        chkDelete.SetValueNoAction(entry.remove);
    }

    void SetDrumNote() {
        const int32_t note = lbNotes.ListIndex();
        if (note < 0) return;
        Conversion entry = Conversion::Of(note);
        if (popNew.currentIndex() >= 0) entry.newNote = popNew.currentIndex();
        entry.velocity = static_cast<int32_t>(std::clamp<double>(txtVelocity.Number(), -100, 100));
        entry.remove = chkDelete.isChecked();
        entry.Store(note);
        ShowRow(note);
    }

    void Apply() {
        const int32_t row = EditedPart.TrackNr;
        const QByteArray variation = chkInAllVariations.isChecked() ? "" : PartName(CurrentStyleId, EditedPart.PartNr);
        EditStyle("Drum note conversion " + variation + " track: " + QByteArray::number(row + 1),
                  [&] { Engine(DrumNoteConversion)(SequenceSlot::OfStyle(CurrentStyleId), variation, row); });
    }

    void Load() {
        if (ImportTable("Load Note Conversion Table", fileKind, FileTypes::NoteConversionTable, Engine(LoadNct)))
            ShowConversionTable();
    }

    static void Save() {
        ExportTable("Export Note Conversion Table", fileKind, FileTypes::NoteConversionTable, Engine(SaveNctPrepare));
    }

    Columns columns_;
    CListBox lbNotes{this};
    RadioButtonZeph optNotes{"Notes", this};
    RadioButtonZeph optDecimal{"Decimal", this};
    PopUpMenuZeph popNew{this};
    NumberField txtVelocity{this};
    CCheckBox chkDelete{"Delete", this};
    CCheckBox chkInAllVariations{"In all variations", this};
    PushButton btnApply{"Apply", this};
    PushButton btnLoad{"Load", this};
    PushButton btnSave{"Save", this};
    PushButton btnNew{"New", this};
    PushButton btnExit{"Exit", this};
};

void ConvertDrumNotes() {
    if (HasVariation()) RunEdit<DrumNoteDialog>();
}

const Command trackDrumNotes("TrackDrumNotes", ConvertDrumNotes, WindowId::StyleEditor);

}  // namespace
