// Draws short pieces as the staff window shows them, to look at: staff-pictures FOLDER

#include <QDir>
#include <QGuiApplication>
#include <QImage>
#include <QPainter>

#include "platform/Look.h"
#include "sequencer/staff/StaffSigns.h"
#include "shared/engine/Engine.h"
#include "shell/App.h"

namespace {

struct Voice {
    int32_t channel;    // from 1
    const char* notes;  // "C5+E5:4" a chord of four sixteenths, "-:2" a rest
};

struct Piece {
    const char* name;
    int32_t numerator, denominator;
    std::vector<Voice> voices;
    const char* chords = "";  // "Am:16", the same way
    const char* lyrics = "";
    int32_t grid = 16, resolution = 16;
    int32_t channel = -1;  // shown alone, from 0
};

const Piece pieces[] = {
    {.name = "01 waltz",
     .numerator = 3,
     .denominator = 4,
     .voices = {{1,
                 "G5:6 A5:2 G5:2 F5:2 E5:4 C5:4 C5:4 D5:4 G4:4 G4:4 E5:4 C5:4 C5:4 "
                 "G5:6 A5:2 G5:2 F5:2 E5:4 C5:4 C5:4 D5:4 G4:4 G4:4 C5:12"},
                {1,
                 "C3:4 E4+G4:4 E4+G4:4 C3:4 E4+G4:4 E4+G4:4 G2:4 F4+G4:4 F4+G4:4 C3:4 E4+G4:4 E4+G4:4 "
                 "C3:4 E4+G4:4 E4+G4:4 C3:4 E4+G4:4 E4+G4:4 G2:4 F4+G4:4 F4+G4:4 C3:4 E4+G4:4 C3:4"}},
     .chords = "C:24 G7:12 C:36 G7:12 C:12",
     .lyrics = "Oh:6 du:2 lie-:2 ber:2 Au-:4 gus-:4 tin,:4 Au-:4 gus-:4 tin,:4 Au-:4 gus-:4 tin,:4"},
    {.name = "02 syncopated bass",
     .numerator = 4,
     .denominator = 4,
     .voices = {{2,
                 "E3:2 -:1 E3:1 G3:2 A3:4 B3:2 D4:2 B3:2 -:2 A3:2 -:2 G3:4 E3:2 F#3:2 G3:2 "
                 "A2:3 A2:3 E3:2 G3:4 F#3:2 E3:6 D3:4 B2:4 E3:16"}}},
    {.name = "03 triplets",
     .numerator = 4,
     .denominator = 4,
     .voices = {{1,
                 "D5:4/3 E5:4/3 F5:4/3 G5:4 A5:4/3 G5:4/3 F5:4/3 E5:4 D5:8/3 F5:8/3 A5:8/3 D6:8 "
                 "-:4/3 C6:4/3 A5:4/3 G5:8/3 F5:4/3 E5:4/3 E5:4/3 -:4/3 D5:2 E5:2 "
                 "A4:4/3 C5:4/3 E5:4/3 D5:4 D5:8"}}},
    {.name = "04 chorale",
     .numerator = 4,
     .denominator = 4,
     .voices = {{1,
                 "B4+D5+G5:4 B4+D5+G5:4 A4+D5+F#5:4 G4+B4+E5:4 F#4+B4+D5:4 B4+D5+G5:4 C5+E5+A5:4 D5+G5+B5:8 "
                 "D5+G5+B5:4 D5+G5+B5:4 D5+F#5+B5:4 C5+E5+A5:4 B4+D5+G5:4 C5+E5+C6:4 B4+D#5+B5:4 C5+E5+A5:8"},
                {1,
                 "G3+D4:4 G3+D4:4 D3+D4:4 E3+B3:4 B2+F#3:4 G3+D4:4 A3+C4:4 G3+B3:8 "
                 "G3+B3:4 G3+B3:4 B2+F#3:4 C3+G3:4 G3+D4:4 A2+E4:4 B2+F#4:4 A2+E4:8"}}},
    {.name = "05 drum groove",
     .numerator = 4,
     .denominator = 4,
     .voices = {{10,
                 "C3+F#3:2 F#3:2 D3+F#3:2 F#3:1 C3:1 C3+F#3:2 C3+F#3:2 D3+F#3:2 Bb3:2 "
                 "C3+F#3:2 F#3:2 D3+F#3:2 F#3:1 C3:1 C3+F#3:2 F#3:2 D3:1 D3:1 B3:1 A3:1 C#4+C3:16"}}},
    {.name = "06 ties",
     .numerator = 4,
     .denominator = 4,
     .voices = {{1, "E5:2 G5:4 A5:4 B5:10 A5:4 G5:4 E5:6 F#5:14 D5+G5+B5:10 D6:2 C#6:4 A5:12 E5:4 G5:22 -:2"}}},
    {.name = "07 six eight",
     .numerator = 6,
     .denominator = 8,
     .voices = {{1,
                 "-:10 E5:2 G5:4 A5:2 B5:3 C#6:1 B5:2 A5:4 F#5:2 D5:3 E5:1 F#5:2 G5:4 E5:2 E5:3 D#5:1 E5:2 "
                 "F#5:4 D#5:2 B4:4 E5:2 G5:6 B5:4 D6:2 D6:2 C#6:2 B5:2 A5:6 E5:12"}},
     .chords = "-:12 Em:12 D:12 Em:12 B7:12",
     .lyrics = "-:10 A-:2 las,:4 my:2 love,:3 -:1 you:2 do:4 me:2 wrong:3"},
    {.name = "08 pickup",
     .numerator = 4,
     .denominator = 4,
     .voices = {{1,
                 "-:12 C5:4 F5:6 F5:2 F5:4 A5:4 G5:6 F5:2 G5:4 A5:4 F5:6 F5:2 A5:4 C6:4 D6:12 D6:4 "
                 "C6:6 A5:2 A5:4 F5:4 G5:6 F5:2 G5:4 A5:4 F5:6 D5:2 D5:4 C5:4 F5:12"}},
     .chords = "-:16 F:16 C7:16 F:16 Bb:16 F:16 C7:16 Bb:8 C7:8 F:16",
     .lyrics =
         "-:12 Should:4 auld:6 ac-:2 quaint-:4 ance:4 be:6 for-:2 got,:4 and:4 nev-:6 er:2 brought:4 to:4 mind?:12"},
    {.name = "09 dense chords",
     .numerator = 4,
     .denominator = 4,
     .voices = {{1,
                 "C5+E5+G5+B5+D6:4 Eb5+G5+Bb5+C6:4 F5+G#5+A5+C6+E6:4 G4+A4+B4+C5:4 "
                 "D5+Eb5+F#5+G5+Bb5:8 C#5+D5+E5+F5:8 B4+C5+C#5+D5:16 Ab5+Bb5+B5+C6+D6:2 G5+A5+B5+C6:2 "
                 "F5+G5+A5+Bb5:6 E5+F5+G5+A5:6"},
                {2,
                 "C3+G3+E4:4 C3+Bb3:4 F2+C3+A3:4 G2+D3:4 D3+A3:8 A2+G3+C#4:8 G2+D3+F3+B3:16 "
                 "F2+C3:2 G2+D3:2 Bb2+F3:6 C3+G3+Bb3:6"}}},
    {.name = "10 empty channel", .numerator = 4, .denominator = 4, .voices = {}, .channel = 4},
};

/// Walks over "WHAT:LENGTH" entries; lengths are in sixteenths and may be thirds.
template <class Body>
void ForEach(const char* text, Body body) {
    double sixteenths = 0;
    for (const QString& entry : QString::fromLatin1(text).split(' ', Qt::SkipEmptyParts)) {
        const QStringList parts = entry.split(':'), length = parts[1].split('/');
        const double end = sixteenths + length[0].toDouble() / (length.size() > 1 ? length[1].toDouble() : 1);
        if (parts[0] != "-") body(parts[0], qRound(sixteenths * 120), qRound(end * 120));
        sixteenths = end;
    }
}

void Write(const Piece& piece) {
    Engine(SmfInit)(0);
    Engine(SmfSetTimesig)(0, piece.numerator, piece.denominator, 480);
    for (const Voice& voice : piece.voices)
        ForEach(voice.notes, [&](const QString& keys, int start, int end) {
            for (const QString& key : keys.split('+')) {
                int32_t note = Engine(SmfInsertEvent)(0, 0, 1, voice.channel, 0);
                Engine(SmfSetEventValue1)(0, note, key.toLatin1());
                Engine(SmfSetEventTicks)(0, &note, ("1:1:" + QByteArray::number(start)));
                Engine(SmfSetEventLength)(0, note, ("0:" + QByteArray::number(end - start)));
            }
        });
    ForEach(piece.lyrics, [](const QString& text, int start, int) {
        Engine(SmfAddEventNoPointer)(0, start, 5, 0, 0, 0, text.toUtf8());
    });
    ForEach(piece.chords, [](const QString& text, int start, int) {
        int32_t root, type, bass;
        Engine(ChordTextToNumbers)(text.toLatin1(), &root, &type, &bass);
        Engine(SmfAddEventNoPointer)(0, start, -2, root, type, bass, "");
    });
}

QImage Picture(const Piece& piece, int scale) {
    constexpr int width = 1000, height = 560, sharpness = 2;
    QImage image(width * sharpness, height * sharpness, QImage::Format_RGB32);
    image.setDevicePixelRatio(sharpness);
    image.fill(Qt::white);
    MeasureStaffTexts(scale);
    int32_t bar = 1, row = 0, rows = 0;
    Engine(StaffCreate)(0, piece.channel, 0, &bar, width, height, piece.grid, piece.resolution, scale, &row, &rows);
    QPainter painter(&image);
    DrawStaffPage(painter, scale);
    return image;
}

}  // namespace

int main(int argumentCount, char** arguments) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    App app(argumentCount, arguments);
    const QDir folder(argumentCount > 1 ? arguments[1] : ".");
    const int scale = argumentCount > 2 ? atoi(arguments[2]) : 8;
    Engine(ObjectsInit)(EditionCode::Tavrolo);
    for (const Piece& piece : pieces) {
        Write(piece);
        Picture(piece, scale).save(folder.filePath(piece.name + QString(".png")));
    }
    Engine(ObjectsClose)();
}
