#include "BuildStyle.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "Band.h"

namespace content {

namespace {

constexpr int32_t resolution = 1920;
constexpr std::array mainLetters{'A', 'B', 'C', 'D'};
constexpr int32_t meanVelocity = 80;  // to which the program brings all styles

class Builder {
public:
    explicit Builder(const StyleSheet& sheet) : sheet_(sheet), band_(sheet) {
        for (const char letter : mainLetters) {
            const std::string name(1, letter);
            patterns_.emplace_back("Main " + name, band_.Main(letter));
            patterns_.emplace_back(("Fill In " + name).append(name), band_.Fill(letter, letter));
        }
        patterns_.emplace_back("Fill In AB", band_.Fill('A', 'B'));
        patterns_.emplace_back("Fill In BA", band_.Fill('B', 'A'));
        style_->SetSignature({sheet.numerator, sheet.denominator}, resolution);
        style_->SetTempo(sheet.tempo);
        GiveChannels();
    }

    std::shared_ptr<CStyle> Build() {
        for (const auto& [name, part] : patterns_) Add(name, part);
        for (const auto& [letter, form] : sheet_.intros) AddWritten("Intro ", letter, form, band_.Intro(letter));
        for (const auto& [letter, form] : sheet_.endings) AddWritten("Ending ", letter, form, band_.Ending(letter));
        if (!sheet_.stop.bars.empty()) Add("Break AA", band_.Break());
        for (const Voice& voice : voices_) Set(voice);
        style_->PairNotes();
        style_->Finish();
        Level();
        return style_;
    }

private:
    /// A player's track for one family of chords.
    struct Voice {
        const Player* player;
        Family family;
        int32_t track, channel, pan;
    };

    /// Drums and bass have the channels of their own; the others share the rest. Tracks for minor and seventh chords
    /// take source channels that nothing plays on.
    void GiveChannels() {
        constexpr std::array<int32_t, 6> channels{11, 12, 13, 14, 15, 8};
        constexpr std::array<int32_t, 6> places{44, 84, 54, 74, 34, 94};  // from left to right
        size_t others = 0, placed = 0;
        int32_t spare = 0;
        for (const Player& player : sheet_.players) {
            int32_t channel = MidiChannel::Drums, pan = 64;
            if (player.role == Role::Bass) channel = MidiChannel::Bass;
            if (player.role > Role::Bass) {
                if (others == channels.size()) throw std::runtime_error(sheet_.name + " has too many players");
                channel = channels[others++];
                if (player.role != Role::Pad) pan = places[placed++];
            }
            for (const Family family : families) {
                if (family != Family::Major && !HasOwn(player, family)) continue;
                voices_.push_back({&player, family, family == Family::Major ? channel : spare++, channel, pan});
            }
        }
        if (spare > 8) throw std::runtime_error(sheet_.name + " has too many tracks");
    }

    bool HasOwn(const Player& player, Family family) const {
        const auto isIts = [&](const Performance& played) {
            return played.player == &player && played.family == family;
        };
        return std::any_of(patterns_.begin(), patterns_.end(), [&](const auto& pattern) {
            return std::any_of(pattern.second.begin(), pattern.second.end(), isIts);
        });
    }

    const Voice& VoiceOf(const Performance& played) const {
        return *std::find_if(voices_.begin(), voices_.end(), [&](const Voice& voice) {
            return voice.player == played.player && voice.family == played.family;
        });
    }

    /// The instruments, in the control area.
    void Set(const Voice& voice) {
        const bool isDrums = voice.channel == MidiChannel::Drums;
        const auto add = [&](int32_t kind, int32_t value1, int32_t value2) {
            style_->Add({.value1 = value1, .value2 = value2, .status = int16_t(kind | voice.track), .track = -1});
        };
        if (isDrums && std::exchange(drumsSet_, true)) return;
        add(MidiStatus::Program, isDrums ? sheet_.kit : voice.player->program, 0);
        add(MidiStatus::Controller, ControllerNumber::Volume, isDrums ? sheet_.drumVolume : voice.player->volume);
        add(MidiStatus::Controller, ControllerNumber::Pan, voice.pan);
        add(MidiStatus::Controller, ControllerNumber::Expression, sheet_.level);
        add(MidiStatus::Controller, ControllerNumber::Reverb, 40);
        CStyleTrack settings;
        settings.destination = voice.channel;
        style_->SetTrack(0, voice.track, settings);
    }

    /// The wheel comes up from a semitone below, quickly at first.
    void AddSlide(int32_t track, int32_t start, int32_t end) {
        constexpr std::array<int32_t, 6> wheel{32, 42, 51, 57, 62, 64};
        for (size_t i = 0; i < wheel.size(); ++i)
            style_->Add({.ticks = start + (end - start) * int32_t(i) / int32_t(wheel.size()),
                         .value2 = wheel[i],
                         .status = int16_t(MidiStatus::PitchWheel | track),
                         .track = -1});
    }

    int32_t AddNotes(const std::string& name, const Part& part) {
        double end = 1;
        for (const Performance& played : part)
            for (const BandNote& note : played.notes) end = std::max(end, note.tick + 1);
        const int32_t bars = int32_t(std::ceil(end / band_.BarTicks()));
        style_->AddPart(name, bars, 0, false, false);
        const int32_t added = int32_t(style_->Parts().size()) - 1, first = style_->FirstTick(added);
        for (int32_t track = 0; track < 16; ++track) style_->SetTrack(added, track, {});
        const auto ticks = [](double tick) { return int32_t(std::lround(tick * resolution / 480)); };
        std::vector<std::pair<CMidiEvent, int32_t>> notes;
        for (const Performance& played : part)
            for (const BandNote& note : played.notes) {
                const int32_t tick = first + std::max(0, ticks(note.tick));
                const int32_t end = std::min(tick + std::max(40, ticks(note.length)), style_->LastTick(added));
                if (note.slide > 0) AddSlide(VoiceOf(played).track, tick, std::min(tick + ticks(note.slide), end));
                notes.push_back({{.ticks = tick,
                                  .value1 = note.key,
                                  .value2 = std::clamp(note.velocity, 1, 127),
                                  .status = int16_t(MidiStatus::NoteOn | VoiceOf(played).track),
                                  .track = -1},
                                 end});
            }
        const auto earlier = [](const auto& a, const auto& b) { return a.first.ticks < b.first.ticks; };
        std::stable_sort(notes.begin(), notes.end(), earlier);
        for (const auto& [note, end] : notes) style_->AddNote(note, end);
        return added;
    }

    void Add(const std::string& name, const Part& part) {
        const int32_t added = AddNotes(name, part);
        for (const Performance& played : part) {
            CStyleTrack settings = band_.Follow(*played.player, played.family);
            settings.destination = VoiceOf(played).channel;
            settings.types = TypesOf(played.family);
            for (const Family family : families) {
                const auto isTwin = [&](const Performance& other) {
                    return other.player == played.player && other.family == family;
                };
                const bool others = std::any_of(part.begin(), part.end(), isTwin);
                if (played.family == Family::Major && !others) settings.types |= TypesOf(family);
            }
            style_->SetTrack(added, VoiceOf(played).track, settings);
        }
    }

    /// The engine takes the volume back when the part is over.
    void StepForward(int32_t part, const Voice& voice, int32_t decibels) {
        const long volume = std::lround(voice.player->volume * std::pow(10, decibels / 40.0));
        style_->Add({.ticks = style_->FirstTick(part),
                     .value1 = ControllerNumber::Volume,
                     .value2 = int32_t(std::min(volume, 127L)),
                     .status = int16_t(MidiStatus::Controller | voice.track),
                     .track = -1});
    }

    /// Intros and endings stand on chords of their own and only move with the key, between major and minor too.
    void AddWritten(const std::string& kind, char letter, const Form& form, const Part& part) {
        const int32_t added = AddNotes(kind + letter, part);
        for (const Performance& played : part) {
            if (form.IsSoloist(*played.player)) StepForward(added, VoiceOf(played), form.decibels);
            CStyleTrack settings = band_.Follow(*played.player, Family::Major);
            settings.destination = VoiceOf(played).channel;
            if (played.player->role != Role::Drum) {
                const auto [lowest, highest] = std::ranges::minmax(played.notes, {}, &BandNote::key);
                const int32_t rises = std::min(6, settings.highNote - highest.key);  // as far as his instrument goes
                settings.sourceType = CChord::Read(form.IsMinor() ? "Cm" : "C").type;
                settings.ntr = CStyleTrack::RootTransposed;
                settings.ntt = CStyleTrack::HarmonicMinor;
                settings.highKey = std::clamp(settings.lowNote - lowest.key + 11, std::max(rises, 0), 11);
                settings.retrigger = CStyleTrack::Restart;
            }
            style_->SetTrack(added, VoiceOf(played).track, settings);
        }
    }

    /// Brings the mean velocity to that of all styles.
    void Level() {
        const double factor = meanVelocity / style_->Facts().velocity;
        for (int32_t id = style_->First(); id; id = style_->Next(id)) {
            CMidiEvent event = style_->At(id);
            if (!IsNoteOn(event.status)) continue;
            event.value2 = std::clamp(int32_t(std::lround(event.value2 * factor)), 1, 127);
            style_->Change(id, event);
        }
    }

    const StyleSheet& sheet_;
    const Band band_;
    std::vector<std::pair<std::string, Part>> patterns_;  // Mains and fills by name
    std::shared_ptr<CStyle> style_ = std::make_shared<CStyle>();
    std::vector<Voice> voices_;
    bool drumsSet_ = false;
};

}  // namespace

std::shared_ptr<CStyle> BuildStyle(const StyleSheet& sheet) { return Builder(sheet).Build(); }

}  // namespace content
