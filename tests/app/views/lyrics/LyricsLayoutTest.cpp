#include <algorithm>
#include <random>

#include "ProgramTest.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/Texts.h"
#include "shared/program/Settings.h"
#include "views/lyrics/LyricsLayout.h"

using namespace GlobalStuff;

namespace {

constexpr int32_t text = MetaType::Text, lyric = MetaType::Lyric, marker = MetaType::Marker;
constexpr int32_t chord = PseudoEventStatus::Chord;

struct Lyrics : ProgramTest {
    struct Event {
        int32_t ticks, status;
        QByteArray text;
    };

    static LyricsLayout Of(const std::vector<Event>& events, int32_t mode = LyricsMode::Words, int width = 2000) {
        InitSequence();
        Engine(SmfSetTimesig)(0, 4, 4, 480);
        for (const Event& event : events) {
            const int32_t id = AddText(0, event.ticks, event.status, event.status == chord ? "" : event.text);
            if (event.status == chord) Engine(SmfSetEventValue1)(0, id, event.text);
        }
        return LayOutLyrics({.mode = mode, .width = width, .songFile = "/songs/a.kar"});
    }

    /// "[C ]one|two/": a "/" for each line end, else a "|".
    static std::string Entries(const LyricsLayout& layout) {
        QString all;
        for (const CKaraokeText& entry : layout.KaraokeText)
            all += (entry.Chord.isEmpty() ? "" : '[' + entry.Chord + ']') + entry.Text +
                   (entry.LineFeed > 0 ? QString(entry.LineFeed, '/') : "|");
        return all.toStdString();
    }
};

TEST_F(Lyrics, MarksEndLinesAndCopiesShowOnce) {
    const std::pair<std::vector<Event>, const char*> cases[] = {
        {{{0, lyric, "title"}, {1, lyric, "@info"}, {2, lyric, "/a"}, {3, lyric, "///b"}}, "a///b|"},
        {{{1, lyric, "one\n"}, {2, lyric, "two\r\n"}, {3, lyric, "\n"}, {4, lyric, "th\aree"}}, "one/two//three|"},
        {{{480, text, "Hel"}, {580, text, "lo"}, {580, lyric, "hel"}, {680, lyric, "lo\r"}}, "Hel|lo/"},
        {{{480, text, "la"}, {960, lyric, "la"}}, "la|la|"},
        {{{480, text, "one"}, {480, lyric, "one\r"}, {960, text, "/two"}}, "one/two|"},
    };
    for (const auto& [events, entries] : cases) EXPECT_EQ(Entries(Of(events)), entries);
}

TEST_F(Lyrics, AChordSitsOnTheNearestSyllableOrAlone) {
    const std::pair<int32_t, const char*> cases[] = {
        {2000, "[C ]Hel-|lo|"}, {2400, "Hel-|[C ]|lo|"}, {2800, "Hel-|[C ]lo|"}, {3360, "Hel-|lo|[C ]|"}};
    for (const auto& [ticks, entries] : cases) {
        const auto layout =
            Of({{1920, lyric, "Hel"}, {ticks, chord, "C"}, {2880, lyric, "lo"}}, LyricsMode::ChordsAndLyrics);
        EXPECT_EQ(Entries(layout), entries);
    }
}

TEST_F(Lyrics, ExtractionKeepsTheLastLineAndNoHyphenOfAWrap) {
    const auto wrapped = Of({{1, lyric, "beau"}, {2, lyric, "tiful"}}, LyricsMode::Lines, 120);
    EXPECT_EQ(Entries(wrapped), "beau-|tiful|");
    EXPECT_EQ(Extract(wrapped, Extracted::Lyrics), "beautiful\r");
    const auto sheet =
        Of({{1, chord, "D"}, {1, lyric, "Mor"}, {480, lyric, "ning"}, {1920, chord, "G"}}, LyricsMode::ChordsAndLyrics);
    EXPECT_EQ(Extract(sheet, Extracted::ChordsAndLyrics), "D G     \rMor-ning\r");
}

TEST_F(Lyrics, ControlTextsHoldForTheirSongOnly) {
    const auto layout = Of({{0, marker, " FontSize: 20.9"},
                            {0, marker, "subtitles:on"},
                            {0, marker, "unicode:off"},
                            {5, marker, "Picture: Sea.jpg"}});
    EXPECT_EQ(layout.Font.pixelSize(), 20);
    EXPECT_TRUE(layout.bSubtitles);
    EXPECT_EQ(layout.KaraokePictures.at(0).File, "/songs/Sea.jpg");
    EXPECT_TRUE(Unicode);
    EXPECT_EQ(Of({{0, marker, "fontsize:big"}}).Font.pixelSize(), SaveFontSize);
}

TEST_F(Lyrics, AnyTextsGiveLinesInOrder) {
    const char* const pieces[] = {"/", "\\", "\r", "\n", " ", "-", "la", "\xff", "fontsize:", "picture:", "99999", "@"};
    const int32_t kinds[] = {text, lyric, marker, chord};
    std::mt19937 random(1);
    for (int32_t round = 0; round < 100; ++round) {
        std::vector<Event> events(30);
        for (Event& event : events) {
            event = {static_cast<int32_t>(random() % 20 * 120), kinds[random() % 4], {}};
            while (random() % 4 != 0) event.text += pieces[random() % std::size(pieces)];
        }
        KaraokeNewVerseType = round % 3;
        const auto layout = Of(events, round % 5, round * 5);
        EXPECT_TRUE(std::ranges::is_sorted(layout.KaraokeText, {}, &CKaraokeText::Top));
        Extract(layout, Extracted::ChordsAndLyrics);
    }
}

}  // namespace
