#pragma once

#include <QString>
#include <cstdint>

#include "pickers/PatchName.h"

/// What a row of the strips stands for: a channel of the song, or a track or channel of a style.
struct StripRow {
    int32_t channel = -1;  // where it sounds; -1: it is not in use, and can't be edited
    bool muted = false;
    bool drums = false;
    bool alternate = false;  // several tracks play it
    QString noInstrument;    // shown where it has no program
};

/// Where a row gets a setting for which it has no event yet.
struct NewEventPlace {
    int32_t ticks = 0;
    int32_t track = 0;  // the channel in the event's status
};

/// What the channel strips ask of the window that shows them. Rows count from 0 to 15, as in SeqChannel.
class StripsHost {
public:
    // What is shown

    /// Whether SeqChannel is for these strips now. While it is another window's, they stay as they are.
    virtual bool OwnsChannels() const = 0;

    /// Rows ahead of it are left out.
    virtual int32_t FirstRow() const { return 0; }

    virtual StripRow Row(int32_t row) const = 0;

    /// "channel" or "track".
    virtual QString RowName() const = 0;

    /// The heading of the first column, and what the info line says of a row's cell there.
    virtual QString MuteCaption() const = 0;
    virtual QString MuteInfo(int32_t row) const = 0;

    // What the user does

    /// Comes first at every press in a row, also one that is not in use.
    virtual void RowPressed(int32_t /*row*/) {}

    virtual void MutePressed(int32_t /*row*/, Qt::MouseButton /*button*/) {}

    virtual NewEventPlace PlaceOfNewEvent(int32_t row) const = 0;

    /// Events of the row have been added, changed or removed. The strips show it afterwards.
    virtual void RowChanged(int32_t /*row*/) {}

    /// Makes a change heard once the strips show it: a typed program or bank, or the removal of an event.
    virtual void SendTyped(int32_t row, const PatchNumbers& patch) = 0;
    virtual void SendAfterRemoval(int32_t row) = 0;

    /// False when the row's events can't be edited; the host tells the user why.
    virtual bool OffersEditors(int32_t /*row*/) { return true; }
    virtual void OpenEditor(int32_t window, int32_t row) = 0;

protected:
    ~StripsHost() = default;
};
