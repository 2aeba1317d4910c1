#pragma once

#include <fcntl.h>
#include <jack/jack.h>
#include <jack/midiport.h>
#include <signal.h>
#include <spawn.h>
#include <sys/file.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <cmath>
#include <cstdlib>
#include <ctime>
#include <string>
#include <thread>
#include <vector>

/// A JACK server of its own without sound hardware, for as long as this lives. Clients of this process find it.
class JackSession {
public:
    /// A machine has room for eight servers, and remembers those that were killed until one of their name starts again:
    /// so all tests share a few names.
    explicit JackSession(int rate = 48000, int period = 256) : rate_(rate), period_(period) {
        for (int tries = 0; tries < 300 && !server_; ++tries) {
            if (!Start("zephseq-test-" + std::to_string(tries % 5)))
                std::this_thread::sleep_for(std::chrono::milliseconds(100));
        }
    }
    ~JackSession() {
        End();
        jack_client_close(client_);
        close(lock_);
    }

    void End() {
        if (!server_) return;
        kill(server_, SIGTERM);
        waitpid(server_, nullptr, 0);
        server_ = 0;
    }

    /// Holds the server up, or lets it go on.
    void Pause(bool pause) { kill(server_, pause ? SIGSTOP : SIGCONT); }

private:
    bool Start(const std::string& name) {
        close(lock_);
        lock_ = open(("/tmp/" + name).c_str(), O_CREAT | O_RDWR | O_CLOEXEC, 0666);
        if (flock(lock_, LOCK_EX | LOCK_NB) != 0) return false;  // another test has it

        // In sync no message gets lost on a busy machine; temporary: it ends with the last client, however that ends.
        const std::string rate = std::to_string(rate_), period = std::to_string(period_);
        const char* arguments[] = {"jackd", "--sync", "--temporary", "--name", name.c_str(),   "-d",
                                   "dummy", "-r",     rate.c_str(),  "-p",     period.c_str(), nullptr};
        posix_spawn_file_actions_t quiet;
        posix_spawn_file_actions_init(&quiet);
        for (const int output : {1, 2}) posix_spawn_file_actions_addopen(&quiet, output, "/dev/null", 1, 0);
        if (posix_spawnp(&server_, "jackd", &quiet, nullptr, const_cast<char**>(arguments), environ) != 0) server_ = 0;
        posix_spawn_file_actions_destroy(&quiet);

        setenv("JACK_DEFAULT_SERVER", name.c_str(), 1);
        jack_set_error_function([](const char*) {});
        jack_set_info_function([](const char*) {});
        while (server_ && waitpid(server_, nullptr, WNOHANG) == 0) {
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
            client_ = jack_client_open("session", JackNoStartServer, nullptr);
            if (client_) return true;
        }
        server_ = 0;
        return false;
    }

    const int rate_, period_;
    pid_t server_ = 0;
    jack_client_t* client_ = nullptr;
    int lock_ = -1;
};

/// A program beside the engine that writes down which MIDI reaches its port, when, and how loud its sound input is.
class JackListener {
public:
    struct Arrival {
        double time;  // milliseconds on the system's steady clock
        uint8_t bytes[3];
    };

    JackListener() {
        client_ = jack_client_open("listener", JackNoStartServer, nullptr);
        if (!client_) return;
        midi_ = jack_port_register(client_, "midi", JACK_DEFAULT_MIDI_TYPE, JackPortIsInput, 0);
        sound_ = jack_port_register(client_, "sound", JACK_DEFAULT_AUDIO_TYPE, JackPortIsInput, 0);
        jack_set_process_callback(
            client_,
            [](jack_nframes_t frames, void* self) {
                static_cast<JackListener*>(self)->Process(frames);
                return 0;
            },
            this);
        jack_activate(client_);
    }
    ~JackListener() {
        if (client_) jack_client_close(client_);
    }

    void Forget() { count_ = 0; }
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

    jack_client_t* client_ = nullptr;
    jack_port_t *midi_ = nullptr, *sound_ = nullptr;
    std::vector<Arrival> arrivals_ = std::vector<Arrival>(100'000);
    std::atomic<size_t> count_{0};
    std::atomic<float> loudest_{0};
};
