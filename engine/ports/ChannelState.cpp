#include "ports/ChannelState.h"

#include <algorithm>
#include <type_traits>

namespace {

/// "Reset all controllers" leaves bank, volume, pan, sound and effects as they are.
bool SurvivesReset(size_t value) {
    return value == 0 || value == 7 || value == 10 || value == 32 || (value >= 70 && value < 80) ||
           (value >= 91 && value < 96);
}

}  // namespace

void ChannelState::Apply(int32_t status, int32_t data1, int32_t data2) noexcept {
    data1 = std::clamp(data1, 0, 127);
    data2 = std::clamp(data2, 0, 127);
    switch (status & 0xF0) {
        case 0xB0:
            if (data1 < 120) values[size_t(data1)] = int16_t(data2);
            if (data1 == 121)
                for (size_t i = 0; i < values.size(); ++i)
                    if (!SurvivesReset(i)) values[i] = -1;
            return;
        case 0xC0:
            program = data1;
            msb = values[0];
            lsb = values[32];
            return;
        case 0xD0:
            values[pressure] = int16_t(data1);
            return;
        case 0xE0:
            values[wheel] = int16_t(data1 + data2 * 128);
            return;
        default:
            return;
    }
}

void ChannelState::Settle(const ChannelState& now) noexcept {
    const auto settle = [](auto& value, int32_t left, int32_t rest) {
        if (value < 0 && left >= 0) value = std::remove_reference_t<decltype(value)>(rest);
    };
    settle(msb, now.msb, 0);
    settle(lsb, now.lsb, 0);
    settle(values[11], now.values[11], 127);
    for (const size_t i : {size_t{64}, size_t{65}, size_t{66}, size_t{67}, pressure})
        settle(values[i], now.values[i], 0);
    settle(values[wheel], now.values[wheel], centre);
}
