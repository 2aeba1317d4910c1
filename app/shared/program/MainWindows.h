#pragma once

#include <QPointer>
#include <array>
#include <bitset>
#include <cstdint>
#include <functional>
#include <map>
#include <vector>

#include "platform/WindowOrder.h"
#include "zephnumbers.h"

// The main windows. The engine, the settings and the menus know them by their WindowId.

class MainWindow;

/// What is fixed about a main window.
struct MainWindowKind {
    /// The settings that keep its place and size; all null for a window that always opens as its form says.
    struct Settings {
        int32_t *left, *top, *width, *height;
    };

    const char* item;   // of the menu that opens it
    const char* title;  // a song view's is followed by the song's name
    Settings stored = {};
    bool isSongView = false;
};

/// By WindowId, from Sequencer to SongPlayer.
const MainWindowKind& KindOfWindow(int32_t id);

namespace GlobalStuff {

/// Whose menu items show; stays when a dialog or another program is in front.
inline int32_t CurrentWindow = WindowId::None;
inline int32_t foreGroundWindow = -1;  // which one has the keyboard; -1 when none of them
inline int32_t windowsOpenCount = 0;

/// Does what the window's menu item does. The window, or null when it could not be opened.
MainWindow* OpenWindow(int32_t id);

/// Makes a main window the current one: stops playing, tells the engine, and shows the menu items that belong to it.
/// Also when it is the current one already.
void SetWindow(int32_t id);

/// Counts the main windows: 1 when one has opened, -1 when it closes.
void WindowsOpen(int32_t delta);

/// Shows the song anew, with its title, in all open song views, or only in the one given.
void DisplaySequencerWindow(MainWindow* view = nullptr);

/// Shows the current style anew in all open windows.
void DisplayStyle();

/// The user is typing: a text control has the focus.
bool TextHasFocus();

/// Hands the keys of the computer keyboard on to the window in front. Runs with every key and every 15 ms.
void PollKeyboard();

/// Asks the questions of a quit, once. False when the user wants to stay.
bool MayQuit();

}  // namespace GlobalStuff

/// Where the song is that plays.
struct SongPosition {
    int32_t ticks = 0;
    int32_t bar = 0;  // both count from 1
    int32_t beat = 0;
    QString time;          // "12:03"
    bool newBeat = false;  // since the last call
    bool newBar = false;
};

/// What the song that plays has changed since the last call. SeqChannel names the events.
struct SongChanges {
    std::array<bool, 16> instruments{};                 // bank or program of a channel
    std::array<std::array<bool, 5>, 16> controllers{};  // its modulation, volume, pan, reverb, chorus
    std::map<int32_t, bool> pianoKeys;  // notes of the piano's channel: key 0 to 87, and whether it is down
};

/// The events that a view of the song shows.
struct ShownEvents {
    std::bitset<16> channels = 0xFFFF;
    std::bitset<EditKindMask::Count> kinds = 1 << EditKindMask::Notes;
};

/// What all main windows have in common: the menu bar, being counted, and becoming the current window when they come to
/// the front. It has its title and its stored place from the start, keeps the place for the next time, and is shown
/// with WindowOrder::Show.
class MainWindow : public OrderedWindow {
    Q_OBJECT
public:
    explicit MainWindow(int32_t id);
    ~MainWindow() override;

    int32_t Id() const { return id_; }
    bool IsOpen() const { return open_; }

    /// The open window of a WindowId, or null.
    static MainWindow* Find(int32_t id);

    /// Does something with every open main window. One that fails keeps nothing from the others.
    static void ForEach(const char* place, const std::function<void(MainWindow&)>& work);

    /// Gives the window the program's menus, or a hidden bar without them.
    void ShowMenus(bool show);

    /// Closes the window without asking anything: for one that opens again at once.
    void CloseForReopening();

    /// Counts a closed window as open again. False for one that is on its way out.
    bool Reopen();

    /// Back in the same window, everything but SetWindow happens, so that the music plays on.
    void Activate(bool back) override;
    void Deactivate(OrderedWindow* next) override;

    /// Asks whether work that only this window knows shall be saved: before the window closes, and before a quit.
    /// False: the user has cancelled or the work could not be saved, and the window must stay.
    virtual bool OfferToSave() { return true; }

    /// A key of the computer keyboard goes down or up; the numbers are KeyTable's. Comes while the window is in front
    /// and nobody types. When that ends, keys that are down come up. Every press is followed by its release, always
    /// here.
    virtual void KeyChanged(int32_t /*key*/, bool /*down*/) {}

    /// What a cut or copy from this window takes, until the user says otherwise.
    virtual ShownEvents EventsShown() const { return {}; }

    // Following the song. All open windows are told, also those behind others.

    /// The song has changed. Called through DisplaySequencerWindow, also when the view comes to the front.
    virtual void ShowSong() {}

    /// Another song is there: the view goes to its start. ShowSong shows it afterwards.
    virtual void GoToStart() {}

    /// An editor turns to channel 0 to 15, from a bar on; bar 0 leaves it where it is.
    virtual void ShowChannel(int32_t /*channel*/, int32_t /*bar*/) {}

    /// An editor shows nothing but the track that has been taken out of the style, on channel 0 to 15.
    virtual void ShowStyleTrack(int32_t /*channel*/) {}

    /// That track is back in its style.
    virtual void StyleTrackReturned() {}

    /// The style has changed, or is another one now.
    virtual void ShowStyle() {}

    /// The editors have changed the loop library.
    virtual void ShowLoops() {}

    /// The user has changed how lyrics are shown.
    virtual void ShowKaraokeSettings() {}

    /// A backup has replaced all settings, the multi-voices among them.
    virtual void SettingsLoaded() {}

    /// The song begins to play. A play button reads "Stop" now.
    virtual void SongStarts(int32_t /*fromBar*/) {}

    /// Comes every 15 ms while the song plays; must take well below a millisecond.
    virtual void FollowSong(const SongPosition& /*position*/) {}

    /// Comes before it while the sequencer window is open, when something has changed.
    virtual void FollowChannels(const SongChanges& /*changes*/) {}

    /// The song has ended. What FollowSong has marked is as before, and a play button reads "Play".
    virtual void SongEnded() {}

protected:
    /// False keeps the window open for now. A quit does not ask.
    virtual bool AgreesToClose() { return true; }

    /// True: closing only hides the window, and it opens again as it was.
    virtual bool IsKept() const { return false; }

    /// The window closes, and playing has stopped.
    virtual void Closing() {}

    void closeEvent(QCloseEvent* event) final;
    void resizeEvent(QResizeEvent* event) override;

private:
    friend void GlobalStuff::PollKeyboard();
    void TakeKeys(bool mayPress);
    bool MayClose();
    void Leave();
    void Count();
    void Forget();

    inline static std::vector<QPointer<MainWindow>> all_;
    int32_t id_;
    bool open_ = false;
    std::array<bool, 128> keysDown_{};
};

/// Gives a main window's class its one instance, and its menu item the way to open it:
///
///     class Live : public MainWindow, public OneWindow<Live> {
///     public:
///         static constexpr int32_t Number = WindowId::Live;
///
///     const Command windowLive("WindowLive", Live::Open);
template <class Self>
class OneWindow {
public:
    /// Makes it the current window, then shows it.
    static void Open() {
        GlobalStuff::SetWindow(Self::Number);
        WindowOrder::Show(Window());
    }

    /// The window; made when it isn't open.
    static Self* Window() {
        if (!IfOpen() && !(instance_ && instance_->Reopen())) instance_ = new Self;
        return instance_;
    }

    /// The window when it is open, else null.
    static Self* IfOpen() { return instance_ && instance_->IsOpen() ? instance_.data() : nullptr; }

private:
    inline static QPointer<Self> instance_;
};
