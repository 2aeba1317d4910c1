#include "sequence/SongData.h"

#include <algorithm>
#include <array>
#include <charconv>

#include "chords/Chord.h"

namespace {

constexpr std::string_view prefix = "ZS:";

// by status, from PseudoEventStatus::Chord down
constexpr std::array<std::string_view, 10> words{"chord",  "style",    "part",      "voice", "channelvoice",
                                                 "melody", "position", "directive", "text",  "generator"};

/// Takes a number and the comma behind it off the text.
bool TakeNumber(std::string_view& text, int32_t& number) {
    const auto read = std::from_chars(text.data(), text.data() + text.size(), number);
    const auto length = size_t(read.ptr - text.data());
    if (read.ec != std::errc{} || length == text.size() || text[length] != ',') return false;
    text.remove_prefix(length + 1);
    return true;
}

// A root as keyboards write it: accidental in the high half, 3 for none, and letter in the low one, C to B.
constexpr std::array<uint8_t, 12> xfRoots{0x31, 0x41, 0x32, 0x23, 0x33, 0x34, 0x44, 0x35, 0x26, 0x36, 0x27, 0x37};
constexpr uint8_t xfNone = 0x7F;
constexpr int32_t xfNoChord = 34;

int32_t ReadXfRoot(uint8_t byte) {
    static constexpr int32_t letters[] = {0, 2, 4, 5, 7, 9, 11};
    const int32_t accidental = byte >> 4, letter = byte & 15;
    if (accidental > 6 || letter < 1 || letter > 7) return -1;
    return (letters[letter - 1] + accidental - 3 + 12) % 12;
}

}  // namespace

std::string SongDataText(const CMidiEvent& event, std::string_view text) {
    const int32_t word = PseudoEventStatus::Chord - event.status;
    if (word < 0 || word >= int32_t(words.size())) return {};
    std::string result{prefix};
    result += words[size_t(word)];
    for (const int32_t value : {event.value1, event.value2, event.value3}) result += ',' + std::to_string(value);
    result += ',';
    if (event.status == PseudoEventStatus::Chord)
        return result + CChord{event.value1, event.value2, event.value3}.Name();
    return result.append(text);
}

std::optional<SongDataEvent> ReadSongData(std::string_view text) {
    if (!text.starts_with(prefix)) return {};
    text.remove_prefix(prefix.size());
    const size_t comma = text.find(',');
    const auto word = std::find(words.begin(), words.end(), text.substr(0, comma));
    if (comma == text.npos || word == words.end()) return {};
    text.remove_prefix(comma + 1);
    SongDataEvent event{.status = int16_t(PseudoEventStatus::Chord - (word - words.begin()))};
    if (!TakeNumber(text, event.value1) || !TakeNumber(text, event.value2) || !TakeNumber(text, event.value3))
        return {};
    if (event.status != PseudoEventStatus::Chord) event.text = text;
    return event;
}

std::string XfChord(const CMidiEvent& event) {
    std::string bytes{0x43, 0x7B, 0x01};
    const auto root = [](int32_t value) { return char(value < 0 || value > 11 ? xfNone : xfRoots[size_t(value)]); };
    const bool chord = root(event.value1) != char(xfNone);
    bytes += chord ? root(event.value1) : char(xfRoots[0]);
    bytes += char(chord ? std::clamp(event.value2, 0, CChord::types - 1) : xfNoChord);
    bytes += chord ? root(event.value3) : char(xfNone);
    return bytes + char(xfNone);
}

std::optional<SongDataEvent> ReadXfChord(std::span<const uint8_t> bytes) {
    if (bytes.size() < 4 || bytes[0] != 0x43 || bytes[1] != 0x7B || bytes[2] != 0x01) return {};
    const auto at = [&](size_t i, uint8_t missing) { return i < bytes.size() ? bytes[i] : missing; };
    const int32_t root = ReadXfRoot(bytes[3]), type = at(4, 0), bass = ReadXfRoot(at(5, xfNone));
    if (type == xfNoChord) return SongDataEvent{PseudoEventStatus::Chord, -1, 0, -1, {}};
    if (root < 0 || type > xfNoChord) return {};
    const bool ownBass = bass != root || at(6, xfNone) != type;
    return SongDataEvent{PseudoEventStatus::Chord, root, type, ownBass ? bass : -1, {}};
}

std::string HexText(std::span<const uint8_t> bytes) {
    static constexpr char digits[] = "0123456789ABCDEF";
    std::string text(bytes.size() * 3, ' ');
    for (size_t i = 0; i < bytes.size(); ++i) {
        text[3 * i] = digits[bytes[i] >> 4];
        text[3 * i + 1] = digits[bytes[i] & 15];
    }
    return text;
}

std::string HexBytes(std::string_view text) {
    std::string bytes;
    int32_t digits = 0;
    for (const char c : text) {
        if (c == ' ') continue;
        const int32_t digit = c >= '0' && c <= '9'   ? c - '0'
                              : c >= 'A' && c <= 'F' ? c - 'A' + 10
                              : c >= 'a' && c <= 'f' ? c - 'a' + 10
                                                     : 0;
        if (digits++ % 2) {
            bytes.back() = char(bytes.back() | digit);
        } else {
            bytes += char(digit << 4);
        }
    }
    return bytes;
}
