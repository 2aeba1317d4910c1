#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <set>

#include "Delivered.h"
#include "Sent.h"
#include "interface/ZephSeq.h"

namespace {

/// An intro, two bars of Main A, a fill to Main B for one bar, and an ending, with a chord for each bar.
struct Form {
    int32_t barTicks;  // 480 a quarter note
    int32_t intro, bars;

    explicit Form(const CStyle& style)
        : barTicks(style.BarTicks(0) * 480 / style.ticksPerQuarter),
          intro(style.Part(style.PartNamed("Intro A")).bars),
          bars(intro + 4 + style.Part(style.PartNamed("Ending A")).bars) {}

    static CChord ChordOf(int32_t bar) {
        constexpr CChord chords[] = {{0, 0}, {9, 8}, {5, 0}, {7, 19}, {0, 2}, {4, 10}, {2, 8, 5}, {10, 0}};
        return chords[size_t(bar) % std::size(chords)];
    }
};

/// The band's messages with their ticks, up to the last note-offs.
class Messages {
public:
    explicit Messages(const Form& form) : end_(form.bars * form.barTicks - 2) {}

    void Add(int32_t tick, int32_t status, int32_t data1, int32_t data2) {
        if ((status & 15) >= 8 && tick < end_) messages_.insert({std::max(tick, 0), status, data1, data2});
    }
    bool operator==(const Messages&) const = default;

private:
    int32_t end_;
    std::multiset<std::array<int32_t, 4>> messages_;
};

/// Chords and live functions come just ahead of their bars.
Messages PlayLive(const Form& form) {
    enum { introA = 5, endingA = 8, fillMainB = 11 };
    const double microseconds = 60e6 / 480 / LiveGetTempo();
    const int64_t start = Clock::Now() / 1000;
    int64_t now = 0;
    const auto playTo = [&](double tick) {
        const int64_t time = int64_t(tick * microseconds);
        ZephTestAdvance(int32_t(time - std::exchange(now, time)));
    };
    LiveDoFunction(introA);
    for (int32_t bar = 0; bar < form.bars; ++bar) {
        if (bar) playTo(bar * form.barTicks - 1.5);
        const CChord chord = Form::ChordOf(bar);
        LiveSetChord(chord.root, chord.type, chord.bass);
        playTo((bar + 0.85) * form.barTicks);
        if (bar == form.intro + 1) LiveDoFunction(fillMainB);
        if (bar == form.intro + 3) LiveDoFunction(endingA);
    }
    playTo(form.bars * form.barTicks);

    Messages messages(form);
    for (const SentMessage& sent : TakeSent()) {
        uint32_t status = 0, data1 = 0, data2 = 0;
        std::sscanf(sent.bytes.c_str(), "%x %x %x", &status, &data1, &data2);
        const double tick = double(sent.time - start) / microseconds + 0.01;
        messages.Add(int32_t(tick), int32_t(status), int32_t(data1), int32_t(data2));
    }
    return messages;
}

Messages Build(const Form& form) {
    SmfInit(0);
    const auto add = [&](int32_t bar, int32_t status, const CChord& chord, const char* text) {
        return SmfAddEventNoPointer(0, bar * 1920, status, chord.root, chord.type, chord.bass, text);
    };
    StyleAttach(0, 0, add(0, PseudoEventStatus::Style, {}, "test.sty"));
    for (int32_t bar = 0; bar < form.bars; ++bar) add(bar, PseudoEventStatus::Chord, Form::ChordOf(bar), "");
    add(0, PseudoEventStatus::Variation, {}, "Intro A");
    add(form.intro + 2, PseudoEventStatus::Variation, {}, "Fill In AB");
    add(form.intro + 4, PseudoEventStatus::Variation, {}, "Ending A");
    AccompCreateSequence(0);

    Messages messages(form);
    for (int32_t id = 0, tick, status, data1, data2;;) {
        SmfGetNextEvent(0, &id, &tick, &status, &data1, &data2, nullptr);
        if (id < 100) return messages;
        if (IsChannelMessage(status)) messages.Add(tick, status, data1, data2);
    }
}

}  // namespace

TEST(DeliveredStyles, SoundTheSameInASongAsLive) {
    ZephTestMidi(1, 0, 1);
    for (const auto& [name, style] : Styles()) {
        ObjectsInit(1);
        for (int32_t channel = 0; channel < 16; ++channel) MidiPortSetChannelDevice(channel, 2);
        SetWindow(4);
        TakeSent();
        zephSeq->PutStyle(0, style);
        zephSeq->UseLiveStyle(0, name);
        const Form form(*style);
        EXPECT_EQ(PlayLive(form), Build(form)) << name;
    }
    ObjectsClose();
}
