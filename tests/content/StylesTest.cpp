#include <gtest/gtest.h>

#include <algorithm>
#include <set>
#include <utility>
#include <vector>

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
    for (const int8_t tone : chord.Tones()) tones.insert(tone % 12);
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
        for (const char* part : {"Main A", "Main B", "Main C", "Main D", "Fill In AA", "Fill In BB", "Fill In CC",
                                 "Fill In DD", "Fill In AB", "Fill In BA", "Intro A", "Intro B", "Intro C", "Ending A",
                                 "Ending B", "Ending C", "Break AA"}) {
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
    std::vector<std::set<int32_t>> tones(CChord::types);
    for (int32_t type = 0; type < CChord::types; ++type) tones[size_t(type)] = TonesOf(type);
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
        for (now_ = 0; now_ < 2 * int64_t{length}; ++now_)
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

namespace {

struct Heard {
    int32_t start, channel, key;
    double milliseconds;
};

/// The pitched notes of a part, played once to chords that follow each other at a distance of ticks.
std::vector<Heard> Hear(const CStyle& style, int32_t part, const std::vector<CChord>& chords, int32_t distance) {
    std::vector<Heard> notes;
    int32_t now = 0;
    const auto output = [&](int32_t status, int32_t key, int32_t, bool drums) {
        if (drums || !IsNote(status)) return;
        if (IsNoteOn(status)) return notes.push_back({now, status & 15, key, 0});
        const auto isIts = [&](const Heard& note) { return note.channel == (status & 15) && note.key == key; };
        Heard& note = *std::find_if(notes.rbegin(), notes.rend(), isIts);
        note.milliseconds = (now - note.start) * 125.0 / style.tempo;
    };
    const StylePreferences preferences;
    CStyleVoicing voicing(CStyleVoicing::User::StylePlayer, StyleSound(preferences), output);
    voicing.Start(style, {});
    CStyleWalk walk(style, voicing);
    walk.Begin(part);
    for (const int32_t end = (style.EndTick(part) - style.FirstTick(part)) / 4; now < end; ++now)
        walk.Step(now, [&] {
            if (now % distance == 0) voicing.SetChord(chords[size_t(now / distance) % chords.size()], now);
        });
    voicing.EndNotes();
    return notes;
}

constexpr int32_t bassChannel = 10;
const std::vector<CChord> turn{{0, 0}, {7, 0}, {9, 8}, {5, 0}};

}  // namespace

// A walking bass may step on the sixth of a major chord.
TEST(DeliveredStyles, HoldNoSecondFourthOrSixth) {
    for (const auto& [name, style] : Styles())
        for (int32_t part = 1; style->HasPart(part); ++part) {
            if (style->Part(part).kind != PartKind::Main && style->Part(part).kind != PartKind::Fill) continue;
            for (const CChord& chord : {CChord{0, 0}, {9, 8}, {4, 19}})
                for (const Heard& note : Hear(*style, part, {chord}, 1920)) {
                    const int32_t step = (note.key - chord.root) % 12;
                    const bool walks = note.channel == bassChannel && chord.type == 0;
                    EXPECT_FALSE((step == 2 || step == 5 || (step == 9 && !walks)) && note.milliseconds > 250)
                        << name << " " << style->Part(part).name << " " << note.channel << " " << chord.Name();
                }
        }
}

TEST(DeliveredStyles, HaveABassThatFindsTheRootAndLeapsAnOctaveAtMost) {
    for (const auto& [name, style] : Styles())
        for (const char* main : {"Main A", "Main B", "Main C", "Main D"}) {
            const int32_t part = style->PartNamed(main), bar = style->BarTicks(style->FirstTick(part)) / 4;
            int32_t last = 0, leap = 0, lastHalf = 0;
            for (const Heard& note : Hear(*style, part, turn, bar)) {
                if (note.channel != bassChannel) continue;
                const bool inOctaves = leap == 12;
                leap = last ? std::abs(note.key - last) : 0;
                EXPECT_TRUE(leap <= 12 || inOctaves) << name << " " << main << " " << note.start;
                last = note.key;
            }
            for (const Heard& note : Hear(*style, part, turn, bar / 2)) {
                const int32_t half = note.start / (bar / 2);
                if (note.channel != bassChannel || std::exchange(lastHalf, half) == half || half % 2 == 0) continue;
                EXPECT_EQ(note.key % 12, turn[size_t(half) % turn.size()].root) << name << " " << main;
            }
        }
}

TEST(DeliveredStyles, BeginAndEndInMajorAndMinor) {
    for (const auto& [name, style] : Styles())
        for (int32_t part = 1; style->HasPart(part); ++part) {
            if (style->Part(part).kind != PartKind::Intro && style->Part(part).kind != PartKind::Ending) continue;
            for (const Heard& note : Hear(*style, part, {{0, 8}}, 1920))
                ASSERT_NE(note.key % 12, 4) << name << " " << style->Part(part).name << " has E in C minor";
        }
}
