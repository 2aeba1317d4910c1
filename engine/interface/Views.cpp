#include <algorithm>

#include "interface/Export.h"
#include "zephnumbers.h"

namespace {

/// A size in pixels or bars, within what any screen or paper has.
int32_t Extent(int32_t size) { return std::clamp(size, 0, 32767); }

/// The tick that plays, -1 while nothing does.
int64_t PlayTick(const CZephSeq& engine) {
    return engine.transport.IsPlaying() ? engine.transport.Position() / 1000 : -1;
}

constexpr int64_t firstLiveTick = 120;  // roll and staff show nothing that plays ahead of it

std::string_view InstrumentOrText(const CMidiSequence& sequence, int32_t id, std::string& text) {
    if (IsChannelMessage(sequence.At(id).status)) return ProgramName(sequence.At(id).value1);
    text = sequence.Value1Text(id);
    std::replace_if(
        text.begin(), text.end(), [](char letter) { return letter == '\r' || letter == '\n'; }, ' ');
    return text;
}

bool IsMeasured(int32_t status) {
    return status == MetaType::Lyric || status == MetaType::Text ||
           (status <= PseudoEventStatus::Chord && status >= PseudoEventStatus::MultiVoice) ||
           (status >= MidiStatus::Program && status < MidiStatus::ChannelPressure);
}

/// The sign with an index, which becomes -1 when there is none.
const StaffSign* SignAt(const std::vector<StaffSign>& signs, int32_t* index) {
    if (!index) return nullptr;
    if (*index >= 0 && *index < std::ssize(signs)) return &signs[size_t(*index)];
    *index = -1;
    return nullptr;
}

void GiveSign(const StaffSign& sign, int32_t* kind, int32_t* x, int32_t* y, int32_t* width, int32_t* height) {
    Put(kind, sign.kind);
    Put(x, sign.box.x);
    Put(y, sign.box.y);
    Put(width, sign.box.width);
    Put(height, sign.box.height);
}

/// The steps of a note value that a menu offers; quarters for any other number.
int32_t GridOf(int32_t value) { return value == 8 || value == 16 || value == 32 ? wholeNote / value : quarterNote; }

}  // namespace

// Bar overview

int32_t BarViewCreate(int32_t slot, int32_t firstBar, int32_t numberOfBars) {
    return Export("BarViewCreate", [&](CZephSeq& engine) {
        const int32_t bars = Extent(numberOfBars);
        engine.barView = BarView(engine.Read(slot), std::min(firstBar, INT32_MAX - bars), bars);
        return int32_t(engine.barView.size());
    });
}

int32_t BarViewGetElement(int32_t index, int32_t* hasNotes, char* text, int32_t textSize) {
    return Export("BarViewGetElement", [&](const CZephSeq& engine) {
        const bool exists = index >= 0 && index < std::ssize(engine.barView);
        const BarElement element = exists ? engine.barView[size_t(index)] : BarElement();
        Put(hasNotes, int32_t{element.hasNotes});
        return CopyText(element.instrument, text, textSize);
    });
}

// Event list

void EventListCreate(int32_t slot, int32_t barOffset, int32_t barLength, int32_t* firstRowEventNr,
                     int32_t* firstRowTicks, int32_t width, int32_t height, int32_t channel, int32_t type,
                     int32_t* eventCount, int32_t* numberOfRows) {
    Export("EventListCreate", [&](CZephSeq& engine) {
        const CMidiSequence& sequence = engine.Read(slot);
        ListFilter filter{.kind = type, .channel = channel, .isLibrary = slot == SequenceSlot::Loops};
        if (slot >= SequenceSlot::FirstStyle) {
            filter.firstTick = sequence.BarStart(barOffset + 1);
            filter.endTick = sequence.BarStart(barOffset + barLength + 1);
        }
        engine.eventList.Create(sequence, filter, firstRowEventNr ? *firstRowEventNr : 0,
                                firstRowTicks ? *firstRowTicks : 0, width, height);
        Put(firstRowEventNr, engine.eventList.Number());
        Put(firstRowTicks, engine.eventList.Tick());
        Put(eventCount, engine.eventList.Count());
        Put(numberOfRows, engine.eventList.LastRow());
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
        Put(eventId, cell.eventId);
        Put(status, cell.status);
        Put(row, cell.row);
        Put(column, cell.column);
        Put(left, cell.box.x);
        Put(top, cell.box.y);
        Put(width, cell.box.width);
        Put(height, cell.box.height);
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
                                                .lowestNote = std::clamp(lowestNote, -128, 127),
                                                .beatWidth = Extent(beatWidth),
                                                .rowHeight = Extent(rowHeight),
                                                .width = Extent(canvasWidth),
                                                .height = Extent(canvasHeight)});
    });
}

void RollGetBeat(int32_t* index, int32_t* bar, int32_t* beat, int32_t* x) {
    Export("RollGetBeat", [&](const CZephSeq& engine) {
        if (!index) return;
        const auto& beats = engine.roll.Beats();
        if (*index < 0 || *index >= std::ssize(beats)) return void(*index = -1);
        const CPianoRoll::Beat& found = beats[size_t(*index)];
        Put(bar, found.bar);
        Put(beat, found.beat);
        Put(x, found.x);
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
        Put(x, found.box.x);
        Put(y, found.box.y);
        Put(width, found.box.width);
        Put(height, found.box.height);
        Put(eventId, found.id);
        Put(channel, ChannelOfStatus(event.status));
        Put(startTick, found.start);
        Put(endTick, found.end);
        Put(note, event.value1);
        Put(velocity, event.value2);
        Put(held, int32_t{engine.roll.IsHeld(found)});
    });
}

int32_t RollNotePointed(int32_t x, int32_t y, int32_t* zone) {
    return Export("RollNotePointed", [&](const CZephSeq& engine) {
        const int32_t note = engine.roll.NoteAt(x, y);
        Put(zone, engine.roll.ZoneAt(note, x));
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
        } else if (mode == RollMouseMode::TakeHold) {
            roll.Take(sequence, x, y);
        } else if (mode == RollMouseMode::Insert) {
            roll.Insert(sequence, x, y, channel, velocity, length);
        } else if (mode == RollMouseMode::Delete) {
            roll.Delete(sequence, x, y);
        }
    });
}

void RollMouseMove(int32_t x, int32_t y, int32_t* zone, int32_t* changed, int32_t* noteIndex) {
    Export("RollMouseMove", [&](CZephSeq& engine) {
        CMidiSequence* const sequence = engine.Edit(engine.rollSlot);
        const bool holds = engine.roll.Holds() && sequence;
        Put(changed, int32_t{holds});
        if (holds) return engine.roll.Drag(*sequence, x, y);
        const int32_t note = engine.roll.NoteAt(x, y);
        Put(zone, engine.roll.ZoneAt(note, x));
        Put(noteIndex, note);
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
        if (engine.roll.IsOver(sequence, tick)) return Put(mode, FollowMode::TurnPage);
        const auto note = engine.roll.NextBegun(sequence, tick);
        Put(mode, note ? FollowMode::Reached : FollowMode::NothingNew);
        if (note) Put(index, *note);
    });
}

// Staff

int32_t SmfSetEventPixels(int32_t slot, int32_t* eventId, int32_t width, int32_t height, char* text, int32_t textSize,
                          int32_t* kind) {
    return ReadSlot("SmfSetEventPixels", slot, [&](const CMidiSequence& sequence) {
        if (!eventId) return 0;
        if (*eventId && !sequence.Holds(*eventId)) {
            ReportEventId("SmfSetEventPixels", slot, sequence, *eventId);
            *eventId = -1;
            return 0;
        }
        if (*eventId) zephSeq->Edit(slot)->SetTextSize(*eventId, width, height);
        do *eventId = sequence.Next(*eventId);
        while (*eventId && !IsMeasured(sequence.At(*eventId).status));
        if (!*eventId) return 0;
        const int32_t status = sequence.At(*eventId).status;
        Put(kind, IsChannelMessage(status) ? 2 : status == PseudoEventStatus::Style ? 3 : 1);
        std::string value;
        return CopyText(InstrumentOrText(sequence, *eventId, value), text, textSize);
    });
}

void StaffCreate(int32_t slot, int32_t channel, int32_t mode, int32_t* startBar, int32_t width, int32_t height,
                 int32_t grid, int32_t resolution, int32_t lineHeight, int32_t* firstRow, int32_t* rowCount) {
    Export("StaffCreate", [&](CZephSeq& engine) {
        engine.staffSlot = slot;
        const CMidiSequence& sequence = engine.Read(slot);
        const int32_t lastPossible = sequence.BarAt(INT32_MAX) - 1;
        engine.staff.Create(sequence, {.channel = std::clamp(channel, -2, 15),
                                       .isPaper = mode == 1,
                                       .firstBar = std::clamp(startBar ? *startBar : 1, 1, lastPossible),
                                       .firstRow = firstRow ? *firstRow : 0,
                                       .width = Extent(width),
                                       .height = Extent(height),
                                       .grid = {GridOf(grid), GridOf(resolution)},
                                       .scale = {std::clamp(lineHeight, 4, 32)}});
        const StaffPage& page = engine.staff.Page();
        Put(startBar, page.nextBar);
        Put(firstRow, page.nextRow);
        Put(rowCount, page.rowCount);
    });
}

int32_t StaffGetDrawObject(int32_t* index, int32_t* kind, int32_t* x, int32_t* y, int32_t* width, int32_t* height,
                           int32_t* value, char* text, int32_t textSize, int32_t* styleEventId,
                           int32_t* variationEventId, int32_t* multiVoiceEventId) {
    return Export("StaffGetDrawObject", [&](const CZephSeq& engine) {
        const StaffSign* const sign = SignAt(engine.staff.Page().signs, index);
        if (!sign) return 0;
        GiveSign(*sign, kind, x, y, width, height);
        Put(value, sign->value);
        Put(styleEventId, sign->changes[0]);
        Put(variationEventId, sign->changes[1]);
        Put(multiVoiceEventId, sign->changes[2]);
        return CopyText(sign->text, text, textSize);
    });
}

void StaffGetDrawInsertObject(int32_t* index, int32_t* kind, int32_t* x, int32_t* y, int32_t* width, int32_t* height) {
    Export("StaffGetDrawInsertObject", [&](const CZephSeq& engine) {
        const StaffSign* const sign = SignAt(engine.staff.Preview(), index);
        if (sign) GiveSign(*sign, kind, x, y, width, height);
    });
}

void StaffGetTicksPitchChannelAt(int32_t x, int32_t y, char* startText, int32_t startTextSize, char* pitchText,
                                 int32_t pitchTextSize, int32_t* onColumn, int32_t* ticks, int32_t* pitch,
                                 int32_t* channel, int32_t* left, int32_t* right, int32_t* top, int32_t* bottom) {
    Export("StaffGetTicksPitchChannelAt", [&](CZephSeq& engine) {
        Put(channel, engine.staff.ChannelAt(y));
        const auto place = engine.staff.PlaceAt(x, y);
        Put(ticks, place ? place->tick : -1);
        Put(pitch, place ? place->key : -1);
        CopyText(place ? engine.Read(engine.staffSlot).TimeText(place->tick) : "\n", startText, startTextSize);
        CopyText(place ? NoteName(place->key) : "\n", pitchText, pitchTextSize);
        if (!place) return;
        Put(onColumn, int32_t{place->isOnColumn});
        Put(left, place->box.x);
        Put(right, place->box.x + place->box.width);
        Put(top, place->box.y);
        Put(bottom, place->box.y + place->box.height);
    });
}

int32_t StaffGetEventAt(int32_t x, int32_t y, int32_t* drawIndex) {
    return Export("StaffGetEventAt", [&](const CZephSeq& engine) {
        const int32_t event = engine.staff.EventAt(x, y);
        if (event < 0) Put(drawIndex, engine.staff.BarNumberAt(x, y));
        return event;
    });
}

void StaffInsertNote(int32_t ticks, int32_t pitch, int32_t noteValue, int32_t dots, int32_t velocity, int32_t channel) {
    Export("StaffInsertNote", [&](CZephSeq& engine) {
        CMidiSequence* const sequence = engine.Edit(engine.staffSlot);
        if (sequence) engine.staff.Insert(*sequence, ticks, pitch, noteValue, dots, velocity, channel);
    });
}

void StaffEditNote(int32_t eventId, int32_t ticks, int32_t pitch, int32_t lengthSteps, int32_t velocityChange) {
    Export("StaffEditNote", [&](CZephSeq& engine) {
        const CMidiSequence& sequence = engine.Read(engine.staffSlot);
        if (!sequence.Holds(eventId)) return ReportEventId("StaffEditNote", engine.staffSlot, sequence, eventId);
        engine.staff.Edit(*engine.Edit(engine.staffSlot), eventId, ticks, pitch, lengthSteps, velocityChange);
    });
}

void StaffGetLiveDisplay(int32_t* mode, int32_t* index, int32_t* bar) {
    Export("StaffGetLiveDisplay", [&](CZephSeq& engine) {
        const int32_t tick = int32_t(PlayTick(engine));
        if (tick < firstLiveTick || engine.staff.Page().signs.empty()) return;
        const CMidiSequence& sequence = engine.Read(engine.staffSlot);
        if (const auto turned = engine.staff.BarToTurnTo(sequence, tick)) {
            Put(mode, FollowMode::TurnPage);
            return Put(bar, *turned);
        }
        const auto sign = engine.staff.NextReached(sequence, tick);
        Put(mode, sign ? FollowMode::Reached : FollowMode::NothingNew);
        if (sign) Put(index, *sign);
    });
}
