#include <gtest/gtest.h>

#include <cstring>

#include "Fuzz.h"
#include "Sent.h"
#include "interface/Configuration.h"
#include "interface/ZephSeq.h"

namespace {

struct Loaded {
    int32_t result = 0, window = -5, defaultFlag = -5;
    std::string styleFolder, midiFolder, styleFile, styleFileInfo;
    bool operator==(const Loaded&) const = default;
};

Loaded Load(const std::vector<uint8_t>& image) {
    Loaded loaded;
    char paths[3][4096] = {"?", "?", "?"};
    int32_t offset = 0, size = 0;
    loaded.result =
        ConfigLoad(image.data(), int32_t(image.size()), &loaded.window, paths[0], 4096, nullptr, nullptr, paths[1],
                   4096, nullptr, nullptr, paths[2], 4096, &offset, &size, "/home/ann/", &loaded.defaultFlag);
    loaded.styleFolder = paths[0];
    loaded.midiFolder = paths[1];
    loaded.styleFile = paths[2];
    loaded.styleFileInfo.assign(reinterpret_cast<const char*>(image.data()) + offset, size_t(size));
    return loaded;
}

std::vector<uint8_t> Save(const char* styleFolder, const char* midiFolder, const char* styleFile,
                          int32_t isDefault = 0) {
    const uint8_t info[] = {'i', 'n', 'f', 'o'};
    std::vector<uint8_t> image(
        size_t(ConfigSavePrepare(1, styleFolder, info, 4, midiFolder, nullptr, 0, styleFile, info, 2, isDefault)));
    GetBuffer(image.data(), int32_t(image.size()));
    return image;
}

struct Configurations : testing::Test {
    ~Configurations() override { ObjectsClose(); }
};

void Begin(int32_t edition) {
    ZephTestMidi(3, 2, 1);
    ObjectsInit(edition);
}

/// Settings of every kind, unlike those of a new engine.
void Change() {
    SetPrefMidiDevices(3, 1, 2, 3, 2, 1);
    MidiPortSetChannelDevice(4, 3);
    MidiPortSetChannelDevice(5, 0);
    MidiPortSetMidiInOpen(0, 1);
    SetPrefLiveControl(3, 2, 60, 5, 61, 1, 1, 1, 1, 7, 130, 3, 65);
    SetPrefAdvanced(1, 2, 3, 4, 5, 1, 90, 91, 0, 55, 1, 1);
    SetPrefSliderControl(5, 8, 2);
    SetPrefFunctionControl(399, 385, 17);
    SetCfgValue(40000);
    SetCfgValue(-7);
    SetCfgString("Zwölf");
}

std::string Settings() {
    std::array<int32_t, 50> v{};
    GetPrefMidiDevices(&v[0], &v[1], &v[2], &v[3], &v[4], &v[5]);
    GetPrefLiveControl(&v[6], &v[7], &v[8], &v[9], &v[10], &v[11], &v[12], &v[13], &v[14], &v[15], &v[16], &v[17],
                       &v[18]);
    GetPrefAdvanced(&v[19], &v[20], &v[21], &v[22], &v[23], &v[24], &v[25], &v[26], &v[27], &v[28], &v[29], &v[30]);
    GetPrefSliderControl(5, &v[31], &v[32]);
    GetPrefFunctionControl(399, &v[33], &v[34]);
    for (int32_t channel = 3; channel < 6; ++channel) MidiPortGetChannelDevice(channel, &v[32 + size_t(channel)]);
    v[38] = MidiPortGetMidiInOpen(0) + 2 * MidiPortGetMidiInOpen(1);
    std::string text;
    for (size_t i = 0; i < 39; ++i) text += std::to_string(v[i]) + " ";
    return text;
}

constexpr const char* changed =
    "3 1 2 3 2 1 3 2 60 5 61 1 1 1 1 7 130 3 65 1 2 3 4 5 1 90 91 0 55 1 1 8 2 385 17 1 3 0 3 ";
constexpr const char* asNew = "1 0 0 0 0 0 0 0 54 0 0 0 0 0 0 0 0 0 0 0 100 64 40 0 0 80 80 1 70 0 0 0 0 0 0 1 1 1 ";

}  // namespace

TEST_F(Configurations, ComesBackWhole) {
    for (const int32_t edition : {1, 2, 4}) {
        Begin(edition);
        EXPECT_EQ(Settings(), std::string(asNew) + "0 ");
        Change();
        if (edition == 2) zephSeq->mirandol.Use({{{0, 5, 40000}, {1}}, {{7, 36}}});
        EXPECT_EQ(Settings(), changed);
        const std::vector<uint8_t> image = Save("/styles/", "-", "Waltz.sty");

        Begin(edition);
        for (int times = 0; times < 2; ++times) {
            EXPECT_EQ(Load(image), (Loaded{1, 1, 0, "/styles/", "/home/ann/", "/styles/Waltz.sty", "in"}));
            EXPECT_EQ(Settings(), changed);
            int32_t cursor = 0, first = 0, second = 0;
            GetCfgValue(&cursor, &first);
            GetCfgValue(&cursor, &second);
            EXPECT_EQ(first, -25536);
            EXPECT_EQ(second, -7);
            GetCfgValue(&cursor, &second);
            EXPECT_EQ(cursor, -1);
            char text[4];
            EXPECT_EQ(GetCfgString(&(cursor = 0), text, sizeof text), 6);
            EXPECT_STREQ(text, "Zw");
        }
        EXPECT_EQ(zephSeq->mirandol.Settings().instruments.size(), edition == 2 ? 2U : 0U);
        EXPECT_EQ(Save("/styles/", "-", "Waltz.sty"), image);
    }
}

TEST_F(Configurations, OfTheDeliveredKindListensToAll) {
    Begin(1);
    Change();
    const std::vector<uint8_t> image = Save("-", "-", "", 1);
    EXPECT_EQ(Settings(), std::string(asNew) + "3 ");
    Begin(3);
    EXPECT_EQ(Load(image), (Loaded{1, 4, 1, "/home/ann/Styles/", "/home/ann/", "", "in"}));
    EXPECT_EQ(Settings(), std::string(asNew) + "3 ");
}

TEST_F(Configurations, ListenToKeyboardsThatCameLaterUntilSomebodyChooses) {
    ZephTestMidi(3, 0, 1);
    ObjectsInit(1);
    std::vector<uint8_t> image = Save("-", "-", "", 1);
    for (const int32_t sources : {0, 1, 2}) {
        ZephTestMidi(3, sources, 1);
        ObjectsInit(1);
        EXPECT_EQ(Load(image).result, 1);
        for (int32_t source = 0; source < sources; ++source) EXPECT_EQ(MidiPortGetMidiInOpen(source), 1);
        image = Save("-", "-", "");
    }
    MidiPortSetMidiInOpen(0, 0);
    EXPECT_EQ(Load(Save("-", "-", "")).result, 1);
    EXPECT_EQ(MidiPortGetMidiInOpen(0), 0);
    EXPECT_EQ(MidiPortGetMidiInOpen(1), 1);
}

TEST_F(Configurations, FindsDevicesAgainByName) {
    Begin(1);
    Change();
    std::vector<uint8_t> image = Save("", "", "");
    const std::string_view name = "Test out 2";
    for (auto found = image.begin();; ++found) {  // as if this machine had named its devices otherwise
        found = std::search(found, image.end(), name.begin(), name.end());
        if (found == image.end()) break;
        found[9] = '3';
    }
    EXPECT_EQ(Load(image).result, 1);
    int32_t device = 0;
    MidiPortGetChannelDevice(4, &device);
    EXPECT_EQ(device, 4);
}

TEST_F(Configurations, DamagedOnesChangeNothing) {
    Begin(1);
    const std::vector<uint8_t> image = Save("/a/", "/b/", "/c");
    Change();
    const Loaded refused{0, -5, -5, "?", "?", "?", ""};
    for (size_t length = 0; length < image.size(); length += 1 + length / 50)
        EXPECT_EQ(Load({image.begin(), image.begin() + ptrdiff_t(length)}), refused) << length;
    std::vector<uint8_t> other = image;
    other[5] ^= 1;
    EXPECT_EQ(Load(other), refused) << "another program's";
    other = image;
    other[2 + strlen("Tavrolo configuration") + 1] = 17;
    EXPECT_EQ(Load(other), refused) << "a newer version";
    EXPECT_EQ(Settings(), changed);
}

TEST_F(Configurations, DamagedOnesThatLoadCanBeSavedAndLoaded) {
    Begin(1);
    Fuzz("configurations", [](std::span<const uint8_t> bytes) {
        if (!Load({bytes.begin(), bytes.end()}).result) return;
        for (int32_t key = 0; key < 128; key += 9) zephSeq->live.Key(key);
        const std::vector<uint8_t> image = Save("", "", "");
        ASSERT_EQ(Load(image).result, 1);
        ASSERT_EQ(Save("", "", ""), image);
    });
}
