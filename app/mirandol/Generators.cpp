#include "mirandol/Generators.h"

#include <algorithm>
#include <functional>
#include <optional>

#include "shared/engine/Engine.h"
#include "shared/music/Instruments.h"
#include "shared/music/Texts.h"

using namespace GlobalStuff;

namespace {

/// Calls a function with the arguments given, then with the fields in the engine's order, each passed through `pass`.
template <class Function, class Definition, class Pass, class... First>
void WithFields(Function function, Definition& one, Pass pass, First... first) {
    auto& [bar, beat, tick] = one.frequencies;
    if constexpr (requires { one.drumNote; })
        function(first..., pass(one.drumNote), pass(bar), pass(beat), pass(tick), pass(one.velocity));
    else
        function(first..., pass(one.program), pass(one.msb), pass(one.lsb), pass(one.type), pass(one.subtype),
                 pass(one.lowestNote), pass(one.highestNote), pass(bar), pass(beat), pass(tick), pass(one.volume),
                 pass(one.velocity));
}
int32_t* ToRead(int32_t& field) { return &field; }
int32_t ToWrite(int32_t field) { return field; }

struct Loop {
    int32_t channel = 0, program = 0, msb = 0, lsb = 0, volume = 0;
    QString name;
};

std::optional<Loop> LoopOf(int32_t number) {
    Loop loop;
    int32_t found = -1;
    loop.name = Decode(TextOf(Engine(MirandolGetLoop), number, &found, &loop.channel, &loop.program, &loop.msb,
                              &loop.lsb, &loop.volume));
    return found < 0 ? std::nullopt : std::optional(loop);
}

QString SoundText(int32_t program, int32_t msb, int32_t lsb) {
    return QString::asprintf("%03d ", program) + InstrumentName(msb, lsb, program) + ": ";
}

QString Text(const Frequencies& levels) { return QString::asprintf("%d%d%d", levels.bar, levels.beat, levels.tick); }

QString Text(const Loop& loop) {
    if (loop.channel == MidiChannel::Drums) return "drums   {" + loop.name + '}';
    return SoundText(loop.program, loop.msb, loop.lsb) + loop.name;
}

QString Text(const NoteDefinition& one) {
    QString type = QStringList{"?", "chord", "arp", "bass", "mel"}.value(one.type, "?");
    if (one.type == GeneratorType::Arpeggio)
        type = QStringList{type, "arp,rnd", "arp,und", "arp,sin"}.value(one.subtype, type);
    return SoundText(one.program, one.msb, one.lsb) +
           QString("{%1,%2,%3-%4,%5,%6}")
               .arg(type, Text(one.frequencies), NoteName(one.lowestNote), NoteName(one.highestNote))
               .arg(one.volume)
               .arg(one.velocity);
}

QString Text(const PercussionDefinition& one) {
    return PercussionName(one.drumNote) + QString(" [%1,%2]").arg(Text(one.frequencies)).arg(one.velocity);
}

std::bitset<16> ChannelsThat(bool (*take)(int32_t channel, int32_t what), int32_t what) {
    std::bitset<16> channels;
    for (int32_t channel = 0; channel < 16; ++channel) channels[channel] = take(channel, what);
    return channels;
}

/// Appends the entries that the engine has at index 0, 1 and so on, sorted among themselves.
void AddSorted(std::vector<PopUpEntry>& entries, const std::function<std::optional<PopUpEntry>(int32_t)>& entryAt) {
    const auto first = std::ssize(entries);
    for (int32_t index = 0; const auto entry = entryAt(index); ++index) entries.push_back(*entry);
    std::stable_sort(entries.begin() + first, entries.end(), [](const PopUpEntry& a, const PopUpEntry& b) {
        return a.text.compare(b.text, Qt::CaseInsensitive) < 0;
    });
}

std::optional<PopUpEntry> GeneratorEntry(int32_t index) {
    NoteDefinition one;
    int32_t found = -1, id = 0;
    WithFields(Engine(MirandolGetInstr), one, ToRead, index, &found, &id);
    if (found < 0) return std::nullopt;
    return PopUpEntry{Text(one), LoopChoice::FirstGenerator + id, ChannelsThat(ChannelTakesGenerator, one.type)};
}

std::optional<PopUpEntry> LoopEntry(int32_t number) {
    const std::optional<Loop> loop = LoopOf(number);
    if (!loop) return std::nullopt;
    return PopUpEntry{Text(*loop), number, ChannelsThat(ChannelTakesLoop, loop->channel)};
}

std::optional<PopUpEntry> PercussionEntry(int32_t index) {
    PercussionDefinition one;
    int32_t found = -1;
    WithFields(Engine(MirandolGetPerc), one, ToRead, index, &found, &one.id);
    if (found < 0) return std::nullopt;
    return PopUpEntry{Text(one), one.id};
}

}  // namespace

NoteDefinition DefinitionOfChannel(int32_t channel) {
    NoteDefinition definition;
    WithFields(Engine(MirandolGetChannelInstr), definition, ToRead, channel);
    return definition;
}

void SetDefinitionOfChannel(int32_t channel, const NoteDefinition& definition) {
    WithFields(Engine(MirandolSetChannelInstr), definition, ToWrite, channel);
}

void AddDefinition(const NoteDefinition& definition) { WithFields(Engine(MirandolAddInstrument), definition, ToWrite); }

PercussionDefinition DefinitionOfSlot(int32_t slot) {
    PercussionDefinition definition;
    WithFields(Engine(MirandolGetSlotPerc), definition, ToRead, slot, &definition.id);
    return definition;
}

void SetDefinitionOfSlot(int32_t slot, const PercussionDefinition& definition) {
    WithFields(Engine(MirandolSetPerc), definition, ToWrite, slot);
}

void AddDefinition(const PercussionDefinition& definition) { WithFields(Engine(MirandolAddPerc), definition, ToWrite); }

std::vector<PopUpEntry> InstrumentEntries() {
    std::vector<PopUpEntry> entries{{"None"}};
    AddSorted(entries, GeneratorEntry);
    AddSorted(entries, LoopEntry);
    return entries;
}

std::vector<PopUpEntry> PercussionEntries() {
    std::vector<PopUpEntry> entries{{"None"}};
    AddSorted(entries, PercussionEntry);
    return entries;
}

int32_t VolumeOfChannel(int32_t channel) {
    const int32_t identifier = Engine(MirandolGetChannelIdent)(channel);
    if (identifier >= LoopChoice::FirstGenerator) return DefinitionOfChannel(channel).volume;
    const std::optional<Loop> loop = LoopOf(identifier);
    return loop ? loop->volume : noVolume;
}
