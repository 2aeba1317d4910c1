#pragma once

#include <gtest/gtest.h>

#include <cstdio>
#include <string>

#include "ZephTest.h"

/// Calls a function that fills one text.
template <class Function, class... Arguments>
std::string TextOf(Function function, Arguments... arguments) {
    std::string text(1024, '\0');
    const int32_t length = function(arguments..., text.data(), int32_t(text.size()));
    EXPECT_LT(length, 1024);
    return text.substr(0, text.find('\0'));
}

/// The engine with an empty song in slot 0.
class Song : public testing::Test {
protected:
    Song() {
        ZephTestMidi(0, 0, 1);
        ObjectsInit(1);
        SmfInit(0);
    }
    ~Song() override {
        StartLog(nullptr);
        ObjectsClose();
    }

    static int32_t Add(int32_t ticks, int32_t status, int32_t value1 = 0, int32_t value2 = 0, const char* text = "") {
        return SmfAddEventNoPointer(0, ticks, status, value1, value2, 0, text);
    }
    static int32_t AddNote(const char* time, int32_t key) {
        int32_t id = SmfInsertEvent(0, 0, 1, 1, 0);
        SmfSetEventDB(0, id, key, 100, 0);
        SmfSetEventTicks(0, &id, time);
        SmfSetEventLength(0, id, "1");
        return id;
    }
    static std::string Undo() { return TextOf(SmfGetUndoDescription, 0); }
    static std::string Value1(int32_t id) { return TextOf(SmfGetEventValue1, 0, &id); }
    static std::string Value2(int32_t id) { return TextOf(SmfGetEventValue2, 0, id); }
    static std::string Time(int32_t id) { return TextOf(SmfGetEventTimeA, 0, id); }

    /// Every note with key, start and end, in time order.
    static std::string Notes() {
        std::string notes;
        for (int32_t id = 0; (id = SmfGetNextEventId(0, id)) >= 100;) {
            if (SmfGetEventStatus(0, id) < 144 || SmfGetEventStatus(0, id) >= 160) continue;
            const std::string length = TextOf(SmfGetEventNoteLengthA, 0, id);
            int32_t key = 0, quarters = 0, ticks = 0, numerator = 0, denominator = 0, quarter = 0;
            SmfGetEventDB(0, &id, &key, nullptr, nullptr);
            SmfGetTimesig(0, &numerator, &denominator, &quarter);
            std::sscanf(length.c_str(), "%d:%d", &quarters, &ticks);
            const int32_t start = SmfGetEventTicks(0, id);
            notes += std::to_string(key) + " " + std::to_string(start) + "-" +
                     std::to_string(start + quarters * quarter + ticks) + ", ";
        }
        return notes;
    }

    /// All events in a line each.
    static std::string Contents() {
        std::string lines;
        for (int32_t id = 0, ticks, status, value1, value2, value3;;) {
            SmfGetNextEvent(0, &id, &ticks, &status, &value1, &value2, &value3);
            if (id < 100) return lines;
            for (const int32_t value : {id, ticks, status, value1, value2, value3})
                lines += std::to_string(value) + ' ';
            lines += Value1(id) + '\n';
        }
    }
};
