#include "ProgramTest.h"
#include "shared/files/Files.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/Keyboard.h"
#include "shared/music/Texts.h"
#include "shared/program/Karaoke.h"
#include "shared/program/MainWindows.h"
#include "shared/program/Program.h"
#include "shared/program/Settings.h"

using namespace GlobalStuff;

namespace {

struct Settings : ProgramTest {
    Settings() { EXPECT_TRUE(SaveConfiguration(File("initial.cfg"))); }

    static int32_t NumberAt(int32_t position) {
        int32_t value = -99999;
        Engine(GetCfgValue)(&position, &value);
        return value;
    }

    static QByteArray TextAt(int32_t position) {
        return TextOf([position](char* text, int32_t size) {
            int32_t cursor = position;
            return Engine(GetCfgString)(&cursor, text, size);
        });
    }

    /// Loads a configuration whose lists hold only these.
    bool LoadLists(const std::vector<int32_t>& numbers, const std::vector<const char*>& texts = {}) {
        Engine(ConfigSaveInit)();
        for (const int32_t number : numbers) Engine(SetCfgValue)(number);
        for (const char* text : texts) Engine(SetCfgString)(text);
        QByteArray data(Engine(ConfigSavePrepare)(1, "-", nullptr, 0, "-", nullptr, 0, "", nullptr, 0, 0), '\0');
        Engine(GetBuffer)(reinterpret_cast<uint8_t*>(data.data()), static_cast<int32_t>(data.size()));
        return WriteFile("", File("lists.cfg"), data) && LoadConfiguration(File("lists.cfg"));
    }
};

}  // namespace

TEST_F(Settings, HaveFixedPlaces) {
    ChordVelocity = -1;
    KeyChord[19].Key[9] = 87;
    SequencerTop = -20;
    MultivoiceDefinitionHeight = 545;
    SaveFontSize = 40;
    KaraokeMode = 2;
    KaraokeColorSung = QColor(1, 2, 3);
    KaraokeSongDelay = -1;
    SaveUnicode = false;
    KaraokeWallpaper = 8;
    KaraokeColorBackground = QColor(4, 5, 6);
    KaraokeFontSizeEditor = 13;
    BufSize = 60;
    bStyleList = true;
    SaveFontName = "Née";
    InitialPlaylist = QString(3000, 'p');
    VstName[3] = "last";
    ASSERT_TRUE(SaveConfiguration(File("a.cfg")));
    ASSERT_TRUE(LoadConfiguration(File("initial.cfg")));
    EXPECT_EQ(SaveFontSize, 36);
    ASSERT_TRUE(LoadConfiguration(File("a.cfg")));

    const std::pair<int32_t, int32_t> numbers[] = {{3, 50},  {203, 87}, {204, -20}, {235, 545}, {236, 40},
                                                   {237, 2}, {250, 3},  {251, -1},  {255, 0},   {256, 8},
                                                   {258, 4}, {261, 13}, {263, 60},  {265, 1},   {266, -99999}};
    for (const auto& [position, value] : numbers) EXPECT_EQ(NumberAt(position), value) << position;
    EXPECT_EQ(TextAt(0), "Née");
    EXPECT_EQ(TextAt(2), QByteArray(3000, 'p'));
    EXPECT_EQ(TextAt(3), "Courier New");
    EXPECT_EQ(TextAt(11), "last");
    EXPECT_EQ(TextAt(12), "");

    EXPECT_EQ(ChordVelocity, 50);
    EXPECT_EQ(KeyChord[19].Key[9], 87);
    EXPECT_EQ(SaveFontSize, 40);
    EXPECT_EQ(SaveFontName, "Née");
    EXPECT_FALSE(Unicode);
    EXPECT_EQ(KaraokeColorSung, QColor(1, 2, 3));
    EXPECT_EQ(KaraokeSongDelay, -1);
    EXPECT_TRUE(bStyleList);
    EXPECT_EQ(VstName[3], "last");
}

TEST_F(Settings, StayWhenTheListEndsEarly) {
    SequencerTop = 77;
    KaraokeColorLyrics = QColor(1, 2, 3);
    bPauseDrumloop = true;
    InitialPlaylist = "mine.lst";
    ChordChannel = 9;
    KeyChord[0].Key[0] = 5;
    ASSERT_TRUE(LoadLists({}));
    EXPECT_EQ(ChordChannel, 2);
    EXPECT_EQ(KeyChord[0].Key[0], -1);
    EXPECT_EQ(KaraokeFontSizeEditor, 14);

    std::vector<int32_t> numbers(239, 1);
    ASSERT_TRUE(LoadLists(numbers, {"font", "picture.jpg"}));  // up to the thickness of the outline
    EXPECT_EQ(KaraokePictureFileName, "picture.jpg");
    EXPECT_EQ(InitialPlaylist, "mine.lst");
    EXPECT_EQ(KaraokeColorLyrics, QColor(1, 2, 3));
    EXPECT_TRUE(bPauseDrumloop);
    EXPECT_EQ(SequencerTop, 1);

    ASSERT_TRUE(LoadLists({16, 0, -1, 128, 88}));  // none is possible
    EXPECT_EQ(PianoChannel, 0);
    EXPECT_EQ(PianoVelocity, 100);
    EXPECT_EQ(ChordChannel, 2);
    EXPECT_EQ(ChordVelocity, 50);
    EXPECT_EQ(KeyChord[0].Key[0], -1);
}

TEST_F(Settings, StayWhenTheFileIsDamaged) {
    PianoChannel = 5;
    CurrentWindow = 7;
    const QByteArray whole = ReadFile("", File("initial.cfg")).value();
    ASSERT_TRUE(WriteFile("", File("cut.cfg"), whole.left(whole.size() / 2)));
    EXPECT_FALSE(LoadConfiguration(File("cut.cfg")));
    EXPECT_TRUE(Boxes.Take().startsWith("Unable to load configuration " + File("cut.cfg")));
    EXPECT_EQ(PianoChannel, 5);
    EXPECT_EQ(CurrentWindow, 7);
}

TEST_F(Settings, BringBackFoldersAndStyle) {
    Engine(SmfInit)(100);
    Engine(SmfSetTempo)(100, 77);
    OpenedStyleFile = File("Styles/Mine.sty");
    ASSERT_TRUE(SaveStyleFile(OpenedStyleFile, 0));
    InitialStyleFolder = File("Styles/");
    InitialMidiFolder = File("songs/");
    ASSERT_TRUE(SaveConfiguration(File("a.cfg")));
    OpenedStyleFile = PrevStyleFile = InitialStyleFolder = InitialMidiFolder = "";
    Engine(SmfInit)(100);

    ASSERT_TRUE(LoadConfiguration(File("a.cfg")));
    EXPECT_EQ(OpenedStyleFile, File("Styles/Mine.sty"));
    EXPECT_EQ(Engine(SmfGetTempo)(100), 77);
    EXPECT_EQ(InitialStyleFolder, File("Styles/"));
    EXPECT_EQ(InitialMidiFolder, File("songs/"));

    QFile::remove(File("Styles/Mine.sty"));
    OpenedStyleFile = "";
    ASSERT_TRUE(LoadConfiguration(File("a.cfg")));
    EXPECT_TRUE(Boxes.Take().startsWith("Unable to load style " + File("Styles/Mine.sty")));
    EXPECT_EQ(OpenedStyleFile, "");
    EXPECT_EQ(InitialStyleFolder, "");
}

TEST_F(Settings, AreDeliveredWithEachEdition) {
    for (const char* folder : {"MIDI files", "Songs"}) QDir(fDocuments).mkdir(folder);
    for (int32_t edition = 1; edition <= 4; ++edition) {
        ProductCode = edition;
        Engine(ObjectsInit)(edition);
        ASSERT_TRUE(SaveDefaultConfiguration(File("new.cfg"), "Pop.sty"));
        ASSERT_TRUE(LoadConfiguration(File("new.cfg"))) << edition;
        EXPECT_EQ(Boxes.Take().contains(File("Styles/Pop.sty")), edition == 1);
        EXPECT_EQ(InitialMidiFolder, File(edition == EditionCode::Corvane ? "Songs/" : "MIDI files/"));
        EXPECT_EQ(KaraokeMode, edition == 4 ? 3 : 0);
    }
    ProductCode = 1;
}
