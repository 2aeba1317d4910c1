#include <QDir>
#include <QFile>

#include "ProgramTest.h"
#include "karaoke/SeqKaraoke.h"
#include "remote/Phone.h"
#include "shared/files/SongsAndStyles.h"

using namespace GlobalStuff;

namespace {

struct RemoteKaraoke : ProgramTest {
    RemoteKaraoke() : ProgramTest(EditionCode::Lumirel) {
        QDir().mkpath(File("Songs/Many"));
        AddEvent(0, 0, MidiStatus::NoteOn, 60, 100);
        AddEvent(0, 19000, MidiStatus::NoteOff, 60);
        SaveMidiFile(File("Songs/a.mid"), 0);
        InitialMidiFolder = File("Songs/");
    }

    const QString end = QString(34, '-');
};

}  // namespace

TEST_F(RemoteKaraoke, FillsAndPlaysThePlaylist) {
    Open<SeqKaraoke>().ShowView(false);
    Phone phone;
    QStringList form = Panel({"Show Playlist", "Show Filelist", "Play / Stop", "Pause / Resume", "Full Screen",
                              "Add / Remove", "Activate Selected", "Help"});
    form[form.indexOf("ss0601")] = "ss0600";
    const QStringList empty{"cl0000", "al0000" + end, "st-100Selected song: " + end, "ss0600"};
    EXPECT_EQ(phone.Heard(), form + empty);
    EXPECT_TRUE(Control("btnPlayList").isVisible());

    const QStringList files = phone.Tap(1);
    EXPECT_EQ(files.first(2), QStringList({"cl0000", "al0000<< Devices"}));
    EXPECT_EQ(files.last(2), QStringList({"st-100Selected folder: " + File("Songs/"), "ss0601"}));
    EXPECT_EQ(phone.Touch(RowIn(files, "a.mid")),
              QStringList({"st-100Processing files in folder....", "st-100Selected file: a.mid"}));
    EXPECT_EQ(phone.Tap(5), QStringList());
    EXPECT_EQ(RowIn(phone.Tap(0), "a.mid"), 0);
    EXPECT_EQ(phone.Touch(0), QStringList("st-100Selected song: a.mid"));
    EXPECT_EQ(phone.Touch(99), QStringList("st-100Selected song: a.mid"));
    phone.Tap(2);
    Pass(100);
    EXPECT_EQ(SentNotes(), "+60 ");
    phone.Tap(3);
    EXPECT_TRUE(bPaused);
    phone.Tap(2);
    EXPECT_EQ(Engine(IsPlaying)(), 0);
    phone.Touch(0);
    EXPECT_EQ(phone.Tap(5), empty);
    EXPECT_EQ(phone.Tap(7).value(0).size(), 940);
    EXPECT_EQ(phone.Tap(7), QStringList("st-100    "));
}

TEST_F(RemoteKaraoke, OpensAHugeFolderWithoutAQuestionAndGoesOnFromTheDevices) {
    for (int file = 0; file <= 3000; ++file)
        ASSERT_TRUE(QFile(File("Songs/Many/%1.mid").arg(file)).open(QIODevice::WriteOnly));
    Phone phone;
    phone.Heard();
    const QStringList many = phone.Touch(RowIn(phone.Tap(1), ">> Many"));
    EXPECT_EQ(Boxes.Take(), "");
    EXPECT_GT(many.size(), 3001);
    const QString selected = "st-100Selected folder: " + File("Songs/Many/");
    EXPECT_EQ(many.last(3), QStringList({selected, "ss0601", selected}));
    Pass(500);
    EXPECT_EQ(RowIn(phone.Touch(0), ">> /"), 0);
    Pass(500);
    EXPECT_EQ(phone.Touch(0).last(), "st-100Selected folder: /");
}
