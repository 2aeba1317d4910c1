#include <QListWidget>

#include "ProgramTest.h"
#include "pickers/Functions.h"
#include "shared/music/Instruments.h"
#include "shared/music/Keyboard.h"

struct Names : ProgramTest {};

TEST_F(Names, OfFunctionsStandInGroups) {
    for (int32_t voice = 0; voice < 500; ++voice) Engine(SetVoiceName)(voice, "zzz");
    Engine(SetVoiceName)(3, "strings & Co");
    Engine(SetVoiceName)(7, "Brass");
    QListWidget list;
    GlobalStuff::PopulateFunctionList(list, true);
    const auto row = [&list](int number) {
        const QListWidgetItem* item = list.item(number);
        return item ? item->text() + ' ' + item->data(Qt::UserRole).toString() : QString();
    };
    EXPECT_EQ(row(0), "---------------Variations--------------- -1");
    EXPECT_EQ(list.item(1)->data(Qt::UserRole), 0);
    EXPECT_EQ(list.item(79)->data(Qt::UserRole), 68);
    EXPECT_EQ(row(80), "---------------Multivoices--------------- -1");
    EXPECT_EQ(row(81), "Brass 107");
    EXPECT_EQ(row(82), "strings & Co 103");
    EXPECT_EQ(list.count(), 83);
    for (int number = 0; number < 80; ++number) EXPECT_NE(list.item(number)->text(), "") << number;
    EXPECT_EQ(GlobalStuff::MultiVoiceName(7), "Brass");
}

TEST_F(Names, OfKeysArePrintedOnThem) {
    const std::pair<int32_t, QString> keys[] = {{0, "A"},      {50, "`"},     {39, "'"}, {121, "PageDn"}, {122, "F1"},
                                                {116, "PgUp"}, {76, "Enter"}, {127, ""}, {53, "Esc"}};
    for (const auto& [code, name] : keys) {
        Engine(SetKeyCode)(5, code);
        EXPECT_EQ(GlobalStuff::KeyName(5), name) << code;
    }
    GlobalStuff::KeyChord[0].Key[0] = 3;
    GlobalStuff::InitKeyChords();
    EXPECT_EQ(GlobalStuff::KeyChord[0].Key[0], -1);
    EXPECT_EQ(GlobalStuff::KeyChord[17].KeyCode, 121);
}
