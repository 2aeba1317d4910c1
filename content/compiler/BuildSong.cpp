#include "BuildSong.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <set>
#include <stdexcept>

#include "FitBand.h"
#include "tools/Accompaniment.h"

namespace content {

namespace {

/// Writes one tune into a song, from a tick on.
class Arranger {
public:
    Arranger(const Tune& tune, const SongStyle& style, CMidiSequence& song, int32_t tick)
        : tune_(tune), style_(*style.style), swing_(style.swing), song_(song), start_(tick), tick_(tick) {}

    /// Returns the tick behind it, and adds where its verses stand.
    int32_t Arrange(std::vector<Passage>& passages) {
        for (size_t voice = 0; voice < tune_.voices.size(); ++voice) SetVoice(int32_t(voice), tune_.voices[voice]);
        for (const Section& section : tune_.form) {
            const int32_t start = tick_;
            Add(section);
            if (!section.tunePart.empty()) passages.push_back({start, tick_, TuneNotes()});
        }
        for (const Remark& remark : tune_.remarks)
            song_.Add({.ticks = start_ + (remark.bar - 1) * tune_.BarTicks(), .status = remark.status, .track = -1},
                      remark.status == MetaType::Lyric ? remark.text + '\r' : remark.text);
        return tick_;
    }

private:
    Pitches TuneNotes() const {
        Pitches pitches;
        for (const TunePart& part : tune_.parts)
            for (const TuneNote& note : part.voices.at("Melody"))
                if (note.key) pitches.set(size_t(note.key % 12));
        return pitches;
    }

    /// Of the tune, when it begins without an intro.
    int32_t Upbeat() const {
        const TunePart* first = FindPart(tune_.form.front().tunePart);
        return first ? first->upbeat : 0;
    }

    const TunePart* FindPart(const std::string& name) const {
        const auto found = std::find_if(tune_.parts.begin(), tune_.parts.end(),
                                        [&](const TunePart& each) { return each.name == name; });
        return found == tune_.parts.end() ? nullptr : &*found;
    }

    void SetVoice(int32_t channel, const TuneVoice& voice) {
        constexpr std::array<int32_t, 4> places{64, 44, 84, 54};
        const auto add = [&](int32_t kind, int32_t value1, int32_t value2) {
            song_.Add({.ticks = std::max(start_ - Upbeat(), 0),
                       .value1 = value1,
                       .value2 = value2,
                       .status = int16_t(kind | channel),
                       .track = -1});
        };
        add(MidiStatus::Program, voice.program, 0);
        add(MidiStatus::Controller, ControllerNumber::Volume, voice.volume);
        add(MidiStatus::Controller, ControllerNumber::Pan, places[size_t(channel) % places.size()]);
        add(MidiStatus::Controller, ControllerNumber::Reverb, 60);
    }

    void Add(const Section& section) {
        const int32_t part = style_.PartNamed(section.stylePart);
        if (part < 0) throw std::runtime_error(tune_.style + " has no " + section.stylePart);
        Enter(tick_, part);
        if (section.tunePart.empty()) {
            AddChord(tick_, HomeChord());
            tick_ += style_.Part(part).bars * tune_.BarTicks();
            return;
        }
        const TunePart* found = FindPart(section.tunePart);
        if (!found) throw std::runtime_error("there is no " + section.tunePart);
        const int32_t bars = (found->ticks - found->upbeat + tune_.BarTicks() - 1) / tune_.BarTicks();
        const bool again = !played_.insert(found->name).second;
        AddChords(*found, again);
        const auto playing = std::count_if(tune_.voices.begin(), tune_.voices.end(), [&](const TuneVoice& voice) {
            return LineOf(voice, *found, section) != nullptr;
        });
        SetExpression(style_.Part(part).letter, playing == 1);
        for (size_t voice = 0; voice < tune_.voices.size(); ++voice) AddVoice(*found, int32_t(voice), section);
        // the last bar leads on
        const CStylePart& main = style_.Part(part);
        const int32_t fill = style_.BestPart(PartKind::Fill, main.letter, main.letter);
        if (fill > 0) Enter(tick_ + (bars - 1) * tune_.BarTicks(), fill);
        tick_ += bars * tune_.BarTicks();
    }

    /// The voices grow with the band; who is alone gives more.
    void SetExpression(int32_t letter, bool alone) {
        constexpr std::array<int32_t, 4> together{96, 101, 109, 118}, solo{104, 109, 118, 127};
        for (size_t voice = 0; voice < tune_.voices.size(); ++voice)
            song_.Add({.ticks = std::max(tick_ - tuneQuarter, start_),
                       .value1 = ControllerNumber::Expression,
                       .value2 = (alone ? solo : together)[size_t(letter)],
                       .status = int16_t(MidiStatus::Controller | voice),
                       .track = -1});
    }

    void Enter(int32_t tick, int32_t part) {
        song_.Add({.ticks = tick, .status = PseudoEventStatus::Variation, .track = -1}, style_.Part(part).name);
    }

    /// "Dm" for "Ddor".
    CChord HomeChord() const {
        const std::string& key = tune_.key;
        return CChord::Read(key.ends_with("dor") ? key.substr(0, key.size() - 3) + "m" : key);
    }

    void AddChord(int32_t tick, const CChord& chord) {
        if (chord == chord_) return;
        song_.Add({.ticks = tick,
                   .value1 = chord.root,
                   .value2 = chord.type,
                   .value3 = chord.bass,
                   .status = PseudoEventStatus::Chord,
                   .track = -1});
        chord_ = chord;
    }

    void AddChords(const TunePart& part, bool again) {
        if (!again || part.richer.empty()) {
            for (const ChordAt& chord : part.chords) AddChord(tick_ + chord.tick, chord.chord);
            return;
        }
        for (size_t bar = 0; bar < part.richer.size(); ++bar)
            for (size_t i = 0; i < part.richer[bar].size(); ++i) {
                const int32_t share = tune_.BarTicks() * int32_t(i) / int32_t(part.richer[bar].size());
                AddChord(tick_ + int32_t(bar) * tune_.BarTicks() + share, part.richer[bar][i]);
            }
    }

    /// What a voice plays in a section; null for nothing. One that is named and has no line of its own plays the
    /// melody.
    const std::vector<TuneNote>* LineOf(const TuneVoice& voice, const TunePart& part, const Section& section) const {
        const bool named = std::count(section.voices.begin(), section.voices.end(), voice.name) > 0;
        if (!named && !section.voices.empty()) return nullptr;
        auto found = part.voices.find(voice.name);
        if (found == part.voices.end() && named) found = part.voices.find(tune_.voices.front().name);
        return found == part.voices.end() ? nullptr : &found->second;
    }

    void AddVoice(const TunePart& part, int32_t channel, const Section& section) {
        const TuneVoice& voice = tune_.voices[size_t(channel)];
        const std::vector<TuneNote>* line = LineOf(voice, part, section);
        if (!line) return;
        const std::vector<TuneNote>& notes = *line;
        int32_t tick = tick_ - part.upbeat;
        int32_t lastWord = 0;
        for (size_t i = 0; i < notes.size();) {
            const TuneNote& note = notes[i];
            const std::string& syllable = SyllableOf(note, section.verse);
            const int32_t start = tick;
            do tick += notes[i].ticks;
            while (++i < notes.size() && notes[i].key == note.key &&
                   (notes[i - 1].tied || SyllableOf(notes[i], section.verse) == "_"));
            if (!note.key || syllable == "*") continue;
            const int32_t beats = tune_.denominator == 8 ? 3 * tuneQuarter / 2 : 2 * tuneQuarter;
            const bool isStrong = (start - tick_) % tune_.BarTicks() % beats == 0;
            const CMidiEvent noteOn{.ticks = Swung(start),
                                    .value1 = note.key + voice.shift,
                                    .value2 = isStrong ? 108 : 98,
                                    .status = int16_t(MidiStatus::NoteOn | channel),
                                    .track = -1};
            song_.AddNote(noteOn, Swung(start) + (Swung(tick) - Swung(start)) * 19 / 20);
            if (syllable.empty() || syllable == "_" || section.verse < 0) continue;
            lastWord = song_.Add({.ticks = Swung(start), .status = MetaType::Lyric, .track = -1}, syllable);
        }
        if (!lastWord) return;
        std::string text = song_.Details(lastWord).text;
        text.back() = '\r';
        song_.SetText(lastWord, text + '\r');  // an empty line between verses
    }

    /// Where the band has the tick.
    int32_t Swung(int32_t tick) const {
        const int32_t start = tick / tuneQuarter * tuneQuarter;
        const double place = double(tick - start) / tuneQuarter;
        const double swung = place < 0.5 ? place * 2 * swing_ : swing_ + (place - 0.5) * 2 * (1 - swing_);
        return start + int32_t(std::lround(swung * tuneQuarter));
    }

    static const std::string& SyllableOf(const TuneNote& note, int32_t verse) {
        static const std::string none;
        const size_t wanted = size_t(std::max(verse, 0));
        return note.syllables.empty() ? none : note.syllables[std::min(wanted, note.syllables.size() - 1)];
    }

    const Tune& tune_;
    const CStyle& style_;
    const double swing_;
    CMidiSequence& song_;
    const int32_t start_;
    int32_t tick_;
    CChord chord_;
    std::set<std::string> played_;
};

/// Styles bring their own tempo.
void SetTempo(CMidiSequence& song, int32_t tick, int32_t tempo) {
    if (tick == 0) song.SetTempo(tempo);
    for (int32_t id = song.FirstAt(tick); id && song.At(id).ticks == tick; id = song.Next(id)) {
        CMidiEvent event = song.At(id);
        event.value1 = tempo;
        if (event.status == MetaType::Tempo) song.Change(id, event);
    }
}

}  // namespace

const SongStyle& StyleFor(const StyleMap& styles, const std::string& name, int32_t tempo) {
    const auto found = styles.find(name);
    if (found == styles.end()) throw std::runtime_error("there is no style " + name);
    if (tempo < found->second.slowest || tempo > found->second.fastest)
        throw std::runtime_error(name + " is not made for tempo " + std::to_string(tempo));
    return found->second;
}

std::shared_ptr<CMidiSequence> BuildSong(const Song& source, const StyleMap& styles) {
    auto song = std::make_shared<CMidiSequence>();
    if (source.source.empty()) throw std::runtime_error("no line S: says where it comes from");
    song->Add({.status = MetaType::Copyright, .track = -1}, source.source);
    int32_t tick = 0;
    std::vector<std::pair<int32_t, int32_t>> tempos;
    std::vector<Passage> passages;
    for (const Tune& tune : source.tunes) {
        const SongStyle& style = StyleFor(styles, tune.style, tune.tempo);
        if (tick == 0) song->signature = {tune.numerator, tune.denominator};
        if (song->SignatureAt(tick) != TimeSignature{tune.numerator, tune.denominator})
            song->Add({.ticks = tick,
                       .value1 = tune.numerator,
                       .value2 = tune.denominator,
                       .status = MetaType::TimeSignature,
                       .track = -1});
        song->SetStyle(song->Add({.ticks = tick, .status = PseudoEventStatus::Style, .track = -1}, tune.style + ".sty"),
                       style.style);
        tempos.emplace_back(tick, tune.tempo);
        tick = Arranger(tune, style, *song, tick).Arrange(passages);
    }
    BuildAccompaniment(*song, {});
    for (const Passage& passage : passages) FitBand(*song, passage);
    for (const auto& [start, tempo] : tempos) SetTempo(*song, start, tempo);
    return song;
}

}  // namespace content
