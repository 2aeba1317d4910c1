// Makes the configuration with which an edition is delivered: edition, file, first style.

#include <QCoreApplication>

#include "shared/Engine.h"
#include "shared/Keyboard.h"
#include "shared/Program.h"
#include "shared/Settings.h"

int main(int argumentCount, char** arguments) {
    const QCoreApplication program(argumentCount, arguments);
    const QStringList texts = QCoreApplication::arguments();
    GlobalStuff::ProductCode = texts.value(1).toInt();
    Engine(ObjectsInit)(GlobalStuff::ProductCode);
    GlobalStuff::InitKeyChords();
    if (GlobalStuff::ProductCode == 3) GlobalStuff::InitialPlaylist = "playlist.lst";
    const bool saved = GlobalStuff::SaveDefaultConfiguration(texts.value(2), texts.value(3));
    Engine(ObjectsClose)();
    return saved ? 0 : 1;
}
