#include "ExpectSound.h"
#include "Song.h"
#include "TestStyle.h"
#include "interface/ZephSeq.h"

namespace {

/// What a rule does with the events that it selects; the rest is that of a new rule.
struct Rule {
    int32_t kind = 1, channel = 0, patch = -1, bankMsb = -1, bankLsb = -1;
    int32_t newChannel = -1, newPatch = -1, newBankMsb = -1, newBankLsb = -1;
    int32_t lowKey = 0, highKey = 127, outside = 1;
};

struct Tweaker : Song {
    static void Set(int32_t number, const Rule& rule) {
        while (int32_t(zephSeq->tweaker.rules.size()) <= number) TweakerAddRule();
        TweakerSetRule(number, 0, rule.kind, rule.channel, rule.patch, rule.bankMsb, rule.bankLsb, rule.newChannel,
                       rule.newPatch, rule.newBankMsb, rule.newBankLsb, rule.lowKey, rule.highKey, rule.outside);
    }
    static void Note(int32_t channel, int32_t tick, int32_t key, int32_t velocity = 100, int32_t length = 100) {
        zephSeq->songs[0]->AddNote({.ticks = tick, .value1 = key, .value2 = velocity, .status = int16_t(144 + channel)},
                                   tick + length);
    }

    /// Status and values of all channel messages but the note-offs.
    static std::string Messages() {
        const CMidiSequence& song = *zephSeq->songs[0];
        ExpectSound(song);
        std::string text;
        for (int32_t id = song.First(); id; id = song.Next(id)) {
            char message[32];
            const CMidiEvent& event = song.At(id);
            std::snprintf(message, sizeof message, "%x %d %d, ", uint32_t(event.status), event.value1, event.value2);
            if (IsChannelMessage(event.status) && !IsNoteOff(event.status)) text += message;
        }
        return text;
    }
    static std::vector<uint8_t> Scheme() {
        const int32_t size = TweakerSaveSchemePrepare();
        EXPECT_EQ(size, int32_t(zephSeq->image.size()));
        return zephSeq->image;
    }
};

}  // namespace

TEST_F(Tweaker, WritesFiltersAsMessages) {
    for (const auto& [text, filter] :
         {std::pair("f0 43", "F0 43 "), {"f", "F0 "}, {"", ""}, {"g1", "01 "}, {"f0 4", "F0 40 "}}) {
        TweakerSetSysexFilter(2, text);
        EXPECT_EQ(TextOf(TweakerGetSysexFilter, 2), filter);
    }
}

TEST_F(Tweaker, KeepsSchemesInFiles) {
    EXPECT_EQ(Scheme().size(), 1320u);
    TweakerSetComment("For the old expander");
    TweakerSetSysexFilter(4, "f043");
    Set(2, {.kind = 2, .patch = 5, .newChannel = 70000, .lowKey = 40, .outside = 2});
    TweakerSetNote(2, 127, 1, 12, -99);
    TweakerSetCtrl(2, 127, 7, -5);
    TweakerDeleteRule(1);
    const std::vector<uint8_t> file = Scheme();
    TweakerInit();
    for (size_t size = 0; size < file.size(); size += size < 100 ? 1 : 97)
        ASSERT_EQ(TweakerLoadScheme(file.data(), int32_t(size)), 0);
    EXPECT_EQ(Scheme().size(), 1320u) << "a damaged file changes nothing";
    EXPECT_EQ(TweakerLoadScheme(file.data(), int32_t(file.size())), 1);
    EXPECT_EQ(Scheme(), file);
    EXPECT_EQ(TextOf(TweakerGetComment), "For the old expander");

    int32_t rule = 1, deleted = 9, kind = 0, patch = 0, newChannel = 0, entry[3] = {};
    TweakerGetRule(&rule, &deleted, &kind, nullptr, &patch, nullptr, nullptr, &newChannel, nullptr, nullptr, nullptr,
                   nullptr, nullptr, nullptr);
    EXPECT_EQ((std::vector{rule, deleted, kind, patch, newChannel}), (std::vector{1, 0, 2, 5, 32767}));
    TweakerGetNote(1, 127, &entry[0], &entry[1], &entry[2]);
    EXPECT_EQ((std::vector{entry[0], entry[1], entry[2]}), (std::vector{1, 12, -99}));
    rule = 2;
    TweakerGetRule(&rule, &deleted, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
                   nullptr, nullptr, nullptr);
    EXPECT_EQ(rule, -1);

    EXPECT_EQ(TweakerSaveNctPrepare(1), 770);
    EXPECT_EQ(TweakerLoadNct(0, zephSeq->image.data(), 769), 0);
    EXPECT_EQ(TweakerLoadNct(0, zephSeq->image.data(), 770), 1);
    TweakerGetNote(0, 127, &entry[0], &entry[1], &entry[2]);
    EXPECT_EQ(entry[1], 12);
    EXPECT_EQ(TweakerSaveCctPrepare(1), 514);
    EXPECT_EQ(TweakerLoadCct(0, zephSeq->image.data(), 514), 1);
    TweakerGetCtrl(0, 127, &entry[0], &entry[1]);
    EXPECT_EQ((std::vector{entry[0], entry[1]}), (std::vector{1, -5}));
    EXPECT_EQ(TweakerSaveCctPrepare(2), 0);
    EXPECT_TRUE(zephSeq->image.empty());
}

TEST_F(Tweaker, ExchangesChannels) {
    Note(0, 0, 60);
    Note(1, 0, 62);
    Add(10, 176 + 1, 7, 90);
    Set(0, {.channel = 0, .newChannel = 1});
    Set(1, {.channel = 1, .newChannel = 0});
    EXPECT_EQ(TweakerConvert(0), 1);
    EXPECT_EQ(Messages(), "91 60 100, 90 62 100, b0 7 90, ");
    EXPECT_EQ(Undo(), "Tweak");
    SmfUndo(0);
    EXPECT_EQ(Messages(), "90 60 100, 91 62 100, b1 7 90, ");
    Set(0, {.channel = 0, .newChannel = 1});
    Set(1, {.channel = 7});
    Note(0, 50, 62, 100, 500);
    TweakerConvert(0);
    EXPECT_EQ(Messages(), "91 60 100, 91 62 100, b1 7 90, 91 62 100, ") << "two channels in one leave no note hanging";
    EXPECT_EQ(TweakerConvert(55), 0);
}

TEST_F(Tweaker, SelectsInstrumentsWithTheirBanks) {
    Add(0, 176 + 2, 0, 8);
    Add(0, 192 + 2, 5);
    Note(2, 0, 60, 100, 1000);  // sounds on behind the next patch
    Add(480, 176 + 2, 32, 3);
    Add(480, 192 + 2, 5);
    Note(2, 500, 62);
    Add(500, 176 + 2, 0, 1);
    Set(0, {.kind = 2, .patch = 5, .bankMsb = 8, .bankLsb = 0, .newChannel = 4, .newPatch = 9, .newBankMsb = 2});
    TweakerConvert(0);
    EXPECT_EQ(Messages(), "b4 0 2, c4 9 0, 94 60 100, b2 32 3, c2 5 0, b2 0 1, 92 62 100, ");
}

TEST_F(Tweaker, ConvertsNotesAndControllers) {
    for (const int32_t key : {30, 47, 48, 52, 53, 70}) Note(0, key * 10, key);
    Add(0, 160, 30, 5);
    Add(0, 176, 1, 127);
    Add(0, 176, 7, 100);
    Add(0, 176, 10, 64);
    TweakerSetNote(0, 52, 0, 51, 50);
    TweakerSetNote(0, 48, 0, 48, -50);
    TweakerSetNote(0, 47, 1, 0, 0);
    TweakerSetCtrl(0, 1, 1, 0);
    TweakerSetCtrl(0, 7, 0, -100);
    TweakerSetCtrl(0, 10, 0, 50);
    Set(0, {.lowKey = 52, .highKey = 48, .outside = 2});
    TweakerConvert(0);
    EXPECT_EQ(Messages(), "a0 54 5, b0 7 0, b0 10 95, 90 54 100, 90 48 50, 90 51 113, 90 53 100, 90 46 100, ")
        << "an octave beside the range when none lies inside";
}

TEST_F(Tweaker, RemovesFilteredMessagesAlsoFromStyles) {
    zephSeq->PutStyle(10, TestStyle());
    CMidiSequence& style = *zephSeq->styles[10];
    style.Add({.ticks = 0, .status = PseudoEventStatus::SystemExclusive}, "F0 43 10 4C F7 ");
    style.Add({.ticks = 0, .status = PseudoEventStatus::SystemExclusive}, "F0 41 10 F7 ");
    SmfSavePrepare(110, "");
    style.SetChanged(false);
    TweakerSetSysexFilter(0, "f043");
    EXPECT_EQ(TweakerConvert(110), 1);
    EXPECT_EQ(style.Details(style.First()).text, "F0 41 10 F7 ");
    EXPECT_EQ(SmfIsDirty(110), 1);
}
