// Makes what a musician finds on the first start: styles of their sheets, songs of the tunes, loops, and instrument
// names.

#include <algorithm>
#include <cctype>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>
#include <set>

#include "BuildLoops.h"
#include "BuildSheet.h"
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

void WriteText(const std::filesystem::path& path, const std::string& text) { Write(path, {text.begin(), text.end()}); }

/// The General MIDI instruments as one bank.
std::string InstrumentNames() {
    constexpr std::string_view bank = "General MIDI";
    std::string text = ".Patch Names\n \n\n[" + std::string(bank) + "]\n";
    for (int32_t program = 0; program < 128; ++program)
        text.append(std::to_string(program)).append("=").append(ProgramName(program)).append("\n");
    return text + "\n.Instrument Definitions\n\nPatch[0]=" + std::string(bank) + "\n";
}

/// A file, or an error that names it.
template <class Body>
std::vector<uint8_t> Build(const std::string& name, Body body) {
    try {
        return body();
    } catch (const std::runtime_error& error) {
        throw std::runtime_error(name + ": " + error.what());
    }
}

/// Everything that the editions bring along, each file where the program looks for it. An edition that has other songs
/// than Tavrolo finds them in a folder of its name.
class Delivery {
public:
    Delivery(std::filesystem::path sources, std::filesystem::path target)
        : sources_(std::move(sources)), target_(std::move(target)) {}

    void Make() {
        RemoveOldFiles();
        MakeStyles();
        MakeInstruments();
        Write(target_ / "Files" / "midiloops.mid", BuildLoops(styles_)->WriteFile({.name = "Loops"}));
        MakeSongs();
        MakeSheets();
    }

private:
    /// Their sources may be gone.
    void RemoveOldFiles() const {
        const std::set<std::filesystem::path> kinds{".sty", ".mid", ".sng"};
        std::filesystem::create_directories(target_);
        for (const auto& entry : std::filesystem::recursive_directory_iterator(target_))
            if (kinds.contains(entry.path().extension())) std::filesystem::remove(entry.path());
    }

    void MakeStyles() {
        for (const StyleSheet& sheet : ReadStyleSheets(ReadText(sources_ / "styles.md"))) {
            const auto style = BuildStyle(sheet);
            styles_[sheet.name] = {style, sheet.swingUnit == 8 ? sheet.swing / 100.0 : 0.5, sheet.slowest,
                                   sheet.fastest};
            Write(target_ / "Styles" / (sheet.name + ".sty"), style->Write(sheet.name));
        }
    }

    void MakeInstruments() const {
        for (const char* file : {"gm.ins", "tavrolo.ins", "mirandol.ins"})
            WriteText(target_ / "Files" / file, InstrumentNames());
        WriteText(target_ / "Files" / "xg.ins", ReadText(sources_ / "xg.ins"));
    }

    /// The karaoke edition has its songs in lower case, with a playlist; that for chord sheets has a single one.
    void MakeSongs() const {
        const auto readTune = [&](const std::string& name) { return ReadText(sources_ / "tunes" / (name + ".abc")); };
        const std::set<std::string> forBands{"Battle Hymn of the Republic", "Medley"};
        const std::filesystem::path karaoke = target_ / "Lumirel" / "MIDI files";
        std::string playlist;
        for (std::string name : NamesIn("tunes")) {
            const auto file = Build(name, [&] {
                const Song song = ReadSong(readTune(name), readTune);
                return BuildSong(song, styles_)->WriteFile({.name = song.title, .type = 1});
            });
            Write(target_ / "MIDI files" / (name + ".mid"), file);
            if (name == "Greensleeves") Write(target_ / "Corvane" / "Songs" / (name + ".mid"), file);
            if (forBands.contains(name)) continue;
            std::transform(name.begin(), name.end(), name.begin(), [](uint8_t c) { return char(std::tolower(c)); });
            playlist += name + ".mid\n";
            Write(karaoke / (name + ".mid"), file);
        }
        WriteText(karaoke / "playlist.lst", playlist);
    }

    void MakeSheets() const {
        for (const std::string& name : NamesIn("songs")) {
            const std::string text = ReadText(sources_ / "songs" / (name + ".txt"));
            Write(target_ / "Songs" / (name + ".sng"), Build(name, [&] { return BuildSheet(text, styles_); }));
        }
    }

    std::set<std::string> NamesIn(const char* folder) const {
        std::set<std::string> names;
        for (const auto& entry : std::filesystem::directory_iterator(sources_ / folder))
            names.insert(entry.path().stem());
        return names;
    }

    const std::filesystem::path sources_, target_;
    StyleMap styles_;
};

}  // namespace

int main(int count, char** arguments) {
    if (count != 3) {
        std::cerr << "usage: make-content SOURCES TARGET\n";
        return 2;
    }
    try {
        Delivery(arguments[1], arguments[2]).Make();
    } catch (const std::exception& error) {
        std::cerr << error.what() << "\n";
        return 1;
    }
}
