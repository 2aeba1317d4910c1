#pragma once

#include <cstdint>
#include <deque>
#include <vector>

#include "ports/MidiPort.h"
#include "sequence/MidiSequence.h"

/// Where the loop generator sends its messages. During a take it also notes them down, in memory that was reserved
/// before; the program's thread fetches them from there and makes the song. Its owner holds the lock for all calls.
class LoopOutput {
public:
    /// A channel message, a tempo, the start of a bar with its beats, or the end of the take.
    struct Entry {
        static constexpr int32_t bar = -100, end = -101;
        int32_t tick, status, value1, value2;
    };

    explicit LoopOutput(CMidiPort& port) : port_(port) {}

    void Send(int32_t status, int32_t data1, int32_t data2);
    ChannelState State(int32_t channel) const { return port_.State(channel); }

    // The take

    void Reserve();  ///< on the program's thread, before the first one

    /// Where the player is, and its tempo from there on.
    void MoveTo(int64_t tick, int32_t tempo);

    void Begin();                                                      ///< with the sounds that the channels have
    void Add(int32_t status, int32_t value1 = 0, int32_t value2 = 0);  ///< to the take only
    void End();
    bool Records() const { return records_; }

    /// Appends what has come since the last call.
    void Fetch(std::deque<Entry>& take);

private:
    CMidiPort& port_;
    std::vector<Entry> entries_;
    bool records_ = false;
    int64_t tick_ = 0, start_ = 0;
    int32_t tempo_ = 120;
};

/// Fills a new song with a take that has ended.
void WriteTake(const std::deque<LoopOutput::Entry>& take, CMidiSequence& song);
