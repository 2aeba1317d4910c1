#include <gtest/gtest.h>

#include "live/keys/KeyLayout.h"

TEST(LiveKeys, StandWhereTheFormSays) {
    const struct {
        int surface, buttons, width, height, shape;
        QRect key, text;
        int textSize;
    } cases[] = {
        // Computer keyboard: ordinary keys, the wide ones at the ends of their rows, space bar and arrows
        {0, 0, 959, 646, 0, {25, 275, 61, 49}, {23, 287, 63, 41}, 13},
        {0, 0, 959, 646, 27, {844, 327, 87, 49}, {842, 339, 89, 41}, 13},
        {0, 0, 959, 646, 42, {25, 431, 103, 49}, {23, 443, 105, 41}, 13},
        {0, 0, 959, 646, 54, {825, 431, 106, 49}, {823, 443, 108, 41}, 13},
        {0, 0, 959, 646, 66, {793, 483, 138, 49}, {791, 495, 140, 41}, 13},
        {0, 0, 959, 646, 71, {289, 535, 311, 49}, {287, 547, 313, 41}, 13},
        {0, 0, 959, 646, 74, {807, 540, 59, 49}, {805, 552, 61, 41}, 13},
        {0, 0, 959, 646, 77, {871, 592, 59, 49}, {869, 604, 61, 41}, 13},
        {0, 0, 800, 600, 13, {726, 255, 51, 46}, {723, 266, 54, 39}, 11},
        // MIDI keyboard
        {1, 0, 959, 646, 0, {35, 340, 57, 50}, {35, 352, 57, 38}, 13},
        {1, 0, 959, 646, 1, {65, 285, 57, 50}, {65, 297, 57, 38}, 13},
        {1, 0, 959, 646, 41, {635, 460, 57, 50}, {635, 472, 57, 38}, 13},
        {1, 0, 1200, 800, 72, {1095, 718, 71, 62}, {1095, 734, 70, 46}, 16},
        {1, 0, 1918, 1292, 0, {70, 680, 114, 100}, {72, 706, 110, 74}, 26},
        // Grids of buttons
        {2, 0, 959, 646, 0, {20, 280, 126, 107}, {16, 282, 134, 105}, 19},
        {2, 0, 959, 646, 20, {806, 504, 126, 107}, {802, 506, 134, 105}, 19},
        {2, 0, 1918, 1292, 0, {40, 560, 252, 214}, {38, 562, 256, 212}, 32},
        {2, 3, 959, 646, 77, {872, 580, 66, 55}, {868, 582, 74, 53}, 17},
        {2, 4, 959, 646, 55, {825, 580, 110, 45}, {821, 582, 118, 43}, 15},
    };
    for (const auto& c : cases) {
        const CShape shape = LayOutKeys(c.surface, c.buttons, LiveScale({c.width, c.height})).at(c.shape);
        SCOPED_TRACE(testing::Message() << c.surface << " key " << c.shape << " at " << c.width);
        EXPECT_EQ(shape.Key, c.key);
        EXPECT_EQ(shape.Text, c.text);
        EXPECT_EQ(shape.TextSize, c.textSize);
    }
}

TEST(LiveKeys, AreThoseOfTheirSurface) {
    const auto available = [](int surface, int buttons) {
        std::string keys;
        for (const CShape& key : LayOutKeys(surface, buttons, LiveScale({959, 646})))
            keys += !key.IsAvailable ? '.' : key.IsBlack ? 'b' : 'w';
        return keys;
    };
    EXPECT_EQ(available(0, 0), "w.............wwwwwwwwwwwwwwwwwwwwwwwwwwww.wwwwwwwwwwww.wwwwwwwwww.....w..wwww");
    EXPECT_EQ(available(1, 0), "wbwbwwbwbwbwwbwbwwbwbwbwwbwbwwbwbwbwwbwbwwbwbwbwwbwbwwbwbwbwwbwbwwbwbwbww.....");
    EXPECT_EQ(available(2, 0), std::string(21, 'w') + std::string(57, '.'));
    EXPECT_EQ(available(2, 4), std::string(56, 'w') + std::string(22, '.'));
    EXPECT_EQ(available(2, 5), std::string(78, '.'));
}

TEST(LiveKeys, OfTheGridsLeaveOutTheKeysThatCannotBeClicked) {
    const std::pair<int, int> cases[] = {{0, 0},   {1, 14},  {28, 41}, {29, 43}, {40, 54},
                                         {41, 56}, {50, 65}, {51, 71}, {52, 74}, {55, 77}};
    for (const auto& [button, key] : cases) EXPECT_EQ(ShapeToKey(button, 2, 4), key);
    EXPECT_EQ(ShapeToKey(20, 2, 3), 20);  // the grid that has them all
    EXPECT_EQ(ShapeToKey(20, 1, 0), 20);
}
