#pragma once

#include <QPointer>
#include <array>
#include <cstdint>
#include <functional>
#include <map>
#include <vector>

#include "platform/WindowOrder.h"

// The main windows. The engine, the settings and the menus know them by number: 1 sequencer, 2 style editor,
// 3 multi-voices, 4 live, 5 event list, 6 piano roll, 7 staff, 8 arranger, 9 karaoke, 10 loop generator, 11 song
// player.

class MainWindow;

namespace GlobalStuff {

inline int32_t CurrentWindow = 0;      // whose menu items show; stays when a dialog or another program is in front
inline int32_t foreGroundWindow = -1;  // which one has the keyboard; -1 when none of them
inline int32_t windowsOpenCount = 0;

inline bool OpenWindowSequencer = false;
inline bool OpenWindowLive = false;
inline bool OpenWindowEventList = false;
inline bool OpenWindowRoll = false;
inline bool OpenWindowStaff = false;
inline bool OpenWindowArranger = false;
inline bool OpenWindowKaraoke = false;

/// Makes a main window the current one: stops playing, tells the engine, and shows the menu items that belong to it.
/// Also when it is the current one already.
void SetWindow(int32_t id);

/// Counts the main windows: 1 when one has opened, -1 when it closes.
void WindowsOpen(int32_t delta);

/// Shows the song anew, with its title, in all open song views, or only in the one given.
void DisplaySequencerWindow(MainWindow* view = nullptr);

/// The user is typing: a text control has the focus.
bool TextHasFocus();

/// Hands the keys of the computer keyboard on to the window in front. Runs with every key and every 15 ms.
void PollKeyboard();

/// Asks whether changed work shall be saved, when closing this window ends the program. False keeps the window open.
bool MayCloseWindow();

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

/// What all main windows have in common: the menu bar, being counted, and becoming the current window when they come to
/// the front. A window sets its place and size in its constructor and is shown with WindowOrder::Show.
class MainWindow : public OrderedWindow {
    Q_OBJECT
public:
    /// openFlag: the window's OpenWindow… above, or null.
    MainWindow(int32_t id, bool* openFlag);
    ~MainWindow() override;

    int32_t Id() const { return id_; }
    bool IsOpen() const { return open_; }

    /// Does something with every open main window. One that fails keeps nothing from the others.
    static void ForEach(const char* place, const std::function<void(MainWindow&)>& work);

    /// Gives the window the program's menus, or a hidden bar without them.
    void ShowMenus(bool show);

    /// Closes the window without asking anything: for one that opens again at once.
    void CloseForReopening();

    /// Back in the same window, everything but SetWindow happens, so that the music plays on.
    void Activate(bool back) override;
    void Deactivate(OrderedWindow* next) override;

    /// A key of the computer keyboard goes down or up; the numbers are KeyTable's. Comes while the window is in front
    /// and nobody types. When that ends, keys that are down come up. Every press is followed by its release, always
    /// here.
    virtual void KeyChanged(int32_t /*key*/, bool /*down*/) {}

    // Following the song. All open windows are told, also those behind others.

    /// The song has changed. Called through DisplaySequencerWindow, also when the view comes to the front.
    virtual void ShowSong() {}

    /// Another song is there: the view goes to its start. ShowSong shows it afterwards.
    virtual void GoToStart() {}

    /// The style has changed, or is another one now.
    virtual void ShowStyle() {}

    /// The song begins to play. A play button reads "Stop" now.
    virtual void SongStarts(int32_t /*fromBar*/) {}

    /// Comes every 15 ms while the song plays; must take well below a millisecond.
    virtual void FollowSong(const SongPosition& /*position*/) {}

    /// Comes before it while the sequencer window is open, when something has changed.
    virtual void FollowChannels(const SongChanges& /*changes*/) {}

    /// The song has ended. What FollowSong has marked is as before, and a play button reads "Play".
    virtual void SongEnded() {}

protected:
    /// False keeps the window open.
    virtual bool AgreesToClose() { return true; }

    /// The window closes, and playing has stopped. The place to store its position.
    virtual void Closing() {}

    void closeEvent(QCloseEvent* event) final;

private:
    friend void GlobalStuff::PollKeyboard();
    void TakeKeys(bool mayPress);
    void Leave();
    void Forget();

    inline static std::vector<QPointer<MainWindow>> all_;
    int32_t id_;
    bool* openFlag_;
    bool open_ = true;
    std::array<bool, 128> keysDown_{};
};

/// Gives a main window's class its one instance, and its menu item the way to open it:
///
///     class Live : public MainWindow, public OneWindow<Live> {
///     public:
///         static constexpr int32_t Number = 4;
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
        if (!IfOpen()) instance_ = new Self;
        return instance_;
    }

    /// The window when it is open, else null.
    static Self* IfOpen() { return instance_ && instance_->IsOpen() ? instance_.data() : nullptr; }

private:
    inline static QPointer<Self> instance_;
};
