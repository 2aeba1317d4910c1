#pragma once

#include <cstdint>
#include <optional>

/// A copy of what one rule of the tweaker's scheme selects and makes of it, without its tables.
struct TweakerRule {
    enum Kind : int32_t { NoKind, ByChannel, ByInstrument };
    static constexpr int32_t none = -1;  // in place of a rule's number; the engine does nothing with it

    int32_t deleted = 0;
    int32_t kind = NoKind, channel = 0;
    int32_t patch = -1, bankMsb = -1, bankLsb = -1;                            // -1 any
    int32_t newChannel = -1, newPatch = -1, newBankMsb = -1, newBankLsb = -1;  // -1 as it is
    int32_t lowKey = 0, highKey = 0, outsideAction = 0;

    /// Nothing behind the last rule.
    static std::optional<TweakerRule> Read(int32_t number);
    void Store(int32_t number) const;
};
