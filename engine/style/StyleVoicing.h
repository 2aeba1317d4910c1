#pragma once

#include <cstdint>
#include <functional>
#include <memory>

#include "style/Style.h"
#include "style/StylePreferences.h"

/// Plays the patterns of a style to chords, with a memory of the notes under way. One for each player; makes no
/// allocation between Start and the next Start.
class CStyleVoicing {
public:
    /// Takes the messages at the tick that the player is at.
    using Output = std::function<void(int32_t status, int32_t data1, int32_t data2, bool drums)>;

    enum class User { StylePlayer, AccompanimentBuilder };

    CStyleVoicing(User user, const StylePreferences& preferences, std::function<bool(int32_t channel)> isSynth,
                  Output output);
    ~CStyleVoicing();

    /// Takes a style (a copy that no one changes) and sends its initial settings.
    void Start(std::shared_ptr<const CStyle> style, const StyleVolumes& volumes);
    void SetVolumes(const StyleVolumes& volumes);  ///< sends the volumes that changed, ends what was switched off

    /// A part begins, or begins over: ends the old one's notes, takes back what its events had changed.
    void SetPart(int32_t part);

    /// Moves the sounding notes by their tracks' rules. `tick` is the place in the style.
    void SetChord(const CChord& chord, int32_t tick);

    /// An event of the pattern, at its tick.
    void Play(int32_t eventId);

    enum class Notes { Drums, Bass, Other, All };
    void EndNotes(Notes which = Notes::All);

private:
    struct State;
    std::unique_ptr<State> state_;
};
