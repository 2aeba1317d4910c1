#pragma once

#include <QStringList>
#include <cstdint>

#include "zephnumbers.h"

/// What a menu item does, defined beside the work itself:
///
///     const Command print("FilePrint", [] { … });
///
/// An item without a command is disabled. The commands of one window work only while it is the current one.
class Command {
public:
    Command(const char* item, void (*run)(), int32_t window = WindowId::None);
    ~Command();
    Command(const Command&) = delete;
    Command& operator=(const Command&) = delete;

    /// The command of the item of this name that can run now, or null.
    static const Command* Find(const QString& item);

    /// The names of all commands.
    static QStringList Items();

    /// Runs it. A failure is in the log with the place "App." and the item's name.
    void Run() const;

private:
    const char* item_;
    void (*run_)();
    int32_t window_;
};
