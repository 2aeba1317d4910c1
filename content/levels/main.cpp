// Measures how loud styles and songs sound on the software synthesizer: in all, and drums, bass and the others by
// themselves. Levels are in decibels, weighted as ears hear.

#include <fluidsynth.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <future>
#include <iterator>
#include <memory>
#include <numbers>
#include <string>
#include <vector>

#include "style/StyleWalk.h"

namespace {

constexpr double rate = 22050;
constexpr const char* font = "/usr/share/sounds/sf2/TimGM6mb.sf2";

/// One step of the weighting that loudness meters use.
class Filter {
public:
    Filter(double b0, double b1, double b2, double a0, double a1, double a2)
        : b0_(b0 / a0), b1_(b1 / a0), b2_(b2 / a0), a1_(a1 / a0), a2_(a2 / a0) {}

    double operator()(double in) {
        const double out = b0_ * in + s1_;
        s1_ = b1_ * in - a1_ * out + s2_;
        s2_ = b2_ * in - a2_ * out;
        return out;
    }

    static Filter Shelf() {
        const double k = std::tan(std::numbers::pi * 1681.97 / rate), q = 0.70718, high = std::pow(10, 3.99984 / 20);
        const double middle = std::pow(high, 0.49967);
        return {high + middle * k / q + k * k,
                2 * (k * k - high),
                high - middle * k / q + k * k,
                1 + k / q + k * k,
                2 * (k * k - 1),
                1 - k / q + k * k};
    }
    static Filter HighPass() {
        const double k = std::tan(std::numbers::pi * 38.1355 / rate), q = 0.50033;
        return {1, -2, 1, 1 + k / q + k * k, 2 * (k * k - 1), 1 - k / q + k * k};
    }

private:
    double b0_, b1_, b2_, a1_, a2_, s1_ = 0, s2_ = 0;
};

/// Adds up the power of short blocks; pauses don't count.
class Meter {
public:
    void Take(float left, float right) {
        peak = std::max({peak, std::abs(left), std::abs(right)});
        const double l = high_[0](shelf_[0](left)), r = high_[1](shelf_[1](right));
        sum_ += l * l + r * r;
        if (++count_ < int32_t(0.4 * rate)) return;
        blocks_.push_back(sum_ / count_);
        sum_ = count_ = 0;
    }

    double Level() const {
        if (blocks_.empty()) return -99;
        const double quiet = *std::max_element(blocks_.begin(), blocks_.end()) * std::pow(10, -2.5);
        double sum = 1e-12;
        int32_t count = 1;
        for (const double block : blocks_)
            if (block > quiet) sum += block, ++count;
        return 10 * std::log10(sum / std::max(1, count - 1));
    }

    float peak = 0;

private:
    Filter shelf_[2]{Filter::Shelf(), Filter::Shelf()}, high_[2]{Filter::HighPass(), Filter::HighPass()};
    std::vector<double> blocks_;
    double sum_ = 0;
    int32_t count_ = 0;
};

/// The synthesizer as the engine sets it up, played faster than it sounds.
class Sound {
public:
    Sound() {
        fluid_set_log_function(FLUID_WARN, nullptr, nullptr);
        fluid_settings_setnum(settings_, "synth.gain", 0.5);
        fluid_settings_setnum(settings_, "synth.sample-rate", rate);
        fluid_settings_setnum(settings_, "synth.chorus.level", 0.25);
        fluid_settings_setstr(settings_, "synth.midi-bank-select", "gs");
        synth_ = new_fluid_synth(settings_);
        if (fluid_synth_sfload(synth_, font, 1) == FLUID_FAILED) std::fprintf(stderr, "no sound font\n");
    }
    ~Sound() {
        delete_fluid_synth(synth_);
        delete_fluid_settings(settings_);
    }
    Sound(const Sound&) = delete;

    void Send(int32_t status, int32_t data1, int32_t data2) {
        const int32_t channel = ChannelOfStatus(status), kind = KindOfStatus(status);
        if (kind == MidiStatus::NoteOff) fluid_synth_noteoff(synth_, channel, data1);
        if (kind == MidiStatus::NoteOn) fluid_synth_noteon(synth_, channel, data1, data2);
        if (kind == MidiStatus::Controller) fluid_synth_cc(synth_, channel, data1, data2);
        if (kind == MidiStatus::Program) fluid_synth_program_change(synth_, channel, data1);
        if (kind == MidiStatus::PitchWheel) fluid_synth_pitch_bend(synth_, channel, data1 + data2 * 128);
    }

    void Play(double seconds, Meter& meter) {
        owed_ += seconds * rate;
        std::vector<float> left(size_t(std::max(0.0, owed_))), right(left.size());
        owed_ -= double(left.size());
        fluid_synth_write_float(synth_, int(left.size()), left.data(), 0, 1, right.data(), 0, 1);
        for (size_t i = 0; i < left.size(); ++i) meter.Take(left[i], right[i]);
    }

private:
    fluid_settings_t* settings_ = new_fluid_settings();
    fluid_synth_t* synth_;
    double owed_ = 0;
};

std::vector<uint8_t> ReadBytes(const std::filesystem::path& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), std::istreambuf_iterator<char>()};
}

/// A Main with its fill over a common turn of chords.
Meter MeasureMain(const CStyle& style, char letter, const StyleVolumes& volumes) {
    constexpr CChord chords[] = {{0, 0}, {9, 8}, {2, 10}, {7, 19}};
    Sound sound;
    Meter meter;
    const StylePreferences preferences;
    CStyleVoicing voicing(
        CStyleVoicing::User::StylePlayer, StyleSound(preferences),
        [&](int32_t status, int32_t data1, int32_t data2, bool) { sound.Send(status, data1, data2); });
    voicing.Start(style, volumes);
    CStyleWalk walk(style, voicing);
    const std::string name(1, letter);
    const int32_t bar = style.BarTicks(style.FirstTick(1)) * 480 / style.ticksPerQuarter;
    for (int32_t now = 0; now < 8 * bar; ++now) {
        if (now == 0) walk.Begin(style.PartNamed("Main " + name));
        if (now == 7 * bar) walk.Begin(style.PartNamed(("Fill In " + name).append(name)));
        walk.Step(now, [&] {
            if (now % bar == 0) voicing.SetChord(chords[now / bar % 4], now);
        });
        sound.Play(60.0 / style.tempo / 480, meter);
    }
    return meter;
}

std::string StyleLine(const std::filesystem::path& path) {
    const auto style = CStyle::Read(ReadBytes(path));
    if (!style) return {};
    std::string line = path.stem().string();
    line.resize(16, ' ');
    float peak = 0;
    const auto add = [&](const Meter& meter) {
        char text[16];
        std::snprintf(text, sizeof text, " %6.1f", meter.Level());
        line += text;
        peak = std::max(peak, meter.peak);
    };
    for (const char letter : {'A', 'B', 'C', 'D'}) add(MeasureMain(*style, letter, {}));
    line += " |";
    add(MeasureMain(*style, 'C', {.bassOff = true, .otherOff = true}));
    add(MeasureMain(*style, 'C', {.drumsOff = true, .otherOff = true}));
    add(MeasureMain(*style, 'C', {.drumsOff = true, .bassOff = true}));
    char text[16];
    std::snprintf(text, sizeof text, " | %4.2f", double(peak));
    return line + text;
}

/// Plays some channels of a song, with a meter for each variation.
std::vector<Meter> MeasureSections(const CMidiSequence& song, int32_t firstChannel, int32_t lastChannel) {
    Sound sound;
    std::vector<Meter> meters(1);
    int32_t now = 0, tempo = song.tempo;
    for (int32_t id = song.First(); id; id = song.Next(id)) {
        const CMidiEvent& event = song.At(id);
        sound.Play((event.ticks - std::exchange(now, event.ticks)) * 60.0 / tempo / song.ticksPerQuarter,
                   meters.back());
        if (event.status == MetaType::Tempo) tempo = event.value1;
        if (event.status == PseudoEventStatus::Variation && !song.Details(id).text.starts_with("Fill") && now > 0)
            meters.emplace_back();
        const int32_t channel = ChannelOfStatus(event.status);
        const bool isHeard = !IsNoteOn(event.status) || (channel >= firstChannel && channel <= lastChannel);
        if (IsChannelMessage(event.status) && isHeard) sound.Send(event.status, event.value1, event.value2);
    }
    return meters;
}

/// The level of all, and how far the voices are above the band, section by section.
std::string SongLine(const std::filesystem::path& path) {
    CMidiSequence song;
    if (!song.ReadFile(ReadBytes(path))) return {};
    const auto all = MeasureSections(song, 0, 15), voices = MeasureSections(song, 0, 7),
               band = MeasureSections(song, 8, 15);
    std::string line = path.stem().string().substr(0, 24);
    line.resize(24, ' ');
    float peak = 0;
    for (size_t i = 0; i < all.size(); ++i) {
        peak = std::max(peak, all[i].peak);
        const double above = voices[i].Level() - band[i].Level();
        char text[32];
        std::snprintf(text, sizeof text, above > -20 ? " %.0f(%+.1f)" : " %.0f", all[i].Level(), above);
        line += text;
    }
    return line + " | " + std::to_string(peak).substr(0, 4);
}

}  // namespace

int main(int count, char** paths) {
    if (count < 2)
        std::puts(
            "usage: measure-levels FILES\nstyles: Main A to D | drums, bass, others of Main C | peak\nsongs: each "
            "section "
            "(voices above the band) | peak");
    const Sound first;  // fills tables that all share
    std::vector<std::future<std::string>> lines;
    for (int i = 1; i < count; ++i) {
        const std::filesystem::path path = paths[i];
        lines.push_back(std::async(std::launch::deferred,
                                   [path] { return path.extension() == ".mid" ? SongLine(path) : StyleLine(path); }));
    }
    constexpr size_t together = 4;
    for (size_t i = 0; i < lines.size(); i += together) {
        std::vector<std::future<std::string>> running;
        for (size_t k = i; k < std::min(lines.size(), i + together); ++k)
            running.push_back(std::async(std::launch::async, [&, k] { return lines[k].get(); }));
        for (auto& line : running) std::puts(line.get().c_str());
        std::fflush(stdout);
    }
}
