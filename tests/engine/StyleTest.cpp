#include <gtest/gtest.h>

#include <string>

#include "style/Style.h"

namespace {

std::string Text(std::span<const uint8_t> bytes) { return {bytes.begin(), bytes.end()}; }
std::span<const uint8_t> Bytes(const std::string& text) {
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

std::string Number(size_t value, int32_t size) {
    std::string text;
    while (size--) text += char(value >> 8 * size);
    return text;
}

std::string Chunk(const std::string& name, const std::string& bytes) { return name + Number(bytes.size(), 4) + bytes; }

/// A MIDI file with what stands at its ticks, 480 a quarter note.
struct Event {
    int32_t tick;
    std::string bytes;
};
std::string MidiFile(const std::vector<Event>& events) {
    std::string track;
    int32_t now = 0;
    for (const Event& event : events) {
        const int32_t time = event.tick - std::exchange(now, event.tick);
        track += char(128 | time >> 14), track += char(128 | (time >> 7 & 127)), track += char(time & 127);
        track += event.bytes;
    }
    return Chunk("MThd", Number(0, 2) + Number(1, 2) + Number(480, 2)) + Chunk("MTrk", track);
}

std::string Meta(int32_t type, const std::string& text) {
    return std::string("\xFF") + char(type) + char(text.size()) + text;
}
std::string Marker(const std::string& text) { return Meta(6, text); }
std::string Bytes3(int32_t a, int32_t b, int32_t c) { return {char(a), char(b), char(c)}; }

const std::string endOfTrack = Meta(47, "");

/// One part of two bars, with a bass note that lasts to its end.
const std::string bassLine = MidiFile({{0, Marker("SFF1")},
                                       {0, Marker("SInt")},
                                       {0, Bytes3(0xBA, 7, 90)},
                                       {1920, Marker("Main A")},
                                       {1920, Bytes3(0x9A, 36, 100)},
                                       {5760, Bytes3(0x8A, 36, 0)},
                                       {5760, endOfTrack}});

std::string Segment(const std::string& names, const std::string& records) {
    return Chunk("CSEG", Chunk("Sdec", names) + records);
}

const std::string bassRecord(
    "Ctab\x00\x00\x00\x1B\x0A\x62\x61\x73\x73\x20\x20\x20\x20\x0A\x01\x0F\xFF\x03\xFF\xFF\xFF\xFF\x00\x02\x00\x03\x06"
    "\x00\x7F\x00\x00",
    35);

}  // namespace

TEST(StyleFile, ComesBackAsItWas) {
    const std::string file =
        bassLine + Chunk("CASM", Segment("Main A", bassRecord)) + Chunk("OTSc", "for the keyboard");
    const auto style = CStyle::Read(Bytes(file));
    ASSERT_TRUE(style);
    ASSERT_EQ(style->Parts().size(), 2u);
    EXPECT_EQ(style->Part(1).bars, 2);
    EXPECT_EQ(style->Part(1).tracks[10], CStyleTrack::Default(10));
    EXPECT_EQ(style->Part(0).tracks[10].destination, 10);

    const std::string written = Text(style->Write("Bass"));
    EXPECT_NE(written.find(bassRecord), written.npos);
    EXPECT_TRUE(written.ends_with(Chunk("OTSc", "for the keyboard")));
    const auto again = CStyle::Read(Bytes(written));
    ASSERT_TRUE(again);
    EXPECT_EQ(Text(again->Write("Bass")), written);
}

TEST(StyleFile, KeepsEveryTrackSetting) {
    const auto style = CStyle::Read(Bytes(bassLine));
    ASSERT_TRUE(style);
    const CStyleTrack settings{.destination = 13,
                               .name = "Stri\xF1g",
                               .editable = 0,
                               .roots = 0x0A55,
                               .types = 0x2FFFFFFFFULL ^ 1 << 8,  // sus4 is silent
                               .drum = true,
                               .sourceRoot = 7,
                               .sourceType = 19,
                               .ntr = 1,
                               .ntt = 5,
                               .highKey = 11,
                               .lowNote = 40,
                               .highNote = 90,
                               .retrigger = 4};
    style->SetTrack(1, 3, settings);
    EXPECT_EQ(CStyle::Read(style->Write(""))->Part(1).tracks[3], settings);
}

TEST(StyleFile, KeepsPartsOfOneNameApart) {
    const auto style = CStyle::Read(Bytes(bassLine));
    ASSERT_TRUE(style);
    for (int32_t part = 1; part < 4; ++part) {
        if (part > 1) style->AddPart("Main A", 1, 1, true, true);
        CStyleTrack track = CStyleTrack::Default(10);
        track.highKey = part;
        style->SetTrack(part, 10, track);
    }
    const auto again = CStyle::Read(style->Write(""));
    for (int32_t part = 1; part < 4; ++part) EXPECT_EQ(again->Part(part).tracks[10].highKey, part);
}

TEST(StyleFile, LeavesNoPartSilentOfWhichItSaysNothing) {
    const auto style = CStyle::Read(Bytes(bassLine));
    ASSERT_TRUE(style);
    style->AddPart("Main B", 1, 1, true, true);
    for (const int32_t part : {1, 2}) style->SetTrack(part, 10, CStyleTrack::Default(12));
    const std::vector<uint8_t> file = style->Write("");
    const auto cut = CStyle::Read(std::span(file).first(file.size() - 40));
    EXPECT_EQ(cut->Part(2).tracks[10], style->Part(1).tracks[10]);
}

TEST(StyleFile, TakesTheFirstPartToABarLine) {
    const struct {
        std::string signature;
        int32_t firstTick, secondTick;
    } cases[] = {
        {"\x04\x02", 1920, 3840}, {"\x06\x03", 2880, 4320}, {"\x0A\x03", 2400, 4800}, {"\x03\x02", 2880, 4320}};
    for (const auto& [signature, firstTick, secondTick] : cases) {
        const int32_t bar = secondTick - firstTick;
        const auto style = CStyle::Read(Bytes(MidiFile({{0, Meta(88, signature + "\x18\x08")},
                                                        {1920, Marker("Main A")},
                                                        {1920 + bar, Marker(" Fill In AB ")},
                                                        {1920 + 2 * bar, endOfTrack}})));
        ASSERT_TRUE(style);
        EXPECT_EQ(style->FirstTick(1), firstTick);
        EXPECT_EQ(style->FirstTick(2), secondTick);
        EXPECT_EQ(style->Part(2).bars, 1);
        EXPECT_EQ(style->Part(2).name, "Fill In AB");
    }
}

TEST(StyleFile, MayHavePartsShorterThanABar) {
    const auto style = CStyle::Read(Bytes(MidiFile({{1920, Marker("Fill In AA")},
                                                    {2880, Marker("Main A")},
                                                    {2880, Bytes3(0x9A, 36, 100)},
                                                    {3300, Bytes3(0x8A, 36, 0)},
                                                    {4795, Marker("Main B")},  // a little early
                                                    {4800, Bytes3(0x9A, 40, 100)},
                                                    {5300, Bytes3(0x8A, 40, 0)},
                                                    {6720, endOfTrack}})));
    ASSERT_EQ(style->Parts().size(), 4u);
    for (const auto& [part, key] : {std::pair(2, 36), std::pair(3, 40)}) {
        const CMidiEvent& first = style->At(style->Next(style->Part(part).marker));
        EXPECT_EQ(style->Part(part).bars, 1);
        EXPECT_EQ(std::pair(first.ticks, first.value1), std::pair(style->FirstTick(part), key));
    }
}

TEST(StyleFile, MayEndALittleBehindItsLastBarLine) {
    const auto bars = [](int32_t noteEnd, int32_t end) {
        const auto style = CStyle::Read(Bytes(MidiFile({{0, Marker("Main A")},
                                                        {3800, Bytes3(0x9A, 36, 100)},
                                                        {noteEnd, Bytes3(0x8A, 36, 0)},
                                                        {end, endOfTrack}})));
        return style->Part(1).bars;
    };
    EXPECT_EQ(bars(3840, 3840), 2);
    EXPECT_EQ(bars(3860, 3861), 2) << "another bar would be silent";
    EXPECT_EQ(bars(3840, 5760), 3);
    EXPECT_EQ(bars(5760, 5760), 3) << "a long note";
}

TEST(StyleFile, ReadsTheLongerRecords) {
    const std::string head = bassRecord.substr(8, 20);
    const auto read = [&](char ntr, int32_t type, uint8_t channel, int32_t destination) {
        std::string record = head + std::string("\x00\x7F", 2) + std::string(6, 1) + ntr + char(type) +
                             "\x05\x20\x60\x03" + std::string(6, 2) + std::string(7, 0);
        record[0] = char(channel);
        record[9] = char(destination);
        const auto style =
            CStyle::Read(Bytes(bassLine + Chunk("CASM", Segment("Nobody, Main A ", Chunk("Ctb2", record)))));
        return style->Part(1).tracks[channel];
    };
    const struct {
        int32_t code, ntt;
    } cases[] = {{0, 0}, {1, 1}, {2, 2}, {3, 4}, {4, 4}, {5, 5}, {8, 5}, {9, 4}, {10, 4}, {11, 2}, {129, 3}, {128, 0}};
    for (const auto& [code, ntt] : cases) EXPECT_EQ(read(0, code, 12, 12).ntt, ntt) << code;
    EXPECT_EQ(read(0, 130, 10, 10).ntt, CStyleTrack::Bass);
    EXPECT_EQ(read(0, 130, 12, 12).ntt, CStyleTrack::Chord);
    const CStyleTrack guitar = read(2, 1, 12, 12);
    EXPECT_EQ(guitar.ntr, CStyleTrack::RootFixed);
    EXPECT_EQ(guitar.ntt, CStyleTrack::Chord);
    EXPECT_EQ(guitar.highKey, 5);
    EXPECT_EQ(guitar.lowNote, 32);
    EXPECT_EQ(guitar.highNote, 96);
    EXPECT_EQ(guitar.retrigger, CStyleTrack::Restart);
}

TEST(StyleFile, IsRefusedWhenItIsNone) {
    EXPECT_FALSE(CStyle::Read({}));
    EXPECT_FALSE(CStyle::Read(Bytes(MidiFile({{0, Marker("Verse")}, {1920, endOfTrack}}))));
    EXPECT_TRUE(CStyle::Read(Bytes(MidiFile({{0, Marker("Main A")}, {1920, endOfTrack}}))));
}
