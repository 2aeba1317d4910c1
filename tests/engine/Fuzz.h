#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <string>

/// Hands a reader the files of a folder of tests/data, first as they are, then for some seconds damaged at random. What
/// it is reading stands in the file "fuzzed-" + folder beside the tests: after a crash or a failure, keep it in that
/// folder.
void Fuzz(const std::string& folder, const std::function<void(std::span<const uint8_t>)>& read);
