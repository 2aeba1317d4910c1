#include <QColorDialog>
#include <QFontDatabase>
#include <QPainter>
#include <QStandardPaths>
#include <limits>

#include "settings/SettingsTab.h"
#include "shared/files/Files.h"
#include "shared/program/Karaoke.h"
#include "shared/program/Program.h"
#include "shared/program/Settings.h"
#include "views/lyrics/PictureLoader.h"
#include "zephnumbers.h"

using namespace GlobalStuff;

namespace {

constexpr int32_t stopAfterEachSong = -1;  // in place of a delay

/// Qt lists a family once for each of its makers, as "Serif [maker]".
QStringList FontFamilies() {
    QStringList families;
    for (const QString& name : QFontDatabase::families()) families += name.section(" [", 0, 0);
    return families;
}

/// Has only the font in use until it is opened: listing a system's fonts can take long.
class FontPopUp final : public PopUpMenuZeph {
public:
    using PopUpMenuZeph::PopUpMenuZeph;

    void showPopup() override {
        if (count() == 1) {
            const QString present = currentText();
            QStringList families = FontFamilies() << present;
            families.removeDuplicates();
            families.sort(Qt::CaseInsensitive);
            SetRowsNoAction(families, static_cast<int>(families.indexOf(present)));
        }
        PopUpMenuZeph::showPopup();
    }
};

/// Shows a colour of the settings; a click lets the user choose another.
class Swatch final : public QPushButton {
public:
    Swatch(QColor& setting, QWidget* parent) : QPushButton(parent), setting_(setting) {
        On(*this, "Preferences.RectColor.MouseDown", [this] { Pick(); });
    }

protected:
    void paintEvent(QPaintEvent* /*event*/) override {
        QPainter painter(this);
        const int border = hasFocus() ? 2 : 1;
        painter.fillRect(rect(), Qt::black);
        painter.fillRect(rect().adjusted(border, border, -border, -border), setting_);
    }

private:
    void Pick() {
        const QColor chosen = QColorDialog::getColor(setting_, window(), "Choose a color");
        if (!chosen.isValid()) return;
        setting_ = chosen;
        update();
        DisplayKaraokeSettings();
    }

    QColor& setting_;
};

void LoadPicture() {
    const QString file = AskFileToOpen("Select a picture", FileTypes::PictureFiles,
                                       QStandardPaths::writableLocation(QStandardPaths::PicturesLocation));
    if (file.isEmpty()) return;
    if (!PictureLoader::CanRead(file)) return TellNotLoaded("picture", file, "It is damaged or not a picture.");
    KaraokePictureFileName = file;
    DisplayKaraokeSettings();
}

void RemovePicture() {
    KaraokePictureFileName.clear();
    DisplayKaraokeSettings();
}

/// All but the typed delay is in force at once.
class KaraokeTab final : public SettingsTab {
public:
    explicit KaraokeTab(QTabWidget& panel) : SettingsTab(panel, "Karaoke") {
        LayoutDisplay();
        LayoutPlaying();
        LayoutInserting();

        BindFont(popFontName, SaveFontName);
        BindSize(popFontSize, SaveFontSize, {16, 20, 24, 28, 36, 48, 60, 72, 84, 96, 112, 128, 144, 172, 200});
        Bind(chkUnicode, SaveUnicode);
        BindFont(popFontNameEditor, KaraokeFontNameEditor);
        BindSize(popFontSizeEditor, KaraokeFontSizeEditor, {8, 9, 10, 12, 14, 16, 18, 20});
        Bind(popOutlineThickness, KaraokeOutlineThickness, {"0", "1", "2"});
        Bind(popWallpaper, KaraokeWallpaper,
             {"none", "light rock", "blue", "paper", "beige", "music", "pearl", "marble", "metal"});
        Bind(chkSubtitles, SaveSubtitles);
        Bind(chkRightToLeft, SaveRightToLeft);
        Bind(chkPauseDrumloop, bPauseDrumloop);
        Bind(popLyricsType, KaraokeLyricsType, {"Lyrics (meta event type 5)", "Text (meta event type 1)"});
        Bind(popLinefeedType, KaraokeLinefeedType,
             {"Cariage return character (ascii 13)", "Slash (/) at beginning of line", "Slash (/) at end of line",
              "Backslash (\\) at beginning of line", "Backslash (\\) at end of line"});
        Bind(popNewVerse, KaraokeNewVerseType, {"None", "Backslash (\\)", "Slash (/)"});

        const auto store = [this] {
            SettingsTab::Apply();
            DisplayKaraokeSettings();
        };
        for (PopUpMenuZeph* popUp : findChildren<PopUpMenuZeph*>()) On(*popUp, "Preferences.Karaoke.Change", store);
        for (CCheckBox* box : {&chkUnicode, &chkSubtitles, &chkRightToLeft, &chkPauseDrumloop})
            On(*box, "Preferences.Karaoke.Action", store);
        On(btnLoadPicture, "SeqKaraoke.btnPicture.Action", LoadPicture);
        On(btnRemovePicture, "SeqKaraoke.btnPicture.Action", RemovePicture);
        On(chkStopInBetween, "Preferences.chkStopInBetween.Action", [this](bool stop) {
            KaraokeSongDelay = stop ? stopAfterEachSong : 0;
            ShowDelay();
        });
    }

    void Fill() override {
        SettingsTab::Fill();
        ShowDelay();
        update();  // the swatches
    }

    void Apply() override {
        if (!txtSongDelay.isHidden()) KaraokeSongDelay = txtSongDelay.Corrected(0, std::numeric_limits<int16_t>::max());
    }

private:
    void LayoutDisplay() {
        AddLabel(this, "Karaoke font:", {40, 44, 125, 20});
        Place(popFontName, {170, 44, 184, 20}, "Font name");
        Place(popFontSize, {366, 44, 58, 20}, "Font size");
        Place(chkUnicode, {444, 44, 100, 20});
        AddLabel(this, "Editor font:", {40, 78, 125, 20});
        Place(popFontNameEditor, {170, 78, 184, 20}, "Select a fixed width font like Courier");
        Place(popFontSizeEditor, {366, 78, 58, 20}, "Font size");
        AddLabel(this, "Lyrics color:", {40, 112, 125, 20});
        Place(RectColorLyrics, {170, 112, 28, 20});
        AddLabel(this, "Background color:", {230, 112, 130, 20}, Qt::AlignRight);
        Place(RectColorBackground, {366, 112, 28, 20},
              "Background color will not be visible when a wallpaper or picture is selected.");
        AddLabel(this, "Chords color:", {410, 112, 100, 20}, Qt::AlignRight);
        Place(RectColorChords, {516, 112, 28, 20});
        AddLabel(this, "Sung color:", {550, 112, 100, 20}, Qt::AlignRight);
        Place(RectColorSung, {656, 112, 28, 20});
        AddLabel(this, "Outline thickness:", {40, 146, 125, 20});
        Place(popOutlineThickness, {170, 146, 58, 20});
        AddLabel(this, "Wallpaper:", {260, 146, 100, 20}, Qt::AlignRight);
        Place(popWallpaper, {366, 146, 133, 20}, "Wallpaper will not be visible when a picture is selected.");
        Place(btnLoadPicture, {516, 146, 128, 20}, "Load a background picture");
        Place(btnRemovePicture, {656, 146, 128, 20}, "Remove the background picture");
        Place(chkSubtitles, {40, 184, 120, 20}, "Display only one line of lyrics at the bottom of the screen.");
        Place(chkRightToLeft, {170, 184, 180, 20});
    }

    void LayoutPlaying() {
        Place(chkPauseDrumloop, {366, 184, 200, 20});
        Place(chkStopInBetween, {590, 184, 190, 20}, "Stop at end of song and use play button to continue playlist");
        Place(lblSongDelay1, {40, 218, 220, 22});
        Place(txtSongDelay, {262, 218, 80, 22});
        Place(lblSongDelay2, {350, 218, 80, 22});
    }

    void LayoutInserting() {
        AddSeparator(254);
        AddLabel(this, "Inserted text type:", {40, 274, 128, 20});
        Place(popLyricsType, {170, 274, 260, 20},
              "Lyrics can be inserted in the MIDI file as lyrics (prefered) or text. Lyrics already present in the "
              "MIDI file remain unchanged.");
        AddLabel(this, "Inserted linefeed:", {40, 308, 128, 20});
        Place(popLinefeedType, {170, 308, 260, 20},
              "Linefeeds that are inserted in the MIDI file can be coded as a cariage return character (prefered) or a "
              "slash. Linefeeds that are already present in the MIDI file remain unchanged.");
        AddLabel(this, "Code for new verse:", {40, 342, 128, 20});
        Place(popNewVerse, {170, 342, 260, 20},
              "A slash or backslash can be used to divide the lyrics into versus, showing only one verse at a time.");
    }

    void BindFont(FontPopUp& popUp, QString& family) {
        Bind([&] { popUp.SetRowsNoAction({family.trimmed()}); }, [&] { family = popUp.currentText(); });
    }

    /// A size that is none of those offered gets a row of its own.
    void BindSize(PopUpMenuZeph& popUp, int32_t& size, const QList<int32_t>& offered) {
        const auto show = [&popUp, &size, offered] {
            QStringList rows;
            for (const int32_t one : offered) rows += QString::number(one);
            if (!offered.contains(size)) rows += QString::number(size);
            popUp.SetRowsNoAction(rows, static_cast<int>(rows.indexOf(QString::number(size))));
        };
        Bind(show, [&] { size = popUp.currentText().toInt(); });
    }

    void ShowDelay() {
        const bool hasPlaylist = ProductCode == EditionCode::Lumirel;
        const bool stops = KaraokeSongDelay == stopAfterEachSong;
        chkStopInBetween.setVisible(hasPlaylist);
        chkStopInBetween.SetValueNoAction(stops);
        txtSongDelay.ShowValue(KaraokeSongDelay);
        for (QWidget* control : std::initializer_list<QWidget*>{&lblSongDelay1, &txtSongDelay, &lblSongDelay2})
            control->setVisible(hasPlaylist && !stops);
    }

    FontPopUp popFontName{this};
    PopUpMenuZeph popFontSize{this};
    CCheckBox chkUnicode{"Unicode", this};
    FontPopUp popFontNameEditor{this};
    PopUpMenuZeph popFontSizeEditor{this};
    Swatch RectColorLyrics{KaraokeColorLyrics, this}, RectColorBackground{KaraokeColorBackground, this};
    Swatch RectColorChords{KaraokeColorChords, this}, RectColorSung{KaraokeColorSung, this};
    PopUpMenuZeph popOutlineThickness{this}, popWallpaper{this};
    PushButton btnLoadPicture{"Load Picture", this}, btnRemovePicture{"Remove picture", this};
    CCheckBox chkSubtitles{"Subtitles", this}, chkRightToLeft{"Right to left (Arabic)", this};
    CCheckBox chkPauseDrumloop{"Play drums while paused", this}, chkStopInBetween{"Stop at end of song", this};
    QLabel lblSongDelay1{"Delay between songs in playlist:", this};
    NumberField txtSongDelay{this};
    QLabel lblSongDelay2{"seconds", this};
    PopUpMenuZeph popLyricsType{this}, popLinefeedType{this}, popNewVerse{this};
};

}  // namespace

SettingsTab* AddKaraokeTab(QTabWidget& panel) { return new KaraokeTab(panel); }
