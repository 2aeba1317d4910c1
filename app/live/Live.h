#pragma once

#include <bitset>

#include "live/LiveRemote.h"
#include "live/StyleBrowser.h"
#include "live/keys/KeySurface.h"
#include "live/keys/LiveKeys.h"
#include "platform/Controls.h"
#include "shared/play/Transport.h"
#include "shared/program/MainWindows.h"
#include "views/lyrics/Karaoke.h"

/// The performance screen: keys that play the band, what it does at the moment, and styles or lyrics.
class Live final : public MainWindow, public OneWindow<Live> {
    Q_OBJECT
public:
    static constexpr int32_t Number = WindowId::Live;

    /// Whether performances are recorded. Outlives the window, as the engine's recording does.
    inline static bool Recording = false;

    Live();

    /// Shows what the engine says about the band, and does what it asks of the lyrics.
    void DisplayLiveWindow();

    /// Shows what the keys do now, and the lyrics that came with the last preset.
    void DisplayKeyLabels();

    /// A key as it stands in the window, for a preview of its label.
    const CShape& ShapeOf(int32_t key) const;

    void Activate(bool back) override;
    void Deactivate(OrderedWindow* next) override;
    void KeyChanged(int32_t key, bool down) override;
    void ShowStyle() override;
    void ShowKaraokeSettings() override { ShowView(); }
    void FollowSong(const SongPosition& position) override;
    void SongEnded() override;

protected:
    bool AgreesToClose() override;
    void Closing() override;
    void changeEvent(QEvent* event) override;
    bool eventFilter(QObject* receiver, QEvent* event) override;

private:
    void Connect();
    void LayOut();

    void ShowView();
    void ShowFile();
    void LyricsFullSize(bool full);
    void EndFullSize();
    void ScrollLyrics(int32_t direction);
    bool PlayStyle(const QString& file);
    void Record(bool on);

    void PlayMidiKey(int32_t key, int32_t release);
    void ReleaseKeys();
    void Tick();

    Choice choice_;
    LiveKeys keys_{choice_, this};
    KeySurface surface_{centralWidget()};
    RadioButtonZeph optLyricsViewer{"Lyrics", &surface_};
    RadioButtonZeph optStyleBrowser{"Style browser", &surface_};
    CCheckBox chkRecord{"Record", &surface_};
    StyleBrowser browser_{[this](const QString& file) { return PlayStyle(file); }, choice_, &surface_};
    LiveRemote remote_{keys_, surface_, browser_, this};
    CTextField Lyrics{&surface_};
    Karaoke karaoke_{&surface_};  // in their place, for a karaoke file
    GlobalStuff::Ticker LiveAction{"CliveAction", [this] { Tick(); }};
    bool LyricsIsFullSize = false;  // they cover the whole window
    bool bWasPlaying = false;
    std::bitset<128> midiKeys_;  // down on the MIDI keyboard and played
};
