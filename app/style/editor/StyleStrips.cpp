#include "style/editor/StyleStrips.h"

#include "shared/engine/Engine.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/Channels.h"
#include "shared/music/StyleTracks.h"
#include "shared/program/MainWindows.h"
#include "views/ChannelEditors.h"
#include "views/strips/StripEdits.h"

using namespace GlobalStuff;

bool StyleStrips::OwnsChannels() const { return CurrentWindow == WindowId::StyleEditor; }

int32_t StyleStrips::FirstRow() const { return EditedPart.bSimple ? firstStyleChannel : 0; }

StripRow StyleStrips::Row(int32_t row) const {
    const CTrack track = SettingsOfRow(row);
    return {.channel = track.DestChan,
            .muted = row != EditedPart.TrackNr,
            .drums = track.DrumTrack || track.DestChan == MidiChannel::Drums,
            .alternate = IsAlternate(row),
            .noInstrument = track.DestChan < 0 ? "" : "<undefined>"};
}

QString StyleStrips::RowName() const { return EditedPart.bSimple ? "channel" : "track"; }

QString StyleStrips::MuteInfo(int32_t row) const {
    return row == EditedPart.TrackNr ? " selected" : ", click to select";
}

void StyleStrips::RowPressed(int32_t row) {
    if (row != EditedPart.TrackNr) select_(row);
}

NewEventPlace StyleStrips::PlaceOfSetting(int32_t row) {
    if (const int32_t track = SimpleChanToTrack(controlArea, row); track >= 0) return {.ticks = 0, .track = track};
    return {.ticks = Engine(SmfBarBeatTickToTicks)(DefinedSeqId(), EditedPart.PartOffset + 1, 1, 0),
            .track = SimpleChanToTrack(EditedPart.PartNr, row)};
}

void StyleStrips::RowChanged(int32_t row) {
    const CTrack played = SettingsOfRow(row);
    CTrack initial;
    initial.GetTrack(CurrentStyleId, controlArea, played.TrackNr);
    if (initial.DestChan < 0) {  // its settings would go nowhere
        initial.DestChan = played.DestChan;
        initial.SetTrack();
    }
    if (EditedPart.bSimple) Engine(StyleSyncAlternateControls)(CurrentStyleId, row);
    changed_();
}

void StyleStrips::SendTyped(int32_t row, const PatchNumbers& patch) { SendPatch(SettingsOfRow(row).DestChan, patch); }

void StyleStrips::SendAfterRemoval(int32_t row) { SendRow(row, SettingsOfRow(row).DestChan); }

bool StyleStrips::OffersEditors(int32_t row) { return MayEditEvents(row); }

void StyleStrips::OpenEditor(int32_t window, int32_t row) {
    OpenTrackEditor(window, EditedPart.PartNr, SettingsOfRow(row).TrackNr);
}
