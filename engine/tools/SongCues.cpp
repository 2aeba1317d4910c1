#include "tools/SongCues.h"

std::shared_ptr<const CStyle> StyleOf(const CMidiSequence& song, int32_t event) {
    if (song.At(event).status != StyleEvent) return nullptr;
    return std::dynamic_pointer_cast<const CStyle>(song.Details(event).style.lock());
}

std::vector<Cue> ReadCues(const CMidiSequence& song) {
    std::vector<Cue> cues;
    for (int32_t id = song.First(); id; id = song.Next(id)) {
        const CMidiEvent& event = song.At(id);
        if (event.status != TempoMeta && (event.status > ChordEvent || event.status < DirectiveEvent)) continue;
        if (cues.empty() || cues.back().tick != event.ticks) cues.push_back({.tick = event.ticks});
        Cue& cue = cues.back();
        const EventDetails& details = song.Details(id);
        if (event.status == StyleEvent) {
            if (const auto style = StyleOf(song, id)) cue.style = style;
        } else if (event.status == DirectiveEvent) {
            cue.directives.push_back(details.text);
        } else if (event.status == VariationEvent) {
            cue.part = details.text;
        } else if (event.status == ChordEvent) {
            cue.chord = CChord{event.value1, event.value2, event.value3};
        } else if (event.status == PositionEvent) {
            cue.textPosition = true;
        } else if (event.status == TempoMeta) {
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
