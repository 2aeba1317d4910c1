#pragma once

#include <gtest/gtest.h>

#include <QTemporaryDir>
#include <functional>
#include <string>
#include <vector>

#include "Messages.h"
#include "User.h"
#include "ZephTest.h"
#include "shared/engine/Engine.h"
#include "shared/engine/Events.h"
#include "shared/program/MainWindows.h"

/// The fixture of all tests of the program:
///
///     struct Roll : ProgramTest {
///         Roll() : ProgramTest(EditionCode::Lumirel, UserFolder::Delivered) { Open(WindowId::PianoRoll); }
///     };
///
/// A test gets a fresh engine with an empty song, a MIDI port each way, and no open window. Time stands still but for
/// Pass and for what a stop waits. Afterwards all main windows are closed, and all that SharedState.cpp names is as it
/// was. What the user does is in User.h.
class ProgramTest : public testing::Test {
public:
    /// Empty: but for a folder "Styles". Delivered: the program has started as for the first time, with the edition's
    /// files and settings.
    enum class UserFolder { Empty, Delivered };

    explicit ProgramTest(int32_t edition = EditionCode::Tavrolo, UserFolder folder = UserFolder::Empty);
    ~ProgramTest() override;

    /// A path in the user data folder.
    static QString File(const QString& name);

    /// Opens a main window by its menu item, and waits until it has the keyboard.
    static MainWindow& Open(int32_t windowId);
    template <class Window>
    static Window& Open() {
        return dynamic_cast<Window&>(Open(Window::Number));
    }

    /// Lets time pass: the engine plays on, and every 15 ms all tickers run, and what waits in the event loop.
    static void Pass(int32_t milliseconds);

    Messages Boxes;

private:
    QTemporaryDir home_;
    std::vector<std::function<void()>> restore_;
};

/// Every test fails when a handler reports a failure, but for those during this work. Gives their places, a line each.
QString FailuresIn(const std::function<void()>& work);

/// The MIDI messages that have left the engine since the last call: "b2 07 69, c1 05".
std::string Sent();

/// The same, of notes only: "+60 -60 " for one that was played.
std::string SentNotes();

/// A message arrives from the MIDI keyboard, which is source 0 and must be open.
void Receive(std::initializer_list<uint8_t> message);

/// Adds an event to a song or style, and gives its id.
int32_t AddEvent(int32_t slot, int32_t ticks, int32_t status, int32_t value1, int32_t value2 = 0, int32_t value3 = 0);
int32_t AddText(int32_t slot, int32_t ticks, int32_t status, const QByteArray& text);

/// What a save would write, for a song's slot or SequenceSlot::OfStyle. Changed work stays changed.
QByteArray SavedBytes(int32_t slot = SequenceSlot::Song);

/// What Undo would take back, in the same slots.
QString UndoName(int32_t slot = SequenceSlot::Song);

/// The path of a style that comes with the program.
QString StyleFile(const QString& name);
