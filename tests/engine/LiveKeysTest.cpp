#include <gtest/gtest.h>

#include "Sent.h"
#include "interface/ZephSeq.h"

namespace {

struct LiveKeys : testing::Test {
    LiveKeys() {
        ZephTestMidi(1, 1, 1);
        ObjectsInit(1);
        TakeSent();
    }
    ~LiveKeys() override { ObjectsClose(); }

    struct Action {
        int32_t type = -1, function = -1, subMenu = -1, autoReturn = -1, clipboard = -1;
        std::string label, name, help;
    };
    static Action Key(int32_t key) {
        Action action;
        char label[512], name[512], help[1024];
        LiveGetKeyAction(key, &action.type, &action.function, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, 0,
                         nullptr, 0, nullptr, &action.subMenu, &action.autoReturn, label, sizeof label, name,
                         sizeof name, help, sizeof help, &action.clipboard);
        action.label = label;
        action.name = name;
        action.help = help;
        return action;
    }
    static void Set(int32_t key, int32_t type, int32_t number = 0, int32_t autoReturn = 0, const char* label = "",
                    const char* midiDown = "", const char* midiUp = "") {
        LiveSetKeyAction(key, type, number, number, number, number, 0, -1, midiDown, midiUp, 0, autoReturn, label, "");
    }
    static int32_t Press(int32_t key) { return LiveDoKeyAction(0, key, 0, nullptr, nullptr, 0, nullptr, 0, nullptr); }
    static void Release(int32_t key) { LiveDoKeyAction(0, key, 1, nullptr, nullptr, 0, nullptr, 0, nullptr); }

    enum { function = 1, voice, chord, note, midi, preset, subMenu };
};

}  // namespace

TEST_F(LiveKeys, ShowWhatTheyDo) {
    const struct {
        int32_t key;
        const char *label, *name;
    } cases[] = {{43, "C", "C"},
                 {38, "Bbm", "Bbm"},
                 {71, "Start/ Stop", "Start/stop"},
                 {9, "Piano & Strings", "Preset voice 1"},
                 {127, "", ""}};
    for (const auto& [key, label, name] : cases) {
        EXPECT_EQ(Key(key).label, label);
        EXPECT_EQ(Key(key).name, name);
    }
    EXPECT_EQ(Key(15).help, "Switch to variation Main A.");
    Set(100, note, 60);
    EXPECT_EQ(Key(100).label, "C5");
    Set(100, 8);
    EXPECT_EQ(Key(100).type, note) << "there is no such type";
    EXPECT_EQ(Key(128).type, -1);
}

TEST_F(LiveKeys, MenusLeadBack) {
    Set(10, subMenu, 0, 0, "outer");  // entered at once
    EXPECT_EQ(Key(0).function, 57);
    Set(11, subMenu, 0, 1, "inner");
    Set(12, note, 60);
    Press(12);
    EXPECT_EQ(SentText(), "1: 90 3c 64, 1: 91 3c 64");
    EXPECT_EQ(Key(11).label, "inner") << "an automatic menu leads back after any key";
    Release(12);
    EXPECT_EQ(SentText(), "1: 80 3c 00, 1: 81 3c 00") << "a release ends what its press began";

    Set(11, subMenu, 0, 0, "again");
    EXPECT_EQ(Key(12).type, note) << "a sub-menu stored again keeps its keys";
    EXPECT_EQ(Press(0), 1);
    EXPECT_EQ(Press(0), 1);
    EXPECT_EQ(Key(10).label, "outer");
    EXPECT_EQ(Press(0), 0) << "the top menu has a key of its own there";

    LiveCutKey(10);
    EXPECT_EQ(Key(10).type, 0);
    LivePasteKey(11);
    Press(11);
    LivePasteKey(20);  // into itself
    for (int i = 0; i < 3; ++i) EXPECT_EQ(Press(20), 1);
    for (int i = 0; i < 4; ++i) EXPECT_EQ(Key(20).clipboard, subMenu), Press(0);
    EXPECT_EQ(Key(10).type, 0);

    const LiveSettings before = zephSeq->live.Settings();
    CFileWriter file;
    before.Write(file);
    const std::vector<uint8_t> image = file.Take();
    CFileBuffer buffer(image);
    auto after = LiveSettings::Read(buffer);
    ASSERT_TRUE(after);
    EXPECT_EQ(buffer.Left(), 0u);
    zephSeq->live.Use(std::move(*after));
    EXPECT_EQ(Key(20).clipboard, 0);
    Press(11);
    EXPECT_EQ(Key(11).label, "again");
    for (int i = 0; i < 3; ++i) EXPECT_EQ(Press(20), 1);
    CFileWriter again;
    zephSeq->live.Settings().Write(again);
    EXPECT_EQ(again.Take(), image);
    for (size_t size = 0; size < image.size(); size += size < 2000 ? 1 : 997) {
        CFileBuffer cut({image.data(), size});
        EXPECT_FALSE(LiveSettings::Read(cut)) << size;
    }
}

TEST_F(LiveKeys, SendMidiTextsOfTheirOwn) {
    Set(50, midi, 0, 0, "horn", "90 3c fa f2 05 01 f4 f8 ", "80 3c 00 ");
    MidiPortSetChannelDevice(0, 2);
    TakeSent();
    Press(50);
    EXPECT_EQ(SentText(), "2: 90 3c 00, 2: fa, 2: f2 05 01, 2: f8");
    Release(50);
    EXPECT_EQ(SentText(), "2: 80 3c 00");
}

TEST_F(LiveKeys, HaveComputerKeys) {
    EXPECT_EQ(GetKeyCode(43), 0);
    EXPECT_EQ(GetKeyCode(100), 127);
    EXPECT_EQ(GetKeyCode(-1), 127);
    SetKeyCode(43, 12);  // as key 29
    Set(43, note, 60);
    Set(29, note, 72);
    const auto press = [](int32_t code) {
        LiveDoKeyAction(2, code, 0, nullptr, nullptr, 0, nullptr, 0, nullptr);
        LiveDoKeyAction(2, code, 1, nullptr, nullptr, 0, nullptr, 0, nullptr);
        const auto sent = TakeSent();
        return sent.empty() ? "" : sent[0].bytes;
    };
    EXPECT_EQ(press(12), "90 3c 64") << "the slot set last counts";
    SetKeyCode(43, 0);
    EXPECT_EQ(press(12), "90 48 64");
    EXPECT_EQ(press(127), "");
}

TEST_F(LiveKeys, PresetsKeepWhatTheySet) {
    char path[100], variation[80];
    int32_t tempo = 0, voice1 = 0, voice2 = 0, split = 0, highest = 0, drumsVolume = 0;
    const auto get = [&](int32_t key) {
        LiveGetPreset(key, nullptr, path, sizeof path, variation, sizeof variation, &tempo, &voice1, &voice2, nullptr,
                      nullptr, nullptr, nullptr, &drumsVolume, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
                      nullptr, nullptr, nullptr, nullptr, 0, nullptr, nullptr, nullptr, 0, &highest, &split);
    };
    get(0);
    EXPECT_EQ(std::tuple(tempo, voice1, voice2, drumsVolume, highest, split),
              std::tuple(120, 17, 14 - 1000, 100 - 1000, 54 - 1000, 0 - 1000));

    Set(60, preset);
    const uint8_t info[] = {1, 2, 3};
    LiveSetPreset(60, 0, "/a/Waltz.sty", info, 3, "Main B", 90, 5, -995, -995, -995, 2, 1, 80, 0, -900, 0, -900, 0,
                  -900, -900, -900, 0, "Font", 12, 1, "words", 50, 0);
    get(60);
    EXPECT_EQ(std::string(path) + variation, "/a/Waltz.styMain B");
    EXPECT_EQ(std::tuple(tempo, voice2, split), std::tuple(90, -995, 0));

    int32_t type = -1, length = -1;
    uint8_t given[2];
    EXPECT_EQ(LiveDoKeyAction(0, 60, 0, &type, path, sizeof path, given, 2, &length), 1);
    EXPECT_EQ(std::tuple(type, length), std::tuple(0, 0)) << "a part of the save info would be of no use";
    EXPECT_EQ(LiveGetCurrentVoiceNr(), 17) << "it waits for its style";
    char text[100];
    LiveGetLyrics(nullptr, nullptr, 0, nullptr, nullptr, text, sizeof text);
    EXPECT_STREQ(text, "words");

    int32_t number = 0;
    ConfigLoadGetPresetStyle(&number, path, sizeof path);
    EXPECT_STREQ(path, "/a/Waltz.sty");
    ConfigLoadSetPresetSaveInfo(number, info + 1, 2);
    LiveDoKeyAction(0, 60, 1, nullptr, nullptr, 0, nullptr, 0, nullptr);
    LiveDoKeyAction(0, 60, 0, &type, path, sizeof path, given, 2, &length);
    EXPECT_EQ(std::tuple(length, given[0], given[1]), std::tuple(2, 2, 3));
    ConfigLoadGetPresetStyle(&++number, path, sizeof path);
    EXPECT_EQ(number, -1);
}

TEST_F(LiveKeys, MultiVoicesAreSentWhenTheyAreSelected) {
    SetVoiceChannel(60, 0, 1, 1, 24, 1, 2, 90, -1, -1, -1, -1, 5);
    SetVoiceName(60, "Mine");
    EXPECT_EQ(SentText(), "");
    SetVoice(60);
    EXPECT_EQ(SentText(),
              "1: b5 00 01, 1: b5 20 02, 1: c5 18, 1: b5 01 00, 1: b5 07 5a, 1: b5 0a 40, 1: b5 5b 28, 1: b5 5d 00, "
              "1: b5 07 5a");
    char name[80];
    EXPECT_EQ(GetVoiceName(60, name, sizeof name), 4);
    EXPECT_STREQ(name, "Mine");
    GetFunctionDescription(160, name, sizeof name, nullptr, 0, nullptr, 0);
    EXPECT_STREQ(name, "Mine");
    GetFunctionDescription(99, name, sizeof name, nullptr, 0, nullptr, 0);
    EXPECT_STREQ(name, "");
    SetVoice(500);
    EXPECT_EQ(LiveGetCurrentVoiceNr(), 60);
}
