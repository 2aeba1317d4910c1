#include "shared/program/Settings.h"

#include <QFileInfo>
#include <limits>
#include <optional>
#include <variant>
#include <vector>

#include "platform/Guarded.h"
#include "platform/Look.h"
#include "shared/engine/Engine.h"
#include "shared/files/Files.h"
#include "shared/files/Paths.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/Keyboard.h"
#include "shared/music/Texts.h"
#include "shared/program/Karaoke.h"
#include "shared/program/MainWindows.h"
#include "shared/program/Program.h"

using namespace GlobalStuff;

namespace {

// The program's own settings in the configuration: a list of numbers of 16 bits and one of texts, in which only the
// order tells what is what. So the order below never changes, and new ones go to the end. A list of an older program
// ends early. What is missing or impossible gets the default named here, or stays as it is.

struct Number {
    int32_t& Property;
    int32_t Lowest = std::numeric_limits<int16_t>::min();
    int32_t Highest = std::numeric_limits<int16_t>::max();
    std::optional<int32_t> Default = {};
};

struct Flag {
    bool& Property;
};

struct Colour {
    QColor& Property;
};

/// Only looked for when the number ahead of it is there.
struct Text {
    QString& Property;
    std::optional<QString> Default = {};
};

using Setting = std::variant<Number, Flag, Colour, Text>;

std::vector<Setting> Settings() {
    std::vector<Setting> settings = {
        Number{PianoChannel, 0, 15, 0},
        Number{PianoVelocity, 1, 127, 100},
        Number{ChordChannel, 0, 15, 2},
        Number{ChordVelocity, 1, 127, 50},
    };
    const auto add = [&settings](std::initializer_list<Setting> more) {
        for (const Setting& setting : more) settings.push_back(setting);
    };

    for (CKeyChord& chord : KeyChord)
        for (int32_t& key : chord.Key) add({Number{key, -1, 87, -1}});

    int32_t* const places[] = {&SequencerTop,
                               &SequencerLeft,
                               &SequencerWidth,
                               &SequencerHeight,
                               &SeqArrangerTop,
                               &SeqArrangerLeft,
                               &SeqArrangerWidth,
                               &SeqArrangerHeight,
                               &seqEventListTop,
                               &seqEventListLeft,
                               &seqEventListWidth,
                               &seqEventListHeight,
                               &seqRollTop,
                               &seqRollLeft,
                               &seqRollWidth,
                               &seqRollHeight,
                               &seqStaffTop,
                               &seqStaffLeft,
                               &seqStaffWidth,
                               &seqStaffHeight,
                               &SeqKaraokeTop,
                               &SeqKaraokeLeft,
                               &SeqKaraokeWidth,
                               &SeqKaraokeHeight,
                               &LiveTop,
                               &LiveLeft,
                               &LiveWidth,
                               &LiveHeight,
                               &MultivoiceDefinitionTop,
                               &MultivoiceDefinitionLeft,
                               &MultivoiceDefinitionWidth,
                               &MultivoiceDefinitionHeight};
    for (int32_t* place : places) add({Number{*place}});

    add({
        Number{SaveFontSize, 1},
        Text{SaveFontName},
        Text{KaraokePictureFileName},
        Number{KaraokeMode, 0, 4},
        Number{KaraokeOutlineThickness, 0, 2},
        Text{InitialPlaylist},
        Flag{bRemoteEnabled},
        Flag{bPauseDrumloop},
        Flag{SaveRightToLeft},
        Colour{KaraokeColorLyrics},
        Colour{KaraokeColorChords},
        Colour{KaraokeColorSung},
        Number{KaraokeSongDelay, -1},
        Number{KaraokeLyricsType, 0, 1},
        Number{KaraokeLinefeedType, 0, 4},
        Number{KaraokeNewVerseType, 0, 2},
        Flag{SaveUnicode},
        Number{KaraokeWallpaper, 0, 8},
        Flag{SaveSubtitles},
        Colour{KaraokeColorBackground},
        Number{KaraokeFontSizeEditor, 1, std::numeric_limits<int16_t>::max(), 14},
        Text{KaraokeFontNameEditor, "Courier New"},
        Number{AsioSelected, 0, std::numeric_limits<int16_t>::max(), 0},
    });
    for (size_t slot = 0; slot < VstFile.size(); ++slot) add({Text{VstFile[slot], ""}, Text{VstName[slot], ""}});
    add({
        Number{BufSize, 0, std::numeric_limits<int16_t>::max(), 50},
        Flag{bDirectTouch},
        Flag{bStyleList},
    });
    return settings;
}

bool Allows(const Number& number, int32_t value) { return value >= number.Lowest && value <= number.Highest; }

void Write(const Number& number) {
    const bool possible = Allows(number, number.Property);
    Engine(SetCfgValue)(possible ? number.Property : number.Default.value_or(number.Property));
}
void Write(const Flag& flag) { Engine(SetCfgValue)(flag.Property); }
void Write(const Colour& colour) {
    for (const int part : {colour.Property.red(), colour.Property.green(), colour.Property.blue()})
        Engine(SetCfgValue)(part);
}
void Write(const Text& text) { Engine(SetCfgString)(text.Property.toUtf8().constData()); }

class Reader {
public:
    void Read(const Number& number) {
        const std::optional<int32_t> value = NextNumber();
        if (value && Allows(number, *value))
            number.Property = *value;
        else if (number.Default)
            number.Property = *number.Default;
    }

    void Read(const Flag& flag) {
        if (const std::optional<int32_t> value = NextNumber()) flag.Property = value == 1;
    }

    void Read(const Colour& colour) {
        const std::optional<int32_t> red = NextNumber();
        const std::optional<int32_t> green = NextNumber();
        const std::optional<int32_t> blue = NextNumber();
        const QColor value(red.value_or(-1), green.value_or(-1), blue.value_or(-1));
        if (value.isValid()) colour.Property = value;
    }

    void Read(const Text& text) {
        if (const std::optional<QString> value = NextText())
            text.Property = *value;
        else if (text.Default)
            text.Property = *text.Default;
    }

private:
    std::optional<int32_t> NextNumber() {
        int32_t value = 0;
        Engine(GetCfgValue)(&number_, &value);
        return number_ < 0 ? std::nullopt : std::optional(value);
    }

    std::optional<QString> NextText() {
        if (number_ < 0) return std::nullopt;
        int32_t next = -1;
        const QByteArray text = TextOf([&](char* buffer, int32_t size) {
            next = text_;
            return Engine(GetCfgString)(&next, buffer, size);
        });
        text_ = next;
        return next < 0 ? std::nullopt : std::optional<QString>(text);
    }

    int32_t number_ = 0;  // where the two lists are read next, -1 behind their end
    int32_t text_ = 0;
};

void ReadSettings() {
    Reader reader;
    for (const Setting& setting : Settings()) std::visit([&reader](const auto& one) { reader.Read(one); }, setting);

    Unicode = SaveUnicode;
    if (ProductCode == EditionCode::Corvane) KaraokeMode = LyricsMode::ChordsAndLyrics;
    if (ProductCode != EditionCode::Tavrolo) bDirectTouch = bStyleList = false;
}

void LoadLastStyle(const QString& file) {
    if (ProductCode != EditionCode::Tavrolo || file.isEmpty()) return;
    const QString found = FindStyle(file);
    if (found.isEmpty() && !QFileInfo::exists(file)) InitialStyleFolder.clear();
    if (!found.isEmpty() && found != file) InitialStyleFolder = FolderPath(found);
    UseStyle(found.isEmpty() ? file : found, 0);
}

bool Save(const QString& file, const QString& styleFolder, const QString& midiFolder, const QString& style,
          bool asDelivered) {
    bool saved = false;
    Guarded("Global.SaveConfiguration", [&] {
        Engine(ConfigSaveInit)();
        for (const Setting& setting : Settings()) std::visit([](const auto& one) { Write(one); }, setting);
        QByteArray data(Engine(ConfigSavePrepare)(CurrentWindow, styleFolder.toUtf8(), nullptr, 0, midiFolder.toUtf8(),
                                                  nullptr, 0, style.toUtf8(), nullptr, 0, asDelivered),
                        '\0');
        if (data.isEmpty()) return TellNotSaved("configuration", file, "It could not be built.");
        Engine(GetBuffer)(RoomIn(data), static_cast<int32_t>(data.size()));
        saved = WriteFile("configuration", file, data);
    });
    return saved;
}

using Path = std::array<char, 4096>;  // the longest that the system takes

}  // namespace

void GlobalStuff::ReadPreferences() {
    Guarded("Global.ReadPreferences", [] {
        Engine(GetPrefAdvanced)(&ctrlDefault1, &ctrlDefault7, &ctrlDefault10, &ctrlDefault91, &ctrlDefault93,
                                &styleLoudnessCorrection, &styleLoudnessVolume, &styleLoudnessVelocity, &xfChords,
                                &harmonyPerc, &midiFileType, &midiFileSubType);
        Engine(GetPrefLiveControl)(nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, &LiveUItype,
                                   &LiveUIChannel, &LiveUIActivation, &LiveUIbuttons, nullptr);
    });
}

bool GlobalStuff::LoadConfiguration(const QString& file) {
    bool loaded = false;
    Guarded("Global.LoadConfiguration", [&] {
        const std::optional<QByteArray> data = ReadFile("configuration", file);
        if (!data) return;
        const int32_t edition = Engine(ConfigGetEdition)(BytesOf(*data), static_cast<int32_t>(data->size()));
        if (edition != 0 && edition != ProductCode)
            return TellNotLoaded("configuration", file, "It belongs to another edition of this program.");
        Path styleFolder{}, midiFolder{}, style{};
        int32_t isDefault = 0;
        ShowWaitPointer(true);  // until the MIDI devices are open
        const bool good = Engine(ConfigLoad)(
            BytesOf(*data), static_cast<int32_t>(data->size()), &CurrentWindow, styleFolder.data(), styleFolder.size(),
            nullptr, nullptr, midiFolder.data(), midiFolder.size(), nullptr, nullptr, style.data(), style.size(),
            nullptr, nullptr, fDocuments.toUtf8().constData(), &isDefault);
        ShowWaitPointer(false);
        if (!good) return TellNotLoaded("configuration", file, "It is damaged or not a configuration of this program.");
        loaded = true;
        InitialStyleFolder = styleFolder.data();
        const QString delivered = fDocuments + (ProductCode == EditionCode::Corvane ? "Songs/" : "MIDI files/");
        InitialMidiFolder = isDefault == 1 && QFileInfo(delivered).isDir() ? delivered : midiFolder.data();
        ReadSettings();
        ReadPreferences();
        LoadLastStyle(style.data());
    });
    return loaded;
}

bool GlobalStuff::SaveConfiguration(const QString& file) {
    const QString& style = OpenedStyleFile.isEmpty() ? PrevStyleFile : OpenedStyleFile;
    return Save(file, InitialStyleFolder, InitialMidiFolder, style, false);
}

bool GlobalStuff::SaveDefaultConfiguration(const QString& file, const QString& style) {
    return Save(file, "-", "-", style, true);  // the engine puts in the folders of whoever loads it
}
