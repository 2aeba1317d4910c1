#include "tools/Accompaniment.h"

#include <algorithm>
#include <array>
#include <cctype>

#include "play/Transport.h"
#include "style/StyleVoicing.h"
#include "tools/MessageWriter.h"
#include "tools/SongCues.h"
#include "tools/SongFrame.h"

namespace {

constexpr int32_t firstPad = 4, firstChannel = 8;  // of the accompaniment
constexpr int32_t mostBars = 9999;                 // so that no event that strayed makes the band play for days

constexpr std::string_view songPlayerMode = "crv";  // the directive ahead of a song of the song player

/// A chord held under the accompaniment, as directives of the song player ask for it.
struct ChordPad {
    char letter;
    int32_t channel, program;
    bool on = false;
    uint32_t keys = 0;  // that sound, from middle C on
};

/// Plays a song's styles to its chords, from the first tick to the last.
class Accompanist {
public:
    Accompanist(CMidiSequence& song, const StylePreferences& preferences)
        : song_(song),
          cues_(ReadCues(song)),
          end_(FindEnd()),
          hasPads_(song.At(song.First()).status == PseudoEventStatus::Directive &&
                   song.Details(song.First()).text == songPlayerMode),
          tempo_(song.tempo),
          voicing_(CStyleVoicing::User::AccompanimentBuilder, StyleSound(preferences),
                   [this](int32_t status, int32_t data1, int32_t data2, bool) {
                       if (ChannelOfStatus(status) >= firstChannel) writer_.Write(tick_, status, data1, data2);
                   }) {}

    void Play() {
        ExpectChord();
        for (int32_t next = NextTick(); next < End(); next = NextTick()) {
            tick_ = next;
            Step();
        }
        tick_ = End() - 1;  // the last notes end in their bar
        Rest();
        for (ChordPad& pad : pads_) Sound(pad, {});
        writer_.AddTo(song_);
    }

private:
    // Places in the song

    int32_t FindEnd() const {
        int32_t last = 0;
        for (int32_t id = song_.First(); id; id = song_.Next(id)) {
            const int32_t status = song_.At(id).status;
            const bool leads = status == PseudoEventStatus::Chord || status == PseudoEventStatus::Style ||
                               status == PseudoEventStatus::Variation || status == PseudoEventStatus::Directive;
            const bool plays = IsChannelMessage(status) && ChannelOfStatus(status) < firstChannel;
            if (leads || plays) last = song_.At(id).ticks - IsNoteOff(status);
        }
        return song_.BarStart(std::min(song_.BarAt(last), mostBars) + 1);
    }

    /// An ending is played out.
    int32_t End() const { return part_ && Part().kind == PartKind::Ending ? std::max(end_, partEnd_) : end_; }

    int32_t NextTick() const {
        int32_t next = cue_ < cues_.size() ? cues_[cue_].tick : INT32_MAX;
        if (part_) next = std::min(next, partEnd_);
        if (event_) next = std::min(next, PlaceOf(style_->At(event_).ticks));
        const int64_t noteEnd =
            (std::min<int64_t>(noteEnd_, INT32_MAX) * song_.ticksPerQuarter + playerQuarter - 1) / playerQuarter;
        return int32_t(std::max<int64_t>(std::min<int64_t>(next, noteEnd), tick_));
    }

    int64_t Time(int32_t tick) const { return int64_t{tick} * playerQuarter / song_.ticksPerQuarter; }
    int32_t PlaceOf(int32_t styleTick) const {
        const int64_t passed = styleTick - style_->FirstTick(part_);
        const int64_t place = partStart_ + passed * song_.ticksPerQuarter / style_->ticksPerQuarter;
        return int32_t(std::min<int64_t>(place, INT32_MAX));
    }

    // Playing

    void Step() {
        voicing_.EndDue(Time(tick_));
        const Cue* cue = cue_ < cues_.size() && cues_[cue_].tick == tick_ ? &cues_[cue_++] : nullptr;
        if (cue && !part_) TakeChord(*cue);  // a band that begins knows its chord
        if (cue && Follow(*cue)) {
            Enter();
        } else if (part_ && tick_ >= partEnd_) {
            GoOn();
        }
        const bool playsEvents = event_ && PlaceOf(style_->At(event_).ticks) <= tick_;
        if (playsEvents) voicing_.EndTick(event_);
        if (cue) TakeChord(*cue);
        if (playsEvents) PlayEvents();
        if (cue && (cue->chord || cue->textPosition))
            for (ChordPad& pad : pads_)
                if (pad.on) Sound(pad, chord_);
        if (cue && cue->tempo && tempoTick_ != tick_) tempo_ = *cue->tempo;
        noteEnd_ = voicing_.EndDue(Time(tick_));
    }

    void PlayEvents() {
        const int32_t next = voicing_.PlayTick(event_);
        for (; event_ != next; event_ = style_->Next(event_)) {
            const CMidiEvent& event = style_->At(event_);
            if (event.status == MetaType::Tempo && isFirstPass_ && !songPlayer_ && event.value1 != tempo_)
                SetTempo(event.value1);
        }
    }

    void TakeChord(const Cue& cue) {
        if (!cue.chord) return;
        if (*cue.chord != chord_) voicing_.SetChord(*cue.chord, Time(tick_));
        chord_ = *cue.chord;
        ExpectChord();
    }

    void ExpectChord() {
        const auto next = std::find_if(cues_.begin() + ptrdiff_t(cue_), cues_.end(),
                                       [&](const Cue& cue) { return cue.chord && cue.tick > tick_; });
        if (next != cues_.end()) voicing_.ExpectChord(*next->chord, Time(next->tick));
    }

    // Styles and parts

    /// Returns whether a part is to begin.
    bool Follow(const Cue& cue) {
        const auto& directives = cue.directives;
        songPlayer_ |= std::count(directives.begin(), directives.end(), songPlayerMode) > 0;
        if (cue.style) {
            style_ = cue.style;
            voicing_.Start(*style_, volumes_);
            if (tick_ > 0 || !songPlayer_) SetTempo(style_->tempo);
        }
        for (const std::string& directive : directives) Obey(directive);
        const bool isOther = !cue.part.empty() && (!part_ || cue.part != wanted_.name);
        if (isOther) wanted_ = CStylePart(cue.part);
        return isOther || cue.style;
    }

    /// The wanted part begins with the song's bar, if only on the way.
    void Enter() {
        part_ = style_ ? FindPart(*style_, wanted_.name) : 0;
        if (!part_) return Rest();
        if (wanted_.target >= 0) {
            mainLetter_ = wanted_.target;
        } else if (wanted_.kind == PartKind::Main || mainLetter_ < 0) {
            mainLetter_ = wanted_.letter;
        }
        isFirstPass_ = true;
        Begin(song_.BarStart(song_.BarAt(tick_)));
    }

    /// A part is over: a Main repeats, others lead to one.
    void GoOn() {
        const bool ends = Part().kind == PartKind::Ending;
        if (ends || (wanted_.kind != PartKind::Main && wanted_.kind != PartKind::Ending))
            wanted_ = CStylePart("Main " + std::string(1, char('A' + mainLetter_)));
        if (ends) return Rest();
        const int32_t before = std::exchange(part_, FindPart(*style_, wanted_.name));
        isFirstPass_ = part_ != before;
        Begin(partEnd_);
    }

    void Begin(int32_t start) {
        partStart_ = start;
        partEnd_ = std::max(PlaceOf(style_->EndTick(part_)), start + 1);
        voicing_.SetPart(part_, Time(start), Time(tick_));
        const int64_t passed = int64_t{tick_ - start} * style_->ticksPerQuarter + song_.ticksPerQuarter - 1;
        event_ = style_->FirstAt(style_->FirstTick(part_) + passed / song_.ticksPerQuarter);
    }

    /// No note, no pedal and no bent wheel stays.
    void Rest() {
        part_ = event_ = 0;
        if (style_) voicing_.SetPart(0, Time(tick_), Time(tick_));
    }

    const CStylePart& Part() const { return style_->Part(part_); }

    // Directives

    void Obey(std::string_view text) {
        if (text.empty() || text.size() > 2) return;
        const char letter = text[0];
        const int32_t digit = text.size() == 2 && std::isdigit(uint8_t(text[1])) ? text[1] - '0' : 0;
        if (letter == 't' || letter == 'T') {
            const int32_t change = 10 * std::max(digit, 1);
            SetTempo(std::clamp(tempo_ + (letter == 'T' ? change : -change), Transport::slowest, Transport::fastest));
        }
        if (letter == 'd' || letter == 'D') volumes_.drumsOff = letter == 'd';
        if (letter == 'b' || letter == 'B') volumes_.bassOff = letter == 'b';
        if (letter == 'i' || letter == 'I') volumes_.otherOff = letter == 'i';
        voicing_.SetVolumes(volumes_);
        for (ChordPad& pad : pads_)
            if (hasPads_ && std::tolower(letter) == pad.letter) Switch(pad, digit);
    }

    void SetTempo(int32_t tempo) {
        tempo_ = tempo;
        tempoTick_ = tick_;
        writer_.WriteTempo(tick_, tempo);
    }

    void Switch(ChordPad& pad, int32_t loudness) {
        pad.on = loudness > 0;
        if (!pad.on) return Sound(pad, {});
        writer_.Write(tick_, MidiStatus::Program | pad.channel, pad.program, 0);
        writer_.Write(tick_, MidiStatus::Controller | pad.channel, ControllerNumber::Volume, 10 * loudness);
    }

    void Sound(ChordPad& pad, const CChord& chord) {
        const uint32_t old = std::exchange(pad.keys, chord.Pitches());
        for (int32_t key = 0; key < 12; ++key) {
            if (old >> key & 1) writer_.Write(tick_, MidiStatus::NoteOff | pad.channel, 60 + key, 0);
            if (pad.keys >> key & 1) writer_.Write(tick_, MidiStatus::NoteOn | pad.channel, 60 + key, 100);
        }
    }

    CMidiSequence& song_;
    const std::vector<Cue> cues_;
    const int32_t end_;
    const bool hasPads_;

    int32_t tick_ = 0;
    size_t cue_ = 0;  // the next one
    bool songPlayer_ = false;
    int32_t tempo_, tempoTick_ = -1;  // running; where it was set
    CChord chord_;
    StyleVolumes volumes_;
    std::array<ChordPad, 3> pads_{{{'s', firstPad, 48}, {'y', firstPad + 1, 62}, {'o', firstPad + 2, 16}}};

    std::shared_ptr<const CStyle> style_;
    CStylePart wanted_{"Main A"};  // as the song names it
    int32_t mainLetter_ = -1;      // of the Main that an intro or fill leads to
    int32_t part_ = 0;             // 0: nothing plays
    int32_t partStart_ = 0, partEnd_ = 0;
    bool isFirstPass_ = false;  // of the part: its tempo counts
    int32_t event_ = 0;         // the next one of the pattern, 0 none
    int64_t noteEnd_ = INT64_MAX;

    MessageWriter writer_;
    CStyleVoicing voicing_;
};

/// Whether a part sets a tempo at its start.
bool SetsTempo(const CStyle& style, int32_t part) {
    const int32_t tick = style.FirstTick(part);
    for (int32_t id = style.FirstAt(tick); id && style.At(id).ticks == tick; id = style.Next(id))
        if (style.At(id).status == MetaType::Tempo) return true;
    return false;
}

}  // namespace

void BuildAccompaniment(CMidiSequence& song, const StylePreferences& preferences) {
    if (song.Styles().empty()) return;
    FitBars(song);
    FitIntrosAndEndings(song);
    Accompanist(song, preferences).Play();
}

void RemoveAccompaniment(CMidiSequence& song) {
    if (song.Styles().empty()) return;
    std::vector<int32_t> gone;
    std::shared_ptr<const CStyle> style;
    int32_t tempoTick = 0;  // where a style or part brings a tempo; files don't keep the mark
    for (int32_t id = song.First(); id; id = song.Next(id)) {
        const CMidiEvent& event = song.At(id);
        if (const auto named = StyleOf(song, id)) {
            style = named;
            tempoTick = event.ticks;
        }
        if (event.status == PseudoEventStatus::Variation && style) {
            const int32_t part = FindPart(*style, song.Details(id).text);
            if (part && SetsTempo(*style, part)) tempoTick = event.ticks;
        }
        const int32_t channel = ChannelOfStatus(event.status);
        const bool isPad = channel >= firstPad && channel < firstChannel - 1 && MessageWriter::IsMarked(event);
        const bool sounds = IsChannelMessage(event.status) && (channel >= firstChannel || isPad);
        const bool isTempo = event.status == MetaType::Tempo && event.ticks > 0 &&
                             (MessageWriter::IsMarked(event) || event.ticks == tempoTick);
        if (isTempo || (sounds && !(IsNoteOff(event.status) && event.partner))) gone.push_back(id);
    }
    for (const int32_t id : gone) song.Remove(id);
    CloseIntros(song);
}
