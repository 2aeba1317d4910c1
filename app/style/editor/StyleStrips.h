#pragma once

#include <functional>
#include <utility>

#include "views/strips/StripsHost.h"

/// The strips of the variation that the style editor shows: a row is a track or, in the simple view, a channel. The
/// first column marks the current one.
class StyleStrips final : public StripsHost {
public:
    /// select makes a row the current one, and shows it. changed comes after each change of events.
    StyleStrips(std::function<void(int32_t row)> select, std::function<void()> changed)
        : select_(std::move(select)), changed_(std::move(changed)) {}

    bool OwnsChannels() const override;
    int32_t FirstRow() const override;
    StripRow Row(int32_t row) const override;
    QString RowName() const override;
    QString MuteCaption() const override { return {}; }
    QString MuteInfo(int32_t row) const override;

    void RowPressed(int32_t row) override;
    NewEventPlace PlaceOfNewEvent(int32_t row) const override { return PlaceOfSetting(row); }
    void RowChanged(int32_t row) override;
    void SendTyped(int32_t row, const PatchNumbers& patch) override;
    void SendAfterRemoval(int32_t row) override;
    bool OffersEditors(int32_t row) override;
    void OpenEditor(int32_t window, int32_t row) override;

    /// In the control area. A channel that has no track there gets its settings at the start of the variation.
    static NewEventPlace PlaceOfSetting(int32_t row);

private:
    std::function<void(int32_t row)> select_;
    std::function<void()> changed_;
};
