#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <vector>

#include "sequence/MidiSequence.h"

namespace {

struct Plain {
    int32_t id, tick, value;
    bool operator==(const Plain&) const = default;
};
using List = std::vector<Plain>;

/// What stands in the sequence, forwards and backwards the same.
List ListOf(const CMidiSequence& sequence) {
    List list;
    int32_t previous = 0;
    for (int32_t id = sequence.First(); id; id = sequence.Next(id)) {
        EXPECT_TRUE(sequence.Holds(id));
        EXPECT_EQ(sequence.At(id).previous, previous);
        EXPECT_GE(sequence.At(id).ticks, sequence.At(previous).ticks * (previous != 0));
        previous = id;
        list.push_back({id, sequence.At(id).ticks, sequence.At(id).value1});
    }
    EXPECT_EQ(sequence.Last(), previous);
    return list;
}

void Insert(List& list, const Plain& event) {
    const auto later = [](const Plain& a, const Plain& b) { return a.tick < b.tick; };
    list.insert(std::upper_bound(list.begin(), list.end(), event, later), event);
}

}  // namespace

TEST(EventStore, AgreesWithAPlainListThroughEditsUndoAndCopies) {
    std::mt19937 random(7);
    const auto below = [&](size_t limit) { return int32_t(random() % limit); };
    for (const int32_t ticks : {200'000, 50}) {
        CMidiSequence sequence;
        List list;
        std::vector<List> steps;
        std::vector<std::pair<std::shared_ptr<CMidiSequence>, List>> copies;
        const auto undo = [&] {
            ASSERT_TRUE(sequence.Undo());
            list = steps.back();
            steps.pop_back();
        };
        for (int32_t i = 0; i < 6000; ++i) {
            const int32_t what = below(100);
            if (what < 8 && !steps.empty()) {
                undo();
            } else if (what < 10) {
                steps.push_back(list);
                sequence.SaveCopy("Copy");
            } else if (what < 60 || list.empty()) {
                steps.push_back(list);
                const auto step = sequence.Record("Add");
                const Plain event{0, below(size_t(ticks)), below(1000)};
                const int32_t id = sequence.Add({.ticks = event.tick, .value1 = event.value, .status = 176});
                Insert(list, {id, event.tick, event.value});
            } else {
                steps.push_back(list);
                const auto at = list.begin() + below(list.size());
                Plain event = *at;
                const auto step = sequence.Record(what < 75 ? "Delete" : "Move", event.id);
                if (what < 75) {
                    sequence.Remove(event.id);
                    list.erase(at);
                } else if (what < 90) {
                    event.tick = below(size_t(ticks));
                    sequence.Move(event.id, event.tick);
                    list.erase(at);
                    Insert(list, event);
                } else {
                    at->value = below(1000);
                    sequence.Change(event.id, {.value1 = at->value, .status = 176});
                }
            }
            if (i % 50 == 0) {
                const int32_t tick = below(size_t(ticks));
                const auto first =
                    std::find_if(list.begin(), list.end(), [&](const Plain& event) { return event.tick >= tick; });
                ASSERT_EQ(sequence.FirstAt(tick), first == list.end() ? 0 : first->id);
            }
            if (i % 500 == 0) {
                ASSERT_EQ(ListOf(sequence), list);
                copies.emplace_back(sequence.Copy(), list);
            }
        }
        for (const auto& [copy, then] : copies) EXPECT_EQ(ListOf(*copy), then);
        while (!steps.empty()) undo();
        EXPECT_EQ(ListOf(sequence), list);
        EXPECT_FALSE(sequence.Undo());
    }
}
