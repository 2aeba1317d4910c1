#include <gtest/gtest.h>

#include "Fuzz.h"
#include "style/StyleVoicing.h"

namespace {

using Bytes = std::vector<uint8_t>;

/// What must hold for every style, however damaged its file was.
void Check(const CStyle& style) {
    for (int32_t part = 1; style.HasPart(part); ++part) {
        ASSERT_GT(style.FirstTick(part), 0);
        ASSERT_GE(style.Part(part).bars, 1);
        for (const CStyleTrack& track : style.Part(part).tracks) ASSERT_LT(track.destination, 16);
    }
    for (int32_t id = style.First(); id; id = style.Next(id)) {
        const CMidiEvent& event = style.At(id);
        if (!IsNoteOn(event.status)) continue;
        ASSERT_TRUE(event.partner);
        ASSERT_LE(style.At(event.partner).ticks, style.PartLastTick(event.ticks));
    }
    const auto again = CStyle::Read(style.Write("Fuzz"));
    ASSERT_TRUE(again);
    ASSERT_EQ(again->Parts().size(), style.Parts().size());
    const Bytes file = again->Write("Fuzz");  // a part may have tracks of another of its name by now
    ASSERT_EQ(CStyle::Read(file)->Write("Fuzz"), file);
}

/// Plays all parts over some chords: no key may stay down.
void PlayThrough(const CStyle& style) {
    const StylePreferences preferences;
    std::array<std::array<int32_t, 128>, 16> down{};
    const auto output = [&](int32_t status, int32_t key, int32_t value, bool) {
        ASSERT_TRUE(key >= 0 && key < 128 && value >= 0 && value < 128 && status >= 128 && status < 240);
        if (IsNote(status)) down[size_t(status & 15)][size_t(key)] = IsNoteOn(status);
    };
    CStyleVoicing voicing(CStyleVoicing::User::StylePlayer, StyleSound(preferences), output);
    voicing.Start(style, {});
    int32_t type = 0;
    for (int32_t part = 1; style.HasPart(part); ++part) {
        voicing.SetPart(part, 0, part % 2 ? 700 : 0);
        int64_t now = 0;
        for (int32_t id = style.FirstAt(style.FirstTick(part)); id && style.At(id).ticks < style.EndTick(part);
             id = style.Next(id), now += 7) {
            voicing.Play(id);
            if (id % 16 == 0) voicing.SetChord({id % 12, type++ % CChord::types, id % 13 - 1}, now);
        }
    }
    voicing.EndNotes();
    for (const auto& channel : down)
        for (const int32_t key : channel) ASSERT_EQ(key, 0);
}

}  // namespace

TEST(StyleFile, MayBeDamaged) {
    Fuzz("styles", [](std::span<const uint8_t> file) {
        const auto style = CStyle::Read(file);
        if (!style) return;
        Check(*style);
        PlayThrough(*style);
    });
}
