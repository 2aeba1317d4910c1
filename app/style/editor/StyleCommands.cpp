// The commands of the style editor that need no dialog.

#include "shared/engine/Engine.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/Channels.h"
#include "shared/music/StyleTracks.h"
#include "shared/play/Edits.h"
#include "shared/program/Command.h"
#include "shared/program/Settings.h"
#include "style/editor/StyleNames.h"
#include "style/editor/StyleStrips.h"
#include "views/strips/StripEdits.h"

using namespace GlobalStuff;

namespace {

void DeleteVariation() {
    if (!HasVariation()) return;
    const int32_t part = EditedPart.PartNr;
    EditStyle("Delete Variation " + PartName(CurrentStyleId, part),
              [&] { Engine(StylePartDelete)(CurrentStyleId, part); });
}

void Simplify() {
    EditStyle("Simplify Style", [] { Engine(StyleSimplify)(CurrentStyleId); });
}

void InitTrack() {
    constexpr int32_t initialVolume = 90;
    const int32_t part = EditedPart.PartNr, row = EditedPart.TrackNr;
    if (!HasVariation() || !MayEditEvents(row)) return;
    const QByteArray name =
        " Track:Initialize (" + PartName(CurrentStyleId, part) + ",Track " + QByteArray::number(row + 1) + ')';
    EditStyle(name, [&] {
        const int32_t track = TrackOfRow(part, row);
        if (track < 0) return;
        for (const int32_t field : {TrackFieldCode::Clear, TrackFieldCode::Defaults, TrackFieldCode::Channel})
            Engine(StyleTrackUpdate)(CurrentStyleId, part, track, field, row, UpdateScope::Part, "");
        SequencerSetBar(0);  // events that were in force have gone with the track
        for (const Knob& knob : knobs) {
            if (knob.controller == ControllerNumber::Volume)
                StoreKnob(row, StyleStrips::PlaceOfSetting(row), knob, initialVolume);
            if (knob.controller == ControllerNumber::Pan)
                StoreKnob(row, StyleStrips::PlaceOfSetting(row), knob, ctrlDefault10);
        }
    });
}

const Command variationDelete("VariationDelete", DeleteVariation, WindowId::StyleEditor);
const Command simplifyStyle("EditSimplifyStyle", Simplify, WindowId::StyleEditor);
const Command trackInit("TrackInit", InitTrack, WindowId::StyleEditor);

}  // namespace
