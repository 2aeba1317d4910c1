#include "ProgramTest.h"
#include "shared/files/FileDialogs.h"
#include "shared/files/Files.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/program/Program.h"

using namespace GlobalStuff;

namespace {

struct SongsAndStyles : ProgramTest {
    /// A song with this lyric, and events for these styles.
    static void MakeSong(int32_t slot, const char* lyric, std::initializer_list<QString> styles = {}) {
        Engine(SmfInit)(slot);
        Engine(SmfAddEventNoPointer)(slot, 0, 5, 0, 0, 0, lyric);
        for (const QString& style : styles)
            Engine(SmfAddEventNoPointer)(slot, 480, -3, 0, 0, 0, style.toUtf8().constData());
    }

    static QByteArray Lyric(int32_t slot) {
        for (int32_t id = 0; (id = Engine(SmfGetNextEventId)(slot, id)) >= 100;)
            if (Engine(SmfGetEventStatus)(slot, id) == 5) return TextOf(Engine(SmfGetEventValue1), slot, &id);
        return {};
    }

    QString MakeStyle(const QString& name, int32_t tempo) {
        Engine(SmfInit)(100);
        Engine(StylePartAdd)(0, "Main A", 1, 0, false, false);
        Engine(SmfSetTempo)(100, tempo);
        EXPECT_TRUE(SaveStyleFile(File(name), 0));
        return File(name);
    }
};

}  // namespace

TEST_F(SongsAndStyles, SongsComeBack) {
    MakeSong(0, "la");
    const QString file = File("a.mid");
    ASSERT_TRUE(SaveMidiFile(file, 0));
    EXPECT_EQ(Engine(SmfIsDirty)(0), 0);
    ClipBoardId = 0;
    ASSERT_TRUE(LoadMidiFile(file, 98));
    EXPECT_EQ(Lyric(98), "la");
    EXPECT_EQ(ClipBoardId, 0);
    ASSERT_TRUE(LoadMidiFile(file, 0));
    EXPECT_EQ(ClipBoardId, -1);
}

TEST_F(SongsAndStyles, NothingIsLostWhenAFileIsNoGood) {
    MakeSong(0, "la");
    ASSERT_TRUE(SaveMidiFile(File("a.mid"), 0));
    MakeSong(0, "new");
    EXPECT_FALSE(SaveMidiFile(File("gone/a.mid"), 0));
    EXPECT_EQ(Engine(SmfIsDirty)(0), 1);
    EXPECT_FALSE(SaveMidiFile(File("a.mid"), 42)) << "there is no song";

    OpenedMidiFile = File("a.mid");
    ASSERT_TRUE(
        WriteFile("", File("format2.mid"), QByteArray::fromHex("4d546864000000060002000100604d54726b00000000")));
    Boxes.Take();
    Boxes.Files = {File("format2.mid")};
    EXPECT_FALSE(OpenMidiFile());
    EXPECT_TRUE(Boxes.Take().contains("Unable to load MIDI file " + File("format2.mid")));
    EXPECT_EQ(Lyric(0), "new");
    EXPECT_EQ(OpenedMidiFile, File("a.mid"));
    EXPECT_TRUE(LoadMidiFile(File("a.mid"), 98));

    const QString style = MakeStyle("Pop.sty", 96);
    int32_t slot = 0;
    EXPECT_FALSE(LoadStyle(File("a.mid.sty"), slot, -1, -1, ""));
    ASSERT_TRUE(WriteFile("", File("bad.sty"), "bad"));
    EXPECT_FALSE(LoadStyle(File("bad.sty"), slot, -1, -1, ""));
    EXPECT_EQ(Engine(SmfGetTempo)(100), 96);
    EXPECT_FALSE(SaveStyleFile(File("gone/a.sty"), 0));
    EXPECT_EQ(Engine(SmfIsDirty)(100), 1);
}

TEST_F(SongsAndStyles, SongsFindTheirStyles) {
    MakeStyle("Styles/Pop.sty", 96);
    const QString waltz = MakeStyle("waltz.sty", 150);
    ASSERT_TRUE(WriteFile("", File("Styles/bad.sty"), "bad"));
    const QString pop = "C:\\Styles\\pop.STY";
    MakeSong(0, "la", {pop, waltz, "gone.sty", pop, "/dev/zero", "", "gone.sty", File("a.mid")});
    Boxes.Take();
    LoadSequenceStyles(0);
    EXPECT_TRUE(bStyleMissing);
    EXPECT_EQ(Boxes.Take(),
              "Style gone.sty doesn't exist.\nStyle /dev/zero doesn't exist.\nStyle  doesn't exist.\nStyle " +
                  File("a.mid") + " doesn't exist.");
    EXPECT_EQ(Engine(SmfGetTempo)(110), 96);
    EXPECT_EQ(Engine(SmfGetTempo)(111), 150);
    int32_t part = 1;
    char name[80];
    Engine(StyleGetPartName)(12, &part, name, sizeof name);
    EXPECT_EQ(part, -1) << "a style was loaded twice";

    MakeSong(95, "la");
    LoadSequenceStyles(95);
    EXPECT_FALSE(bStyleMissing);
    EnsureSequenceStyles(0);
    EXPECT_TRUE(bStyleMissing);
}

TEST_F(SongsAndStyles, TheClipboardGoesWithItsSource) {
    struct Case {
        int32_t clipboard, replaced, left;
    };
    for (const auto& [clipboard, replaced, left] :
         {Case{0, 0, -1}, {0, 98, 0}, {95, 95, 95}, {100, 199, -1}, {101, 0, 101}, {0, 100, 0}}) {
        ClipBoardId = clipboard;
        ClearClipboard(replaced);
        EXPECT_EQ(ClipBoardId, left) << clipboard << ' ' << replaced;
    }
}

TEST_F(SongsAndStyles, SaveAsSuggestsAndRemembers) {
    MakeSong(0, "la");
    InitialMidiFolder = fDocuments;
    Boxes.Files = {"one"};
    ASSERT_TRUE(SaveFileAs(SaveKind::Song));
    EXPECT_EQ(OpenedMidiFile, File("one.mid"));
    ASSERT_TRUE(QDir(fDocuments).mkdir("songs"));
    Boxes.Files = {File("songs/two.mid")};
    ASSERT_TRUE(SaveFileAs(SaveKind::Song));
    EXPECT_EQ(Boxes.Take(), "Save a MIDI file: " + File("untitled.mid") + "\nSave a MIDI file: " + File("one.mid"));
    EXPECT_EQ(InitialMidiFolder, File("songs/"));

    OpenedSongFile = "/x/Blue.Moon.sng";
    MakeSong(95, "moon");
    Boxes.Files = {"moon"};
    ASSERT_TRUE(SaveFileAs(SaveKind::Sheet));
    EXPECT_EQ(Boxes.Take(), "Save a MIDI file: " + File("songs/Blue.mid"));
    EXPECT_EQ(OpenedMidiFile, File("songs/two.mid"));
    ASSERT_TRUE(LoadMidiFile(File("songs/moon.mid"), 0));
    EXPECT_EQ(Lyric(0), "moon");
    EXPECT_FALSE(SaveFileAs(SaveKind::Style));  // cancelled
}

TEST_F(SongsAndStyles, NewOnesHaveNoFile) {
    OpenedMidiFile = File("a.mid");
    OpenedStyleFile = File("a.sty");
    InitSequence();
    InitStyle();
    InitStyle();
    EXPECT_EQ(OpenedMidiFile, "");
    EXPECT_EQ(OpenedStyleFile, "");
    EXPECT_EQ(PrevStyleFile, File("a.sty"));
}
