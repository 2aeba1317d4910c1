#pragma once

#include <QPointer>
#include <cstdint>
#include <vector>

#include "platform/WindowOrder.h"

// The main windows. The engine, the settings and the menus know them by number: 1 sequencer, 2 style editor,
// 3 multi-voices, 4 live, 5 event list, 6 piano roll, 7 staff, 8 arranger, 9 karaoke, 10 loop generator, 11 song
// player.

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

/// Asks whether changed work shall be saved, when closing this window ends the program. False keeps the window open.
bool MayCloseWindow();

}  // namespace GlobalStuff

/// What all main windows have in common: the menu bar, being counted, and becoming the current window when they come to
/// the front. A window sets its place and size in its constructor and is shown with WindowOrder::Show.
class MainWindow : public OrderedWindow {
    Q_OBJECT
public:
    /// openFlag: the window's OpenWindow… above, or null.
    MainWindow(int32_t id, bool* openFlag);

    int32_t Id() const { return id_; }
    bool IsOpen() const { return open_; }

    /// The open main windows, in the order of their opening.
    static const std::vector<MainWindow*>& All() { return all_; }

    /// Gives the window the program's menus, or a hidden bar without them.
    void ShowMenus(bool show);

    /// Closes the window without asking anything: for one that opens again at once.
    void CloseForReopening();

    /// Back in the same window, everything but SetWindow happens, so that the music plays on.
    void Activate(bool back) override;
    void Deactivate(OrderedWindow* next) override;

protected:
    /// False keeps the window open.
    virtual bool AgreesToClose() { return true; }

    /// The window closes, and playing has stopped. The place to store its position.
    virtual void Closing() {}

    void closeEvent(QCloseEvent* event) final;

private:
    void Leave();

    inline static std::vector<MainWindow*> all_;
    int32_t id_;
    bool* openFlag_;
    bool open_ = true;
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
