#include "Tune.h"

#include <algorithm>
#include <array>
#include <cctype>
#include <sstream>
#include <stdexcept>

#include "Split.h"
#include "sequence/MidiEvent.h"

namespace content {

namespace {

[[noreturn]] void Fail(const std::string& what) { throw std::runtime_error(what); }

/// "3", "3/4", "/" for a half.
struct Fraction {
    int32_t over = 1, under = 1;
};
Fraction TakeFraction(std::string_view& text) {
    const auto take = [&](int32_t otherwise) {
        int32_t number = 0;
        bool any = false;
        for (; !text.empty() && std::isdigit(uint8_t(text[0])); text.remove_prefix(1), any = true)
            number = number * 10 + text[0] - '0';
        return any ? number : otherwise;
    };
    Fraction fraction{.over = take(1)};
    while (text.starts_with('/')) {
        text.remove_prefix(1);
        fraction.under *= take(2);
    }
    return fraction;
}

/// Sharps of a key, flats below 0: "F", "Em", "Ddor".
int32_t SharpsOf(std::string_view key) {
    constexpr std::string_view byFifths = "FCGDAEB";
    if (key.empty() || byFifths.find(key[0]) == byFifths.npos) Fail("no key: " + std::string(key));
    int32_t sharps = int32_t(byFifths.find(key[0])) - 1;
    key.remove_prefix(1);
    if (key.starts_with('b')) sharps -= 7;
    if (key.starts_with('#')) sharps += 7;
    if (key.starts_with('b') || key.starts_with('#')) key.remove_prefix(1);
    return key == "m" ? sharps - 3 : key == "dor" ? sharps - 2 : sharps;
}

using ReadFile = std::function<std::string(const std::string& name)>;

class Reader {
public:
    explicit Reader(const ReadFile& read) : read_(read) {}

    Song Read(std::string_view abc) {
        for (const std::string& line : Split(abc, '\n')) {
            try {
                ReadLine(line);
            } catch (const std::runtime_error& error) {
                Fail(std::string(error.what()) + "\n  " + line);
            }
        }
        EndTune();
        return std::move(song_);
    }

private:
    void ReadLine(std::string_view line) {
        if (line.empty() || line[0] == '%') return;
        const bool isField = line.size() > 1 && line[1] == ':' && std::isalpha(uint8_t(line[0]));
        if (!isField) return ReadMusic(line);
        const std::string_view value = Trimmed(line.substr(2));
        switch (line[0]) {
            case 'T':
                song_.title = value;
                break;
            case 'S':
                song_.source = value;
                break;
            case 'M':
                tune_.numerator = std::stoi(std::string(value));
                tune_.denominator = std::stoi(std::string(value.substr(value.find('/') + 1)));
                break;
            case 'L':
                unit_ = 4 * tuneQuarter / std::stoi(std::string(value.substr(value.find('/') + 1)));
                break;
            case 'Q':
                ReadTempo(value);
                break;
            case 'K':
                tune_.key = value;
                sharps_ = SharpsOf(value);
                break;
            case 'I':
                ReadArrangement(value);
                break;
            case 'P':
                tune_.parts.push_back({.name = std::string(value)});
                voice_ = "Melody";
                break;
            case 'V':
                voice_ = value;
                break;
            case 'w':
                ReadWords(value);
                break;
            default:
                break;  // of no use here
        }
    }

    /// "1/4=84": quarters a minute follow from any note value.
    void ReadTempo(std::string_view value) {
        const Fraction note = TakeFraction(value);
        tune_.tempo = std::stoi(std::string(value.substr(1))) * 4 * note.over / note.under;
    }

    void ReadArrangement(std::string_view value) {
        const std::string what(value.substr(0, value.find(' ')));
        value.remove_prefix(std::min(what.size() + 1, value.size()));
        std::istringstream words{std::string(value)};
        if (what == "tune") {
            EndTune();
            tune_ = Reader(read_).Read(read_(std::string(value))).tunes.front();
            tune_.form.clear();
        } else if (what == "style") {
            tune_.style = value;
        } else if (what == "tempo") {
            tune_.tempo = std::stoi(std::string(value));
        } else if (what == "voice") {
            TuneVoice voice;
            words >> voice.name >> voice.program >> voice.volume >> voice.shift;
            const auto old = std::find_if(tune_.voices.begin(), tune_.voices.end(),
                                          [&](const TuneVoice& each) { return each.name == voice.name; });
            if (old == tune_.voices.end()) {
                tune_.voices.push_back(voice);
            } else {
                *old = voice;
            }
        } else if (what == "marker" || what == "words" || what == "directive") {
            Remark remark{.status = PseudoEventStatus::Directive};
            if (what != "directive") remark.status = what == "marker" ? MetaType::Marker : MetaType::Lyric;
            words >> remark.bar >> std::ws;
            std::getline(words, remark.text);
            tune_.remarks.push_back(remark);
        } else if (what == "form") {
            for (const std::string& text : Split(value, ';')) ReadSection(text);
        } else if (what == "again") {
            ReadRicherChords(value);
        } else {
            Fail("what is " + what + "?");
        }
    }

    /// "Intro A", "Main A: Verse 2", or "Main A: Verse 2 (Melody)".
    void ReadSection(const std::string& text) {
        const size_t colon = std::min(text.find(':'), text.size());
        Section section{.stylePart = text.substr(0, colon)};
        if (colon < text.size()) {
            std::string part(Trimmed(text.substr(colon + 1)));
            if (const size_t players = part.find('('); players != part.npos) {
                section.voices = Split(part.substr(players + 1, part.find(')') - players - 1), ',');
                part = Trimmed(part.substr(0, players));
            }
            const size_t blank = part.rfind(' ');
            section.tunePart = part.substr(0, blank);
            section.verse = std::stoi(part.substr(blank + 1)) - 1;
        }
        tune_.form.push_back(section);
    }

    /// A dot holds the chord for one more share of the bar.
    void ReadRicherChords(std::string_view value) {
        for (const std::string& text : Split(value, '|')) {
            std::vector<CChord> bar;
            std::istringstream words(text);
            for (std::string word; words >> word;) {
                const CChord chord = word == "." && !bar.empty() ? bar.back() : CChord::Read(word);
                if (!chord) Fail("no chord: " + word);
                bar.push_back(chord);
            }
            Part().richer.push_back(bar);
        }
    }

    TunePart& Part() {
        if (tune_.parts.empty()) Fail("music outside of a part");
        return tune_.parts.back();
    }

    void ReadMusic(std::string_view line) {
        std::vector<TuneNote>& notes = Part().voices[voice_];
        lineStart_ = notes.size();
        verse_ = 0;
        std::map<char, int32_t> accidentals;  // of the bar
        int32_t tick = 0;
        for (const TuneNote& note : notes) tick += note.ticks;
        char broken = 0;
        while (!line.empty()) {
            const char sign = line[0];
            if (sign == '"') {
                const size_t end = line.find('"', 1);
                const CChord chord = CChord::Read(line.substr(1, end - 1));
                if (end == line.npos || !chord) Fail("no chord: " + std::string(line));
                Part().chords.push_back({tick, chord});
                line.remove_prefix(end + 1);
            } else if (sign == '>' || sign == '<') {
                broken = sign;
                const int32_t half = notes.back().ticks / 2;
                notes.back().ticks += sign == '>' ? half : -half;
                tick += sign == '>' ? half : -half;
                line.remove_prefix(1);
            } else if (sign == '-') {
                notes.back().tied = true;
                line.remove_prefix(1);
            } else if (std::string_view(" |]:").find(sign) != std::string_view::npos) {
                if (sign == '|') accidentals.clear();
                if (sign == '|' && Part().upbeat < 0) Part().upbeat = tick % tune_.BarTicks();
                line.remove_prefix(1);
            } else {
                TuneNote note = TakeNote(line, accidentals);
                if (broken) note.ticks += broken == '>' ? -note.ticks / 2 : note.ticks / 2;
                broken = 0;
                tick += note.ticks;
                notes.push_back(note);
            }
        }
    }

    TuneNote TakeNote(std::string_view& line, std::map<char, int32_t>& accidentals) {
        constexpr std::array<int32_t, 7> keys{9, 11, 0, 2, 4, 5, 7};  // A to G
        constexpr std::string_view sharpsInOrder = "FCGDAEB";
        const std::string_view whole = line;
        int32_t sign = 0;
        bool hasSign = false;
        for (; !line.empty() && std::string_view("^_=").find(line[0]) != std::string_view::npos;
             line.remove_prefix(1)) {
            sign += line[0] == '^' ? 1 : line[0] == '_' ? -1 : 0;
            hasSign = true;
        }
        const char letter = line.empty() ? ' ' : line[0];
        const char name = char(std::toupper(letter));
        if (letter != 'z' && (name < 'A' || name > 'G')) Fail("no note: " + std::string(whole));
        line.remove_prefix(1);
        TuneNote note;
        if (letter != 'z') {
            const int32_t place = int32_t(sharpsInOrder.find(name));
            if (hasSign) accidentals[name] = sign;
            if (accidentals.contains(name)) {
                sign = accidentals[name];
            } else {
                sign = place < sharps_ ? 1 : 6 - place < -sharps_ ? -1 : 0;
            }
            note.key = 60 + keys[size_t(name - 'A')] + sign + (std::islower(letter) ? 12 : 0);
            for (; !line.empty() && (line[0] == '\'' || line[0] == ','); line.remove_prefix(1))
                note.key += line[0] == '\'' ? 12 : -12;
        }
        const Fraction length = TakeFraction(line);
        note.ticks = unit_ * length.over / length.under;
        return note;
    }

    /// One verse below the line of music: a syllable for each note.
    void ReadWords(std::string_view words) {
        std::vector<std::string> syllables;
        std::string syllable;
        const auto end = [&](std::string_view behind) {
            if (!syllable.empty()) syllables.push_back(syllable + std::string(behind));
            syllable.clear();
        };
        for (; !words.empty(); words.remove_prefix(1)) {
            const char c = words[0];
            if (c == ' ') {
                end(" ");
            } else if (c == '-') {
                const bool isShown = words.starts_with("--");
                end(isShown ? "-" : "");
                if (isShown) words.remove_prefix(1);
            } else if (c == '/') {
                end(" ");
                EndLine(syllables);
            } else if (c == '_' || c == '*') {
                end(" ");
                syllables.emplace_back(1, c);
            } else {
                syllable += c == '~' ? ' ' : c;
            }
        }
        end(" ");
        std::vector<TuneNote>& notes = Part().voices[voice_];
        size_t next = 0;
        for (size_t i = lineStart_; i < notes.size(); ++i) {
            if (!notes[i].key) continue;
            if (next == syllables.size()) Fail("more notes than syllables");
            notes[i].syllables.resize(verse_);
            notes[i].syllables.push_back(syllables[next++]);
        }
        if (next != syllables.size()) Fail("more syllables than notes");
        ++verse_;
    }

    static void EndLine(std::vector<std::string>& syllables) {
        const auto last = std::find_if(syllables.rbegin(), syllables.rend(),
                                       [](const std::string& syllable) { return syllable != "_" && syllable != "*"; });
        if (last != syllables.rend()) last->back() = '\r';
    }

    void EndTune() {
        for (TunePart& part : tune_.parts)
            if (!part.ticks) Measure(part);  // another file's are measured
        if (!tune_.form.empty()) song_.tunes.push_back(std::move(tune_));
        tune_ = {};
    }

    /// Chords count from the first whole bar.
    void Measure(TunePart& part) const {
        const std::vector<TuneNote>& melody = part.voices.at(tune_.voices.front().name);
        for (const TuneNote& note : melody) part.ticks += note.ticks;
        for (ChordAt& chord : part.chords) chord.tick -= part.upbeat;
        for (const auto& [name, notes] : part.voices) {
            int32_t ticks = 0;
            for (const TuneNote& note : notes) ticks += note.ticks;
            if (ticks != part.ticks) Fail(name + " is not as long as the melody of " + part.name);
        }
    }

    const ReadFile& read_;
    Song song_;
    Tune tune_;
    int32_t unit_ = tuneQuarter / 2, sharps_ = 0;
    std::string voice_;
    size_t lineStart_ = 0, verse_ = 0;
};

}  // namespace

Song ReadSong(std::string_view abc, const ReadFile& read) { return Reader(read).Read(abc); }

}  // namespace content
