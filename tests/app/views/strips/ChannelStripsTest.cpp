#include <QTest>
#include <QTreeWidget>
#include <QWheelEvent>

#include "ProgramTest.h"
#include "platform/Controls.h"
#include "platform/NumberField.h"
#include "sequencer/SongStrips.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/Channels.h"
#include "shared/music/Instruments.h"
#include "shared/play/Transport.h"
#include "shared/program/MainWindows.h"
#include "shared/program/Settings.h"
#include "views/strips/ChannelStrips.h"

using namespace GlobalStuff;
using enum SeqElementType;

namespace {

/// The strips of an empty song, in a window of their own.
struct ChannelStrips : ProgramTest {
    ChannelStrips() {
        CurrentWindow = WindowId::Sequencer;
        QObject::connect(&Strips, &SeqView::InfoChanged, [this](const QString& text) { Info = text; });
        Strips.show();
        Strips.activateWindow();
        Strips.ShowBar(1);
        (void)QTest::qWaitForWindowActive(&Strips);
    }

    /// The song as text: "c0 5, b0 7 100".
    static std::string Song() {
        std::string text;
        for (const SongEvent& event : EventsOf(SequenceSlot::Song)) {
            if (!IsChannelMessage(event.status)) continue;
            if (!text.empty()) text += ", ";
            text += QString::number(event.status, 16).toStdString() + ' ' + std::to_string(event.value1);
            if (event.status < MidiStatus::Program) text += ' ' + std::to_string(event.value2);
        }
        return text;
    }

    static QPoint Middle(int32_t channel, SeqElementType type) {
        static constexpr int left[] = {5, 23, 185, 221, 257, 293, 347, 365, 383, 401, 419};
        return {left[int(type)] + 9, 25 + 18 * channel + 9};
    }
    void Click(int32_t channel, SeqElementType type, Qt::MouseButton button = Qt::LeftButton) {
        QTest::mouseClick(&Strips, button, {}, Middle(channel, type));
    }
    void Drag(int32_t channel, SeqElementType type, std::initializer_list<int> ways) {
        const QPoint start = Middle(channel, type);
        QTest::mousePress(&Strips, Qt::LeftButton, {}, start);
        for (const int way : ways) MoveMouse(Strips, start - QPoint(0, way), Qt::LeftButton);
        QTest::mouseRelease(&Strips, Qt::LeftButton, {}, start);
    }
    void Turn(int32_t channel, SeqElementType type, QPoint angle) {
        const QPoint at = Middle(channel, type);
        QWheelEvent wheel(at, at, {}, angle, Qt::NoButton, Qt::NoModifier, Qt::NoScrollPhase, false);
        QApplication::sendEvent(&Strips, &wheel);
    }

    SongStrips Host;
    SeqView Strips{Host, nullptr};
    QString Info;
};

}  // namespace

TEST_F(ChannelStrips, AKnobIsHeardAtOnceAndMakesOneEventAndOneUndoStep) {
    Sent();
    Drag(2, Volume, {5, 40, 60, -120});
    EXPECT_EQ(Sent(), "b2 07 69, b2 07 7f, b2 07 00");
    EXPECT_EQ(Song(), "b2 7 0");
    EXPECT_EQ(Info, "Channel 3 volume=0, drag up and down to change value");
    EXPECT_TRUE(Strips.Strip(2).knobs[1].isSet);
    EXPECT_EQ(Strips.Strip(2).captions.back(), "1");
    EXPECT_EQ(Engine(SmfUndo)(0), 1);
    EXPECT_EQ(Song(), "");

    Strips.ShowChannels();
    EXPECT_EQ(Info, "Channel 3 volume (no value), drag up and down to change value");
    Turn(2, Volume, {0, 60});
    Turn(2, Volume, {120, 0});
    EXPECT_EQ(Song(), "") << "neither half a turn nor one to the side is a step";
    Turn(2, Volume, {0, 60});
    Turn(2, Volume, {0, 400});
    EXPECT_EQ(Song(), "b2 7 102");
}

TEST_F(ChannelStrips, ARecordingTakesTheKnobsAndTheSongStays) {
    AddEvent(0, 0, 178, 7, 80);
    SequencerRecording = true;
    Strips.ShowChannels();
    EXPECT_FALSE(Strips.Strip(2).knobs[1].isSet);
    Sent();
    Drag(2, Volume, {10});
    Turn(2, Volume, {0, 120});
    EXPECT_EQ(Sent(), "b2 07 5a, b2 07 5b");
    EXPECT_EQ(Strips.Strip(2).knobs[1].value, 91);
    EXPECT_EQ(Song(), "b2 7 80");
}

TEST_F(ChannelStrips, NumbersAreTypedIntoTheirCells) {
    const struct {
        const char* name;
        std::vector<std::array<int32_t, 3>> before;
        SeqElementType cell;
        const char* typed;
        const char* song;
    } cases[] = {
        {"a first program", {}, Patch, "12", "c1 12"},
        {"the program", {{193, 5, 0}}, Patch, "12.9", "c1 12"},
        {"with its bank", {{177, 0, 8}, {177, 32, 1}, {193, 5, 0}}, Patch, "12", "b1 0 8, b1 32 1, c1 12"},
        {"a bank", {{193, 5, 0}}, Lsb, "3", "b1 32 3, c1 5"},
        {"a bank without a program", {{177, 0, 8}}, Msb, "3", "b1 0 8"},
        {"a program behind a bank alone", {{177, 0, 8}}, Patch, "3", "b1 0 8"},
        {"too much", {{193, 5, 0}}, Patch, "128", "c1 5"},
        {"too little", {{193, 5, 0}}, Patch, "-1", "c1 5"},
        {"nothing", {}, Patch, "", ""},
        {"the same", {{193, 5, 0}}, Patch, "5", "c1 5"},
    };
    for (const auto& [name, before, cell, typed, song] : cases) {
        Engine(SmfInit)(0);
        for (const auto& [status, value1, value2] : before) AddEvent(0, 0, status, value1, value2);
        Strips.ShowChannels();
        Sent();
        const std::string old = Song();
        Click(1, cell);
        auto* field = Strips.findChild<NumberField*>();
        if (field) {
            QTest::keyClicks(field, typed);
            if (!*typed) QTest::keyClick(field, Qt::Key_Delete);
            QTest::keyClick(field, Qt::Key_Return);
        }
        EXPECT_EQ(Song(), song) << name;
        EXPECT_EQ(Sent().empty(), old == song) << name;
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        EXPECT_FALSE(Strips.findChild<NumberField*>()) << name;
    }
}

TEST_F(ChannelStrips, ARightClickTakesEventsOut) {
    const struct {
        SeqElementType cell;
        const char* song;
    } cases[] = {
        {Instrument, "b1 7 30, b2 7 40"},
        {Patch, "b1 7 30, b2 7 40"},
        {Msb, "b1 32 1, c1 5, b1 7 30, b2 7 40"},
        {Volume, "b1 0 8, b1 32 1, c1 5, b2 7 40"},
        {Pan, "b1 0 8, b1 32 1, c1 5, b1 7 30, b2 7 40"},
    };
    for (const auto& [status, value1, value2] :
         {std::array{177, 0, 8}, {177, 32, 1}, {193, 5, 0}, {177, 7, 30}, {178, 7, 40}})
        AddEvent(0, 0, status, value1, value2);
    const std::string whole = Song();
    for (const auto& [cell, song] : cases) {
        Strips.ShowChannels();
        Sent();
        Click(1, cell, Qt::RightButton);
        EXPECT_EQ(Song(), song);
        EXPECT_EQ(Sent().empty(), Song() == whole) << "the channels sound as the song says now";
        if (Song() != whole) Engine(SmfUndo)(0);
        EXPECT_EQ(Song(), whole);
    }
}

TEST_F(ChannelStrips, ChannelsAreMutedAndSoloed) {
    const auto muted = [] {
        std::string channels;
        for (int32_t channel = 0; channel < 16; ++channel) channels += Engine(GetChannelMute)(channel) ? 'm' : '.';
        return channels;
    };
    Click(3, Mute);
    EXPECT_EQ(muted(), "...m............");
    EXPECT_EQ(Info, "Channel 4 muted, leftclick to mute/unmute, rightclick to solo/unsolo");
    Click(3, Mute, Qt::RightButton);
    EXPECT_EQ(muted(), "mmm.mmmmmmmmmmmm");
    Click(5, Mute, Qt::RightButton);
    EXPECT_EQ(muted(), "mmmmm.mmmmmmmmmm");
    Click(5, Mute);
    Click(5, Mute);
    Click(5, Mute, Qt::RightButton);
    EXPECT_EQ(muted(), "................");
    EXPECT_FALSE(Strips.Strip(0).row.muted);
}

TEST_F(ChannelStrips, ASoundIsChosenByName) {
    InsBank = {{"Gone", 0, 1, true, 1}, {"Kits", 127, 0, false, 16256}, {"Variations", 1, 1, false, 129}};
    InsPatches = {{"Old", 1, 5, true, 0}, {"Wide", 129, 6, false, 2}, {"Bright", 129, 5, false, 2}};
    const auto choose = [this](int32_t channel, const QString& bank, const char* name) {
        QString present;
        const auto pick = [&] {
            auto* banks = &Control<PopUpMenuZeph>();
            auto* patches = &Control<QTreeWidget>();
            const auto selected = patches->selectedItems();
            present = banks->currentText() + ": " + (selected.isEmpty() ? "" : selected.first()->text(2));
            banks->setCurrentText(bank);
            const auto found = patches->findItems(name, Qt::MatchExactly, 2);
            if (found.isEmpty()) return QTest::keyClick(patches, Qt::Key_Escape);
            QTest::mouseClick(patches->viewport(), Qt::LeftButton, {}, patches->visualItemRect(found.first()).center());
        };
        InDialog([&] { Click(channel, Instrument); }, pick);
        return present;
    };
    Sent();
    EXPECT_EQ(choose(1, "1/1  Variations", "Bright"), "General MIDI: ");
    EXPECT_EQ(Song(), "b1 0 1, b1 32 1, c1 5");
    EXPECT_EQ(Sent(), "b1 00 01, b1 20 01, c1 05");
    EXPECT_EQ(Strips.Strip(1).captions[0], "Bright");

    EXPECT_EQ(choose(1, "General MIDI", "Bright"), "1/1  Variations: Bright") << "cancelled";
    EXPECT_EQ(Song(), "b1 0 1, b1 32 1, c1 5");
    EXPECT_EQ(choose(1, "General MIDI", "Celesta"), "1/1  Variations: Bright");
    EXPECT_EQ(Song(), "c1 8");
    EXPECT_EQ(Sent(), "b1 00 00, b1 20 00, c1 08");
    EXPECT_EQ(choose(9, "General MIDI", "Celesta"), "General MIDI: ");
    EXPECT_EQ(Sent(), "c9 08") << "bank 0 may end the drums";

    Click(-1, Instrument);  // a heading is no channel
}

TEST_F(ChannelStrips, TellWhatACellIsAndDoes) {
    MoveMouse(Strips, Middle(0, Instrument));
    EXPECT_EQ(Info, "Channel 1 instrument, leftclick to edit, rightclick to clear");
    MoveMouse(Strips, Middle(15, Chorus));
    EXPECT_EQ(Info, "Channel 16 chorus (no value), drag up and down to change value");
    MoveMouse(Strips, {2, 100});
    EXPECT_EQ(Info, "Channel 16 chorus (no value), drag up and down to change value");
    Drag(-1, Pan, {10});  // only a caption
    MoveMouse(Strips, Middle(-1, Pan));
    EXPECT_EQ(Info, "");
}

TEST_F(ChannelStrips, LeaveTheChannelsToTheStyleEditorWhileItIsCurrent) {
    AddEvent(0, 0, 177, 7, 30);
    Strips.ShowChannels();
    CurrentWindow = WindowId::StyleEditor;
    Engine(SmfInit)(100);
    SequencerSetBar(1);
    Strips.ShowChannels();
    EXPECT_EQ(Strips.Strip(1).knobs[1].value, 30);
    Turn(1, Volume, {0, 120});
    EXPECT_EQ(Song(), "b1 7 30");
}
