// Makes what a musician finds on the first start: style files of the style sheets.

#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>

#include "BuildStyle.h"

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

}  // namespace

int main(int count, char** arguments) {
    if (count != 3) {
        std::cerr << "usage: make-content SOURCES TARGET\n";
        return 2;
    }
    const std::filesystem::path sources = arguments[1], target = arguments[2];
    try {
        for (const StyleSheet& sheet : ReadStyleSheets(ReadText(sources / "styles.md")))
            Write(target / "Styles" / (sheet.name + ".sty"), BuildStyle(sheet)->Write(sheet.name));
    } catch (const std::exception& error) {
        std::cerr << error.what() << "\n";
        return 1;
    }
}
