#pragma once

#include <QString>
#include <array>
#include <cstdint>

/// A row of the style wizard: how some bars of the song become a variation. 0 is an empty field.
struct CTemplatePart {
    static constexpr int32_t mostBars = 16, mostVelocity = 200, mostRepeats = 200;

    int32_t From = 0;  // bar of the song, from 1
    int32_t Length = 0;
    int32_t Transposition = 0;           // 0 chord, 1 melody
    int32_t Effect = 0;                  // a WizardEffect
    int32_t Velocity = 0;                // percent
    int32_t Repeats = 0;                 // further rounds
    std::array<int32_t, 16> DestChan{};  // where each channel of the song plays, 1 to 16

    bool IsUsed() const { return From > 0 && Length > 0; }

    /// With numbers that the wizard's fields can hold.
    CTemplatePart Corrected() const;
};

using TemplateParts = std::array<CTemplatePart, 16>;  // in the order of StandardVariations

namespace GlobalStuff {

// The current template: what the wizard built or saved last, or a file has brought. There is none without a song.
inline QString TemplateMidiFile;
inline TemplateParts TemplatePart;

/// When one fails, the user is told, and template and file stay as they were.
bool LoadTemplate(const QString& file);
bool SaveTemplate(const QString& file);

}  // namespace GlobalStuff
