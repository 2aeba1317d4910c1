#include "views/EventList.h"

#include <algorithm>

#include "sequence/MidiSequence.h"
#include "zephnumbers.h"

namespace {

bool IsOfKind(int32_t status, int32_t kind) {
    const int32_t message = KindOfStatus(status);
    switch (kind) {
        case EventListKind::Notes:
            return message == MidiStatus::NoteOn;
        case EventListKind::Controllers:
            return message == MidiStatus::Controller;
        case EventListKind::Programs:
            return message == MidiStatus::Program;
        case EventListKind::WheelAndPressure:
            return message == MidiStatus::KeyPressure || message == MidiStatus::ChannelPressure ||
                   message == MidiStatus::PitchWheel;
        case EventListKind::TempoAndSignatures:
            return status == MetaType::Tempo || status == MetaType::TimeSignature;
        case EventListKind::SystemExclusive:
            return status == PseudoEventStatus::SystemExclusive;
        case EventListKind::Texts:
            return status == MetaType::Text || status == MetaType::Copyright || status == MetaType::Lyric ||
                   status == MetaType::Marker;
        case EventListKind::Chords:
        case EventListKind::KaraokeChords:
            return status == PseudoEventStatus::Chord;
        case EventListKind::Styles:
            return status == PseudoEventStatus::Style || status == PseudoEventStatus::Variation;
        case EventListKind::MultiVoices:
            return status == PseudoEventStatus::MultiVoice;
        case EventListKind::KaraokeLyrics:
            return status == MetaType::Text || status == MetaType::Lyric;
        case EventListKind::KaraokeLyricsAndChords:
            return status == MetaType::Text || status == MetaType::Lyric || status == PseudoEventStatus::Chord;
        default:
            return true;
    }
}

}  // namespace

bool ListFilter::Takes(int32_t status) const {
    if (IsNoteOff(status) || !IsOfKind(status, kind)) return false;
    if (channel == 0) return true;
    if (IsChannelMessage(status)) return ChannelOfStatus(status) == channel - 1;
    return isLibrary || status == MetaType::Tempo || status == PseudoEventStatus::SystemExclusive ||
           status == PseudoEventStatus::Text || status == PseudoEventStatus::NoteGenerator;
}

void CEventList::Create(const CMidiSequence& sequence, const ListFilter& filter, int32_t number, int32_t tick,
                        int32_t width, int32_t height) {
    std::array<bool, 256> takes;  // by the status's low byte
    for (int32_t status = -16; status < 240; ++status) takes[uint8_t(status)] = filter.Takes(status);
    std::vector<int32_t> events(size_t(sequence.Size()));
    size_t count = 0;
    for (int32_t id = sequence.First(); id; id = sequence.Next(id)) {
        const CMidiEvent& event = sequence.At(id);
        events[count] = id;  // without a branch: in a long song nobody foresees which events the filter takes
        count += takes[uint8_t(event.status)] & (event.ticks >= filter.firstTick) & (event.ticks < filter.endTick);
    }
    events.resize(count);
    count_ = int32_t(count);
    lastRow_ = height < 0 ? -1 : height / rowHeight;

    if (number < 0) {
        const auto first = std::partition_point(events.begin(), events.end(),
                                                [&](int32_t id) { return sequence.At(id).ticks < tick; });
        number = int32_t(first - events.begin()) + 1;
    }
    if (number > count_) number = count_ - lastRow_ + 2;
    number_ = std::min(std::max(number, 1), count_);

    rows_.clear();
    for (int32_t i = number_ - 1; i >= 0 && i < count_ && std::ssize(rows_) < lastRow_; ++i) {
        const int32_t id = events[size_t(i)], status = sequence.At(id).status;
        rows_.push_back(
            {id,
             status,
             sequence.At(id).ticks,
             {sequence.EventTimeText(id), IsChannelMessage(status) ? std::to_string(ChannelOfStatus(status) + 1) : "",
              std::string(EventKindName(status)), sequence.Value1Text(id), sequence.Value2Text(id),
              sequence.LengthText(id)}});
    }

    const int64_t wide = width;
    const int64_t widths[] = {wide * 102 / 600, wide / 18, wide * 145 / 600, wide * 186 / 600, wide * 64 / 600};
    for (size_t i = 0; i < std::size(widths); ++i) edges_[i + 1] = int32_t(edges_[i] + widths[i]);
    edges_[columns] = width - 1;
}

CEventList::Cell CEventList::At(int32_t cell) const {
    static constexpr std::string_view headers[] = {"Ticks", "Ch", "Type", "Value1", "Value2", "Length"};
    const int32_t row = cell / columns, column = cell % columns;
    const size_t place = size_t(column);
    Cell found{.row = row,
               .column = column,
               .box = {edges_[place], row * rowHeight, edges_[place + 1] - edges_[place], rowHeight}};
    if (row == 0) {
        found.caption = headers[place];
    } else if (row <= std::ssize(rows_)) {
        const Row& event = rows_[size_t(row) - 1];
        found.eventId = event.id;
        found.status = event.status;
        found.caption = event.captions[place];
    }
    return found;
}

int32_t CEventList::CellAt(int32_t x, int32_t y) const {
    // A point on an edge belongs to the cell above and to the left.
    const int32_t row = std::max(y - 1, 0) / rowHeight;
    const auto right = std::lower_bound(edges_.begin() + 1, edges_.end(), x);
    if (x < 0 || y < 0 || row > lastRow_ || right == edges_.end()) return -1;
    return row * columns + int32_t(right - edges_.begin()) - 1;
}

int32_t CEventList::RowAt(int64_t tick) const {
    if (rows_.empty()) return -1;
    const auto next =
        std::partition_point(rows_.begin(), rows_.end(), [&](const Row& row) { return row.tick <= tick; });
    return int32_t(next - rows_.begin());
}
