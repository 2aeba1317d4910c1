#include <gtest/gtest.h>

#include <string>

#include "ZephTest.h"
#include "interface/ZephSeq.h"

namespace {

constexpr int32_t bar = 1920;

/// The engine with an empty style in slot 0.
struct StyleEdits : testing::Test {
    StyleEdits() {
        ZephTestMidi(1, 0, 1);
        ObjectsInit(1);
    }
    ~StyleEdits() override { ObjectsClose(); }

    static CStyle& Style(int32_t slot = 0) { return *zephSeq->EditStyle(slot); }

    /// A part whose bar n has the key n on a track, from beat 1 to 2.
    static int32_t AddPart(const char* name, int32_t bars, int32_t track = 12, int32_t slot = 0) {
        StylePartAdd(slot, name, bars, 0, false, false);
        CStyle& style = Style(slot);
        const int32_t part = int32_t(style.Parts().size()) - 1, first = style.FirstTick(part);
        for (int32_t i = 0; i < bars; ++i) {
            const int32_t tick = first + i * style.BarTicks(first);
            style.AddNote({.ticks = tick, .value1 = i + 1, .value2 = 80, .status = int16_t(144 + track)},
                          tick + style.ticksPerQuarter);
        }
        return part;
    }

    /// The channel messages of a part: "bar.beat key" of notes, "bar.beat c7=100" of controllers, "p5" of programs.
    static std::string Events(int32_t part, int32_t slot = 0) {
        const CStyle& style = Style(slot);
        std::string text;
        for (int32_t id = style.FirstAt(style.FirstTick(part)); id && style.At(id).ticks < style.EndTick(part);
             id = style.Next(id)) {
            const CMidiEvent& event = style.At(id);
            const BarPosition place = style.Position(event.ticks), first = style.Position(style.FirstTick(part));
            if (IsNoteOff(event.status) || event.status == MetaType::Marker) continue;
            text += std::to_string(place.bar - first.bar + 1) + "." + std::to_string(place.beat) + " ";
            if ((event.status & 0xF0) == 176)
                text += "c" + std::to_string(event.value1) + "=" + std::to_string(event.value2);
            if ((event.status & 0xF0) == 192) text += "p" + std::to_string(event.value1);
            if (event.status == MetaType::Tempo) text += "t" + std::to_string(event.value1);
            if (IsNoteOn(event.status)) text += std::to_string(event.value1);
            text += ", ";
        }
        return text.substr(0, text.size() - std::min<size_t>(text.size(), 2));
    }

    static std::string PartNames() {
        std::string names;
        for (const CStylePart& part : Style().Parts()) names += part.name + ",";
        return names;
    }

    static std::string UndoName() { return Style().UndoName(); }
};

}  // namespace

TEST_F(StyleEdits, MakePartsLongerAndShorter) {
    const int32_t part = AddPart("Main A", 4), next = AddPart("Main B", 2);
    const struct {
        int32_t bars, fill, fromStart;
        const char* events;
    } steps[] = {
        {6, 0, 0, "1.1 1, 2.1 2, 3.1 3, 4.1 4"},
        {4, 0, 0, "1.1 1, 2.1 2, 3.1 3, 4.1 4"},
        {10, 1, 0, "1.1 1, 2.1 2, 3.1 3, 4.1 4, 5.1 1, 6.1 2, 7.1 3, 8.1 4, 9.1 1, 10.1 2"},
        {8, 0, 1, "1.1 3, 2.1 4, 3.1 1, 4.1 2, 5.1 3, 6.1 4, 7.1 1, 8.1 2"},
        {2, 0, 0, "1.1 3, 2.1 4"},
    };
    for (const auto& [bars, fill, fromStart, events] : steps) {
        StyleSetPartBars(0, part, bars, fill, fromStart);
        EXPECT_EQ(Events(part), events) << bars;
        EXPECT_EQ(Style().Part(part).bars, bars);
        EXPECT_EQ(Events(next), "1.1 1, 2.1 2");
        EXPECT_EQ(Style().FirstTick(next), (1 + bars) * bar);
    }
    StyleSetPartBars(0, next, 9, 0, 0);
    int32_t count = 0, last = next;
    StyleGetPartBars(0, &last, nullptr, &count);
    EXPECT_EQ(count, 9);
    StyleSetPartBars(0, 0, 3, 0, 0);
    EXPECT_EQ(Style().Part(0).bars, 1);
}

TEST_F(StyleEdits, ExchangePartsInOneStep) {
    const int32_t a = AddPart("Main A", 1), b = AddPart("Main B", 2);
    AddPart("Ending A", 1);
    Style().SetTrack(a, 12, CStyleTrack::ForDestination(14));
    StyleSaveUndo(0, "Copy Variations");
    StylePartAdd(0, "Main A", 0, b, true, true);
    StylePartAdd(0, "Main B", 0, a, true, true);
    StylePartDelete(0, b);
    StylePartDelete(0, a);
    StyleFinish(0);
    EXPECT_EQ(PartNames(), "Control changes,Ending A,Main A,Main B,");
    EXPECT_EQ(Events(2), "1.1 1, 2.1 2");
    EXPECT_EQ(Events(3), "1.1 1");
    EXPECT_EQ(Style().Part(3).tracks[12].destination, 14);
    EXPECT_EQ(UndoName(), "Copy Variations");
    EXPECT_EQ(SmfUndo(100), 1);
    EXPECT_EQ(PartNames(), "Control changes,Main A,Main B,Ending A,");
    EXPECT_EQ(Events(a), "1.1 1");
}

TEST_F(StyleEdits, AreUndoneInSteps) {
    const int32_t part = AddPart("Main A", 1);
    StyleSaveUndo(0, "A");
    StyleVelocity(0, part, -1, 2, 100, 0);
    StyleSaveUndo(0, "A");  // the same step
    StyleVelocity(0, part, -1, 2, 110, 0);
    {
        const int32_t note = Style().Next(Style().Part(part).marker);
        const auto step = Style().Record("Edit", note);
        Style().Move(note, Style().At(note).ticks + 1);
    }
    StyleSaveUndo(0, "A");  // another one, since an event was edited
    StyleSaveUndoEdit(0, "B", 1);
    StyleSaveUndo(0, "C");
    EXPECT_EQ(UndoName(), "B");
    SmfUndo(100);
    EXPECT_EQ(UndoName(), "Edit Note Track 13");
    SmfUndo(100);
    EXPECT_EQ(UndoName(), "A");
    SmfUndo(100);
    EXPECT_EQ(UndoName(), "");
    EXPECT_EQ(SmfUndo(100), 0);
}

TEST_F(StyleEdits, KeepThePartOfAMarkerThatIsRenamedOrComesBack) {
    const int32_t part = AddPart("Main A", 1);
    Style().SetTrack(part, 12, CStyleTrack::ForDestination(14));
    AddPart("Main B", 1);
    const int32_t marker = Style().Part(part).marker;
    {
        const auto step = Style().Record("Edit", marker);
        Style().SetText(marker, "Intro B");
        Style().MarkerChanged(marker, "Main A");
    }
    EXPECT_EQ(PartNames(), "Control changes,Intro B,Main B,");
    EXPECT_EQ(Style().Part(part).tracks[12].destination, 14);
    {
        const auto step = Style().Record("Delete", marker);
        Style().Remove(marker);
        Style().MarkerChanged(marker, "Intro B");
    }
    EXPECT_EQ(PartNames(), "Control changes,Main B,");
    SmfUndo(100);
    EXPECT_EQ(Style().Part(Style().PartNamed("Intro B")).tracks[12].destination, 14);
}

TEST_F(StyleEdits, ChangeASettingInTheirScope) {
    std::vector<int32_t> parts;
    for (const char* name : {"Main A", "Main B", "Fill In AA", "Fill In AB", "Ending A", "Main C"})
        parts.push_back(AddPart(name, 1));
    const struct {
        int32_t scope;
        const char* changed;  // of the parts above
        const char* undo;
    } cases[] = {{0, "---x--", "Change High Key (Variation Fill In AB, Track 13)"},
                 {1, "x-xxx-", "Change High Key (All Variations At Level A, Track 13)"},
                 {2, "--xx--", "Change High Key (All Fill In Variations, Track 13)"},
                 {3, "xxxxxx", "Change High Key (All Variations, Track 13)"}};
    for (const auto& [scope, changed, undo] : cases) {
        StyleTrackUpdate(0, parts[3], 12, 9, 3, scope, "");
        std::string found;
        for (const int32_t part : parts) found += Style().Part(part).tracks[12].highKey == 3 ? 'x' : '-';
        EXPECT_EQ(found, changed);
        EXPECT_EQ(UndoName(), undo);
        SmfUndo(100);
    }
    StyleTrackUpdate(0, parts[3], 12, 9, 12, 3, "");  // no such key
    StyleTrackUpdate(0, 0, 12, 9, 3, 3, "");          // the control area has none
    EXPECT_EQ(UndoName(), "");

    for (const int32_t scope : {2, 1, 0}) StyleTrackUpdate(0, 0, 3, 2, 9, scope, "");
    EXPECT_EQ(UndoName(), "Change Destination Channel (Variation Control changes, Track 4)");
    EXPECT_EQ(Style().Part(0).tracks[3].destination, 9);
    EXPECT_EQ(Style().Part(parts[0]).tracks[3].destination, -1);
    StyleTrackUpdate(0, 0, 3, 2, 9, 3, "");
    EXPECT_EQ(Style().Part(parts[0]).tracks[3], CStyleTrack::ForDestination(9));  // it plays

    StyleTrackUpdate(0, parts[0], 12, -1, 0, 3, "");
    EXPECT_EQ(Events(parts[5]), "");
    EXPECT_EQ(Style().Part(0).tracks[12].destination, 12);
    StyleTrackUpdate(0, parts[0], 12, -1, 0, 4, "");
    EXPECT_EQ(Style().Part(0).tracks[12].destination, -1);
}

TEST_F(StyleEdits, LeaveOneTrackForAChannel) {
    const int32_t part = AddPart("Main A", 1, 12);
    CStyle& style = Style();
    const int32_t first = style.FirstTick(part);
    style.AddNote({.ticks = first, .value1 = 70, .value2 = 80, .status = 144 + 5}, first + 100);
    style.Add({.value1 = 5, .status = 192 + 12});
    CStyleTrack settings = CStyleTrack::ForDestination(14);
    settings.types = 0x7FF00;  // minor
    settings.ntt = CStyleTrack::Bypass;
    style.SetTrack(part, 5, settings);
    settings.types ^= CStyleTrack::allTypes;
    style.SetTrack(part, 12, settings);
    style.SetTrack(0, 12, settings);

    const auto simplified = [&](int32_t in, int32_t track, int32_t channel) {
        bool alternate = false;
        StyleGetSimplified(0, in, &track, &channel, &alternate);
        return std::array{track, channel, int32_t{alternate}};
    };
    EXPECT_EQ(simplified(part, 0, 14), (std::array{12, 14, 1}));
    EXPECT_EQ(simplified(part, 12, -1), (std::array{12, 14, 1}));
    EXPECT_EQ(simplified(part, 5, -1), (std::array{5, -1, 1}));
    EXPECT_EQ(simplified(0, 0, 14), (std::array{12, 14, 0}));
    EXPECT_EQ(simplified(part, 0, 3), (std::array{-1, 3, 0}));
    EXPECT_EQ(StyleGetSimpleTrackNrNew(0, 5), 0);  // track 5 is in use

    StyleSimplify(0);
    EXPECT_EQ(Events(part), "1.1 1");
    EXPECT_EQ(Events(0), "1.1 p5");
    EXPECT_EQ(style.At(style.Next(style.Part(part).marker)).status, 144 + 14);
    const CStyleTrack& kept = style.Part(part).tracks[14];
    EXPECT_TRUE(kept.IsFullyOpen());
    EXPECT_EQ(kept.ntt, CStyleTrack::Chord);
    EXPECT_EQ(style.Part(part).tracks[12].destination, -1);
}

TEST_F(StyleEdits, GiveAlternatesTheInstrumentOfTheirChannel) {
    const int32_t part = AddPart("Main A", 1, 12);
    CStyle& style = Style();
    for (const int32_t track : {5, 12}) {
        style.SetTrack(0, track, CStyleTrack::ForDestination(12));
        style.SetTrack(part, track, CStyleTrack::ForDestination(12));
    }
    style.Add({.value1 = 20, .status = 192 + 12});
    style.Add({.value1 = 7, .value2 = 90, .status = 176 + 12});
    style.Add({.value1 = 10, .value2 = 3, .status = 176 + 5});
    style.Add({.value1 = 7, .value2 = 1, .status = 176 + 5});
    StyleSyncAlternateControls(0, 12);
    EXPECT_EQ(Events(0), "1.1 p20, 1.1 c7=90, 1.1 c7=90, 1.1 p20");
}

TEST_F(StyleEdits, GiveATrackToTheEventEditorsAndTakeItBack) {
    const int32_t part = AddPart("Main A", 2, 12);
    AddPart("Main B", 1);
    CStyle& style = Style();
    style.SetTrack(part, 12, CStyleTrack::ForDestination(14));
    style.Add({.ticks = style.FirstTick(part) + 480, .value1 = 99, .status = MetaType::Tempo});
    const std::string before = Events(part);
    EXPECT_EQ(StyleExtractTrack(0, part, 12, "Staff"), 2);
    EXPECT_EQ(UndoName(), "Staff Edit (Variation Main A, Track 13)");
    EXPECT_EQ(Events(part), "");
    CMidiSequence& song = *zephSeq->Edit(94);
    EXPECT_EQ(song.At(song.First()).status, 144 + 14);
    EXPECT_EQ(song.At(song.First()).ticks, 0);
    StyleInsertTrack(1);  // not from here
    EXPECT_EQ(Events(part), "");
    StyleSavePrepare(0, "Test");
    EXPECT_EQ(CStyle::Read(style.image)->Facts().parts[1].used, 1 << 12) << "a file has the track all the same";
    song.AddNote({.ticks = 2 * bar - 10, .value1 = 5, .value2 = 80, .status = 144 + 14}, 2 * bar + 10);
    song.AddNote({.ticks = 2 * bar, .value1 = 6, .value2 = 80, .status = 144 + 14}, 2 * bar + 10);
    StyleInsertTrack(0);
    StyleInsertTrack(0);
    EXPECT_EQ(Events(part), before + ", 2.4 5");
    const CMidiEvent& last = style.At(style.Before(style.EndTick(part)));
    EXPECT_EQ(last.ticks, style.LastTick(part));
    EXPECT_EQ(last.status, 128 + 12);
}

TEST_F(StyleEdits, ImportAPartFromAStyleWithShorterBars) {
    SmfInit(199);
    CStyle& source = Style(99);
    source.SetSignature({3, 4}, 480);
    source.SetTempo(90);
    source.Add({.value1 = 7, .value2 = 50, .status = 176 + 12});
    AddPart("Main D", 2, 12, 99);

    const struct {
        int32_t controllers;
        const char *control, *imported, *other;
    } cases[] = {
        {1, "1.1 c7=100", "1.1 t90, 1.1 1, 2.1 2", "1.1 t120, 1.1 1"},
        {2, "1.1 c7=50", "1.1 t90, 1.1 1, 2.1 2", "1.1 t120, 1.1 1"},
        {3, "", "1.1 c7=50, 1.1 t90, 1.1 1, 2.1 2", "1.1 c7=100, 1.1 t120, 1.1 1"},
    };
    for (const auto& [controllers, control, imported, other] : cases) {
        SmfInit(100);
        CStyle& style = Style();
        style.SetSignature({4, 4}, 1920);
        style.Add({.value1 = 7, .value2 = 100, .status = 176 + 12});
        const int32_t part = AddPart("Main A", 4), last = AddPart("Main B", 1);
        StyleImportPart(0, 1, part, controllers, true);
        EXPECT_EQ(Events(0), control);
        EXPECT_EQ(Events(part), imported);
        EXPECT_EQ(Events(last), other);
        EXPECT_EQ(style.Part(part).name, "Main A");
        EXPECT_EQ(style.Part(part).bars, 2);
        EXPECT_EQ(UndoName(), "Import (Variation Main A)");
    }
    StyleImportPart(99, 1, 1, 1, false);
    EXPECT_EQ(source.UndoName(), "Change time signature");
}

TEST_F(StyleEdits, ImportATrack) {
    SmfInit(199);
    Style(99).Add({.value1 = 30, .status = 192 + 3});
    AddPart("Main D", 1, 3, 99);
    Style().Add({.value1 = 7, .value2 = 100, .status = 176 + 12});
    const int32_t part = AddPart("Main A", 2, 12);
    AddPart("Main B", 1);
    StyleImportTrack(0, 1, 3, part, 12, 2, true, true, true);
    EXPECT_EQ(Events(part), "1.1 1, 2.1 1");
    EXPECT_EQ(Events(0), "1.1 p30");
    EXPECT_EQ(Style().Part(part).tracks[12].destination, 12);
    StyleImportTrack(0, 1, 3, part, 12, 3, false, false, false);
    EXPECT_EQ(Events(part), "1.1 p30, 1.1 1, 1.1 1, 2.1 1");
    EXPECT_EQ(UndoName(), "Import (Variation Main A, Track 13)");
}

TEST_F(StyleEdits, ConvertDrumNotes) {
    const int32_t part = AddPart("Main A", 4, 9);
    SetDrumNoteConversion(1, 38, 50, false);
    SetDrumNoteConversion(2, 200, -50, false);
    SetDrumNoteConversion(3, 3, 0, true);
    SetDrumNoteConversion(4, 1, -100, false);
    ASSERT_EQ(SaveNctPrepare(), 770);
    const std::vector<uint8_t> file = zephSeq->image;
    SetDrumNoteConversion(1, 0, 0, true);
    EXPECT_EQ(LoadNct(file.data(), 769), 0);
    EXPECT_EQ(LoadNct(file.data(), 770), 1);
    DrumNoteConversion(100, "Main B", 9);
    EXPECT_EQ(Events(part), "1.1 1, 2.1 2, 3.1 3, 4.1 4");
    DrumNoteConversion(100, "Main A", 9);
    EXPECT_EQ(Events(part), "1.1 38, 2.1 127, 4.1 1");
    std::vector<int32_t> velocities;
    for (int32_t id = Style().First(); id; id = Style().Next(id))
        if (IsNoteOn(Style().At(id).status)) velocities.push_back(Style().At(id).value2);
    EXPECT_EQ(velocities, (std::vector{103, 40, 1}));
}

TEST_F(StyleEdits, AreRefusedWhereThereIsNothing) {
    AddPart("Main A", 1);
    const auto text = [] { return std::pair(PartNames(), Style().ChangeCount()); };
    const auto before = text();
    for (const int32_t slot : {-1, 0, 20, 60, 100}) {
        const bool exists = slot == 0;
        const int32_t part = exists ? 2 : 1;
        StyleSetPartBars(slot, part, 2, 0, 0);
        StylePartAdd(slot, "Main B", 1, part, true, true);
        StylePartDelete(slot, part);
        StyleVelocity(slot, part, 0, 1, 1, 0);
        StyleImportPart(slot, 1, part, 1, false);
        StyleImportTrack(slot, 1, 1, part, 16, 1, false, false, false);
        StyleSetTrack(slot, part, 0, 0, nullptr, 0, nullptr, 0, nullptr, 0, 0, 0, 0, 0, 0, 0, 0, true);
        StyleTrackUpdate(slot, part, 0, 2, 0, 0, nullptr);
        EXPECT_EQ(StyleExtractTrack(slot, part, 0, nullptr), 0);
        int32_t number = part;
        StyleGetPartName(slot, &number, nullptr, 0);
        EXPECT_EQ(number, -1);
    }
    EXPECT_EQ(text(), before);
}

TEST_F(StyleEdits, LoadStylesIntoTheirSlots) {
    AddPart("Main A", 1);
    std::vector<uint8_t> file(size_t{uint32_t(StyleSavePrepare(0, "Test"))});
    EXPECT_EQ(StyleSaveGetBuffer(0, file.data(), int32_t(file.size()) - 1), 0);
    EXPECT_EQ(SmfIsDirty(100), 1);
    EXPECT_EQ(StyleSaveGetBuffer(0, file.data(), int32_t(file.size())), 1);
    EXPECT_EQ(SmfIsDirty(100), 0);

    SmfInit(0);
    CMidiSequence& song = *zephSeq->Edit(0);
    const int32_t event = song.Add({.status = PseudoEventStatus::Style}, "Test.sty"),
                  other = song.Add({.status = PseudoEventStatus::Style});
    const auto load = [&](int32_t slot, int32_t size, int32_t eventId = -1) {
        StyleLoad(&slot, file.data(), size, eventId < 0 ? -1 : 0, eventId, "Test.sty");
        return slot;
    };
    const int32_t whole = int32_t(file.size());
    StyleSaveUndo(0, "Step");
    const auto before = zephSeq->styles;
    for (const int32_t slot : {0, 1, 10, 49, 99, -2, -1}) EXPECT_EQ(load(slot, 40), -1);
    EXPECT_EQ(zephSeq->styles, before);
    EXPECT_EQ(UndoName(), "Step");
    for (const int32_t slot : {0, 1, 10, 49, 99}) EXPECT_EQ(load(slot, whole), slot);
    EXPECT_EQ(UndoName(), "");
    for (const int32_t slot : {2, 9, 50, 51, 98, 100, -3}) EXPECT_EQ(load(slot, whole), -1);
    EXPECT_EQ(load(-2, whole), 0);  // 1 was active
    LiveSetChord(0, 0, -1);
    EXPECT_EQ(load(-2, whole), 1);
    EXPECT_EQ(load(-2, whole), -2) << "a style waits for its bar";
    StopPlaying();
    while (IsPlaying()) Clock::SleepUntil(Clock::Now() + 1'000'000);

    StyleClear(10);
    EXPECT_EQ(load(-1, whole, event), 10);
    EXPECT_EQ(StyleAttach(10, 0, other), 1);
    EXPECT_EQ(song.Details(event).style.lock(), zephSeq->styles[10]);
    song.Remove(event);
    EXPECT_TRUE(zephSeq->styles[10]);
    song.Remove(other);
    EXPECT_FALSE(zephSeq->styles[10]);
    EXPECT_EQ(StyleAttach(10, 0, other), 0);
    for (int32_t slot = 10; slot < 49; ++slot) EXPECT_EQ(load(-1, whole), slot);
    EXPECT_EQ(load(-1, whole), -1);
}
