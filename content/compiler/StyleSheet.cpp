#include "StyleSheet.h"

#include <algorithm>
#include <array>
#include <cctype>
#include <charconv>
#include <iterator>
#include <sstream>
#include <stdexcept>

#include "Split.h"

namespace content {

namespace {

using Words = std::vector<std::string>;

struct DrumStroke {
    std::string_view drum;
    char stroke;
    int32_t key;
};
constexpr DrumStroke strokes[] = {
    {"bd", 'x', 36}, {"sd", 'x', 38}, {"rs", 'x', 37}, {"cp", 'x', 39}, {"hh", 'x', 42}, {"hh", 'o', 46},
    {"hh", 'p', 44}, {"rd", 'x', 51}, {"rd", 'o', 53}, {"cr", 'x', 49}, {"tm", 'h', 48}, {"tm", 'm', 45},
    {"tm", 'l', 41}, {"tb", 'x', 54}, {"cb", 'x', 56}, {"cg", 'x', 62}, {"cg", 'o', 63}, {"cg", 'l', 64},
    {"bo", 'h', 60}, {"bo", 'l', 61}, {"ti", 'h', 65}, {"ti", 'l', 66}, {"ag", 'h', 67}, {"ag", 'l', 68},
    {"ca", 'x', 69}, {"ma", 'x', 70}, {"gu", 'x', 73}, {"gu", 'o', 74}, {"cl", 'x', 75}, {"wb", 'h', 76},
    {"wb", 'l', 77}, {"tr", 'x', 80}, {"tr", 'o', 81}, {"sb", 'x', 83}, {"ct", 'x', 85},
};

constexpr std::array<std::string_view, 6> roles{"drum", "bass", "chord", "pad", "riff", "line"};

[[noreturn]] void Fail(const std::string& what) { throw std::runtime_error(what); }

int32_t Number(std::string_view text) {
    int32_t number = 0;
    const auto read = std::from_chars(text.data(), text.data() + text.size(), number);
    if (read.ec != std::errc{} || read.ptr != text.data() + text.size()) Fail("no number: " + std::string(text));
    return number;
}

/// Reads the words of a line one after another.
class Line {
public:
    explicit Line(const std::string& text) {
        std::istringstream stream(text);
        for (std::string word; stream >> word;) words_.push_back(word);
    }

    bool Ended() const { return next_ == words_.size(); }
    const std::string& Peek() const {
        static const std::string none;
        return Ended() ? none : words_[next_];
    }
    std::string Take() {
        if (Ended()) Fail("the line ends too early");
        return words_[next_++];
    }

private:
    Words words_;
    size_t next_ = 0;
};

bool IsOneOf(char sign, std::string_view signs) { return signs.find(sign) != signs.npos; }

/// "A" to "D" and "F", with "/m" or "/7" behind it.
bool IsFigureName(std::string_view word) {
    if (word.empty() || !IsOneOf(word[0], "ABCDF")) return false;
    return word.size() == 1 || word.substr(1) == "/m" || word.substr(1) == "/7";
}

/// Whether so many steps share a bar evenly, as a musician would count them.
bool FillBar(const StyleSheet& style, size_t count) {
    const int32_t steps = int32_t(count), beats = style.numerator;
    const int32_t inBeat = steps % beats ? 0 : steps / beats;
    if (steps == 1) return true;
    if (style.denominator == 8) return inBeat == 1 || inBeat == 2 || inBeat == 4 || steps == beats / 3;
    return (inBeat > 0 && inBeat <= 4) || inBeat == 6 || inBeat == 8 || (beats == 4 && steps == 2);
}

Bar ReadDrumBar(const std::string& drum, const std::string& text) {
    Bar bar;
    for (const char sign : text) {
        if (!IsOneOf(sign, ".~iI") && !DrumKey(drum, char(std::tolower(sign)))) Fail(drum + " has no \"" + sign + "\"");
        bar.push_back({.sign = sign, .degrees = {}});
    }
    return bar;
}

/// A digit with its octave marks; 8 and 9 lie above 7.
Degree TakeDegree(std::string_view& text) {
    if (text.empty() || text[0] < '1' || text[0] > '9') Fail("no degree: " + std::string(text));
    Degree degree{.step = (text[0] - '1') % 7, .octave = (text[0] - '1') / 7};
    for (text.remove_prefix(1); !text.empty() && IsOneOf(text[0], "',"); text.remove_prefix(1))
        degree.octave += text[0] == '\'' ? 1 : -1;
    return degree;
}

std::vector<Degree> ReadDegrees(std::string_view text) {
    std::vector<Degree> degrees;
    while (!text.empty()) degrees.push_back(TakeDegree(text));
    return degrees;
}

Bar ReadPitchedBar(std::string_view text) {
    Bar bar;
    while (!text.empty()) {
        const bool slides = text.size() > 1 && text[0] == '/';
        if (slides) text.remove_prefix(1);
        if (IsOneOf(text[0], ".-~xXiv^")) {
            bar.push_back({.sign = text[0], .degrees = {}});
            text.remove_prefix(1);
        } else if (text[0] == '(') {
            const size_t end = text.find(')');
            if (end == text.npos) Fail("a bracket stays open: " + std::string(text));
            bar.push_back({.degrees = ReadDegrees(text.substr(1, end - 1))});
            text.remove_prefix(end + 1);
        } else {
            bar.push_back({.degrees = {TakeDegree(text)}});
        }
        bar.back().slides = slides;
        bar.back().isShort = text.starts_with('!');
        if (bar.back().isShort) text.remove_prefix(1);
    }
    return bar;
}

void ShortenWhatIsNotHeld(Bar& bar) {
    for (size_t i = 0; i < bar.size(); ++i)
        if (i + 1 == bar.size() || bar[i + 1].sign != '-') bar[i].isShort = true;
}

Figure ReadBars(const StyleSheet& style, const Player& player, const std::string& text) {
    const bool isShort = text.starts_with('!');
    Figure figure;
    for (const std::string& bar : Split(text.substr(isShort), '|')) {
        if (bar == "%" && !figure.empty()) {
            figure.push_back(Bar(figure.back()));
            continue;
        }
        figure.push_back(player.role == Role::Drum ? ReadDrumBar(player.name, bar) : ReadPitchedBar(bar));
        if (!FillBar(style, figure.back().size())) Fail("these steps don't fill a bar: " + bar);
        if (isShort) ShortenWhatIsNotHeld(figure.back());
    }
    return figure;
}

Figure ReadFigure(const StyleSheet& style, const Player& player, const std::string& text) {
    Figure figure = ReadBars(style, player, text);
    if (figure.size() != 1 && figure.size() != 2 && figure.size() != 4) Fail("not one, two or four bars: " + text);
    return figure;
}

Player ReadPlayer(const StyleSheet& style, Line& line) {
    Player player;
    const std::string first = line.Take();
    const auto role = std::find(roles.begin() + 1, roles.end(), first);
    if (role != roles.end()) {
        player.role = Role(role - roles.begin());
        player.name = player.role == Role::Bass ? first : line.Take();
        if (player.name.size() > 8) Fail("a name longer than eight letters: " + player.name);
        player.program = Number(line.Take());
        if (line.Peek().starts_with('v')) player.volume = Number(line.Take().substr(1));
        const std::string place = line.Take();
        if (place.size() != 2 || place[0] != 'C') Fail("no place like C5: " + place);
        player.base = 12 * Number(place.substr(1));
        if (!IsFigureName(line.Peek())) player.voicing = ReadDegrees(line.Take());
    } else {
        player.name = first;
        const auto isIts = [&](const DrumStroke& stroke) { return stroke.drum == first; };
        if (std::none_of(std::begin(strokes), std::end(strokes), isIts)) Fail("who is " + first + "?");
    }
    while (IsFigureName(line.Peek())) {
        const std::string name = line.Take();
        player.figures[name] = ReadFigure(style, player, line.Take());
    }
    if (player.figures.empty()) Fail(player.name + " has no figure");
    return player;
}

/// A step of the key with its chord: "I", "vi7", "bVIIMaj7".
CChord ReadStep(std::string_view word) {
    const std::string text(word);
    int32_t root = 0;
    if (word.starts_with('b') || word.starts_with('#')) {
        root = word[0] == '#' ? 1 : -1;
        word.remove_prefix(1);
    }
    const size_t end = std::min(word.find_first_not_of("IViv"), word.size());
    std::string step(word.substr(0, end));
    const bool isMinor = !step.empty() && std::islower(step[0]);
    for (char& c : step) c = char(std::toupper(c));
    static const std::map<std::string, int32_t> steps{{"I", 0}, {"II", 2}, {"III", 4}, {"IV", 5},
                                                      {"V", 7}, {"VI", 9}, {"VII", 11}};
    const auto found = steps.find(step);
    if (found == steps.end()) Fail("no chord: " + text);
    const std::string name = (isMinor ? "Cm" : "C") + std::string(word.substr(end) == "dim7" ? "" : word.substr(end));
    CChord chord = CChord::Read(word.substr(end) == "dim7" ? "Cdim7" : name);
    chord.root = (found->second + root + 12) % 12;
    return chord;
}

/// Names of players, with commas between them.
Words ReadNames(const StyleSheet& style, const std::string& text) {
    Words names = Split(text, ',');
    for (const std::string& name : names) {
        const auto hasIt = [&](const Player& player) { return player.name == name; };
        if (name != "drums" && std::none_of(style.players.begin(), style.players.end(), hasIt))
            Fail("who is " + name + "?");
    }
    return names;
}

/// Bars up to the next letter or the line's end.
Form ReadForm(const StyleSheet& style, Line& line) {
    Form form;
    form.bars.resize(1);
    while (!line.Ended() && !(line.Peek().size() == 1 && IsOneOf(line.Peek()[0], "ABC")) && line.Peek() != "break") {
        const std::string word = line.Take();
        FormBar& bar = form.bars.back();
        if (word == "|") {
            form.bars.push_back({.players = bar.players, .chords = {}, .hits = {}});
        } else if (word == "tune") {
            form.soloists = ReadNames(style, line.Take());
            if (line.Peek().starts_with('+')) form.decibels = Number(line.Take().substr(1));
            form.tune = ReadBars(style, {.role = Role::Line}, line.Take());
            if (form.tune.size() != form.bars.size()) Fail("the tune is not as long as its chords");
        } else if (word.starts_with('(')) {
            bar.players = word == "(all)" ? Words() : ReadNames(style, word.substr(1, word.size() - 2));
        } else if (word != "i" && word.find_first_not_of("+xXi.-") == word.npos) {
            bar.keepsTime = word.starts_with('+');
            bar.hits = word.substr(bar.keepsTime);
            if (!FillBar(style, bar.hits.size())) Fail("these strokes don't fill a bar: " + word);
        } else {
            bar.chords.push_back(ReadStep(word));
        }
    }
    for (const FormBar& bar : form.bars)
        if (bar.chords.empty()) Fail("a bar without a chord");
    return form;
}

void ReadHead(StyleSheet& style, Line line) {
    style.tempo = Number(line.Take());
    const Words range = Split(line.Take(), '-');
    if (range.size() != 2) Fail("no range of tempos");
    style.slowest = Number(range[0]);
    style.fastest = Number(range[1]);
    const Words signature = Split(line.Take(), '/');
    if (signature.size() != 2) Fail("no time signature");
    style.numerator = Number(signature[0]);
    style.denominator = Number(signature[1]);
    while (!line.Ended()) {
        const std::string word = line.Take();
        if (word == "even") continue;
        const int32_t value = Number(line.Take());
        if (word == "swing" || word == "swing16") {
            style.swingUnit = word == "swing" ? 8 : 16;
            style.swing = value;
        } else {
            const std::map<std::string_view, int32_t*> fields{{"late", &style.late},
                                                              {"lilt", &style.lilt},
                                                              {"kit", &style.kit},
                                                              {"drums", &style.drumVolume},
                                                              {"level", &style.level}};
            if (!fields.contains(word)) Fail("what is " + word + "?");
            *fields.at(word) = value;
        }
    }
}

void ReadLine(StyleSheet& style, Line line) {
    while (!line.Ended()) {
        const std::string word = line.Peek();
        if (word == "intro" || word == "end") {
            line.Take();
            auto& forms = word == "intro" ? style.intros : style.endings;
            while (!line.Ended() && line.Peek() != "break") {
                const char letter = line.Take()[0];
                forms[letter] = ReadForm(style, line);
            }
        } else if (word == "break") {
            line.Take();
            style.stop = ReadForm(style, line);
        } else {
            style.players.push_back(ReadPlayer(style, line));
        }
    }
}

}  // namespace

bool Form::IsMinor() const {
    for (const FormBar& bar : bars)
        for (const CChord& chord : bar.chords)
            if (chord.root == 0) return chord.Tones()[1] == 3;
    return false;
}

bool Form::IsSoloist(const Player& player) const {
    return std::find(soloists.begin(), soloists.end(), player.name) != soloists.end();
}

int32_t DrumKey(std::string_view drum, char stroke) {
    for (const DrumStroke& known : strokes)
        if (known.drum == drum && known.stroke == stroke) return known.key;
    return 0;
}

std::vector<StyleSheet> ReadStyleSheets(std::string_view markdown) {
    std::vector<StyleSheet> styles;
    std::istringstream stream{std::string(markdown)};
    enum { Outside, Head, Players } at = Outside;
    for (std::string text; std::getline(stream, text);) {
        if (text.starts_with("### ")) {
            styles.push_back({.name = text.substr(4)});
            continue;
        }
        if (text == "```") {
            at = at == Outside ? Head : Outside;
            continue;
        }
        if (at == Outside || styles.empty()) continue;
        try {
            if (at == Head) ReadHead(styles.back(), Line(text));
            if (at == Players) ReadLine(styles.back(), Line(text));
        } catch (const std::runtime_error& error) {
            Fail(styles.back().name + ": " + error.what() + "\n  " + text);
        }
        at = Players;
    }
    return styles;
}

}  // namespace content
