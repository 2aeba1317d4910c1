#pragma once

#include <QByteArray>
#include <algorithm>
#include <stdexcept>

#include "zephnumbers.h"
#include "zephseq.h"

struct FunctionNotFound : std::runtime_error {
    using std::runtime_error::runtime_error;
};

/// The engine's function of this name, from the library in the program's own folder.
void (*FindEngineFunction(const char* name))();

template <size_t size>
struct EngineFunctionName {
    char text[size];
    constexpr EngineFunctionName(const char (&name)[size]) { std::copy_n(name, size, text); }
};

template <class Function, EngineFunctionName name>
Function EngineFunction() {
    static const auto function = reinterpret_cast<Function>(FindEngineFunction(name.text));
    return function;
}

/// Engine(SmfLoad)(slot, data, size) calls the engine. The function is found on first use.
#define Engine(name) (EngineFunction<decltype(&::name), #name>())

/// The whole text of an engine function whose last arguments are a buffer and its size:
/// TextOf(Engine(SmfGetTimeA), slot, ticks). Where they stand elsewhere, hand it a lambda that takes the two.
template <class Function, class... Arguments>
QByteArray TextOf(Function function, Arguments... arguments) {
    QByteArray text(256, '\0');
    int32_t length = function(arguments..., text.data(), static_cast<int32_t>(text.size()));
    if (length >= text.size()) {
        text.resize(length + 1);
        length = function(arguments..., text.data(), static_cast<int32_t>(text.size()));
    }
    text.truncate(std::max(length, 0));
    return text;
}

/// Bytes as the engine takes and fills them.
inline const uint8_t* BytesOf(const QByteArray& data) { return reinterpret_cast<const uint8_t*>(data.constData()); }
inline uint8_t* RoomIn(QByteArray& data) { return reinterpret_cast<uint8_t*>(data.data()); }
