#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <set>
#include <tuple>

#include "Delivered.h"
#include "chords/Chord.h"
#include "sequence/FileBuffer.h"

namespace {

const std::filesystem::path content = CONTENT;

/// All files of a folder with an extension, by name.
std::map<std::string, std::vector<uint8_t>> Files(const char* folder, const char* extension) {
    std::map<std::string, std::vector<uint8_t>> files;
    for (const auto& entry : std::filesystem::directory_iterator(content / folder))
        if (entry.path().extension() == extension) files[entry.path().stem()] = ReadBytes(entry.path());
    return files;
}

using EventValues = std::tuple<int32_t, int32_t, int32_t, int32_t, int32_t, std::string>;

std::vector<EventValues> EventsOf(const CMidiSequence& song) {
    std::vector<EventValues> events;
    for (int32_t id = song.First(); id; id = song.Next(id)) {
        const CMidiEvent& event = song.At(id);
        events.emplace_back(event.ticks, event.status, event.value1, event.value2, event.value3, song.Details(id).text);
    }
    return events;
}

/// Notes of a song's first four channels, as (start, end, channel, key).
std::vector<std::array<int32_t, 4>> VoicesOf(const CMidiSequence& song) {
    std::vector<std::array<int32_t, 4>> notes;
    for (int32_t id = song.First(); id; id = song.Next(id)) {
        const CMidiEvent& event = song.At(id);
        if (IsNoteOn(event.status) && (event.status & 15) < 4)
            notes.push_back({event.ticks, song.At(event.partner).ticks, event.status & 15, event.value1});
    }
    return notes;
}

}  // namespace

TEST(DeliveredSongs, HaveMelodyWordsChordsAndBand) {
    const auto songs = Files("MIDI files", ".mid");
    EXPECT_EQ(songs.size(), 18u);
    for (const auto& [name, bytes] : songs) {
        CMidiSequence song;
        ASSERT_TRUE(song.ReadFile(bytes)) << name;
        std::map<int32_t, int32_t> events;  // by status
        for (int32_t id = song.First(); id; id = song.Next(id)) {
            ++events[song.At(id).status];
            if (song.At(id).status != PseudoEventStatus::Style) continue;
            EXPECT_TRUE(exists(content / "Styles" / song.Details(id).text)) << name;
        }
        EXPECT_EQ(events[MetaType::Copyright], 1) << name;
        EXPECT_GT(events[144], 100) << name;
        EXPECT_GT(events[MetaType::Lyric], 15) << name;
        EXPECT_GT(events[PseudoEventStatus::Chord], 15) << name;
        EXPECT_GT(events[144 + 9], 100) << name;
        EXPECT_GT(events[144 + 10], 50) << name;
    }
}

TEST(DeliveredSongs, AreTheSameAfterSaveAndLoad) {
    for (const auto& [name, bytes] : Files("MIDI files", ".mid")) {
        CMidiSequence song, again;
        ASSERT_TRUE(song.ReadFile(bytes)) << name;
        for (const int32_t type : {0, 1}) {
            ASSERT_TRUE(again.ReadFile(song.WriteFile({.name = name, .type = type}))) << name;
            auto expected = EventsOf(song), found = EventsOf(again);
            std::sort(expected.begin(), expected.end());
            std::sort(found.begin(), found.end());
            EXPECT_EQ(expected, found) << name;
        }
    }
}

// Voices in the same octave keep a third apart or meet on one note.
TEST(DeliveredSongs, HaveNoVoicesThatRub) {
    for (const auto& [name, bytes] : Files("MIDI files", ".mid")) {
        CMidiSequence song;
        song.ReadFile(bytes);
        const auto notes = VoicesOf(song);
        for (const auto& [start, end, channel, key] : notes)
            for (const auto& [otherStart, otherEnd, otherChannel, otherKey] : notes) {
                const int32_t distance = std::abs(key - otherKey);
                const bool together = std::min(end, otherEnd) - std::max(start, otherStart) > 60;
                EXPECT_FALSE(channel < otherChannel && together && (distance == 1 || distance == 2))
                    << name << " " << song.TimeText(start) << " " << NoteName(key) << " " << NoteName(otherKey);
            }
    }
}

// Intros and endings have chords of their own.
TEST(DeliveredSongs, HaveABandThatKeepsToTuneAndChord) {
    for (const auto& [name, bytes] : Files("MIDI files", ".mid")) {
        CMidiSequence song;
        song.ReadFile(bytes);
        std::set<int32_t> tune, chord;
        for (const auto& [start, end, channel, key] : VoicesOf(song)) tune.insert(key % 12);
        bool isSung = false;
        for (int32_t id = song.First(); id; id = song.Next(id)) {
            const CMidiEvent& event = song.At(id);
            if (event.status == PseudoEventStatus::Variation)
                isSung = song.Details(id).text.starts_with("Main") || song.Details(id).text.starts_with("Fill");
            if (event.status == PseudoEventStatus::Chord) {
                chord = {event.value3};
                const CChord type{0, event.value2};
                for (const int8_t tone : type.Tones()) chord.insert((event.value1 + tone) % 12);
            }
            if (!isSung || !IsNoteOn(event.status) || (event.status & 15) < 8 || (event.status & 15) == 9) continue;
            EXPECT_TRUE(tune.contains(event.value1 % 12) || chord.contains(event.value1 % 12))
                << name << " " << song.TimeText(event.ticks) << " " << NoteName(event.value1);
        }
    }
}

TEST(DeliveredSongs, BringTheirPictures) {
    CMidiSequence song;
    ASSERT_TRUE(song.ReadFile(ReadBytes(content / "MIDI files" / "example pictures and subtitles.mid")));
    int32_t pictures = 0;
    for (int32_t id = song.First(); id; id = song.Next(id)) {
        const std::string& text = song.Details(id).text;
        if (song.At(id).status != MetaType::Marker || !text.starts_with("picture:")) continue;
        EXPECT_TRUE(exists(content / "MIDI files" / text.substr(8))) << text;
        ++pictures;
    }
    EXPECT_EQ(pictures, 5);
}

TEST(DeliveredSheets, HoldStyleTempoTextAndType) {
    const auto sheets = Files("Songs", ".sng");
    EXPECT_EQ(sheets.size(), 4u);
    for (const auto& [name, bytes] : sheets) {
        CFileBuffer file(bytes);
        const auto magic = file.Bytes(12);
        EXPECT_EQ(std::string(magic.begin(), magic.end()), "CRV songfile");
        EXPECT_EQ(file.Number(), 2);
        EXPECT_EQ(file.Number(), 4);
        EXPECT_EQ(file.Number(), 1);
        EXPECT_TRUE(exists(content / "Styles" / file.Text())) << name;
        EXPECT_EQ(file.Number(), 2);
        EXPECT_GT(file.Number(), 50);
        EXPECT_EQ(file.Number(), 3);
        EXPECT_NE(file.Text().find("\r.{i}"), std::string_view::npos) << name;
        EXPECT_EQ(file.Number(), 21);
        EXPECT_EQ(file.Number(), 0);
        EXPECT_TRUE(file.Ok() && !file.Left()) << name;
    }
}

TEST(DeliveredLoops, BeginWithTheirInstruments) {
    CMidiSequence library;
    ASSERT_TRUE(library.ReadFile(ReadBytes(content / "Files" / "midiloops.mid")));
    EXPECT_EQ(library.ticksPerQuarter, 480);
    int32_t loops = 0, start = -1;
    std::array<int32_t, 16> programAt{};
    for (int32_t id = library.First(); id; id = library.Next(id)) {
        const CMidiEvent& event = library.At(id);
        const size_t channel = size_t(event.status & 15);
        if (event.status == MetaType::Marker) {
            start = event.ticks;
            EXPECT_EQ(library.BarStart(library.BarAt(start)), start) << library.Details(id).text;
            loops += library.Details(id).text != "END";
        } else if ((event.status & 0xF0) == 192) {
            programAt[channel] = event.ticks;
        } else if (IsNoteOn(event.status)) {
            EXPECT_EQ(programAt[channel], start) << library.TimeText(event.ticks);
        }
    }
    EXPECT_GT(loops, 20);
}
