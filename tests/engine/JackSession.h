#pragma once

#include <jack/jack.h>
#include <jack/midiport.h>
#include <sched.h>
#include <signal.h>
#include <spawn.h>
#include <sys/mount.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <cmath>
#include <cstdlib>
#include <ctime>
#include <fstream>
#include <string>
#include <thread>
#include <vector>

/// A JACK server of its own without sound hardware, for as long as this lives, and a program on it, "listener", that
/// writes down which MIDI reaches its port "midi", when, and how loud its sound input is. Clients of this process find
/// the server.
class JackSession {
public:
    struct Arrival {
        double time;  // milliseconds on the system's steady clock
        uint8_t bytes[3];
    };

    explicit JackSession(int rate = 48000, int period = 256) : rate_(rate), period_(period) { Begin(); }
    ~JackSession() { End(); }

    void Begin() {
        static const bool separate = Separate();
        ended_ = false;
        if (separate && Start(std::to_string(rate_), std::to_string(period_))) Listen();
    }

    /// Whether a server could be started.
    bool Runs() const { return server_ != 0; }

    /// The client closes when it has noticed the server's end. JACK's library stops each client's own thread wherever
    /// it is; in the middle of news about another client that would lock all others of this process up.
    void End() {
        if (!server_) return;
        kill(server_, SIGKILL);
        waitpid(server_, nullptr, 0);
        server_ = 0;
        for (int tries = 0; !ended_ && tries < 1000; ++tries)
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        std::this_thread::sleep_for(std::chrono::milliseconds(100));  // the thread that has told us is still ending
        jack_client_close(client_);
    }

    /// Whether a client of this process is still open. Begin must wait for the last one of a server that has ended:
    /// JACK's library would delete it under its owner's hands.
    static bool HasClients() {
        std::ifstream maps("/proc/self/maps");
        for (std::string line; std::getline(maps, line);)
            if (line.find("/jack_sem.") != line.npos) return true;
        return false;
    }

    /// Holds the server up, or lets it go on.
    void Pause(bool pause) { kill(server_, pause ? SIGSTOP : SIGCONT); }

    void Forget() {
        count_ = 0;
        loudest_ = 0;
    }
    size_t Count() const { return count_; }
    const Arrival& operator[](size_t index) const { return arrivals_[index]; }

    /// Plugs every sound output of other programs into this one.
    void ListenToAll() {
        const char** ports = jack_get_ports(client_, nullptr, JACK_DEFAULT_AUDIO_TYPE, JackPortIsOutput);
        for (int i = 0; ports && ports[i]; ++i)
            if (std::string(ports[i]).find("system:") != 0) jack_connect(client_, ports[i], jack_port_name(sound_));
        jack_free(ports);
    }
    float Loudest() const { return loudest_; }

private:
    /// Servers of one user damage each other's files in shared memory, so this process gets a place of its own for
    /// them: as root at once, else with the rights that everybody has in a name space of his own.
    static bool Separate() {
        const auto write = [](const char* file, const std::string& text) { std::ofstream(file) << text; };
        const auto itself = [](unsigned id) { return std::to_string(id) + ' ' + std::to_string(id) + " 1"; };
        const unsigned user = getuid(), group = getgid();
        if (unshare(CLONE_NEWNS) != 0) {
            if (unshare(CLONE_NEWUSER | CLONE_NEWNS) != 0) return false;
            write("/proc/self/uid_map", itself(user));
            write("/proc/self/setgroups", "deny");
            write("/proc/self/gid_map", itself(group));
        }
        const auto isOwn = [](const char* folder) {  // what is mounted there stays within this process
            return mount("none", folder, nullptr, MS_REC | MS_PRIVATE, nullptr) == 0;
        };
        const bool ownsDevices = isOwn("/") || isOwn("/dev");
        if (ownsDevices) mount("none", "/dev/snd", "tmpfs", 0, nullptr);  // where there is ALSA, the engine takes that
        return (ownsDevices || isOwn("/dev/shm")) && mount("none", "/dev/shm", "tmpfs", 0, nullptr) == 0;
    }

    bool Start(const std::string& rate, const std::string& period) {
        // In sync no message gets lost on a busy machine; temporary: it ends with the last client, however that ends.
        const char* arguments[] = {"jackd", "--sync",     "--temporary", "-d",           "dummy",
                                   "-r",    rate.c_str(), "-p",          period.c_str(), nullptr};
        posix_spawn_file_actions_t quiet;
        posix_spawn_file_actions_init(&quiet);
        for (const int output : {1, 2}) posix_spawn_file_actions_addopen(&quiet, output, "/dev/null", 1, 0);
        if (posix_spawnp(&server_, "jackd", &quiet, nullptr, const_cast<char**>(arguments), environ) != 0) server_ = 0;
        posix_spawn_file_actions_destroy(&quiet);

        jack_set_error_function([](const char*) {});
        jack_set_info_function([](const char*) {});
        while (server_ && waitpid(server_, nullptr, WNOHANG) == 0) {
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
            client_ = jack_client_open("listener", JackNoStartServer, nullptr);
            if (client_) return true;
        }
        server_ = 0;
        return false;
    }

    void Listen() {
        midi_ = jack_port_register(client_, "midi", JACK_DEFAULT_MIDI_TYPE, JackPortIsInput, 0);
        sound_ = jack_port_register(client_, "sound", JACK_DEFAULT_AUDIO_TYPE, JackPortIsInput, 0);
        jack_on_shutdown(
            client_, [](void* self) { static_cast<JackSession*>(self)->ended_ = true; }, this);
        jack_set_process_callback(
            client_,
            [](jack_nframes_t frames, void* self) {
                static_cast<JackSession*>(self)->Process(frames);
                return 0;
            },
            this);
        jack_activate(client_);
    }

    void Process(jack_nframes_t frames) {
        void* const buffer = jack_port_get_buffer(midi_, frames);
        timespec now{};
        clock_gettime(CLOCK_MONOTONIC, &now);
        const double framesPerMillisecond = jack_get_sample_rate(client_) / 1e3;
        jack_midi_event_t event;
        for (uint32_t i = 0; jack_midi_event_get(&event, buffer, i) == 0; ++i) {
            const size_t count = count_;
            if (count == arrivals_.size()) return;
            Arrival& arrival = arrivals_[count];
            arrival.time = double(now.tv_sec) * 1e3 + double(now.tv_nsec) / 1e6 + event.time / framesPerMillisecond;
            for (size_t byte = 0; byte < 3; ++byte) arrival.bytes[byte] = byte < event.size ? event.buffer[byte] : 0;
            count_ = count + 1;
        }
        const float* const sound = static_cast<const float*>(jack_port_get_buffer(sound_, frames));
        for (jack_nframes_t i = 0; i < frames; ++i)
            if (std::fabs(sound[i]) > loudest_) loudest_ = std::fabs(sound[i]);
    }

    const int rate_, period_;
    pid_t server_ = 0;
    jack_client_t* client_ = nullptr;
    std::atomic<bool> ended_{false};
    jack_port_t *midi_ = nullptr, *sound_ = nullptr;
    std::vector<Arrival> arrivals_ = std::vector<Arrival>(100'000);
    std::atomic<size_t> count_{0};
    std::atomic<float> loudest_{0};
};
