#include <QDir>
#include <QFile>

#include "ProgramTest.h"
#include "remote/Phone.h"
#include "shared/files/Files.h"
#include "shared/files/SongsAndStyles.h"
#include "song/Crv.h"

using namespace GlobalStuff;

namespace {

struct RemoteSongPlayer : ProgramTest {
    RemoteSongPlayer() : ProgramTest(EditionCode::Corvane, UserFolder::Delivered) {
        QDir().mkpath(File("Set"));
        InitialMidiFolder = File("Set/");
        InitialStyleFolder = File("Styles/");
    }

    void MakeSong(const QString& name, bool unstructured = false) const {
        WriteFile("song", File("Set/" + name), *SongFileBytes({styles[0].filePath(), 200, ".C |F |", unstructured}));
    }

    QFileInfoList styles = QDir(File("Styles")).entryInfoList({"*.sty"});
    Crv& window = Open<Crv>();
    Phone phone;
    QStringList form = phone.Heard();
};

}  // namespace

TEST_F(RemoteSongPlayer, HasItsButtons) {
    EXPECT_EQ(form, Panel({"Play / Stop", "Show Songlist", "Show Stylelist", "Tempo Up", "Tempo Down", "Transp. Up",
                           "Transp. Down", "Help"}));
    MakeSong("a.sng");
    window.OpenSongFile(File("Set/a.sng"));
    for (const int button : {3, 3, 4, 5, 5, 5, 6, 8}) phone.Tap(button);
    phone.Say("bt0\nup0\n");
    EXPECT_EQ(Engine(IsPlaying)(), 0);
    EXPECT_EQ(Shown("txtTempo"), "210");
    EXPECT_EQ(Control<CTextField>("txtSong").Text(), ".D |G |");
    phone.Tap(0);
    EXPECT_EQ(Engine(IsPlaying)(), 1);
    EXPECT_EQ(phone.Tap(7).value(0).size(), 1077);
    EXPECT_EQ(phone.Tap(7), QStringList("st-100    "));
}

TEST_F(RemoteSongPlayer, PlaysTheSongsBelowTheTouchedOneWhateverTheListShowsThen) {
    for (const char* name : {"a.sng", "b.sng", "d.sng", "e.SNG"}) MakeSong(name);
    WriteFile("song", File("Set/c.sng"), "no song");
    const QStringList list = phone.Tap(1);
    EXPECT_EQ(list.first(5),
              QStringList({"ss0102", "ss0201", "cl0000", "st-100Searching files...", "al0000<< Devices"}));
    EXPECT_EQ(list.last(2), QStringList({"st-100Selected folder: " + File("Set/"), "ss0601"}));
    phone.Touch(RowIn(list, "a.sng"));
    Pass(100);
    EXPECT_EQ(phone.Touch(RowIn(list, "b.sng")), QStringList("st-100Selected file: b.sng"));
    EXPECT_EQ(Engine(IsPlaying)(), 1);

    const QStringList devices = phone.Touch(0);
    EXPECT_EQ(devices.first(), "st-100Processing files in folder....");
    EXPECT_EQ(phone.Touch(RowIn(devices, ">> /")).last(), "st-100Selected folder: /");
    QFile::remove(File("Set/d.sng"));
    Pass(20'000);
    EXPECT_EQ(phone.Heard(), QStringList("st-100Selected file: e.SNG"));
    EXPECT_EQ(Engine(IsPlaying)(), 0);
    EXPECT_EQ(Boxes.Take(), "");
}

TEST_F(RemoteSongPlayer, ComesToTheFrontSoThatTheSequencerDoesNotSaveTheSheetAsItsSong) {
    MakeSong("a.sng");
    window.OpenSongFile(File("Set/a.sng"));
    Open(WindowId::Sequencer);
    phone.Tap(0);
    EXPECT_EQ(Engine(IsPlaying)(), 1);
    EXPECT_EQ(CurrentWindow, WindowId::SongPlayer);
}

TEST_F(RemoteSongPlayer, PlaysATouchedStyleInPlaceOfTheOneThatPlays) {
    const QStringList list = phone.Tap(2);
    EXPECT_EQ(list.first(2), QStringList({"ss0101", "ss0202"}));
    EXPECT_EQ(list.last(), "st-100Selected folder: " + InitialStyleFolder);
    for (const bool unstructured : {false, true}) {
        MakeSong("a.sng", unstructured);
        window.OpenSongFile(File("Set/a.sng"));
        window.Play();
        Pass(300);
        phone.Touch(RowIn(list, ' ' + styles[1].fileName()));
        Pass(100);
        EXPECT_EQ(OpenedStyleFile, styles[1].filePath());
        EXPECT_EQ(Shown("txtTempo").toInt(), Engine(SmfGetTempo)(SequenceSlot::OfStyle(CurrentStyleId)));
        EXPECT_EQ(Shown("btnPlay"), "Stop") << unstructured;
    }
}
