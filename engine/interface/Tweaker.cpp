#include "tools/Tweaker.h"

#include <algorithm>

#include "interface/Export.h"
#include "zephnumbers.h"

namespace {

std::span<const uint8_t> Bytes(const uint8_t* data, int32_t size) {
    return {data, data ? size_t(std::max(size, 0)) : 0};
}

/// Runs the body on a rule. The answer is 0 for one that the scheme doesn't hold.
template <class Body>
auto EditRule(const char* name, int32_t rule, Body body) noexcept {
    return Export(name, [&](CZephSeq& engine) {
        auto& rules = engine.tweaker.rules;
        const bool exists = rule >= 0 && size_t(rule) < rules.size();
        return exists ? body(rules[size_t(rule)]) : decltype(body(rules[0]))();
    });
}

/// The same for an entry of one of its tables.
template <class Entries, class Body>
void EditEntry(Entries& entries, int32_t index, Body body) {
    if (index >= 0 && size_t(index) < entries.size()) body(entries[size_t(index)]);
}

int32_t Keep(std::vector<uint8_t> image) {
    zephSeq->image = std::move(image);
    return int32_t(zephSeq->image.size());
}

}  // namespace

// Scheme

void TweakerInit(void) {
    Export("TweakerInit", [](CZephSeq& engine) { engine.tweaker = {}; });
}

int32_t TweakerGetComment(char* text, int32_t textSize) {
    return Export("TweakerGetComment",
                  [&](const CZephSeq& engine) { return CopyText(engine.tweaker.comment, text, textSize); });
}

void TweakerSetComment(const char* text) {
    Export("TweakerSetComment", [&](CZephSeq& engine) { engine.tweaker.comment = View(text); });
}

int32_t TweakerGetSysexFilter(int32_t filter, char* text, int32_t textSize) {
    return Export("TweakerGetSysexFilter", [&](const CZephSeq& engine) {
        const auto& filters = engine.tweaker.filters;
        const bool exists = filter >= 0 && size_t(filter) < filters.size();
        return CopyText(exists ? std::string_view(filters[size_t(filter)]) : "", text, textSize);
    });
}

void TweakerSetSysexFilter(int32_t filter, const char* text) {
    Export("TweakerSetSysexFilter", [&](CZephSeq& engine) {
        if (filter >= 0 && size_t(filter) < engine.tweaker.filters.size())
            engine.tweaker.SetFilter(size_t(filter), View(text));
    });
}

int32_t TweakerConvert(int32_t slot) {
    return EditSlot("TweakerConvert", slot, [&](CMidiSequence& sequence) {
        if (!SequenceSlot::IsStyle(slot)) sequence.SaveCopy("Tweak");
        zephSeq->tweaker.Convert(sequence);
        if (CStyle* style = zephSeq->EditStyle(slot - SequenceSlot::FirstStyle)) style->Finish();
        return 1;
    });
}

// Rules

int32_t TweakerAddRule(void) {
    return Export("TweakerAddRule", [](CZephSeq& engine) {
        engine.tweaker.rules.emplace_back();
        return int32_t(engine.tweaker.rules.size()) - 1;
    });
}

void TweakerDeleteRule(int32_t rule) {
    EditRule("TweakerDeleteRule", rule, [](CTweakerChannelRule& edited) { edited.deleted = true; });
}

void TweakerInitRule(int32_t rule) {
    EditRule("TweakerInitRule", rule, [](CTweakerChannelRule& edited) { edited = {}; });
}

void TweakerGetRule(int32_t* rule, int32_t* deleted, int32_t* kind, int32_t* channel, int32_t* patch, int32_t* bankMsb,
                    int32_t* bankLsb, int32_t* newChannel, int32_t* newPatch, int32_t* newBankMsb, int32_t* newBankLsb,
                    int32_t* lowKey, int32_t* highKey, int32_t* outsideAction) {
    if (!rule) return;
    const bool found = EditRule("TweakerGetRule", *rule, [&](const CTweakerChannelRule& read) {
        PutFields(read, kind, channel, patch, bankMsb, bankLsb, newChannel, newPatch, newBankMsb, newBankLsb, lowKey,
                  highKey, outsideAction);
        Put(deleted, read.deleted);
        return true;
    });
    if (!found) *rule = -1;
}

void TweakerSetRule(int32_t rule, int32_t deleted, int32_t kind, int32_t channel, int32_t patch, int32_t bankMsb,
                    int32_t bankLsb, int32_t newChannel, int32_t newPatch, int32_t newBankMsb, int32_t newBankLsb,
                    int32_t lowKey, int32_t highKey, int32_t outsideAction) {
    EditRule("TweakerSetRule", rule, [&](CTweakerChannelRule& edited) {
        const std::array values{kind,     channel,    patch,      bankMsb, bankLsb, newChannel,
                                newPatch, newBankMsb, newBankLsb, lowKey,  highKey, outsideAction};
        const auto fields = CTweakerChannelRule::Fields(edited);
        for (size_t i = 0; i < fields.size(); ++i) *fields[i] = values[i];
        edited.deleted = deleted != 0;
    });
}

// Tables

void TweakerGetNote(int32_t rule, int32_t note, int32_t* deleted, int32_t* newPitch, int32_t* velocityIncrease) {
    EditRule("TweakerGetNote", rule, [&](const CTweakerChannelRule& read) {
        EditEntry(read.notes.entries, note, [&](const NoteTable::Entry& entry) {
            Put(deleted, entry.remove);
            Put(newPitch, entry.note);
            Put(velocityIncrease, entry.velocity);
        });
    });
}

void TweakerSetNote(int32_t rule, int32_t note, int32_t deleted, int32_t newPitch, int32_t velocityIncrease) {
    EditRule("TweakerSetNote", rule, [&](CTweakerChannelRule& edited) {
        EditEntry(edited.notes.entries, note, [&](NoteTable::Entry& entry) {
            entry = {newPitch, velocityIncrease, deleted != 0};
        });
    });
}

void TweakerGetCtrl(int32_t rule, int32_t controller, int32_t* deleted, int32_t* valueIncrease) {
    EditRule("TweakerGetCtrl", rule, [&](const CTweakerChannelRule& read) {
        EditEntry(read.controllers.entries, controller, [&](const ControllerTable::Entry& entry) {
            Put(deleted, entry.remove);
            Put(valueIncrease, entry.value);
        });
    });
}

void TweakerSetCtrl(int32_t rule, int32_t controller, int32_t deleted, int32_t valueIncrease) {
    EditRule("TweakerSetCtrl", rule, [&](CTweakerChannelRule& edited) {
        EditEntry(edited.controllers.entries, controller, [&](ControllerTable::Entry& entry) {
            entry = {valueIncrease, deleted != 0};
        });
    });
}

void TweakerInitNotes(int32_t rule) {
    EditRule("TweakerInitNotes", rule, [](CTweakerChannelRule& edited) { edited.notes = {}; });
}

void TweakerInitCtrls(int32_t rule) {
    EditRule("TweakerInitCtrls", rule, [](CTweakerChannelRule& edited) { edited.controllers = {}; });
}

// Files

int32_t TweakerLoadScheme(const uint8_t* data, int32_t size) {
    return Export("TweakerLoadScheme", [&](CZephSeq& engine) {
        auto scheme = CTweaker::Read(Bytes(data, size));
        if (scheme) engine.tweaker = std::move(*scheme);
        return int32_t{scheme.has_value()};
    });
}

int32_t TweakerLoadNct(int32_t rule, const uint8_t* data, int32_t size) {
    return EditRule("TweakerLoadNct", rule,
                    [&](CTweakerChannelRule& edited) { return int32_t{ReadTable(Bytes(data, size), edited.notes)}; });
}

int32_t TweakerLoadCct(int32_t rule, const uint8_t* data, int32_t size) {
    return EditRule("TweakerLoadCct", rule, [&](CTweakerChannelRule& edited) {
        return int32_t{ReadTable(Bytes(data, size), edited.controllers)};
    });
}

int32_t TweakerSaveSchemePrepare(void) {
    return Export("TweakerSaveSchemePrepare", [](const CZephSeq& engine) { return Keep(engine.tweaker.Write()); });
}

int32_t TweakerSaveNctPrepare(int32_t rule) {
    return Export("TweakerSaveNctPrepare", [&](CZephSeq& engine) {
        engine.image.clear();
        return EditRule("TweakerSaveNctPrepare", rule,
                        [](const CTweakerChannelRule& saved) { return Keep(WriteTable(saved.notes)); });
    });
}

int32_t TweakerSaveCctPrepare(int32_t rule) {
    return Export("TweakerSaveCctPrepare", [&](CZephSeq& engine) {
        engine.image.clear();
        return EditRule("TweakerSaveCctPrepare", rule,
                        [](const CTweakerChannelRule& saved) { return Keep(WriteTable(saved.controllers)); });
    });
}
