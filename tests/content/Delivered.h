#pragma once

#include <filesystem>
#include <fstream>
#include <iterator>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "style/Style.h"

inline std::vector<uint8_t> ReadBytes(const std::filesystem::path& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), std::istreambuf_iterator<char>()};
}

/// The styles that the build has made.
inline const std::vector<std::pair<std::string, std::shared_ptr<CStyle>>>& Styles() {
    static const auto styles = [] {
        std::vector<std::pair<std::string, std::shared_ptr<CStyle>>> loaded;
        for (const auto& entry : std::filesystem::directory_iterator(CONTENT "Styles"))
            loaded.emplace_back(entry.path().stem(), CStyle::Read(ReadBytes(entry.path())));
        return loaded;
    }();
    return styles;
}
