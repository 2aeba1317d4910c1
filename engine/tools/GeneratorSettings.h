#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

#include "sequence/FileBuffer.h"
#include "tools/NoteGenerator.h"

/// The note and percussion generators as the configuration keeps them.
struct GeneratorSettings {
    std::vector<CInstrument> instruments;
    std::vector<CPercussion> percussion;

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
    template <class Generator>
    static void Write(CFileWriter& file, const std::vector<Generator>& generators) {
        const size_t count = std::min<size_t>(generators.size(), 65535);
        file.Number(int32_t(count));
        for (size_t i = 0; i < count; ++i)
            for (const int32_t* field : Generator::Fields(generators[i])) file.HeldNumber(*field);
    }

    template <class Generator>
    static void Read(CFileBuffer& file, std::vector<Generator>& generators) {
        for (int32_t left = uint16_t(file.Number()); left > 0 && file.Ok(); --left)
            for (int32_t* field : Generator::Fields(generators.emplace_back())) *field = file.Number();
    }
};
