#pragma once

#include <QPixmap>
#include <string_view>

class QPainter;

/// One of the program's pictures, by its name: Picture("knob").Draw(painter, cell). A name that does not exist does not
/// compile.
class Picture {
public:
    consteval Picture(const char* name) : number_(Find(name)) {}

    /// Its own size in a form.
    QSize Size() const;

    /// Stretched over the place, at the full resolution of the screen or printer.
    void Draw(QPainter& painter, const QRect& place) const;

    /// Repeated at its own size until the area is covered.
    void Tile(QPainter& painter, const QRect& area) const;

    /// Scaled to a size in device pixels. That is done once for each size and kept.
    QPixmap Scaled(QSize pixels) const;

private:
    static constexpr std::string_view names[] = {
        // Tiles: behind the keys of the live window, and behind the lyrics
        "darkgrey", "lrock003", "lblue0077553563", "paper002", "beige051", "music002", "pearl", "marb035",
        "LichtMetaal",
        // Cells of the channel strips
        "muteNo", "muteYes", "knob", "knobActive",
        // Spin wheel: at rest, under the pointer, pressed
        "updownarrow", "updownarrowUp", "updownarrowDown", "updownarrowUpPressed", "updownarrowDownPressed",
        // Keys of the live window
        "key", "keyblack", "keygrey",
        // Logos of the editions
        "tavrolo", "mirandol", "lumirel", "crv1",
        // Note lengths, whole to thirty-second: plain, with a dot, with two dots
        "nootheel", "noothalf", "nootkwart", "noot8ste", "noot16de", "noot32de", "nootheelpunt", "noothalfpunt",
        "nootkwartpunt", "noot8stepunt", "noot16depunt", "noot32depunt", "nootheelpuntpunt", "noothalfpuntpunt",
        "nootkwartpuntpunt", "noot8stepuntpunt", "noot16depuntpunt", "noot32depuntpunt",
        // Staff: clefs; rests, note heads, accidentals and flags, each with its red twin; accidentals of a new note
        "clef22x50", "clefbass22x28", "rustkwart8x21", "rustkwart8x21red", "rust8ste10x14", "rust8ste10x14red",
        "rust16de13x20", "rust16de13x20red", "rust32de16x27", "rust32de16x27red", "nootheel12x9", "nootheel12x9red",
        "noothalflinks11x9", "noothalflinks11x9red", "noothalfrechts11x9", "noothalfrechts11x9red",
        "nootkwartlinks11x9", "nootkwartlinks11x9red", "nootkwartrechts11x9", "nootkwartrechts11x9red", "sharp6x13",
        "sharp6x13red", "flat5x12", "flat5x12red", "natural4x15", "natural4x15red", "flagstickup6x11",
        "flagstickup6x11red", "flagsstickup6x18", "flagsstickup6x18red", "flagsstickup6x25", "flagsstickup6x25red",
        "flagstickdown6x11", "flagstickdown6x11red", "flagsstickdown6x18", "flagsstickdown6x18red",
        "flagsstickdown6x25", "flagsstickdown6x25red", "sharpgray8x15", "sharpbrown8x15", "flatgray7x14",
        "flatbrown7x14"};
    static constexpr int tiles = 9;  // drawn at their own size, all others four times as large

    static consteval int Find(std::string_view name) {
        int number = 0;
        while (names[number] != name) ++number;  // running past the end is no constant, and an error
        return number;
    }

    const QImage& Image() const;

    int number_;
};
