// The dialogs whose edit can reach other variations than the one shown: clearing a track, and changing velocities.

#include <QLabel>
#include <vector>

#include "pickers/EditDialog.h"
#include "platform/Forms.h"
#include "shared/engine/Engine.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/StyleTracks.h"
#include "shared/play/Edits.h"
#include "shared/program/Command.h"
#include "shared/program/Settings.h"
#include "style/editor/StyleNames.h"

using namespace GlobalStuff;

namespace {

constexpr char scopeHelp[] = "Select the variations that you want to apply this change to.";
constexpr int32_t allTracks = -1;

struct PartTrack {
    int32_t part, track;
};

/// The tracks that play a row in each part of a scope. In the simple view they may be others in each.
std::vector<PartTrack> TracksInScope(int32_t row, int32_t scope) {
    const QStringList names = PartNames(CurrentStyleId);
    const auto isInScope = [&](int32_t part) {
        if (part == controlArea) return scope == UpdateScope::Everything;
        if (scope == UpdateScope::Part) return part == EditedPart.PartNr;
        return ScopeNames(names.at(part - 1)).value(scope) == ScopeNames(EditedPartName()).value(scope);
    };
    const auto playsRow = [row](int32_t part, int32_t track) {
        CTrack settings;
        settings.GetTrack(CurrentStyleId, part, track);
        return row == (EditedPart.bSimple ? settings.DestChan : track);
    };
    std::vector<PartTrack> tracks;
    for (int32_t part = controlArea; part <= names.size(); ++part) {
        if (!isInScope(part)) continue;
        for (int32_t track = 0; track < 16; ++track)
            if (row == allTracks || playsRow(part, track)) tracks.push_back({part, track});
    }
    return tracks;
}

class StyleClearTrack final : public EditDialog {
public:
    StyleClearTrack() : EditDialog("StyleClearTrack", "Clear track", {333, 140}) {
        Place(popParts, {30, 36, 273, 22}, scopeHelp);
        PlaceButtons();
        popParts.SetRowsNoAction(ScopeNames(EditedPartName()) << "All variations including control area");
    }

private:
    bool Apply() override {
        const std::vector<PartTrack> tracks = TracksInScope(EditedPart.TrackNr, popParts.currentIndex());
        const QString name =
            QString("Clear Track (%1, Track %2)").arg(popParts.currentText()).arg(EditedPart.TrackNr + 1);
        return EditStyle(name.toUtf8(), [&] {
            for (const auto& [part, track] : tracks)
                Engine(StyleTrackUpdate)(CurrentStyleId, part, track, TrackFieldCode::Clear, 0, UpdateScope::Part, "");
        });
    }

    PopUpMenuZeph popParts{this};
};

constexpr struct Mode {
    VelocityMode::Code code;
    const char *name, *caption, *help;
    const char* value;  // that it suggests; null when it needs none
    const char* undoName;
} modes[] = {
    {VelocityMode::Percent, "optChange", "Increase/decrease % note-on velocity:",
     "+1 thru +99 makes louder, -1 thru -99 makes softer.", "0", "Change Velocity"},
    {VelocityMode::Fixed, "optFixed", "Fixed note-on velocity:",
     "All note events wil have the velocity specified on the right.", "100", "Fixed Velocity"},
    {VelocityMode::Random, "optRandom", "Randomise note-on velocity:",
     "1 (small) thru 9 (large) random variety applied to the velocity value.", "2", "Random Velocity"},
    {VelocityMode::FadeIn, "optFadeIn", "Fade in", "Gradually increase the velocity from zero.", nullptr, "Fade In"},
    {VelocityMode::FadeOut, "optFadeOut", "Fade out", "Gradually decrease the velocity to zero.", nullptr, "Fade Out"},
};

/// Empty when styles play as loud as they are written.
QString LoudnessWarning() {
    const QStringList warnings{
        "Warning: Style loudness correction is avarage, as specified in Preferences/Sound Control, may neutralize the "
        "changed velocities during playing.",
        "Warning: Style loudness correction is fixed, as specified in Preferences/Sound Control, will neutralize the "
        "changed velocities during playing."};
    return warnings.value(styleLoudnessCorrection);
}

class VelocityDialog final : public EditDialog {
public:
    VelocityDialog(const QString& title, int32_t row) : EditDialog("StyleVelocity", title, {403, 294}), row_(row) {
        int top = 24;
        for (const Mode& mode : modes) {
            auto& button = *new RadioButtonZeph(mode.caption, this);
            PlaceAs(button, mode.name, {30, top, 274, 20}, mode.help);
            On(button, "StyleVelocity.optMode.Action", [this, &mode, top] { Choose(mode, top); });
            button.setChecked(&mode == modes);
            top += 32;
        }
        Place(txtValue, {312, 23, 56, 22});
        Place(popParts, {30, 200, 273, 22}, scopeHelp);
        TabLast({&txtValue, &popParts});
        PlaceButtons();
        popParts.SetRowsNoAction(ScopeNames(EditedPartName()));

        Place(txtWarning, {20, height(), width() - 40, 70});
        txtWarning.setWordWrap(true);
        txtWarning.setAlignment(Qt::AlignTop);
        txtWarning.setText(LoudnessWarning());
        if (!txtWarning.text().isEmpty()) setFixedHeight(height() + txtWarning.height());
    }

private:
    void Choose(const Mode& mode, int top) {
        NumberField::EndEdit();
        mode_ = &mode;
        txtValue.ShowValue(mode.value);
        txtValue.setVisible(mode.value != nullptr);
        txtValue.move(txtValue.x(), top - 1);
    }

    bool Apply() override {
        const int32_t value = WholeNumber(txtValue);
        const QString ofTrack = row_ == allTracks ? QString() : ",Track " + QString::number(row_ + 1);
        const QString name = mode_->undoName + (" (" + popParts.currentText()) + ofTrack + ')';
        return EditStyle(name.toUtf8(), [&] {
            for (const auto& [part, track] : TracksInScope(row_, popParts.currentIndex()))
                Engine(StyleVelocity)(CurrentStyleId, part, track, mode_->code, value, UpdateScope::Part);
            Engine(StyleFinish)(CurrentStyleId);
        });
    }

    const int32_t row_;
    const Mode* mode_ = modes;
    NumberField txtValue{this};
    PopUpMenuZeph popParts{this};
    QLabel txtWarning{this};
};

void ClearTrack() {
    if (HasVariation()) RunEdit<StyleClearTrack>();
}

void VariationVelocity() {
    if (HasVariation()) RunEdit<VelocityDialog>("Velocity for variation " + EditedPartName(), allTracks);
}

void TrackVelocity() {
    if (HasVariation()) RunEdit<VelocityDialog>("Velocity for " + EditedTrackName(), EditedPart.TrackNr);
}

const Command trackClear("TrackClear", ClearTrack, WindowId::StyleEditor);
const Command variationVelocity("VariationVelocity", VariationVelocity, WindowId::StyleEditor);
const Command trackVelocity("TrackVelocity", TrackVelocity, WindowId::StyleEditor);

}  // namespace
