#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "ExpectSound.h"
#include "Fuzz.h"
#include "sequence/EventEdits.h"
#include "sequence/MidiSequence.h"

namespace {

using Bytes = std::vector<uint8_t>;

/// A file image from its tracks, each without header; texts are easier to write than bytes.
Bytes File(int32_t format, int32_t division, const std::vector<std::string>& tracks, const std::string& behind = "") {
    std::string file("MThd\0\0\0\6", 8);
    const auto number = [&](size_t value, int32_t size) {
        while (size--) file += char(value >> (8 * size));
    };
    number(size_t(format), 2);
    number(tracks.size(), 2);
    number(size_t(division), 2);
    for (const std::string& track : tracks) {
        file += "MTrk";
        number(track.size(), 4);
        file += track;
    }
    file += behind;
    return {file.begin(), file.end()};
}

/// "00 90 3C 64" as bytes, with texts in quotes: "00 FF 05 02 'la'".
std::string Track(const std::string& text) {
    std::string bytes;
    for (size_t i = 0; i < text.size();) {
        if (text[i] == ' ') {
            ++i;
        } else if (text[i] == '\'') {
            const size_t end = text.find('\'', i + 1);
            bytes += text.substr(i + 1, end - i - 1);
            i = end + 1;
        } else {
            bytes += char(std::stoi(text.substr(i, 2), nullptr, 16));
            i += 2;
        }
    }
    return bytes;
}

/// Every event in a line: time, status, values, text and, for a note, its length.
std::string Contents(const CMidiSequence& sequence) {
    std::string lines;
    for (int32_t id = sequence.First(); id; id = sequence.Next(id)) {
        const CMidiEvent& event = sequence.At(id);
        for (const int32_t value : {event.ticks, int32_t{event.status}, event.value1, event.value2, event.value3})
            lines += std::to_string(value) + " ";
        if (event.partner && IsNoteOn(event.status)) lines += "length " + sequence.LengthText(id);
        lines += sequence.Details(id).text + "\n";
    }
    return lines;
}

/// Start and end of every note.
std::string Notes(const CMidiSequence& sequence) {
    std::string notes;
    for (int32_t id = sequence.First(); id; id = sequence.Next(id)) {
        const CMidiEvent& event = sequence.At(id);
        if (!IsNoteOn(event.status)) continue;
        notes += std::to_string(event.ticks) + " " + std::to_string(sequence.At(event.partner).ticks) + ", ";
    }
    return notes;
}

}  // namespace

TEST(MidiFile, ReadsWhatOtherProgramsWrite) {
    CMidiSequence song;
    ASSERT_TRUE(song.ReadFile(File(1, 96,
                                   {Track("00 FF 03 04 'Song' 00 FF 51 03 07 A3 14 00 FF 58 04 03 02 18 08"
                                          "00 FF 59 02 FE 00 60 FF 06 05 'Verse' 60 FF 51 03 06 1A 80 00 FF 2F 00"),
                                    Track("00 FF 03 05 'Piano' 00 C0 05 00 90 3C 64 30 3C 00 00 3E 40 30 3E 00"
                                          "00 F0 03 43 10 4C 10 F7 02 08 F7 00 F7 02 FA FB 00 80 40 00")},
                                   "junk")));
    EXPECT_EQ(song.ticksPerQuarter, 96);
    EXPECT_EQ(song.tempo, 120);
    EXPECT_EQ(song.signature, (TimeSignature{3, 4}));
    EXPECT_EQ(Contents(song), R"(0 89 0 0 0 FE 00 
0 3 0 0 0 Piano
0 192 5 0 0 
0 144 60 100 0 length 0:0048 
48 128 60 0 0 
48 144 62 64 0 length 0:0048 
96 6 0 0 0 Verse
96 128 62 0 0 
96 -1 0 0 0 F0 43 10 4C 08 F7 
112 -1 0 0 0 F7 FA FB 
192 81 150 0 0 
)");
}

TEST(MidiFile, KeepsASongWhole) {
    CMidiSequence song;
    song.SetTempo(97);
    song.SetSignature({6, 8}, 960);
    int32_t tick = 0;
    const auto add = [&](int32_t status, int32_t value1, int32_t value2, int32_t value3, const char* text) {
        song.Add(
            {.ticks = tick += 100, .value1 = value1, .value2 = value2, .value3 = value3, .status = int16_t(status)},
            text);
    };
    for (int32_t channel = 0; channel < 16; channel += 3) {
        tick += 100;
        song.AddNote({.ticks = tick, .value1 = 60 + channel, .value2 = 1 + channel, .status = int16_t(144 + channel)},
                     tick + 50);
    }
    for (const int32_t kind : {160, 176, 224}) add(kind + 9, 127, 3, 0, "");
    for (const int32_t kind : {192, 208}) add(kind + 15, 99, 0, 0, "");
    for (const int32_t kind : {1, 2, 3, 4, 5, 6, 7, 31}) add(kind, 0, 0, 0, "F\xFCr dich, \xC3\xBC");
    for (const int32_t kind : {33, 84, 89, 127}) add(kind, 0, 0, 0, "00 FF 7D ");
    add(-1, 0, 0, 0, "F0 7E 7F 09 01 F7 ");
    add(-1, 0, 0, 0, "F7 FA ");
    add(81, 133, 0, 0, "");
    add(-2, 9, 10, 7, "");
    add(-2, -1, 0, -1, "");
    add(-2, 4, 0, 4, "");
    for (int32_t status = -11; status < -2; ++status) add(status, 1, -2, 300, "Main B, 1");
    add(6, 0, 0, 0, "ZS:part,0,0,Main B");
    add(88, 3, 4, 0, "");
    song.LineUpSignatures();

    for (const int32_t type : {0, 1})
        for (const int32_t subType : {0, 1})
            for (const bool meta : {false, true}) {
                const FileOptions options{.name = "Song", .type = type, .subType = subType, .metaSongData = meta};
                CMidiSequence read;
                const Bytes file = song.WriteFile(options);
                ASSERT_TRUE(read.ReadFile(file));
                EXPECT_EQ(Contents(read), Contents(song)) << type << subType << meta;
                EXPECT_EQ(read.tempo, 97);
                EXPECT_EQ(read.SignatureAt(0), (TimeSignature{6, 8}));
                EXPECT_EQ(read.ticksPerQuarter, 960);
                EXPECT_FALSE(read.IsChanged());
                CMidiSequence again;
                ASSERT_TRUE(again.ReadFile(read.WriteFile(options)));
                EXPECT_EQ(again.WriteFile(options), read.WriteFile(options)) << type << subType << meta;
            }
}

TEST(MidiFile, KeepsExactTemposUntilTheyChange) {
    CMidiSequence song;
    ASSERT_TRUE(song.ReadFile(File(0, 96, {Track("00 FF 51 03 07 A3 14 60 FF 51 03 07 A3 14")})));
    const Bytes exact = song.WriteFile({});
    const int32_t id = song.First();
    for (const int32_t tempo : {121, 120}) song.Change(id, {.value1 = tempo, .status = MetaType::Tempo});
    const Bytes changed = song.WriteFile({});
    EXPECT_EQ(exact, File(0, 96,
                          {Track("00 FF 58 04 04 02 18 08 00 FF 51 03 07 A3 14 00 FF 03 00"
                                 "60 FF 51 03 07 A3 14 00 FF 2F 00")}));
    EXPECT_EQ(changed, File(0, 96,
                            {Track("00 FF 58 04 04 02 18 08 00 FF 51 03 07 A3 14 00 FF 03 00"
                                   "60 FF 51 03 07 A1 20 00 FF 2F 00")}));
}

TEST(MidiFile, CountsBarsInEveryTimeSignature) {
    CMidiSequence song;
    ASSERT_TRUE(song.ReadFile(File(0, 480, {Track("8F 00 FF 58 04 03 02 18 08 96 40 FF 05 02 'la'")})));
    EXPECT_EQ(song.TimeText(song.LastTick()), "4:01:0000") << "a bar of four beats and two of three";
}

TEST(MidiFile, KeepsTheStyleSectionBehindTheTracks) {
    const std::string section("CASM\0\0\0\3abcOTSc", 15);
    CMidiSequence song;
    ASSERT_TRUE(song.ReadFile(File(0, 96, {Track("00 90 3C 64 60 3C 00 00 FF 2F 00")}, section)));
    const Bytes file = song.WriteFile({.type = 1});
    EXPECT_EQ(std::string(file.end() - 15, file.end()), section);
    EXPECT_EQ(file[9], 0) << "such files have one track";
}

TEST(MidiFile, BringsNotesInOrder) {
    const struct {
        const char *track, *notes;
    } cases[] = {
        {"00 90 3C 64 10 3C 50 10 3C 00 10 3C 00", "0 16, 16 48, "},  // overlapping: the second ends later
        {"00 90 3C 64 10 3C 50 10 3C 00 10 3E 10 10 3E 00", "0 16, 16 32, 48 64, "},  // one note-off for two
        {"00 90 3C 64 00 3C 50 10 3C 00 10 3C 00", "0 16, "},                         // doubled
        {"00 90 3C 64 10 3C 50 00 3C 00 10 3C 00", "0 16, 16 32, "},  // the old one's end behind the new one
        {"00 90 3C 64 10 3E 50 10 3E 00", "0 32, 16 32, "},           // never ended
        {"00 99 24 64 00 89 24 00 10 89 24 00", "0 0, "},             // without length, ended twice
    };
    for (const auto& [track, notes] : cases) {
        CMidiSequence song;
        ASSERT_TRUE(song.ReadFile(File(0, 96, {Track(track)})));
        ExpectSound(song);
        EXPECT_EQ(Notes(song), notes) << track;
    }
}

TEST(MidiFile, VoicesThatShareAKeyKeepTheirEnds) {
    const std::string held = Track("00 90 3C 64 60 3C 00"), inner = Track("30 90 3C 64 10 3C 00"),
                      doubled = Track("00 90 3C 64 10 3C 00 10 3C 64 40 3C 00");
    const struct {
        std::vector<std::string> tracks;
        const char* notes;
    } cases[] = {
        {{held, inner}, "0 48, 48 64, "}, {{inner, held}, "0 48, 48 64, "}, {{held, doubled}, "0 32, 32 96, "}};
    for (const auto& [tracks, notes] : cases) {
        CMidiSequence song;
        ASSERT_TRUE(song.ReadFile(File(1, 96, tracks)));
        ExpectSound(song);
        EXPECT_EQ(Notes(song), notes);
    }
}

TEST(MidiFile, ANoteDraggedOverAnotherLeavesThatAsItIs) {
    CMidiSequence song, read;
    song.AddNote({.ticks = 0, .value1 = 60, .value2 = 90, .status = 144}, 960);
    song.AddNote({.ticks = 480, .value1 = 60, .value2 = 90, .status = 144}, 600);
    ASSERT_TRUE(read.ReadFile(song.WriteFile({})));
    EXPECT_EQ(Notes(read), "0 480, 480 600, ");
    EXPECT_EQ(Notes(song), "0 960, 480 600, ");
}

TEST(MidiFile, CountsFilmFramesAndOddDivisions) {
    CMidiSequence song;
    ASSERT_TRUE(song.ReadFile(File(0, 0xE728, {Track("00 FF 51 03 06 1A 80 83 74 90 3C 64 83 74 3C 00")})));
    EXPECT_EQ(song.ticksPerQuarter, 500) << "25 frames of 40 ticks: a second is two quarter notes";
    EXPECT_EQ(song.tempo, 120);
    EXPECT_EQ(song.LastTick(), 1000);
    ASSERT_TRUE(song.ReadFile(File(0, 1, {Track("03 90 3C 64 01 3C 00")})));
    EXPECT_EQ(song.ticksPerQuarter, 24);
    EXPECT_EQ(song.LastTick(), 96);
}

TEST(MidiFile, RefusesWhatIsNone) {
    CMidiSequence song;
    song.Add({.ticks = 5, .status = MetaType::Lyric}, "la");
    const std::string before = Contents(song);
    const Bytes file = File(1, 96, {Track("00 90 3C 64")});
    const std::vector<std::string> many(100, Track("00 90 3C 64"));
    for (const Bytes& wrong : {Bytes{}, Bytes(file.begin(), file.begin() + 4), File(2, 96, {Track("00 90 3C 64")}),
                               File(1, 96, many), File(1, 0, {Track("00 90 3C 64")}), File(1, 96, {})}) {
        EXPECT_FALSE(song.ReadFile(wrong));
        EXPECT_EQ(Contents(song), before);
    }
}

TEST(MidiFile, DamagedFilesAreReadSoundly) {
    Fuzz("midi", [](std::span<const uint8_t> file) {
        CMidiSequence song;
        if (!song.ReadFile(file)) return;
        ExpectSound(song);
        for (const FileOptions& options : {FileOptions{}, FileOptions{.type = 1, .subType = 1}}) {
            CMidiSequence again;
            ASSERT_TRUE(again.ReadFile(song.WriteFile(options)));
            EXPECT_EQ(again.LastTick(), song.LastTick());
            ExpectSound(again);
        }
    });
}

TEST(MidiFile, SkipsStrayMessagesAndKnowsWhenMusicIsLost) {
    const struct {
        const char* track;
        size_t missing;  // bytes at the end of the file
        int32_t lastTick;
        bool cutShort;
    } cases[] = {
        {"00 90 3C 64 01 F8 01 F2 10 20 01 F1 05 01 F3 01 01 FE 01 3C 00 00 FF 2F 00", 0, 6, false},
        {"00 90 3C 64 05 3C 00", 0, 5, false},
        {"00 90 3C 64 05 3C 00 00 FF 2F 00", 1, 5, false},
        {"00 90 3C 64 05 3C 00 05 3E 64", 3, 5, true},
        {"00 90 3C 64 05 3C 00 00 FF 01 7F 05 3E 64", 0, 5, true},
    };
    for (const auto& [track, missing, lastTick, cutShort] : cases) {
        Bytes file = File(0, 480, {Track(track)});
        file.resize(file.size() - missing);
        CMidiSequence song;
        ASSERT_TRUE(song.ReadFile(file)) << track;
        EXPECT_EQ(song.LastTick(), lastTick) << track;
        EXPECT_EQ(song.cutShort, cutShort) << track;
    }
}

TEST(MidiFile, KeepsTheLouderOfTwoNotesOnOneKeyAndTick) {
    for (const char* track : {"00 99 24 1E 00 24 6E 05 24 00 00 24 00", "00 99 24 6E 00 24 1E 05 24 00 00 24 00"}) {
        CMidiSequence song;
        ASSERT_TRUE(song.ReadFile(File(0, 480, {Track(track)})));
        EXPECT_EQ(song.At(song.First()).value2, 110);
        song.AddNote({.value1 = 36, .value2 = 120, .status = 0x99}, 9);
        song.PairNotes();
        EXPECT_EQ(song.At(song.First()).value2, 120);
        EXPECT_EQ(song.Next(song.First()), song.Last());
        EXPECT_EQ(song.LastTick(), 9);
    }
}

TEST(MidiFile, HasAChosenSoundAheadOfItsNoteInEveryKindOfFile) {
    CMidiSequence song;
    ASSERT_TRUE(song.ReadFile(File(1, 480, {Track("00 FF 2F 00"), Track("00 91 3C 64 05 3C 00")})));
    const int32_t note = song.First();
    SetPatch(song, note, {.program = 5, .msb = 1, .lsb = 2});
    EXPECT_EQ(song.At(note).value1, 60) << "a note has no program";
    SetPatch(song, AddEvent(song, {.status = 0xC1}, ""), {.program = 5, .msb = 1, .lsb = -1});
    AddEvent(song, {.value1 = 7, .value2 = 30, .status = 0xB1}, "");
    for (const FileOptions options : {FileOptions{.type = 0}, {.type = 1}, {.type = 1, .subType = 1}}) {
        CMidiSequence saved;
        ASSERT_TRUE(saved.ReadFile(song.WriteFile(options)));
        std::vector<int32_t> statuses;
        for (int32_t id = saved.First(); id; id = saved.Next(id)) statuses.push_back(saved.At(id).status);
        EXPECT_EQ(statuses, (std::vector<int32_t>{0xB1, 0xC1, 0xB1, 0x91, 0x81}));
    }
}
