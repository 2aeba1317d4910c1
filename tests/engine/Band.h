#pragma once

#include <gtest/gtest.h>

#include "Sent.h"
#include "interface/ZephSeq.h"

constexpr CChord cMajor{0, 0, -1}, aMinor{9, 8, -1}, gSeven{7, 19, -1};

/// A style in 4/4 at 120 beats a minute. Each part has a drum of its own on every beat, a bass note on every first one
/// and a chord that lasts a bar.
inline std::shared_ptr<CStyle> TestStyle(int32_t tempo = 120, int32_t firstDrum = 36) {
    static constexpr struct {
        const char* name;
        int32_t bars;
    } parts[] = {{"Main A", 2},     {"Main B", 1},     {"Main C", 1},  {"Fill In AA", 1},
                 {"Fill In BB", 1}, {"Fill In AB", 1}, {"Intro A", 2}, {"Ending A", 1}};
    auto style = std::make_shared<CStyle>();
    style->SetTempo(tempo);
    const auto note = [&](int32_t tick, int32_t length, int32_t track, int32_t key) {
        style->AddNote({.ticks = tick, .value1 = key, .value2 = 80, .status = int16_t(144 + track)}, tick + length);
    };
    int32_t start = style->BarStart(2), drum = firstDrum;
    for (const auto& [name, bars] : parts) {
        style->Add({.ticks = start, .status = 6}, name);
        for (int32_t bar = 0; bar < bars; ++bar, start += 1920) {
            for (int32_t beat = 0; beat < 4; ++beat) note(start + beat * 480, 100, 9, drum);
            note(start, 450, 10, 36);
            for (const int32_t key : {48, 52, 55}) note(start, 1900, 12, key);
        }
        ++drum;
    }
    style->Add({.ticks = start - 1, .status = 1}, "end");
    style->Finish();
    for (int32_t part = 0; part < int32_t(style->Parts().size()); ++part)
        for (const int32_t track : {9, 10, 12}) style->SetTrack(part, track, CStyleTrack::Default(track));
    return style;
}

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
