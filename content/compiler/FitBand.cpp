#include "FitBand.h"

#include <algorithm>
#include <vector>

#include "chords/Chord.h"

namespace content {

namespace {

constexpr int32_t firstBandChannel = 8;
constexpr int32_t thirtySecond = 60;  // by so much a note may be ahead of its chord

struct Note {
    int32_t id, start, end, channel, key;
};

std::vector<Note> PitchedNotes(const CMidiSequence& song) {
    std::vector<Note> notes;
    for (int32_t id = song.First(); id; id = song.Next(id)) {
        const CMidiEvent& event = song.At(id);
        if (IsNoteOn(event.status) && ChannelOfStatus(event.status) != MidiChannel::Drums)
            notes.push_back(
                {id, event.ticks, song.At(event.partner).ticks, ChannelOfStatus(event.status), event.value1});
    }
    return notes;
}

Pitches ChordTones(const CMidiSequence& song, int32_t tick) {
    CChord chord;
    for (int32_t id = song.First(); id && song.At(id).ticks < tick + thirtySecond; id = song.Next(id)) {
        const CMidiEvent& event = song.At(id);
        if (event.status == PseudoEventStatus::Chord) chord = {event.value1, event.value2, event.value3};
    }
    Pitches tones;
    for (const auto tone : chord.Tones()) tones.set(size_t((chord.root + tone) % 12));
    if (chord.bass >= 0) tones.set(size_t(chord.bass));
    return tones;
}

bool SoundTogether(const Note& a, const Note& b) { return std::min(a.end, b.end) > std::max(a.start, b.start); }

/// The semitones above and below what the voices have during a note.
Pitches Rubs(const std::vector<Note>& notes, const Note& note) {
    Pitches rubs;
    for (const Note& voice : notes)
        if (voice.channel < firstBandChannel && SoundTogether(voice, note))
            rubs.set(size_t((voice.key + 1) % 12)).set(size_t((voice.key + 11) % 12));
    return rubs;
}

/// The lower one of two that are equally near.
int32_t Nearest(int32_t key, const Pitches& allowed) {
    for (int32_t distance = 0;; ++distance)
        for (const int32_t near : {key - distance, key + distance})
            if (allowed[size_t(near % 12)]) return near;
}

}  // namespace

void FitBand(CMidiSequence& song, const Passage& passage) {
    const std::vector<Note> notes = PitchedNotes(song);
    for (const Note& note : notes) {
        if (note.channel < firstBandChannel || note.start < passage.start || note.start >= passage.end) continue;
        CMidiEvent event = song.At(note.id);
        event.value1 = Nearest(note.key, ChordTones(song, note.start) | (passage.tune & ~Rubs(notes, note)));
        if (event.value1 == note.key) continue;
        const auto hasThatKey = [&](const Note& other) {
            return other.channel == note.channel && other.key == event.value1 && SoundTogether(other, note);
        };
        if (std::any_of(notes.begin(), notes.end(), hasThatKey)) {
            song.Remove(note.id);
        } else {
            song.Change(note.id, event);
        }
    }
}

}  // namespace content
