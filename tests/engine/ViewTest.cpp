#include "Sent.h"
#include "Song.h"
#include "interface/ZephSeq.h"

namespace {

class Views : public Song {
protected:
    static constexpr int32_t bar = 4 * 480;

    /// Of a channel in the bars shown: "#" with notes, "." without.
    static std::string BarsWithNotes(int32_t channel, int32_t bars) {
        std::string notes;
        for (int32_t i = 0, has = 0; i < bars; ++i) {
            BarViewGetElement(i * 16 + channel, &has, nullptr, 0);
            notes += has ? '#' : '.';
        }
        return notes;
    }
    static std::string Name(int32_t bar, int32_t channel) {
        return TextOf(BarViewGetElement, bar * 16 + channel, nullptr);
    }

    static int32_t NoteAt(int32_t start, int32_t end, int32_t key, int32_t channel = 0) {
        const CMidiEvent note{.ticks = start, .value1 = key, .value2 = 100, .status = int16_t(144 + channel)};
        return zephSeq->Edit(0)->AddNote(note, end);
    }

    /// Plays from the start up to a tick, at the tempo of new songs.
    static void PlayTo(int64_t tick) {
        if (!IsPlaying()) SmfPlay(0, 1, 0, 0, 0, 0, 0);
        while (GetSeqPlayTime() < tick * 1000) ZephTestAdvance(1000);
    }
};

class EventList : public Views {
protected:
    /// What the rows below the header say, up to the last one.
    static std::string Rows(int32_t slot, int32_t number, int32_t tick, int32_t rows, int32_t channel = 0,
                            int32_t kind = 0) {
        EventListCreate(slot, 0, 1, &number, &tick, 600, rows * 18, channel, kind, nullptr, nullptr);
        std::string text = std::to_string(number) + ":";
        for (int32_t row = 1; row <= rows; ++row)
            for (const int32_t column : {1, 2, 3}) {
                int32_t cell = row * 6 + column;
                text += (column == 1 ? " |" : " ") + TextOf([&](char* caption, int32_t size) {
                            return EventListGetElement(&cell, nullptr, nullptr, nullptr, nullptr, caption, size,
                                                       nullptr, nullptr, nullptr, nullptr);
                        });
            }
        return text;
    }
};

class PianoRoll : public Views {
protected:
    static constexpr int32_t row = 5, quarter = 40, width = 400, height = 100, lowest = 60;

    static void Prepare(int32_t leftTick = 0) { RollPrepare(0, 0, &leftTick, lowest, quarter, row, width, height, 2); }
    static int32_t Top(int32_t key) { return height - (key - lowest + 1) * row; }

    /// Presses, moves to a point and lets go.
    static void Drag(int32_t x, int32_t y, int32_t toX, int32_t toY, int32_t grid = 0) {
        Prepare();
        RollMouseDown(x, y, 0, 0, 0, 0, grid, 0);
        for (const int32_t part : {1, 2}) RollMouseMove(x + (toX - x) * part / 2, y + (toY - y) * part / 2, 0, 0, 0);
        RollMouseUp();
    }
};

}  // namespace

TEST_F(Views, BarsShowWhatSoundsInThem) {
    SmfSetEventLength(0, AddNote("2:01:0000", 60), "12:0001");  // into bar 5
    const struct {
        int32_t firstBar;
        const char* notes;
    } cases[] = {{1, ".####."}, {4, "##...."}, {5, "#....."}, {6, "......"}};
    for (const auto& [firstBar, notes] : cases) {
        EXPECT_EQ(BarViewCreate(0, firstBar, 6), 6 * 16);
        EXPECT_EQ(BarsWithNotes(0, 6), notes) << "from bar " << firstBar;
        EXPECT_EQ(BarsWithNotes(1, 6), "......");
    }
    EXPECT_EQ(BarViewCreate(0, 1, 0), 0);
    EXPECT_EQ(BarViewCreate(0, 1, -1), 0);
    EXPECT_EQ(BarsWithNotes(0, 1), ".");
}

TEST_F(Views, BarsNameTheInstrumentInForceAndItsChanges) {
    Add(0, 192, 21);
    Add(2 * bar, 192, 40);
    Add(2 * bar + 10, 192, 0);
    Add(2 * bar, 201, 25);
    BarViewCreate(0, 2, 3);
    EXPECT_EQ(Name(0, 0), "Accordion");
    EXPECT_EQ(Name(1, 0), "Acoustic Grand Piano");
    EXPECT_EQ(Name(2, 0), "");
    EXPECT_EQ(Name(0, 9), "Drums");
    EXPECT_EQ(Name(1, 9), "");
    EXPECT_EQ(Name(0, 1), "");
    EXPECT_EQ(Name(-1, 15), "");
    EXPECT_EQ(Name(3, 0), "");
}

TEST_F(EventList, ShowsAPageOfWhatTheFiltersTake) {
    NoteAt(0, 480, 60);
    Add(0, 192 + 1, 5);
    Add(480, 5, 0, 0, "la");
    Add(480, 81, 90);
    NoteAt(960, 1000, 62, 1);
    EXPECT_EQ(Rows(0, 1, 0, 2), "1: |1 Note C5 |2 Patch 005-Electric Piano 2");
    EXPECT_EQ(Rows(0, 0, 0, 1), "1: |1 Note C5");
    EXPECT_EQ(Rows(0, -1, 1, 2), "3: | Lyrics la | Tempo 90");
    EXPECT_EQ(Rows(0, 9, 0, 3), "4: | Tempo 90 |2 Note D5 |  ") << "past the end: the last event and a free row";
    EXPECT_EQ(Rows(0, 1, 0, 3, 2), "1: |2 Patch 005-Electric Piano 2 | Tempo 90 |2 Note D5");
    EXPECT_EQ(Rows(0, 1, 0, 3, 2, 1), "1: |2 Note D5 |   |  ");
    EXPECT_EQ(Rows(1, 1, 0, 1), "0: |  ") << "an empty slot";
}

TEST_F(EventList, FindsCellsAndTheRowThatPlays) {
    NoteAt(0, 480, 60);
    NoteAt(480, 500, 62);
    int32_t number = 1, tick = 0, count = 0, rows = 0;
    EventListCreate(0, 0, 0, &number, &tick, 600, 5 * 18 + 17, 0, 0, &count, &rows);
    EXPECT_EQ(count, 2);
    EXPECT_EQ(rows, 5);
    const struct {
        int32_t x, y, cell;
    } points[] = {{0, 0, 0}, {102, 18, 0}, {103, 18, 1}, {103, 19, 7}, {599, 108, 35}, {600, 50, -1}, {5, 109, -1}};
    for (const auto& [x, y, cell] : points) EXPECT_EQ(EventListGetElementAt(x, y), cell) << x << ", " << y;
    int32_t cell = 36;
    EventListGetElement(&cell, nullptr, nullptr, nullptr, nullptr, nullptr, 0, nullptr, nullptr, nullptr, nullptr);
    EXPECT_EQ(cell, -1);

    EXPECT_EQ(EventListGetLiveDisplay(), -1);
    PlayTo(470);
    EXPECT_EQ(EventListGetLiveDisplay(), 1);
    PlayTo(490);
    EXPECT_EQ(EventListGetLiveDisplay(), 2) << "not on to the empty rows";
}

TEST_F(PianoRoll, ShowsBeatsAndNotesInView) {
    SmfSetTimesig(0, 6, 8, 480);
    const int32_t held = NoteAt(0, 3 * 480, 60);  // from before the left edge
    NoteAt(480, 720, 61);
    NoteAt(2 * 480, 3 * 480, 62, 1);
    NoteAt(13 * 480, 14 * 480, 62);
    Prepare(960 + 60);
    std::string beats;
    for (int32_t i = 0, bar, beat, x; RollGetBeat(&i, &bar, &beat, &x), i >= 0; ++i)
        if (i < 4) beats += std::to_string(bar) + ":" + std::to_string(beat) + " " + std::to_string(x) + ", ";
    EXPECT_EQ(beats, "1:5 -5, 1:6 15, 2:1 35, 2:2 55, ") << "eighths";
    int32_t index = 0, x, y, w, h, id, channel, start, end, key, velocity, isHeld;
    RollGetNote(&index, &x, &y, &w, &h, &id, &channel, &start, &end, &key, &velocity, &isHeld);
    EXPECT_EQ(id, held);
    EXPECT_EQ((std::array{x, y, w, h, end, key, isHeld}), (std::array{-85, 95, 120, 4, 1440, 60, 0}));
    RollGetNote(&++index, &x, &y, &w, &h, &id, &channel, &start, &end, &key, &velocity, &isHeld);
    EXPECT_EQ(index, -1);
}

TEST_F(PianoRoll, TheMouseInsertsWhereTheRowsAre) {
    for (int32_t y = Top(64); y < Top(64) + row; ++y) {
        Prepare();
        RollMouseDown(quarter + 9, y, 1, 100'000, 0, 3, 3, 0);  // eighths
        EXPECT_EQ(Notes(), "64 480-2400, ") << "a bar at most, from pixel row " << y;
        EXPECT_EQ(Undo(), "Add Note Channel 4");
        SmfUndo(0);
    }
    Prepare();
    RollMouseDown(quarter + 11, -500, 1, 60, 200, 0, 3, 0);
    EXPECT_EQ(Notes(), "127 720-780, ");
}

TEST_F(PianoRoll, ANoteIsDraggedByItsHeadBodyOrTail) {
    const struct {
        int32_t x, toX, toKey;
        const char* notes;
    } drags[] = {{quarter + 1, 2 * quarter + 2, 62, "62 960-1440, "},     {quarter + 1, -99, 62, "62 0-480, "},
                 {quarter + 20, quarter + 90, 65, "65 480-960, "},        {quarter + 20, quarter, 300, "127 480-960, "},
                 {2 * quarter - 1, 3 * quarter + 1, 62, "62 480-1452, "}, {2 * quarter - 1, 0, 62, "62 480-960, "},
                 {quarter + 1, quarter + 1, 62, "62 480-960, "}};
    NoteAt(480, 960, 62);
    const std::string before = Contents();
    for (const auto& [x, toX, toKey, notes] : drags) {
        Drag(x, Top(62) + 2, toX, Top(toKey) + 2, 1);
        EXPECT_EQ(Notes(), notes);
        if (Notes() != "62 480-960, ") SmfUndo(0);
        EXPECT_EQ(Contents(), before) << "one step takes the drag back";
        EXPECT_EQ(Undo(), "");
    }
    Prepare();
    RollMouseDown(quarter + 20, Top(62), 2, 0, 0, 0, 0, 0);
    EXPECT_EQ(Notes(), "");
    EXPECT_EQ(RollNotePointed(quarter + 20, Top(62), nullptr), -1);
}

TEST_F(PianoRoll, AContextualPressSoundsTheNoteUntilTheRelease) {
    NoteAt(0, 480, 62);
    Prepare();
    TakeSent();
    RollMouseDown(5, Top(62), 2, 0, 0, 0, 0, 1);
    RollMouseDown(5, Top(62), 2, 0, 0, 0, 0, 1);
    EXPECT_EQ(SentText(), "1: 90 3e 64, 1: 90 3e 00, 1: 90 3e 64") << "also when a release got lost";
    RollMouseUp();
    RollMouseUp();
    EXPECT_EQ(SentText(), "1: 90 3e 00");
    EXPECT_EQ(Notes(), "62 0-480, ");
}

TEST_F(PianoRoll, LightsEachNoteOnceAndTurnsThePage) {
    for (const int32_t start : {0, 0, 480, 1440}) NoteAt(start, start + 100, 60 + start / 480);
    NoteAt(10 * 480, 11 * 480, 60);
    Prepare();
    const auto next = [] {
        int32_t mode = -1, index = -1;
        RollGetLiveDisplay(&mode, &index);
        return std::pair(mode, index);
    };
    EXPECT_EQ(next(), std::pair(-1, -1));
    PlayTo(130);
    EXPECT_EQ(next(), std::pair(1, 0));
    EXPECT_EQ(next(), std::pair(1, 1));
    EXPECT_EQ(next(), std::pair(0, -1));
    PlayTo(1500);
    EXPECT_EQ(next(), std::pair(1, 3)) << "not what has long ended";
    PlayTo(4800);
    EXPECT_EQ(next(), std::pair(3, -1));
}

TEST_F(Views, KeepExtremeSizesWithinBounds) {
    NoteAt(0, 100 * bar, 60);
    EXPECT_EQ(BarViewCreate(0, INT32_MAX, INT32_MAX), 32767 * 16);
    for (const int32_t size : {1, INT32_MAX, INT32_MIN}) {
        int32_t left = 0, firstBar = 1;
        RollPrepare(0, 0, &left, size, size, size, INT32_MAX, size, 0);
        EXPECT_LE(zephSeq->roll.Beats().size(), 32769U);
        StaffCreate(0, 0, 0, &firstBar, size, size, 16, 4, 8, nullptr, nullptr);
        EXPECT_LT(zephSeq->staff.Page().lines.at(0).bars.size(), 32767U);
    }
}
