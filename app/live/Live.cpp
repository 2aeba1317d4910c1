#include "live/Live.h"

#include <QFileInfo>
#include <QMouseEvent>
#include <QVBoxLayout>

#include "live/keys/KeyAction.h"
#include "live/keys/KeyMenu.h"
#include "platform/Guarded.h"
#include "platform/Look.h"
#include "shared/engine/Engine.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/files/Unsaved.h"
#include "shared/music/Instruments.h"
#include "shared/music/Keyboard.h"
#include "shared/music/Texts.h"
#include "shared/program/Command.h"
#include "shared/program/Program.h"
#include "shared/program/Settings.h"

namespace {

const Command windowLive("WindowLive", Live::Open);

QString VolumeText(int32_t off, int32_t percent) { return off == 1 ? "Off" : QString::number(percent); }

/// What is printed on the key itself.
QString NameOf(int32_t key) {
    using namespace GlobalStuff;
    if (LiveUItype == 0) return KeyName(key);
    return LiveUItype == 1 && key <= 72 ? NoteName(key + 36) : QString();
}

}  // namespace

Live::Live()
    : MainWindow(Number),
      surface_(new KeySurface),
      optLyricsViewer_(new RadioButtonZeph("Lyrics", surface_)),
      optStyleBrowser_(new RadioButtonZeph("Style browser", surface_)),
      chkRecord_(new CCheckBox("Record", surface_)),
      browser_(new StyleBrowser([this](const QString& file) { return PlayStyle(file); }, choice_, surface_)),
      Lyrics_(new CTextField(surface_)),
      LiveAction_("CliveAction", [this] { Tick(); }) {
    using namespace GlobalStuff;
    auto* layout = new QVBoxLayout(centralWidget());
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(surface_);

    QPalette onStage = palette();
    onStage.setColor(QPalette::WindowText, QColor(0xE8, 0xEC, 0xEF));
    for (RadioButtonZeph* view : {optLyricsViewer_, optStyleBrowser_}) view->setPalette(onStage);
    optStyleBrowser_->SetValueWithoutAction(true);
    chkRecord_->SetValueNoAction(recording_);
    SetHelpTag(chkRecord_,
               "When checked all MIDI events will be recorded from the start until the end of the accompaniment. Use "
               "menu File>Save Recording to save the recordings to disk.");
    Lyrics_->setReadOnly(true);
    Lyrics_->setFocusPolicy(Qt::NoFocus);
    Lyrics_->viewport()->installEventFilter(this);

    connect(surface_, &KeySurface::LaidOut, this, &Live::LayOut);
    connect(surface_, &KeySurface::KeyPressed, this, [this](int key) { keys_.ProcessKey(0, key, 0); });
    connect(surface_, &KeySurface::KeyReleased, this, [this](int key) { keys_.ProcessKey(0, key, 1); });
    connect(surface_, &KeySurface::MenuWanted, this, &Live::MouseDownContextual);
    connect(&keys_, &LiveKeys::LabelsChanged, this, &Live::DisplayKeyLabels);
    connect(&keys_, &LiveKeys::FileOpened, this, &Live::ShowFile);
    connect(optLyricsViewer_, &RadioButtonZeph::Changed, this, &Live::ShowView);
    connect(optStyleBrowser_, &RadioButtonZeph::Changed, this,
            [this] { LyricsIsFullSize_ ? EndFullSize() : ShowView(); });
    connect(chkRecord_, &CCheckBox::Changed, this, &Live::Record);

    surface_->SetKeys(LiveUItype, LiveUIbuttons);
    DisplayKeyLabels();
    browser_->DisplayStyleList();
    LiveAction_.Enabled = true;
}

void Live::Activate(bool back) {
    MainWindow::Activate(back || GlobalStuff::CurrentWindow == Number);  // the band plays on
    DisplayKeyLabels();
    DisplayLiveWindow();
}

void Live::Deactivate(OrderedWindow* next) {
    if (next) ReleaseKeys();  // behind another program the MIDI keyboard plays on
    MainWindow::Deactivate(next);
}

void Live::KeyChanged(int32_t key, bool down) {
    if (GlobalStuff::LiveUItype == 0) keys_.ProcessKey(2, key, down ? 0 : 1);
}

void Live::changeEvent(QEvent* event) {
    MainWindow::changeEvent(event);
    if (event->type() == QEvent::ActivationChange && !isActiveWindow()) surface_->ReleaseKey();
}

bool Live::AgreesToClose() {
    if (!LyricsIsFullSize_) return true;
    EndFullSize();
    return false;
}

void Live::Closing() { ReleaseKeys(); }

void Live::ReleaseKeys() {
    surface_->ReleaseKey();
    for (int32_t key = 0; key < 128; ++key)
        if (midiKeys_.test(key)) PlayMidiKey(key, 1);
}

void Live::LayOut() {
    const LiveScale scale = surface_->Scale();
    const QFont font = TextFont("Arial", scale.TextSize(), true);
    const std::pair<QWidget*, QRect> places[] = {{optLyricsViewer_, {153, 21, 122, 20}},
                                                 {optStyleBrowser_, {153, 47, 127, 20}},
                                                 {chkRecord_, {42, 50, 79, 20}},
                                                 {browser_, {315, 15, 619, 253}}};
    for (const auto& [control, place] : places) {
        control->setFont(font);
        const QRect scaled = scale.Scaled(place);
        const QSize size = scaled.size().expandedTo(control->sizeHint());  // its box doesn't shrink as far
        control->setGeometry({scaled.topLeft() - QPoint(0, (size.height() - scaled.height()) / 2), size});
    }
    browser_->SetTextSize(scale.TextSize());
    Lyrics_->setFont(TextFont("Courier New", scale.TextSize(), true));
    Lyrics_->document()->setDocumentMargin(scale.TextSize() / 2.0);
    ShowView();
}

// Styles and lyrics

void Live::ShowView() {
    const bool lyrics = optLyricsViewer_->isChecked();
    browser_->setVisible(!lyrics);
    Lyrics_->setVisible(lyrics);
    Lyrics_->setGeometry(LyricsIsFullSize_ ? surface_->rect() : browser_->geometry());
    Lyrics_->raise();
}

void Live::ShowFile() {
    const bool lyrics = GlobalStuff::liveFileType == 2 || !Lyrics_->Text().trimmed().isEmpty();
    (lyrics ? optLyricsViewer_ : optStyleBrowser_)->setChecked(true);
    DisplayLiveWindow();
}

void Live::LyricsFullSize(bool full) {
    if (full && !optLyricsViewer_->isChecked()) return;
    LyricsIsFullSize_ = full;
    ShowView();
}

void Live::EndFullSize() {
    Guarded("Live.LyricsFullSize", [] { Engine(LiveDoFunction)(58); });
    LyricsFullSize(false);
}

void Live::ScrollLyrics(int32_t direction) {
    const int first = Lyrics_->ScrollPosition();
    const int bottom = Lyrics_->viewport()->height() - 1;
    const int last = Lyrics_->LineOf(Lyrics_->cursorForPosition({0, bottom}).position());
    Lyrics_->SetScrollPosition(first + direction * (std::max(last - first, 8) - 1));
}

bool Live::eventFilter(QObject* receiver, QEvent* event) {
    if (LyricsIsFullSize_ && event->type() == QEvent::MouseButtonPress) EndFullSize();
    return MainWindow::eventFilter(receiver, event);
}

bool Live::PlayStyle(const QString& file) {
    if (GlobalStuff::liveFileType != 0) GlobalStuff::StopPlayingAndWait();
    return GlobalStuff::MayReplaceStyle(false) && GlobalStuff::UseStyle(file);
}

void Live::Record(bool on) {
    Guarded("Live.chkRecord.Action", [&] {
        GlobalStuff::StopPlayingAndWait();
        Engine(LiveSetRecording)(on);
        recording_ = on;
    });
}

// Keys

const CShape& Live::ShapeOf(int32_t key) const {
    using namespace GlobalStuff;
    int32_t shape = 0;
    while (shape < 77 && ShapeToKey(shape, LiveUItype, LiveUIbuttons) != key) ++shape;
    return surface_->KeyShape().at(shape);
}

void Live::MouseDownContextual(int32_t key) {
    Guarded("Live.MouseDownContextual", [&] {
        if (ShowKeyMenu(key, keys_, *this)) DisplayKeyLabels();
    });
}

// Following the engine

void Live::DisplayLiveWindow() {
    Guarded("Live.DisplayLiveWindow", [&] {
        using namespace GlobalStuff;
        char part[20] = "", chord[20] = "", voice[512] = "";
        int32_t tempo = 0, tempoBlocked = 0, transposition = 0, drumsOff = 0, drums = 0, bassOff = 0, bass = 0;
        int32_t otherOff = 0, other = 0, accomp = 0, leftOff = 0, left = 0, melody = 0;
        int32_t maximised = 0, scroll = 0, bigFont = 0, paused = 0, velocity = 0, pitch = 0, bassVariety = 0;
        Engine(LiveGetDashboardInfo)(part, sizeof part, chord, sizeof chord, &tempo, &tempoBlocked, voice, sizeof voice,
                                     &transposition, &drumsOff, &drums, &bassOff, &bass, &otherOff, &other, &accomp,
                                     &leftOff, &left, &melody, &maximised, &scroll, &bigFont, &paused, &velocity,
                                     &pitch, &bassVariety);

        Dashboard display = surface_->Display();
        const bool style = liveFileType == 0;
        const QString file = QFileInfo(style ? OpenedStyleFile : OpenedMidiFile).fileName();
        const QString name = style && file.isEmpty() ? "Untitled.sty" : file;
        if (style && !paused) setWindowTitle("Live - " + name);
        if (paused)
            display.StyleName = "Paused...";
        else if (!name.isEmpty())
            display.StyleName = name;
        display.StyleName1 = style ? "Style:" : liveFileType == 1 ? "Mid:" : "Kar:";
        display.PartName = style ? Decode(part) : "-";
        display.ChordName = style ? Decode(chord) : "-";
        display.VoiceName = Decode(voice);
        display.TempoValue = QString::number(tempo);
        display.TempoBlocked = tempoBlocked == 1;
        display.Transposition = QString::number(transposition);
        display.Drums = VolumeText(drumsOff, drums);
        display.Bass = VolumeText(bassOff, bass);
        display.Other = VolumeText(otherOff, other);
        display.Accomp = QString::number(accomp);
        display.LeftHand = VolumeText(leftOff, left);
        display.RightHand = QString::number(melody);
        display.Variety = QString("Variety: velocity=%1 pitch=%2 bass=%3").arg(velocity).arg(pitch).arg(bassVariety);
        surface_->SetDashboard(display);
        browser_->FollowStyle(style ? OpenedStyleFile : QString());

        if (LyricsIsFullSize_ != (maximised == 1)) LyricsFullSize(maximised == 1);
        if (scroll != 0) ScrollLyrics(scroll);
    });
}

void Live::DisplayKeyLabels() {
    Guarded("Live.DisplayKeyLabels", [&] {
        using namespace GlobalStuff;
        std::array<KeyLabel, 78> labels;
        for (int32_t shape = 0; shape < std::ssize(labels); ++shape) {
            const int32_t key = ShapeToKey(shape, LiveUItype, LiveUIbuttons);
            if (key > 77) break;
            const KeyAction action = ReadKeyAction(key);
            labels.at(shape) = {NameOf(key), action.KeyLabel, action.type1, HelpTagOf(action)};
        }
        surface_->SetLabels(labels);

        char font[80] = "", lyrics[10000] = "";
        int32_t maximised = 0, size = 0, option = 0;
        Engine(LiveGetLyrics)(&maximised, font, sizeof font, &size, &option, lyrics, sizeof lyrics);
        Lyrics_->SetTextNoAction(QString::fromUtf8(lyrics));
    });
}

void Live::Tick() {
    using namespace GlobalStuff;
    if (bClosing) return;
    if (CurrentWindow != Number) {  // the other window has stopped the band
        if (std::exchange(bWasPlaying_, false)) surface_->SetBeat(0);
        return;
    }
    int32_t beat = 0, key = 0;
    bool refresh = false, started = false;
    std::vector<std::pair<int32_t, int32_t>> notes;
    do {
        int32_t refreshNow = 0, startedNow = 0, release = 0;
        Engine(LiveGetActions)(&beat, &refreshNow, &startedNow, &key, &release);
        refresh |= refreshNow == 1;
        started |= startedNow == 1;
        if (key > 0) notes.emplace_back(key, release);
    } while (key > 0);
    if (refresh) {
        DisplayLiveWindow();
        DisplayKeyLabels();
    }

    const bool playing = Engine(IsPlaying)() == 1;
    const bool listening = playing || bWasPlaying_;
    if (listening && !playing) surface_->SetBeat(0);
    if (playing && !SequencerPlay.Enabled && beat >= 1 && beat <= 4) surface_->SetBeat(beat);
    if (listening && started) SequencerPlay.Enabled = true;
    bWasPlaying_ = playing;
    for (const auto& [note, release] : notes)
        if (note >= 36 && (listening || (release && midiKeys_.test(note - 36)))) PlayMidiKey(note - 36, release);
}

void Live::PlayMidiKey(int32_t key, int32_t release) {
    midiKeys_.set(key, !release);
    keys_.ProcessKey(0, key, release);
}

void Live::FollowSong(const SongPosition& position) {
    if (position.beat <= 4) surface_->SetBeat(position.beat);
}

void Live::SongEnded() { surface_->SetBeat(0); }
