#include "song/Crv.h"

#include <QKeyEvent>
#include <algorithm>
#include <map>

#include "platform/Forms.h"
#include "platform/Look.h"
#include "shared/files/Files.h"
#include "shared/files/Paths.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/play/Transport.h"
#include "shared/program/Command.h"
#include "song/sheet/Transposition.h"

using namespace GlobalStuff;

namespace {

const Command windowCrv("WindowCrv", Crv::Open);

}  // namespace

Crv::Crv() : MainWindow(Number) {
    Layout();
    Connect();
    ShowSongFile({.style = {}, .tempo = 120, .text = {}}, {});
}

Crv::~Crv() { txtSong.removeEventFilter(this); }

void Crv::Layout() {
    SetFormSize({794, 567});
    CorrectBorders();
    form_->setMinimumSize(794, 220);  // all controls, and two lines of the sheet
    SetGround(*form_, {219, 219, 219});
    Place(btnStyle, {20, 14, 80, 22}, "Select a style.");
    Place(btnPlay, {20, 48, 80, 22});
    Place(lblStyle, {112, 14, 239, 20});
    Place(txtSong, {0, 78, 794, 396});
    AddLabel(form_, "Tempo:", {421, 46, 78, 20});
    AddLabel(form_, "Transpose:", {421, 14, 89, 20});
    Place(txtTempo, {511, 46, 50, 22});
    Place(btnTransposeUp, {511, 14, 29, 22}, "Increase the pitch");
    Place(btnTransposeDown, {546, 14, 29, 22}, "Decrease the pitch");
    AddLabel(form_, "Variation:", {599, 47, 84, 20});
    AddLabel(form_, "Chord:", {599, 15, 84, 20});
    Place(lblChord, {695, 15, 84, 20});
    Place(lblPart, {695, 47, 84, 20});
    Place(PopType, {123, 48, 168, 20},
          "A structured song has indicators on the chordline for the timing of the chords. An unstructured song "
          "doesn't have these indicators, you must use the mouse or keyboard while the song is playing to jump to the "
          "next chord.");
    Place(btnNextChord, {10, 491, 108, 22}, "Jump to the next chord");
    Place(btnFill, {130, 491, 64, 22}, "Play a Fill In variation");
    Place(btnVarUp, {206, 491, 99, 22}, "Play a higher variation, A to B to C to D");
    Place(btnVarDown, {315, 491, 122, 22}, "Play a lower variation, D to C to B  to A");
    Place(btnIntroEnding, {449, 491, 105, 22}, "If not yet playing, switch on an Intro variation else play an Ending");
    Place(chkCursorKeys, {561, 490, 100, 23},
          "Activate cursor keys: Arrow Up is Next Chord, Down is Fill In, Right is Variation Up, Left is Variation "
          "Down, Home is Intro/Ending. Without Auto Start: Arrow Up is Next Chord, Down is Repeat Chord, Right is "
          "Silence.");
    Place(chkAutoStart, {666, 490, 113, 23},
          "Start accompaniment when a chord is activated, else play the chord with piano and strings and no rythm.");
    Place(btnRepeatChord, {10, 525, 108, 22}, "Play the same chord again");
    Place(btnSilence, {130, 525, 64, 22}, "Stop the playing chord.");
    Place(chkInsertTiming, {666, 524, 113, 23},
          "Insert bar (|) and beat (,) indications each time the NextChord button is pressed, to specify the timing of "
          "each chord within the song. This will convert a unstructured file to a structured file while playing.");

    for (QLabel* label : {&lblStyle, &lblChord, &lblPart}) label->setTextFormat(Qt::PlainText);
    PopType.SetRowsNoAction({"Structured", "Unstructured"});
    chkAutoStart.SetValueNoAction(true);
    txtTempo.setAlignment(Qt::AlignCenter);
    txtSong.setFont(TextFont("Courier New", 20, true));
    QPalette colours = txtSong.palette();
    colours.setColor(QPalette::Text, {0, 0, 128});
    txtSong.setPalette(colours);
}

void Crv::Connect() {
    On(btnStyle, "Crv.btnStyle", [this] {
        const QString file = AskFileToOpen("Select a style file", FileTypes::StyleFiles, InitialStyleFolder);
        if (!file.isEmpty() && ChooseStyle(file)) InitialStyleFolder = FolderPath(file);
        RestFocus();
    });
    On(btnPlay, "crv.btnPlay", [this] { btnPlay_Action(); });
    On(txtSong, "Crv.txtSong.TextChange", [this] { bSongIsDirty = true; });
    On(txtTempo, "Crv.txtTempo.LostFocus", [this] { SendTempo(); });
    On(txtTempo, &QLineEdit::returnPressed, "Crv.txtTempo.KeyDown", [this] {
        QMetaObject::invokeMethod(
            this, [this] { RestFocus(); }, Qt::QueuedConnection);
    });
    On(btnTransposeUp, "crv.TransposeUp", [this] { Transpose(1); });
    On(btnTransposeDown, "crv.btnTransposeDown", [this] { Transpose(-1); });
    On(PopType, "Crv.PopType.Change", [this] {
        Stop();
        if (Unstructured() && OpenedStyleFile.isEmpty()) LoadLiveStyle(songStyleName);
        ShowType();
    });
    for (CCheckBox* box : {&chkAutoStart, &chkInsertTiming})
        On(*box, "Crv.Mode.Action", [this] {
            Stop();
            ShowButtons();
        });
    const auto live = [this](PushButton& button, Action action) {
        On(button, &QAbstractButton::pressed, "Crv.DoAction", [this, action] { DoAction(action); });
    };
    live(btnNextChord, Action::NextChord);
    live(btnFill, Action::FillOrRepeat);
    live(btnRepeatChord, Action::FillOrRepeat);
    live(btnVarUp, Action::VariationUpOrSilence);
    live(btnSilence, Action::VariationUpOrSilence);
    live(btnVarDown, Action::VariationDown);
    live(btnIntroEnding, Action::IntroEnding);
    txtSong.installEventFilter(this);
    CrvPlay.Tick = [] { IfOpen() ? IfOpen()->Follow() : void(CrvPlay.Enabled = bCrvPlaying = false); };
    CrvPlayUnstructured.Tick = [] { IfOpen() ? IfOpen()->FollowBand() : void(CrvPlayUnstructured.Enabled = false); };
}

bool Crv::eventFilter(QObject* watched, QEvent* event) {
    static const std::map<int, Action> actions{{Qt::Key_Up, Action::NextChord},
                                               {Qt::Key_Down, Action::FillOrRepeat},
                                               {Qt::Key_Left, Action::VariationDown},
                                               {Qt::Key_Right, Action::VariationUpOrSilence},
                                               {Qt::Key_Home, Action::IntroEnding}};
    if (watched != &txtSong || event->type() != QEvent::KeyPress) return MainWindow::eventFilter(watched, event);
    const auto* key = static_cast<QKeyEvent*>(event);
    const auto action = actions.find(key->key());
    if (!Unstructured() || !chkCursorKeys.isChecked() || action == actions.end()) return false;
    // A held key would run through the song.
    if (!key->isAutoRepeat()) Guarded("Crv.txtSong.KeyDown", [&] { DoAction(action->second); });
    return true;
}

void Crv::Activate(bool back) {
    MainWindow::Activate(back);
    DisplayStyleName();
}

void Crv::Deactivate(OrderedWindow* next) {
    MainWindow::Deactivate(next);
    if (next) Stop();
}

void Crv::Closing() { Stop(); }

void Crv::resizeEvent(QResizeEvent* event) {
    MainWindow::resizeEvent(event);
    Guarded("crv.Resize", [this] { Resize(); });
}

void Crv::Resize() {
    const QSize size = FormSize();
    txtSong.resize(size.width(), std::max(0, size.height() - txtSong.y() - (Unstructured() ? 80 : 0)));
    const auto row = [&](int aboveEdge, std::initializer_list<QWidget*> controls) {
        for (QWidget* control : controls) control->move(control->x(), size.height() - aboveEdge);
    };
    row(70, {&btnNextChord, &btnFill, &btnVarUp, &btnVarDown, &btnIntroEnding, &chkCursorKeys, &chkAutoStart});
    row(35, {&btnRepeatChord, &btnSilence, &chkInsertTiming});
}

void Crv::ShowButtons() {
    const auto show = [](bool visible, std::initializer_list<QWidget*> controls) {
        for (QWidget* control : controls) control->setVisible(visible);
    };
    const bool band = chkAutoStart.isChecked();
    btnPlay.setVisible(band || !Unstructured());
    show(Unstructured(), {&btnNextChord, &chkCursorKeys, &chkAutoStart});
    show(Unstructured() && band, {&btnFill, &btnVarUp, &btnVarDown, &btnIntroEnding, &chkInsertTiming});
    show(Unstructured() && !band, {&btnRepeatChord, &btnSilence});
}

void Crv::ShowType() {
    Resize();
    DisplayStyleName();
    ShowButtons();
    RestFocus();
}

void Crv::DisplayStyleName() { lblStyle.setText(CleanFileName(Unstructured() ? OpenedStyleFile : songStyleName)); }

void Crv::RestFocus() { (Unstructured() ? &txtSong : form_)->setFocus(); }

void Crv::KeepInView(int position) {
    constexpr int linesAbove = 4;
    txtSong.SetScrollPosition(std::max(txtSong.ScrollPosition(), txtSong.LineOf(position) - linesAbove));
}

void Crv::Transpose(int32_t steps) {
    Stop();
    const QString sheet = txtSong.Text();
    const QString moved = Unstructured() ? TransposedUnstructured(sheet, steps) : TransposedStructured(sheet, steps);
    const int top = txtSong.ScrollPosition();
    if (moved != sheet) txtSong.Replace(0, int(sheet.size()), moved);
    txtSong.Select(0, 0);
    txtSong.SetScrollPosition(top);
    RestFocus();
}
