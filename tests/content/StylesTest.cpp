#include <gtest/gtest.h>

#include <set>

#include "Delivered.h"
#include "style/StyleWalk.h"

namespace {

/// Pitch classes above the root that belong to a chord type, its scale included.
std::set<int32_t> TonesOf(int32_t type) {
    std::set<int32_t> tones;
    CStyleTrack track;
    for (const int32_t ntt : {CStyleTrack::Melody, CStyleTrack::Chord})
        for (const int32_t degree : {0, 2, 4, 5, 7, 9, 11}) {
            track.ntt = ntt;
            tones.insert(track.Key(60 + degree, {0, type}, 0) % 12);
        }
    const CChord chord{0, type};
    for (const int32_t tone : chord.Tones()) tones.insert(tone % 12);
    return tones;
}

/// Calls for each part and each track that plays in it, with the keys of its notes.
template <class Body>
void ForTracks(const CStyle& style, Body body) {
    for (int32_t part = 1; style.HasPart(part); ++part) {
        std::array<std::set<int32_t>, 16> keys;
        for (int32_t id = style.FirstAt(style.FirstTick(part)); id && style.At(id).ticks < style.EndTick(part);
             id = style.Next(id))
            if (IsNoteOn(style.At(id).status)) keys[size_t(style.At(id).status & 15)].insert(style.At(id).value1);
        for (size_t track = 0; track < 16; ++track)
            if (!keys[track].empty()) body(part, int32_t(track), keys[track]);
    }
}

}  // namespace

TEST(DeliveredStyles, HaveTheirParts) {
    ASSERT_EQ(Styles().size(), 63u);
    for (const auto& [name, style] : Styles()) {
        ASSERT_TRUE(style) << name;
        for (const char* part :
             {"Main A", "Main B", "Main C", "Main D", "Fill In AA", "Fill In BB", "Fill In CC", "Fill In DD",
              "Fill In AB", "Fill In BA", "Intro A", "Intro B", "Ending A", "Ending B"}) {
            const int32_t found = style->PartNamed(part);
            ASSERT_GT(found, 0) << name << " " << part;
            const PartKind::Code kind = style->Part(found).kind;
            const int32_t bars = style->Part(found).bars;
            EXPECT_TRUE(kind == PartKind::Main ? bars == 4 : kind != PartKind::Fill || bars == 1)
                << name << " " << part;
        }
    }
}

TEST(DeliveredStyles, HaveNoWrongToneOnAnyChord) {
    std::vector<std::set<int32_t>> tones;
    for (int32_t type = 0; type < CChord::types; ++type) tones.push_back(TonesOf(type));
    for (const auto& named : Styles())
        ForTracks(*named.second, [&](int32_t part, int32_t track, const std::set<int32_t>& keys) {
            const auto& [name, style] = named;
            const CStyleTrack& settings = style->Part(part).tracks[size_t(track)];
            ASSERT_GE(settings.destination, 0) << name << " " << style->Part(part).name << " " << track;
            if (settings.drum || style->Part(part).kind == PartKind::Intro ||
                style->Part(part).kind == PartKind::Ending)
                return;
            const uint8_t degrees = style->Facts().parts[size_t(part)].chordDegrees[size_t(track)];
            for (int32_t root = 0; root < 12; ++root)
                for (int32_t type = 0; type < CChord::types; ++type) {
                    if (!settings.Plays({root, type})) continue;
                    for (const int32_t note : keys) {
                        const int32_t key = settings.Key(note, {root, type}, degrees);
                        ASSERT_TRUE(tones[size_t(type)].contains((key - root + 120) % 12))
                            << name << " " << style->Part(part).name << " " << settings.name << " "
                            << CChord{root, type}.Name() << " " << note;
                        ASSERT_TRUE(key >= settings.lowNote && key <= settings.highNote)
                            << name << " " << settings.name;
                    }
                }
        });
}

TEST(DeliveredStyles, PlayOnEveryChord) {
    for (const auto& [name, style] : Styles())
        for (int32_t part = 1; style->HasPart(part); ++part)
            for (int32_t type = 0; type < CChord::types; ++type) {
                std::array<int32_t, 16> players{};
                for (const CStyleTrack& track : style->Part(part).tracks)
                    if (track.destination >= 0 && track.Plays({0, type})) ++players[size_t(track.destination)];
                for (const CStyleTrack& track : style->Part(part).tracks) {
                    const int32_t count = track.destination < 0 ? 1 : players[size_t(track.destination)];
                    ASSERT_EQ(count, 1) << name << " " << style->Part(part).name;
                }
            }
}

namespace {

/// Plays a part twice over a chord for each bar, which comes so many milliseconds behind the beat, and watches the
/// keys.
class Listener {
public:
    Listener(const CStyle& style, int32_t part, int32_t lateness) : style_(style) {
        voicing_.Start(style, {});
        const int32_t ticks = lateness * style.tempo * 480 / 60'000, first = style.FirstTick(part);
        const int32_t bar = style.BarTicks(first) / 4, length = (style.EndTick(part) - first) / 4;
        CStyleWalk walk(style, voicing_);
        walk.Begin(part);
        for (now_ = 0; now_ < 2 * length; ++now_)
            walk.Step(now_, [&] {
                if ((now_ - ticks) % bar == 0) SetChord(int32_t((now_ - ticks) / bar));
            });
        voicing_.EndNotes();
    }

    int32_t Hanging() const {
        int32_t count = 0;
        for (const auto& channel : began_)
            for (const int64_t began : channel) count += began >= 0;
        return count;
    }

    int32_t stutters = 0;  // notes that a chord change began for less than 40 ms

private:
    void SetChord(int32_t bar) {
        constexpr std::array<CChord, 8> chords{{{0, 0}, {9, 8}, {5, 0}, {7, 19}, {0, 2}, {4, 10}, {2, 8}, {10, 0}}};
        changed_ = now_;
        voicing_.SetChord(chords[size_t(bar + 8) % chords.size()], now_);
    }

    void Hear(int32_t status, int32_t key) {
        int64_t& began = began_[size_t(status & 15)][size_t(key)];
        if (IsNoteOn(status)) {
            EXPECT_LT(began, 0) << "struck twice";
            began = now_;
            return;
        }
        const int64_t length = now_ - began, shortest = 40 * style_.tempo * 480 / 60'000;
        if (began == changed_ && length < shortest && (status & 15) != 9) ++stutters;
        began = -1;
    }

    const CStyle& style_;
    StylePreferences preferences_;
    int64_t now_ = 0, changed_ = -1;
    std::array<std::array<int64_t, 128>, 16> began_ = [] {
        std::array<std::array<int64_t, 128>, 16> none;
        for (auto& channel : none) channel.fill(-1);
        return none;
    }();
    CStyleVoicing voicing_{CStyleVoicing::User::StylePlayer, StyleSound(preferences_),
                           [this](int32_t status, int32_t key, int32_t, bool) {
                               if (IsNote(status)) Hear(status, key);
                           }};
};

}  // namespace

TEST(DeliveredStyles, FollowTheChordSmoothly) {
    for (const auto& [name, style] : Styles())
        for (const int32_t lateness : {-50, 0, 50})
            for (const char* part : {"Main A", "Main D", "Fill In BB"}) {
                const Listener listener(*style, style->PartNamed(part), lateness);
                EXPECT_EQ(listener.Hanging(), 0) << name << " " << part;
                EXPECT_EQ(listener.stutters, 0) << name << " " << part << " " << lateness;
            }
}

TEST(DeliveredStyles, KeepTheBassInOneOctave) {
    for (const auto& [name, style] : Styles()) {
        std::array<std::set<int32_t>, 12> roots;  // keys on which the bass has the root of a major chord
        ForTracks(*style, [&, &style = style](int32_t part, int32_t track, const std::set<int32_t>&) {
            const CStyleTrack& settings = style->Part(part).tracks[size_t(track)];
            const PartKind::Code kind = style->Part(part).kind;
            if (settings.destination != 10 || kind == PartKind::Intro || kind == PartKind::Ending) return;
            for (int32_t root = 0; root < 12; ++root) roots[size_t(root)].insert(settings.Key(36, {root, 0}, 0));
        });
        for (const auto& keys : roots) EXPECT_EQ(keys.size(), 1u) << name;
    }
}
