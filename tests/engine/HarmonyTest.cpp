#include "ExpectSound.h"
#include "Song.h"
#include "interface/ZephSeq.h"

namespace {

/// A melody in channel 1 with chords, and multi-voices 20 (two sounds, the second an octave lower and with both harmony
/// notes) and 21 (left hand only).
struct Harmony : Song {
    Harmony() {
        SetVoiceChannel(20, 0, 2, 0, 56, -1, -1, 90, -1, -1, -1, -1, 12);
        SetVoiceChannel(20, 1, 4, -1, 48, 1, -1, -1, -1, -1, -1, -1, 3);
        SetVoiceChannel(21, 0, 5, 0, 1, -1, -1, -1, -1, -1, -1, -1, 0);
        SmfAddEventNoPointer(0, 1920, PseudoEventStatus::Chord, 0, 0, -1, "");
        AddNote("1:1:0000", 72);
        AddNote("2:1:0000", 67);
        AddNote("2:2:0000", 64);
        AddNote("3:1:0000", 65);
        AddNote("4:1:0000", 60);
    }

    static std::string NotesOf(int32_t channel) {
        std::string notes;
        for (int32_t id = 0; (id = SmfGetNextEventId(0, id)) >= 100;)
            if (SmfGetEventStatus(0, id) == 144 + channel)
                notes += Time(id).substr(0, 4) + " " + Value1(id) + " " + Value2(id) + ", ";
        return notes;
    }
    static std::string Settings() {
        std::string settings;
        for (int32_t id = 0; (id = SmfGetNextEventId(0, id)) >= 100;) {
            char text[40];
            int32_t number = 0, value = 0;
            SmfGetEventDB(0, &id, &number, &value, nullptr);
            std::snprintf(text, sizeof text, " %x %d %d, ", uint32_t(SmfGetEventStatus(0, id)), number, value);
            if (SmfGetEventStatus(0, id) >= 176) settings += Time(id).substr(0, 4) + text;
        }
        return settings;
    }
    static void Generate() {
        HarmonyDeleteSequence(0);
        HarmonyCreateSequence(0);
        ExpectSound(*zephSeq->songs[0]);
    }
};

}  // namespace

TEST_F(Harmony, FollowsMultiVoicesAndChords) {
    Add(1920, PseudoEventStatus::MultiVoice, 20);
    SmfAddEventNoPointer(0, 3840, PseudoEventStatus::Chord, 7, 19, -1, "");  // behind the note at its tick
    Add(5760, PseudoEventStatus::MultiVoice, 21);
    Add(1950, 176, 64, 127);
    Add(5800, 176, 64, 0);
    Generate();
    EXPECT_EQ(NotesOf(0),
              "1:01 C6 100, 2:01 G5 100, 2:01 E5 70, 2:02 E5 100, 2:02 C5 70, 3:01 F5 100, 3:01 D5 70, 4:01 C5 100, ");
    EXPECT_EQ(NotesOf(1),
              "2:01 G4 100, 2:01 E4 70, 2:01 C4 70, 2:02 E4 100, 2:02 C4 70, 2:02 G3 70, 3:01 F4 100, 3:01 D4 70, "
              "3:01 B3 70, ");
    EXPECT_EQ(Settings(),
              "2:01 c0 56 0, 2:01 b0 1 0, 2:01 b0 7 90, 2:01 b0 10 64, 2:01 b0 91 40, 2:01 b0 93 0, "
              "2:01 b1 0 1, 2:01 c1 48 0, 2:01 b1 1 0, 2:01 b1 7 100, 2:01 b1 10 64, 2:01 b1 91 40, 2:01 b1 93 0, "
              "4:01 b0 64 0, ");
    const std::string once = NotesOf(0) + NotesOf(1) + Settings();
    Generate();
    EXPECT_EQ(NotesOf(0) + NotesOf(1) + Settings(), once);

    std::vector<uint8_t> file(size_t(SmfSavePrepare(0, "")));  // files know nothing of who made a note
    SmfSaveGetBuffer(0, file.data(), int32_t(file.size()));
    SmfLoad(0, file.data(), int32_t(file.size()));
    HarmonyDeleteSequence(0);
    EXPECT_EQ(NotesOf(0) + NotesOf(1), "1:01 C6 100, 2:01 G5 100, 2:02 E5 100, 3:01 F5 100, 4:01 C5 100, ");
}

TEST_F(Harmony, LeavesSongsWithoutMultiVoicesAlone) {
    AddNote("1:1:0000", 48);
    Add(0, 176, 7, 90);
    Add(0, PseudoEventStatus::MultiVoice, -1);
    const std::string before = Contents();
    Generate();
    EXPECT_EQ(Contents(), before);
}
