#include "sequence/Humanize.h"

#include <algorithm>
#include <array>
#include <map>

#include "sequence/Variety.h"
#include "zephnumbers.h"

namespace {

struct Draw {
    std::mt19937& random;
    int32_t operator()() { return int32_t(random() >> 1); }
};

class Humanizer {
public:
    Humanizer(CMidiSequence& sequence, const TickRange& range, const Varieties& varieties, std::mt19937& random)
        : sequence_(sequence), range_(range), varieties_(varieties), draw_{random}, nextChoice_(range.from) {}

    void Pass(int32_t id, bool selected) {
        const CMidiEvent& event = sequence_.At(id);
        const auto channel = size_t(ChannelOfStatus(event.status));
        if (KindOfStatus(event.status) == MidiStatus::Program) programs_[channel] = event.value1;
        if (!selected || !IsNote(event.status) || !range_.Holds(event.ticks)) return;
        if (varieties_.bass > 0 && event.ticks >= nextChoice_) ChooseBasses(event.ticks);
        if (IsNoteOn(event.status)) {
            VaryNote(id, event);
        } else if (event.partner) {
            VaryEnd(id, event);
        }
    }

    void End() {
        if (switched_ && sequence_.FirstAt(range_.to)) SetBasses(range_.to, false);
        sequence_.MoveAll({places_.begin(), places_.end()});
        for (const CMidiEvent& program : basses_) {
            int32_t previous = sequence_.Before(program.ticks);  // ahead of the notes that are to have it
            for (int32_t id = sequence_.Next(previous); id && sequence_.At(id).ticks == program.ticks;
                 id = sequence_.Next(id)) {
                if (IsNoteOn(sequence_.At(id).status)) break;
                previous = id;
            }
            sequence_.AddBehind(previous, program);
        }
        sequence_.PairNotes();
    }

private:
    /// Once a bar.
    void ChooseBasses(int32_t tick) {
        const bool other = Variety::ChangesBass(varieties_.bass, draw_);
        if (other || switched_) SetBasses(nextChoice_, other);
        switched_ = other;
        nextChoice_ = sequence_.BarStart(sequence_.BarAt(tick) + 1);
    }

    void SetBasses(int64_t tick, bool other) {
        for (int32_t channel = 0; channel < 16; ++channel) {
            const int32_t own = programs_[size_t(channel)];
            if (!IsBassProgram(own)) continue;
            const int32_t program = other ? Variety::BassProgram(draw_) : own;
            basses_.push_back(
                {.ticks = int32_t(tick), .value1 = program, .status = int16_t(MidiStatus::Program + channel)});
        }
    }

    void VaryNote(int32_t id, CMidiEvent event) {
        const int32_t channel = ChannelOfStatus(event.status);
        const bool melodic = channel != MidiChannel::Drums && !IsBassProgram(programs_[size_t(channel)]);
        if (varieties_.pitch > 0 && melodic) event.value1 = Variety::Key(event.value1, varieties_.pitch, draw_);
        if (varieties_.velocity > 0) event.value2 = Variety::Velocity(event.value2, varieties_.velocity, draw_);
        sequence_.Change(id, event);
        const int32_t shift = Shift(event.ticks, varieties_.start);
        if (!shift) return;
        places_[id] = event.ticks + shift;
        if (event.partner) places_[event.partner] = sequence_.At(event.partner).ticks + shift;
    }

    void VaryEnd(int32_t id, const CMidiEvent& event) {
        const int32_t end = PlaceOf(id), shift = Shift(end, varieties_.length);
        if (end + shift > PlaceOf(event.partner)) places_[id] = end + shift;
    }

    int32_t PlaceOf(int32_t id) const {
        const auto moved = places_.find(id);
        return moved == places_.end() ? sequence_.At(id).ticks : moved->second;
    }

    /// Ticks by which an event moves, earlier or later; none near a beat, so that it doesn't cross it.
    int32_t Shift(int32_t tick, int32_t amount) {
        const int32_t quarter = sequence_.ticksPerQuarter, behindBeat = tick % quarter;
        if (amount <= 0 || behindBeat <= quarter / 8 || behindBeat >= quarter * 7 / 8) return 0;
        const int32_t ticks = draw_() % 10 * (quarter * amount / 800);
        return draw_() % 2 ? -ticks : ticks;
    }

    CMidiSequence& sequence_;
    TickRange range_;
    Varieties varieties_;
    Draw draw_;
    std::array<int32_t, 16> programs_{};  // the song's own
    int64_t nextChoice_;                  // of basses
    bool switched_ = false;
    std::vector<CMidiEvent> basses_;
    std::map<int32_t, int32_t> places_;  // new ticks by event
};

}  // namespace

void Humanize(CMidiSequence& sequence, const BarRange& bars, Mask channels, const Varieties& varieties,
              std::mt19937& random) {
    const auto held = [](int32_t amount) { return std::min(amount, 10); };
    const TickRange range = TicksOf(sequence, bars);
    Humanizer humanizer(sequence, range,
                        {held(varieties.bass), held(varieties.pitch), held(varieties.velocity), held(varieties.start),
                         held(varieties.length)},
                        random);
    for (int32_t id = sequence.First(); id && sequence.At(id).ticks < range.to; id = sequence.Next(id))
        humanizer.Pass(id, Has(channels, ChannelOfStatus(sequence.At(id).status)));
    humanizer.End();
}
