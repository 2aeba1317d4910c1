#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "live/KeyMenus.h"
#include "live/LiveInput.h"
#include "live/LiveParts.h"
#include "live/LiveRecorder.h"
#include "live/LiveSettings.h"
#include "live/LiveState.h"
#include "live/Melody.h"
#include "live/StylePlayer.h"

/// Everything that a musician does while playing live: functions, live keys with their menus and presets, and the notes
/// of the MIDI keyboards. Belongs to the program's thread but for MidiInput, Transposition and Record.
class CLiveControl final : private LiveActions, public LiveMessages {
public:
    explicit CLiveControl(const LiveParts& parts);

    // For MIDI input and output

    void MidiInput(int32_t status, int32_t data1, int32_t data2);
    int32_t Transposition() noexcept override { return state_.transposition; }
    void Record(int32_t status, int32_t data1, int32_t data2) noexcept override {
        recorder_.Message(status, data1, data2);
    }

    // Styles. Slots 0 and 1 are the live ones, of which one is active

    /// A new style has come into a live slot. It becomes active at once, or with the next bar of the one that plays.
    void StyleLoaded(int32_t slot, std::string_view path);
    int32_t SlotForStyle() const;    ///< the one that isn't active; -1 while a style waits for its bar
    void SwitchStyle(int32_t slot);  ///< at once
    int32_t ActiveStyle() const;
    void PlayStyles();  ///< and no longer songs
    void SelectPart(int32_t part);
    void SendControlData();
    CChord Chord() const;
    void SetAuditionChord(const CChord& chord);  ///< without playing anything

    // What happens while it plays

    /// To be called often: goes on with edited styles, and takes chords while no style plays. Returns the recordings
    /// that have ended.
    std::vector<CLiveRecorder::Recording> Follow(const std::function<std::shared_ptr<CMidiSequence>()>& newSong);

    struct Actions {
        int32_t beat = 0;  // from 1; 0 while no style plays
        bool dashboardChanged = false;
        std::optional<LiveInput::SurfaceKey> key;
        std::optional<int32_t> songStart;  // a function wants the song from this tick on
    };
    Actions TakeActions();
    bool SongWaits() const;  ///< to be started from its beginning
    CStylePlayer::Place Place() const;

    struct Dashboard {
        std::string part, chord, voice;  // part empty: unchanged
        int32_t tempo = 0;
        bool tempoBlocked = false;
        int32_t transposition = 0;
        LiveVolumes volumes;
        bool drumsOff = false, bassOff = false, otherOff = false, leftOff = false;
        int32_t lyricsMaximised = 0, lyricsScroll = 0, bigFont = 0;
        bool paused = false;
        int32_t velocityVariety = 0, pitchVariety = 0, bassVariety = 0;
    };
    Dashboard TakeDashboard();  ///< the scroll request is given once
    LiveState::Lyrics Lyrics() const;

    // What the musician asks

    bool DoFunction(int32_t function);  ///< true when the menu has changed
    void SetChord(const CChord& chord);
    void SetTempo(int32_t tempo);
    void SetRecording(bool on) { recorder_.SetOn(on); }
    void SetVoice(int32_t voice);
    void SwitchAccompanimentOn();  ///< drums, bass and the other instruments
    CMelody& Melody() { return melody_; }

    // Live keys, 0 to 127 of the current menu

    /// A file that the program is to open.
    struct PresetFile {
        int32_t type;
        std::string path;
        std::vector<uint8_t> saveInfo;
    };

    /// True when the labels have changed. A key above 127 only leaves an automatic menu.
    bool PressKey(int32_t key, std::optional<PresetFile>& file);
    void ReleaseKey(int32_t key);

    struct FunctionNames {
        std::string shortName, name, help;
    };
    FunctionNames NamesOf(int32_t function) const;  ///< also of the functions that select a multi-voice

    struct KeyView {
        CKeyAction action;
        bool autoReturn = false;  // of its sub-menu
        KeyActionType::Code clipboard = KeyActionType::None;
        FunctionNames names;  // the short one is its label
    };
    KeyView Key(int32_t key) const;
    void SetKey(int32_t key, CKeyAction action, bool autoReturn);
    void CutKey(int32_t key);
    void PasteKey(int32_t key);

    CPreset Preset(int32_t key) const;  ///< the present settings for a key that has none
    void SetPreset(int32_t key, CPreset preset);

    int32_t KeyCode(int32_t slot) const;
    void SetKeyCode(int32_t slot, int32_t code);
    int32_t KeyOfCode(int32_t code) const;

    // Configuration

    LiveSettings Settings() const;
    void Use(LiveSettings settings);
    void PreferencesChanged();
    void SurfaceChanged(LiveSettings::Surface from);  ///< by the user, to that of the preferences
    int32_t PresetCount() const;
    std::string PresetPath(int32_t preset) const;
    void SetPresetSaveInfo(int32_t preset, std::vector<uint8_t> saveInfo);

private:
    /// A style of a slot as it was when it was copied for the player.
    struct StyleCopy {
        LiveStyle live;
        std::weak_ptr<const CStyle> source;
        uint32_t changeCount;
    };

    /// What the press of a live key began.
    struct HeldKey {
        int32_t note = -1;
        int32_t function = -1;
    };

    // All that follows needs the lock of the live state.

    bool Do(int32_t function, Press press) override;
    bool DoSection(int32_t function, Press press);
    bool DoSetting(int32_t function);
    void MoveSlider(int32_t slider, int32_t value) override;
    void SelectVoice(int32_t voice) override;
    void KeysChanged() override { player_.FollowKeys(); }

    void StartOrStop();
    void PauseOrRestart();
    void UseFileType(int32_t fileType);
    void StartFile(int32_t fileType, int32_t tick);
    void Tap();
    void EndFades();
    void ChangeTempo(int32_t tempo);
    void VolumesChanged();
    void SetMethod(int32_t method);
    bool EndHeld(HeldKey& held);
    PresetFile PressPreset(int32_t number);
    void StyleBegan();
    void Apply(const CPreset& preset);
    CPreset PresentSettings() const;

    // And this needs it not to be held

    const LiveStyle* CopyStyle(int32_t slot);
    void FollowStyles();
    void StopSong();

    LiveParts parts_;
    LivePreferences& preferences_;
    mutable LiveState state_;  // its lock guards everything here
    CMelody melody_;
    CLiveRecorder recorder_;
    CStylePlayer player_;
    LiveInput input_;
    KeyMenus menus_;

    std::array<std::string, 2> paths_;  // of the live styles' files
    std::vector<std::unique_ptr<StyleCopy>> styles_;
    std::vector<int32_t> waitingPresets_;  // for their styles
    std::array<HeldKey, 128> heldKeys_;
    int32_t shownTempo_ = 0;  // on the dashboard

    std::optional<int32_t> songStart_;  // tick
    struct {
        int32_t fileType = -1, tick = 0;  // -1 nothing
    } brokenOff_;

    struct {
        int64_t last = INT64_MIN / 2;
        std::array<int64_t, 4> intervals;
        size_t count = 0;
    } taps_;
};
