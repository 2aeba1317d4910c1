#pragma once

#include <memory>

#include "StyleSheet.h"
#include "style/Style.h"

namespace content {

/// Makes a style of a style sheet: Mains A to D with their fills, intros, endings and, where the sheet has one, a
/// break.
std::shared_ptr<CStyle> BuildStyle(const StyleSheet& sheet);

}  // namespace content
