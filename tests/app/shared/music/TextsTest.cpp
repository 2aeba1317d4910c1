#include "ProgramTest.h"
#include "shared/music/Texts.h"

namespace {

struct Setting {
    explicit Setting(bool unicode) { GlobalStuff::Unicode = unicode; }
    ~Setting() { GlobalStuff::Unicode = true; }
};

}  // namespace

TEST(Texts, ComeBackAsTheyWere) {
    QByteArray all;
    for (int code = 1; code < 256; ++code) all += static_cast<char>(code);
    const Setting ansi(false);
    EXPECT_EQ(GlobalStuff::Convert(GlobalStuff::Encode(all)), all);
    EXPECT_EQ(GlobalStuff::Encode("\x80 5 cr\xE8me"), "€ 5 crème");
    EXPECT_EQ(GlobalStuff::Convert("a→b🎵cЖd"), "abcd");
}

TEST(Texts, FollowTheSetting) {
    EXPECT_EQ(GlobalStuff::Encode("\xC3\xA9"), "é");
    EXPECT_EQ(GlobalStuff::Encode("\xE9t\xE9"), "été");
    EXPECT_EQ(GlobalStuff::Encode("la \xC3"), "la Ã");
    EXPECT_EQ(GlobalStuff::Convert("→"), "\xE2\x86\x92");
    const Setting ansi(false);
    EXPECT_EQ(GlobalStuff::Encode("\xC3\xA9"), "Ã©");
}

TEST(Texts, FormatValues) {
    EXPECT_EQ(GlobalStuff::CleanValue1("7-volume", 176), "7");
    EXPECT_EQ(GlobalStuff::CleanValue1("74", 191), "74");
    EXPECT_EQ(GlobalStuff::CleanValue1("000-Acoustic Grand Piano", 207), "000");
    EXPECT_EQ(GlobalStuff::CleanValue1("-8192", 224), "-8192");
    EXPECT_EQ(GlobalStuff::PlusMinString(0), "+0");
    EXPECT_EQ(GlobalStuff::PlusMinString(-5), "-5");
    EXPECT_EQ(GlobalStuff::DoubleAmpersand("R&B & Soul"), "R&&B && Soul");
}

struct EventTexts : ProgramTest {};

TEST_F(EventTexts, ShowTheFirstValue) {
    const QByteArray lyric = "\xE9t\xE9 " + QByteArray(5000, 'a');
    struct Case {
        int32_t status, value1, value2;
        const char* text;
        QString shown;
    };
    const Case cases[] = {
        {144, 60, 90, "", "C5"},  {177, 7, 100, "", "7-volume"},
        {224, 0, 0, "", "-8192"}, {5, 0, 0, lyric.constData(), "été " + QString(5000, 'a')},
        {-2, 9, 10, "", "Am7"},   {-3, 0, 0, "/Musik/Schön.sty", "/Musik/Schön.sty"},
    };
    const Setting ansi(false);
    Engine(SmfInit)(0);
    for (const Case& one : cases) {
        int32_t id = Engine(SmfAddEventNoPointer)(0, 0, one.status, one.value1, one.value2, -1, one.text);
        EXPECT_EQ(GlobalStuff::GetEventValue1(0, id), one.shown);
    }
    int32_t none = 9999;
    EXPECT_EQ(GlobalStuff::GetEventValue1(0, none), "");
    EXPECT_EQ(none, -1);
}
