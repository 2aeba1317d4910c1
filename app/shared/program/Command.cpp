#include "shared/program/Command.h"

#include <algorithm>
#include <vector>

#include "platform/Guarded.h"
#include "shared/program/MainWindows.h"

namespace {

std::vector<const Command*>& Commands() {
    static std::vector<const Command*> commands;
    return commands;
}

}  // namespace

Command::Command(const char* item, void (*run)(), int32_t window) : item_(item), run_(run), window_(window) {
    Commands().push_back(this);
}

Command::~Command() { std::erase(Commands(), this); }

const Command* Command::Find(const QString& item) {
    for (const Command* command : Commands())
        if (item == QLatin1String(command->item_) &&
            (!command->window_ || command->window_ == GlobalStuff::CurrentWindow))
            return command;
    return nullptr;
}

QStringList Command::Items() {
    QStringList items;
    for (const Command* command : Commands()) items += command->item_;
    return items;
}

void Command::Run() const { Guarded((QByteArray("App.") + item_).constData(), run_); }
