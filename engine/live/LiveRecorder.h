#pragma once

#include <array>
#include <atomic>
#include <bitset>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "live/LiveParts.h"
#include "live/LiveState.h"
#include "live/Melody.h"
#include "sequence/MidiSequence.h"
#include "style/Style.h"

/// A style as live control plays it: a copy that no one changes, with the path of its file.
struct LiveStyle {
    int32_t slot;
    std::string path;
    std::shared_ptr<const CStyle> style;
};

/// Records all that sounds while a style plays, with its chords, parts and instruments, so that the song plays alone.
/// Players and MIDI input only fill memory that was reserved before; the program's thread makes the song.
class CLiveRecorder {
public:
    CLiveRecorder(const LiveParts& parts, const LiveState& state, const CMelody& melody)
        : parts_(parts), state_(state), melody_(melody) {}

    // For the program's thread

    void SetOn(bool on);  ///< counts from the next start

    struct Recording {
        int32_t slot;
        std::shared_ptr<CMidiSequence> song;
    };

    /// Writes down what has come in. Returns the recordings that have ended since the last call.
    std::vector<Recording> Collect(const std::function<std::shared_ptr<CMidiSequence>()>& newSong);

    // For the style player

    /// Begins with all that plays or is held by now.
    void Begin(const LiveStyle& style, int32_t part);
    void End();
    void Style(const LiveStyle& style, int32_t tick);  ///< it must live until the next Collect
    void Part(const LiveStyle& style, int32_t part, int32_t tick);
    void Chord(const CChord& chord) { Chord(chord, here); }

    // For everyone

    void Voice(int32_t voice) { Add(PseudoEventStatus::MultiVoice, voice); }
    void Tempo(int32_t tempo) { Add(MetaType::Tempo, tempo); }
    void Message(int32_t status, int32_t data1, int32_t data2);

private:
    static constexpr int32_t beginning = -100, ending = -101;
    static constexpr int32_t here = -1;  // the play position

    struct Entry {
        int32_t tick, status;
        int32_t value1, value2, value3;
        const LiveStyle* style;
    };

    void Add(int32_t status, int32_t value1 = 0, int32_t value2 = 0) {
        Add({here, status, value1, value2, 0, nullptr});
    }
    void Add(Entry entry);
    void Chord(const CChord& chord, int32_t tick);
    void AddSound();
    void Open(const Entry& entry);
    void Write(const Entry& entry);
    void EndNotes(int32_t tick);
    std::string Name(const std::string& stylePath) const;

    const LiveParts& parts_;
    const LiveState& state_;
    const CMelody& melody_;

    std::atomic<bool> on_{false}, records_{false};
    std::array<std::array<std::atomic<uint8_t>, 128>, 16> held_{};  // velocities of the notes that sound
    ShortLock lock_;
    std::vector<Entry> entries_;

    // The program's thread only
    std::vector<Entry> taken_;
    std::shared_ptr<CMidiSequence> song_;
    std::array<std::bitset<128>, 16> sounding_;
    int32_t count_ = 0;
};
