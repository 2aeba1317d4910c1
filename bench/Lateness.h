#pragma once

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <cstring>
#include <vector>

// For the benches that play to a JackSession, most of them sixteenth notes.

constexpr int32_t sixteenth = 120;    // ticks
constexpr double milliseconds = 125;  // at 120 quarter notes a minute

/// The number of a port among the engine's destinations or sources; -1 when there is none of that name.
inline int32_t PortNamed(int32_t (*nameOf)(int32_t*, char*, int32_t), const char* wanted) {
    char name[200];
    for (int32_t i = 0;; ++i) {
        int32_t port = i;
        nameOf(&port, name, sizeof name);
        if (port < 0 || !std::strcmp(name, wanted)) return port;
    }
}

/// The session's number among the engine's destinations.
inline int32_t Listener(int32_t (*nameOfDestination)(int32_t*, char*, int32_t)) {
    return PortNamed(nameOfDestination, "listener:midi");
}

/// From the times at which the sixteenth notes arrived to how late each was, counted from the least late.
inline std::vector<double> LatenessOf(std::vector<double> times) {
    for (size_t i = 0; i < times.size(); ++i) times[i] -= double(i) * milliseconds;
    const double earliest = times.empty() ? 0 : *std::min_element(times.begin(), times.end());
    for (double& time : times) time -= earliest;
    return times;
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
