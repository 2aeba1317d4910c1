#include <QLineEdit>

#include "ProgramTest.h"
#include "shared/files/Files.h"
#include "shared/files/SongsAndStyles.h"
#include "style/editor/StyleEditor.h"
#include "style/editor/StyleNames.h"
#include "style/wizard/RunWizard.h"
#include "style/wizard/Template.h"

using namespace GlobalStuff;

namespace {

/// The style editor, and a song on disk: a bass on channel 2 and a piano on channel 3, a note higher in each bar.
struct StyleWizard : ProgramTest {
    StyleWizard() {
        AddEvent(0, 0, MidiStatus::Program + 1, 33);
        for (int32_t bar = 0; bar < 4; ++bar) {
            const int32_t start = Engine(SmfBarBeatTickToTicks)(0, bar + 1, 1, 0);
            for (const int32_t channel : {1, 2}) {
                AddEvent(0, start, MidiStatus::NoteOn + channel, 20 + 20 * channel + bar, 90);
                AddEvent(0, start + 100, MidiStatus::NoteOff + channel, 20 + 20 * channel + bar);
            }
        }
        SaveMidiFile(Song(), 0);
        InitSequence();
        Open<StyleEditor>();
    }

    static QString Song() { return File("Sóng.mid"); }

    /// Starts the wizard and does the work in it. False when it has not opened.
    bool Run(
        const char* choice, const QString& file, const std::function<void()>& work = [] {}) {
        Boxes.Answers = {};
        if (Engine(SmfIsDirty)(SequenceSlot::OfStyle(CurrentStyleId))) Boxes.Answers = {QMessageBox::No};
        if (!file.isEmpty()) Boxes.Files = {file};
        return RunWizard(choice, work);
    }
};

}  // namespace

TEST_F(StyleWizard, SuggestsRowsAndCorrectsWhatIsTyped) {
    const struct {
        const char *field, *typed, *shown;
        const char *other = nullptr, *otherShown = nullptr;
    } cases[] = {
        {"txtBarlength0", "20", "16"},
        {"txtBarlength1", "0", "", "txtBarFrom1", ""},
        {"txtVelocity0", "", "1"},
        {"txtVelocity0", "250", "200"},
        {"txtRepeat0", "-1", "0"},
        {"txtRepeat0", "300", "200"},
        {"txtChannel34", "17", "", "txtChannel2", "12"},
        {"txtChannel2", "14", "14", "txtChannel50", "14"},
        {"txtChannel2", "15", "15", "txtChannel34", ""},    // was empty
        {"txtChannel2", "16", "16", "txtChannel18", "12"},  // has no length
        {"txtChannel9", "5", "10"},
        {"txtChannel2", "X", "", "txtChannel18", ""},
    };
    EXPECT_TRUE(Run("optMidiFile", Song(), [&] {
        EXPECT_EQ(InFront().windowTitle(), "StyleWizard - Sóng.mid");
        QStringList suggested;
        for (const char* name :
             {"txtChannel1", "txtVelocity7", "popEffect7", "popEffect8", "txtRepeat8", "txtBarFrom14"})
            suggested << Shown(name);
        EXPECT_EQ(suggested.join(' '), "11 150 Fill FadeIn 3 ");
        for (const auto& [field, typed, shown, other, otherShown] : cases) {
            EXPECT_EQ(Type(field, typed), shown) << field << ' ' << typed;
            if (other) {
                EXPECT_EQ(Shown(other), otherShown) << field << ' ' << typed;
            }
        }
        Boxes.Take();
        Click("btnOK");
        EXPECT_EQ(Boxes.Take(), "The variation can be at most 999 bars long");
    }));
    EXPECT_TRUE(PartNames(CurrentStyleId).isEmpty());
}

TEST_F(StyleWizard, PlaysTheBarsOfARowWithTheSongsInstruments) {
    EXPECT_TRUE(Run("optMidiFile", Song(), [] {
        Type("txtBarFrom0", "2");
        Type("txtBarFrom1", "4");
        Type("txtChannel18", "");
        Sent();
        Click("btnPlay0");
        EXPECT_NE(Sent().find("c1 21"), std::string::npos);
        Pass(2500);
        EXPECT_EQ(Shown("btnPlay0"), "Play");
        SentNotes();
        Click("btnPlay0");
        Pass(500);
        EXPECT_EQ(SentNotes(), "+41 +61 -41 -61 ");
        Click("btnPlay1");
        Pass(500);
        EXPECT_EQ(SentNotes(), "+43 -43 ");
        EXPECT_EQ(Shown("btnPlay0") + Shown("btnPlay1"), "PlayStop");
        Click("btnCancel");
        EXPECT_FALSE(Engine(IsPlaying)());
    }));
}

TEST_F(StyleWizard, ATemplateBringsItsRowsAndItsSongBack) {
    const QString saved = File("Mine.tmp");
    EXPECT_TRUE(Run("optMidiFile", Song(), [&] {
        Type("txtBarFrom0", "258");
        Boxes.Files = {File("Mine")};
        Click("btnSave");
    }));
    const QByteArray bytes = ReadFile("template", saved).value_or("");
    const qsizetype rows = 2 + Song().toUtf8().size();
    ASSERT_EQ(bytes.size(), 704 + rows);
    EXPECT_EQ(bytes.mid(rows, 16).toHex(' '), "01 02 00 01 00 00 00 00 00 55 00 03 00 00 00 0b");

    InitSequence();
    WriteFile("template", File("Wild.tmp"), QByteArray(bytes).replace(rows, 44, QByteArray(44, '\x7F')));
    EXPECT_TRUE(Run("optTemplate", File("Wild.tmp"), [] {
        QStringList shown;
        for (const char* name : {"txtBarlength0", "popEffect0", "txtVelocity0", "txtRepeat0", "txtChannel1"})
            shown << Shown(name);
        EXPECT_EQ(shown.join(' '), "16 None 200 200 ");
    }));
    EXPECT_EQ(OpenedMidiFile, Song());

    EXPECT_TRUE(Run("optTemplate", saved, [] { Click("btnOK"); }));
    EXPECT_EQ(PartNames(CurrentStyleId).size(), 14);
    WriteFile("template", File("Short.tmp"), bytes.chopped(1).replace(rows, 1, QByteArray(1, '\0')));
    EXPECT_FALSE(Run("optTemplate", File("Short.tmp")));
    EXPECT_TRUE(Boxes.Take().contains("Unable to load template " + File("Short.tmp")));
    EXPECT_TRUE(Run("optContinue", {}, [] { EXPECT_EQ(Shown("txtBarFrom0"), "258"); }));
}

TEST_F(StyleWizard, NeedsASong) {
    EXPECT_TRUE(Run("optMidiFile", Song()));
    EXPECT_FALSE(Run("optMidiFile", {}));
    EXPECT_EQ(OpenedMidiFile, Song());

    TemplateMidiFile = File("Gone.mid");
    EXPECT_TRUE(Run("optContinue", {})) << "the open song serves";
    InitSequence();
    Boxes.Take();
    EXPECT_FALSE(Run("optContinue", {}));
    EXPECT_EQ(Boxes.Take(), "MIDI file " + File("Gone.mid") + " does not exist.");
}

TEST_F(StyleWizard, RefusesVariationsThatAreTooLongTogether) {
    Engine(SmfSetTimesig)(0, 99, 1, 480);
    SaveMidiFile(Song(), 0);
    EXPECT_TRUE(Run("optMidiFile", Song(), [this] {
        for (const char* row : {"0", "1", "2"}) {
            Type(QString("txtBarlength") + row, "16");
            Type(QString("txtRepeat") + row, "60");
        }
        Click("btnOK");
        EXPECT_TRUE(Boxes.Take().contains("The style would be too long"));
        Control<QLineEdit>("txtRepeat2").clear();
        Click("btnOK");
    }));
    EXPECT_EQ(PartNames(CurrentStyleId).size(), 14);
    EXPECT_TRUE(SaveStyleFile(File("Long.sty"), CurrentStyleId) && CanLoadStyle(File("Long.sty")));
}
