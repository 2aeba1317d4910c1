#pragma once

#include <cstdio>
#include <string>
#include <vector>

#include "ZephTest.h"

/// A message that left the engine: microseconds on its clock, destination number, bytes as "90 3c 64".
struct SentMessage {
    int64_t time;
    int32_t destination;
    std::string bytes;
};

/// All messages since the last call.
inline std::vector<SentMessage> TakeSent() {
    std::vector<SentMessage> messages;
    uint8_t data[1024];
    SentMessage message{};
    while (const int32_t size = ZephTestSent(&message.time, &message.destination, data, sizeof data)) {
        message.bytes.clear();
        for (int32_t i = 0; i < size; ++i) {
            char byte[4];
            std::snprintf(byte, sizeof byte, i ? " %02x" : "%02x", data[i]);
            message.bytes += byte;
        }
        messages.push_back(message);
    }
    return messages;
}

/// The same as text: "1: 90 3c 64, 2: f8" says what went to destinations 1 and 2.
inline std::string SentText() {
    std::string text;
    for (const SentMessage& message : TakeSent())
        text += (text.empty() ? "" : ", ") + std::to_string(message.destination) + ": " + message.bytes;
    return text;
}
