#include "live/Sections.h"

#include <utility>

namespace {
constexpr int32_t letters = 4;
}

void Sections::SetStyle(const CStyle& style) {
    const auto in = [&](int32_t part) {
        const CStylePart& old = style_->Part(part);
        if (style.HasPart(part) && style.Part(part).name == old.name) return part;
        return style.PartLike(old);
    };
    const int32_t waiting = waiting_ > 0 ? in(waiting_) : waiting_;
    const int32_t part = HasStyle() ? in(part_) : style.PartLike(CStylePart("Main A"));
    style_ = &style;
    barLoop_ = false;
    Select(part);
    waiting_ = waiting;
}

void Sections::Select(int32_t part) {
    part_ = part;
    waiting_ = none;
    const CStylePart& selected = style_->Part(part);
    if (selected.kind == PartKind::Main) mainLetter_ = selected.letter;
    if (selected.kind == PartKind::Fill || selected.kind == PartKind::Break) mainLetter_ = selected.target;
}

void Sections::SelectMain() {
    const int32_t main = style_->BestPart(PartKind::Main, mainLetter_);
    if (main != none) part_ = main;  // the letter stays, for a style that has it
    waiting_ = none;
    heldFill_ = none;
    barLoop_ = false;
}

void Sections::AskMain(int32_t letter) {
    if (!style_) return;
    const int32_t part = Find(PartKind::Main, letter);
    if (part == none) return;
    if (!running_) return Select(part);
    mainLetter_ = letter;
    const bool leadsToMain = Kind() == PartKind::Intro || Kind() == PartKind::Fill || Kind() == PartKind::Break;
    Wait(leadsToMain || part == part_ ? none : part);
}

void Sections::AskNextMain(int32_t direction) {
    for (int32_t letter = mainLetter_ + direction; letter >= 0 && letter < letters; letter += direction)
        if (style_ && Find(PartKind::Main, letter) != none) return AskMain(letter);
}

void Sections::AskNearestMain(int32_t letter) {
    const int32_t part = style_ ? style_->BestPart(PartKind::Main, letter) : none;
    if (part == none) return;
    const PartKind::Code next = waiting_ > 0 ? style_->Part(waiting_).kind : Kind();
    const bool comesLater = running_ ? next != PartKind::Main || waiting_ == end : next == PartKind::Intro;
    if (comesLater)
        mainLetter_ = style_->Part(part).letter;
    else
        AskMain(style_->Part(part).letter);
}

void Sections::AskIntro(int32_t letter) {
    const int32_t part = style_ ? style_->BestPart(PartKind::Intro, letter) : none;
    if (part == none) return;
    if (!running_) return Select(part);
    Wait(part == part_ ? none : part);
}

void Sections::AskEnding(int32_t letter) {
    if (!running_) return;
    const int32_t part = style_->BestPart(PartKind::Ending, letter);
    Wait(part == none ? end : part == part_ ? none : part);
}

void Sections::AskFill(int32_t letter) {
    if (!style_ || (running_ && Kind() == PartKind::Ending)) return;
    int32_t fill = Find(PartKind::Fill, mainLetter_, letter);
    if (fill == none) fill = Find(PartKind::Fill, letter, letter);
    if (fill == none) fill = Find(PartKind::Fill, mainLetter_, mainLetter_);
    if (fill == none) fill = style_->BestPart(PartKind::Fill, letter);
    if (fill == none) return AskMain(letter);
    mainLetter_ = letter;
    if (!running_) return SelectMain();
    Wait(fill);
    letterAfter_ = letter;
}

void Sections::HoldFill(int32_t letter) {
    if (!running_ || Kind() == PartKind::Ending) return;
    const int32_t fill = style_->BestPart(PartKind::Fill, letter, letter);
    if (fill == none) return;
    Wait(fill);
    letterAfter_ = mainLetter_;
    heldFill_ = letter;
}

void Sections::ReleaseFill(int32_t letter) {
    if (heldFill_ == letter) heldFill_ = none;
}

bool Sections::EndingPlaysOrWaits() const {
    return Kind() == PartKind::Ending || waiting_ == end ||
           (waiting_ > 0 && style_->Part(waiting_).kind == PartKind::Ending);
}

bool Sections::FillWaits() const { return waiting_ > 0 && style_->Part(waiting_).kind == PartKind::Fill; }

bool Sections::TakeWaiting() {
    if (waiting_ < 0) return false;
    const int32_t letter = std::exchange(letterAfter_, none);
    Select(std::exchange(waiting_, none));
    if (letter != none) mainLetter_ = letter;
    return true;
}

Sections::Next Sections::EndBar(bool partEnds) {
    if (waiting_ == end) return Next::Stop;
    if (TakeWaiting()) return Next::Part;
    if (barLoop_) return Next::SameBar;
    if (!partEnds) return Next::NextBar;
    if (Kind() == PartKind::Ending) return Next::Stop;
    const bool repeats = Kind() == PartKind::Main || (Kind() == PartKind::Fill && heldFill_ != none);
    if (!repeats) SelectMain();
    return Next::Part;
}

int32_t Sections::Find(PartKind::Code kind, int32_t letter, int32_t target) const {
    for (int32_t part = 1; part < int32_t(style_->Parts().size()); ++part) {
        const CStylePart& candidate = style_->Part(part);
        if (candidate.kind == kind && candidate.letter == letter && (target == none || candidate.target == target))
            return part;
    }
    return none;
}

void Sections::Wait(int32_t part) {
    waiting_ = part;
    letterAfter_ = none;
    barLoop_ = false;
}
