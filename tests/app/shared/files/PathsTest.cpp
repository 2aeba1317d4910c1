#include <gtest/gtest.h>

#include "shared/files/Paths.h"

using GlobalStuff::FileNameCorrectedExtension;

TEST(Paths, AreTakenApart) {
    EXPECT_EQ(GlobalStuff::FolderPath("/Songs/a.mid"), "/Songs/");
    EXPECT_EQ(GlobalStuff::FolderPath("a.mid"), "");
    for (const char* path : {"Disk\\Styles\\Pop.sty", "Disk:x/Pop.sty", "/Styles/Pop.sty", "Pop.sty"})
        EXPECT_EQ(GlobalStuff::CleanFileName(path), "Pop.sty");
}

TEST(Paths, HaveExtensions) {
    struct Case {
        const char *typed, *corrected;
    };
    const Case cases[] = {
        {"song", "song.mid"},
        {"song.kar", "song.kar"},
        {"song.kar.txt", "song.kar.mid"},
        {"song.midi", "song.midi.mid"},
        {"a.b", "a.b.mid"},
        {"song.mid ", "song.mid"},
        {"/v1.b/a", "/v1.b/a.mid"},
        {"/v.kar/sng.txt", "/v.kar/sng.txt"},
        {"take.1", "take.1.mid"},
    };
    for (const Case& one : cases) EXPECT_EQ(FileNameCorrectedExtension(one.typed, ".mid"), one.corrected);
}
