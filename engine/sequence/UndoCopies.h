#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

class CMidiSequence;

/// A whole sequence as it was before an edit.
struct UndoCopy {
    std::string name;                         // of the edit
    std::shared_ptr<CMidiSequence> sequence;  // null once it had to make room
};

/// Bounds the undo copies of many sequences: beyond a number of copies, or while all events take too much memory, the
/// oldest goes, whosever it is. The newest always stays.
class UndoCopies {
public:
    static constexpr int64_t mostMemory = 500'000'000;

    explicit UndoCopies(size_t count, int64_t memory = mostMemory) : count_(count), memory_(memory) {}

    void Add(const std::shared_ptr<UndoCopy>& copy);

    /// Nothing taken so far can be undone any more.
    void Clear();

private:
    size_t count_;
    int64_t memory_;
    std::vector<std::weak_ptr<UndoCopy>> copies_;  // the oldest first
};
