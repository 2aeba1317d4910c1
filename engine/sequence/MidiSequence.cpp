#include "sequence/MidiSequence.h"

#include <algorithm>
#include <atomic>
#include <tuple>

#include "sequence/NotePairs.h"

namespace {

std::atomic<int64_t> pagesInUse{0};

auto DetailsPlace(auto& details, int32_t id) {
    return std::lower_bound(details.begin(), details.end(), id,
                            [](const auto& entry, int32_t wanted) { return entry.first < wanted; });
}

}  // namespace

CMidiSequence::CMidiSequence() {
    for (int32_t id = 0; id < firstId; ++id) Write(Append()) = {.chain = 1};
    Write(0).chain = 0;
}

CMidiSequence::CMidiSequence(const CMidiSequence& other)
    : name(other.name), changed_(other.changed_), changeCount_(other.changeCount_) {
    CMidiSequence::Restore(other);
}

CMidiSequence::~CMidiSequence() = default;

std::shared_ptr<CMidiSequence> CMidiSequence::Copy() const {
    return std::shared_ptr<CMidiSequence>(new CMidiSequence(*this));
}

void CMidiSequence::Restore(const CMidiSequence& copy) {
    copy.Signatures();  // readers of a copy on other threads must find them
    ticksPerQuarter = copy.ticksPerQuarter;
    tempo = copy.tempo;
    microseconds_ = copy.microseconds_;
    signature = copy.signature;
    styleSection = copy.styleSection;
    pages_ = copy.pages_;
    signposts_ = copy.signposts_;
    timeMap_ = copy.timeMap_;
    size_ = copy.size_;
}

void CMidiSequence::Changed() {
    changed_ = true;
    ++changeCount_;
}

// Store

/// The events are not cleared: half of a large file's loading time would go into it.
CMidiSequence::Page::Page() { ++pagesInUse; }

CMidiSequence::Page::Page(const Page& other) : events(other.events), details(other.details) { ++pagesInUse; }

CMidiSequence::Page::~Page() { --pagesInUse; }

int64_t CMidiSequence::Memory() { return pagesInUse * int64_t{sizeof(Page)}; }

void CMidiSequence::Save(int32_t id) {
    if (!recording_) return steps_.clear();
    UndoStep& step = steps_.back();
    if (id >= step.size || step.saved.contains(id)) return;
    const DetailsPtr* details = FindDetails(id);
    step.saved.emplace(id, Saved{At(id), details ? *details : nullptr});
}

/// Null when the event has none.
const DetailsPtr* CMidiSequence::FindDetails(int32_t id) const {
    const auto& details = pages_[uint32_t(id) / pageSize]->details;
    const auto found = DetailsPlace(details, id);
    return found != details.end() && found->first == id ? &found->second : nullptr;
}

const EventDetails& CMidiSequence::Details(int32_t id) const {
    static const EventDetails none;
    const DetailsPtr* details = FindDetails(id);
    return details ? **details : none;
}

void CMidiSequence::SetDetails(int32_t id, DetailsPtr details) {
    Save(id);
    WriteDetails(id, std::move(details));
}

void CMidiSequence::WriteDetails(int32_t id, DetailsPtr value) {
    if (!value && pages_[uint32_t(id) / pageSize]->details.empty()) return;
    auto& details = Own(id).details;
    const auto found = DetailsPlace(details, id);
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
    if (uint32_t(size_) / pageSize == pages_.size()) pages_.push_back(std::allocate_shared<Page>(HugePages<Page>()));
    return size_++;
}

int32_t CMidiSequence::NewRecord() {
    const int32_t free = At(1).next;
    if (free) {
        Edit(1).next = At(free).next;
        Save(free);
        return free;
    }
    const int32_t id = Append();
    Write(id) = {.chain = 1};
    return id;
}

void CMidiSequence::Free(int32_t id) {
    SetDetails(id, nullptr);
    CMidiEvent& event = Edit(id);
    event.partner = 0;
    event.next = At(1).next;
    Edit(1).next = id;
}

void CMidiSequence::Link(int32_t id, int32_t previous) {
    const int32_t next = At(previous).next;
    CMidiEvent& event = Edit(id);
    event.previous = previous;
    event.next = next;
    event.chain = 0;
    Edit(previous).next = id;
    Edit(next).previous = id;
}

void CMidiSequence::Unlink(int32_t id) {
    const int32_t previous = At(id).previous, next = At(id).next;
    Edit(id).chain = 1;
    Edit(previous).next = next;
    Edit(next).previous = previous;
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

void CMidiSequence::SetAllSignposts() {
    signposts_.clear();
    int32_t passed = 0;
    for (int32_t id = First(); id; id = Next(id))
        if (++passed % stride == 0) signposts_.push_back({At(id).ticks, id});
}

// Editing

int32_t CMidiSequence::Add(const CMidiEvent& event, std::string_view text) {
    return AddBehind(Place(std::max(event.ticks, 0)), event, text);
}

int32_t CMidiSequence::AddBehind(int32_t previous, const CMidiEvent& event, std::string_view text) {
    const int32_t id = NewRecord();
    CMidiEvent& record = Write(id);
    record = event;
    record.ticks = std::max(event.ticks, 0);
    record.partner = 0;
    record.track = -1;
    record.chain = 1;
    if (!text.empty()) WriteDetails(id, std::make_shared<EventDetails>(EventDetails{.text = std::string(text)}));
    Link(id, previous);
    if (recording_ && !steps_.back().event) NameStep(id);
    Changed();
    return id;
}

int32_t CMidiSequence::AddAhead(int32_t next, const CMidiEvent& event) {
    const int32_t id = AddBehind(At(next).previous, event);
    Write(id).track = At(next).track;
    return id;
}

void CMidiSequence::AddAll(const std::vector<NewEvent>& events) {
    struct Place {
        int32_t tick;
        size_t order;  // of the event, twice; its note-off follows
    };
    std::vector<Place> places;
    for (size_t i = 0; i < events.size(); ++i) {
        const CMidiEvent& event = events[i].event;
        places.push_back({std::max(event.ticks, 0), 2 * i});
        if (IsNoteOn(event.status)) places.push_back({std::max({events[i].end, event.ticks, 0}), 2 * i + 1});
    }
    std::sort(places.begin(), places.end(),
              [](const Place& a, const Place& b) { return std::tie(a.tick, a.order) < std::tie(b.tick, b.order); });

    std::vector<int32_t> ids(events.size());
    int32_t previous = places.empty() ? 0 : Before(places.front().tick);
    for (const auto& [tick, order] : places) {
        while (Next(previous) && At(Next(previous)).ticks <= tick) previous = Next(previous);
        const NewEvent& added = events[order / 2];
        CMidiEvent event = added.event;
        event.ticks = tick;
        if (order % 2) {
            event.status = NoteOffOf(event.status);
            event.value2 = added.release;
        }
        previous = AddBehind(previous, event, added.details.text);
        if (added.details.microseconds || !added.details.style.expired())
            SetDetails(previous, std::make_shared<EventDetails>(added.details));
        if (order % 2) Pair(ids[order / 2], previous);
        ids[order / 2] = previous;
    }
}

int32_t CMidiSequence::AddNote(const CMidiEvent& noteOn, int32_t endTick) {
    const int32_t id = Add(noteOn);
    AddEnd(id, endTick);
    return id;
}

void CMidiSequence::AddEnd(int32_t noteOn, int32_t tick) {
    CMidiEvent noteOff = At(noteOn);
    noteOff.status = NoteOffOf(noteOff.status);
    noteOff.ticks = std::max(tick, noteOff.ticks);
    Pair(noteOn, Add(noteOff));
}

void CMidiSequence::Pair(int32_t noteOn, int32_t noteOff) {
    Edit(noteOn).partner = noteOff;
    Edit(noteOff).partner = noteOn;
}

void CMidiSequence::Remove(int32_t id) {
    const auto style = Details(id).style.lock();
    for (const int32_t gone : {id, At(id).partner}) {
        if (!gone) continue;
        Unlink(gone);
        Free(gone);
    }
    if (style && styleReleased) styleReleased(style);
    Changed();
}

void CMidiSequence::Move(int32_t id, int32_t tick) {
    Unlink(id);
    Edit(id).ticks = std::max(tick, 0);
    Link(id, Place(At(id).ticks));
    Changed();
}

void CMidiSequence::MoveBehind(int32_t previous, int32_t id, int32_t tick) {
    if (previous == id) previous = At(id).previous;
    Unlink(id);
    Edit(id).ticks = std::max(tick, 0);
    Link(id, previous);
    Changed();
}

void CMidiSequence::MoveAll(const std::vector<std::pair<int32_t, int32_t>>& places) {
    for (const auto& [id, tick] : places) {
        Unlink(id);
        Edit(id).ticks = std::max(tick, 0);
    }
    auto sorted = places;
    std::stable_sort(sorted.begin(), sorted.end(), [](const auto& a, const auto& b) { return a.second < b.second; });
    int32_t previous = sorted.empty() ? 0 : Before(At(sorted.front().first).ticks);
    for (const auto& [id, tick] : sorted) {
        while (Next(previous) && At(Next(previous)).ticks <= At(id).ticks) previous = Next(previous);
        Link(id, previous);
        previous = id;
    }
    Changed();
}

void CMidiSequence::MoveFrom(int32_t first, int64_t ticks) {
    if (ticks) MoveFrom(first, [=](int32_t tick) { return tick + ticks; });
}

void CMidiSequence::MoveFrom(int32_t first, const std::function<int64_t(int32_t)>& place) {
    for (int32_t id = first; id; id = Next(id))
        Edit(id).ticks = int32_t(std::clamp<int64_t>(place(At(id).ticks), 0, INT32_MAX));
    SetAllSignposts();
    Changed();
}

void CMidiSequence::Change(int32_t id, const CMidiEvent& event) {
    if (event.value1 != At(id).value1 && Details(id).microseconds) {
        EventDetails details = Details(id);
        details.microseconds = 0;
        SetDetails(id, std::make_shared<EventDetails>(std::move(details)));
    }
    CMidiEvent& record = Edit(id);
    record.status = event.status;
    record.value1 = event.value1;
    record.value2 = event.value2;
    record.value3 = event.value3;
    if (event.status == MetaType::TimeSignature) timeMap_.changes.clear();
    if (record.partner && IsNote(event.status)) {
        CMidiEvent& partner = Edit(record.partner);
        partner.status = int16_t(OnChannel(partner.status, ChannelOfStatus(event.status)));
        partner.value1 = event.value1;
    } else if (record.partner) {
        Unlink(record.partner);
        Free(record.partner);
        record.partner = 0;
    }
    Changed();
}

void CMidiSequence::SetText(int32_t id, std::string_view text) {
    EventDetails details = Details(id);
    details.text = text;
    details.width = details.height = 0;
    SetDetails(id, std::make_shared<EventDetails>(std::move(details)));
    Changed();
}

void CMidiSequence::SetStyle(int32_t id, const std::shared_ptr<CMidiSequence>& style) {
    const auto old = Details(id).style.lock();
    if (old == style) return;
    EventDetails details = Details(id);
    details.style = style;
    WriteDetails(id, std::make_shared<EventDetails>(std::move(details)));
    if (old && styleReleased) styleReleased(old);
}

void CMidiSequence::SetTextSize(int32_t id, int32_t width, int32_t height) {
    const auto held = [](int32_t pixels) { return int16_t(std::clamp(pixels, 0, int32_t{INT16_MAX})); };
    if (Details(id).width == held(width) && Details(id).height == held(height)) return;
    EventDetails details = Details(id);
    details.width = held(width);
    details.height = held(height);
    WriteDetails(id, std::make_shared<EventDetails>(std::move(details)));
}

void CMidiSequence::SetTempo(int32_t bpm) {
    if (bpm < 1 || bpm == tempo) return;
    tempo = bpm;
    microseconds_ = 0;
    Changed();
}

void CMidiSequence::PairNotes() {
    NotePairs pairs(*this);
    for (int32_t id = First(); id;) id = pairs.Pass(id);
    pairs.End();
    SetAllSignposts();
}

std::vector<std::shared_ptr<CMidiSequence>> CMidiSequence::Styles() const {
    std::vector<std::shared_ptr<CMidiSequence>> styles;
    for (const auto& page : pages_)
        for (const auto& [id, details] : page->details) {
            if (!Holds(id) || At(id).status != PseudoEventStatus::Style) continue;
            auto style = details->style.lock();
            if (style && std::find(styles.begin(), styles.end(), style) == styles.end())
                styles.push_back(std::move(style));
        }
    return styles;
}

// Undo

CMidiSequence::Step CMidiSequence::Record(std::string_view verb, int32_t id) {
    if (batch_) return {recording_, false};
    const bool goesOn = id && verb == "Edit" && !steps_.empty() && steps_.back().event == id;
    if (!goesOn) {
        steps_.push_back({.name = std::string(verb), .size = size_});
        if (id) NameStep(id);
    }
    return {recording_, true};
}

void CMidiSequence::RenameCopy(std::string_view editName) {
    if (!wholeSteps_.empty()) wholeSteps_.back()->name = editName;
}

CMidiSequence::Step CMidiSequence::RecordMore() { return {recording_, !batch_ && !steps_.empty()}; }

void CMidiSequence::NameStep(int32_t id) {
    UndoStep& step = steps_.back();
    const int32_t status = At(id).status;
    step.event = id;
    step.name.append(" ").append(EventKindName(status));
    if (IsChannelMessage(status))
        step.name.append(ChannelCaption()).append(std::to_string(ChannelOfStatus(status) + 1));
}

void CMidiSequence::SaveCopy(std::string_view editName) {
    const auto copy = std::make_shared<UndoCopy>(UndoCopy{std::string(editName), Copy()});
    copy->sequence->steps_ = std::exchange(steps_, {});
    recording_ = false;
    std::erase_if(wholeSteps_, [](const auto& step) { return !step->sequence; });
    wholeSteps_.push_back(copy);
    if (copies) copies->Add(copy);
    Changed();
}

bool CMidiSequence::Undo() {
    if (steps_.empty() && (wholeSteps_.empty() || !wholeSteps_.back()->sequence)) return false;
    const auto styles = Styles();
    if (!steps_.empty()) {
        UndoEvents();
    } else {
        const auto copy = wholeSteps_.back()->sequence;
        wholeSteps_.pop_back();
        Restore(*copy);
        steps_ = std::move(copy->steps_);
    }
    if (styleReleased) std::for_each(styles.begin(), styles.end(), styleReleased);
    Changed();
    return true;
}

void CMidiSequence::UndoEvents() {
    const UndoStep step = std::move(steps_.back());
    steps_.pop_back();
    while (size_ > step.size) WriteDetails(--size_, nullptr);
    pages_.resize((uint32_t(size_) + pageSize - 1) / pageSize);
    for (const auto& [id, saved] : step.saved) {
        Write(id) = saved.event;
        WriteDetails(id, saved.details);
    }
    timeMap_.changes.clear();
}

std::string CMidiSequence::UndoName() const {
    if (!steps_.empty()) return steps_.back().name;
    return wholeSteps_.empty() || !wholeSteps_.back()->sequence ? std::string() : wholeSteps_.back()->name;
}
