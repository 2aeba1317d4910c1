#include "BuildSong.h"

#include <algorithm>
#include <set>
#include <stdexcept>

#include "tools/Accompaniment.h"

namespace content {

namespace {

class Arranger {
public:
    Arranger(const Tune& tune, const std::shared_ptr<CStyle>& style) : tune_(tune), style_(*style) {
        song_->signature = {tune.numerator, tune.denominator};
        song_->SetTempo(tune.tempo);
        song_->SetStyle(song_->Add({.status = StyleEvent, .track = -1}, tune.style + ".sty"), style);
        for (size_t voice = 0; voice < tune.voices.size(); ++voice) SetVoice(int32_t(voice), tune.voices[voice]);
    }

    std::shared_ptr<CMidiSequence> Arrange() {
        int32_t tick = 0;
        for (const Section& section : tune_.form) tick = Add(section, tick);
        const StylePreferences preferences;
        BuildAccompaniment(*song_, preferences);
        song_->SetTempo(tune_.tempo);  // the style has brought its own
        return song_;
    }

private:
    void SetVoice(int32_t channel, const TuneVoice& voice) {
        constexpr std::array<int32_t, 2> places{64, 44};
        const auto add = [&](int32_t kind, int32_t value1, int32_t value2) {
            song_->Add({.value1 = value1, .value2 = value2, .status = int16_t(kind | channel), .track = -1});
        };
        add(192, voice.program, 0);
        add(176, 7, voice.volume);
        add(176, 10, places[size_t(channel) % places.size()]);
        add(176, 91, 60);
    }

    int32_t PartNamed(const std::string& name) const {
        const int32_t part = style_.PartNamed(name);
        if (part < 0) throw std::runtime_error(tune_.title + ": the style has no " + name);
        return part;
    }

    /// Returns the tick behind the section.
    int32_t Add(const Section& section, int32_t tick) {
        const int32_t part = PartNamed(section.stylePart);
        Enter(tick, part);
        if (section.tunePart.empty()) {
            AddChord(tick, HomeChord());
            return tick + style_.Part(part).bars * tune_.BarTicks();
        }
        const auto found = std::find_if(tune_.parts.begin(), tune_.parts.end(),
                                        [&](const TunePart& each) { return each.name == section.tunePart; });
        if (found == tune_.parts.end()) throw std::runtime_error(tune_.title + " has no " + section.tunePart);
        const int32_t bars = (found->ticks - found->upbeat + tune_.BarTicks() - 1) / tune_.BarTicks();
        const bool again = !played_.insert(found->name).second;
        AddChords(*found, tick, again);
        for (size_t voice = 0; voice < tune_.voices.size(); ++voice)
            AddVoice(*found, int32_t(voice), tick, section.verse);
        // the last bar leads on
        const CStylePart& main = style_.Part(part);
        const int32_t fill = style_.BestPart(PartKind::Fill, main.letter, main.letter);
        if (fill > 0) Enter(tick + (bars - 1) * tune_.BarTicks(), fill);
        return tick + bars * tune_.BarTicks();
    }

    void Enter(int32_t tick, int32_t part) {
        song_->Add({.ticks = tick, .status = VariationEvent, .track = -1}, style_.Part(part).name);
    }

    CChord HomeChord() const { return CChord::Read(tune_.key); }

    void AddChord(int32_t tick, const CChord& chord) {
        if (!chords_.empty() && chords_.back().chord == chord) return;
        song_->Add({.ticks = tick,
                    .value1 = chord.root,
                    .value2 = chord.type,
                    .value3 = chord.bass,
                    .status = ChordEvent,
                    .track = -1});
        chords_.push_back({tick, chord});
    }

    void AddChords(const TunePart& part, int32_t tick, bool again) {
        if (!again || part.richer.empty()) {
            for (const ChordAt& chord : part.chords) AddChord(tick + chord.tick, chord.chord);
            return;
        }
        for (size_t bar = 0; bar < part.richer.size(); ++bar)
            for (size_t i = 0; i < part.richer[bar].size(); ++i) {
                const int32_t share = tune_.BarTicks() * int32_t(i) / int32_t(part.richer[bar].size());
                AddChord(tick + int32_t(bar) * tune_.BarTicks() + share, part.richer[bar][i]);
            }
    }

    void AddVoice(const TunePart& part, int32_t channel, int32_t tick, int32_t verse) {
        const auto found = part.voices.find(tune_.voices[size_t(channel)].name);
        if (found == part.voices.end()) return;
        tick -= part.upbeat;
        size_t lineLength = 0;
        const std::vector<TuneNote>& notes = found->second;
        for (size_t i = 0; i < notes.size();) {
            const TuneNote& note = notes[i];
            const std::string& syllable = SyllableOf(note, verse);
            const int32_t start = tick;
            do tick += notes[i].ticks;
            while (++i < notes.size() && notes[i].key == note.key &&
                   (notes[i - 1].tied || SyllableOf(notes[i], verse) == "_"));
            if (!note.key || syllable == "*") continue;
            const bool isStrong =
                (start % tune_.BarTicks()) % (tune_.denominator == 8 ? 3 * tuneQuarter / 2 : 2 * tuneQuarter) == 0;
            const CMidiEvent noteOn{.ticks = start,
                                    .value1 = note.key,
                                    .value2 = isStrong ? 96 : 86,
                                    .status = int16_t(144 | channel),
                                    .track = -1};
            song_->AddNote(noteOn, start + (tick - start) * 19 / 20);
            if (syllable.empty() || syllable == "_") continue;
            song_->Add({.ticks = start, .status = LyricMeta, .track = -1},
                       Lyric(syllable, i == notes.size(), lineLength));
        }
    }

    /// A syllable as it is sung and shown. Lines end with a phrase, verses with an empty line.
    static std::string Lyric(std::string syllable, bool isLast, size_t& lineLength) {
        constexpr size_t longEnough = 24;
        lineLength += syllable.size();
        if (!syllable.ends_with(' ')) return syllable;
        const bool endsPhrase = syllable.find_first_of(",.;:?!") != syllable.npos;
        if (!isLast && (!endsPhrase || lineLength < longEnough)) return syllable;
        lineLength = 0;
        syllable.back() = '\r';
        return isLast ? syllable + '\r' : syllable;
    }

    static const std::string& SyllableOf(const TuneNote& note, int32_t verse) {
        static const std::string none;
        return note.syllables.empty() ? none : note.syllables[std::min(size_t(verse), note.syllables.size() - 1)];
    }

    const Tune& tune_;
    const CStyle& style_;
    std::shared_ptr<CMidiSequence> song_ = std::make_shared<CMidiSequence>();
    std::vector<ChordAt> chords_;
    std::set<std::string> played_;
};

}  // namespace

std::shared_ptr<CMidiSequence> BuildSong(const Tune& tune, const std::shared_ptr<CStyle>& style) {
    return Arranger(tune, style).Arrange();
}

}  // namespace content
