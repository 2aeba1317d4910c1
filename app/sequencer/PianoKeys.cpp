#include "sequencer/PianoKeys.h"

#include <QMouseEvent>
#include <QPainter>
#include <algorithm>

#include "platform/Guarded.h"
#include "platform/Look.h"
#include "platform/NumberField.h"
#include "shared/engine/Engine.h"
#include "shared/music/Keyboard.h"
#include "shared/program/Drawing.h"
#include "shared/program/Settings.h"

using namespace GlobalStuff;

namespace {

constexpr QColor bed(0x69, 0x8F, 0xA3);
constexpr int32_t lowestNote = 21;

bool IsChordKey(int32_t keyCode) { return keyCode > 95; }

void Send(int32_t status, int32_t key, int32_t channel, int32_t velocity) {
    Engine(MidiPortSendShort)(status + channel, key + lowestNote, velocity);
}

}  // namespace

PianoKeys::PianoKeys(QWidget* parent) : Canvas(parent) {
    setFont(TextFont("Arial", 11));
    int left = -2;
    for (int32_t key = 0; key < std::ssize(PianoKey); ++key) {
        CPianoKey& made = PianoKey.at(key);
        made.black = IsBlackKey(key + lowestNote);
        if (!made.black) left += 12;
        made.place = made.black ? QRect(left + 9, 17, 7, 36) : QRect(left, 17, 13, 60);
    }
    resize(PianoKey.back().place.right() + 11, 94);
    Shift(0);
}

void PianoKeys::Shift(int32_t whiteKeys) {
    PianoShift = std::clamp(PianoShift + whiteKeys, -13, 17);
    Guarded("Sequencer.MapPianoCharacters", [this] { MapPianoCharacters(); });
    Refresh();
}

void PianoKeys::MapPianoCharacters() {
    for (CPianoKey& key : PianoKey) {
        key.keyCode = -1;
        key.KeyCharacter.clear();
    }
    for (const auto& [note, liveKey] : NoteKeys(PianoShift)) {
        CPianoKey& key = PianoKey.at(note - lowestNote);
        key.keyCode = Engine(GetKeyCode)(liveKey);
        key.KeyCharacter = KeyName(liveKey);
    }
}

void PianoKeys::Draw(QPainter& painter) {
    DrawRect(painter, 0, 0, width(), 94, bed);
    DrawRect(painter, 8, 15, width() - 16, 64, bed);
    for (const bool black : {false, true}) {
        for (const CPianoKey& key : PianoKey) {
            if (key.black != black) continue;
            DrawKey(painter, key);
            DrawShadowedString(key.KeyCharacter, painter, key.place.x() + (black ? 0 : 3), black ? 12 : 89);
        }
    }
}

void PianoKeys::DrawKey(QPainter& painter, const CPianoKey& key) const {
    const QColor released = key.black ? Qt::black : Qt::white;
    painter.fillRect(key.place, Qt::black);
    painter.fillRect(key.place.adjusted(1, 1, -1, -1), key.pressed ? QColor(0xAA, 0xAA, 0xAA) : released);
}

void PianoKeys::DrawKey(int32_t key, bool pressed) {
    Guarded("Sequencer.DrawKey", [&] {
        CPianoKey& changed = PianoKey.at(key);
        changed.pressed = pressed;
        QPainter painter(&DrawingImage());
        DrawKey(painter, changed);
        for (const int32_t neighbour : {key - 1, key + 1})  // black ones lie on the white
            if (!changed.black && neighbour >= 0 && neighbour < std::ssize(PianoKey) && PianoKey.at(neighbour).black)
                DrawKey(painter, PianoKey.at(neighbour));
        update(changed.place);
    });
}

void PianoKeys::PianoClear() {
    for (CPianoKey& key : PianoKey) key.pressed = false;
    Refresh();
}

void PianoKeys::ProcessKey(int32_t keyCode, bool down) {
    if (!down) return Release(keyCode);
    IsChordKey(keyCode) ? PressChord(keyCode) : PressMelody(keyCode);
}

void PianoKeys::PressMelody(int32_t keyCode) {
    for (int32_t key = 0; key < std::ssize(PianoKey); ++key) {
        if (PianoKey.at(key).keyCode != keyCode) continue;
        const Note note{key, PianoChannel};
        held_[keyCode].push_back(note);
        Begin(note);
    }
}

void PianoKeys::PressChord(int32_t keyCode) {
    for (const CKeyChord& chord : KeyChord) {
        if (chord.KeyCode != keyCode) continue;
        KeyChordDown = keyCode;
        std::vector<Note> notes;
        for (const int32_t key : chord.Key)
            if (key >= 0) notes.push_back({key, ChordChannel});
        for (const Note& note : notes) BeginChordNote(note, ChordVelocity);
        held_[keyCode] = notes;  // not sooner: only other keys count as playing a note
    }
}

void PianoKeys::Release(int32_t keyCode) {
    const auto released = held_.extract(keyCode);
    if (released.empty()) return;
    if (IsChordKey(keyCode)) KeyChordDown = -1;
    for (const Note& note : released.mapped()) IsChordKey(keyCode) ? EndChordNote(note, ChordVelocity) : End(note);
}

void PianoKeys::Begin(const Note& note) {
    DrawKey(note.key, true);
    Send(MidiStatus::NoteOn, note.key, note.channel, PianoVelocity);
}

void PianoKeys::End(const Note& note) {
    DrawKey(note.key, false);
    Send(MidiStatus::NoteOff, note.key, note.channel, PianoVelocity);
}

bool PianoKeys::ChordKeyPlaying(const Note& note) const {
    return std::any_of(held_.begin(), held_.end(), [&](const auto& held) {
        const auto& [keyCode, notes] = held;
        return IsChordKey(keyCode) && std::find(notes.begin(), notes.end(), note) != notes.end();
    });
}

void PianoKeys::BeginChordNote(const Note& note, int32_t velocity) {
    if (ChordKeyPlaying(note))
        Send(MidiStatus::NoteOff, note.key, note.channel, velocity);
    else
        DrawKey(note.key, true);
    Send(MidiStatus::NoteOn, note.key, note.channel, velocity);
}

void PianoKeys::EndChordNote(const Note& note, int32_t velocity) {
    if (ChordKeyPlaying(note)) return;
    DrawKey(note.key, false);
    Send(MidiStatus::NoteOff, note.key, note.channel, velocity);
}

void PianoKeys::EditChord(int32_t key) {
    const auto chord = std::find_if(KeyChord.begin(), KeyChord.end(),
                                    [this](const CKeyChord& chord) { return chord.KeyCode == KeyChordDown; });
    if (chord == KeyChord.end()) return;
    std::vector<Note>& notes = held_[KeyChordDown];
    if (const auto place = std::find(chord->Key.begin(), chord->Key.end(), key); place != chord->Key.end()) {
        *place = -1;
        const auto sounding =
            std::find_if(notes.begin(), notes.end(), [=](const Note& note) { return note.key == key; });
        if (sounding == notes.end()) return;
        const Note note = *sounding;
        notes.erase(sounding);
        EndChordNote(note, PianoVelocity);
    } else if (const auto free = std::find(chord->Key.begin(), chord->Key.end(), -1); free != chord->Key.end()) {
        *free = key;
        BeginChordNote({key, ChordChannel}, PianoVelocity);
        notes.push_back({key, ChordChannel});
    }
}

int32_t PianoKeys::KeyAt(QPoint point) const {
    int32_t found = -1;
    for (int32_t key = 0; key < std::ssize(PianoKey); ++key)
        if (PianoKey.at(key).place.contains(point) && (PianoKey.at(key).black || found < 0)) found = key;
    return found;
}

void PianoKeys::Press(int32_t key) {
    if (key < 0) return;
    if (KeyChordDown >= 0) return EditChord(key);
    clicked_ = {key, PianoChannel};
    Begin(*clicked_);
}

void PianoKeys::EndPress() {
    if (press_.End() && clicked_) End(*std::exchange(clicked_, std::nullopt));
}

void PianoKeys::mousePressEvent(QMouseEvent* event) {
    Guarded("Sequencer.Piano.MouseDown", [&] {
        NumberField::EndEdit();
        if (press_.Begin(*event)) Press(KeyAt(event->position().toPoint()));
    });
}

void PianoKeys::mouseReleaseEvent(QMouseEvent* event) {
    Guarded("Sequencer.Piano.MouseUp", [&] {
        if (event->button() == press_.Button()) EndPress();
    });
}
