#include "sequence/EventNames.h"

#include <algorithm>
#include <array>
#include <cctype>
#include <cstdio>

#include "zephnumbers.h"

namespace {

constexpr std::array<std::string_view, 128> programNames{
    "Acoustic Grand Piano",
    "Bright Acoustic Piano",
    "Electric Grand Piano",
    "Honky-tonk Piano",
    "Electric Piano 1",
    "Electric Piano 2",
    "Harpsichord",
    "Clavi",
    "Celesta",
    "Glockenspiel",
    "Music Box",
    "Vibraphone",
    "Marimba",
    "Xylophone",
    "Tubular Bells",
    "Dulcimer",
    "Drawbar Organ",
    "Percussive Organ",
    "Rock Organ",
    "Church Organ",
    "Reed Organ",
    "Accordion",
    "Harmonica",
    "Tango Accordion",
    "Acoustic Guitar (nylon)",
    "Acoustic Guitar (steel)",
    "Electric Guitar (jazz)",
    "Electric Guitar (clean)",
    "Electric Guitar (muted)",
    "Overdriven Guitar",
    "Distortion Guitar",
    "Guitar Harmonics",
    "Acoustic Bass",
    "Electric Bass (finger)",
    "Electric Bass (pick)",
    "Fretless Bass",
    "Slap Bass 1",
    "Slap Bass 2",
    "Synth Bass 1",
    "Synth Bass 2",
    "Violin",
    "Viola",
    "Cello",
    "Contrabass",
    "Tremolo Strings",
    "Pizzicato Strings",
    "Orchestral Harp",
    "Timpani",
    "String Ensemble 1",
    "String Ensemble 2",
    "Synth Strings 1",
    "Synth Strings 2",
    "Choir Aahs",
    "Voice Oohs",
    "Synth Voice",
    "Orchestra Hit",
    "Trumpet",
    "Trombone",
    "Tuba",
    "Muted Trumpet",
    "French Horn",
    "Brass Section",
    "Synth Brass 1",
    "Synth Brass 2",
    "Soprano Sax",
    "Alto Sax",
    "Tenor Sax",
    "Baritone Sax",
    "Oboe",
    "English Horn",
    "Bassoon",
    "Clarinet",
    "Piccolo",
    "Flute",
    "Recorder",
    "Pan Flute",
    "Blown Bottle",
    "Shakuhachi",
    "Whistle",
    "Ocarina",
    "Lead 1 (square)",
    "Lead 2 (sawtooth)",
    "Lead 3 (calliope)",
    "Lead 4 (chiff)",
    "Lead 5 (charang)",
    "Lead 6 (voice)",
    "Lead 7 (fifths)",
    "Lead 8 (bass + lead)",
    "Pad 1 (new age)",
    "Pad 2 (warm)",
    "Pad 3 (polysynth)",
    "Pad 4 (choir)",
    "Pad 5 (bowed)",
    "Pad 6 (metallic)",
    "Pad 7 (halo)",
    "Pad 8 (sweep)",
    "FX 1 (rain)",
    "FX 2 (soundtrack)",
    "FX 3 (crystal)",
    "FX 4 (atmosphere)",
    "FX 5 (brightness)",
    "FX 6 (goblins)",
    "FX 7 (echoes)",
    "FX 8 (sci-fi)",
    "Sitar",
    "Banjo",
    "Shamisen",
    "Koto",
    "Kalimba",
    "Bag Pipe",
    "Fiddle",
    "Shanai",
    "Tinkle Bell",
    "Agogo",
    "Steel Drums",
    "Woodblock",
    "Taiko Drum",
    "Melodic Tom",
    "Synth Drum",
    "Reverse Cymbal",
    "Guitar Fret Noise",
    "Breath Noise",
    "Seashore",
    "Bird Tweet",
    "Telephone Ring",
    "Helicopter",
    "Applause",
    "Gunshot",
};

constexpr std::string_view partNames[] = {
    "Main A",     "Main B",  "Main C",  "Main D",  "Fill In AA", "Fill In BB", "Fill In CC", "Fill In DD", "Fill In AB",
    "Fill In BA", "Intro A", "Intro B", "Intro C", "Ending A",   "Ending B",   "Ending C",   "Break AA",   "Break BB",
};

bool SameLetters(std::string_view a, std::string_view b) {
    const auto same = [](char x, char y) { return std::tolower(uint8_t(x)) == std::tolower(uint8_t(y)); };
    return std::equal(a.begin(), a.end(), b.begin(), b.end(), same);
}

}  // namespace

std::string_view EventKindName(int32_t status) {
    static constexpr std::string_view channelKinds[] = {
        "Note", "Note", "Key Aftertouch", "Controller", "Patch", "Channel AfterTouch", "Pitch Wheel"};
    static constexpr std::string_view songData[] = {"System Exclusive", "Chord",         "Style",    "Style Variation",
                                                    "Multi Voice",      "Channel Voice", "Melody",   "Song Position",
                                                    "Song Directive",   "Text",          "Generator"};
    static constexpr std::string_view texts[] = {"Text",   "Copyright", "Track Name", "Instrument Name",
                                                 "Lyrics", "Marker"};
    if (IsChannelMessage(status)) return channelKinds[(status - MidiStatus::NoteOff) / 16];
    if (status < 0 && status >= PseudoEventStatus::NoteGenerator) return songData[-status - 1];
    if (status >= MetaType::Text && status <= MetaType::Marker) return texts[status - MetaType::Text];
    if (status == MetaType::Tempo) return "Tempo";
    if (status == MetaType::TimeSignature) return "Timesignature";
    return "Meta";
}

std::string_view ProgramName(int32_t program) {
    return program < 0 || program > 127 ? std::string_view{} : programNames[size_t(program)];
}

std::string NumberedProgramName(int32_t program) {
    if (program < 0 || program > 127) return {};
    std::string number = std::to_string(program);
    number.insert(0, 3 - number.size(), '0');
    return number + "-" + std::string(ProgramName(program));
}

std::string_view PartName(std::string_view text) {
    const auto found = std::find_if(std::begin(partNames), std::end(partNames),
                                    [&](std::string_view name) { return SameLetters(name, text); });
    return found == std::end(partNames) ? "none" : *found;
}

std::string NoteLengthText(int32_t ticks, int32_t ticksPerQuarter) {
    char text[30];
    std::snprintf(text, sizeof text, "%d:%04d ", ticks / ticksPerQuarter, ticks % ticksPerQuarter);
    return text;
}
