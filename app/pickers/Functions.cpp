#include "pickers/Functions.h"

#include <QListWidget>
#include <vector>

#include "platform/Guarded.h"
#include "shared/engine/Engine.h"
#include "shared/music/Instruments.h"

namespace {

struct Group {
    const char* heading;
    std::vector<int32_t> functions;
};

const Group groups[] = {
    {"Variations", {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 69, 70, 71, 72}},
    {"Volumes", {19, 20, 21, 22, 23, 24, 25, 26, 27, 28}},
    {"Tempo", {29, 30, 37, 55}},
    {"Transposition", {31, 32}},
    {"Switch on/off", {33, 34, 35, 36}},
    {"Chordfingering", {39, 40, 41, 42, 43, 44, 50, 65}},
    {"Humanization", {73, 74, 75, 76, 77, 78}},
    {"Preset voices", {51, 52, 53, 54}},
    {"Lyrics", {59, 60}},
    {"Other functions", {47, 48, 56, 57, 66, 67, 68}},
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
            for (const int32_t function : group.functions) AddRow(list, FunctionName(function), function);
        }
        if (!withMultiVoices) return;
        AddHeading(list, "Multivoices");
        for (const NamedVoice& voice : MultiVoicesByName(500))
            if (voice.IsInUse()) AddRow(list, voice.name, 100 + voice.number);
    });
}
