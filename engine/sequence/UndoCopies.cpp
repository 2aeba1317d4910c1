#include "sequence/UndoCopies.h"

#include "sequence/MidiSequence.h"

void UndoCopies::Add(const std::shared_ptr<UndoCopy>& copy) {
    std::erase_if(copies_, [](const auto& old) { return old.expired() || !old.lock()->sequence; });
    copies_.push_back(copy);
    while (copies_.size() > 1 && (copies_.size() > count_ || CMidiSequence::Memory() > memory_)) {
        copies_.front().lock()->sequence.reset();
        copies_.erase(copies_.begin());
    }
}

void UndoCopies::Clear() {
    for (const auto& copy : copies_)
        if (const auto old = copy.lock()) old->sequence.reset();
    copies_.clear();
}
