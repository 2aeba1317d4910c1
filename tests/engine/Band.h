#pragma once

#include <gtest/gtest.h>

#include "Sent.h"
#include "TestStyle.h"
#include "interface/ZephSeq.h"

constexpr CChord cMajor{0, 0, -1}, aMinor{9, 8, -1}, gSeven{7, 19, -1};

/// The engine with that style in live slot 0 and the live window in front. A bar lasts two seconds.
struct Band : testing::Test {
    Band() {
        ZephTestMidi(1, 1, 1);
        ObjectsInit(1);
        MidiPortSetMidiInOpen(0, 1);
        SetWindow(4);
        Load(0, TestStyle(), "/styles/Test.sty");
        TakeSent();
    }
    ~Band() override { ObjectsClose(); }

    static void Load(int32_t slot, std::shared_ptr<CStyle> style, const char* path) {
        zephSeq->styles[size_t(slot)] = std::move(style);
        zephSeq->live.StyleLoaded(slot, path);
    }
    static void Wait(int32_t milliseconds) { ZephTestAdvance(milliseconds * 1000); }
    static void Function(int32_t function) { LiveDoFunction(function); }
    static void Chord(const CChord& chord) { LiveSetChord(chord.root, chord.type, chord.bass); }

    /// A key of the MIDI keyboard; velocity 0 lets it go.
    static void Key(int32_t key, int32_t velocity = 80, int32_t channel = 0) { Midi(0x90 + channel, key, velocity); }
    static void Midi(int32_t status, int32_t data1, int32_t data2) {
        const uint8_t message[] = {uint8_t(status), uint8_t(data1), uint8_t(data2)};
        ZephTestReceive(0, message, (status & 0xF0) == 0xC0 ? 2 : 3);
    }

    /// The parts whose drums were heard, a letter a beat: A to C Main, a b c the fills AA, BB and AB, I intro, E
    /// ending.
    static std::string Beats() {
        std::string beats;
        for (const SentMessage& message : TakeSent())
            if (message.bytes.starts_with("99 "))
                beats += "ABCabcIE"[std::stoi(message.bytes.substr(3, 2), nullptr, 16) - 36];
        return beats;
    }

    /// Keys of a channel as they begin and end: "+60 -60".
    static std::string Notes(int32_t channel) {
        std::string notes;
        for (const SentMessage& message : TakeSent()) {
            const int32_t status = std::stoi(message.bytes.substr(0, 2), nullptr, 16);
            if ((status & 15) != channel || status >= 0xA0) continue;
            if (!notes.empty()) notes += ' ';
            notes += (status >= 0x90 ? "+" : "-") + std::to_string(std::stoi(message.bytes.substr(3, 2), nullptr, 16));
        }
        return notes;
    }
};
