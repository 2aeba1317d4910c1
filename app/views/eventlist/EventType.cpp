#include "views/eventlist/EventType.h"

#include <zephnumbers.h>

#include <QKeyEvent>

#include "platform/Controls.h"
#include "platform/Dialog.h"
#include "platform/Forms.h"
#include "platform/WindowOrder.h"
#include "shared/program/Program.h"

namespace {

constexpr struct {
    const char* name;
    const char* caption;
    int column, row;
    int32_t kind;
    EventPlace lastPlace;  // that takes it
} options[] = {
    {"optNote", "Note", 0, 0, MidiStatus::NoteOn, EventPlace::StyleTrack},
    {"optPatch", "Patch", 0, 1, MidiStatus::Program, EventPlace::ControlArea},
    {"optController", "Controller", 0, 2, MidiStatus::Controller, EventPlace::ControlArea},
    {"optWheel", "Pitch Wheel", 0, 3, MidiStatus::PitchWheel, EventPlace::ControlArea},
    {"optKeyAft", "Key Aftertouch", 0, 4, MidiStatus::KeyPressure, EventPlace::StyleTrack},
    {"optChanAft", "Channel AfterTouch", 0, 5, MidiStatus::ChannelPressure, EventPlace::StyleTrack},
    {"optSysex", "System Exclusive", 1, 0, PseudoEventStatus::SystemExclusive, EventPlace::ControlArea},
    {"optTempo", "Tempo", 1, 1, MetaType::Tempo, EventPlace::StyleTrack},
    {"OptTimesig", "Timesignature", 1, 2, MetaType::TimeSignature, EventPlace::Song},
    {"optLyrics", "Lyrics", 1, 3, MetaType::Lyric, EventPlace::Song},
    {"optText", "Text", 1, 4, MetaType::Text, EventPlace::Song},
    {"optMarker", "Marker", 1, 5, MetaType::Marker, EventPlace::Song},
    {"optCopyright", "Copyright", 1, 6, MetaType::Copyright, EventPlace::Song},
    {"optChord", "Chord", 2, 0, PseudoEventStatus::Chord, EventPlace::Song},
    {"optStyle", "Style", 2, 1, PseudoEventStatus::Style, EventPlace::Song},
    {"optPart", "Style Variation", 2, 2, PseudoEventStatus::Variation, EventPlace::Song},
    {"optVoice", "Multi Voice", 2, 3, PseudoEventStatus::MultiVoice, EventPlace::Song},
    {"optMelody", "Melody", 2, 4, PseudoEventStatus::Melody, EventPlace::Song},
    {"optNoteGenerator", "Note Generator", 2, 6, PseudoEventStatus::NoteGenerator, EventPlace::ControlArea},
};

/// Of the events that only this system knows, the karaoke and the song player have just the chords.
bool IsInEdition(int32_t kind) {
    const int32_t edition = GlobalStuff::ProductCode;
    return kind >= PseudoEventStatus::Chord || (edition != EditionCode::Lumirel && edition != EditionCode::Corvane);
}

struct EventType final : Dialog {
    EventType(int32_t status, EventPlace place, QWidget* window) : Dialog("Select Event Type", {467, 246}, window) {
        setWindowFlag(Qt::WindowCloseButtonHint);
        for (const auto& option : options) {
            if (place > option.lastPlace || !IsInEdition(option.kind)) continue;
            auto& button = *new RadioButtonZeph(option.caption, this);
            PlaceAs(button, option.name, {20 + 150 * option.column, 14 + 32 * option.row, 145, 20});
            button.setChecked(option.kind == KindOfStatus(status) && status != PseudoEventStatus::NoteGenerator);
            On(button, &QAbstractButton::clicked, "EventType.SetType", [this, kind = option.kind] {
                chosen = kind;
                accept();
            });
        }
        Place(btnCancel, {20, 206, 80, 20});
        connect(&btnCancel, &PushButton::clicked, this, &QDialog::reject);
    }

    /// A choice counts at once, so no arrow key may make one.
    void showEvent(QShowEvent* event) override {
        for (auto* button : findChildren<RadioButtonZeph*>()) button->setFocusPolicy(Qt::NoFocus);
        btnCancel.setFocus();
        Dialog::showEvent(event);
    }

    void keyPressEvent(QKeyEvent* event) override {
        if (event->key() == Qt::Key_Escape) reject();
    }

    PushButton btnCancel{"Cancel", this};
    std::optional<int32_t> chosen;
};

}  // namespace

std::optional<int32_t> PickEventType(int32_t status, EventPlace place, QWidget* window) {
    EventType dialog(status, place, window);
    WindowOrder::Run(dialog);
    return dialog.chosen;
}
