#include <QDir>
#include <QFileInfo>
#include <QStandardPaths>

#include "platform/Messages.h"
#include "platform/Picture.h"
#include "remote/Ghost.h"
#include "shared/engine/Engine.h"
#include "shared/files/Files.h"
#include "shared/files/Install.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/Instruments.h"
#include "shared/music/Keyboard.h"
#include "shared/play/Transport.h"
#include "shared/program/Log.h"
#include "shared/program/MainWindows.h"
#include "shared/program/Outputs.h"
#include "shared/program/Program.h"
#include "shared/program/Settings.h"
#include "shell/App.h"

namespace {

struct Edition {
    const char* name;
    const char* shortName;
    const char* configuration;
    const char* instruments;
    int32_t firstWindow;  // None: the one that was in front when the program ended
    Picture icon;
};
constexpr Edition editions[] = {
    {"Tavrolo v12.3", "tavrolo", "tavrolo.cfg", "tavrolo.ins", WindowId::None, Picture("tavrolo")},
    {"Mirandol v1.0", "mirandol", "mirandol.cfg", "mirandol.ins", WindowId::Mirandol, Picture("mirandol")},
    {"Lumirel v5.3", "lumirel", "lumirel.cfg", "", WindowId::Karaoke, Picture("lumirel")},
    {"Corvane v3.1", "crv", "crv.cfg", "", WindowId::SongPlayer, Picture("crv1")},
};

/// A step of the start-up. What the engine cannot do is noted in the log and left out; after any other failure the
/// program cannot go on.
template <class Work>
bool Step(const char* name, Work work) {
    try {
        work();
    } catch (const FunctionNotFound& missing) {
        GlobalStuff::LogLine(1, QByteArray("Started without ") + name + ": the engine has no " + missing.what());
    } catch (const std::exception& failure) {
        GlobalStuff::er(&failure, "App.Open");
        Tell(QString("The program cannot start: it failed at the %1 (%2).").arg(name, failure.what()));
        return false;
    }
    return true;
}

void SetEdition(int32_t edition) {
    using namespace GlobalStuff;
    const Edition& own = editions[edition - EditionCode::Tavrolo];
    ProductCode = edition;
    ProductName = own.name;
    ProductNameShort = own.shortName;
    CfgFileName = own.configuration;
    InsFileName = own.instruments;
    QApplication::setApplicationName(ProductName);  // heads message boxes without a title
    QApplication::setWindowIcon(own.icon.Scaled({256, 256}));
}

QString NotFound(const QString& file) { return file + " not found. This software should be installed again."; }

void LoadLoops() {
    using namespace GlobalStuff;
    OpenedMidiLoops = fDocuments + "midiloops.mid";
    if (QFileInfo::exists(OpenedMidiLoops))
        LoadMidiFile(OpenedMidiLoops, SequenceSlot::Loops);
    else
        Tell(NotFound(OpenedMidiLoops));
}

bool FindFolders() {
    const QString documents = QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation);
    GlobalStuff::fDocuments = documents + '/' + GlobalStuff::ProductName + '/';
    GlobalStuff::fStartFolder = QCoreApplication::applicationDirPath() + "/resources/";
    if (!documents.isEmpty() && QDir().mkpath(GlobalStuff::fDocuments)) return true;
    Tell(documents.isEmpty() ? "There is no User Documents folder"
                             : "Unable to create the folder " + GlobalStuff::fDocuments);
    return false;
}

/// The edition's own window, or the one that was in front when the program ended; the live window when there is none.
void OpenFirstWindow(const MenuBar1& menus) {
    using namespace GlobalStuff;
    const int32_t own = editions[ProductCode - EditionCode::Tavrolo].firstWindow;
    const int32_t last = CurrentWindow;
    const bool hasLast =
        last >= WindowId::Sequencer && last <= WindowId::SongPlayer && menus.Item(KindOfWindow(last).item)->isVisible();
    if (own || hasLast) OpenWindow(own ? own : last);
    if (!windowsOpenCount && !OpenWindow(WindowId::Live)) throw std::runtime_error("no window has opened");
}

}  // namespace

/// The user's settings, or those of the delivery when there are none that can be read. Such a file is never
/// overwritten.
bool App::LoadSettings() {
    using namespace GlobalStuff;
    const QString file = fDocuments + CfgFileName;
    ownsSettings_ = true;
    if (QFileInfo::exists(file)) {
        if (LoadConfiguration(file)) return true;
        const QString copy = QFile(file).open(QIODevice::ReadOnly) ? SetAside(file) : QString();
        ownsSettings_ = !copy.isEmpty();
        Tell("The default settings are in use. " +
             (ownsSettings_ ? "The damaged file is kept as " + copy : "They will not be saved over " + file));
    }
    const QString delivered = fStartFolder + "Files/" + CfgFileName;
    if (QFileInfo::exists(delivered)) return LoadConfiguration(delivered);
    Tell(NotFound(file));
    return false;
}

bool App::Open(int32_t edition) {
    using namespace GlobalStuff;
    SetEdition(edition);
    try {
        Engine(StartLog)(&LogLine);
    } catch (const FunctionNotFound&) {
        Tell("The engine libzephseq was not found. This software should be installed again.");
        return false;
    }
    if (!FindFolders()) return false;
    FirstSessionInstall();
    OpenLog(fDocuments);
    InitKeyChords();
    Menus.ShowItems(WindowId::None, edition);
    opened_ = Step("engine",
                   [edition] {
                       Engine(ObjectsInit)(edition);
                       Engine(SmfInit)(SequenceSlot::Song);
                       Engine(SmfInit)(SequenceSlot::Spare);
                   }) &&
              LoadSettings() &&
              Step("instrument names",
                   [] {
                       const QString names = fDocuments + InsFileName;
                       if (QFileInfo(names).isFile()) LoadIns(names);
                   }) &&
              (edition != EditionCode::Mirandol || Step("loop library", LoadLoops)) &&
              Step("first window", [this] { OpenFirstWindow(Menus); });
    if (opened_) Ghost::ApplySetting();
    if (opened_) AfterTicks("App.Open", TellAwaitedOutputs);
    KeyboardPoll.Enabled = true;
    StartTickers();
    portWatch_.start(500);
    return opened_;
}
