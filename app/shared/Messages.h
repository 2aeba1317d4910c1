#pragma once

#include "platform/Messages.h"

namespace GlobalStuff {
using ::Ask;
using ::Tell;
}  // namespace GlobalStuff
