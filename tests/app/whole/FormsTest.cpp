// Windows and dialogs as the eye sees them: captions fit, nothing overlaps, and Tab follows the reading order.

#include <QAbstractButton>
#include <QAbstractScrollArea>
#include <QComboBox>
#include <QDialog>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QScrollBar>
#include <QStyle>
#include <QStyleOptionComboBox>
#include <QTabWidget>
#include <QTimer>
#include <algorithm>

#include "ProgramTest.h"
#include "karaoke/SeqKarText.h"
#include "karaoke/SeqKaraoke.h"
#include "live/Live.h"
#include "live/dialogs/KeyDialogs.h"
#include "pickers/ListPickers.h"
#include "pickers/NoteLengths.h"
#include "pickers/PatchName.h"
#include "pickers/Timesignature.h"
#include "platform/Progress.h"
#include "sequencer/arranger/SeqArrangerEdit.h"
#include "sequencer/staff/StaffInsert.h"
#include "shared/program/Program.h"
#include "style/wizard/RunWizard.h"
#include "views/eventlist/EventType.h"
#include "views/eventlist/NoteGenerator.h"

namespace {

bool IsControl(const QWidget* widget) {
    return qobject_cast<const QLabel*>(widget) || qobject_cast<const QAbstractButton*>(widget) ||
           qobject_cast<const QComboBox*>(widget) || qobject_cast<const QLineEdit*>(widget) ||
           qobject_cast<const QAbstractScrollArea*>(widget) || qobject_cast<const QScrollBar*>(widget);
}

std::vector<QWidget*> ControlsOf(const QWidget& form) {
    std::vector<QWidget*> controls;
    for (QWidget* child : form.findChildren<QWidget*>(Qt::FindDirectChildrenOnly)) {
        if (!child->isVisible() || child->isWindow()) continue;
        for (QWidget* control : IsControl(child) ? std::vector{child} : ControlsOf(*child)) controls.push_back(control);
    }
    return controls;
}

std::string NameOf(const QWidget& control) {
    return (control.window()->windowTitle() + ": " + control.objectName() + " " + control.property("text").toString())
        .toStdString();
}

/// What a control draws on, or would need to, in its own coordinates.
QRect InkOf(const QWidget& control) {
    const QFontMetrics metrics = control.fontMetrics();
    const QString text = control.property("text").toString();
    if (const auto* label = qobject_cast<const QLabel*>(&control)) {
        const int flags = int(label->alignment()) | (label->wordWrap() ? Qt::TextWordWrap : 0);
        return text.isEmpty() ? QRect() : metrics.boundingRect(control.rect(), flags, text);
    }
    int width = 0;
    if (const auto* popUp = qobject_cast<const QComboBox*>(&control)) {
        QStyleOptionComboBox option;
        option.initFrom(popUp);
        const QRect room = popUp->style()->subControlRect(QStyle::CC_ComboBox, &option, QStyle::SC_ComboBoxEditField);
        for (int row = 0; row < popUp->count(); ++row)
            width = std::max(width, metrics.horizontalAdvance(popUp->itemText(row)) + popUp->width() - room.width());
    } else if (qobject_cast<const QPushButton*>(&control)) {
        width = metrics.size(Qt::TextShowMnemonic, text).width() + 4;
    } else if (qobject_cast<const QAbstractButton*>(&control)) {
        const int mark = control.style()->pixelMetric(QStyle::PM_IndicatorWidth, nullptr, &control) +
                         control.style()->pixelMetric(QStyle::PM_CheckBoxLabelSpacing);
        return {0, 0, text.isEmpty() ? control.width() : mark + metrics.size(Qt::TextShowMnemonic, text).width(),
                control.height()};
    }
    return {0, 0, std::max(width, control.width()), control.height()};
}

QRect InWindow(const QWidget& control, QRect part) {
    return part.translated(control.mapTo(control.window(), QPoint()));
}

/// Along a row, then down; or on into another column. OK follows the last column, wherever it stands.
bool ReadsOn(const QWidget& from, const QWidget& to) {
    constexpr int halfARow = 10;
    const QRect first = InWindow(from, from.rect()), second = InWindow(to, to.rect());
    const bool reachesOK = to.objectName() == "btnOK" && !qobject_cast<const QPushButton*>(&from);
    const bool isLower = second.top() > first.top() + halfARow || second.center().y() > first.bottom();
    return reachesOK || isLower || second.left() > first.center().x();
}

void ExpectTabInReadingOrder(QWidget& dialog, const std::vector<QWidget*>& controls) {
    const QWidget* before = nullptr;
    for (QWidget* next = dialog.nextInFocusChain(); next != &dialog; next = next->nextInFocusChain()) {
        if (!(next->focusPolicy() & Qt::TabFocus) || std::ranges::count(controls, next) == 0) continue;
        EXPECT_TRUE(!before || ReadsOn(*before, *next)) << NameOf(*next) << " comes after " << NameOf(*before);
        before = next;
    }
}

void ExpectInOrder() {
    RunEventLoop();
    QWidget& form = InFront();
    const std::vector<QWidget*> controls = ControlsOf(form);
    for (auto control = controls.begin(); control != controls.end(); ++control) {
        const QRect ink = InkOf(**control);
        EXPECT_LE(ink.width(), (*control)->width()) << NameOf(**control) << " is clipped";
        EXPECT_LE(ink.height(), (*control)->height()) << NameOf(**control) << " is clipped";
        EXPECT_TRUE(ink.isEmpty() || form.rect().contains(InWindow(**control, ink)))
            << NameOf(**control) << " is cut off by the window";
        for (auto other = controls.begin(); other != control; ++other)
            EXPECT_FALSE(InWindow(**control, ink).intersects(InWindow(**other, InkOf(**other))))
                << NameOf(**control) << " overlaps " << NameOf(**other);
    }
    if (qobject_cast<QDialog*>(&form)) ExpectTabInReadingOrder(form, controls);
}

void ExpectDialogsInOrder(std::initializer_list<const char*> items) {
    for (const char* item : items) InDialog([item] { RunMenuItem(item); }, ExpectInOrder);
}

struct EveryForm : ProgramTest {
    EveryForm() : ProgramTest(EditionCode::Tavrolo, UserFolder::Delivered) {}
};

}  // namespace

TEST_F(EveryForm, OfTheMainWindows) {
    for (const int32_t id :
         {WindowId::Live, WindowId::Sequencer, WindowId::EventList, WindowId::PianoRoll, WindowId::Arranger}) {
        MainWindow& window = Open(id);
        ExpectInOrder();
        for (const QSize size : {QSize(640, 450), QSize(1600, 1000)}) {
            window.resize(size);
            ExpectInOrder();
        }
    }
}

TEST_F(EveryForm, OfTheLiveWindow) {
    Live& live = Open<Live>();
    for (const auto show : {ShowFunctionPicker, ShowVoicePicker, ShowPresetDefinition, ShowChord, ShowNotePicker,
                            ShowMidiMessage, ShowMenuDefinition}) {
        KeyAction key = ReadKeyAction(43);
        InDialog([&] { show(key, live); }, ExpectInOrder);
    }
    ExpectDialogsInOrder({"FileSaveRecording", "About"});
}

TEST_F(EveryForm, OfTheSettings) {
    const auto everyTab = [] {
        if (Control("btnAdvanced").isVisible()) Click("btnAdvanced");
        auto& panel = Control<QTabWidget>("TabPanel1");
        for (int tab = 0; tab < panel.count(); ++tab) {
            panel.setCurrentIndex(tab);
            ExpectInOrder();
        }
    };
    Open(WindowId::MultiVoices);
    ExpectInOrder();
    for (const int32_t edition : {EditionCode::Tavrolo, EditionCode::Lumirel}) {  // between them, all controls
        GlobalStuff::ProductCode = edition;
        InDialog([] { RunMenuItem("FilePreference"); }, everyTab);
    }
}

TEST_F(EveryForm, OfTheSong) {
    MainWindow* window = &Open(WindowId::Sequencer);
    InDialog([&] { PickPatch({}, window); }, ExpectInOrder);
    InDialog([&] { PickTimesignature(SequenceSlot::Song, window); }, ExpectInOrder);
    InDialog([&] { PickEventType(MidiStatus::NoteOn, EventPlace::Song, window); }, ExpectInOrder);
    InDialog([&] { PickMultiVoice(3, window); }, ExpectInOrder);
    InDialog([&] { PickVariation("Main B", window); }, ExpectInOrder);
    InDialog([&] { PickNoteLength(window); }, ExpectInOrder);
    InDialog([&] { EditArrangerBar(1, window); }, ExpectInOrder);
    InDialog([] { RunMenuItem("EditCopyEvents"); }, [] { Click("btnOK"); });
    Boxes.Files = {File("MIDI files/Jingle Bells.mid")};
    ExpectDialogsInOrder({"EditCutEvents", "EditPasteEvents", "EditImport", "EditClear", "EditInsert", "EditDelete",
                          "EditQuantize", "EditTranspose", "EditHumanize", "EditAdjust", "EditChannels", "EditSlide",
                          "EditProcessBarTriggers"});
}

TEST_F(EveryForm, OfTheSongViewsAtTheirSmallest) {
    for (const int32_t id :
         {WindowId::Sequencer, WindowId::EventList, WindowId::PianoRoll, WindowId::Arranger, WindowId::Staff}) {
        Open(id).resize(1, 1);
        ExpectInOrder();
    }
    InDialog([] { PickStaffInsertion(&InFront()); }, ExpectInOrder);
}

TEST_F(EveryForm, OfTheTweaker) {
    Open(WindowId::Sequencer);
    InDialog([] { RunMenuItem("EditTweak"); },
             [] {
                 for (int tab = 0; tab < 3; ++tab) {
                     Control<QTabWidget>("TabPanel1").setCurrentIndex(tab);
                     ExpectInOrder();
                 }
             });
    const Progress progress;
    ExpectInOrder();
}

/// Without loops and note generators, whose entries are read in the open list.
struct EveryLoopForm : ProgramTest {
    EveryLoopForm() : ProgramTest(EditionCode::Mirandol) {}
};

TEST_F(EveryLoopForm, WithItsDialogs) {
    MainWindow* window = &Open(WindowId::Mirandol);
    for (auto* button : window->findChildren<QPushButton*>()) button->show();
    ExpectInOrder();
    for (const char* button : {"btnNewNoteGenerator", "btnNewPercussion"})
        InDialog([button] { Click(button); }, ExpectInOrder);
    InDialog([&] { PickNoteGenerator({}, window); }, ExpectInOrder);
    ExpectDialogsInOrder({"About"});
}

TEST_F(EveryForm, OfTheSongPlayerAndKaraoke) {
    MainWindow& player = Open(WindowId::SongPlayer);
    ExpectInOrder();
    Choose("PopType", "Unstructured");
    ExpectInOrder();
    player.resize(100, 100);
    Click("chkAutoStart");
    ExpectInOrder();

    SeqKaraoke& window = Open<SeqKaraoke>();
    for (const bool playlist : {true, false}) {
        window.ShowView(playlist);
        for (const QSize size : {QSize(100, 100), QSize(1600, 1000)}) {
            window.resize(size);
            ExpectInOrder();
        }
    }
}

TEST_F(EveryForm, OfALyricAndItsChord) {
    MainWindow& window = Open(WindowId::Karaoke);
    Karaoke::Pointed lyric;
    lyric.text.TextEventId = AddText(SequenceSlot::Song, 0, MetaType::Lyric, "word");
    QStringList titles;
    QTimer look;  // the dialog comes only when the menu has gone
    look.callOnTimeout([&titles] {
        if (!qobject_cast<QDialog*>(&InFront())) return;
        titles += InFront().windowTitle();
        ExpectInOrder();
        Click("btnCancel");
    });
    look.start(1);
    for (const char* item : {"Edit", "Attach Chord"})
        InDialog([&] { ShowLyricMenu(lyric, {}, window, [] { return true; }); }, [item] { ChooseItem(item); });
    EXPECT_EQ(titles.join(' '), "Lyric Chord");
}

TEST_F(EveryForm, OfTheStyleEditor) {
    Open(WindowId::StyleEditor);
    Click("chkRecord");
    ExpectInOrder();
    Click("btnAdvanced");
    for (int tab = 0; tab < 3; ++tab) {
        Control<QTabWidget>("TabPanel1").setCurrentIndex(tab);
        ExpectInOrder();
    }
    InDialog([] { RunMenuItem("TrackCopyEvents"); }, [] { Click("btnOK"); });
    ExpectDialogsInOrder({"TrackCutEvents", "TrackPasteEvents", "TrackQuantize"});
    InDialog([] { PickEventType(MidiStatus::Controller, EventPlace::ControlArea, &InFront()); }, ExpectInOrder);
}

TEST_F(EveryForm, OfTheStyleDialogsAndTheWizard) {
    Open(WindowId::StyleEditor);
    Boxes.Files = {File("Styles/Country.sty"), File("Styles/Country.sty"), File("MIDI files/Jingle Bells.mid")};
    ExpectDialogsInOrder({"VariationVelocity", "VariationImport", "VariationMultiCopy", "TrackClear", "TrackVelocity",
                          "TrackImport", "TrackDrumNotes"});
    InDialog([] { RunMenuItem("VariationAdd"); },
             [] {
                 Choose("popCopyFrom", 1);
                 ExpectInOrder();
             });
    InDialog([] { Click("btnWizard"); }, ExpectInOrder);
    EXPECT_TRUE(RunWizard("optMidiFile", ExpectInOrder));
}
