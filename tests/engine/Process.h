#pragma once

#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <functional>
#include <string>
#include <thread>

// For the tests that work with other programs, in real time.

/// Waits until it holds, for a minute at most.
inline bool Eventually(const std::function<bool()>& condition) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(60);
    while (!condition()) {
        if (std::chrono::steady_clock::now() > end) return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    return true;
}

/// A shell command that runs beside the test, and no longer.
class Process {
public:
    explicit Process(const std::string& command) {
        const std::string line = "exec " + command;
        const char* arguments[] = {"sh", "-c", line.c_str(), nullptr};
        if (posix_spawnp(&id_, "sh", nullptr, nullptr, const_cast<char**>(arguments), environ) != 0) id_ = 0;
    }
    ~Process() {
        if (HasEnded()) return;
        kill(id_, SIGTERM);
        if (!Eventually([this] { return HasEnded(); })) kill(id_, SIGKILL);
    }
    Process(const Process&) = delete;
    Process& operator=(const Process&) = delete;

    bool HasEnded() {
        if (id_ && waitpid(id_, &status_, WNOHANG) == id_) id_ = 0;
        return !id_;
    }
    bool EndsWell() {
        return Eventually([this] { return HasEnded(); }) && status_ == 0;
    }
    void Signal(int signal) const {
        if (id_) kill(id_, signal);
    }

private:
    pid_t id_ = 0;
    int status_ = -1;
};
