#include "tools/ChordSheet.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <span>

namespace {

using Phrase = std::string_view;  // of eight bars, in steps of the scale; small numerals are minor chords

struct Mode {
    std::array<int8_t, 7> scale;
    std::span<const Phrase> a, b;
    Phrase close;  // of the second and the last phrase
};

constexpr Phrase majorA[] = {"I I IV IV I vi ii7 V7", "I vi IV V7 I vi ii7 V7", "I V vi iii IV I ii7 V7",
                             "IMaj7 vi7 ii7 V7 iii7 vi7 ii7 V7"};
constexpr Phrase majorB[] = {"IV IV I I ii7 ii7 V7 V7", "vi vi iii iii IV I ii7 V7", "III7 III7 VI7 VI7 II7 II7 V7 V7"};
constexpr Phrase minorA[] = {"i i iv iv i VI iv V7", "i VII VI V7 i VII VI V7", "i iv VII III VI iv V7 V7"};
constexpr Phrase minorB[] = {"III III VII VII VI VI V7 V7", "iv iv i i iv iv V7 V7"};
constexpr Mode major{{0, 2, 4, 5, 7, 9, 11}, majorA, majorB, "V7 I"};
constexpr Mode minor{{0, 2, 3, 5, 7, 8, 10}, minorA, minorB, "V7 i"};

constexpr int32_t phraseBars = 8, closeBars = 2, bars = 4 * phraseBars;

Phrase DrawFrom(std::span<const Phrase> phrases, zeph::Random& random) {
    return phrases[size_t(zeph::Draw(random, int32_t(phrases.size())))];
}

/// The chord of a word such as "vi7".
CChord ChordOf(std::string_view word, const Mode& mode, int32_t key) {
    constexpr std::array<std::string_view, 7> numerals{"I", "II", "III", "IV", "V", "VI", "VII"};
    const std::string_view numeral = word.substr(0, std::min(word.find_first_not_of("IViv"), word.size()));
    const std::string_view addition = word.substr(numeral.size());
    const bool isMinor = numeral[0] > 'Z';
    const auto isStep = [&](std::string_view step) {
        return std::equal(step.begin(), step.end(), numeral.begin(), numeral.end(),
                          [](char large, char any) { return (large | 32) == (any | 32); });
    };
    const size_t step = size_t(std::find_if(numerals.begin(), numerals.end(), isStep) - numerals.begin());
    const int32_t root = (key + mode.scale[step]) % 12;
    if (addition == "Maj7") return {root, ChordType::Major7};
    if (addition == "7") return {root, isMinor ? ChordType::Minor7 : ChordType::Seven};
    return {root, isMinor ? ChordType::Minor : ChordType::Major};
}

/// The chord of a bar, from 0, of a phrase.
CChord ChordIn(Phrase phrase, int32_t bar, const Mode& mode, int32_t key) {
    for (; bar > 0; --bar) phrase.remove_prefix(phrase.find(' ') + 1);
    return ChordOf(phrase.substr(0, phrase.find(' ')), mode, key);
}

CChord ReadChord(std::string_view field) {
    std::string name;
    std::copy_if(field.begin(), field.end(), std::back_inserter(name), [](char c) { return c != ' ' && c != '!'; });
    return CChord::Read(name);
}

}  // namespace

ChordSheet::ChordSheet() {
    text_.reserve(longest);
    fields_.reserve(longest + 1);
    bars_.reserve(longest + 1);
}

void ChordSheet::SetText(std::string_view text) {
    text_ = text.substr(0, longest);
    Parse();
}

void ChordSheet::Parse() {
    fields_.clear();
    bars_.clear();
    if (text_.empty()) return;
    size_t place = text_[0] == '|';
    do {
        Bar bar{fields_.size(), 0};
        for (bool goesOn = true; goesOn; ++bar.count) {
            const size_t end = std::min(text_.find_first_of(",|", place), text_.size());
            const std::string_view field = std::string_view(text_).substr(place, end - place);
            goesOn = end < text_.size() && text_[end] == ',';
            place = std::min(end + 1, text_.size());
            fields_.push_back({int32_t(place), ReadChord(field)});
        }
        bars_.push_back(bar);
    } while (place < text_.size());
}

void ChordSheet::Compose(zeph::Random& random) {
    const int32_t key = zeph::Draw(random, 12);
    const Mode& mode = zeph::Draw(random, 3) ? major : minor;
    const Phrase a = DrawFrom(mode.a, random), b = DrawFrom(mode.b, random);
    text_.clear();
    CChord last;
    for (int32_t bar = 0; bar < bars; ++bar) {
        const int32_t phrase = bar / phraseBars, inPhrase = bar % phraseBars;
        const int32_t inClose = inPhrase - phraseBars + closeBars;
        const bool closes = phrase % 2 && inClose >= 0;
        const CChord chord =
            closes ? ChordIn(mode.close, inClose, mode, key) : ChordIn(phrase == 2 ? b : a, inPhrase, mode, key);
        text_ += '|';
        if (chord != last) text_.append(RootName(chord.root)).append(CChord::TypeName(chord.type));
        last = chord;
        const bool endsPhrase = inPhrase == phraseBars - 1;
        if (endsPhrase && (phrase % 2 || zeph::Draw(random, 2))) text_ += '!';
    }
    text_ += '|';
    Parse();
}

// Reading

void SheetReader::Restart() {
    begun_ = false;
    next_ = 0;
    bar_ = {};
    position_ = 0;
}

void SheetReader::BeginBar() {
    if (IsAtEnd()) next_ = 0;
    begun_ = true;
    field_ = 0;
    bar_ = next_ < sheet_.Bars().size() ? sheet_.Bars()[next_++] : ChordSheet::Bar{};
}

std::optional<CChord> SheetReader::Take(int32_t step, int32_t beats, int32_t stepsPerBeat) {
    std::optional<CChord> chord;
    const auto startOf = [&](size_t field) {
        const auto share = [&](int32_t parts) {
            return int32_t((field * size_t(parts) + bar_.count - 1) / bar_.count);
        };
        return bar_.count <= size_t(beats) ? share(beats) * stepsPerBeat : share(beats * stepsPerBeat);
    };
    for (; field_ < bar_.count && startOf(field_) <= step; ++field_) {
        const ChordSheet::Field& field = sheet_.Fields()[bar_.first + field_];
        position_ = field.end;
        if (field.chord) chord = field.chord;
    }
    return chord;
}
