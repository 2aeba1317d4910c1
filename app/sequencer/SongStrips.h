#pragma once

#include "views/strips/StripsHost.h"

/// The strips of a song: a row is a channel, which the first column mutes or solos.
class SongStrips final : public StripsHost {
public:
    bool OwnsChannels() const override;
    StripRow Row(int32_t row) const override;
    QString RowName() const override { return "channel"; }
    QString MuteCaption() const override { return "m"; }
    QString MuteInfo(int32_t row) const override;

    void MutePressed(int32_t row, Qt::MouseButton button) override;
    NewEventPlace PlaceOfNewEvent(int32_t row) const override { return {.ticks = 0, .track = row}; }
    void SendTyped(int32_t row, const PatchNumbers& patch) override;
    void SendAfterRemoval(int32_t row) override;
    void OpenEditor(int32_t window, int32_t row) override;
};
