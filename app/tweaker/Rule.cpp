#include "tweaker/Rule.h"

#include "shared/engine/Engine.h"

std::optional<TweakerRule> TweakerRule::Read(int32_t number) {
    TweakerRule rule;
    Engine(TweakerGetRule)(&number, &rule.deleted, &rule.kind, &rule.channel, &rule.patch, &rule.bankMsb, &rule.bankLsb,
                           &rule.newChannel, &rule.newPatch, &rule.newBankMsb, &rule.newBankLsb, &rule.lowKey,
                           &rule.highKey, &rule.outsideAction);
    return number == none ? std::nullopt : std::optional(rule);
}

void TweakerRule::Store(int32_t number) const {
    Engine(TweakerSetRule)(number, deleted, kind, channel, patch, bankMsb, bankLsb, newChannel, newPatch, newBankMsb,
                           newBankLsb, lowKey, highKey, outsideAction);
}
