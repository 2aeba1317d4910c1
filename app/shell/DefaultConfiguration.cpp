// Makes the configuration with which an edition is delivered: edition, file, first style.

#include <QCoreApplication>

#include "shared/engine/Engine.h"
#include "shared/music/Keyboard.h"
#include "shared/program/Program.h"
#include "shared/program/Settings.h"

namespace {

/// What the loop generator can play before anybody has made a note generator of his own.
void AddNoteGenerators() {
    using namespace GeneratorType;
    using namespace ArpeggioType;
    const struct {
        int32_t program;
        int32_t type, subtype;
        int32_t lowestNote, highestNote;
        int32_t bar, beat, tick;  // chances, 0 never to 8 always
        int32_t volume, velocity;
    } generators[] = {
        {0, Chord, AtRandom, 52, 72, 8, 3, 0, 80, 70},       // piano
        {48, Chord, AtRandom, 55, 79, 8, 0, 0, 70, 60},      // strings
        {25, Arpeggio, UpAndDown, 48, 76, 8, 8, 8, 80, 70},  // steel guitar
        {46, Arpeggio, AtRandom, 60, 88, 8, 6, 3, 70, 65},   // harp
        {32, Bass, AtRandom, 28, 47, 8, 4, 0, 90, 80},       // acoustic bass
        {33, Bass, AtRandom, 28, 47, 8, 8, 2, 90, 85},       // electric bass
    };
    for (const auto& [program, type, subtype, lowest, highest, bar, beat, tick, volume, velocity] : generators)
        Engine(MirandolAddInstrument)(program, 0, 0, type, subtype, lowest, highest, bar, beat, tick, volume, velocity);
}

}  // namespace

int main(int argumentCount, char** arguments) {
    const QCoreApplication program(argumentCount, arguments);
    const QStringList texts = QCoreApplication::arguments();
    GlobalStuff::ProductCode = texts.value(1).toInt();
    Engine(ObjectsInit)(GlobalStuff::ProductCode);
    GlobalStuff::InitKeyChords();
    if (GlobalStuff::ProductCode == EditionCode::Mirandol) AddNoteGenerators();
    if (GlobalStuff::ProductCode == EditionCode::Lumirel) GlobalStuff::InitialPlaylist = "playlist.lst";
    const bool saved = GlobalStuff::SaveDefaultConfiguration(texts.value(2), texts.value(3));
    Engine(ObjectsClose)();
    return saved ? 0 : 1;
}
