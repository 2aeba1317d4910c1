#pragma once

#include <QByteArray>
#include <cstdint>
#include <initializer_list>
#include <iterator>
#include <optional>

#include "zephnumbers.h"

// Reading the events of a song or style, and making one undo step of several changes.

/// Whether a number names an event. What stands for "none" is 0 in some places and -1 in others.
constexpr bool IsEvent(int32_t id) { return id >= 100; }

/// Key and velocity, controller and value, or root, type and bass of a chord.
struct EventValues {
    int32_t value1 = 0, value2 = 0, value3 = 0;
};

struct SongEvent : EventValues {
    int32_t id = 0;  // 0: ahead of the first event
    int32_t ticks = 0;
    int32_t status = 0;

    /// The status without a channel.
    int32_t Kind() const { return KindOfStatus(status); }

    /// 0 to 15, of a channel message.
    int32_t Channel() const { return status & 15; }

    bool StartsNote() const { return IsNoteOn(status) && value2 > 0; }
    bool EndsNote() const { return IsNote(status) && !StartsNote(); }
};

/// The event behind one, or for id 0 the first. Behind the last, the result's id is no event.
SongEvent EventAfter(int32_t slot, int32_t id);

/// All events in their order: for (const SongEvent& event : EventsOf(slot)). Delete none on the way.
class EventsOf {
public:
    explicit EventsOf(int32_t slot) : slot_(slot) {}

    struct Iterator {
        int32_t slot;
        SongEvent event;

        const SongEvent& operator*() const { return event; }
        void operator++() { event = EventAfter(slot, event.id); }
        bool operator==(std::default_sentinel_t) const { return !IsEvent(event.id); }
    };
    Iterator begin() const { return {slot_, EventAfter(slot_, 0)}; }
    std::default_sentinel_t end() const { return {}; }

private:
    int32_t slot_;
};

/// The values of an event, or nothing for an id that is none. One that has gone is in the log with the place.
std::optional<EventValues> ValuesOf(int32_t slot, int32_t id, const QByteArray& place);

/// The text by which SmfEditCopy takes these kinds of events.
QByteArray KindMask(std::initializer_list<EditKindMask::Code> kinds);

/// For the edits of ranges: all sixteen channels take part.
inline constexpr char allChannels[] = "1111111111111111";

/// All changes of a song's events while it lives are one undo step of this name.
class UndoStep {
public:
    UndoStep(int32_t slot, QByteArray name);
    ~UndoStep();
    UndoStep(const UndoStep&) = delete;
    UndoStep& operator=(const UndoStep&) = delete;

private:
    int32_t slot_;
    QByteArray name_;
};
