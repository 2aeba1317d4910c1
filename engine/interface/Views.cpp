#include "interface/Export.h"

namespace {

/// The tick that plays, -1 while nothing does.
int64_t PlayTick(const CZephSeq& engine) {
    return engine.transport.IsPlaying() ? engine.transport.Position() / 1000 : -1;
}

constexpr int64_t firstLiveTick = 120;  // roll and staff show nothing that plays ahead of it

}  // namespace

// Bar overview

int32_t BarViewCreate(int32_t slot, int32_t firstBar, int32_t numberOfBars) {
    return Export("BarViewCreate", [&](CZephSeq& engine) {
        engine.barView = BarView(engine.Read(slot), firstBar, numberOfBars);
        return int32_t(engine.barView.size());
    });
}

int32_t BarViewGetElement(int32_t index, int32_t* hasNotes, char* text, int32_t textSize) {
    return Export("BarViewGetElement", [&](const CZephSeq& engine) {
        const bool exists = index >= 0 && index < std::ssize(engine.barView);
        const BarElement element = exists ? engine.barView[size_t(index)] : BarElement();
        Give(hasNotes, int32_t{element.hasNotes});
        return CopyText(element.instrument, text, textSize);
    });
}

// Event list

void EventListCreate(int32_t slot, int32_t barOffset, int32_t barLength, int32_t* firstRowEventNr,
                     int32_t* firstRowTicks, int32_t width, int32_t height, int32_t channel, int32_t type,
                     int32_t* eventCount, int32_t* numberOfRows) {
    Export("EventListCreate", [&](CZephSeq& engine) {
        constexpr int32_t librarySlot = 96, firstStyle = 100;
        const CMidiSequence& sequence = engine.Read(slot);
        ListFilter filter{.kind = type, .channel = channel, .isLibrary = slot == librarySlot};
        if (slot >= firstStyle) {
            filter.firstTick = sequence.BarStart(barOffset + 1);
            filter.endTick = sequence.BarStart(barOffset + barLength + 1);
        }
        engine.eventList.Create(sequence, filter, firstRowEventNr ? *firstRowEventNr : 0,
                                firstRowTicks ? *firstRowTicks : 0, width, height);
        Give(firstRowEventNr, engine.eventList.Number());
        Give(firstRowTicks, engine.eventList.Tick());
        Give(eventCount, engine.eventList.Count());
        Give(numberOfRows, engine.eventList.LastRow());
    });
}

int32_t EventListGetElement(int32_t* index, int32_t* eventId, int32_t* status, int32_t* row, int32_t* column,
                            char* caption, int32_t captionSize, int32_t* left, int32_t* top, int32_t* width,
                            int32_t* height) {
    return Export("EventListGetElement", [&](const CZephSeq& engine) {
        if (!index) return 0;
        if (!engine.eventList.Holds(*index)) {
            *index = -1;
            return 0;
        }
        const CEventList::Cell cell = engine.eventList.At(*index);
        Give(eventId, cell.eventId);
        Give(status, cell.status);
        Give(row, cell.row);
        Give(column, cell.column);
        Give(left, cell.box.x);
        Give(top, cell.box.y);
        Give(width, cell.box.width);
        Give(height, cell.box.height);
        return CopyText(cell.caption, caption, captionSize);
    });
}

int32_t EventListGetElementAt(int32_t x, int32_t y) {
    return Export("EventListGetElementAt", [&](const CZephSeq& engine) { return engine.eventList.CellAt(x, y); });
}

int32_t EventListGetLiveDisplay(void) {
    return Export("EventListGetLiveDisplay", [&](const CZephSeq& engine) {
        const int64_t tick = PlayTick(engine);
        return tick < 0 ? -1 : engine.eventList.RowAt(tick);
    });
}

// Piano roll

void RollPrepare(int32_t slot, int32_t channel, int32_t* leftTick, int32_t lowestNote, int32_t beatWidth,
                 int32_t rowHeight, int32_t canvasWidth, int32_t canvasHeight, int32_t /*mode*/) {
    Export("RollPrepare", [&](CZephSeq& engine) {
        engine.rollSlot = slot;
        engine.roll.Prepare(engine.Read(slot), {.channel = channel,
                                                .leftTick = leftTick ? *leftTick : 0,
                                                .lowestNote = lowestNote,
                                                .beatWidth = beatWidth,
                                                .rowHeight = rowHeight,
                                                .width = canvasWidth,
                                                .height = canvasHeight});
    });
}

void RollGetBeat(int32_t* index, int32_t* bar, int32_t* beat, int32_t* x) {
    Export("RollGetBeat", [&](const CZephSeq& engine) {
        if (!index) return;
        const auto& beats = engine.roll.Beats();
        if (*index < 0 || *index >= std::ssize(beats)) return void(*index = -1);
        const CPianoRoll::Beat& found = beats[size_t(*index)];
        Give(bar, found.bar);
        Give(beat, found.beat);
        Give(x, found.x);
    });
}

void RollGetNote(int32_t* index, int32_t* x, int32_t* y, int32_t* width, int32_t* height, int32_t* eventId,
                 int32_t* channel, int32_t* startTick, int32_t* endTick, int32_t* note, int32_t* velocity,
                 int32_t* held) {
    Export("RollGetNote", [&](const CZephSeq& engine) {
        if (!index) return;
        const auto& notes = engine.roll.Notes();
        const CMidiSequence& sequence = engine.Read(engine.rollSlot);
        const bool exists = *index >= 0 && *index < std::ssize(notes) && sequence.Holds(notes[size_t(*index)].id);
        if (!exists) return void(*index = -1);
        const CPianoRoll::Note& found = notes[size_t(*index)];
        const CMidiEvent& event = sequence.At(found.id);
        Give(x, found.box.x);
        Give(y, found.box.y);
        Give(width, found.box.width);
        Give(height, found.box.height);
        Give(eventId, found.id);
        Give(channel, event.status & 15);
        Give(startTick, found.start);
        Give(endTick, found.end);
        Give(note, event.value1);
        Give(velocity, event.value2);
        Give(held, int32_t{engine.roll.IsHeld(found)});
    });
}

int32_t RollNotePointed(int32_t x, int32_t y, int32_t* zone) {
    return Export("RollNotePointed", [&](const CZephSeq& engine) {
        const int32_t note = engine.roll.NoteAt(x, y);
        Give(zone, int32_t{engine.roll.ZoneAt(note, x)});
        return note;
    });
}

void RollMouseDown(int32_t x, int32_t y, int32_t mode, int32_t length, int32_t velocity, int32_t channel,
                   int32_t gridCode, int32_t contextual) {
    RollMouseUp();  // of a press whose release got lost
    Export("RollMouseDown", [&](CZephSeq& engine) {
        CPianoRoll& roll = engine.roll;
        if (!engine.Edit(engine.rollSlot)) return;
        CMidiSequence& sequence = *engine.Edit(engine.rollSlot);
        roll.SetGrid(sequence, gridCode);
        if (contextual == 1) {
            const auto note = roll.Listen(sequence, x, y);
            if (note) MidiPortSendShort(note->status, note->value1, note->value2);
        } else if (mode == 0) {
            roll.Take(sequence, x, y);
        } else if (mode == 1) {
            roll.Insert(sequence, x, y, channel, velocity, length);
        } else if (mode == 2) {
            roll.Delete(sequence, x, y);
        }
    });
}

void RollMouseMove(int32_t x, int32_t y, int32_t* zone, int32_t* changed, int32_t* noteIndex) {
    Export("RollMouseMove", [&](CZephSeq& engine) {
        CMidiSequence* const sequence = engine.Edit(engine.rollSlot);
        const bool holds = engine.roll.Holds() && sequence;
        Give(changed, int32_t{holds});
        if (holds) return engine.roll.Drag(*sequence, x, y);
        const int32_t note = engine.roll.NoteAt(x, y);
        Give(zone, int32_t{engine.roll.ZoneAt(note, x)});
        Give(noteIndex, note);
    });
}

void RollMouseUp(void) {
    Export("RollMouseUp", [](CZephSeq& engine) {
        const auto note = engine.roll.Release();
        if (note) MidiPortSendShort(note->status, note->value1, 0);
    });
}

void RollGetLiveDisplay(int32_t* mode, int32_t* index) {
    Export("RollGetLiveDisplay", [&](CZephSeq& engine) {
        const int64_t tick = PlayTick(engine);
        if (tick < firstLiveTick) return;
        const CMidiSequence& sequence = engine.Read(engine.rollSlot);
        if (engine.roll.IsOver(sequence, tick)) return Give(mode, 3);
        const auto note = engine.roll.NextBegun(sequence, tick);
        Give(mode, int32_t{note.has_value()});
        if (note) Give(index, *note);
    });
}
