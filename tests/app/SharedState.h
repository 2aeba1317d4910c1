#pragma once

#include <functional>
#include <vector>

/// Notes the program's shared state as it is now. What comes back puts it there again.
std::vector<std::function<void()>> KeepSharedState();
