#include <gtest/gtest.h>

#include "Delivered.h"
#include "zephseq.h"

TEST(DeliveredConfigurations, GiveTheLoopGeneratorSomethingToPlay) {
    const auto data = ReadBytes(std::filesystem::path(CONTENT) / "Files" / "mirandol.cfg");
    ObjectsInit(2);
    const int32_t loaded = ConfigLoad(data.data(), int32_t(data.size()), nullptr, nullptr, 0, nullptr, nullptr, nullptr,
                                      0, nullptr, nullptr, nullptr, 0, nullptr, nullptr, "/", nullptr);
    EXPECT_EQ(loaded, 1);
    int32_t types = 0;
    for (int32_t index = 0, found = 0;; ++index) {
        int32_t type = 0;
        MirandolGetInstr(index, &found, nullptr, nullptr, nullptr, nullptr, &type, nullptr, nullptr, nullptr, nullptr,
                         nullptr, nullptr, nullptr, nullptr);
        if (found == -1) break;
        types |= 1 << type;
    }
    ObjectsClose();
    EXPECT_EQ(types, 0b1110) << "chords, arpeggios and basses";
}
