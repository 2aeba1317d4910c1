#include <gtest/gtest.h>

#include <QStringList>
#include <random>
#include <string>

#include "song/sheet/FreeSheet.h"
#include "song/sheet/SheetEvents.h"
#include "song/sheet/SheetImport.h"
#include "song/sheet/Transposition.h"

namespace {

using Kind = SheetEvent::Kind;

std::string Listed(const QString& sheet, Kind kind) {
    QStringList list;
    for (const SheetEvent& event : EventsOfSheet(sheet, 4, 480)) {
        const QString what = kind == Kind::Position ? QString("%1+%2").arg(event.start).arg(event.length) : event.text;
        if (event.kind == kind) list << QString::number(event.ticks) + ":" + what;
    }
    return list.join(";").toStdString();
}

}  // namespace

TEST(Sheet, GivesChordsPartsAndDirectivesTheirTimes) {
    const QString sheet = "Title\r.{i} C | F, G |\r.{b*d5*T3} Am, ,Dm | G\r.|{f}C,D,E,F,G";
    EXPECT_EQ(Listed(sheet, Kind::Chord), "0:C;1920:F;2400:G;3840:Am;4800:Dm;5760:G;7680:C;8160:D;8640:E;9120:F");
    EXPECT_EQ(Listed(sheet, Kind::Part), "0:Intro A;1920:Main A;3840:Main B;7680:Fill In BB");
    EXPECT_EQ(Listed(sheet, Kind::Directive), "3840:d;3840:T3");
}

TEST(Sheet, PutsWordsAndPositionsUnderTheirBars) {
    const QString sheet = ".C   |G,D  |\rHello world my friend\r";
    EXPECT_EQ(Listed(sheet, Kind::Position), "0:1+4;1920:5+2;2400:7+4;3840:11+2");
    EXPECT_EQ(Listed(sheet + ".C  |\r and\r.F  |\r so", Kind::Lyric),
              "1:Hello ;1920:world ;3840:my friend ;3841:and ;5760:/so ");
}

TEST(Sheet, TransposesOnlyRootsAndBassNotes) {
    EXPECT_EQ(TransposedStructured(".{a}C/G am|Cb,B9 none\rA cab", 1), ".{a}C#/Ab Bbm|C,C9 none\rA cab");
    EXPECT_EQ(TransposedUnstructured("A Day\rAm7 D/F#\rA boy", 1), "A Day\rBbm7 Eb/G\rA boy");
    const QString sheet = ".{i}Csus2 |F#m7b5/A,Bb13|\r A bad day\r";
    QString moved = sheet;
    for (int step = 0; step < 12; ++step) moved = TransposedStructured(moved, -1);
    EXPECT_EQ(moved, sheet);
}

TEST(Sheet, AFreeOneSteppedThroughBecomesStructured) {
    QString sheet = "C      G       Am\rA boy\rF";
    BarAndBeat previous;
    qsizetype from = 0;
    for (const BarAndBeat now : {BarAndBeat{0, 0}, {0, 2}, {1, 0}, {3, 1}}) {
        const auto found = NextChord(sheet, from);
        ASSERT_TRUE(found);
        const SheetWord chord = InsertTiming(sheet, *found, previous, now);
        from = chord.start + chord.length;
        previous = now;
    }
    EXPECT_FALSE(NextChord(sheet, from));
    EXPECT_EQ(sheet, ".C   ,,G      |Am\rA boy\r.||,F");
    EXPECT_EQ(Listed(sheet, Kind::Chord), "0:C;960:G;1920:Am;6240:F");
}

TEST(Sheet, MayBeAnyText) {
    const QString letters = QString::fromUtf8("..\r\r\n||,,  {}*/#bACdt3é🎵");
    std::mt19937 random(1);
    for (int round = 0; round < 3000; ++round) {
        QString sheet;
        for (auto left = random() % 60; left > 0; --left)
            sheet += letters[qsizetype(random() % size_t(letters.size()))];
        for (const SheetEvent& event : EventsOfSheet(sheet, 4, 480))
            ASSERT_LE(event.start + event.length, sheet.size() + 1);
        ASSERT_EQ(TransposedStructured(sheet, 1).count(u'|'), sheet.count(u'|'));
        ASSERT_EQ(TransposedUnstructured(sheet, 1).count(u' '), sheet.count(u' '));
    }
    EXPECT_EQ(Listed("." + QString(60000, u'|') + "C", Kind::Chord), "115200000:C");
}

TEST(Sheet, IsMadeOfSyllablesAndChords) {
    EXPECT_EQ(Extract({{"Hel", "C "}, {"", "G "}, {"lo ", "Am ", 1}}), ".{a}C G  Am \r    Hel--lo \r.\r \r");
    std::vector<ImportItem> items{{"Sun", "G "},           {"shine ", "", 0, {0, 1}}, {"on ", "Am ", 0, {0, 2}},
                                  {"the ", "", 1, {1, 0}}, {"wa", "D ", 0, {2, 0}},   {"", "G ", 0, {4, 1}}};
    BarsAndBeats(items);
    EXPECT_EQ(Listed(Extract(items), Kind::Chord), "0:G;960:Am;3840:D;8160:G");
}
