#include <gtest/gtest.h>

#include <string>
#include <vector>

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
