#include <QImage>
#include <QPainter>

#include "ProgramTest.h"
#include "sequencer/staff/StaffSigns.h"

namespace {

/// A page of the staff as a window or a printer shows it.
struct StaffSheet : ProgramTest {
    StaffSheet() { Engine(SmfInit)(0); }

    bool Draw(int scale = 8) {
        image.fill(Qt::white);
        int32_t bar = 1, row = 0, rows = 0;
        MeasureStaffTexts(scale);
        Engine(StaffCreate)(0, -1, 0, &bar, image.width(), image.height(), 16, 4, scale, &row, &rows);
        QPainter painter(&image);
        return DrawStaffPage(painter, scale);
    }

    /// The first sign of a kind.
    static std::pair<int32_t, QRect> Find(int32_t wanted) {
        for (int32_t index = 0, kind, x, y, width, height;; ++index) {
            Engine(StaffGetDrawObject)(&index, &kind, &x, &y, &width, &height, nullptr, nullptr, 0, nullptr, nullptr,
                                       nullptr);
            if (index < 0 || kind == wanted) return {index, {x, y, width, height}};
        }
    }

    QImage image{600, 300, QImage::Format_RGB32};
};

}  // namespace

TEST_F(StaffSheet, ShowsNotesWhichTurnRedWhileTheySound) {
    EXPECT_FALSE(Draw()) << "nothing to show";
    const int32_t note = Engine(SmfInsertEvent)(0, 0, 1, 1, 0);
    Engine(SmfSetEventLength)(0, note, "1");
    for (const int scale : {6, 7, 8}) {
        EXPECT_TRUE(Draw(scale));
        const auto [head, box] = Find(StaffKind::FilledHead);
        ASSERT_GE(head, 0);
        EXPECT_EQ(image.pixelColor(box.center()), Qt::black);
        QPainter painter(&image);
        DrawStaffSign(painter, head, scale, true);
        EXPECT_EQ(image.pixelColor(box.center()), Qt::red);
    }
}

TEST_F(StaffSheet, LyricsStandBesideEachOther) {
    Engine(SmfAddEventNoPointer)(0, 0, MidiStatus::NoteOn, 60, 100, 0, "");
    for (const int32_t tick : {0, 240, 480})
        Engine(SmfAddEventNoPointer)(0, tick, MetaType::Lyric, 0, 0, 0, "Won-der-ful");
    Draw();
    const auto [first, box] = Find(StaffKind::Lyric);
    int32_t next = first + 1, kind, x, y;
    Engine(StaffGetDrawObject)(&next, &kind, &x, &y, nullptr, nullptr, nullptr, nullptr, 0, nullptr, nullptr, nullptr);
    EXPECT_TRUE(x > box.right() || y > box.bottom()) << "in a row of its own, if need be";
    EXPECT_GT(box.width(), 50) << "as wide as it is drawn";
}

TEST_F(StaffSheet, PreviewsANewNote) {
    Engine(SmfAddEventNoPointer)(0, 0, MidiStatus::NoteOn, 60, 100, 0, "");
    Draw();
    int32_t left = 0, right = 0, top = 0, bottom = 0;
    Engine(StaffGetTicksPitchChannelAt)(300, 40, nullptr, 0, nullptr, 0, nullptr, nullptr, nullptr, nullptr, &left,
                                        &right, &top, &bottom);
    image.fill(Qt::white);
    QPainter painter(&image);
    DrawNewNote(painter, 8, false);
    const QRect covered(QPoint(left, top), QPoint(right, bottom));
    int grey = 0;
    for (int x = 0; x < image.width(); ++x)
        for (int y = 0; y < image.height(); ++y) {
            if (image.pixelColor(x, y) == Qt::white) continue;
            EXPECT_TRUE(covered.contains(x, y));
            grey += image.pixelColor(x, y) == QColor(0x808080);
        }
    EXPECT_GT(grey, 20);
}
