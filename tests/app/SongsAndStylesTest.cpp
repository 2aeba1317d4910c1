#include "WithEngine.h"
#include "shared/FileDialogs.h"
#include "shared/Files.h"
#include "shared/SongsAndStyles.h"

using namespace GlobalStuff;

namespace {

struct SongsAndStyles : WithEngine {
    ~SongsAndStyles() override {
        for (QString* path :
             {&OpenedMidiFile, &OpenedStyleFile, &PrevStyleFile, &InitialMidiFolder, &InitialStyleFolder})
            path->clear();
        CurrentSeqId = CurrentStyleId = 0;
        ClipBoardId = -1;
    }

    /// A song with this lyric, and events for these styles.
    static void MakeSong(int32_t slot, const char* lyric, std::initializer_list<QString> styles = {}) {
        Engine(SmfInit)(slot);
        Engine(SmfAddEventNoPointer)(slot, 0, 5, 0, 0, 0, lyric);
        for (const QString& style : styles)
            Engine(SmfAddEventNoPointer)(slot, 480, -3, 0, 0, 0, style.toUtf8().constData());
    }

    static QByteArray Lyric(int32_t slot) {
        for (int32_t id = 0; (id = Engine(SmfGetNextEventId)(slot, id)) >= 100;)
            if (Engine(SmfGetEventStatus)(slot, id) == 5)
                return EngineText(
                    [&](char* text, int32_t size) { return Engine(SmfGetEventValue1)(slot, &id, text, size); });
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
    InitialMidiFolder = File("");
    Boxes.Files = {"one"};
    ASSERT_TRUE(SaveFileAs(1));
    EXPECT_EQ(OpenedMidiFile, File("one.mid"));
    ASSERT_TRUE(QDir(Folder.path()).mkdir("songs"));
    Boxes.Files = {File("songs/two.mid")};
    ASSERT_TRUE(SaveFileAs(1));
    EXPECT_EQ(Boxes.Take(), "Save a MIDI file: " + File("untitled.mid") + "\nSave a MIDI file: " + File("one.mid"));
    EXPECT_EQ(InitialMidiFolder, File("songs/"));

    OpenedSongFile = "/x/Blue.Moon.sng";
    MakeSong(95, "moon");
    Boxes.Files = {"moon"};
    ASSERT_TRUE(SaveFileAs(3));
    EXPECT_EQ(Boxes.Take(), "Save a MIDI file: " + File("songs/Blue.mid"));
    EXPECT_EQ(OpenedMidiFile, File("songs/two.mid"));
    ASSERT_TRUE(LoadMidiFile(File("songs/moon.mid"), 0));
    EXPECT_EQ(Lyric(0), "moon");
    EXPECT_FALSE(SaveFileAs(2));  // cancelled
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
