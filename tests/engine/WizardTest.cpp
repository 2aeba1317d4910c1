#include "Band.h"
#include "ExpectSound.h"

namespace {

/// A song in F of two bars, the second in G minor: drums, a bass, a piano with chords and a flute, on channels 10, 2, 1
/// and 5. Everything sounds from bar 2 on.
struct Wizard : Band {
    Wizard() {
        SmfInit(0);
        SmfSetTempo(0, 96);
        Add(0, 192 + 1, 33, 0);
        Add(0, 192 + 0, 4, 0);
        Add(0, 176 + 0, 7, 77);
        Add(0, 192 + 4, 73, 0);
        Note(9, 0, 480, 36);
        for (int32_t bar = 1; bar < 3; ++bar) {
            const int32_t start = bar * 1920, up = bar == 1 ? 0 : 2;
            for (int32_t beat = 0; beat < 4; ++beat) Note(9, start + beat * 480, 100, 36 + beat % 2 * 2);
            Note(1, start, 1900, 41 + up);
            for (const int32_t key : {65 + up, (bar == 1 ? 69 : 70), 72 + up}) Note(0, start, 1900, key);
            Note(4, start, 900, 77 + up);
        }
        Add(3 * 1920, 192 + 0, 5, 0);
    }

    static void Add(int32_t tick, int32_t status, int32_t value1, int32_t value2) {
        SmfAddEventNoPointer(0, tick, status, value1, value2, 0, "");
    }
    static void Note(int32_t channel, int32_t tick, int32_t length, int32_t key) {
        zephSeq->songs[0]->AddNote({.ticks = tick, .value1 = key, .value2 = 90, .status = int16_t(144 + channel)},
                                   tick + length);
    }

    /// Keys of a track's notes in a part, a bar each.
    static std::string Keys(const CStyle& style, int32_t part, int32_t track) {
        std::string keys;
        int32_t bar = style.BarAt(style.FirstTick(part));
        for (int32_t id = style.FirstAt(style.FirstTick(part)); id && style.At(id).ticks < style.EndTick(part);
             id = style.Next(id)) {
            if (style.At(id).status != 144 + track) continue;
            for (; style.BarAt(style.At(id).ticks) > bar; ++bar) keys += "| ";
            keys += std::to_string(style.At(id).value1) + " ";
        }
        return keys;
    }
};

}  // namespace

TEST_F(Wizard, MakesAStyleOfASong) {
    int32_t firstBar = 0;
    uint8_t channels[16];
    WizardInit(&firstBar, channels);
    EXPECT_EQ(firstBar, 2);
    const uint8_t expected[16] = {12, 11, 0, 0, 13, 0, 0, 0, 0, 10};
    EXPECT_TRUE(std::equal(channels, channels + 16, expected));

    WizardPartAdd("Main A", 2, 2, channels, 0, 0, 100, 0);
    WizardPartAdd("Intro A", 2, 1, channels, 1, 1, 50, 2);
    WizardPartAdd("Ending A", 4, 1, channels, 1, 2, 100, 0);
    WizardPartAdd("Main B", 0, 1, channels, 0, 0, 100, 0);
    const int32_t slot = WizardFinish();
    EXPECT_EQ(slot, 1);
    EXPECT_EQ(zephSeq->live.ActiveStyle(), 1);
    EXPECT_EQ(SmfIsDirty(101), 1);
    const CStyle& style = *zephSeq->styles[1];
    ExpectSound(style);
    ASSERT_EQ(style.Parts().size(), 4u);
    EXPECT_EQ(style.tempo, 96);

    // both bars stand on F, so that a chord moves them as one
    EXPECT_EQ(Keys(style, 1, 0), "65 69 72 | 65 69 72 ");
    EXPECT_EQ(Keys(style, 1, 1), "41 | 41 ");
    const CStyleTrack& piano = style.Part(1).tracks[0];
    EXPECT_EQ(std::tuple(piano.destination, piano.sourceRoot, piano.sourceType, piano.ntt),
              std::tuple(11, 5, 0, int32_t{CStyleTrack::Chord}));
    EXPECT_TRUE(style.Part(1).tracks[9].drum);
    EXPECT_EQ(style.Part(1).tracks[2].destination, -1);

    // a drum roll at the end of three rounds, half as loud
    EXPECT_EQ(style.Part(2).bars, 3);
    EXPECT_EQ(Keys(style, 2, 4), "77 | 77 | 77 ");
    const std::string drums = Keys(style, 2, 9);
    EXPECT_EQ(drums.substr(drums.find("38 38 38 38")), "38 38 38 38 48 47 45 41 ");
    EXPECT_EQ(style.Part(2).tracks[4].ntt, CStyleTrack::Bypass);
    int32_t loudest = 0;
    for (int32_t id = style.FirstAt(style.FirstTick(2)); style.At(id).ticks < style.EndTick(2); id = style.Next(id))
        if (style.At(id).status == 144 + 4) loudest = std::max(loudest, style.At(id).value2);
    EXPECT_NEAR(loudest, 44, 10);

    const int32_t program = style.FirstAt(style.FirstTick(3));
    EXPECT_EQ(style.At(style.Next(program)).status, 192) << "the piano sounds otherwise there";

    Chord({0, 0});
    Wait(1);
    const std::string sent = SentText();
    EXPECT_NE(sent.find("1: cb 04"), sent.npos);
    EXPECT_NE(sent.find("1: 9a 24"), sent.npos) << "F on the bass became C";
    EXPECT_EQ(WizardFinish(), 1) << "there is no style under way";
}

TEST_F(Wizard, BringsAChordWithinABarToTheFirstOne) {
    SmfInit(0);
    const struct { int32_t tick, root, early; } chords[] = {{0, 0, 0}, {960, 7, 20}, {1920, 5, 20}, {3360, 2, 0}};
    for (const auto& [tick, root, early] : chords) {
        Add(tick, PseudoEventStatus::Chord, root, 0);
        Note(1, tick - early, 400, 36 + root - (root > 6 ? 12 : 0));
    }
    const uint8_t channels[16] = {0, 11};
    WizardInit(nullptr, nullptr);
    WizardPartAdd("Main A", 1, 2, channels, 0, 0, 100, 0);
    WizardPartAdd("Intro A", 1, 2, channels, 1, 0, 100, 0);
    const CStyle& style = *zephSeq->EditStyle(WizardFinish());
    EXPECT_EQ(Keys(style, 1, 1), "36 36 36 | 36 ");
    EXPECT_EQ(Keys(style, 2, 1), "36 31 41 | 38 ") << "a melody keeps its chords";
}

TEST_F(Wizard, HearsTheChordOfABar) {
    struct {
        std::vector<int32_t> keys;
        CChord chord;
    } const cases[] = {{{60, 64, 67}, {0, 0}},     {{57, 60, 64}, {9, 8}},      {{59, 62, 65, 67}, {7, 19}},
                       {{60, 64, 67, 71}, {0, 2}}, {{62, 65, 69, 72}, {2, 10}}, {{59, 62, 65}, {11, 17}},
                       {{60, 65, 67}, {0, 32}}};
    for (const auto& [keys, chord] : cases) {
        SmfInit(0);
        for (const int32_t key : keys) Note(0, 0, 1900, key);
        Note(1, 0, 1900, 36 + chord.root);
        uint8_t channels[16] = {12, 11};
        WizardInit(nullptr, nullptr);
        WizardPartAdd("Main A", 1, 1, channels, 0, 0, 100, 0);
        const CStyleTrack& track = zephSeq->styles[1]->Part(1).tracks[0];
        EXPECT_EQ((CChord{track.sourceRoot, track.sourceType}.Name()), chord.Name());
    }
}

TEST_F(Wizard, TakesMetreTempoAndBendRangeOfItsBars) {
    SmfInit(0);
    SmfSetTimesig(0, 1, 4, 480);
    SmfSetTempo(0, 60);
    Add(480, MetaType::TimeSignature, 4, 4);
    Add(480, MetaType::Tempo, 140, 0);
    for (const auto& [tick, semitones] : {std::pair{10, 12}, {2000, 5}}) {
        Add(tick, 176 + 1, 101, 0);
        Add(tick, 176 + 1, 100, 0);
        Add(tick, 176 + 1, 6, semitones);
    }
    Add(20, 176 + 1, 99, 1);  // another parameter
    Add(20, 176 + 1, 6, 64);
    for (int32_t beat = 1; beat < 9; ++beat) Note(1, beat * 480, 400, 36);
    const uint8_t channels[16] = {0, 11};
    WizardInit(nullptr, nullptr);
    WizardPartAdd("Main A", 2, 1, channels, 1, 0, 100, 0);
    WizardPartAdd("Main B", 3, 1, channels, 1, 0, 100, 0);
    const CStyle& style = *zephSeq->EditStyle(WizardFinish());

    EXPECT_EQ(style.SignatureAt(0).numerator, 4);
    EXPECT_EQ(style.tempo, 140);
    EXPECT_EQ(Keys(style, 1, 1), "36 36 36 36 ");
    std::string ranges;
    for (int32_t id = style.First(); id; id = style.Next(id)) {
        const CMidiEvent& event = style.At(id);
        EXPECT_NE(event.status, MetaType::Tempo);
        if (event.status == 176 + 1 && event.value1 == 6)
            ranges += std::to_string(style.PartAt(event.ticks)) + ':' + std::to_string(event.value2) + ' ';
    }
    EXPECT_EQ(ranges, "0:12 1:5 2:5 ");
}
