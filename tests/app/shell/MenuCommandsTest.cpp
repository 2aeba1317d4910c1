#include "ProgramTest.h"
#include "shared/files/Files.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/program/Command.h"
#include "shared/program/MainWindows.h"
#include "shell/App.h"

using namespace GlobalStuff;

namespace {

struct MenuCommands : ProgramTest {
    MenuCommands() { GlobalStuff::SetWindow(WindowId::Karaoke); }

    /// All events of a sequence: "5 la, 6 verse".
    static QString Events(int32_t slot) {
        QStringList events;
        for (SongEvent event : EventsOf(slot))
            events +=
                QString("%1 %2").arg(event.status).arg(QString(TextOf(Engine(SmfGetEventValue1), slot, &event.id)));
        return events.join(", ");
    }
};

}  // namespace

TEST_F(MenuCommands, ASongMakesWayOnlyWhenItIsSavedOrNotWanted) {
    const struct {
        QMessageBox::StandardButton answer;
        QStringList savedAs;
        const char* left;
    } cases[] = {
        {QMessageBox::Cancel, {}, "5 la"},
        {QMessageBox::Yes, {}, "5 la"},  // the dialog that asks for a name is cancelled
        {QMessageBox::Yes, {File("gone/a.mid")}, "5 la"},
        {QMessageBox::Yes, {File("a.mid")}, ""},
        {QMessageBox::No, {}, ""},
    };
    for (const auto& [answer, savedAs, left] : cases) {
        Engine(SmfInit)(0);
        AddText(0, 0, 5, "la");
        Boxes.Answers = {answer};
        Boxes.Files = savedAs;
        RunMenuItem("FileNewMidiFile");
        EXPECT_EQ(Events(0), left) << answer << savedAs.join("").toStdString();
    }
}

TEST_F(MenuCommands, ANewStyleBeginsAsOtherInstrumentsExpect) {
    OpenedStyleFile = File("old.sty");
    GlobalStuff::SetWindow(WindowId::StyleEditor);
    RunMenuItem("FileNewStyleFile");
    EXPECT_EQ(Events(100),
              "2 Dravmoor, 6 SFF1, 6 SInt, -1 F0 7E 7F 09 01 F7 , -1 F0 43 10 4C 00 00 7E 00 F7 , 6 Main A");
    EXPECT_EQ(OpenedStyleFile, "");
    EXPECT_EQ(PrevStyleFile, File("old.sty")) << "the next start has a style to play";
}

TEST_F(MenuCommands, UndoDoesNotTellAgainOfAMissingStyle) {
    Engine(SmfInit)(0);
    AddText(0, 0, -3, "Gone.sty");
    LoadSequenceStyles(0);
    EXPECT_EQ(Boxes.Take(), "Style Gone.sty doesn't exist.");
    AddText(0, 10, 5, "la");
    RunMenuItem("EditUndo");
    EXPECT_EQ(Events(0), "-3 Gone.sty");
    EXPECT_EQ(Boxes.Take(), "");
}

TEST_F(MenuCommands, LyricsAndChordsAreTakenOutAndComeBack) {
    Engine(SmfInit)(0);
    AddText(0, 0, 1, "text");
    AddText(0, 10, 5, "la");
    AddEvent(0, 20, PseudoEventStatus::Chord, 0, 0, -1);
    AddText(0, 30, 6, "verse");
    const QString whole = Events(0);
    const auto left = [&](const char* item) {
        RunMenuItem(item);
        QString events = Events(0);
        RunMenuItem("EditUndo");
        EXPECT_EQ(Events(0), whole);
        return events;
    };
    EXPECT_EQ(left("EditRemoveLyrics"), "-2 C, 6 verse");
    EXPECT_EQ(left("EditRemoveChords"), "1 text, 5 la, 6 verse");
    EXPECT_EQ(left("EditRemoveChordsLyrics"), "6 verse");
}

TEST_F(MenuCommands, EachHasItsMenuItem) {
    for (const QString& name : Command::Items()) EXPECT_TRUE(App::Instance().Menus.Item(name)) << name.toStdString();
}

TEST_F(MenuCommands, EachMenuItemHasOne) {
    const QStringList ofTextFields = {"EditCut", "EditCopy", "EditPaste"};
    for (const QString& item : App::Instance().Menus.ItemNames())
        EXPECT_TRUE(Command::Items().contains(item) || ofTextFields.contains(item)) << item.toStdString();
}

TEST_F(MenuCommands, WhatIsLeftOfADamagedStyleIsSavedUnderANameThatIsAskedFor) {
    const QByteArray whole = *ReadFile("", StyleFile("Country.sty"));
    const QByteArray damaged = whole.first(whole.size() / 2);
    ASSERT_TRUE(WriteFile("", File("a.sty"), damaged));
    ASSERT_TRUE(UseStyle(File("a.sty")));
    GlobalStuff::SetWindow(WindowId::StyleEditor);
    Boxes.Files = {File("b.sty")};
    RunMenuItem("FileSaveStyleFile");
    EXPECT_TRUE(ReadFile("", File("a.sty")) == damaged);
    EXPECT_EQ(OpenedStyleFile, File("b.sty"));
}
