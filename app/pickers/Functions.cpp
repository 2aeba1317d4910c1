#include "pickers/Functions.h"

#include <QListWidget>
#include <vector>

#include "platform/Guarded.h"
#include "shared/engine/Engine.h"
#include "shared/music/Instruments.h"

namespace {

struct Functions {
    int32_t first;
    int32_t last = first;
};

struct Group {
    const char* heading;
    std::vector<Functions> rows;
};

using namespace LiveFunctionNumber;

const Group groups[] = {
    {"Variations", {{VariationUp, FillInMainD}, {HeldFillA, HeldFillD}}},
    {"Volumes", {{MelodyUp, OtherDown}}},
    {"Tempo", {{TempoUp, TempoDown}, {TapTempo}, {BlockTempo}}},
    {"Transposition", {{TransposeUp, TransposeDown}}},
    {"Switch on/off", {{LeftHandSwitch, OtherSwitch}}},
    {"Chordfingering", {{FullFingered, Guitar}, {FreeForm}, {ChordsSwitch}}},
    {"Humanization", {{VelocityVarietyUp, BassVarietyDown}}},
    {"Preset voices", {{PresetVoice1, PresetVoice4}}},
    {"Lyrics", {{ScrollDown, ScrollUp}}},
    {"Other functions", {{Silence, PauseRestart}, {MinorPedal, ExitMenu}, {DefineHighestChordKey, BarLoop}}},
};

void AddRow(QListWidget& list, const QString& text, int32_t number) {
    auto* row = new QListWidgetItem(text, &list);
    row->setData(Qt::UserRole, number);
}

void AddHeading(QListWidget& list, const QString& heading) {
    const QString line(15, '-');
    AddRow(list, line + heading + line, -1);
}

QString FunctionName(int32_t function) {
    char name[80] = "";
    Engine(GetFunctionDescription)(function, nullptr, 0, name, sizeof name, nullptr, 0);
    return QString::fromUtf8(name);
}

}  // namespace

void GlobalStuff::PopulateFunctionList(QListWidget& list, bool withMultiVoices) {
    Guarded("Global.PopulateFunctionList", [&] {
        for (const Group& group : groups) {
            AddHeading(list, group.heading);
            for (const Functions& row : group.rows)
                for (int32_t function = row.first; function <= row.last; ++function)
                    AddRow(list, FunctionName(function), function);
        }
        if (!withMultiVoices) return;
        AddHeading(list, "Multivoices");
        for (const NamedVoice& voice : MultiVoicesByName(multiVoiceCount))
            if (voice.IsInUse()) AddRow(list, voice.name, FirstMultiVoice + voice.number);
    });
}
