#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

/// What a MIDI channel was sent, but for its notes; -1 for nothing.
struct ChannelState {
    static constexpr size_t pressure = 120, wheel = 121;  // places behind the controllers'
    static constexpr int32_t centre = 8192;               // of the wheel

    int32_t program = -1, msb = -1, lsb = -1;  // the program with the bank that it was chosen from
    std::array<int16_t, 122> values;           // of controllers 0 to 119, the pressure, and the wheel, 0 to 16383

    ChannelState() { values.fill(-1); }
    bool operator==(const ChannelState&) const = default;

    /// Takes note of a channel message.
    void Apply(int32_t status, int32_t data1, int32_t data2) noexcept;

    /// What is -1 here, but was sent by somebody else, comes to rest: wheel, pressure, pedals, expression and bank.
    void Settle(const ChannelState& now) noexcept;

    /// Controllers that choose a parameter and set it mean something only in their order: no state tells them.
    static bool IsParameter(size_t controller) noexcept {
        return controller == 6 || controller == 38 || (controller >= 96 && controller <= 101);
    }

    /// Gives send(kind, data1, data2) the messages that a channel in state `now` lacks to be in this one, the
    /// instrument first. What is -1 here stays as it is.
    template <class Send>
    void Complete(const ChannelState& now, Send&& send) const {
        const bool instrument = program >= 0 && (program != now.program || msb != now.msb || lsb != now.lsb);
        if (instrument && msb >= 0) send(0xB0, 0, msb);
        if (instrument && lsb >= 0) send(0xB0, 32, lsb);
        if (instrument) send(0xC0, program, 0);
        for (size_t i = 0; i < values.size(); ++i) {
            const int32_t value = values[i];
            int32_t has = now.values[i];  // by now
            if (instrument && i == 0 && msb >= 0) has = msb;
            if (instrument && i == 32 && lsb >= 0) has = lsb;
            if (value < 0 || value == has || IsParameter(i)) continue;
            if (i == pressure)
                send(0xD0, value, 0);
            else if (i == wheel)
                send(0xE0, value % 128, value / 128);
            else
                send(0xB0, int32_t(i), value);
        }
    }
};
