#include "sequencer/NoteTools.h"

#include <optional>

#include "platform/Forms.h"

namespace {

// By their places, as in KeyTable
enum Key : int32_t { D = 2, V = 9, I = 34, L = 37, M = 46, InsertKey = 114, DeleteKey = 117 };

std::optional<EditMode> ModeOfKey(int32_t key) {
    if (key == I || key == InsertKey) return EditMode::Insert;
    if (key == D || key == DeleteKey) return EditMode::Delete;
    if (key == M) return EditMode::Modify;
    return {};
}

}  // namespace

ModePopUp::ModePopUp(QWidget* parent) : PopUpMenuZeph(parent) { SetRowsNoAction({"Modify", "Insert", "Delete"}); }

void ModePopUp::KeyChanged(int32_t key, bool down) {
    if (key == V) velocityWheel_ = down;
    if (key == L) lengthWheel_ = down;
    if (!ModeOfKey(key)) return;
    if (held_.empty()) originalMode_ = currentIndex();
    std::erase(held_, key);
    if (down) held_.push_back(key);
    setCurrentIndex(held_.empty() ? originalMode_ : static_cast<int>(*ModeOfKey(held_.back())));
}

VelocityField::VelocityField(QWidget* parent) : NumberField(parent) {
    setAlignment(Qt::AlignCenter);
    SetBounds(lowest, highest);
    ShowValue(100);
    SpinWheel1.setObjectName("SpinWheel1");
    SpinWheel1.Serve(this);
    On(*this, "InsertVelocity.LostFocus", [this] { Velocity(); });
}
