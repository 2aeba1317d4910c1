#include "shared/program/Outputs.h"

#include <QStringList>

#include "platform/Messages.h"
#include "shared/engine/Engine.h"
#include "shared/program/Log.h"

QString GlobalStuff::CannotOpenOutput(const QString& name) {
    return "The MIDI output \"" + name +
           "\" can't be opened. Another program may be using it, or it has been unplugged.";
}

QString GlobalStuff::AwaitedOutputs() {
    QStringList lines;
    for (int32_t channel = 0; channel < 16; ++channel) {
        const QString name = TextOf(Engine(MidiPortGetAwaitedDevice), channel);
        if (!name.isEmpty()) lines += CannotOpenOutput(name);
    }
    lines.removeDuplicates();
    return lines.join('\n');
}

void GlobalStuff::TellAwaitedOutputs() {
    const QString text = AwaitedOutputs();
    if (text.isEmpty()) return;
    for (const QString& line : text.split('\n')) LogLine(1, line.toUtf8());
    Tell(text +
         "\n\nIts channels are silent until it is there, or until you choose another output in the Preferences.");
}
