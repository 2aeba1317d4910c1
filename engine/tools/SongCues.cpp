#include "tools/SongCues.h"

std::shared_ptr<const CStyle> StyleOf(const CMidiSequence& song, int32_t event) {
    if (song.At(event).status != PseudoEventStatus::Style) return nullptr;
    return std::dynamic_pointer_cast<const CStyle>(song.Details(event).style.lock());
}

std::vector<Cue> ReadCues(const CMidiSequence& song) {
    std::vector<Cue> cues;
    for (int32_t id = song.First(); id; id = song.Next(id)) {
        const CMidiEvent& event = song.At(id);
        if (event.status != MetaType::Tempo &&
            (event.status > PseudoEventStatus::Chord || event.status < PseudoEventStatus::Directive))
            continue;
        if (cues.empty() || cues.back().tick != event.ticks) cues.push_back({.tick = event.ticks});
        Cue& cue = cues.back();
        const EventDetails& details = song.Details(id);
        if (event.status == PseudoEventStatus::Style) {
            if (const auto style = StyleOf(song, id)) cue.style = style;
        } else if (event.status == PseudoEventStatus::Directive) {
            cue.directives.push_back(details.text);
        } else if (event.status == PseudoEventStatus::Variation) {
            cue.part = details.text;
        } else if (event.status == PseudoEventStatus::Chord) {
            cue.chord = CChord{event.value1, event.value2, event.value3};
        } else if (event.status == PseudoEventStatus::TextPosition) {
            cue.textPosition = true;
        } else if (event.status == MetaType::Tempo) {
            cue.tempo = event.value1;
        }
    }
    return cues;
}

int32_t FindPart(const CStyle& style, std::string_view name) {
    if (name == "none") return 0;
    const int32_t named = style.PartNamed(name);
    return named > 0 ? named : style.PartLike(CStylePart(name));
}
