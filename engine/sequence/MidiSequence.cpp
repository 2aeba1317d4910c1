#include "sequence/MidiSequence.h"

#include <algorithm>

namespace {

auto FindDetails(auto& details, int32_t id) {
    return std::lower_bound(details.begin(), details.end(), id,
                            [](const auto& entry, int32_t wanted) { return entry.first < wanted; });
}

}  // namespace

CMidiSequence::CMidiSequence() {
    for (int32_t id = 0; id < firstId; ++id) Write(Append()) = {.chain = 1};
    Write(0).chain = 0;
}

CMidiSequence::CMidiSequence(const CMidiSequence& other)
    : ticksPerQuarter(other.ticksPerQuarter),
      tempo(other.tempo),
      signature(other.signature),
      name(other.name),
      copies(other.copies),
      styleReleased(other.styleReleased),
      pages_(other.pages_),
      signposts_(other.signposts_),
      size_(other.size_),
      changed_(other.changed_),
      changeCount_(other.changeCount_) {}

CMidiSequence::~CMidiSequence() = default;

// Store

CMidiSequence::Page& CMidiSequence::Own(int32_t id) {
    auto& page = pages_[uint32_t(id) / pageSize];
    if (page.use_count() > 1) page = std::make_shared<Page>(*page);
    return *page;
}

const EventDetails& CMidiSequence::Details(int32_t id) const {
    static const EventDetails none;
    const auto& details = pages_[uint32_t(id) / pageSize]->details;
    const auto found = FindDetails(details, id);
    return found != details.end() && found->first == id ? *found->second : none;
}

void CMidiSequence::SetDetails(int32_t id, DetailsPtr value) {
    auto& details = Own(id).details;
    const auto found = FindDetails(details, id);
    const bool there = found != details.end() && found->first == id;
    if (value && there) {
        found->second = std::move(value);
    } else if (value) {
        details.emplace(found, id, std::move(value));
    } else if (there) {
        details.erase(found);
    }
}

int32_t CMidiSequence::Append() {
    // not cleared: half of a large file's loading time would go into it
    if (uint32_t(size_) % pageSize == 0) pages_.push_back(std::make_shared_for_overwrite<Page>());
    return size_++;
}

int32_t CMidiSequence::NewRecord() {
    const int32_t free = At(1).next;
    if (!free) {
        const int32_t id = Append();
        Write(id) = {.chain = 1};
        return id;
    }
    Write(1).next = At(free).next;
    return free;
}

void CMidiSequence::Free(int32_t id) {
    CMidiEvent& event = Write(id);
    event.partner = 0;
    event.next = At(1).next;
    SetDetails(id, {});
    Write(1).next = id;
}

void CMidiSequence::Link(int32_t id, int32_t previous) {
    const int32_t next = At(previous).next;
    CMidiEvent& event = Write(id);
    event.previous = previous;
    event.next = next;
    event.chain = 0;
    Write(previous).next = id;
    Write(next).previous = id;
}

void CMidiSequence::Unlink(int32_t id) {
    const int32_t previous = At(id).previous, next = At(id).next;
    Write(id).chain = 1;
    Write(previous).next = next;
    Write(next).previous = previous;
}

int32_t CMidiSequence::Before(int64_t tick) const {
    int32_t walked = 0;
    return Find(tick, walked);
}

int32_t CMidiSequence::Find(int64_t tick, int32_t& walked) const {
    auto post = std::lower_bound(signposts_.begin(), signposts_.end(), tick,
                                 [](const Signpost& a, int64_t wanted) { return a.tick < wanted; });
    while (post != signposts_.begin() && !Stands(post[-1])) --post;
    int32_t id = post == signposts_.begin() ? 0 : post[-1].id;
    for (int32_t next; (next = At(id).next) && At(next).ticks < tick; id = next) ++walked;
    return id;
}

/// The event behind which a new one at this tick goes. A long walk leaves signposts.
int32_t CMidiSequence::Place(int32_t tick) {
    int32_t walked = 0;
    const int32_t id = Find(int64_t{tick} + 1, walked);
    if (walked > 2 * stride) SetSignposts(id, walked);
    return id;
}

void CMidiSequence::SetSignposts(int32_t last, int32_t walked) {
    std::vector<Signpost> found;
    for (int32_t id = last; walked; --walked, id = At(id).previous)
        if (walked % stride == 0) found.push_back({At(id).ticks, id});
    std::reverse(found.begin(), found.end());
    // those that no longer stand make room
    auto from = std::lower_bound(signposts_.begin(), signposts_.end(), found.front().tick,
                                 [](const Signpost& post, int32_t tick) { return post.tick < tick; });
    while (from != signposts_.begin() && !Stands(from[-1])) --from;
    auto to = from;
    while (to != signposts_.end() && to->tick <= found.back().tick) ++to;
    signposts_.insert(signposts_.erase(from, to), found.begin(), found.end());
}

// Editing

int32_t CMidiSequence::Add(const CMidiEvent& event, std::string_view text) {
    const int32_t id = NewRecord();
    CMidiEvent& record = Write(id);
    record = event;
    record.ticks = std::max(event.ticks, 0);
    record.partner = 0;
    record.chain = 1;
    if (!text.empty()) SetDetails(id, std::make_shared<EventDetails>(EventDetails{.text = std::string(text)}));
    Link(id, Place(record.ticks));
    Changed();
    return id;
}

int32_t CMidiSequence::AddNote(const CMidiEvent& noteOn, int32_t endTick) {
    CMidiEvent noteOff = noteOn;
    noteOff.status = int16_t(noteOn.status - 16);
    noteOff.ticks = endTick;
    const int32_t on = Add(noteOn), off = Add(noteOff);
    Write(on).partner = off;
    Write(off).partner = on;
    return on;
}

void CMidiSequence::Remove(int32_t id) {
    for (const int32_t gone : {id, At(id).partner}) {
        if (!gone) continue;
        Unlink(gone);
        Free(gone);
    }
    Changed();
}

void CMidiSequence::Move(int32_t id, int32_t tick) {
    Unlink(id);
    Write(id).ticks = tick;
    Link(id, Place(tick));
    Changed();
}

std::string CMidiSequence::UndoName() const { return {}; }

void CMidiSequence::Changed() {
    changed_ = true;
    ++changeCount_;
}

std::shared_ptr<CMidiSequence> CMidiSequence::Copy() const {
    return std::shared_ptr<CMidiSequence>(new CMidiSequence(*this));
}
