#include "live/LiveControl.h"

#include <algorithm>
#include <mutex>
#include <numeric>
#include <utility>

#include "live/LiveFunctions.h"
#include "play/Clock.h"
#include "zephnumbers.h"

using namespace LiveFunctionNumber;

namespace {

constexpr int32_t volumeStep = 10, loudest = 200;
constexpr int32_t tempoStep = 5;
constexpr int32_t mostVariety = 10;
constexpr int64_t millisecond = 1'000'000;
constexpr int64_t longestTap = 2000 * millisecond;

void Step(int32_t& value, int32_t change, int32_t most) { value = std::clamp(value + change, 0, most); }

/// Folders may have moved since a preset was made.
std::string_view FileName(std::string_view path) { return path.substr(path.rfind('/') + 1); }

}  // namespace

CLiveControl::CLiveControl(const LiveParts& parts)
    : parts_(parts),
      preferences_(parts.preferences),
      melody_(parts.out, parts.styleSound.preferences, parts.preferences),
      recorder_(parts_, state_, melody_),
      player_(parts_, state_, melody_, recorder_, [this] { StyleBegan(); }),
      input_(parts_, state_, melody_, *this) {
    const LiveSettings settings = LiveSettings::Default();
    melody_.SetVoices(settings.keys->voices, settings.voice);
}

void CLiveControl::MidiInput(int32_t status, int32_t data1, int32_t data2) {
    const std::lock_guard lock(state_.lock);
    input_.Receive(status, data1, data2);
}

// Styles

void CLiveControl::StyleLoaded(int32_t slot, std::string_view path) {
    paths_[size_t(slot)] = path;
    const LiveStyle* style = CopyStyle(slot);
    const std::lock_guard lock(state_.lock);
    if (style) player_.SetStyle(*style, CStylePlayer::When::NextBar);
}

int32_t CLiveControl::SlotForStyle() const {
    const std::lock_guard lock(state_.lock);
    if (player_.Style() != player_.NextStyle()) return -1;
    return player_.Style() && player_.Style()->slot == 1 ? 0 : 1;
}

void CLiveControl::PlayStyles() {
    const std::lock_guard lock(state_.lock);
    UseFileType(LiveFileType::Style);
}

void CLiveControl::SwitchStyle(int32_t slot) {
    const LiveStyle* style = CopyStyle(slot);
    const std::lock_guard lock(state_.lock);
    if (style) player_.SetStyle(*style, CStylePlayer::When::Now);
}

int32_t CLiveControl::ActiveStyle() const {
    const std::lock_guard lock(state_.lock);
    return player_.Style() ? player_.Style()->slot : 0;
}

void CLiveControl::SelectPart(int32_t part) {
    FollowStyles();
    if (part == 0 && parts_.window != WindowId::StyleEditor) return;
    const std::lock_guard lock(state_.lock);
    player_.SelectPart(part);
}

void CLiveControl::SendControlData() {
    FollowStyles();
    const std::lock_guard lock(state_.lock);
    if (!parts_.transport.IsPlaying() && state_.fileType == LiveFileType::Style)
        parts_.transport.SetTempo(state_.tempo);
    if (!parts_.transport.IsPlaying()) EndFades();
    player_.SendControlData();
}

/// A song that fades out leaves its channels silent, and neither styles nor voices need set the expression.
void CLiveControl::EndFades() {
    constexpr int32_t full = 127;
    for (int32_t channel = 0; channel < 16; ++channel)
        if (parts_.port.State(channel).values[ControllerNumber::Expression] >= 0)
            parts_.port.SendMidiMessage(MidiStatus::Controller + channel, ControllerNumber::Expression, full);
}

CChord CLiveControl::Chord() const {
    const std::lock_guard lock(state_.lock);
    return state_.chord;
}

void CLiveControl::SetAuditionChord(const CChord& chord) {
    const std::lock_guard lock(state_.lock);
    state_.chord = chord;
    state_.hasChord = state_.dashboardChanged = true;
    melody_.SetChord(chord);
}

const LiveStyle* CLiveControl::CopyStyle(int32_t slot) {
    const std::shared_ptr<CStyle>& style = parts_.styles[size_t(slot)];
    if (!style) return nullptr;
    auto copy = std::static_pointer_cast<const CStyle>(style->Copy());
    std::string path = size_t(slot) < paths_.size() ? paths_[size_t(slot)] : std::string();
    styles_.push_back(
        std::make_unique<StyleCopy>(StyleCopy{{slot, std::move(path), std::move(copy)}, style, style->ChangeCount()}));
    return &styles_.back()->live;
}

/// The player gets a new copy of a style that has been edited.
void CLiveControl::FollowStyles() {
    std::array<const LiveStyle*, 2> played{};
    {
        const std::lock_guard lock(state_.lock);
        played = {player_.NextStyle(), player_.Style()};
    }
    if (played[0] && played[1]->slot == played[0]->slot) played[1] = nullptr;  // replaced at the next bar
    const auto refresh = [&](int32_t slot) {
        const LiveStyle* style = CopyStyle(slot);
        const std::lock_guard lock(state_.lock);
        if (style) player_.Refresh(*style);
    };
    if (!played[0]) return refresh(0);
    for (const LiveStyle* live : played) {
        const auto isCopy = [&](const auto& copy) { return &copy->live == live; };
        const auto copy = std::find_if(styles_.begin(), styles_.end(), isCopy);
        if (copy == styles_.end()) continue;
        const std::shared_ptr<CStyle>& style = parts_.styles[size_t(live->slot)];
        const bool isSame = (*copy)->source.lock() == style && style && (*copy)->changeCount == style->ChangeCount();
        if (!isSame) refresh(live->slot);
    }
}

std::vector<CLiveRecorder::Recording> CLiveControl::Follow(
    const std::function<std::shared_ptr<CMidiSequence>()>& newSong) {
    FollowStyles();
    std::vector<std::unique_ptr<StyleCopy>> unused;
    {
        const std::lock_guard lock(state_.lock);
        player_.FollowKeys();
        const auto isUsed = [&](const auto& copy) { return player_.Uses(copy->live); };
        const auto firstUnused = std::stable_partition(styles_.begin(), styles_.end(), isUsed);
        std::move(firstUnused, styles_.end(), std::back_inserter(unused));
        styles_.erase(firstUnused, styles_.end());
    }
    return recorder_.Collect(newSong);  // which may still name an unused style
}

void CLiveControl::StyleBegan() {
    const LiveStyle& style = *player_.Style();
    const CPreset* preset = nullptr;
    for (const int32_t waiting : waitingPresets_)
        if (FileName(menus_.Preset(waiting).path) == FileName(style.path)) preset = &menus_.Preset(waiting);
    waitingPresets_.clear();
    if (preset) {
        Apply(*preset);
    } else if (!state_.tempoBlocked) {
        ChangeTempo(style.style->tempo);
    }
}

// What happens

CLiveControl::Actions CLiveControl::TakeActions() {
    const std::lock_guard lock(state_.lock);
    Actions actions;
    const CStylePlayer::Place place = player_.Now();
    if (player_.IsRunning()) actions.beat = place.beatTicks ? place.tick / place.beatTicks + 1 : 1;
    const int32_t tempo = parts_.transport.Tempo();
    const bool tempoChanged = std::exchange(shownTempo_, tempo) != tempo;
    actions.dashboardChanged = std::exchange(state_.dashboardChanged, false) || tempoChanged;
    actions.key = input_.TakeSurfaceKey();
    actions.songStart = std::exchange(songStart_, {});
    return actions;
}

bool CLiveControl::SongWaits() const {
    const std::lock_guard lock(state_.lock);
    return songStart_ == 0;
}

CStylePlayer::Place CLiveControl::Place() const {
    const std::lock_guard lock(state_.lock);
    return player_.Now();
}

CLiveControl::Dashboard CLiveControl::TakeDashboard() {
    const std::lock_guard lock(state_.lock);
    Dashboard dashboard{.tempo = parts_.transport.Tempo(),
                        .tempoBlocked = state_.tempoBlocked,
                        .transposition = state_.transposition,
                        .volumes = state_.volumes,
                        .drumsOff = state_.drumsOff,
                        .bassOff = state_.bassOff,
                        .otherOff = state_.otherOff,
                        .leftOff = state_.leftOff,
                        .lyricsMaximised = state_.lyrics.maximised,
                        .lyricsScroll = std::exchange(state_.lyrics.scroll, 0),
                        .bigFont = state_.lyrics.bigFont,
                        .paused = state_.paused,
                        .velocityVariety = state_.velocityVariety,
                        .pitchVariety = state_.pitchVariety,
                        .bassVariety = state_.bassVariety};
    const int32_t part = player_.Parts().Part();
    if (part > 0) dashboard.part = player_.Style()->style->Part(part).name;
    dashboard.chord = state_.minorPedal  ? "** MINOR **"
                      : !state_.chordsOn ? "** OFF **"
                      : state_.hasChord  ? state_.chord.Name()
                                         : "";
    dashboard.voice = melody_.VoiceName(melody_.Voice());
    return dashboard;
}

LiveState::Lyrics CLiveControl::Lyrics() const {
    const std::lock_guard lock(state_.lock);
    return state_.lyrics;
}

// What the musician asks

bool CLiveControl::DoFunction(int32_t function) {
    FollowStyles();
    const std::lock_guard lock(state_.lock);
    return Do(function, Press::Once);
}

void CLiveControl::SetChord(const CChord& chord) {
    FollowStyles();
    const std::lock_guard lock(state_.lock);
    player_.SetChord(chord);
}

void CLiveControl::SetTempo(int32_t tempo) {
    const std::lock_guard lock(state_.lock);
    ChangeTempo(tempo);
}

void CLiveControl::SetVoice(int32_t voice) {
    const std::lock_guard lock(state_.lock);
    SelectVoice(voice);
}

void CLiveControl::SwitchAccompanimentOn() {
    const std::lock_guard lock(state_.lock);
    if (!state_.drumsOff && !state_.bassOff && !state_.otherOff) return;
    state_.drumsOff = state_.bassOff = state_.otherOff = false;
    state_.dashboardChanged = true;
    VolumesChanged();
}

bool CLiveControl::Do(int32_t function, Press press) {
    if (press == Press::Up) {
        if (function >= HeldFillA && function <= HeldFillD)
            player_.AskFor([&](Sections& sections) { sections.ReleaseFill(function - HeldFillA); });
        return false;
    }
    state_.dashboardChanged = true;
    if (function < 0 || function >= LiveFunctionNumber::FirstMultiVoice)
        return SelectVoice(function - LiveFunctionNumber::FirstMultiVoice), false;
    if (DoSection(function, press) || DoSetting(function)) return false;
    switch (function) {
        case StartStop:
            StartOrStop();
            break;
        case TempoUp:
            ChangeTempo(parts_.transport.Tempo() + tempoStep);
            break;
        case TempoDown:
            ChangeTempo(parts_.transport.Tempo() - tempoStep);
            break;
        case TapTempo:
            Tap();
            break;
        case Silence:
            parts_.port.AllNotesOff();
            break;
        case PauseRestart:
            PauseOrRestart();
            break;
        case Attention:
            input_.PayAttention();
            break;
        case ExitMenu:
            menus_.Exit();
            return true;
        case DefineHighestChordKey:
            input_.Define(LiveInput::Border::HighestChordKey);
            break;
        case DefineSplitArea:
            input_.Define(LiveInput::Border::SplitKey);
            break;
        default:
            break;
    }
    return false;
}

/// What concerns the parts of the style.
bool CLiveControl::DoSection(int32_t function, Press press) {
    const bool hasLetter = function >= IntroA && function <= FillInMainD;
    const bool isSection = function <= IntroEnding || hasLetter || (function >= BarLoop && function <= HeldFillD);
    if (!isSection || state_.fileType != LiveFileType::Style) return isSection;
    player_.AskFor([&](Sections& sections) {
        const int32_t letter = sections.MainLetter(), held = function - HeldFillA;
        if (hasLetter) {
            const int32_t row = function - IntroA + (function > FillInMainD - 2);  // past the Intro D that isn't there
            const std::array ask{&Sections::AskIntro, &Sections::AskMain, &Sections::AskFill, &Sections::AskEnding};
            (sections.*ask[size_t(row % 4)])(row / 4);
        } else if (function == VariationUp) {
            sections.AskNextMain(1);
        } else if (function == VariationDown) {
            sections.AskNextMain(-1);
        } else if (function == FillIn) {
            sections.AskFill(letter);
        } else if (function == IntroEnding && player_.IsRunning() && !sections.EndingPlaysOrWaits()) {
            sections.AskEnding(letter);
        } else if (function == IntroEnding) {
            sections.AskIntro(letter);
        } else if (function == BarLoop) {
            sections.ToggleBarLoop();
        } else {
            sections.HoldFill(held);
            if (press == Press::Once) sections.ReleaseFill(held);
        }
    });
    return true;
}

/// What changes a value of the state.
bool CLiveControl::DoSetting(int32_t function) {
    const int32_t direction = function % 2 ? 1 : -1;
    if (function >= MelodyUp && function <= OtherDown) {
        LiveVolumes& volumes = state_.volumes;
        const std::array values{&volumes.melody, &volumes.accompaniment, &volumes.drums, &volumes.bass, &volumes.other};
        Step(*values[size_t(function - MelodyUp) / 2], direction * volumeStep, loudest);
        VolumesChanged();
        return true;
    }
    if (function >= VelocityVarietyUp && function <= BassVarietyDown) {
        const std::array values{&state_.velocityVariety, &state_.pitchVariety, &state_.bassVariety};
        Step(*values[size_t(function - VelocityVarietyUp) / 2], direction, mostVariety);
        return true;
    }
    if (function >= FullFingered && function <= Guitar) return SetMethod(function - FullFingered), true;
    if (function >= PresetVoice1 && function <= PresetVoice4) {
        SelectVoice(state_.presetVoices[size_t(function - PresetVoice1)]);
        return true;
    }

    LiveState::Lyrics& lyrics = state_.lyrics;
    const auto toggle = [](bool& value) { value = !value; };
    switch (function) {
        case FreeForm:
            SetMethod(int32_t(ChordMethod::FreeForm));
            return true;
        case TransposeUp:
            ++state_.transposition;
            return true;
        case TransposeDown:
            --state_.transposition;
            return true;
        case LeftHandSwitch:
            toggle(state_.leftOff);
            if (state_.leftOff) melody_.EndNotes(CMelody::Hand::Left);
            return true;
        case DrumsSwitch:
        case BassSwitch:
        case OtherSwitch:
            toggle(function == DrumsSwitch  ? state_.drumsOff
                   : function == BassSwitch ? state_.bassOff
                                            : state_.otherOff);
            VolumesChanged();
            return true;
        case BlockTempo:
            toggle(state_.tempoBlocked);
            return true;
        case MinorPedal:
            toggle(state_.minorPedal);
            return true;
        case MaximizeLyrics:
            lyrics.maximised = lyrics.maximised > 0 ? lyrics.maximised - 1 : 1 - lyrics.maximised;
            return true;
        case ScrollDown:
            lyrics.scroll = 1;
            return true;
        case ScrollUp:
            lyrics.scroll = -1;
            return true;
        case BigFont:
            lyrics.bigFont = !lyrics.bigFont;
            return true;
        case ChordsSwitch:
            toggle(state_.chordsOn);
            return true;
        default:
            return false;
    }
}

void CLiveControl::MoveSlider(int32_t slider, int32_t value) {
    state_.dashboardChanged = true;
    if (slider == 0) return ChangeTempo(2 * value);
    LiveVolumes& volumes = state_.volumes;
    const std::array values{&volumes.drums, &volumes.bass, &volumes.other, &volumes.accompaniment, &volumes.melody};
    *values[size_t(slider - 1)] = value * loudest / 127;
    VolumesChanged();
}

void CLiveControl::SelectVoice(int32_t voice) {
    if (!CMelody::HasVoice(voice)) return;
    melody_.SetVoice(voice);
    recorder_.Voice(voice);
    state_.dashboardChanged = true;
}

void CLiveControl::SetMethod(int32_t method) {
    preferences_.method = method;
    state_.reader.SetMethod(ChordMethod(method));
}

void CLiveControl::VolumesChanged() {
    melody_.SetVolumes(state_.volumes.melody, state_.volumes.leftHand);
    player_.VolumesChanged();
}

void CLiveControl::ChangeTempo(int32_t tempo) {
    parts_.transport.SetTempo(tempo);
    state_.tempo = parts_.transport.Tempo();
    recorder_.Tempo(state_.tempo);
    state_.dashboardChanged = true;
}

void CLiveControl::Tap() {
    const int64_t now = Clock::Now(), interval = now - std::exchange(taps_.last, now);
    auto& intervals = taps_.intervals;
    const auto mean = [&] {
        const size_t count = std::min(taps_.count, intervals.size());
        return std::accumulate(intervals.begin(), intervals.begin() + ptrdiff_t(count), int64_t{0}) / int64_t(count);
    };
    if (interval >= longestTap) taps_.count = 0;
    if (interval >= longestTap || interval < millisecond) return;
    if (taps_.count && std::abs(interval - mean()) * 4 > mean()) taps_.count = 0;
    intervals[taps_.count++ % intervals.size()] = interval;
    ChangeTempo(int32_t((60'000 * millisecond + mean() / 2) / mean()));
}

void CLiveControl::StartOrStop() {
    brokenOff_ = {};
    if (parts_.transport.IsPlaying()) return parts_.transport.RequestStop();
    state_.paused = false;
    StartFile(state_.fileType, 0);
}

void CLiveControl::PauseOrRestart() {
    if (parts_.transport.IsPlaying()) {
        const int32_t tick = int32_t(parts_.transport.Position() / 1000);
        brokenOff_ = {player_.IsRunning() ? int32_t{LiveFileType::Style} : int32_t{LiveFileType::Song}, tick};
        parts_.transport.RequestStop();
        state_.paused = true;
        return;
    }
    state_.paused = !state_.paused;
    const auto [fileType, tick] = std::exchange(brokenOff_, {});
    if (!state_.paused && fileType >= 0) StartFile(fileType, tick);
}

/// Another file takes the place of what was broken off.
void CLiveControl::UseFileType(int32_t fileType) {
    state_.fileType = fileType;
    state_.dashboardChanged = true;
    if (brokenOff_.fileType >= 0) brokenOff_ = {fileType, 0};
}

/// Only the program's thread can start a song.
void CLiveControl::StartFile(int32_t fileType, int32_t tick) {
    if (fileType == LiveFileType::Style) return player_.Start();
    songStart_ = tick;
}

// Configuration

LiveSettings CLiveControl::Settings() const {
    const std::lock_guard lock(state_.lock);
    LiveSettings settings{.voice = melody_.Voice(),
                          .presetVoices = state_.presetVoices,
                          .volumes = state_.volumes,
                          .keys = menus_.Settings()};
    settings.keys->voices = melody_.Voices();
    return settings;
}

void CLiveControl::Use(LiveSettings settings) {
    const std::lock_guard lock(state_.lock);
    const int32_t voice = CMelody::HasVoice(settings.voice) ? settings.voice : 0;
    waitingPresets_.clear();
    if (settings.keys) {
        melody_.SetVoices(std::move(settings.keys->voices), voice);
        menus_.Use(std::move(*settings.keys));
    } else {
        melody_.SetVoice(voice);
    }
    state_.presetVoices = settings.presetVoices;
    state_.volumes = settings.volumes;
    state_.dashboardChanged = true;
    VolumesChanged();
}

void CLiveControl::SurfaceChanged(LiveSettings::Surface from) {
    const std::lock_guard lock(state_.lock);
    menus_.ChangeSurface(from, {preferences_.surface, preferences_.buttons});
}

void CLiveControl::PreferencesChanged() {
    const std::lock_guard lock(state_.lock);
    const auto method = ChordMethod(std::clamp(preferences_.method.load(), 0, int32_t(ChordMethod::FreeForm)));
    if (method != state_.reader.Method()) state_.reader.SetMethod(method);
    state_.paused = preferences_.confirmRestart == 1 && !parts_.transport.IsPlaying();
    state_.dashboardChanged = true;
    input_.ActivationChanged();
}
