// Inserting, deleting, and the edit of a cell: in a field laid over it, or in a picker.

#include <optional>

#include "pickers/ChordPicker.h"
#include "pickers/ListPickers.h"
#include "pickers/PatchName.h"
#include "platform/Forms.h"
#include "shared/engine/Engine.h"
#include "shared/engine/Events.h"
#include "shared/files/FileDialogs.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/Texts.h"
#include "shared/play/Transport.h"
#include "views/eventlist/EventList.h"
#include "views/eventlist/EventType.h"
#include "views/eventlist/NoteGenerator.h"

using namespace GlobalStuff;

namespace {

bool HasNumberAsValue1(int32_t status) {
    return IsChannelMessage(status) || status == MetaType::Tempo || status == MetaType::TimeSignature;
}

}  // namespace

void EventList::ConnectEditing() {
    Place(txtEdit, {0, 0, 0, RowHeight + 4});
    Place(PopupButton, {0, 0, RowHeight + 4, RowHeight + 4});
    SpinWheel1.setObjectName("SpinWheel");
    txtEdit.setAlignment(Qt::AlignCenter);
    txtEdit.hide();
    PopupButton.hide();
    On(txtEdit, &NumberField::Left, "EventList.EditFinish", [this](bool changed) { EditFinish(changed); });
    On(SpinWheel1, &SpinWheel::Stepped, "EventList.EventValueScroll", [this](int delta) { EventValueScroll(delta); });
    On(PopupButton, "EventList.PopupButton.Action", [this] {
        NumberField::EndEdit();  // the picker begins with what was typed
        if (edited_.status == PseudoEventStatus::Chord) return ChooseChord(edited_);
        ChooseVariation(edited_);
    });
}

void EventList::Change(const Cell& cell, const std::function<void()>& work) {
    if (!ValuesOf(cell.slot, cell.eventId, "EventList.EditFinish")) return;
    host_.ChangeEvents([&] { host_.InListedPart(work); });
}

void EventList::InsertEvent() {
    const int32_t original = CursorEventId();
    const int32_t kind = IsControlArea() ? EventListKind::Controllers : listed_.kind;
    host_.ChangeEvents(
        [&] { host_.InListedPart([&] { Engine(SmfInsertEvent)(listed_.slot, original, kind, listed_.channel, 0); }); });
}

void EventList::DeleteEvent() {
    Cell cell{listed_.slot, CursorEventId()};
    Change(cell, [&] { Engine(SmfDeleteEvent)(cell.slot, &cell.eventId); });
}

void EventList::EditStart(int row, int column) {
    const Cell cell{listed_.slot, RowAt(row).eventId, RowAt(row).status, column};
    StopPlayingAndWait();
    if (RowAt(row).eventId != cell.eventId) return;  // the song has turned the page on its way out
    SetCursor(row);
    if (IsControlArea() && (column == Ticks || column == Channel || column == Length)) return;
    if (column == Type) return ChooseType(cell);
    if (cell.status == PseudoEventStatus::Melody) return;
    if (column != Value1 && CellText(row, column).trimmed().isEmpty()) return;
    switch (column == Value1 ? KindOfStatus(cell.status) : 0) {
        case MidiStatus::Program:
            return ChoosePatch(cell);
        case PseudoEventStatus::MultiVoice:
            return ChooseMultiVoice(cell);
        case PseudoEventStatus::Style:
            return ChooseStyle(cell);
        case PseudoEventStatus::NoteGenerator:
            return ChooseNoteGenerator(cell);
        default:
            edited_ = cell;
            return OpenField(row);
    }
}

// The field

void EventList::OpenField(int row) {
    const int column = edited_.column;
    const int32_t status = edited_.status;
    const QRect cell = CellPlace(row, column).translated(pos());
    const QString text = CellText(row, column);
    txtEdit.setGeometry(cell.x(), cell.y() - 2, cell.width(), txtEdit.height());
    txtEdit.setFont(FontOf(RowAt(row), column));
    txtEdit.setText(column == Value1 ? CleanValue1(text, status) : text.trimmed());
    txtEdit.CursorColumn = column;
    txtEdit.ClickAt(press_.Start() + pos() - txtEdit.pos());
    txtEdit.raise();
    txtEdit.show();
    txtEdit.setFocus();

    if (column != Value1 || HasNumberAsValue1(status)) {
        if (!IsControlArea()) SpinWheel1.ShowBeside(&txtEdit, 3);
    } else if (status == PseudoEventStatus::Chord || status == PseudoEventStatus::Variation ||
               (status == MetaType::Marker && IsControlArea())) {
        PopupButton.move(txtEdit.x() + txtEdit.width(), txtEdit.y());
        PopupButton.raise();
        PopupButton.show();
    }
}

void EventList::EditFinish(bool changed) {
    if (window()->focusWidget() == &txtEdit) TakeFocusFromField();  // else hiding hands it to the next control
    SpinWheel1.hide();
    PopupButton.hide();
    txtEdit.hide();

    const Cell cell = edited_;
    const QByteArray text = cell.status == PseudoEventStatus::Text ? txtEdit.text().toUtf8() : Convert(txtEdit.text());
    const auto write = [&] {
        switch (int32_t id = cell.eventId; cell.column) {
            case Ticks:
                return Engine(SmfSetEventTicks)(cell.slot, &id, text);
            case Channel:
                return Engine(SmfSetEventChannel)(cell.slot, id, text);
            case Value1:
                return Engine(SmfSetEventValue1)(cell.slot, id, text);
            case Value2:
                return Engine(SmfSetEventValue2)(cell.slot, id, text);
            default:
                return Engine(SmfSetEventLength)(cell.slot, id, text);
        }
    };
    if (changed) Change(cell, write);
    host_.EditEnded(cell.eventId, changed);
}

void EventList::EventValueScroll(int delta) {
    if (!txtEdit.hasSelectedText()) txtEdit.SelectRangeAtCaret();
    const int32_t field = edited_.column < Type ? edited_.column + 1 : edited_.column;  // the engine skips the type
    constexpr int32_t room = 512;
    QByteArray text = txtEdit.text().toUtf8().left(room - 1).leftJustified(room, '\0');
    Engine(SmfEventValueScroll)(edited_.slot, edited_.eventId, field, txtEdit.SelectedRange, delta, text.data(), room);
    txtEdit.setText(QString(text.constData()).trimmed());
    txtEdit.HighlightRange();
}

// The pickers

void EventList::ChooseType(Cell cell) {
    const EventPlace place = IsControlArea()                         ? EventPlace::ControlArea
                             : cell.slot == SequenceSlot::StyleTrack ? EventPlace::StyleTrack
                                                                     : EventPlace::Song;
    const std::optional<int32_t> kind = PickEventType(cell.status, place, window());
    if (!kind) return;
    if (*kind == PseudoEventStatus::Style) return ChooseStyle(cell);
    Change(cell, [&] { Engine(SmfSetEventType)(cell.slot, cell.eventId, *kind, listed_.channel); });
}

void EventList::ChoosePatch(Cell cell) {
    PatchNumbers present;
    Engine(SmfGetPatchMsbLsb)(cell.slot, cell.eventId, &present.program, &present.msb, &present.lsb);
    const std::optional<PatchNumbers> patch = PickPatch(present, window());
    if (!patch) return;
    Change(cell, [&] { Engine(SmfSetPatchMsbLsb)(cell.slot, cell.eventId, patch->program, patch->msb, patch->lsb); });
    host_.EditEnded(cell.eventId, true);
}

void EventList::ChooseMultiVoice(Cell cell) {
    const auto present = ValuesOf(cell.slot, cell.eventId, "EventList.EditStart");
    const auto voice = present ? PickMultiVoice(present->value1, window()) : std::nullopt;
    if (voice) Change(cell, [&] { Engine(SmfSetEventValue1)(cell.slot, cell.eventId, QByteArray::number(*voice)); });
}

/// The event is touched only when the style is there, so that a Cancel or a damaged file loses nothing.
void EventList::ChooseStyle(Cell cell) {
    const QString file = PickStyleName();
    int32_t style = StyleSlot::AnyFree;
    if (!LoadStyle(file, style, -1, -1, {})) return;
    Change(cell, [&] {
        const UndoStep step(cell.slot, "Select style");
        Engine(SmfSetEventType)(cell.slot, cell.eventId, PseudoEventStatus::Style, listed_.channel);
        Engine(SmfSetEventValue1)(cell.slot, cell.eventId, file.toUtf8());
        Engine(StyleAttach)(style, cell.slot, cell.eventId);
    });
}

void EventList::ChooseNoteGenerator(Cell cell) {
    const std::optional<QString> text = PickNoteGenerator(GetEventValue1(cell.slot, cell.eventId), window());
    if (text) Change(cell, [&] { Engine(SmfSetEventValue1)(cell.slot, cell.eventId, text->toUtf8()); });
}

void EventList::ChooseChord(Cell cell) {
    auto chord = ValuesOf(cell.slot, cell.eventId, "Chord.Activate");
    if (!chord || !PickChord(chord->value1, chord->value2, chord->value3, window())) return;
    Change(cell, [&] { Engine(SmfSetEventDB)(cell.slot, cell.eventId, chord->value1, chord->value2, chord->value3); });
}

void EventList::ChooseVariation(Cell cell) {
    const std::optional<QString> name = PickVariation(GetEventValue1(cell.slot, cell.eventId), window());
    if (name) Change(cell, [&] { Engine(SmfSetEventValue1)(cell.slot, cell.eventId, name->toUtf8()); });
}
