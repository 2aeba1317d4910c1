#include <QFileInfo>
#include <QPainter>
#include <QScopeGuard>
#include <set>

#include "live/dialogs/KeyDialog.h"
#include "live/dialogs/KeyDialogs.h"
#include "live/keys/FittedText.h"
#include "live/keys/Preset.h"
#include "platform/Canvas.h"
#include "platform/Forms.h"
#include "platform/Guarded.h"
#include "platform/Look.h"
#include "platform/Messages.h"
#include "platform/NumberField.h"
#include "platform/Picture.h"
#include "shared/engine/Engine.h"
#include "shared/files/FileDialogs.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/files/Unsaved.h"
#include "shared/music/Instruments.h"
#include "shared/play/Transport.h"

using namespace GlobalStuff;

namespace {

constexpr int32_t leftAlone = 1000;             // a setting that the preset leaves alone is kept less this
constexpr int32_t largest = leftAlone / 2 - 1;  // so that the two can be told apart

enum class Values { Numbers, Voices, Notes, SplitNotes };

/// The settings stand in three columns: where their boxes and values begin, and how wide a list is.
constexpr struct { int box, value, listWidth; } columns[] = {{20, 103, 145}, {260, 428, 0}, {536, 675, 104}};

struct Spot {
    int column, row;

    QRect Box() const { return {columns[column].box, Top(), columns[column].value - columns[column].box, 22}; }
    QRect List() const { return {columns[column].value, Top(), columns[column].listWidth, 22}; }
    QRect Number() const { return {columns[column].value, Top(), 44, 22}; }
    QRect Mute() const { return {Number().right() + 8, Top(), 53, 22}; }
    int Top() const { return 101 + 33 * row; }
};

/// A setting that a preset may bring: its box, its value, and the mute that some volumes have.
struct Setting {
    int32_t CPreset::*value;
    const char* name;  // of its controls, behind "chk", "txt" or "Pop"
    const char* caption;
    Spot spot;
    Values values = Values::Numbers;
    int32_t CPreset::*mute = nullptr;
};

const Setting settings[] = {
    {&CPreset::Voice1, "Voice1", "Voice 1:", {0, 1}, Values::Voices},
    {&CPreset::Voice2, "Voice2", "Voice 2:", {0, 2}, Values::Voices},
    {&CPreset::Voice3, "Voice3", "Voice 3:", {0, 3}, Values::Voices},
    {&CPreset::Voice4, "Voice4", "Voice 4:", {0, 4}, Values::Voices},
    {&CPreset::Tempo, "Tempo", "Tempo:", {1, 0}},
    {&CPreset::Transposition, "Transposition", "Transposition:", {1, 1}},
    {&CPreset::RightVolume, "RightVolume", "Right hand volume:", {1, 2}},
    {&CPreset::LeftVolume, "LeftVolume", "Left hand volume:", {1, 3}, {}, &CPreset::LeftMute},
    {&CPreset::AccompVolume, "AccompVolume", "Accompaniment volume:", {1, 4}},
    {&CPreset::HighestChordKey, "HighestChordKey", "Highest chord key:", {2, 0}, Values::Notes},
    {&CPreset::KeyboardSplit, "KeyboardSplit", "Keyboard split:", {2, 1}, Values::SplitNotes},
    {&CPreset::DrumsVolume, "DrumsVolume", "Drums volume:", {2, 4}, {}, &CPreset::DrumsMute},
    {&CPreset::BassVolume, "BassVolume", "Bass volume:", {2, 5}, {}, &CPreset::BassMute},
    {&CPreset::OtherVolume, "OtherVolume", "Other volume:", {2, 6}, {}, &CPreset::OtherMute},
};

constexpr char chordKeyHelp[] =
    "Specifies the split between left hand chord area and right hand melody area of the MIDI keyboard controller "
    "connected to the MIDI In port. Be aware that the numbering of the notes may be not the same as the ones printed "
    "on your keyboard. The C0 listed here is the MIDI Note with databyte1 = 0. If your 61 keys keyboard lists a C0 as "
    "lowest key then this corresponds with the C2 in this software.";
constexpr char splitHelp[] =
    "Specifies an optional range of the keyboard for a second melody instrument. It uses the same instrument as the "
    "bass channel, which is defined in the multivoice. If none, there is no range of the keyboard assigned to this. "
    "If the value is lower than the highest chordkey then the split area is to the left of the chord area. If the "
    "value is higher than the highest chordkey then the split area is to the right of the melody area.";

/// What the box of a setting does.
QString BoxHelp(const QString& caption) {
    const QString name = caption.chopped(1).toLower();
    const bool isVolume = name.endsWith("volume");
    const QString brought = isVolume ? '"' + name + "\" " : name;
    const QString left = isVolume || name.startsWith("voice") ? brought : "the " + name;
    return "If checked, the specified " + brought + " will be selected when the preset is activated, otherwise " +
           left + " will stay unchanged.";
}

/// The key's label as in the live window, but for the largest keys.
class KeyPreview final : public Canvas {
public:
    KeyPreview(const CShape& shape, QWidget* parent) : Canvas(parent) {
        setFont(TextFont("Arial", shape.TextSize, true));
        resize(shape.ActionRoom().size().boundedTo({178, 48}));
    }

    void SetText(const QString& text) {
        text_ = FittedText(text, font(), size());
        Refresh();
    }

protected:
    void Draw(QPainter& painter) override {
        Picture("key").Draw(painter, rect());
        painter.setPen(QColor(0x99, 0x00, 0x66));
        text_.Draw(painter, rect());
    }

private:
    FittedText text_;
};

/// A key brings a style or song, and settings of the band.
class PresetDefinition final : public KeyDialog {
public:
    PresetDefinition(KeyAction& key, Live& live)
        : KeyDialog("Preset", {800, 418}, key, live), LabelKey(live.ShapeOf(key.SelectedKey), this) {
        AddLabel(this, "Label:", {20, 14, 70, 20});
        Place(Label, {102, 14, 160, 22});
        Place(LabelKey, {{274, 9}, LabelKey.size()});
        On(Label, &QLineEdit::textChanged, "PresetDefinition.Label.TextChange",
           [this] { LabelKey.SetText(Label.text()); });
        AddLabel(this, "Description:", {460, 9, 79, 20});
        Place(Description1, {460, 36, 319, 53}, "Optional description for this preset.");
        Description1.setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);

        PopFileType.addItems({"Style", "MIDI file", "Karaoke file"});
        Place(PopFileType, {20, 58, 160, 20}, "Select a style, MIDI or karaoke file to play with this preset.");
        On(PopFileType, &QComboBox::activated, "PresetDefinition.PopFileType.Change",
           [this](int type) { ChooseFile(type); });
        lblFile.setTextFormat(Qt::PlainText);
        Place(lblFile, {192, 59, 260, 20});

        AddVariation();
        const std::vector<NamedVoice> voices = MultiVoicesByName(60);
        for (const Setting& setting : settings) AddSetting(setting, voices);

        Place(lblLyrics, {20, 274, 223, 20});
        Lyrics.setFont(TextFont("Courier New", 13));
        Place(Lyrics, {20, 296, 486, 102});
        Place(btnOK, {544, 368, 80, 20});
        On(btnOK, "PresetDefinition.btnOK.Action", [this] { StorePresetKey(); });
        Place(btnCancel, {674, 368, 80, 20});
        On(btnCancel, "PresetDefinition.btnCancel.Action", [this] { reject(); });
        TabLast({&Lyrics, &btnOK, &btnCancel});

        Guarded("PresetDefinition.Open", [&] {
            if (key.type1 == KeyActionType::Preset) {
                Label.setText(key.KeyLabel);
                Description1.SetText(key.KeyDescription);
            }
            Show(ReadPreset(key.SelectedKey));
        });
        Label.setFocus();
    }

private:
    /// The controls of a setting. Its value is in one of number and list.
    struct Row {
        const Setting& setting;
        CCheckBox* box;
        NumberField* number = nullptr;
        PopUpMenuZeph* list = nullptr;
        CCheckBox* mute = nullptr;
    };

    void AddVariation() {
        const Spot first{0, 0};
        Place(chkPart, first.Box(), BoxHelp("Variation:"));
        Place(PopPart, first.List());
        for (const char* part : {"Main A", "Main B", "Main C", "Main D", "Fill In AA", "Fill In BB", "Fill In CC",
                                 "Fill In DD", "Intro A", "Intro B", "Intro C", "Ending A", "Ending B", "Ending C",
                                 "Fill In AB", "Fill In BA", "Break AA", "Break BB"})
            PopPart.addItem(part);
        EnableBy(chkPart, &PopPart);
    }

    void AddSetting(const Setting& setting, const std::vector<NamedVoice>& voices) {
        Row row{setting, new CCheckBox(setting.caption, this)};
        const QString name = setting.name;
        PlaceAs(*row.box, "chk" + name, setting.spot.Box(), BoxHelp(setting.caption));
        if (setting.values == Values::Numbers) {
            row.number = new NumberField(this);
            PlaceAs(*row.number, "txt" + name, setting.spot.Number());
            EnableBy(*row.box, row.number);
        } else {
            row.list = new PopUpMenuZeph(this);
            PlaceAs(*row.list, "Pop" + name, setting.spot.List());
            EnableBy(*row.box, row.list);
            Fill(*row.list, setting.values, voices);
        }
        if (setting.mute) {
            row.mute = new CCheckBox("Mute", this);
            PlaceAs(*row.mute, "chk" + name + "Mute", setting.spot.Mute());
            EnableBy(*row.box, row.mute);
        }
        rows_.push_back(row);
    }

    /// The value of a row is its data.
    static void Fill(PopUpMenuZeph& list, Values values, const std::vector<NamedVoice>& voices) {
        if (values == Values::Voices) {
            for (const NamedVoice& voice : voices) list.addItem(voice.name, voice.number);
            return;
        }
        if (values == Values::SplitNotes) list.addItem("None", 0);
        for (int32_t note = 0; note < 128; ++note) list.addItem(NoteName(note), list.count());
        SetHelpTag(&list, values == Values::Notes ? chordKeyHelp : splitHelp);
    }

    void EnableBy(CCheckBox& box, QWidget* control) {
        control->setEnabled(box.isChecked());
        connect(&box, &QCheckBox::toggled, control, &QWidget::setEnabled);
        forStyles_.insert({&box, control});
    }

    void Show(const CPreset& preset) {
        ShowFile(preset.FileType, preset.FilePath);
        Lyrics.SetText(preset.LyricsText);

        const bool leavesPart = preset.Variation.startsWith('*');
        const QString part = preset.Variation.mid(leavesPart);
        if (PopPart.findText(part) < 0) PopPart.addItem(part);
        PopPart.setCurrentText(part);
        chkPart.setChecked(!leavesPart);

        for (const Row& row : rows_) {
            const int32_t stored = preset.*row.setting.value;
            const bool isLeft = stored < -leftAlone / 2;
            const int32_t value = isLeft ? stored + leftAlone : stored;
            row.box->setChecked(!isLeft);
            if (row.number) row.number->setText(QString::number(value));
            if (row.list) {
                if (row.list->findData(value) < 0) row.list->addItem(MultiVoiceName(value), value);
                row.list->setCurrentIndex(row.list->findData(value));
            }
            if (row.mute) row.mute->setChecked(preset.*row.setting.mute == 1);
        }
    }

    CPreset Chosen() const {
        CPreset preset{.FileType = fileType_, .FilePath = file_, .LyricsText = Lyrics.Text()};
        preset.Variation = (chkPart.isChecked() ? "" : "*") + PopPart.currentText().toUtf8();
        for (const Row& row : rows_) {
            const int32_t value =
                row.number ? row.number->Corrected(-largest, largest) : row.list->currentData().toInt();
            preset.*row.setting.value = row.box->isChecked() ? value : value - leftAlone;
            if (row.mute) preset.*row.setting.mute = row.mute->isChecked();
        }
        return preset;
    }

    /// A song has no settings, and a karaoke file its own lyrics.
    void ShowFile(int32_t type, const QString& file) {
        fileType_ = type;
        file_ = file;
        PopFileType.SetIndexWithoutAction(type);
        lblFile.setText(lblFile.fontMetrics().elidedText(QFileInfo(file).fileName(), Qt::ElideMiddle, lblFile.width()));
        SetHelpTag(&lblFile, file);
        for (QWidget* control : forStyles_) control->setVisible(type == LiveFileType::Style);
        lblLyrics.setVisible(type != LiveFileType::Karaoke);
        Lyrics.setVisible(type != LiveFileType::Karaoke);
    }

    /// The chosen file is opened at once.
    void ChooseFile(int32_t type) {
        const bool isStyle = type == LiveFileType::Style;
        if (!isStyle || liveFileType != LiveFileType::Style) StopPlayingAndWait();
        const auto soundAsBefore = qScopeGuard([isStyle] {
            if (!isStyle && liveFileType == LiveFileType::Style) Engine(SendControlData)();
        });
        const bool mayOpen = isStyle ? MayReplaceStyle() : MayReplaceSong();
        const bool opened = mayOpen && (isStyle ? OpenStyle() : OpenMidiFile());
        const bool isOtherKind = isStyle != (fileType_ == LiveFileType::Style);
        const QString open = isStyle ? OpenedStyleFile : OpenedMidiFile;
        const QString file = opened || isOtherKind ? open : file_;
        if (!mayOpen || file.isEmpty()) return PopFileType.SetIndexWithoutAction(fileType_);
        ShowFile(type, file);
        if (!opened && !isOtherKind) return;
        for (const Row& row : rows_)
            if (row.setting.value == &CPreset::Tempo) row.number->setText(QString::number(Engine(LiveGetTempo)()));
    }

    void StorePresetKey() {
        if (Label.text().isEmpty()) return Tell("You must enter a label name.");
        const KeyAction action{.SelectedKey = key_.SelectedKey,
                               .type1 = KeyActionType::Preset,
                               .KeyLabel = Label.text(),
                               .KeyDescription = Description1.Text()};
        const CPreset preset = Chosen();
        StoreKeyAction(action);
        StorePreset(action.SelectedKey, preset);
        key_ = action;
        accept();
    }

    NumberField Label{this};
    KeyPreview LabelKey;
    CTextField Description1{this};
    PopUpMenuZeph PopFileType{this};
    QLabel lblFile{this};
    CCheckBox chkPart{"Variation:", this};
    PopUpMenuZeph PopPart{this};
    std::vector<Row> rows_;
    std::set<QWidget*> forStyles_;
    QLabel lblLyrics{"Show text below in Live window", this};
    CTextField Lyrics{this};
    PushButton btnOK{"OK", this};
    PushButton btnCancel{"Cancel", this};

    int32_t fileType_ = LiveFileType::Style;
    QString file_;
};

}  // namespace

bool ShowPresetDefinition(KeyAction& key, Live& live) { return ShowKeyDialog<PresetDefinition>(key, live); }
