#include "Song.h"

namespace {

class Views : public Song {
protected:
    static constexpr int32_t bar = 4 * 480;

    /// Of a channel in the bars shown: "#" with notes, "." without.
    static std::string Notes(int32_t channel, int32_t bars) {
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
        EXPECT_EQ(Notes(0, 6), notes) << "from bar " << firstBar;
        EXPECT_EQ(Notes(1, 6), "......");
    }
    EXPECT_EQ(BarViewCreate(0, 1, 0), 0);
    EXPECT_EQ(BarViewCreate(0, 1, -1), 0);
    EXPECT_EQ(Notes(0, 1), ".");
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
