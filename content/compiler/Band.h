#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "StyleSheet.h"
#include "style/StyleTrack.h"

namespace content {

/// Chords for which players may have figures of their own.
enum class Family { Major, Minor, Seventh };
constexpr std::array families{Family::Major, Family::Minor, Family::Seventh};

/// Bit t: the chord type belongs to the family. Together they are all.
uint64_t TypesOf(Family family);

/// A note of the band, in ticks of a 480th of a quarter note. Hands are never quite on the beat.
struct BandNote {
    double tick, length;
    int32_t key, velocity;
    double slide = 0;  // ticks in which it is bent up to its pitch
};

/// What one player plays in a part, for one family of chords.
struct Performance {
    const Player* player;
    Family family = Family::Major;
    std::vector<BandNote> notes;
};
using Part = std::vector<Performance>;

/// Plays a style sheet: figures become notes with swing, weight and growth. Pitches stand on C major seven, C minor
/// seven or C seven; the settings of Follow bring them to other chords.
class Band {
public:
    explicit Band(const StyleSheet& style) : style_(style) {}

    int32_t BarTicks() const { return 1920 * style_.numerator / style_.denominator; }

    Part Main(char letter) const;               ///< four bars
    Part Fill(char letter, char target) const;  ///< a bar of one Main that leads to another
    Part Intro(char letter) const;              ///< on chords of its own, as written
    Part Ending(char letter) const;
    Part Break() const;

    /// How a player's notes follow the chord. His octaves break at the same root in all parts, so that no change of
    /// part makes him jump.
    CStyleTrack Follow(const Player& player, Family family) const;

private:
    struct Choice {
        const Figure* figure = nullptr;
        Family family = Family::Major;
        bool sixthsRise = false;
    };

    double Milliseconds(int32_t time) const { return time * style_.tempo / 125.0; }
    int32_t BeatTicks() const { return style_.denominator == 8 ? 720 : 480; }
    double Swung(double tick, size_t steps) const;
    int32_t Weight(double tick) const;

    static Choice ChooseFigure(const Player& player, const std::string& name, Family family);
    static Choice Choose(const Player& player, char letter, Family family);
    std::vector<BandNote> PlayBar(const Player& player, const Choice& choice, const Bar& bar, int32_t number,
                                  char letter) const;
    std::vector<BandNote> PlayDrum(const Player& player, const Bar& bar, int32_t number, char letter) const;
    std::vector<BandNote> PlayPitched(const Player& player, const Choice& choice, const Bar& bar, int32_t number,
                                      char letter) const;
    Performance Play(const Player& player, char letter, Family family) const;
    double FillStart(const Player& player, char letter) const;
    Performance PlayFill(const Player& player, char letter, char target, Family family) const;

    Part PlayForm(const Form& form, char letter, bool leadsIn) const;
    std::vector<BandNote> PlayFormBar(const Player& player, const FormBar& bar, int32_t number, char letter,
                                      bool fills) const;
    std::vector<BandNote> PlayTune(const Player& player, const Form& form, size_t number) const;
    std::vector<BandNote> Strike(const Player& player, const FormBar& bar) const;

    const StyleSheet& style_;
};

}  // namespace content
