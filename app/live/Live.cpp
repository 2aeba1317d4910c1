#include "live/Live.h"

#include <QFileInfo>
#include <QMouseEvent>
#include <QVBoxLayout>

#include "live/keys/KeyAction.h"
#include "live/keys/KeyMenu.h"
#include "platform/Forms.h"
#include "platform/Guarded.h"
#include "platform/Look.h"
#include "shared/engine/Engine.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/files/Unsaved.h"
#include "shared/music/Channels.h"
#include "shared/music/Instruments.h"
#include "shared/music/Keyboard.h"
#include "shared/music/Texts.h"
#include "shared/program/Command.h"
#include "shared/program/Program.h"
#include "shared/program/Settings.h"

namespace {

const Command windowLive("WindowLive", Live::Open);

constexpr int32_t lowestMidiKey = 36;  // the note of live key 0

QString VolumeText(int32_t off, int32_t percent) { return off == 1 ? "Off" : QString::number(percent); }

/// What is printed on the key itself.
QString NameOf(int32_t key) {
    using namespace GlobalStuff;
    if (LiveUItype == KeySurfaceType::ComputerKeyboard) return KeyName(key);
    return LiveUItype == KeySurfaceType::MidiKeyboard && key < midiKeyCount ? NoteName(key + lowestMidiKey) : QString();
}

}  // namespace

Live::Live() : MainWindow(Number) {
    using namespace GlobalStuff;
    auto* layout = new QVBoxLayout(centralWidget());
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(&surface_);
    surface_.setMinimumSize(700, 450);  // on a smaller one the keys can't be read

    QPalette onStage = palette();
    onStage.setColor(QPalette::WindowText, QColor(0xE8, 0xEC, 0xEF));
    for (RadioButtonZeph* view : {&optLyricsViewer, &optStyleBrowser}) view->setPalette(onStage);
    optStyleBrowser.SetValueWithoutAction(true);
    chkRecord.SetValueNoAction(Recording);
    Lyrics.setReadOnly(true);
    Lyrics.setFocusPolicy(Qt::NoFocus);
    Lyrics.viewport()->installEventFilter(this);
    karaoke_.installEventFilter(this);
    karaoke_.setObjectName("Karaoke");
    karaoke_.hide();

    Lyrics.setObjectName("Lyrics");
    Connect();

    surface_.SetKeys(LiveUItype, LiveUIbuttons);
    DisplayKeyLabels();
    browser_.DisplayStyleList();
    LiveAction.Enabled = true;
}

void Live::Connect() {
    On(surface_, &KeySurface::LaidOut, "Live.Resized", [this] { LayOut(); });
    On(surface_, &KeySurface::KeyPressed, "Live.MouseDown",
       [this](int key) { keys_.ProcessKey(KeySource::Number, key, 0); });
    On(surface_, &KeySurface::KeyReleased, "Live.MouseUp",
       [this](int key) { keys_.ProcessKey(KeySource::Number, key, 1); });
    On(surface_, &KeySurface::MenuWanted, "Live.MouseDownContextual", [this](int key) {
        if (ShowKeyMenu(key, keys_, *this)) DisplayKeyLabels();
    });
    On(keys_, &LiveKeys::LabelsChanged, "Live.DisplayKeyLabels", [this] { DisplayKeyLabels(); });
    On(keys_, &LiveKeys::FileOpened, "Live.ShowFile", [this] { ShowFile(); });
    On(optLyricsViewer, "Live.optLyricsViewer.Action", [this] { ShowView(); });
    On(optStyleBrowser, "Live.optStyleBrowser.Action", [this] { LyricsIsFullSize ? EndFullSize() : ShowView(); });
    On(chkRecord, "Live.chkRecord.Action", [this](bool on) { Record(on); });
}

void Live::Activate(bool back) {
    MainWindow::Activate(back || GlobalStuff::CurrentWindow == Number);  // the band plays on
    ShowView();
    DisplayKeyLabels();
    DisplayLiveWindow();
}

void Live::Deactivate(OrderedWindow* next) {
    if (next) ReleaseKeys();  // behind another program the MIDI keyboard plays on
    MainWindow::Deactivate(next);
}

void Live::KeyChanged(int32_t key, bool down) {
    if (GlobalStuff::LiveUItype == KeySurfaceType::ComputerKeyboard)
        keys_.ProcessKey(KeySource::ComputerKeyboard, key, down ? 0 : 1);
}

void Live::changeEvent(QEvent* event) {
    MainWindow::changeEvent(event);
    if (event->type() == QEvent::ActivationChange && !isActiveWindow()) surface_.ReleaseKey();
}

bool Live::AgreesToClose() {
    if (!LyricsIsFullSize) return true;
    EndFullSize();
    return false;
}

void Live::Closing() { ReleaseKeys(); }

void Live::ReleaseKeys() {
    surface_.ReleaseKey();
    remote_.RemoteEnded();
    for (int32_t key = 0; key < 128; ++key)
        if (midiKeys_.test(key)) PlayMidiKey(key, 1);
}

void Live::LayOut() {
    const LiveScale scale = surface_.Scale();
    const QFont font = TextFont("Arial", scale.TextSize(), true);
    const auto fitted = [&](QWidget& control, QRect place) {
        control.setFont(font);
        const QRect scaled = scale.Scaled(place);
        const QSize size = scaled.size().expandedTo(control.sizeHint());  // its box doesn't shrink as far
        return QRect(scaled.topLeft() - QPoint(0, (size.height() - scaled.height()) / 2), size);
    };
    Place(optLyricsViewer, fitted(optLyricsViewer, {153, 21, 122, 20}));
    Place(optStyleBrowser, fitted(optStyleBrowser, {153, 47, 127, 20}));
    Place(chkRecord, fitted(chkRecord, {42, 50, 79, 20}),
          "When checked all MIDI events will be recorded from the start until the end of the accompaniment. Use "
          "menu File>Save Recording to save the recordings to disk.");
    Place(browser_, fitted(browser_, {315, 15, 619, 253}));
    browser_.SetTextSize(scale.TextSize());
    Lyrics.setFont(TextFont("Courier New", scale.TextSize(), true));
    Lyrics.document()->setDocumentMargin(scale.TextSize() / 2.0);
    ShowView();
}

// Styles and lyrics

void Live::ShowView() {
    const bool lyrics = optLyricsViewer.isChecked();
    browser_.setVisible(!lyrics);
    const bool karaoke = lyrics && GlobalStuff::liveFileType == LiveFileType::Karaoke;
    Lyrics.setVisible(lyrics && !karaoke);
    karaoke_.setVisible(karaoke);
    Lyrics.setGeometry(LyricsIsFullSize ? surface_.rect() : browser_.geometry());
    Lyrics.raise();
    if (!karaoke) return;
    karaoke_.setGeometry(Lyrics.geometry());
    karaoke_.raise();
    karaoke_.InitKaraokeText(false, true);
}

void Live::ShowStyle() {
    ShowView();  // it may have taken the place of a karaoke file
    DisplayLiveWindow();
}

void Live::ShowFile() {
    const bool lyrics = GlobalStuff::liveFileType == LiveFileType::Karaoke || !Lyrics.Text().trimmed().isEmpty();
    (lyrics ? optLyricsViewer : optStyleBrowser).setChecked(true);
    karaoke_.Rewind();
    ShowView();
    DisplayLiveWindow();
}

void Live::LyricsFullSize(bool full) {
    if (full && !optLyricsViewer.isChecked()) return;
    LyricsIsFullSize = full;
    ShowView();
}

void Live::EndFullSize() {
    Guarded("Live.LyricsFullSize", [] { Engine(LiveDoFunction)(LiveFunctionNumber::MaximizeLyrics); });
    LyricsFullSize(false);
}

void Live::ScrollLyrics(int32_t direction) {
    const int first = Lyrics.ScrollPosition();
    const int bottom = Lyrics.viewport()->height() - 1;
    const int last = Lyrics.LineOf(Lyrics.cursorForPosition({0, bottom}).position());
    Lyrics.SetScrollPosition(first + direction * (std::max(last - first, 8) - 1));
}

bool Live::eventFilter(QObject* receiver, QEvent* event) {
    if (LyricsIsFullSize && event->type() == QEvent::MouseButtonPress) EndFullSize();
    return MainWindow::eventFilter(receiver, event);
}

bool Live::PlayStyle(const QString& file) {
    if (GlobalStuff::liveFileType != LiveFileType::Style) GlobalStuff::StopPlayingAndWait();
    return GlobalStuff::MayReplaceStyle(false) && GlobalStuff::UseStyle(file);
}

void Live::Record(bool on) {
    GlobalStuff::StopPlayingAndWait();
    Engine(LiveSetRecording)(on);
    Recording = on;
}

// Keys

const CShape& Live::ShapeOf(int32_t key) const {
    using namespace GlobalStuff;
    int32_t shape = 0;
    while (shape < keyCount - 1 && ShapeToKey(shape, LiveUItype, LiveUIbuttons) != key) ++shape;
    return surface_.KeyShape().at(shape);
}

// Following the engine

void Live::DisplayLiveWindow() {
    Guarded("Live.DisplayLiveWindow", [&] {
        using namespace GlobalStuff;
        char part[20] = "", chord[20] = "", voice[512] = "";
        int32_t tempo = 0, tempoBlocked = 0, transposition = 0, drumsOff = 0, drums = 0, bassOff = 0, bass = 0;
        int32_t otherOff = 0, other = 0, accomp = 0, leftOff = 0, left = 0, melody = 0;
        int32_t maximised = 0, scroll = 0, paused = 0, velocity = 0, pitch = 0, bassVariety = 0;
        Engine(LiveGetDashboardInfo)(part, sizeof part, chord, sizeof chord, &tempo, &tempoBlocked, voice, sizeof voice,
                                     &transposition, &drumsOff, &drums, &bassOff, &bass, &otherOff, &other, &accomp,
                                     &leftOff, &left, &melody, &maximised, &scroll, nullptr, &paused, &velocity, &pitch,
                                     &bassVariety);

        Dashboard display = surface_.Display();
        const bool style = liveFileType == LiveFileType::Style;
        const QString file = QFileInfo(style ? OpenedStyleFile : OpenedMidiFile).fileName();
        const QString name = style && file.isEmpty() ? "Untitled.sty" : file;
        if (style && !paused) setWindowTitle("Live - " + name);
        if (paused)
            display.StyleName = "Paused...";
        else if (!name.isEmpty())
            display.StyleName = name;
        display.StyleName1 = style ? "Style:" : liveFileType == LiveFileType::Song ? "Mid:" : "Kar:";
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
        surface_.SetDashboard(display);
        browser_.FollowStyle(style ? OpenedStyleFile : QString());

        if (LyricsIsFullSize != (maximised == 1)) LyricsFullSize(maximised == 1);
        if (scroll != 0) ScrollLyrics(scroll);
    });
}

void Live::DisplayKeyLabels() {
    Guarded("Live.DisplayKeyLabels", [&] {
        using namespace GlobalStuff;
        std::array<KeyLabel, keyCount> labels;
        for (int32_t shape = 0; shape < std::ssize(labels); ++shape) {
            const int32_t key = ShapeToKey(shape, LiveUItype, LiveUIbuttons);
            if (key >= keyCount) break;
            const KeyAction action = ReadKeyAction(key);
            labels.at(shape) = {NameOf(key), action.KeyLabel, action.type1, HelpTagOf(action)};
        }
        surface_.SetLabels(labels);

        char lyrics[10000] = "";
        Engine(LiveGetLyrics)(nullptr, nullptr, 0, nullptr, nullptr, lyrics, sizeof lyrics);
        Lyrics.SetTextNoAction(QString::fromUtf8(lyrics));
        if (keys_.bRemoteShowForm) remote_.RemoteShowForm();
    });
}

void Live::Tick() {
    using namespace GlobalStuff;
    if (bClosing) return;
    if (CurrentWindow != Number) {  // the other window has stopped the band
        if (std::exchange(bWasPlaying, false)) surface_.SetBeat(0);
        return;
    }
    if (Engine(LiveSongWaits)() == 1) SendChannelsAt(1);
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
    const bool listening = playing || bWasPlaying;
    if (listening && !playing) surface_.SetBeat(0);
    if (playing && !SequencerPlay.Enabled && beat >= 1 && beat <= 4) surface_.SetBeat(beat);
    if (listening && started) SequencerPlay.Enabled = true;
    bWasPlaying = playing;
    for (const auto& [note, release] : notes)
        if (note >= lowestMidiKey && (!release || midiKeys_.test(note - lowestMidiKey)))
            PlayMidiKey(note - lowestMidiKey, release);
}

void Live::PlayMidiKey(int32_t key, int32_t release) {
    midiKeys_.set(key, !release);
    keys_.ProcessKey(KeySource::Number, key, release);
}

void Live::FollowSong(const SongPosition& position) {
    if (position.beat <= 4) surface_.SetBeat(position.beat);
    if (karaoke_.isVisible() && GlobalStuff::CurrentWindow == Number) karaoke_.LiveDisplay(position.ticks);
}

void Live::SongEnded() {
    surface_.SetBeat(0);
    karaoke_.Rewind();
}
