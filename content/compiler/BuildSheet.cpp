#include "BuildSheet.h"

#include <algorithm>
#include <sstream>
#include <stdexcept>

#include "chords/Chord.h"
#include "sequence/FileBuffer.h"

namespace content {

namespace {

/// A chord line has bars between "|", chords between "," and variations in braces.
void Check(std::string line) {
    std::replace(line.begin(), line.end(), '|', ',');
    std::istringstream slots(line.substr(1));
    for (std::string slot; std::getline(slots, slot, ',');) {
        const std::string_view chord = Trimmed(std::string_view(slot).substr(slot.find('}') + 1));
        if (!chord.empty() && CChord::Read(chord).Name() != chord)
            throw std::runtime_error("no chord: " + std::string(chord) + "\n  " + line);
    }
}

}  // namespace

std::vector<uint8_t> BuildSheet(std::string_view text, const StyleMap& styles) {
    std::istringstream lines{std::string(text)};
    std::string word, style, sheet;
    int32_t tempo = 0;
    lines >> word >> style >> word >> tempo >> std::ws;
    StyleFor(styles, style, tempo);
    for (std::string line; std::getline(lines, line); sheet += line + '\r')
        if (line.starts_with('.')) Check(line);

    enum { version = 2, records = 4, stylePath = 1, tempoValue = 2, songText = 3, songType = 21, structured = 0 };
    constexpr std::string_view magic = "CRV songfile";
    CFileWriter file;
    for (const char c : magic) file.Byte(uint8_t(c));
    for (const int32_t number : {version, records, stylePath}) file.Number(number);
    file.Text(style + ".sty");
    for (const int32_t number : {int32_t(tempoValue), tempo, int32_t(songText)}) file.Number(number);
    file.Text(sheet);
    for (const int32_t number : {songType, structured}) file.Number(number);
    return file.Take();
}

}  // namespace content
