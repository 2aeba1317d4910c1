#include <gtest/gtest.h>

#include "shared/Texts.h"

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
