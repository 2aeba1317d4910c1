#include "tools/Harmony.h"

#include <algorithm>

#include "live/Melody.h"
#include "tools/MessageWriter.h"
#include "tools/SongCues.h"
#include "zephnumbers.h"

namespace {

constexpr int32_t voiceChannels = 4;

/// From a multi-voice to the next one.
struct Stretch {
    int32_t event;  // that names the multi-voice
    int32_t from, to;
    std::vector<VoiceChannel> voices;  // of the right hand, on the channels from the first one on
};

std::vector<Stretch> FindStretches(const CMidiSequence& song, const MultiVoices& voices) {
    std::vector<Stretch> stretches;
    for (int32_t id = song.First(); id; id = song.Next(id)) {
        const CMidiEvent& event = song.At(id);
        if (event.status != PseudoEventStatus::MultiVoice) continue;
        if (!stretches.empty()) stretches.back().to = std::min(stretches.back().to, event.ticks);
        if (!stretches.empty() && stretches.back().from == event.ticks) stretches.pop_back();
        if (event.value1 < 0 || size_t(event.value1) >= voices.size()) continue;
        Stretch stretch{.event = id, .from = event.ticks, .to = INT32_MAX};
        for (const VoiceChannel& sound : voices[size_t(event.value1)].channels)
            if (sound.hand >= VoiceChannel::Right && sound.hand <= VoiceChannel::RightBoth)
                stretch.voices.push_back(sound);
        if (!stretch.voices.empty()) stretches.push_back(std::move(stretch));
    }
    return stretches;
}

/// Removes the chosen messages of the voices' channels. A note goes with its end.
template <class IsChosen>
void RemoveFrom(CMidiSequence& song, int32_t from, int32_t to, IsChosen isChosen) {
    for (int32_t id = song.FirstAt(from), next; id && song.At(id).ticks < to; id = next) {
        const CMidiEvent& event = song.At(id);
        next = event.next;
        const bool isEnd = IsNoteOff(event.status) && event.partner;
        if (!IsChannelMessage(event.status) || ChannelOfStatus(event.status) >= voiceChannels || isEnd ||
            !isChosen(event))
            continue;
        if (next && next == event.partner) next = song.Next(next);
        song.Remove(id);
    }
}

/// The notes that the voices play with a note of the melody.
void Accompany(const CMidiEvent& melody, int32_t end, const CChord& chord, const std::vector<VoiceChannel>& voices,
               int32_t harmonyPercent, std::vector<NewEvent>& notes) {
    const auto add = [&](size_t voice, int32_t key, int32_t velocity) {
        if (key < 0) return;
        notes.push_back({.event = {.ticks = melody.ticks,
                                   .value1 = key,
                                   .value2 = velocity,
                                   .value3 = MessageWriter::mark,
                                   .status = int16_t(MidiStatus::NoteOn + voice)},
                         .end = end});
    };
    const int32_t softer = std::clamp(melody.value2 * harmonyPercent / 100, 1, 127);
    for (size_t voice = 0; voice < voices.size(); ++voice) {
        int32_t key = melody.value1 + 12 * (voices[voice].octave - voices[0].octave);
        if (key < 1 || key > 127) key = melody.value1;
        if (voice > 0) add(voice, key, melody.value2);
        const int32_t close = chord.HarmonyNote(key);
        if (voices[voice].HasClose()) add(voice, close, softer);
        if (voices[voice].HasWide()) add(voice, close < 0 ? close : chord.HarmonyNote(close), softer);
    }
}

}  // namespace

void RemoveHarmony(CMidiSequence& song, const MultiVoices& voices) {
    RemoveFrom(song, 0, INT32_MAX, MessageWriter::IsMarked);
    // files don't keep the mark
    for (const Stretch& stretch : FindStretches(song, voices)) {
        int32_t melodyTick = -1;
        RemoveFrom(song, stretch.from, stretch.to, [&](const CMidiEvent& event) {
            if (!IsNoteOn(event.status)) return IsSetting(event.status);
            if (event.ticks == melodyTick) return true;
            if (ChannelOfStatus(event.status) == 0) melodyTick = event.ticks;
            return false;
        });
    }
    song.PairNotes();
}

void BuildHarmony(CMidiSequence& song, const MultiVoices& voices, const StylePreferences& defaults,
                  int32_t harmonyPercent) {
    const std::vector<Cue> cues = ReadCues(song);
    auto cue = cues.begin();
    CChord chord;
    std::vector<NewEvent> notes;
    for (const Stretch& stretch : FindStretches(song, voices)) {
        RemoveFrom(song, stretch.from, stretch.to, [&](const CMidiEvent& event) {
            const bool isMelody = event.status == MidiStatus::NoteOn;
            return !isMelody || !event.partner || song.At(event.partner).ticks == event.ticks;
        });
        for (int32_t id = song.FirstAt(stretch.from); id && song.At(id).ticks < stretch.to; id = song.Next(id)) {
            const CMidiEvent& event = song.At(id);
            for (; cue != cues.end() && cue->tick <= event.ticks; ++cue)
                if (cue->chord) chord = *cue->chord;
            if (event.status == MidiStatus::NoteOn)
                Accompany(event, song.At(event.partner).ticks, chord, stretch.voices, harmonyPercent, notes);
        }
        int32_t previous = stretch.event;
        for (size_t voice = 0; voice < stretch.voices.size(); ++voice)
            CMelody::SetUp(stretch.voices[voice], defaults, [&](int32_t kind, int32_t number, int32_t value) {
                previous = song.AddBehind(previous, {.ticks = stretch.from,
                                                     .value1 = number,
                                                     .value2 = value,
                                                     .value3 = MessageWriter::mark,
                                                     .status = int16_t(kind + int32_t(voice))});
            });
    }
    song.AddAll(notes);
    song.PairNotes();
}
