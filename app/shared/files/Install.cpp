#include "shared/files/Install.h"

#include <QDir>
#include <QFile>

#include "platform/Guarded.h"
#include "shared/program/Log.h"
#include "shared/program/Program.h"
#include "zephnumbers.h"

using namespace GlobalStuff;

namespace {

/// What an edition brings along besides its configuration.
struct Delivery {
    QStringList Files;    // into the user data folder itself
    QStringList Folders;  // into a folder of the same last name there, with all that they hold
};

Delivery DeliveryOf(int32_t edition) {
    switch (edition) {
        case EditionCode::Tavrolo:
            return {{InsFileName, "gm.ins", "xg.ins"}, {"Styles", "MIDI files", "Songs"}};
        case EditionCode::Mirandol:
            return {{InsFileName, "midiloops.mid"}, {}};
        case EditionCode::Lumirel:
            return {{}, {"Lumirel/MIDI files"}};
        default:
            return {{}, {"Styles", "Songs", "Corvane/Songs"}};
    }
}

/// False when it is worth another try.
bool Copy(const QString& from, const QString& to) {
    if (QFile::exists(to)) return true;
    QFile file(from);
    if (!file.copy(to)) {
        LogLine(1, ("Unable to install " + to + ": " + file.errorString()).toUtf8());
        return !QFile::exists(from);
    }
    QFile::setPermissions(to, file.permissions() | QFile::WriteOwner);  // an installation may be read-only
    return true;
}

}  // namespace

void GlobalStuff::FirstSessionInstall() {
    QFile unfinished(fDocuments + ".installing");
    if (QFile::exists(fDocuments + CfgFileName) && !unfinished.exists()) return;
    Guarded("Global.FirstSessionInstall", [&] {
        const Delivery delivery = DeliveryOf(ProductCode);
        QDir().mkpath(fDocuments);
        const bool marked = unfinished.open(QIODevice::WriteOnly);
        bool whole = true;
        for (const QString& file : delivery.Files) whole &= Copy(fStartFolder + "Files/" + file, fDocuments + file);
        for (const QString& folder : delivery.Folders) {
            const QString name = QDir(folder).dirName();
            QDir(fDocuments).mkdir(name);
            for (const QString& file : QDir(fStartFolder + folder).entryList(QDir::Files))
                whole &= Copy(fStartFolder + folder + '/' + file, fDocuments + name + '/' + file);
        }
        if (whole || marked) whole &= Copy(fStartFolder + "Files/" + CfgFileName, fDocuments + CfgFileName);
        if (whole) unfinished.remove();
    });
}
