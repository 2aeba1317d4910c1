#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <vector>

#include "sequence/FileBuffer.h"

/// The note and percussion generators as the configuration keeps them: their fields in the order of calls and files.
struct GeneratorSettings {
    std::vector<std::array<int32_t, 13>> instruments;
    std::vector<std::array<int32_t, 6>> percussion;

    bool operator==(const GeneratorSettings&) const = default;

    void Write(CFileWriter& file) const {
        Write(file, instruments);
        Write(file, percussion);
    }

    /// What the file can't give shows in its Ok().
    static GeneratorSettings Read(CFileBuffer& file) {
        GeneratorSettings settings;
        Read(file, settings.instruments);
        Read(file, settings.percussion);
        return settings;
    }

private:
    static void Write(CFileWriter& file, const auto& generators) {
        const size_t count = std::min<size_t>(generators.size(), 65535);
        file.Number(int32_t(count));
        for (size_t i = 0; i < count; ++i)
            for (const int32_t field : generators[i]) file.Number(std::clamp(field, -32768, 32767));
    }

    static void Read(CFileBuffer& file, auto& generators) {
        for (int32_t left = uint16_t(file.Number()); left > 0 && file.Ok(); --left)
            for (int32_t& field : generators.emplace_back()) field = file.Number();
    }
};
