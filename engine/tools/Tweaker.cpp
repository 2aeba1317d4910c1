#include "tools/Tweaker.h"

#include <algorithm>
#include <cstdlib>
#include <tuple>

#include "chords/Chord.h"
#include "sequence/SongData.h"
#include "zephnumbers.h"

namespace {

bool IsController(const CMidiEvent& event) { return KindOfStatus(event.status) == MidiStatus::Controller; }
bool IsPatch(const CMidiEvent& event) { return KindOfStatus(event.status) == MidiStatus::Program; }
bool IsBank(const CMidiEvent& event) { return IsController(event) && IsBankSelect(event.value1); }
bool IsValue(int32_t value) { return value >= 0 && value < 128; }

/// What plays on a channel from a patch event to the next one.
struct Instrument {
    int32_t patch = -1, msb = 0, lsb = 0;
};

/// Finds each event's instrument. Bank selects belong to the patch that they prepare.
class Instruments {
public:
    explicit Instruments(const CMidiSequence& sequence) : ofEvent_(size_t(sequence.Size())), known_(1) {
        std::array<uint32_t, 16> current{};
        std::array<Instrument, 16> next;
        std::array<std::vector<int32_t>, 16> banks;  // since the last patch
        for (int32_t id = sequence.First(); id; id = sequence.Next(id)) {
            const CMidiEvent& event = sequence.At(id);
            if (!IsChannelMessage(event.status)) continue;
            const size_t channel = size_t(ChannelOfStatus(event.status));
            if (IsBank(event)) {
                (event.value1 == ControllerNumber::BankMsb ? next[channel].msb : next[channel].lsb) = event.value2;
                banks[channel].push_back(id);
            } else if (IsPatch(event)) {
                next[channel].patch = event.value1;
                current[channel] = uint32_t(known_.size());
                known_.push_back(next[channel]);
                for (const int32_t bank : banks[channel]) ofEvent_[size_t(bank)] = current[channel];
                banks[channel].clear();
            }
            ofEvent_[size_t(id)] = current[channel];
        }
    }

    const Instrument& Of(int32_t event) const { return known_[ofEvent_[size_t(event)]]; }

private:
    std::vector<uint32_t> ofEvent_;  // place of the instrument
    std::vector<Instrument> known_;  // the first one is none
};

bool Selects(const CTweakerChannelRule& rule, int32_t channel, const Instrument& instrument) {
    const auto fits = [](int32_t wanted, int32_t value) { return wanted == -1 || wanted == value; };
    if (rule.deleted) return false;
    if (rule.kind == CTweakerChannelRule::ByChannel) return rule.channel == channel;
    return rule.kind == CTweakerChannelRule::ByInstrument && instrument.patch >= 0 &&
           fits(rule.patch, instrument.patch) && fits(rule.bankMsb, instrument.msb) &&
           fits(rule.bankLsb, instrument.lsb);
}

/// The octave of a key inside a range, else the one nearest to it.
int32_t Moved(int32_t key, int32_t low, int32_t high) {
    const auto rating = [&](int32_t candidate) {
        const int32_t outside = std::max({low - candidate, candidate - high, 0});
        return std::tuple(outside, outside ? 0 : std::abs(candidate - key), candidate);
    };
    int32_t best = key % 12;
    for (int32_t candidate = best; candidate < 128; candidate += 12)
        if (rating(candidate) < rating(best)) best = candidate;
    return best;
}

/// Brings a key into the rule's range. False when it goes.
bool BringIntoRange(const CTweakerChannelRule& rule, int32_t& key) {
    const auto [low, high] = std::minmax(rule.lowKey, rule.highKey);
    if (key >= low && key <= high) return true;
    if (rule.outside == CTweakerChannelRule::MoveByOctaves) key = Moved(key, low, high);
    return rule.outside != CTweakerChannelRule::Delete;
}

/// Changes an event that the rule selects. False when it goes.
bool Apply(const CTweakerChannelRule& rule, CMidiEvent& event) {
    const int32_t kind = KindOfStatus(event.status);
    const auto increased = [&](int32_t percent, int32_t least) {
        return int32_t(std::clamp<int64_t>(Increased(event.value2, percent), least, 127));
    };
    if (kind <= MidiStatus::KeyPressure) {
        const NoteTable::Entry& entry = rule.notes.entries[size_t(event.value1 & 127)];
        if (entry.remove) return false;
        event.value1 = std::clamp(entry.note, 0, 127);
        if (kind == MidiStatus::NoteOn) event.value2 = increased(entry.velocity, 1);
        if (!BringIntoRange(rule, event.value1)) return false;
    } else if (kind == MidiStatus::Controller) {
        const ControllerTable::Entry& entry = rule.controllers.entries[size_t(event.value1 & 127)];
        if (entry.remove) return false;
        event.value2 = increased(entry.value, 0);
        if (event.value1 == ControllerNumber::BankMsb && IsValue(rule.newBankMsb)) event.value2 = rule.newBankMsb;
        if (event.value1 == ControllerNumber::BankLsb && IsValue(rule.newBankLsb)) event.value2 = rule.newBankLsb;
    } else if (kind == MidiStatus::Program && IsValue(rule.newPatch)) {
        event.value1 = rule.newPatch;
    }
    if (rule.newChannel >= 0 && rule.newChannel < 16) event.status = int16_t(kind | rule.newChannel);
    return true;
}

}  // namespace

// Tables

void ControllerTable::Read(CFileBuffer& file) {
    for (Entry& entry : entries) {
        entry.remove = file.Number() != 0;
        entry.value = file.Number();
    }
}

void ControllerTable::Write(CFileWriter& file) const {
    for (const Entry& entry : entries) {
        file.Number(entry.remove);
        file.HeldNumber(entry.value);
    }
}

// The scheme

void CTweaker::SetFilter(size_t filter, std::string_view text) {
    const std::string bytes = HexBytes(text);
    filters[filter] = HexText({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
}

void CTweaker::Convert(CMidiSequence& sequence) const {
    const Instruments instruments(sequence);
    const auto isFiltered = [&](std::string_view message) {
        return std::any_of(filters.begin(), filters.end(), [&](const std::string& filter) {
            return !Trimmed(filter).empty() && Trimmed(message).starts_with(Trimmed(filter));
        });
    };
    for (int32_t id = sequence.First(), next; id; id = next) {
        CMidiEvent event = sequence.At(id);
        const int32_t channel = ChannelOfStatus(event.status);
        next = event.next;
        if (IsNoteOff(event.status) && event.partner) continue;  // it follows its note
        bool stays = event.status != PseudoEventStatus::SystemExclusive || !isFiltered(sequence.Details(id).text);
        bool changes = false;
        for (const CTweakerChannelRule& rule : rules) {
            if (!stays || !IsChannelMessage(event.status) || !Selects(rule, channel, instruments.Of(id))) continue;
            stays = Apply(rule, event);
            changes = true;
        }
        if (stays) {
            if (changes) sequence.Change(id, event);
            continue;
        }
        if (next && next == event.partner) next = sequence.Next(next);
        sequence.Remove(id);
    }
    sequence.PairNotes();
    sequence.Changed();
}

std::optional<CTweaker> CTweaker::Read(std::span<const uint8_t> data) {
    CFileBuffer file(data);
    CTweaker scheme;
    file.Number();
    scheme.comment = file.Text();
    for (size_t i = 0; i < scheme.filters.size(); ++i) scheme.SetFilter(i, file.Text());
    scheme.rules.clear();
    for (int32_t count = file.Number(); count > 0 && file.Ok(); --count) {
        CTweakerChannelRule& rule = scheme.rules.emplace_back();
        for (int32_t* field : CTweakerChannelRule::Fields(rule)) *field = file.Number();
        rule.notes.Read(file);
        rule.controllers.Read(file);
    }
    if (!file.Ok() || file.Left() > 0) return {};
    return scheme;
}

std::vector<uint8_t> CTweaker::Write() const {
    CFileWriter file;
    file.Number(0);
    file.Text(comment);
    for (const std::string& filter : filters) file.Text(filter);
    const auto kept = std::count_if(rules.begin(), rules.end(), [](const auto& rule) { return !rule.deleted; });
    int32_t left = int32_t(std::min<ptrdiff_t>(kept, INT16_MAX));
    file.Number(left);
    for (const CTweakerChannelRule& rule : rules) {
        if (rule.deleted || left-- <= 0) continue;
        for (const int32_t* field : CTweakerChannelRule::Fields(rule)) file.HeldNumber(*field);
        rule.notes.Write(file);
        rule.controllers.Write(file);
    }
    return file.Take();
}
