
#include "ProgramTest.h"
#include "live/Live.h"
#include "live/dialogs/KeyDialogs.h"
#include "live/keys/Preset.h"
#include "platform/NumberField.h"
#include "shared/files/SongsAndStyles.h"

using namespace GlobalStuff;

namespace {

constexpr int32_t aKey = 43;

/// The dialogs over a live window, for one key.
struct KeyDialogs : ProgramTest {
    KeyDialogs() { Open<Live>(); }

    /// Shows the key's dialog, does something in it and ends it with one of its buttons, or leaves that to the work.
    template <class Work>
    static bool In(bool (*show)(KeyAction& key, Live& live), const char* button, Work work) {
        KeyAction key = ReadKeyAction(aKey);
        bool stored = false;
        InDialog([&] { stored = show(key, *Live::Window()); },
                 [&] {
                     work();
                     if (*button) Click(button);
                 });
        return stored;
    }

    static void Assign(const KeyAction& action) {
        StoreKeyAction(action);
        if (action.type1 == KeyActionType::SubMenu)
            Engine(LiveDoFunction)(LiveFunctionNumber::ExitMenu);  // out of the new menu
    }
};

}  // namespace

TEST_F(KeyDialogs, OpenOnWhatTheKeyDoesAndKeepIt) {
    const struct {
        bool (*show)(KeyAction& key, Live& live);
        KeyAction action;
    } cases[] = {
        {ShowFunctionPicker, {.SelectedKey = aKey, .type1 = KeyActionType::Function, .func = 57}},
        {ShowVoicePicker, {.SelectedKey = aKey, .type1 = KeyActionType::Voice, .voice = 7}},
        {ShowChord,
         {.SelectedKey = aKey, .type1 = KeyActionType::Chord, .chordNote = 4, .chordType = 10, .chordBass = 2}},
        {ShowMenuDefinition,
         {.SelectedKey = aKey,
          .type1 = KeyActionType::SubMenu,
          .autoReturn = 0,
          .KeyLabel = "More",
          .KeyDescription = "é"}},
        {ShowMidiMessage,
         {.SelectedKey = aKey,
          .type1 = KeyActionType::Midi,
          .KeyLabel = "Reset",
          .KeyDescription = "All\rof it",
          .MidiDataDown = "f0 7e f7 ",
          .MidiDataUp = "90 3c 00 "}},
    };
    const auto text = [](const KeyAction& key) {
        return QString("%1 %2 %3 %4 %5 %6 %7 ")
                   .arg(key.type1)
                   .arg(key.func)
                   .arg(key.voice)
                   .arg(key.chordNote)
                   .arg(key.chordType)
                   .arg(key.chordBass)
                   .arg(key.autoReturn) +
               key.KeyLabel + key.KeyDescription + key.MidiDataDown + key.MidiDataUp;
    };
    for (const auto& [show, action] : cases) {
        Assign(action);
        const QString before = text(ReadKeyAction(aKey));
        EXPECT_FALSE(In(show, "btnCancel", [] {}));
        EXPECT_EQ(text(ReadKeyAction(aKey)), before);
        EXPECT_TRUE(In(show, "btnOK", [] {}));
        if (action.type1 == KeyActionType::SubMenu) Engine(LiveDoFunction)(LiveFunctionNumber::ExitMenu);
        EXPECT_EQ(text(ReadKeyAction(aKey)), before);
    }
}

TEST_F(KeyDialogs, AHeadingIsNoFunction) {
    EXPECT_FALSE(In(ShowFunctionPicker, "btnCancel", [] {
        EXPECT_FALSE(Control("btnOK").isEnabled());
        EXPECT_TRUE(Shown("FunctionList").contains("-Variations-"));
    }));
    EXPECT_TRUE(In(ShowFunctionPicker, "btnOK", [] {
        Choose("FunctionList", 1);
        EXPECT_NE(Shown("FunctionDescription"), "");
    }));
    EXPECT_EQ(ReadKeyAction(aKey).func, 0);
}

TEST_F(KeyDialogs, FreeVoicesAreNotOffered) {
    Engine(SetVoiceName)(3, "zzz free");
    Engine(SetVoiceName)(4, "ZZ");
    In(ShowVoicePicker, "btnCancel", [] {
        EXPECT_TRUE(Control<CListBox>("VoiceList").findItems("zzz", Qt::MatchStartsWith).isEmpty());
        EXPECT_EQ(Control<CListBox>("VoiceList").findItems("ZZ", Qt::MatchExactly).size(), 1);
    });
}

TEST_F(KeyDialogs, ANoteIsStoredWithOneClick) {
    EXPECT_TRUE(In(ShowNotePicker, "", [] {
        EXPECT_EQ(Shown("NoteList"), "");
        Choose("NoteList", "C5");
    }));
    EXPECT_EQ(ReadKeyAction(aKey).note, 60);
    EXPECT_EQ(ReadKeyAction(aKey).KeyLabel, "C5");
}

TEST_F(KeyDialogs, MidiMessagesAreWholeBytes) {
    const QString invalid = "Invalid hexadecimal value (should be 0 thru 9 or a thru f).";
    const struct {
        QString typed, shown, selected, message;
    } cases[] = {
        {"903C64", "90 3c 64 ", "", ""},
        {"9 03\rc6 4", "90 3c 64 ", "", ""},
        {"  ", "", "", ""},
        {"5", "5", "", "Incomplete byte."},
        {"90 3c 6", "90 3c 6", "6", "Incomplete byte."},
        {"90 3g 6", "90 3g 6", "g", invalid},
        {"90\t3c", "90 \t3 c", "\t", invalid},
        {QString(340, 'f'), QString("ff ").repeated(170), "", ""},
        {QString(342, 'f'), QString(342, 'f'), "", "At most 170 bytes."},
    };
    for (const auto& test : cases) {
        const bool stored = In(ShowMidiMessage, "", [&] {
            const auto& [typed, shown, selected, message] = test;
            auto& field = Control<CTextField>("MidiDataDown");
            field.SetText(typed);
            Click("btnOK");
            EXPECT_EQ(field.Text(), shown);
            EXPECT_EQ(field.textCursor().selectedText(), selected);
            EXPECT_EQ(Boxes.Take(), message);
        });
        const auto& [typed, shown, selected, message] = test;
        EXPECT_EQ(stored, message.isEmpty()) << typed.toStdString();
        EXPECT_TRUE(!stored || ReadKeyAction(aKey).MidiDataDown == shown.toLatin1());
    }
}

TEST_F(KeyDialogs, ANewMenuReturnsByItself) {
    EXPECT_TRUE(In(ShowMenuDefinition, "btnOK", [] {}));
    EXPECT_EQ(ReadKeyAction(0).func, 57) << "the new menu is current";
    Engine(LiveDoFunction)(LiveFunctionNumber::ExitMenu);
    EXPECT_EQ(ReadKeyAction(aKey).autoReturn, 1);
}

TEST_F(KeyDialogs, APresetComesBackAsItWasStored) {
    const auto text = [](const CPreset& preset) {
        QString all = preset.FilePath + preset.Variation + preset.LyricsText;
        for (const int32_t value :
             {preset.FileType, preset.Tempo, preset.Voice1, preset.Voice2, preset.Voice3, preset.Voice4,
              preset.Transposition, preset.DrumsMute, preset.DrumsVolume, preset.BassMute, preset.BassVolume,
              preset.OtherMute, preset.OtherVolume, preset.LeftMute, preset.LeftVolume, preset.AccompVolume,
              preset.RightVolume, preset.HighestChordKey, preset.KeyboardSplit})
            all += ' ' + QString::number(value);
        return all;
    };
    const CPreset presets[] = {
        {.FileType = 0,
         .FilePath = "/a/Waltz.sty",
         .Variation = "Main B",
         .Tempo = 99,
         .Voice1 = 5,
         .Voice2 = 77,
         .Voice3 = -995,
         .Voice4 = -923,
         .Transposition = -1002,
         .DrumsMute = 1,
         .DrumsVolume = -900,
         .BassVolume = 90,
         .OtherMute = 1,
         .OtherVolume = 80,
         .LeftMute = 1,
         .LeftVolume = -930,
         .AccompVolume = 70,
         .RightVolume = -940,
         .LyricsText = "One\rtwo é",
         .HighestChordKey = -946,
         .KeyboardSplit = 61},
        {.FileType = 2,
         .FilePath = "/a/Song.kar",
         .Variation = "*Main Z",
         .Tempo = -880,
         .Transposition = 5,
         .HighestChordKey = 127,
         .KeyboardSplit = -1000},
    };
    for (const CPreset& preset : presets) {
        Assign({.SelectedKey = aKey, .type1 = KeyActionType::Preset, .KeyLabel = "Song"});
        StorePreset(aKey, preset);
        EXPECT_TRUE(In(ShowPresetDefinition, "btnOK",
                       [&] { EXPECT_EQ(Control("chkPart").isVisible(), preset.FileType == 0); }));
        EXPECT_EQ(text(ReadPreset(aKey)), text(preset));
    }
}

TEST_F(KeyDialogs, APresetNeedsALabelAndKeepsNumbersInBounds) {
    EXPECT_FALSE(In(ShowPresetDefinition, "btnOK", [] {}));
    EXPECT_EQ(Boxes.Take(), "You must enter a label name.");
    EXPECT_NE(ReadKeyAction(aKey).type1, KeyActionType::Preset);
    EXPECT_TRUE(In(ShowPresetDefinition, "btnOK", [] {
        Type("Label", "New");
        Control<NumberField>("txtTempo").setText("600.5");
        Control<NumberField>("txtTransposition").setText("900");
    }));
    EXPECT_EQ(ReadPreset(aKey).Tempo, 499);
    EXPECT_EQ(ReadPreset(aKey).Transposition, 499 - 1000);
}

TEST_F(KeyDialogs, APresetOpensItsFile) {
    const QString style = File("Plain.sty"), song = File("Song.mid");
    Engine(SmfInit)(100);
    Engine(StylePartAdd)(0, "Main A", 1, 0, false, false);
    ASSERT_TRUE(SaveStyleFile(style, 0) && SaveMidiFile(song, 0));
    Assign({.SelectedKey = aKey, .type1 = KeyActionType::Preset, .KeyLabel = "Old"});
    StorePreset(aKey, {.FilePath = "/a/Old.sty", .Variation = "Main A"});

    enum { Style, Song };
    const auto choose = [&](int type, const QString& file) {
        if (!file.isEmpty()) Boxes.Files += file;
        Choose("PopFileType", type);
        return Shown("PopFileType") + ' ' + Shown("lblFile");
    };
    In(ShowPresetDefinition, "btnOK", [&] {
        EXPECT_EQ(choose(Song, {}), "Style Old.sty") << "cancelled, and no song is open";
        EXPECT_EQ(choose(Style, {}), "Style Old.sty") << "cancelled";
        EXPECT_EQ(choose(Style, style), "Style Plain.sty");
        Engine(SmfSetDirty)(0);
        Boxes.Answers = {QMessageBox::Cancel};
        EXPECT_EQ(choose(Song, song), "Style Plain.sty") << "the changed song stays";
        Boxes.Answers = {QMessageBox::No};
        EXPECT_EQ(choose(Song, {}), "MIDI file Song.mid");
    });
    EXPECT_EQ(ReadPreset(aKey).FilePath, song);
    EXPECT_EQ(ReadPreset(aKey).FileType, 1);
}

TEST_F(KeyDialogs, ChoosingAPresetsFileSpoilsNothingThatPlays) {
    const QString style = File("Plain.sty"), song = File("Song.mid");
    Engine(SmfInit)(SequenceSlot::OfStyle(0));
    Engine(StylePartAdd)(0, "Main A", 1, 0, false, false);
    Engine(SmfSetTempo)(0, 77);
    AddText(0, 19200, MetaType::Lyric, "end");
    ASSERT_TRUE(SaveStyleFile(style, 0) && SaveMidiFile(song, 0) && UseStyle(style));
    Engine(SetVoice)(10);  // an organ, program 16
    const int32_t tempo = Engine(LiveGetTempo)();
    for (const QStringList& files : {QStringList(), QStringList(song)}) {
        Boxes.Files = files;
        In(ShowPresetDefinition, "btnCancel", [] { Choose("PopFileType", "MIDI file"); });
        const std::string sent = Sent();
        EXPECT_EQ(sent.substr(sent.rfind("c0 "), 5), "c0 10");
        EXPECT_EQ(Engine(LiveGetTempo)(), tempo);
    }

    liveFileType = LiveFileType::Song;
    Engine(SmfPlay)(0, 0, 0, 0, 0, 0, 0);
    Boxes.Files = {style};
    In(ShowPresetDefinition, "btnCancel", [] { Choose("PopFileType", "Style"); });
    EXPECT_EQ(Engine(IsPlaying)(), 0);
}
