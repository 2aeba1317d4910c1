#include "Fuzz.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <random>
#include <vector>

namespace {

using Bytes = std::vector<uint8_t>;
constexpr auto fuzzingTime = std::chrono::seconds(2);

/// One to eight faults as broken disks, bad programs and ill will make them.
Bytes Damaged(Bytes bytes, std::mt19937& random) {
    static constexpr uint8_t telling[] = {0, 1, 0x7F, 0x80, 0xFF, 0xF0, 0xF7, 0x2F};
    for (size_t faults = 1 + random() % 8; faults && !bytes.empty(); --faults) {
        const auto at = bytes.begin() + int32_t(random() % bytes.size());
        const auto length = std::min<int64_t>(int64_t(random() % 16), bytes.end() - at);
        switch (random() % 6) {
            case 0:
                *at = uint8_t(random());
                break;
            case 1:
                *at = telling[random() % std::size(telling)];
                break;
            case 2:
                *at ^= uint8_t(1 << random() % 8);
                break;
            case 3:
                bytes.erase(at, at + length);
                break;
            case 4: {
                const Bytes again(at, at + length);
                bytes.insert(at, again.begin(), again.end());
                break;
            }
            default:
                if (random() % 4 == 0) bytes.erase(at, bytes.end());
        }
    }
    return bytes;
}

}  // namespace

void Fuzz(const std::string& folder, const std::function<void(std::span<const uint8_t>)>& read) {
    const auto fuzzed = std::filesystem::path(testing::internal::GetArgvs()[0]).parent_path() / ("fuzzed-" + folder);
    const auto hand = [&](const Bytes& bytes) {
        std::ofstream(fuzzed, std::ios::binary)
            .write(reinterpret_cast<const char*>(bytes.data()), int64_t(bytes.size()));
        read(bytes);
        return !testing::Test::HasFailure();
    };
    std::vector<Bytes> files;
    for (const auto& entry : std::filesystem::directory_iterator(TEST_DATA + folder)) {
        std::ifstream file(entry.path(), std::ios::binary);
        files.emplace_back(std::istreambuf_iterator<char>(file), std::istreambuf_iterator<char>());
        if (!hand(files.back())) return;
    }
    ASSERT_FALSE(files.empty());
    std::mt19937 random(std::random_device{}());
    const auto end = std::chrono::steady_clock::now() + fuzzingTime;
    while (std::chrono::steady_clock::now() < end)
        if (!hand(Damaged(files[random() % files.size()], random))) return;
}
