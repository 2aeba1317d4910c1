#pragma once

#include <QFile>
#include <map>
#include <string>
#include <utility>

#include "ProgramTest.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/StyleTracks.h"
#include "style/editor/StyleEditor.h"

/// The style editor, in its simple view on Main A, with a style as keyboards have them. Counted from 0:
///
///     tracks 8, 9      drums on channels 8 and 9
///     track 2          the bass on channel 10; its high key differs in each variation
///     tracks 3, 4, 5   a guitar on channel 11: for major, for minor, and its string noises
///     track 6          a pad on channel 12, in Main B only
///
/// Main A and Main B have two bars, Fill In AA one. Each track has program 10 + track and volume 70 + track in the
/// control area, and a note in every bar. The bass changes its volume in the middle of Main A.
struct KeyboardStyle : ProgramTest {
    static constexpr int32_t bass = 2, major = 3, minor = 4, noises = 5, pad = 6;
    static constexpr int32_t bassChannel = 10, guitarChannel = 11;
    static constexpr int32_t mainA = 1, mainB = 2, fill = 3;

    KeyboardStyle() {
        Build();
        QFile file(Path());
        EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write(SavedBytes(Slot())) > 0);
        file.close();
        EXPECT_TRUE(GlobalStuff::UseStyle(Path(), 0));
        Original = SavedBytes(Slot());
        Open<StyleEditor>();
    }

    static QString Path() { return File("Styles/Keyboard.sty"); }
    static int32_t Slot() { return SequenceSlot::OfStyle(GlobalStuff::CurrentStyleId); }
    static SeqView& Strips() { return Control<SeqView>("seqView", *StyleEditor::Window()); }
    static QPoint Cell(int32_t row, SeqElementType type) { return Strips().PlaceOf({row, type}).center(); }
    static void ChooseRow(int32_t row) { Click(Strips(), Cell(row, SeqElementType::Mute)); }

    /// By part and track: its settings and events as text.
    using Tracks = std::map<std::pair<int32_t, int32_t>, std::string>;
    static Tracks AllTracks() {
        Tracks tracks;
        for (int32_t next = 0;; ++next) {
            int32_t part = next, firstBar = 0, bars = 0;
            Engine(StyleGetPartBars)(GlobalStuff::CurrentStyleId, &part, &firstBar, &bars);
            if (part < 0) return tracks;
            for (int32_t track = 0; track < 16; ++track) tracks[{part, track}] = part ? SettingsText(part, track) : "";
            for (const SongEvent& event : EventsOf(Slot())) {
                const int32_t ticks = event.ticks - firstBar * Bar();
                if (!IsChannelMessage(event.status) || ticks < 0 || ticks >= bars * Bar()) continue;
                for (const int32_t number : {ticks, event.Kind(), event.value1, event.value2})
                    tracks[{part, event.Channel()}] += std::to_string(number) + ' ';
            }
        }
    }

    /// Where the style differs from what AllTracks gave before, as part:track: "0:2 1:2 ".
    static std::string ChangedSince(Tracks before) {
        std::string changed;
        for (const auto& [place, text] : AllTracks())
            if (before[place] != text)
                changed += std::to_string(place.first) + ':' + std::to_string(place.second) + ' ';
        return changed;
    }

    /// One Undo gives the file back to the byte.
    void ExpectOneUndoRestores() const {
        EXPECT_TRUE(SavedBytes(Slot()) != Original) << "nothing has changed";
        RunMenuItem("EditUndo");
        EXPECT_TRUE(SavedBytes(Slot()) == Original) << "one Undo has not restored the style";
    }

    static void Note(int32_t slot, int32_t ticks, int32_t track, int32_t key, int32_t length) {
        AddEvent(slot, ticks, MidiStatus::NoteOn + track, key, 80);
        AddEvent(slot, ticks + length, MidiStatus::NoteOff + track, key);
    }

    static int32_t Bar() { return Engine(SmfBarBeatTickToTicks)(Slot(), 2, 1, 0); }

    QByteArray Original;

private:
    static std::string SettingsText(int32_t part, int32_t number) {
        CTrack track;
        track.GetTrack(GlobalStuff::CurrentStyleId, part, number);
        std::string text = track.Name.toStdString();
        for (const int32_t value :
             {track.DestChan, int32_t{track.DrumTrack}, track.ChordNote, track.ChordType, track.Ntr, track.Ntt,
              track.HighKey, track.NoteLowLimit, track.NoteHighLimit, track.RetriggerRule})
            text += ' ' + std::to_string(value);
        for (const bool plays : track.NoteMute) text += plays ? '+' : '-';
        for (const bool plays : track.ChordMute) text += plays ? '+' : '-';
        return text;
    }

    static void Build() {
        constexpr int32_t firstMinorType = 8;
        const std::map<int32_t, int32_t> channels{{8, 8},
                                                  {9, 9},
                                                  {bass, bassChannel},
                                                  {major, guitarChannel},
                                                  {minor, guitarChannel},
                                                  {noises, guitarChannel},
                                                  {pad, 12}};
        const int32_t style = GlobalStuff::CurrentStyleId;
        const auto update = [&](int32_t part, int32_t track, int32_t field, int32_t value) {
            Engine(StyleTrackUpdate)(style, part, track, field, value, UpdateScope::Part, "");
        };
        GlobalStuff::InitStyle();
        for (const char* name : {"Main A", "Main B"}) Engine(StylePartAdd)(style, name, 2, 0, false, false);
        Engine(StylePartAdd)(style, "Fill In AA", 1, 0, false, false);
        for (const int32_t part : {mainA, mainB, fill}) {
            for (int32_t track = 8; track < 16; ++track) update(part, track, TrackFieldCode::Clear, 0);
            for (const auto& [track, channel] : channels) {
                if (track == pad && part != mainB) continue;
                update(part, track, TrackFieldCode::Channel, channel);
                for (int32_t bar = 2 * part - 1; bar < (part == fill ? 6 : 2 * part + 1); ++bar)
                    Note(Slot(), bar * Bar(), track, track == noises ? 100 : 48, Bar() / 4);
            }
            update(part, 8, TrackFieldCode::Drum, 1);
            update(part, bass, TrackFieldCode::HighKey, 4 + part);
            for (const int32_t number : {major, minor}) {
                CTrack track;
                track.GetTrack(style, part, number);
                for (int32_t type = 0; type < CTrack::chordTypes; ++type)
                    track.ChordMute.at(type) = (type < firstMinorType) == (number == major);
                track.SetTrack();
            }
        }
        for (const auto& [track, channel] : channels) {
            AddEvent(Slot(), 0, MidiStatus::Program + track, 10 + track);
            AddEvent(Slot(), 0, MidiStatus::Controller + track, ControllerNumber::Volume, 70 + track);
        }
        AddEvent(Slot(), 2 * Bar(), MidiStatus::Controller + bass, ControllerNumber::Volume, 30);
    }
};
