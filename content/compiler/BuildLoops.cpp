#include "BuildLoops.h"

#include <array>
#include <set>
#include <string_view>

#include "tools/Accompaniment.h"

namespace content {

namespace {

/// Straight beats that go together, and waltzes.
constexpr std::array<std::string_view, 28> names{
    "AngelGroove", "BossaNova",   "Chacha",    "Country",   "Disco",       "DiscoFox",     "ElectricReggae",
    "ElectroFunk", "Fiesta",      "LightRock", "PopBallad", "Reggae",      "Rock&Roll",    "RockBallad",
    "Rumba",       "RythmBallad", "Salsa",     "Shuffle",   "Soul",        "SouthernRock", "SpaceFunk",
    "Spanish",     "SwedishPop",  "Techno",    "Trance",    "HammondBeat", "SlowWaltz",    "CajunWaltz"};

/// So many bars of a part of a style.
std::shared_ptr<CMidiSequence> Play(const std::shared_ptr<CStyle>& style, std::string_view part, int32_t bars) {
    auto song = std::make_shared<CMidiSequence>();
    song->signature = style->SignatureAt(0);
    song->SetStyle(song->Add({.status = PseudoEventStatus::Style}), style);
    song->Add({.status = PseudoEventStatus::Variation}, part);
    song->Add({.value1 = 0, .value3 = -1, .status = PseudoEventStatus::Chord});
    song->Add({.ticks = song->BarStart(bars), .value1 = 0, .value3 = -1, .status = PseudoEventStatus::Chord});
    BuildAccompaniment(*song, {});
    return song;
}

std::set<int32_t> ChannelsWithNotes(const CMidiSequence& song) {
    std::set<int32_t> channels;
    for (int32_t id = song.First(); id; id = song.Next(id))
        if (IsNoteOn(song.At(id).status)) channels.insert(ChannelOfStatus(song.At(id).status));
    return channels;
}

}  // namespace

std::shared_ptr<CMidiSequence> BuildLoops(const StyleMap& styles) {
    auto library = std::make_shared<CMidiSequence>();
    int32_t start = 0;
    for (const std::string_view name : names) {
        const std::shared_ptr<CStyle>& style = styles.at(std::string(name)).style;
        if (const TimeSignature signature = style->SignatureAt(0); library->SignatureAt(start) != signature)
            library->Add({.ticks = start,
                          .value1 = signature.numerator,
                          .value2 = signature.denominator,
                          .status = MetaType::TimeSignature});
        // An empty bar first: the editor of a loop opens a bar ahead of it, and would show the notes of another one.
        start = library->BarStart(library->BarAt(start) + 1);
        library->Add({.ticks = start, .status = MetaType::Marker}, name);
        constexpr int32_t bars = 4;
        const auto loop = Play(style, "Main C", bars);
        const std::set<int32_t> players = ChannelsWithNotes(*loop);
        for (int32_t id = loop->First(); id; id = loop->Next(id)) {
            CMidiEvent event = loop->At(id);
            if (!IsChannelMessage(event.status) || !players.contains(ChannelOfStatus(event.status))) continue;
            event.ticks += start;
            if (IsNoteOn(event.status)) {
                library->AddNote(event, start + loop->At(event.partner).ticks);
            } else if (!IsNoteOff(event.status)) {
                library->Add(event);
            }
        }
        start = library->BarStart(library->BarAt(start) + bars);
        library->Add({.ticks = start, .status = MetaType::Marker}, "END");
    }
    return library;
}

}  // namespace content
