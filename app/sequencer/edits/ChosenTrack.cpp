#include "sequencer/edits/ChosenTrack.h"

#include "shared/engine/Engine.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/StyleTracks.h"

using namespace GlobalStuff;

std::optional<ChosenTrack> ChosenTrack::Find() {
    int32_t part = EditedPart.PartNr, offset = 0, length = 0;
    if (!HasVariation()) return {};
    Engine(StyleGetPartBars)(CurrentStyleId, &part, &offset, &length);
    if (part < 1) return {};
    return ChosenTrack{.slot = SequenceSlot::OfStyle(CurrentStyleId),
                       .part = part,
                       .row = EditedPart.TrackNr,
                       .firstBar = offset + 1,
                       .lastBar = offset + length,
                       .partName = TextOf(Engine(StyleGetPartName), CurrentStyleId, &part)};
}

QByteArray ChosenTrack::Mask() const {
    QByteArray mask(16, '0');
    if (const int32_t track = SimpleChanToTrack(part, row); track >= 0) mask[track] = '1';
    return mask;
}

QByteArray ChosenTrack::UndoName(const QByteArray& edit) const {
    return edit + " (" + partName + ",Track " + QByteArray::number(row + 1) + ')';
}
