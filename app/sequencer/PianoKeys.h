#pragma once

#include <array>
#include <map>
#include <optional>
#include <vector>

#include "platform/Canvas.h"
#include "platform/Mouse.h"

/// The on-screen piano: 88 keys, counted from the lowest. The mouse plays them, and so do the keys of the computer
/// keyboard whose names they bear. The chord keys beside those play chords, which are put together here: a click on
/// the piano while a chord key is held adds a note to it or takes it out.
class PianoKeys final : public Canvas {
    Q_OBJECT
public:
    explicit PianoKeys(QWidget* parent);

    /// Moves the computer keyboard along the piano, by white keys, as far as there are keys.
    void Shift(int32_t whiteKeys);

    /// A key of the computer keyboard goes down or up. What its press has started ends with its release.
    void ProcessKey(int32_t keyCode, bool down);

    /// Shows a key pressed or released. Sends nothing.
    void DrawKey(int32_t key, bool pressed);

    /// Shows all keys released.
    void PianoClear();

protected:
    void Draw(QPainter& painter) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void PressLost() override { EndPress(); }

private:
    struct CPianoKey {
        QRect place;
        bool black = false;
        int32_t keyCode = -1;  // of the computer key that plays it
        QString KeyCharacter;  // and its name
        bool pressed = false;
    };
    struct Note {
        int32_t key, channel;
        bool operator==(const Note&) const = default;
    };

    void MapPianoCharacters();
    int32_t KeyAt(QPoint point) const;
    void DrawKey(QPainter& painter, const CPianoKey& key) const;

    void PressMelody(int32_t keyCode);
    void PressChord(int32_t keyCode);
    void Release(int32_t keyCode);

    void Press(int32_t key);  // with the mouse
    void EndPress();
    void EditChord(int32_t key);

    void Begin(const Note& note);
    void End(const Note& note);
    void BeginChordNote(const Note& note, int32_t velocity);
    void EndChordNote(const Note& note, int32_t velocity);

    /// Another chord key that is held plays the note.
    bool ChordKeyPlaying(const Note& note) const;

    std::array<CPianoKey, 88> PianoKey;
    int32_t PianoShift = 0;
    int32_t KeyChordDown = -1;                   // the chord key pressed last, until one is released
    std::map<int32_t, std::vector<Note>> held_;  // by the computer key that plays them
    std::optional<Note> clicked_;
    MousePress press_;
};
