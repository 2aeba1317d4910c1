// Makes what a musician finds on the first start: styles of their sheets, songs of the tunes, and instrument names.

#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>
#include <map>

#include "BuildSong.h"
#include "BuildStyle.h"
#include "sequence/EventNames.h"

using namespace content;

namespace {

std::string ReadText(const std::filesystem::path& path) {
    std::ifstream file(path, std::ios::binary);
    if (!file) throw std::runtime_error("can't read " + path.string());
    return {std::istreambuf_iterator<char>(file), std::istreambuf_iterator<char>()};
}

void Write(const std::filesystem::path& path, const std::vector<uint8_t>& bytes) {
    std::filesystem::create_directories(path.parent_path());
    std::ofstream file(path, std::ios::binary);
    file.write(reinterpret_cast<const char*>(bytes.data()), std::streamsize(bytes.size()));
    if (!file.flush()) throw std::runtime_error("can't write " + path.string());
}

/// The General MIDI instruments as one bank.
std::string InstrumentNames() {
    constexpr std::string_view bank = "General MIDI";
    std::string text = ".Patch Names\n \n\n[" + std::string(bank) + "]\n";
    for (int32_t program = 0; program < 128; ++program)
        text.append(std::to_string(program)).append("=").append(ProgramName(program)).append("\n");
    return text + "\n.Instrument Definitions\n\nPatch[0]=" + std::string(bank) + "\n";
}

}  // namespace

int main(int count, char** arguments) {
    if (count != 3) {
        std::cerr << "usage: make-content SOURCES TARGET\n";
        return 2;
    }
    const std::filesystem::path sources = arguments[1], target = arguments[2];
    try {
        StyleMap styles;
        for (const StyleSheet& sheet : ReadStyleSheets(ReadText(sources / "styles.md"))) {
            const auto style = BuildStyle(sheet);
            styles[sheet.name] = {style, sheet.swingUnit == 8 ? sheet.swing / 100.0 : 0.5};
            Write(target / "Styles" / (sheet.name + ".sty"), style->Write(sheet.name));
        }
        const auto readTune = [&](const std::string& name) { return ReadText(sources / "tunes" / (name + ".abc")); };
        for (const auto& entry : std::filesystem::directory_iterator(sources / "tunes")) {
            const std::string name = entry.path().stem();
            const Song song = ReadSong(readTune(name), readTune);
            Write(target / "MIDI files" / (name + ".mid"),
                  BuildSong(song, styles)->WriteFile({.name = song.title, .type = 1}));
        }
        const std::string names = InstrumentNames();
        for (const char* file : {"gm.ins", "tavrolo.ins"}) Write(target / "Files" / file, {names.begin(), names.end()});
    } catch (const std::exception& error) {
        std::cerr << error.what() << "\n";
        return 1;
    }
}
