#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <cerrno>
#include <thread>

#include "ProgramTest.h"
#include "shared/files/Files.h"

using GlobalStuff::AskFileToSave;
using GlobalStuff::ReadFile;
using GlobalStuff::WriteFile;

namespace {

struct Files : ProgramTest {
    QString path = File("song.mid");
};

/// No file can grow beyond this size while the object lives.
struct SizeLimit {
    explicit SizeLimit(rlim_t size) {
        getrlimit(RLIMIT_FSIZE, &before);
        const rlimit limit{size, before.rlim_max};
        setrlimit(RLIMIT_FSIZE, &limit);
    }
    ~SizeLimit() { setrlimit(RLIMIT_FSIZE, &before); }
    rlimit before;
};

int flushError = 0;  // what the disk answers, 0 for nothing

}  // namespace

/// Takes the place of the system's function in all tests.
extern "C" int fdatasync(int file) {
    if (!flushError) return fsync(file);
    errno = flushError;
    return -1;
}

TEST_F(Files, StayWhenTheDiskIsFull) {
    ASSERT_TRUE(WriteFile("MIDI file", path, "old"));
    {
        const SizeLimit limit(10'000);
        EXPECT_FALSE(WriteFile("MIDI file", path, QByteArray(100'000, 'x')));
    }
    EXPECT_EQ(Boxes.Take(), "Unable to save MIDI file " + path + "\n\n" + qt_error_string(EFBIG));
    EXPECT_EQ(ReadFile("MIDI file", path), QByteArray("old"));
    EXPECT_EQ(QDir(File("")).entryList({"song*"}, QDir::Files), QStringList("song.mid"));
}

TEST_F(Files, AreWholeAfterAKill) {
    constexpr int size = 3'000'000;
    ASSERT_TRUE(WriteFile("MIDI file", path, QByteArray(size, 'a')));
    for (int round = 0; round < 10; ++round) {
        const pid_t writer = fork();
        if (writer == 0)
            for (char fill = 'b';; ++fill) WriteFile("MIDI file", path, QByteArray(size, fill));
        std::this_thread::sleep_for(std::chrono::milliseconds(3 + 2 * round));
        kill(writer, SIGKILL);
        waitpid(writer, nullptr, 0);
        const std::optional<QByteArray> data = ReadFile("MIDI file", path);
        ASSERT_TRUE(data);
        ASSERT_EQ(data->count(data->front()), size);
    }
}

TEST_F(Files, AreRefusedWithAReason) {
    EXPECT_EQ(ReadFile("style", File("gone.sty")), std::nullopt);
    EXPECT_EQ(Boxes.Take(), "Unable to load style " + File("gone.sty") + "\n\nNo such file or directory");

    const QString pipe = File("pipe.sty");
    ASSERT_EQ(mkfifo(pipe.toUtf8(), 0600), 0);
    EXPECT_EQ(ReadFile("style", pipe), std::nullopt);
    EXPECT_EQ(ReadFile("style", File("")), std::nullopt);
    EXPECT_FALSE(WriteFile("style", File("gone/a.sty"), "a"));
    EXPECT_EQ(Boxes.Take().count("Unable to"), 3);
}

TEST_F(Files, AreNamedByTheUser) {
    const auto ask = [&](const QString& typed) {
        Boxes.Files = {typed};
        const QString file = AskFileToSave("Save", FileTypes::StyleFiles, File(""), "old.sty");
        return file.mid(File("").size());
    };
    EXPECT_EQ(ask("take"), "take.sty");
    EXPECT_EQ(Boxes.Take(), "Save: " + File("old.sty"));
    EXPECT_EQ(ask("take.prs"), "take.prs");
    EXPECT_EQ(ask("take.1"), "take.1.sty");
    Boxes.Take();

    // An existing file is only replaced when the user says so, whoever completes the name.
    ASSERT_TRUE(WriteFile("style", File("take.sty"), "a"));
    ASSERT_TRUE(WriteFile("style", File("take.1.sty"), "a"));
    EXPECT_EQ(ask("take.1"), "");
    EXPECT_TRUE(Boxes.Take().endsWith("take.1.sty already exists. Do you want to replace it?"));
    Boxes.Answers = {QMessageBox::Yes};
    EXPECT_EQ(ask("take.1"), "take.1.sty");
    Boxes.Answers = {QMessageBox::Yes};
    EXPECT_EQ(ask("take"), "take.sty");
    EXPECT_TRUE(Boxes.Take().contains("take.sty"));
}

TEST_F(Files, StayWhenTheFlushFails) {
    ASSERT_TRUE(WriteFile("MIDI file", path, "old"));
    flushError = EIO;
    EXPECT_FALSE(WriteFile("MIDI file", path, "new"));
    flushError = 0;
    EXPECT_TRUE(Boxes.Take().endsWith(qt_error_string(EIO)));
    EXPECT_EQ(ReadFile("MIDI file", path), QByteArray("old"));
}
