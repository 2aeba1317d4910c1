#pragma once

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <cstring>
#include <vector>

// For the benches that play sixteenth notes to a JackSession.

constexpr int32_t sixteenth = 120;    // ticks
constexpr double milliseconds = 125;  // at 120 quarter notes a minute

/// The session's number among the engine's destinations.
inline int32_t Listener(int32_t (*nameOfDestination)(int32_t*, char*, int32_t)) {
    char name[200];
    for (int32_t i = 0;; ++i) {
        int32_t destination = i;
        nameOfDestination(&destination, name, sizeof name);
        if (destination < 0 || !std::strcmp(name, "listener:midi")) return destination;
    }
}

inline void Print(const char* name, std::vector<double> lateness) {
    std::sort(lateness.begin(), lateness.end());
    std::printf("%-12s", name);
    for (const double percent : {50.0, 90.0, 99.0, 99.9, 100.0}) {
        const size_t place = std::min(lateness.size() - 1, size_t(double(lateness.size()) * percent / 100));
        std::printf("  %5.1f %%: %6.3f", percent, lateness[place]);
    }
    const auto within = [&](double limit) {
        const auto late = std::upper_bound(lateness.begin(), lateness.end(), limit);
        return 100.0 * double(late - lateness.begin()) / double(lateness.size());
    };
    std::printf("  within 1.5 ms: %.2f %%, 4 ms: %.2f %%\n", within(1.5), within(4));
}
