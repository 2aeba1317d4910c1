#pragma once

#include <cstdint>
#include <functional>
#include <memory>

#include "style/StyleSound.h"

/// Plays the patterns of a style to chords, with a memory of the notes under way and of each channel's settings. One
/// for each player, on the player's thread; allocates nothing once it is made.
///
/// Times are the player's: 480 ticks a quarter note from its start, so they go on when a part begins over. At one tick
/// a player first plays the pattern's note-offs, then sets the chord, then plays the other events, notes last.
class CStyleVoicing {
public:
    /// Takes the messages as they fall due.
    using Output = std::function<void(int32_t status, int32_t data1, int32_t data2, bool drums)>;

    /// May change the velocity of a note that begins, and its key by octaves.
    using Vary = std::function<void(StyleGroup group, int32_t& key, int32_t& velocity)>;

    /// A live player learns of chords late, the accompaniment builder knows them ahead.
    enum class User { StylePlayer, AccompanimentBuilder };

    CStyleVoicing(User user, StyleSound sound, Output output, Vary vary = {});
    ~CStyleVoicing();

    /// Takes a style, which no one changes or frees until the next Start, and sends its initial settings. The chord
    /// stays.
    void Start(const CStyle& style, const StyleVolumes& volumes);

    /// Sends the volumes that changed, ends what was switched off. What is switched on begins with the next note or
    /// chord.
    void SetVolumes(const StyleVolumes& volumes);

    /// A part begins, or begins over: ends all notes, takes back what events of the old part had changed. `start` is
    /// the time of the part's first tick. When that has passed, the part is entered on the way: its settings up to now
    /// count, and long notes of the running bar begin.
    void SetPart(int32_t part, int64_t start, int64_t now);

    /// An event of the part, at its tick. Whatever is no channel message of a track is left out.
    void Play(int32_t eventId);

    /// All events that share a tick, from the first of them on: the note-offs, and what comes behind a chord, notes
    /// last. Returns the first event behind them.
    void EndTick(int32_t firstEvent);
    int32_t PlayTick(int32_t firstEvent);

    /// Moves the notes under way by their tracks' rules. Ends the waiting of AwaitChord, also with the chord that was.
    /// When the root changes inside a bar, the first bass note is the root or the chord's bass note.
    void SetChord(const CChord& chord, int64_t now);

    /// A chord is on its way: notes that follow the chord wait for the next SetChord.
    void AwaitChord();

    /// The next chord, known ahead: notes that begin just before it take it already.
    void ExpectChord(const CChord& chord, int64_t time);

    /// Ends notes that have no end of their own in the pattern's order: those without length, and those that waited for
    /// a chord. For every step of a player; returns when the next one is due.
    int64_t EndDue(int64_t now);

    void EndNotes();

private:
    template <class IsWanted>
    int32_t PlayKinds(int32_t firstEvent, IsWanted isWanted);

    struct State;
    std::unique_ptr<State> state_;
};
