#include "chords/Chord.h"

#include <algorithm>
#include <array>
#include <cctype>
#include <charconv>
#include <utility>

namespace {

struct KnownType {
    std::string_view text;
    std::array<int8_t, 5> tones;
    uint8_t count;
};

constexpr std::array<KnownType, CChord::types> chordTypes{{
    {"", {0, 4, 7}, 3},
    {"6", {0, 4, 7, 9}, 4},
    {"Maj7", {0, 4, 7, 11}, 4},
    {"Maj7(#11)", {0, 4, 7, 11, 18}, 5},
    {"add(9)", {0, 4, 7, 14}, 4},
    {"Maj7(9)", {0, 4, 7, 11, 14}, 5},
    {"6(9)", {0, 4, 7, 9, 14}, 5},
    {"aug", {0, 4, 8}, 3},
    {"m", {0, 3, 7}, 3},
    {"m6", {0, 3, 7, 9}, 4},
    {"m7", {0, 3, 7, 10}, 4},
    {"m7b5", {0, 3, 6, 10}, 4},
    {"madd(9)", {0, 3, 7, 14}, 4},
    {"m7(9)", {0, 3, 7, 10, 14}, 5},
    {"m7(11)", {0, 3, 7, 10, 17}, 5},
    {"mMaj7", {0, 3, 7, 11}, 4},
    {"mMaj7(9)", {0, 3, 7, 11, 14}, 5},
    {"dim", {0, 3, 6}, 3},
    {"dim7", {0, 3, 6, 9}, 4},
    {"7", {0, 4, 7, 10}, 4},
    {"7sus4", {0, 5, 7, 10}, 4},
    {"7b5", {0, 4, 6, 10}, 4},
    {"7(9)", {0, 4, 7, 10, 14}, 5},
    {"7(#11)", {0, 4, 7, 10, 18}, 5},
    {"7(13)", {0, 4, 7, 10, 21}, 5},
    {"7(b9)", {0, 4, 7, 10, 13}, 5},
    {"7(b13)", {0, 4, 7, 10, 20}, 5},
    {"7(#9)", {0, 4, 7, 10, 15}, 5},
    {"Maj7aug", {0, 4, 8, 11}, 4},
    {"7aug", {0, 4, 8, 10}, 4},
    {"1+8", {0, 12}, 2},
    {"1+5", {0, 7}, 2},
    {"sus4", {0, 5, 7}, 3},
    {"1+2+5", {0, 2, 7}, 3},
}};

constexpr std::array<std::string_view, 12> rootNames{"C", "C#", "D", "Eb", "E", "F", "F#", "G", "Ab", "A", "Bb", "B"};

char Lower(char c) { return char(std::tolower(uint8_t(c))); }

/// Takes a note letter and its sharp or flat off the text; -1 when it begins with neither.
int32_t TakeRoot(std::string_view& text) {
    static constexpr std::array<int8_t, 7> letters{9, 11, 0, 2, 4, 5, 7};
    const char letter = text.empty() ? ' ' : Lower(text[0]);
    if (letter < 'a' || letter > 'g') return -1;
    int32_t root = uint8_t(letters[size_t(letter - 'a')]);
    text.remove_prefix(1);
    const char sign = text.empty() ? ' ' : Lower(text[0]);
    if (sign != '#' && sign != 'b') return root;
    text.remove_prefix(1);
    return (root + (sign == '#' ? 1 : 11)) % 12;
}

std::string Comparable(std::string_view text) {
    std::string result;
    for (const char c : text)
        if (c != '(' && c != ')') result += Lower(c);
    return result;
}

/// The type's own name for what song books commonly print; both as Comparable gives them.
std::string_view OwnName(std::string_view name) {
    static constexpr std::pair<std::string_view, std::string_view> common[]{
        {"9", "79"},       {"13", "713"},       {"11", "7sus4"},  {"maj9", "maj79"},     {"m9", "m79"},
        {"m11", "m711"},   {"mmaj9", "mmaj79"}, {"sus", "sus4"},  {"7sus", "7sus4"},     {"9sus4", "7sus4"},
        {"sus2", "1+2+5"}, {"2", "1+2+5"},      {"add2", "add9"}, {"+", "aug"},          {"7+", "7aug"},
        {"+7", "7aug"},    {"aug7", "7aug"},    {"7#5", "7aug"},  {"maj7#5", "maj7aug"}, {"5", "1+5"},
        {"min7", "m7"},    {"min6", "m6"},      {"m7-5", "m7b5"},
    };
    for (const auto& [printed, own] : common)
        if (name == printed) return own;
    return name;
}

int32_t ReadType(std::string_view text) {
    text = Trimmed(text);
    std::string name = Comparable(text);
    if (text.starts_with('M') && (text.size() == 1 || !std::isalpha(uint8_t(text[1])))) name.insert(1, "aj");
    const std::string_view own = OwnName(name);
    const auto same = [&](const KnownType& type) { return Comparable(type.text) == own; };
    const auto found = std::find_if(chordTypes.begin(), chordTypes.end(), same);
    if (found != chordTypes.end()) return int32_t(found - chordTypes.begin());
    if (name.starts_with("dim")) return ChordType::Diminished;
    if (name.starts_with("aug")) return ChordType::Augmented;
    if (name.starts_with("maj")) return ChordType::Major;
    return name.starts_with("m") ? ChordType::Minor : ChordType::Major;
}

}  // namespace

std::string_view Trimmed(std::string_view text) {
    while (!text.empty() && uint8_t(text.front()) <= ' ') text.remove_prefix(1);
    while (!text.empty() && uint8_t(text.back()) <= ' ') text.remove_suffix(1);
    return text;
}

CChord CChord::Read(std::string_view text) {
    CChord chord;
    chord.root = TakeRoot(text);
    if (chord.root < 0) return chord;
    const size_t slash = text.find('/');
    chord.type = ReadType(text.substr(0, slash));
    if (slash == text.npos) return chord;
    std::string_view bass = Trimmed(text.substr(slash + 1));
    const int32_t root = TakeRoot(bass);
    if (bass.empty()) chord.bass = root;
    return chord;
}

std::string CChord::Name() const {
    if (!*this) return "none";
    std::string name{RootName(root)};
    name += TypeName(type);
    if (bass >= 0 && bass < 12) name.append("/").append(RootName(bass));
    return name;
}

std::span<const int8_t> CChord::Tones() const {
    if (type < 0 || type >= types) return {};
    const KnownType& known = chordTypes[size_t(type)];
    return {known.tones.data(), known.count};
}

uint32_t CChord::Pitches() const {
    uint32_t pitches = 0;
    for (const int8_t tone : *this ? Tones() : std::span<const int8_t>()) pitches |= 1U << (root + tone) % 12;
    return pitches;
}

int32_t CChord::HarmonyNote(int32_t key) const {
    if (!*this) return -1;
    for (int32_t note = key - 3; note >= 0; --note)
        for (const int8_t tone : Tones())  // ninths and the like would rub against the melody
            if (tone < 12 && (root + tone) % 12 == note % 12) return note;
    return -1;
}

std::string_view CChord::TypeName(int32_t type) {
    return type < 0 || type >= types ? std::string_view{} : chordTypes[size_t(type)].text;
}

std::string_view RootName(int32_t root) {
    return root < 0 || root >= 12 ? std::string_view{} : rootNames[size_t(root)];
}

std::string NoteName(int32_t key) {
    if (key < 0 || key > 127) return {};
    return std::string(RootName(key % 12)) + std::to_string(key / 12);
}

int32_t NoteNumber(std::string_view name) {
    name = Trimmed(name);
    const bool flatC = name.size() > 1 && Lower(name[0]) == 'c' && Lower(name[1]) == 'b';
    const bool sharpB = name.size() > 1 && Lower(name[0]) == 'b' && name[1] == '#';
    const int32_t root = TakeRoot(name);
    int32_t octave = 0;
    const auto read = std::from_chars(name.data(), name.data() + name.size(), octave);
    if (root < 0 || read.ec != std::errc{} || read.ptr != name.data() + name.size() || octave < 0 || octave > 11)
        return -1;
    const int32_t key = octave * 12 + root + (sharpB ? 12 : 0) - (flatC ? 12 : 0);
    return key < 0 || key > 127 ? -1 : key;
}
