#include <algorithm>
#include <cstring>
#include <map>
#include <random>
#include <set>

#include "Song.h"
#include "interface/ZephSeq.h"

namespace {

/// The engine with an empty song, and what its staff shows.
class Notation : public Song {
protected:
    struct Sign {
        int32_t kind, x, y, width, height, value;
        std::string text;
    };

    static CMidiSequence& Sequence() { return *zephSeq->Edit(0); }

    static int32_t Note(int32_t start, int32_t end, int32_t key = 72, int32_t channel = 0) {
        const CMidiEvent note{.ticks = start, .value1 = key, .value2 = 100, .status = int16_t(144 + channel)};
        return Sequence().AddNote(note, end);
    }

    /// Lays out a page and returns the first bar of the next one.
    static int32_t Create(int32_t channel = -1, int32_t bar = 1, int32_t scale = 8, int32_t grid = 16,
                          int32_t resolution = 16, int32_t height = 600) {
        int32_t row = 0;
        StaffCreate(0, channel, 0, &bar, 1000, height, grid, resolution, scale, &row, nullptr);
        return bar;
    }
    static std::vector<Sign> Signs() {
        std::vector<Sign> signs;
        for (int32_t index = 0;; ++index) {
            Sign sign;
            sign.text = TextOf([&](char* text, int32_t size) {
                return StaffGetDrawObject(&index, &sign.kind, &sign.x, &sign.y, &sign.width, &sign.height, &sign.value,
                                          text, size, nullptr, nullptr, nullptr);
            });
            if (index < 0) return signs;
            signs.push_back(sign);
        }
    }
    static size_t Count(int32_t kind) {
        const auto signs = Signs();
        return size_t(std::count_if(signs.begin(), signs.end(), [&](const Sign& sign) { return sign.kind == kind; }));
    }

    /// The chords and rests of the first channel: "4." a dotted quarter, "r8" an eighth rest, "~" tied on, "3(" in a
    /// triplet.
    static std::string Written(int32_t bars, const StaffGrid& grid) {
        std::vector<StaffNote> notes;
        const CMidiSequence& song = Sequence();
        for (int32_t id = song.First(); id; id = song.Next(id))
            if (IsNoteOn(song.At(id).status)) notes.push_back({song.At(id).ticks, song.At(id).value1, id});
        std::vector<StaffBar> all;
        for (int32_t bar = 1; bar <= bars; ++bar) all.emplace_back(song, bar);
        std::string text;
        StaffSwing swing(song, grid);
        swing.AddStaff(notes);
        for (const auto& bar : WriteNotes(song, notes, all, grid, swing)) {
            text += text.empty() ? "" : " |";
            for (const StaffChord& chord : bar) {
                text += chord.triplet ? " 3(" : " ";
                text += (chord.notes.empty() ? "r" : "") + std::to_string(chord.value) + std::string(chord.dots, '.');
                text += chord.tiedOn ? "~" : "";
            }
        }
        return text;
    }
};

}  // namespace

TEST_F(Notation, NotesAreWrittenAsAMusicianWouldWriteThem) {
    static constexpr StaffGrid fine{6, 6}, usual{6, 24};
    const struct {
        const char* what;
        TimeSignature signature;
        std::vector<std::pair<int32_t, int32_t>> notes;  // starts and ends in sixteenths
        const char* written;
        StaffGrid grid = fine;
    } cases[] = {
        {"a dotted quarter and an eighth", {4, 4}, {{0, 6}, {6, 8}, {8, 10}, {10, 12}, {12, 16}}, " 4. 8 8 8 4"},
        {"a syncopated quarter", {4, 4}, {{0, 2}, {2, 6}, {6, 8}, {8, 16}}, " 8 4 8 2"},
        {"over the middle of the bar", {4, 4}, {{0, 6}, {6, 10}, {10, 16}}, " 4. 8~ 8 4."},
        {"over a bar line", {3, 4}, {{0, 8}, {8, 18}, {18, 24}}, " 2 4~ | 4. 4."},
        {"six eighths", {6, 8}, {{0, 4}, {4, 8}, {8, 12}, {12, 22}}, " 4 8~ 8 4 | 4.~ 4 r8"},
        {"five quarters", {5, 4}, {{0, 20}}, " 1~ 4"},
        {"seven eighths", {7, 8}, {{0, 6}, {10, 14}}, " 4. r8 r8 4"},
        {"silence", {4, 4}, {{6, 8}, {20, 24}}, " r4 r8 8 r2 | r4 4 r2"},
        {"silence in three", {3, 4}, {{8, 12}}, " r4 r4 4"},
        {"short notes, as long as they are", {4, 4}, {{0, 1}, {4, 5}, {8, 12}}, " 16 r16 r8 16 r16 r8 4 r4"},
        {"short notes, as long as they count", {4, 4}, {{0, 1}, {4, 5}, {8, 12}}, " 4 4 4 r4", usual},
    };
    for (const auto& [what, signature, notes, written, grid] : cases)
        for (const int32_t jitter : {0, 12, -12}) {
            SmfInit(0);
            SmfSetTimesig(0, signature.numerator, signature.denominator, 480);
            int32_t shift = 0;
            for (const auto& [start, end] : notes) {
                shift = jitter - shift;  // one on time, one off
                Note(std::max(start * 120 + shift, 0), end * 120 - shift);
            }
            const int32_t bars = 1 + int32_t(std::count(written, written + std::strlen(written), '|'));
            EXPECT_EQ(Written(bars, grid), written) << what << ", played " << jitter << " off";
        }
}

TEST_F(Notation, TripletsAreTripletsAndSwingIsNot) {
    const struct {
        std::vector<double> starts;  // in quarters, each note lasting until the next one
        const char* written;
    } cases[] = {
        {{0, 1 / 3.0, 2 / 3.0, 1, 2}, " 3(8 3(8 3(8 4 2"},
        {{1 / 3.0, 2 / 3.0, 1}, " 3(r8 3(8 3(8 2."},
        {{0, 2 / 3.0, 4 / 3.0, 2}, " 3(4 3(4 3(4 2"},
        {{0, 2 / 3.0, 1, 5 / 3.0, 2}, " 8. 16 8. 16 2"},
        {{0, 2 / 3.0, 1, 4 / 3.0, 2}, " 3(4 3(8 3(8 3(4 2"},
        {{0, 0.25, 0.5, 0.75, 1}, " 16 16 16 16 2."},
        {{0.5, 4 / 3.0, 2}, " r8 8~ 3(8 3(4 2"},
    };
    for (const auto& [starts, written] : cases) {
        SmfInit(0);
        for (size_t i = 0; i < starts.size(); ++i)
            Note(int32_t(starts[i] * 480) + 8, int32_t((i + 1 < starts.size() ? starts[i + 1] : 4) * 480));
        EXPECT_EQ(Written(1, {6, 24}), written);
    }
}

TEST_F(Notation, SwingStandsUnderTheTripletsOfAnotherRow) {
    for (const int32_t tick : {0, 160, 320}) Note(tick, tick + 150);
    for (const int32_t tick : {0, 320}) Note(tick, tick + 150, 72, 1);
    Create();
    std::set<int32_t> columns;
    for (const Sign& sign : Signs())
        if (sign.kind == StaffKind::FilledHead) columns.insert(sign.x);
    EXPECT_EQ(columns.size(), 3U);
}

TEST_F(Notation, AMinorKeyHasItsFlatsAndItsLeadingNote) {
    int32_t tick = 0;
    for (const int32_t key : {62, 66, 63, 62, 66, 67, 69, 70, 66, 67}) Note(tick, tick + 480, key), tick += 1920;
    Create();
    EXPECT_EQ(Count(StaffKind::Flat), 2U);
    EXPECT_EQ(Count(StaffKind::Sharp), 3U);
}

TEST_F(Notation, SyllablesOfAWordHaveHyphens) {
    Note(0, 1920);
    int32_t tick = 0;
    for (const char* syllable : {"auld ", "ac", "quain", "tance\r", "be"}) Add(tick += 240, 5, 0, 0, syllable);
    Create();
    const auto signs = Signs();
    const auto isHyphen = [](const Sign& sign) { return sign.kind == StaffKind::Line && sign.width == 3; };
    EXPECT_EQ(std::count_if(signs.begin(), signs.end(), isHyphen), 2);
}

TEST_F(Notation, EveryBarIsFullWhateverWasPlayed) {
    std::mt19937 random(7);
    const auto upTo = [&](int32_t most) { return int32_t(random() % uint32_t(most + 1)); };
    for (int32_t round = 0; round < 300; ++round) {
        SmfInit(0);
        SmfSetTimesig(0, 1 + upTo(13), 1 << upTo(5), std::array{24, 97, 480, 960}[size_t(upTo(3))]);
        const int32_t whole = 4 * Sequence().ticksPerQuarter, span = 4 * Sequence().BarTicks(0);
        for (int32_t i = upTo(20); i >= 0; --i) {
            const int32_t start = upTo(span);
            Note(start, start + 1 + upTo(whole), 60 + upTo(3));
        }
        if (round % 3 == 0) {  // as in a file, where it can cut a bar short
            const int32_t tick = Sequence().BarTicks(0) + upTo(span / 2);
            Sequence().Add({.ticks = tick, .value1 = 3 + upTo(1), .value2 = 4, .status = MetaType::TimeSignature});
        }
        const StaffGrid grid{3 << upTo(3), 3 << upTo(3)};
        std::vector<StaffNote> notes;
        for (int32_t id = Sequence().First(); id; id = Sequence().Next(id))
            if (IsNoteOn(Sequence().At(id).status)) notes.push_back({Sequence().At(id).ticks, 60, id});
        std::vector<StaffBar> bars;
        for (int32_t bar = 1 + upTo(2); bar < 8; ++bar) bars.emplace_back(Sequence(), bar);
        Create(-1, 1 + upTo(9), upTo(40), 4 << upTo(3), 4 << upTo(3), upTo(900));
        EXPECT_FALSE(Signs().empty());
        StaffSwing swing(Sequence(), grid);
        swing.AddStaff(notes);
        const auto written = WriteNotes(Sequence(), notes, bars, grid, swing);
        for (size_t bar = 0; bar < bars.size(); ++bar) {
            int32_t end = 0;
            for (const StaffChord& chord : written[bar]) {
                ASSERT_EQ(chord.start, end) << "round " << round << ", bar " << bars[bar].number;
                ASSERT_GT(chord.value, 0);
                const int32_t plain = wholeNote * 4 / chord.value;  // in quarters of a unit
                const int32_t length = (plain * 2 - (plain >> chord.dots)) * (chord.triplet ? 2 : 3) / 3;
                end = chord.fillsBar ? bars[bar].length : end + length / 4;
            }
            ASSERT_EQ(end, bars[bar].length) << "round " << round << ", bar " << bars[bar].number;
        }
    }
}

TEST_F(Notation, AHeadIsFoundWhereItIsDrawn) {
    for (int32_t i = 0; i < 48; ++i) Note(i * 240, i * 240 + 200 + i % 3 * 100, 36 + i * 37 % 48);
    for (const int32_t key : {71, 72, 73, 74}) Note(48 * 240, 50 * 240, key);  // too close for one side of the stem
    for (const int32_t scale : {6, 7, 8}) {
        size_t heads = 0;
        for (int32_t bar = 1; bar > 0;) {
            bar = Create(0, bar, scale);
            for (const Sign& sign : Signs()) {
                if (sign.kind < 9 || sign.kind > 13) continue;
                const int32_t x = sign.x + sign.width / 2, y = sign.y + sign.height / 2;
                const int32_t id = StaffGetEventAt(x, y, nullptr);
                if (id < 0) continue;  // tied to the one before it
                int32_t isOnColumn, ticks, pitch, channel, left, right, top, bottom;
                StaffGetTicksPitchChannelAt(x, y, nullptr, 0, nullptr, 0, &isOnColumn, &ticks, &pitch, &channel, &left,
                                            &right, &top, &bottom);
                const CMidiEvent& event = Sequence().At(id);
                EXPECT_EQ(isOnColumn, 1);
                EXPECT_EQ(ticks, event.ticks);
                EXPECT_NEAR(pitch, event.value1, 1) << "two of a kind stand on one line";
                heads += pitch == event.value1;
                EXPECT_TRUE(top < y && bottom > y);
            }
        }
        EXPECT_GE(heads, 50U) << "at scale " << scale;
    }
}

TEST_F(Notation, EveryKeyCanBeReachedAndIsShownAsItWillBeWritten) {
    Create(3);
    std::set<int32_t> keys;
    for (int32_t y = 0; y < 200; ++y) {
        char start[32], name[32];
        int32_t onColumn = 0, ticks, pitch, channel, left, right, top, bottom;
        StaffGetTicksPitchChannelAt(600, y, start, 32, name, 32, &onColumn, &ticks, &pitch, &channel, &left, &right,
                                    &top, &bottom);
        if (ticks < 0) {
            EXPECT_STREQ(start, "\n");
            continue;
        }
        EXPECT_EQ(channel, 3);
        keys.insert(pitch);
        int32_t sharp = -1, kind, x, headY, width, height;
        for (int32_t index = 0; StaffGetDrawInsertObject(&index, &kind, &x, &headY, &width, &height), index >= 0;
             ++index)
            if (kind == 15 || kind == 16) sharp = kind;
        EXPECT_EQ(sharp > 0, std::string(name).find_first_of("#b") != std::string::npos) << name;
    }
    for (int32_t key = 40; key <= 80; ++key) EXPECT_TRUE(keys.contains(key)) << key;
}

TEST_F(Notation, TheMouseEditsWhatItSees) {
    Create(2);
    int32_t ticks = 0, pitch = 0, channel = 0;
    StaffGetTicksPitchChannelAt(70, 43, nullptr, 0, nullptr, 0, nullptr, &ticks, &pitch, &channel, nullptr, nullptr,
                                nullptr, nullptr);
    StaffInsertNote(ticks, pitch, 4, 1, 0, channel);
    EXPECT_EQ(Notes(), std::to_string(pitch) + " 0-720, ") << "a dotted quarter in an empty channel";
    StaffInsertNote(0, 60, 3, 0, 100, 0);
    StaffInsertNote(0, 128, 4, 0, 100, 0);
    StaffInsertNote(0, 60, 4, 0, 100, 16);
    const int32_t note = SmfGetNextEventId(0, 0), lyric = Add(480, 5, 0, 0, "la");
    Add(480, 6, 0, 0, "A");
    const std::string before = Contents();
    const struct {
        int32_t id, ticks, pitch, steps, velocity;
        std::string notes;
    } edits[] = {{note, 960, 50, 0, 0, "50 960-1680, "},
                 {note, -1, -1, 1, 0, std::to_string(pitch) + " 0-840, "},
                 {note, -1, -1, -9, 0, ""},
                 {note, -1, -1, 0, 500, std::to_string(pitch) + " 0-720, "},
                 {lyric, 960, 50, 3, 5, ""}};
    for (const auto& [id, toTicks, toPitch, steps, velocity, notes] : edits) {
        StaffEditNote(id, toTicks, toPitch, steps, velocity);
        if (!notes.empty()) {
            EXPECT_EQ(Notes(), notes);
        }
        if (velocity && id == note) {
            EXPECT_EQ(Value2(note), "127");
        }
        if (id == lyric) {
            EXPECT_EQ(Time(lyric), "1:03:0000");
        }
        if (Contents() != before) SmfUndo(0);
        EXPECT_EQ(Contents(), before) << "in one step";
    }
    StaffEditNote(note, 0, pitch, 0, 0);
    EXPECT_EQ(Undo(), "Add Marker") << "an edit that changes nothing is none";
}

TEST_F(Notation, ATiedHeadIsNoNoteOfItsOwn) {
    Add(0, 192, 40);
    Note(960, 2880);
    Create(0);
    std::vector<int32_t> events;
    int32_t number = -1;
    for (const Sign& sign : Signs())
        if (sign.kind == 11) events.push_back(StaffGetEventAt(sign.x + 5, sign.y + 4, &number));
    ASSERT_EQ(events.size(), 2U);
    EXPECT_GE(events[0], 100);
    EXPECT_EQ(events[1], -1);
    ASSERT_GE(number, 0);
    const Sign bar = Signs()[size_t(number)];
    EXPECT_EQ(bar.value, 2);
    EXPECT_EQ(bar.text, "Violin");
    EXPECT_EQ(StaffGetEventAt(5, 599, &number), -1);
    EXPECT_EQ(number, -1) << "below all staves";
}

TEST_F(Notation, PrintingShowsEveryBarOfEveryChannelOnce) {
    for (int32_t channel = 0; channel < 16; ++channel)
        for (int32_t bar = 0; bar < 20; ++bar) Note(bar * 1920, bar * 1920 + 480 + channel, 40 + 3 * channel, channel);
    std::map<std::pair<int32_t, int32_t>, int32_t> printed;  // by channel and bar
    int32_t sheets = 0;
    for (int32_t bar = 1; bar > 0;) {
        for (int32_t row = 0, next = 0; row >= 0;) {
            ASSERT_LT(++sheets, 200) << "the run must end";
            int32_t first = bar, rows = 0;
            StaffCreate(0, -1, 1, &first, 700, 330, 16, 4, 8, &row, &rows);
            EXPECT_EQ(rows, 16);
            int32_t channel = 0;
            for (const Sign& sign : Signs()) {
                if (sign.kind == 33) channel = sign.value;
                if (sign.kind == 19) ++printed[{channel, sign.value}];
            }
            if (next) {
                EXPECT_EQ(first, next) << "a continuation sheet has the same bars";
            }
            next = first;
            if (row < 0) bar = next;
        }
    }
    EXPECT_EQ(printed.size(), 16U * 20);
    for (const auto& [place, times] : printed) EXPECT_EQ(times, 1) << place.first << ", bar " << place.second;

    SmfInit(0);
    int32_t bar = 1, row = 0, rows = 9;
    StaffCreate(0, -1, 1, &bar, 700, 330, 16, 4, 8, &row, &rows);
    EXPECT_EQ((std::array{bar, row, rows}), (std::array{-1, -1, 0})) << "nothing to print";
    EXPECT_TRUE(Signs().empty());
}

TEST_F(Notation, TextsAreMeasuredAndStandAtTheirTime) {
    Note(0, 480);
    const std::string sung(600, 'a');
    Add(0, 192, 40);
    Add(0, 5, 0, 0, sung.c_str());
    Add(480, 1, 0, 0, "/new\rline");
    Add(480, 192 + 1, 3);
    Add(960, -2, 9, 8);
    std::string seen;
    char text[512];
    int32_t id = 0, kind = 0;
    while (SmfSetEventPixels(0, &id, 33, 14, text, sizeof text, &kind), id > 0)
        seen += std::to_string(kind) + std::string(text).substr(0, 12) + ",";
    EXPECT_EQ(seen, "2Violin,1aaaaaaaaaaaa,1/new line,2Honky-tonk P,1Am/C,");
    EXPECT_EQ(id, 0);
    id = 7;
    SmfSetEventPixels(0, &id, 1, 1, text, sizeof text, &kind);
    EXPECT_EQ(id, -1);

    SmfSetEventPixels(0, &(id = 0), 0, 0, text, sizeof text, &kind);
    Create(0);
    std::string shown;
    for (const Sign& sign : Signs())
        if (sign.kind >= 34)
            shown += std::to_string(sign.kind) + sign.text.substr(0, 8) + " " + std::to_string(sign.width) + ",";
    EXPECT_EQ(shown, "36Am/C 33,34aaaaaaaa 33,35new line 33,");
}

TEST_F(Notation, LightsEachSignOnceAndFollowsTheMusic) {
    for (int32_t i = 0; i < 64; ++i) Note(i * 480, i * 480 + 480, 72 + i % 2 * 2);
    const int32_t next = Create(0, 2, 8, 16, 16, 100);
    const auto ask = [] {
        std::array<int32_t, 3> answer{-1, -1, -1};
        StaffGetLiveDisplay(&answer[0], &answer[1], &answer[2]);
        return answer;
    };
    const auto playTo = [](int32_t tick) {
        while (GetSeqPlayTime() < tick * int64_t{1000}) ZephTestAdvance(1000);
    };
    EXPECT_EQ(ask()[0], -1) << "nothing plays";
    SmfPlay(0, 2, next, 1, 0, 0, 0);
    std::set<int32_t> lit;
    for (int32_t tick = 1920; tick < (next - 1) * 1920; tick += 20) {
        playTo(tick);
        const auto [mode, index, bar] = ask();
        ASSERT_NE(mode, 3);
        if (mode == 1) {
            EXPECT_TRUE(lit.insert(index).second) << "once";
        }
    }
    EXPECT_EQ(lit.size(), size_t(next - 2) * 8) << "heads and stems";
    playTo((next - 1) * 1920);
    EXPECT_EQ(ask(), (std::array{3, -1, next}));
    Create(0, next);
    ask();
    for (int32_t i = 0; i < 3000 && GetSeqPlayTime() >= (next - 1) * int64_t{1920'000}; ++i) ZephTestAdvance(1000);
    EXPECT_EQ(ask(), (std::array{3, -1, 2})) << "the repeat";
}
