#include "shared/music/Instruments.h"

#include <QStringList>
#include <algorithm>
#include <cstdlib>

#include "platform/Guarded.h"
#include "platform/Messages.h"
#include "shared/engine/Engine.h"
#include "shared/files/Files.h"
#include "shared/music/Texts.h"

namespace {

struct Definitions {
    std::vector<CBank> banks;
    std::vector<CPatch> patches;
};

int32_t NumberAtStart(const QString& text) {
    return static_cast<int32_t>(std::strtol(text.toLatin1().constData(), nullptr, 10));
}

void ReadPatchName(const QString& line, Definitions& definitions) {
    if (line.contains("BASEDON", Qt::CaseInsensitive)) return;
    if (line.startsWith('[')) {
        const qsizetype end = line.lastIndexOf(']');
        definitions.banks.push_back({line.mid(1, end < 0 ? -1 : end - 1).trimmed()});
        return;
    }
    const qsizetype equals = line.indexOf('=');
    if (equals < 1 || definitions.banks.empty()) return;
    CPatch& patch = definitions.patches.emplace_back();
    patch.PatchNr = NumberAtStart(line.left(equals));
    patch.PatchName = line.mid(equals + 1);
    patch.BankIndex = static_cast<int32_t>(definitions.banks.size()) - 1;
}

void ReadBankNumber(const QString& line, Definitions& definitions) {
    const qsizetype equals = line.indexOf('=');
    if (equals < 1) return;
    const QString name = line.mid(equals + 1).trimmed();
    const auto bank = std::find_if(definitions.banks.begin(), definitions.banks.end(), [&name](const CBank& one) {
        return one.BankName.compare(name, Qt::CaseInsensitive) == 0;
    });
    if (bank == definitions.banks.end()) return;
    bank->BankNr = NumberAtStart(line.mid(line.indexOf('[') + 1));
    bank->Msb = bank->BankNr / 128;
    bank->Lsb = bank->BankNr % 128;
}

Definitions Read(const QString& text) {
    Definitions definitions;
    void (*read)(const QString& line, Definitions& definitions) = nullptr;
    for (const QString& line : QString(text).replace('\r', '\n').split('\n')) {
        if (line.startsWith('.')) {
            read = line.startsWith(".Patch Names", Qt::CaseInsensitive)              ? ReadPatchName
                   : line.startsWith(".Instrument Definitions", Qt::CaseInsensitive) ? ReadBankNumber
                                                                                     : nullptr;
        } else if (read && !line.trimmed().isEmpty() && !line.trimmed().startsWith(';')) {
            read(line, definitions);
        }
    }

    for (CBank& bank : definitions.banks) bank.Deleted = bank.BankName.isEmpty() || bank.BankNr == -1;
    for (CPatch& patch : definitions.patches) {
        const CBank& bank = definitions.banks[static_cast<size_t>(patch.BankIndex)];
        patch.Deleted = bank.Deleted;
        patch.BankNr = bank.BankNr;
    }
    return definitions;
}

QByteArray Written() {
    using namespace GlobalStuff;
    QString names = ".Patch Names\n \n";
    QString numbers = "\n.Instrument Definitions\n\n";
    for (size_t index = 0; index < InsBank.size(); ++index) {
        const CBank& bank = InsBank[index];
        if (bank.Deleted) continue;
        names += "\n[" + bank.BankName.trimmed() + "]\n";
        for (const CPatch& patch : InsPatches) {
            if (patch.Deleted || patch.BankIndex != static_cast<int32_t>(index)) continue;
            names += QString::number(patch.PatchNr) + '=' + patch.PatchName + '\n';
        }
        numbers += "Patch[" + QString::number(bank.BankNr) + "]=" + bank.BankName.trimmed() + '\n';
    }
    return (names + numbers).toUtf8();
}

}  // namespace

bool GlobalStuff::LoadIns(const QString& file) {
    const std::optional<QByteArray> data = ReadFile("instrument definitions", file);
    if (!data) return false;
    if (InsBank.empty() && *data == Written()) return true;  // the user has deleted all banks in an earlier run
    Definitions definitions = Read(Decode(*data));
    if (definitions.banks.size() > maximumBanks || definitions.patches.size() > maximumPatches) {
        TellNotLoaded("instrument definitions", file, "It names more banks or instruments than there is room for.");
        return false;
    }
    if (std::all_of(definitions.banks.begin(), definitions.banks.end(),
                    [](const CBank& bank) { return bank.Deleted; })) {
        Tell("No patch names found in " + file);
        return false;
    }
    InsBank = std::move(definitions.banks);
    InsPatches = std::move(definitions.patches);
    return true;
}

bool GlobalStuff::SaveIns(const QString& file) { return WriteFile("instrument definitions", file, Written()); }

QString GlobalStuff::NoteName(int32_t note) { return TextOf(Engine(GetNoteName), note); }

QString GlobalStuff::InstrumentName(int32_t msb, int32_t lsb, int32_t program) {
    const int32_t asked = msb >= 0 && lsb >= 0 ? msb * 128 + lsb : -1;
    QString name;
    QString fallback;
    for (const CPatch& patch : InsPatches) {
        if (patch.PatchNr != program || patch.BankNr < 0 || patch.Deleted) continue;
        if (patch.BankNr == asked)
            name = patch.PatchName;
        else if (patch.BankNr == GmBank)
            fallback = patch.PatchName;
    }
    return name.isEmpty() ? fallback : name;
}

QString GlobalStuff::GmPatchName(int32_t program) {
    const QByteArray name = TextOf(Engine(GetPatchName), program);
    return name.mid(name.indexOf('-') + 1);
}

QString GlobalStuff::PercussionName(int32_t note) {
    static const QStringList names =
        QString(
            "High Q,Slap,Scratch Push,Scratch Pull,Sticks,Square Click,Metronome Click,Metronome Bell,"
            "Bass Drum 2,Bass Drum 1,Side Stick/Rimshot,Snare Drum 1,Hand Clap,Snare Drum 2,Low Tom 2,"
            "Closed Hi-hat,Low Tom 1,Pedal Hi-hat,Mid Tom 2,Open Hi-hat,Mid Tom 1,High Tom 2,Crash Cymbal 1,"
            "High Tom 1,Ride Cymbal 1,Chinese Cymbal,Ride Bell,Tambourine,Splash Cymbal,Cowbell,"
            "Crash Cymbal 2,Vibra Slap,Ride Cymbal 2,High Bongo,Low Bongo,Mute High Conga,Open High Conga,"
            "Low Conga,High Timbale,Low Timbale,High Agogo,Low Agogo,Cabasa,Maracas,Short Whistle,"
            "Long Whistle,Short Guiro,Long Guiro,Claves,High Wood Block,Low Wood Block,Mute Cuica,"
            "Open Cuica,Mute Triangle,Open Triangle,Shaker,Jingle Bell,Belltree,Castanets,Mute Surdo,"
            "Open Surdo")
            .split(',');
    return QString::number(note) + ' ' + names.value(note - 27);
}

QString GlobalStuff::MultiVoiceName(int32_t multiVoice) {
    if (multiVoice == -1) return "none";
    QString name;
    Guarded("Global.MultivoiceName", [&] { name = TextOf(Engine(GetVoiceName), multiVoice); });
    return name;
}

std::vector<NamedVoice> GlobalStuff::MultiVoicesByName(int32_t count) {
    std::vector<NamedVoice> voices;
    voices.reserve(static_cast<size_t>(count));
    for (int32_t number = 0; number < count; ++number) voices.push_back({MultiVoiceName(number), number});
    std::stable_sort(voices.begin(), voices.end(), [](const NamedVoice& first, const NamedVoice& second) {
        return first.name.compare(second.name, Qt::CaseInsensitive) < 0;
    });
    return voices;
}

QStringList GlobalStuff::NoteNames() {
    QStringList names;
    for (int32_t note = 0; note < 128; ++note) names << NoteName(note);
    return names;
}
