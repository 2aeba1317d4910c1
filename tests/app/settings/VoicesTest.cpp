#include <QTest>
#include <QTreeWidget>

#include "Preferences.h"
#include "platform/Controls.h"
#include "shared/files/Files.h"
#include "shared/music/Instruments.h"

using namespace GlobalStuff;

namespace {

/// "0 0 Gm|*1 1 Mine|", the selected row with a star.
QString Rows(const QString& name) {
    const auto& list = Control<QTreeWidget>(name);
    QString rows;
    for (int row = 0; row < list.topLevelItemCount(); ++row) {
        QStringList texts;
        for (int column = 0; column < list.columnCount(); ++column) texts += list.topLevelItem(row)->text(column);
        rows += (list.topLevelItem(row)->isSelected() ? "*" : "") + texts.join(' ') + '|';
    }
    return rows;
}

void UpdateBank(const QString& msb, const QString& lsb, const QString& name) {
    InFront().activateWindow();  // without a screen nobody does so after a message
    Type("txtBankMsb", msb);
    Type("txtBankLsb", lsb);
    Type("txtBankName", name);
    Click("btnUpdateBank");
}

void UpdatePatch(const QString& number, const QString& name) {
    InFront().activateWindow();
    Control<QLineEdit>("txtPatchNumber").setText(number);
    Type("txtPatchName", name);
}

struct VoiceList : ProgramTest {
    VoiceList() {
        InsBank = {{"Last", 9, 0, false, 9 * 128}, {"Gm", 0, 0, false, 0}};
        InsPatches = {{"Piano", 0, 0, false, 1}};
        Open(WindowId::Sequencer);
    }
};

TEST_F(VoiceList, RefusesWhatTheFileCouldNotHold) {
    const char* const cases[][4] = {{"128", "0", "A", "Msb must be 0-127."},
                                    {"1", "x", "A", "Lsb must be 0-127."},
                                    {"1", "1", " ", "Enter a name for the bank."},
                                    {"1", "1", "GM", "Another bank has this name."},
                                    {"1", "1", "basedon", "A name can't contain \"BasedOn\"."}};
    InPreferences("Voice List", [&] {
        for (const auto& one : cases) {
            UpdateBank(one[0], one[1], one[2]);
            EXPECT_EQ(Boxes.Take(), one[3]);
        }
        UpdatePatch("1", "A");
        EXPECT_EQ(Boxes.Take(), "Select a Bank first");
        InsBank.resize(maximumBanks, {"", 0, 0, true});
        UpdateBank("1", "1", "A");
        EXPECT_EQ(Boxes.Take(), "The voicelist is full.");
        EXPECT_EQ(Rows("lstBanks"), "0 0 Gm|9 0 Last|");
    });
}

TEST_F(VoiceList, RenamesTheSelectedOfTwoBanksWithOneNumber) {
    InsBank.push_back({"Drums", 0, 0, false, 0});
    InPreferences("Voice List", [] {
        auto& banks = Control<QTreeWidget>("lstBanks");
        banks.setCurrentItem(banks.topLevelItem(0));
        UpdateBank("0", "0", "Melodic");
        EXPECT_EQ(Rows("lstBanks"), "*0 0 Melodic|0 0 Drums|9 0 Last|");
    });
}

TEST_F(VoiceList, IsEditedSavedAndLoaded) {
    ASSERT_TRUE(WriteFile("", File("letter.ins"), "Dear Sir"));
    Boxes.Files = {File("mine"), File("letter.ins"), File("mine.ins")};
    InPreferences("Voice List", [&] {
        UpdateBank("1", "1", "New");
        UpdateBank("1", "1", " [Mine] ");
        UpdatePatch("7", "Seven");
        UpdatePatch("3", "Tree");
        UpdatePatch("3", "Three");
        EXPECT_EQ(Rows("lstBanks") + Rows("lstPatches"), "0 0 Gm|*1 1 [Mine]|9 0 Last|*3 Three|7 Seven|");
        Click("btnDeletePatch");
        EXPECT_EQ(InstrumentName(1, 1, 3) + InstrumentName(1, 1, 7), "Seven");
        Click("btnExport");

        Click("btnDeleteBank");
        Click("btnDeleteBank");
        Click("btnImport");
        EXPECT_TRUE(Boxes.Take().endsWith("No patch names found in " + File("letter.ins")));
        EXPECT_EQ(Rows("lstBanks") + Rows("lstPatches"), "*0 0 Gm|0 Piano|");
        Click("btnDeleteBank");
        EXPECT_EQ(Rows("lstBanks") + Rows("lstPatches"), "");

        Click("btnImport");
        EXPECT_EQ(Rows("lstBanks"), "0 0 Gm|1 1 [Mine]|9 0 Last|");
        EXPECT_EQ(InstrumentName(1, 1, 7), "Seven");
    });
}

struct MultiVoices : ProgramTest {
    MultiVoices() : ProgramTest(EditionCode::Tavrolo, UserFolder::Delivered) { Open(WindowId::MultiVoices); }

    /// The statuses and keys that a melody note sounds with.
    static std::string Played() {
        Sent();
        Receive({0x90, 72, 80});
        std::string sent = Sent();
        Receive({0x90, 72, 0});
        return sent;
    }
};

TEST_F(MultiVoices, OpenOnTheCurrentOneAndSoundTheChosenOne) {
    EXPECT_EQ(Control<CListBox>("VoiceList").count(), multiVoiceCount);
    EXPECT_EQ(Shown("VoiceList") + Shown("txtName"), "Piano & StringsPiano & Strings");
    Sent();
    Choose("VoiceList", "Flute");
    EXPECT_NE(Sent().find("c0 49"), std::string::npos);
    EXPECT_EQ(Shown("lblVoice0") + Shown("txtPatch0") + Shown("txtMsb0"), "Flute73-");

    Engine(SetVoice)(0);  // as a key of the live window does
    auto& list = Control<CListBox>("VoiceList");
    list.scrollToItem(list.item(list.ListIndex()));
    Click(*list.viewport(), list.visualItemRect(list.item(list.ListIndex())).center());
    EXPECT_EQ(MultiVoiceName(Engine(LiveGetCurrentVoiceNr)()), "Flute");
}

TEST_F(MultiVoices, CorrectWhatIsTyped) {
    const char* const cases[][3] = {{"txtVolume0", "64", "64"}, {"txtVolume0", "200", "-"}, {"txtPan1", "012", "-"},
                                    {"txtPatch1", "", "-"},     {"txtOctave0", "-9", "-2"}, {"txtOctave0", "1.9", "1"},
                                    {"txtChannel2", "8", "8"},  {"txtChannel2", "9", "3"},  {"txtChannel3", "", "4"}};
    for (const auto& one : cases) EXPECT_EQ(Type(one[0], one[1]), one[2]) << one[0] << ' ' << one[1];
    EXPECT_TRUE(Control("VoiceList").hasFocus());
    EXPECT_EQ(Type("txtName", QString(50, u'é')), QString(39, u'é'));
    EXPECT_EQ(Shown("VoiceList"), QString(39, u'é'));
}

TEST_F(MultiVoices, NeverLoseTheirChannel) {
    Engine(SetVoiceChannel)(0, 1, 0, 0, 5, -1, -1, -1, -1, -1, -1, -1, 11);
    Choose("VoiceList", "Grand Piano");
    Click("txtChannel1");
    Click("optRightHand1");
    EXPECT_EQ(Played(), "90 48 50, 9b 48 50");

    Click("txtChannel1");
    Control<QLineEdit>("txtChannel1").clear();
    Click("chkRightHand0");
    EXPECT_EQ(Played(), "91 48 50");
}

TEST_F(MultiVoices, TakeAPickedPatchAndComeBackWithABackup) {
    ASSERT_TRUE(SaveConfiguration(File("before.cfg")));
    InDialog([] { Click("lblVoice3"); },
             [] {
                 auto& list = Control<QTreeWidget>("lstPatches");
                 list.scrollToTop();
                 Click(*list.viewport(), list.visualItemRect(list.topLevelItem(4)).center());
             });
    EXPECT_EQ(Shown("txtPatch3") + Shown("txtMsb3") + Shown("txtLsb3"), "4--");
    EXPECT_NE(Sent().find("c3 04"), std::string::npos);

    Boxes.Answers = {QMessageBox::Yes};
    Boxes.Files = {File("before.cfg")};
    InPreferences("MIDI Ports", [] { Click("btnLoad"); });
    EXPECT_EQ(Shown("txtPatch3"), "32");
}

}  // namespace
