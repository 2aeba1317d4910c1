#include <QLabel>

#include "shared/files/Files.h"
#include "style/KeyboardStyle.h"
#include "style/editor/StyleNames.h"

using namespace GlobalStuff;

namespace {

struct StyleDialogs : KeyboardStyle {
    /// "Main A 2, Main B 2".
    static QString Variations() {
        QStringList texts = PartNames(CurrentStyleId);
        for (int32_t part = 1, bars = 0; part <= texts.size(); ++part) {
            Engine(StyleGetPartBars)(CurrentStyleId, &part, nullptr, &bars);
            texts[part - 1] += ' ' + QString::number(bars);
        }
        return texts.join(", ");
    }

    /// The notes of a track, as key:velocity.
    static std::string Notes(int32_t track) {
        std::string notes;
        for (const SongEvent& event : EventsOf(Slot()))
            if (event.StartsNote() && event.Channel() == track)
                notes += std::to_string(event.value1) + ':' + std::to_string(event.value2) + ' ';
        return notes;
    }

    static bool LoadsAgain() {
        const QByteArray saved = SavedBytes(Slot());
        return Engine(StyleCanLoad)(BytesOf(saved), static_cast<int32_t>(saved.size()));
    }
};

}  // namespace

TEST_F(StyleDialogs, ACommandReachesOnlyItsTrackAndScopeAndIsOneUndoStep) {
    const struct {
        const char *item, *steps, *changed;
        const char* undoName;  // %1: the row
    } cases[] = {
        {"TrackClear", "btnOK", "2:2 ", "Clear Track (Variation Main B, Track %1)"},
        {"TrackClear", "popParts=All Main variations;btnOK", "1:2 2:2 ", nullptr},
        {"TrackClear", "popParts=All variations;btnOK", "1:2 2:2 3:2 ", nullptr},
        {"TrackClear", "popParts=All variations including control area;btnOK", "0:2 1:2 2:2 3:2 ", nullptr},
        {"TrackVelocity", "txtValue=50;btnOK", "2:2 ", "Change Velocity (Variation Main B,Track %1)"},
        {"TrackVelocity", "optFixed;popParts=All variations at level B;btnOK", "2:2 ", nullptr},
        {"TrackVelocity", "optFadeIn;popParts=All variations;btnOK", "1:2 2:2 3:2 ",
         "Fade In (All variations,Track %1)"},
        {"VariationVelocity", "optFadeOut;btnOK", "2:2 2:3 2:4 2:5 2:6 2:8 2:9 ", "Fade Out (Variation Main B)"},
        {"TrackDrumNotes", "lbNotes=48;popNew=D4;btnApply;btnExit", "2:2 ", "Drum note conversion Main B track: %1"},
        {"TrackDrumNotes", "chkInAllVariations=1;btnApply;btnExit", "1:2 2:2 3:2 ", nullptr},
        {"TrackImport", "PopTrack=11.bass;optNo;btnOK", "2:2 ", "Import (Variation Main B, Track %1)"},
        {"TrackImport", "PopTrack=11.bass;btnOK", "0:2 2:2 ", nullptr},
        {"TrackQuantize", "btnOK", "2:2 ", "Quantize (Main B,Track %1)"},
        {"TrackCutEvents", "btnOK", "2:2 ", nullptr},
        {"TrackPasteEvents", "txtBar=2;btnOK", "2:2 ", "Paste Track (Variation Main B, Track %1)"},
    };
    for (const int32_t track : {bass, major}) Note(Slot(), 3 * Bar() + Bar() / 2 + 7, track, 52, 100);
    Original = SavedBytes(Slot());
    Choose("PopPart", "Main B");
    const Tracks before = AllTracks();
    for (const int32_t row : {bassChannel, bass}) {
        if (row == bass) Click("btnAdvanced");
        ChooseRow(row);
        for (const auto& [item, steps, changed, undoName] : cases) {
            SCOPED_TRACE(std::string(item) + ' ' + steps + " on row " + std::to_string(row));
            Boxes.Files = {StyleFile("Country.sty")};
            EXPECT_TRUE(InDialogOf(item, steps));
            EXPECT_EQ(ChangedSince(before), changed);
            if (undoName) {
                EXPECT_EQ(UndoName(Slot()), QString(undoName).replace("%1", QString::number(row + 1)));
            }
            EXPECT_EQ(SettingsOfRow(row).DestChan, QString(item) == "TrackClear" ? -1 : bassChannel);
            ExpectOneUndoRestores();
        }
    }
}

TEST_F(StyleDialogs, LookingCancellingAndCopyingChangeNothing) {
    for (const int32_t row : {bassChannel, bass}) {
        if (row == bass) Click("btnAdvanced");
        ChooseRow(row);
        EXPECT_TRUE(InDialogOf("TrackCopyEvents", "btnOK"));
        for (const char* item : {"VariationAdd", "VariationVelocity", "VariationImport", "VariationMultiCopy",
                                 "TrackClear", "TrackVelocity", "TrackQuantize", "TrackImport", "TrackDrumNotes",
                                 "TrackCutEvents", "TrackPasteEvents"}) {
            Boxes.Files = {Path()};
            EXPECT_TRUE(OpensDialog([item] { RunMenuItem(item); })) << item;
        }
    }
    EXPECT_FALSE(Engine(SmfIsDirty)(Slot()));
    EXPECT_EQ(UndoName(Slot()), "");
    EXPECT_TRUE(SavedBytes(Slot()) == Original);
}

TEST_F(StyleDialogs, AChannelMeansAllTracksThatPlayItInEachVariation) {
    Engine(StyleTrackUpdate)(CurrentStyleId, mainB, minor, TrackFieldCode::Channel, 13, UpdateScope::Part, "");
    Engine(StyleTrackUpdate)(CurrentStyleId, mainB, pad, TrackFieldCode::Channel, guitarChannel, UpdateScope::Part, "");
    Original = SavedBytes(Slot());
    const Tracks before = AllTracks();
    ChooseRow(guitarChannel);
    for (const auto& [item, steps] : {std::pair{"TrackClear", ""}, {"TrackVelocity", "optFixed;"}}) {
        InDialogOf(item, QString(steps) + "popParts=All Main variations;btnOK");
        EXPECT_EQ(ChangedSince(before), "1:3 1:4 1:5 2:3 2:5 2:6 ") << item;
        ExpectOneUndoRestores();
    }
    for (const char* item : {"TrackImport", "TrackCutEvents", "TrackCopyEvents"}) {
        EXPECT_FALSE(OpensDialog([item] { RunMenuItem(item); }));
        EXPECT_TRUE(Boxes.Take().startsWith("On this channel alternate tracks")) << item;
    }
}

TEST_F(StyleDialogs, VariationsAreAddedCopiedAndImported) {
    const struct {
        const char *item, *steps, *variations, *shown;
        size_t bassNotes;
    } cases[] = {
        {"VariationAdd", "btnOK", "Main A 2, Main B 2, Fill In AA 1, Main C 1", "Main C", 5},
        {"VariationAdd", "popVariation=Intro B;txtLength=5;popCopyFrom=Main A;btnOK",
         "Main A 2, Main B 2, Fill In AA 1, Intro B 5", "Intro B", 10},
        {"VariationAdd", "txtLength=abc;popCopyFrom=Main A;chkCopyEvents=0;btnOK",
         "Main A 2, Main B 2, Fill In AA 1, Main C 2", "Main C", 5},
        {"VariationMultiCopy", "popPart1=Fill In AA;popPart3=Main A;btnOK", "Main B 2, Main A 1, Fill In AA 1",
         "Main A", 4},
        {"VariationMultiCopy", "popPart0=Main B;popPart6=<Empty>;btnOK", "Main A 2, Fill In AA 1, Intro A 2", "Main A",
         5},
        {"VariationMultiCopy", "popPart1=<Empty>;popPart3=<Empty>;popPart6=<Empty>;btnOK", "", "", 0},
        {"VariationImport", "PopPart=Fill In AA;optNo;btnOK", "Main A 1, Main B 2, Fill In AA 1", "Main A", 4},
    };
    for (const bool simple : {true, false}) {
        if (!simple) Click("btnAdvanced");
        for (const auto& [item, steps, variations, shown, bassNotes] : cases) {
            SCOPED_TRACE(steps);
            Choose("PopPart", "Main A");
            Boxes.Files = {Path()};
            EXPECT_TRUE(InDialogOf(item, steps));
            EXPECT_EQ(Variations(), variations);
            EXPECT_EQ(Shown("PopPart"), shown);
            EXPECT_EQ(Notes(bass).size(), bassNotes * std::string("48:80 ").size());
            EXPECT_TRUE(LoadsAgain());
            ExpectOneUndoRestores();
        }
    }
}

TEST_F(StyleDialogs, WithoutAVariationOrAStyleToImportNoDialogOpens) {
    WriteFile("style", File("Broken.sty"), "MThd");
    for (const char* item : {"VariationImport", "TrackImport"}) {
        Boxes.Files = {File("Broken.sty")};
        EXPECT_FALSE(OpensDialog([item] { RunMenuItem(item); }));
        EXPECT_TRUE(Boxes.Take().contains("Unable to load style " + File("Broken.sty")));
    }
    for (int part = 0; part < 3; ++part) RunMenuItem("VariationDelete");
    for (const char* item :
         {"VariationVelocity", "VariationImport", "TrackClear", "TrackVelocity", "TrackImport", "TrackDrumNotes"}) {
        EXPECT_FALSE(OpensDialog([item] { RunMenuItem(item); }));
        EXPECT_EQ(Boxes.Take(), "Add a variation first");
    }
    EXPECT_TRUE(InDialogOf("VariationAdd", "btnOK"));
    EXPECT_EQ(Shown("PopPart"), "Main A");
}

TEST_F(StyleDialogs, AnImportIsHeardAloneAndEndsWithItsDialog) {
    const int32_t edited = CurrentStyleId;
    const auto& time = Control<QLabel>("lblTimeList");
    for (const char* button : {"btnCancel", "btnOK"}) {
        Pass(600);
        Boxes.Files = {Path()};
        InDialog([] { RunMenuItem("TrackImport"); },
                 [&] {
                     Choose("PopPart", "Main B");
                     EXPECT_EQ(Shown("PopTrack"), "10.drums");
                     Choose("PopTrack", pad);
                     SentNotes();
                     Click("btnPlay");
                     Pass(1000);
                     EXPECT_EQ(SentNotes(), "+48 -48 ");
                     EXPECT_EQ(Shown("btnPlay"), "Stop");
                     EXPECT_TRUE(time.text().startsWith("1:0"));
                     Click(button);
                 });
        EXPECT_EQ(time.text(), "");
        EXPECT_FALSE(Engine(IsPlaying)());
        EXPECT_EQ(CurrentStyleId, edited);
        EXPECT_EQ(Shown("PopPart"), "Main A");
    }
    ExpectOneUndoRestores();
}

TEST_F(StyleDialogs, AQuitWhileAnImportIsHeardAsksAboutTheEditedStyle) {
    Engine(SmfSetDirty)(SequenceSlot::OfStyle(CurrentStyleId));
    Boxes.Files = {Path()};
    InDialog([] { RunMenuItem("TrackImport"); },
             [&] {
                 Pass(600);
                 Click("btnPlay");
                 Boxes.Take();
                 Boxes.Answers = {QMessageBox::Cancel};
                 EXPECT_FALSE(MayQuit());
                 EXPECT_TRUE(Boxes.Take().startsWith("Style has been changed"));
             });
}

TEST_F(StyleDialogs, TheDrumTableGoesToAFileAndBack) {
    Engine(SetDrumNoteConversion)(50, 200, 0, false);
    InDialog([] { RunMenuItem("TrackDrumNotes"); },
             [this] {
                 EXPECT_EQ(InFront().windowTitle(), "Drum note conversion for variation Main A, track 10");
                 Click("optDecimal");
                 Choose("lbNotes", 50);
                 Type("txtVelocity", "-12.7");
                 EXPECT_EQ(Shown("lbNotes"), "50\t200\t-12\t");
                 Choose("lbNotes", 48);
                 Choose("popNew", 36);
                 Type("txtVelocity", "150");
                 Boxes.Files = {File("Table")};
                 Click("btnSave");
                 Click("btnNew");
                 Click("btnApply");
                 EXPECT_EQ(Notes(9), "48:80 48:80 48:80 48:80 48:80 ");

                 WriteFile("table", File("Short.nct"), "abc");
                 Boxes.Files = {File("Table.nct"), File("Short.nct")};
                 Click("btnLoad");
                 Click("btnLoad");
                 EXPECT_TRUE(Boxes.Take().contains("Unable to load note conversion table " + File("Short.nct")));
                 Click("btnApply");
             });
    EXPECT_EQ(Notes(9), "36:127 36:127 48:80 48:80 48:80 ");
}

TEST_F(StyleDialogs, NothingMakesAStyleTooLongToLoad) {
    EXPECT_FALSE(InDialogOf("VariationAdd", "txtLength=1000;btnOK"));
    EXPECT_EQ(Boxes.Take(), "The variation can be at most 999 bars long");
    for (int added = 0; added < 13; ++added) EXPECT_TRUE(InDialogOf("VariationAdd", "txtLength=999;btnOK"));
    EXPECT_TRUE(LoadsAgain());

    // 706 of these bars have as many ticks as can be counted.
    Engine(SmfSetTimesig)(Slot(), 99, 1, 7680);
    EXPECT_TRUE(InDialogOf("VariationAdd", "txtLength=400;btnOK"));
    EXPECT_TRUE(InDialogOf("VariationAdd", "btnOK"));
    const QByteArray before = SavedBytes(Slot());
    const std::pair<const char*, const char*> cases[] = {
        {"VariationAdd", "txtLength=400;btnOK"},
        {"VariationMultiCopy", "popPart0=Main A;btnOK"},
        {"VariationMultiCopy", "popPart1=Main B;popPart6=Main A;btnOK"},
        {"VariationImport", "PopPart=Main A;btnOK"},
    };
    WriteFile("style", File("Long.sty"), before);
    for (const auto& [item, steps] : cases) {
        SCOPED_TRACE(steps);
        Boxes.Files = {File("Long.sty")};
        EXPECT_FALSE(InDialogOf(item, steps));
        EXPECT_TRUE(Boxes.Take().contains("The style would be too long"));
        EXPECT_TRUE(SavedBytes(Slot()) == before);
        EXPECT_EQ(UndoName(Slot()), "Add Variation Main B");
    }
    EXPECT_TRUE(LoadsAgain());
}
