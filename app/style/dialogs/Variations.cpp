// The dialogs that give a style new variations: one at a time, or the standard ones as copies of each other.

#include <QLabel>
#include <algorithm>
#include <functional>
#include <iterator>
#include <set>
#include <vector>

#include "pickers/EditDialog.h"
#include "pickers/ListPickers.h"
#include "platform/Forms.h"
#include "shared/engine/Engine.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/StyleTracks.h"
#include "shared/play/Edits.h"
#include "shared/program/Command.h"
#include "style/editor/StyleEditor.h"
#include "style/editor/StyleNames.h"

using namespace GlobalStuff;

namespace {

class StyleNewPart final : public EditDialog {
public:
    StyleNewPart() : EditDialog("StyleNewPart", "New variation", {386, 184}) {
        AddLabel(this, "Variation:", {20, 20, 76, 22});
        Place(popVariation, {98, 20, 124, 22}, "Select a variation.");
        AddLabel(this, "Length:", {244, 20, 56, 22});
        Place(txtLength, {302, 20, 48, 22}, "Length of the new variation in bars (measures).");
        AddLabel(this, "Copy from:", {20, 62, 76, 22});
        Place(popCopyFrom, {98, 62, 124, 22}, "Copy the settings from this existing style variation.");
        Place(chkCopyEvents, {244, 63, 122, 20}, "Copy the MIDI events from the style variation selected on the left.");
        Place(chkFillToLength, {244, 91, 122, 20},
              "If the style variation where the MIDI events are copied from, has less bars then the new style "
              "variation, then the MIDI events will be repeated to fill the gap.");
        PlaceButtons();

        const QStringList present = PartNames(CurrentStyleId);
        QStringList missing = StandardVariations();
        missing.removeIf([&](const QString& name) { return present.contains(name, Qt::CaseInsensitive); });
        popVariation.SetRowsNoAction(missing);
        popCopyFrom.SetRowsNoAction(QStringList{"None"} + present);
        txtLength.ShowValue(1);
        chkCopyEvents.SetValueNoAction(true);
        chkFillToLength.SetValueNoAction(true);
        SetVisible();

        On(popCopyFrom, "StyleNewPart.popCopyFrom.Change", [this] { SetVisible(); });
        On(chkCopyEvents, "StyleNewPart.chkCopyEvents.Action", [this] { SetVisible(); });
    }

private:
    void SetVisible() {
        const bool hasSource = popCopyFrom.currentIndex() > 0;
        chkCopyEvents.setVisible(hasSource);
        chkFillToLength.setVisible(hasSource && chkCopyEvents.isChecked());
    }

    bool Apply() override {
        if (popVariation.count() > 0 && !Add(popVariation.currentText().toUtf8(), WholeNumber(txtLength))) return false;
        StyleEditor::Window()->SelectVariation(static_cast<int32_t>(PartNames(CurrentStyleId).size()));
        return true;
    }

    bool Add(const QByteArray& name, int32_t bars) {
        return MayHaveBars(bars) && EditStyle("Add Variation " + name, [&] {
                   Engine(StylePartAdd)(CurrentStyleId, name, bars, popCopyFrom.currentIndex(),
                                        chkCopyEvents.isChecked(), chkFillToLength.isChecked());
               });
    }

    PopUpMenuZeph popVariation{this};
    NumberField txtLength{this};
    PopUpMenuZeph popCopyFrom{this};
    CCheckBox chkCopyEvents{"Copy events", this};
    CCheckBox chkFillToLength{"Fill to length", this};
};

class StyleVariationCopy final : public EditDialog {
public:
    StyleVariationCopy() : EditDialog("StyleVariationCopy", "Copy variations", {646, 400}) {
        const char* const grid[4][5] = {{"Intro A", "Main A", "Ending A", "Fill In AA", "Fill In AB"},
                                        {"Intro B", "Main B", "Ending B", "Fill In BB", "Fill In BA"},
                                        {"Intro C", "Main C", "Ending C", "Fill In CC", nullptr},
                                        {nullptr, "Main D", nullptr, "Fill In DD", nullptr}};
        const QStringList sources = QStringList{"<Empty>"} + PartNames(CurrentStyleId);
        for (int line = 0; line < std::ssize(grid); ++line)
            for (int column = 0; column < std::ssize(grid[line]); ++column)
                if (const char* name = grid[line][column]) AddRow(name, sources, {49 + column * 112, 34 + line * 78});
        PlaceButtons();
    }

private:
    static constexpr int32_t empty = 0;

    struct Row {
        QByteArray name;
        int32_t part;            // of this name, when the dialog opened
        PopUpMenuZeph* popPart;  // its row is the part that the variation shall be
    };

    void AddRow(const QByteArray& name, const QStringList& sources, QPoint corner) {
        const Row row{name, std::max(static_cast<int32_t>(sources.lastIndexOf(name)), empty), new PopUpMenuZeph(this)};
        PlaceAs(*row.popPart, "popPart" + QString::number(rows_.size()), {corner, QSize(100, 22)},
                "Select the variation that you want to copy to this variation.");
        row.popPart->SetRowsNoAction(sources, row.part);
        QLabel& label = AddLabel(this, name, {corner + QPoint(0, 24), QSize(100, 20)}, Qt::AlignHCenter);
        QFont font = label.font();
        font.setBold(row.part != empty);
        label.setFont(font);
        rows_.push_back(row);
    }

    bool Apply() override {
        return EditStyle("Copy Variations", [this] { Copy(); });
    }

    /// Nothing goes before all copies are made: what is replaced may be the source of another row.
    void Copy() {
        constexpr int32_t allBars = 0;
        std::set<int32_t, std::greater<>> gone;  // the last first, so that the others keep their numbers
        for (const Row& row : rows_) {
            const int32_t source = row.popPart->currentIndex();
            if (row.popPart->currentText() == row.name) continue;
            if (row.part != empty) gone.insert(row.part);
            if (source == empty) continue;
            Engine(StylePartAdd)(CurrentStyleId, row.name, row.name.contains("Fill") ? 1 : allBars, source, true, true);
            if (Engine(StyleIsTooLong)(CurrentStyleId)) return;  // deleting would hide that the copy is incomplete
        }
        for (const int32_t part : gone) Engine(StylePartDelete)(CurrentStyleId, part);
        Engine(StyleFinish)(CurrentStyleId);
    }

    std::vector<Row> rows_;
};

const Command variationAdd("VariationAdd", RunEdit<StyleNewPart>, WindowId::StyleEditor);
const Command variationCopy("VariationMultiCopy", RunEdit<StyleVariationCopy>, WindowId::StyleEditor);

}  // namespace
