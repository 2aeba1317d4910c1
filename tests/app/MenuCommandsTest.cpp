#include "WithEngine.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/program/Command.h"
#include "shared/program/MainWindows.h"

using namespace GlobalStuff;

namespace {

struct MenuCommands : WithEngine {
    MenuCommands() { CurrentWindow = 1; }
    ~MenuCommands() override {
        CurrentWindow = 0;
        for (QString* path : {&OpenedMidiFile, &OpenedStyleFile, &PrevStyleFile, &InitialMidiFolder}) path->clear();
    }

    static void Run(const char* item) { Command::Find(item)->Run(); }

    static void Add(int32_t ticks, int32_t status, const char* text) {
        Engine(SmfAddEventNoPointer)(0, ticks, status, 0, 0, -1, text);
    }

    /// All events of a sequence: "5 la, 6 verse".
    static QString Events(int32_t slot) {
        QStringList events;
        for (int32_t id = 0; (id = Engine(SmfGetNextEventId)(slot, id)) >= 100;) {
            const QByteArray text = TextOf(Engine(SmfGetEventValue1), slot, &id);
            events += QString("%1 %2").arg(Engine(SmfGetEventStatus)(slot, id)).arg(QString(text));
        }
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
        Add(0, 5, "la");
        Boxes.Answers = {answer};
        Boxes.Files = savedAs;
        Run("FileNewMidiFile");
        EXPECT_EQ(Events(0), left) << answer << savedAs.join("").toStdString();
    }
}

TEST_F(MenuCommands, ANewStyleBeginsAsOtherInstrumentsExpect) {
    OpenedStyleFile = File("old.sty");
    Run("FileNewStyleFile");
    EXPECT_EQ(Events(100),
              "2 Dravmoor, 6 SFF1, 6 SInt, -1 F0 7E 7F 09 01 F7 , -1 F0 43 10 4C 00 00 7E 00 F7 , 6 Main A");
    EXPECT_EQ(OpenedStyleFile, "");
    EXPECT_EQ(PrevStyleFile, File("old.sty")) << "the next start has a style to play";
}

TEST_F(MenuCommands, UndoDoesNotTellAgainOfAMissingStyle) {
    Engine(SmfInit)(0);
    Add(0, -3, "Gone.sty");
    LoadSequenceStyles(0);
    EXPECT_EQ(Boxes.Take(), "Style Gone.sty doesn't exist.");
    Add(10, 5, "la");
    Run("EditUndo");
    EXPECT_EQ(Events(0), "-3 Gone.sty");
    EXPECT_EQ(Boxes.Take(), "");
}

TEST_F(MenuCommands, LyricsAndChordsAreTakenOutAndComeBack) {
    Engine(SmfInit)(0);
    Add(0, 1, "text");
    Add(10, 5, "la");
    Add(20, -2, "");
    Add(30, 6, "verse");
    const QString whole = Events(0);
    const auto left = [&](const char* item) {
        Run(item);
        const QString events = Events(0);
        Run("EditUndo");
        EXPECT_EQ(Events(0), whole);
        return events;
    };
    EXPECT_EQ(left("EditRemoveLyrics"), "-2 C, 6 verse");
    EXPECT_EQ(left("EditRemoveChords"), "1 text, 5 la, 6 verse");
    EXPECT_EQ(left("EditRemoveChordsLyrics"), "6 verse");
}
