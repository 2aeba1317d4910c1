#pragma once

#include <cstdint>

#include "style/Style.h"

/// Which part of a style is current and which one comes next, as a musician asks for them: a Main repeats, an Intro or
/// fill leads to a Main, an Ending ends. Knows no time; the player says when a bar or a part is over.
class Sections {
public:
    static constexpr int32_t none = -1;

    /// The part that takes the place of the present one becomes current. The style must stay until the next call.
    void SetStyle(const CStyle& style);
    bool HasStyle() const { return style_ && style_->Parts().size() > 1; }

    int32_t Part() const { return part_; }
    PartKind::Code Kind() const { return style_ ? style_->Part(part_).kind : PartKind::Control; }
    int32_t MainLetter() const { return mainLetter_; }  ///< of the Main that plays or follows

    /// Makes a part current at once.
    void Select(int32_t part);
    void SelectMain();  ///< that of the main letter, or the nearest

    // What a musician asks for. While the style rests it counts at once, else the part waits.

    void SetRunning(bool running) { running_ = running; }
    void AskMain(int32_t letter);
    void AskNextMain(int32_t direction);  ///< 1 the next higher one, -1 lower
    void AskNearestMain(int32_t letter);  ///< behind whatever else plays or waits
    void AskIntro(int32_t letter);
    void AskEnding(int32_t letter);
    void AskFill(int32_t letter);   ///< that leads to the Main of this letter
    void HoldFill(int32_t letter);  ///< repeats until it is released
    void ReleaseFill(int32_t letter);
    void ToggleBarLoop() { barLoop_ = !barLoop_; }

    bool EndingPlaysOrWaits() const;
    int32_t Waiting() const { return waiting_ > 0 ? waiting_ : none; }
    bool FillWaits() const;
    void Forget() { waiting_ = none; }  ///< what waits

    // What the player asks

    /// Enters what waits. False when nothing does.
    bool TakeWaiting();

    enum class Next { SameBar, NextBar, Part, Stop };  // Part: the current one begins, maybe over

    /// A bar is over, and with it maybe the part.
    Next EndBar(bool partEnds);

private:
    static constexpr int32_t end = -2;

    int32_t Find(PartKind::Code kind, int32_t letter, int32_t target = none) const;
    void Wait(int32_t part);

    const CStyle* style_ = nullptr;
    int32_t part_ = 0;
    int32_t mainLetter_ = 0;
    int32_t waiting_ = none;
    int32_t letterAfter_ = none;  // main letter that the waiting part brings, whatever its own says
    int32_t heldFill_ = none;     // its letter
    bool running_ = false, barLoop_ = false;
};
