// The four programs as a musician gets them: the real executables on a screen with a window manager and a JACK server,
// each from an empty home folder.

#include <gtest/gtest.h>

#include <cstdio>
#include <filesystem>

#include "JackSession.h"
#include "Process.h"

namespace {

std::string TextOf(const std::filesystem::path& file) {
    std::ifstream stream(file);
    return {std::istreambuf_iterator<char>(stream), {}};
}

bool Xdotool(const std::string& commands) {
    return Process("timeout 50 xdotool " + commands + " > /dev/null").EndsWell();
}

struct Edition {
    const char* program;
    const char* folder;
    const char* settings;
    const char* title;
    const char* playing;  // what makes it play, for xdotool, with the pointer in the corner of the window
};

void PrintTo(const Edition& edition, std::ostream* out) { *out << edition.program; }

struct Program : testing::TestWithParam<Edition> {
    Program() {
        std::string name = std::filesystem::temp_directory_path() / "home-XXXXXX";
        home = mkdtemp(name.data());
        for (const char* folder : {"HOME", "XDG_RUNTIME_DIR"}) setenv(folder, home.c_str(), 1);
        for (const char* other : {"XDG_CONFIG_HOME", "WAYLAND_DISPLAY", "QT_QPA_PLATFORM", "SESSION_MANAGER"})
            unsetenv(other);
    }
    ~Program() override { std::filesystem::remove_all(home); }

    std::filesystem::path home;
};

}  // namespace

TEST_P(Program, OpensPlaysAndEndsInOrder) {
    JackSession jack;
    ASSERT_TRUE(jack.Runs() || !std::getenv("CI")) << "no JACK server can be started";
    if (!jack.Runs()) GTEST_SKIP() << "no JACK server can be started";

    const Process screen(R"(Xvfb -displayfd 3 -noreset -screen 0 1280x900x24 3> "$HOME/display" 2> /dev/null)");
    ASSERT_TRUE(Eventually([this] { return TextOf(home / "display").ends_with('\n'); }));
    setenv("DISPLAY", (':' + std::to_string(std::stoi(TextOf(home / "display")))).c_str(), 1);
    const Process windowManager(R"(openbox --startup "touch $HOME/managed" 2> /dev/null)");
    ASSERT_TRUE(Eventually([this] { return exists(home / "managed"); }));

    const Edition& edition = GetParam();
    Process program(std::string("'" PROGRAMS) + edition.program + "'");
    const std::string window = std::string("search --sync --onlyvisible --name '") + edition.title + "' ";
    ASSERT_TRUE(Xdotool(window + "windowactivate --sync sleep 1"));
    jack.ListenToAll();
    EXPECT_LT(jack.Loudest(), 0.001);
    ASSERT_TRUE(Xdotool(window + "mousemove --window %1 0 0"));
    ASSERT_TRUE(Xdotool(edition.playing));
    EXPECT_TRUE(Eventually([&] { return jack.Loudest() > 0.01; })) << "nothing is heard";

    const std::filesystem::path folder = home / "Documents" / edition.folder;
    std::filesystem::remove(folder / edition.settings);
    ASSERT_TRUE(Xdotool("key ctrl+q"));
    EXPECT_TRUE(program.EndsWell());
    EXPECT_TRUE(exists(folder / edition.settings));
    EXPECT_TRUE(exists(folder / "log.txt"));
    EXPECT_EQ(TextOf(folder / "log.txt"), "");
}

INSTANTIATE_TEST_SUITE_P(Editions, Program,
                         testing::Values(Edition{"dravmoor", "Tavrolo v12.3", "tavrolo.cfg", "^Live", "key a"},
                                         Edition{"dravmoor-mirandol", "Mirandol v1.0", "mirandol.cfg", "^Mirandol$",
                                                 "mousemove_relative 100 377 click 1 mousemove_relative 0 24 click 1 "
                                                 "mousemove_relative -- -50 -356 click 1"},
                                         Edition{"dravmoor-lumirel", "Lumirel v5.3", "lumirel.cfg", "Karaoke", "key p"},
                                         Edition{
                                             "dravmoor-corvane", "Corvane v3.1", "crv.cfg", "^Chords and Lyrics",
                                             "key alt+f sleep 0.3 key Down Return sleep 1 type --args 1 'Home on the "
                                             "range.sng' key Return sleep 1 mousemove_relative 60 80 click 1"}));
