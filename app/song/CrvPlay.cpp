#include <QTextCharFormat>
#include <limits>
#include <utility>

#include "platform/Guarded.h"
#include "platform/Messages.h"
#include "shared/engine/Engine.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/Channels.h"
#include "shared/music/Texts.h"
#include "shared/play/Transport.h"
#include "song/Crv.h"
#include "song/sheet/SheetEvents.h"

using namespace GlobalStuff;

namespace {

constexpr int32_t slot = SequenceSlot::SongPlayer;
constexpr int32_t slowest = 10, fastest = 250;

bool Playing() { return Engine(IsPlaying)() == 1; }

struct Chord {
    explicit Chord(const QString& name) { Engine(ChordTextToNumbers)(name.toUtf8().constData(), &root, &type, &bass); }
    int32_t root = -1, type = 0, bass = -1;
};

int32_t AddText(int32_t ticks, int32_t status, const QByteArray& text) {
    return Engine(SmfAddEventNoPointer)(slot, ticks, status, 0, 0, 0, text.constData());
}

void Add(const SheetEvent& event) {
    using Kind = SheetEvent::Kind;
    const auto ticks = int32_t(event.ticks);
    if (event.kind == Kind::Lyric) AddText(ticks, MetaType::Lyric, Convert(event.text));
    if (event.kind == Kind::Directive) AddText(ticks, PseudoEventStatus::Directive, event.text.toUtf8());
    if (event.kind == Kind::Part) AddText(ticks, PseudoEventStatus::Variation, event.text.toUtf8());
    if (event.kind == Kind::Position)
        Engine(SmfAddEventNoPointer)(slot, ticks, PseudoEventStatus::TextPosition, int32_t(event.start),
                                     int32_t(event.length), 0, "");
    if (event.kind == Kind::Chord && Chord(event.text).root >= 0)
        Engine(SmfSetEventValue1)(slot, AddText(ticks, PseudoEventStatus::Chord, ""), event.text.toUtf8().constData());
}

/// What a selection covers. Bar 0 is the song's own start, or end.
struct Passage {
    int32_t fromTicks = 0, fromBar = 0, thruBar = 0;
};

Passage PassageOf(SheetWord selection) {
    Passage passage;
    if (selection == SheetWord{}) return passage;
    for (const SongEvent& event : EventsOf(slot)) {
        if (event.status != PseudoEventStatus::TextPosition) continue;
        if (event.value1 <= selection.start) passage.fromTicks = event.ticks;
        const bool reachesEnd = event.value1 + event.value2 >= selection.start + selection.length;
        if (passage.thruBar == 0 && selection.length > 0 && reachesEnd)
            passage.thruBar = Engine(SmfTicksToBars)(slot, event.ticks);
    }
    passage.fromBar = Engine(SmfTicksToBars)(slot, passage.fromTicks);
    return passage;
}

}  // namespace

void Crv::btnPlay_Action() {
    if (JustStopped()) return;
    if (btnPlay.Caption() == "Play")
        Play();
    else
        Stop();
    RestFocus();
}

bool Crv::Play() {
    const QString chord = lblChord.text();
    Stop();
    return Unstructured() ? StartBand(chord) : PlayStructured();
}

void Crv::Stop() {
    bPlayList = bPlaylistPlaying = false;
    StopPlayingAndWait();
    Silence();
    ShowStopped();
}

void Crv::ShowStopped() {
    btnPlay.SetCaption("Play");
    lblChord.clear();
    lblPart.clear();
}

void Crv::SendTempo() {
    const int32_t tempo = txtTempo.Corrected(slowest, fastest);
    if (Unstructured())
        Engine(LiveSetTempo)(tempo);
    else if (bCrvPlaying)
        Engine(SmfSetTempo)(slot, tempo);
}

void Crv::SetTempo(int32_t delta) {
    NumberField::EndEdit();
    txtTempo.ShowValue(Song().tempo + delta);
    SendTempo();
    RestFocus();
}

// Structured songs

bool Crv::CreateSeq() {
    NumberField::EndEdit();
    if (songStyleName.isEmpty()) {
        Tell("Select a style.");
        return false;
    }
    Engine(SmfInit)(slot);
    Engine(SmfSetTempo)(slot, txtTempo.Corrected(slowest, fastest));
    int32_t beats = 0, denominator = 0, division = 0;
    Engine(SmfGetTimesig)(slot, &beats, &denominator, &division);
    AddText(0, PseudoEventStatus::Directive, "crv");  // the accompaniment knows a sheet by this first event
    AddText(0, PseudoEventStatus::Style, songStyleName.toUtf8());
    for (const SheetEvent& event : EventsOfSheet(txtSong.Text(), beats, division))
        if (event.ticks <= std::numeric_limits<int32_t>::max()) Add(event);
    LoadSequenceStyles(slot);
    if (bStyleMissing) return false;
    Engine(AccompCreateSequence)(slot);
    return true;
}

bool Crv::PlayStructured() {
    if (!CreateSeq()) return false;
    const QTextCursor cursor = txtSong.textCursor();
    selection_ = {cursor.selectionStart(), cursor.selectionEnd() - cursor.selectionStart()};
    const Passage passage = PassageOf(selection_);
    ticksFrom = passage.fromTicks;
    due_ = EventAfter(slot, 0);

    // From here on the follower puts everything back, also when the song does not start.
    CrvPlay.Enabled = bCrvPlaying = true;
    CurrentSeqId = slot;
    btnPlay.SetCaption("Stop");
    txtSong.Select(int(selection_.start), 0);
    SequencerSetBar(passage.fromBar);
    SequencerSendChannels();
    Engine(SmfPlay)(slot, passage.fromBar, passage.thruBar, 0, 0, 0, 0);
    return Playing();
}

void Crv::Follow() {
    const bool goesOn = Guarded("CCrvPlay.action", [this] {
        if (!Playing()) return false;
        const int64_t now = Engine(GetSeqPlayTime)() / 1000;
        for (; IsEvent(due_.id) && due_.ticks <= now; due_ = EventAfter(slot, due_.id)) {
            if (due_.status == PseudoEventStatus::Chord) lblChord.setText(GetEventValue1(slot, due_.id));
            if (due_.status == PseudoEventStatus::Variation) lblPart.setText(GetEventValue1(slot, due_.id));
            if (due_.status != PseudoEventStatus::TextPosition || due_.ticks < ticksFrom) continue;
            QTextCharFormat sung;
            sung.setForeground(Qt::red);
            txtSong.Mark(due_.value1, due_.value2, sung);
            KeepInView(due_.value1);
        }
        return true;
    });
    if (!goesOn) EndFollowing();
}

void Crv::EndFollowing() {
    CrvPlay.Enabled = bCrvPlaying = false;
    CurrentSeqId = SequenceSlot::Song;
    Guarded("CCrvPlay.action", [this] { txtSong.ClearMarks(); });
    Guarded("CCrvPlay.action", [this] {
        if (selection_.length > 0) txtSong.Select(int(selection_.start), int(selection_.length));
    });
    Guarded("CCrvPlay.action", [this] { ShowStopped(); });
    if (!bPlaylistPlaying) bPlayList = false;  // every stop clears it
    if (!bPlayList) return;
    AfterTicks("Crv.GetNextOnList", [] {
        if (Crv* window = IfOpen()) window->PlayNextOnList();
    });
}

void Crv::PlayList(std::function<bool()> openNext) {
    openNext_ = std::move(openNext);
    bPlayList = bPlaylistPlaying = Play() && !Unstructured();
}

void Crv::PlayNextOnList() {
    if (!std::exchange(bPlayList, false)) return;
    bPlaylistPlaying = false;
    if (openNext_() && !Unstructured()) bPlayList = bPlaylistPlaying = Play();
}

// Unstructured songs

bool Crv::StartBand(const QString& name) {
    const Chord chord(name);
    Engine(LiveSetChord)(chord.root, chord.type, chord.bass);
    if (!Playing()) return false;
    CrvPlayUnstructured.Enabled = true;
    btnPlay.SetCaption("Stop");
    return true;
}

void Crv::FollowBand() {
    if (!Playing()) {
        CrvPlayUnstructured.Enabled = false;
        return ShowStopped();
    }
    int32_t changed = 0, unused = 0;
    Engine(LiveGetActions)(&unused, &changed, &unused, &unused, &unused);
    if (changed == 1 && chkAutoStart.isChecked()) SetDashboard();
}

void Crv::SetDashboard() {
    char part[20] = "", chord[20] = "", voice[1] = "";
    int32_t unused = 0;
    int32_t* const no = &unused;
    Engine(LiveGetDashboardInfo)(part, sizeof part, chord, sizeof chord, no, no, voice, sizeof voice, no, no, no, no,
                                 no, no, no, no, no, no, no, no, no, no, no, no, no, no);
    lblPart.setText(Decode(part));
    lblChord.setText(Decode(chord));
}

void Crv::DoAction(Action action) {
    using namespace LiveFunctionNumber;
    txtSong.setFocus();
    const bool band = chkAutoStart.isChecked() || Playing();
    const auto perform = [](int32_t function) { Engine(LiveDoFunction)(function); };
    if (action == Action::NextChord) NextChord();
    if (action == Action::FillOrRepeat) band ? perform(FillIn) : SoundChord(lblChord.text());
    if (action == Action::VariationUpOrSilence) band ? perform(VariationUp) : SoundChord({});
    if (action == Action::VariationDown) perform(VariationDown);
    if (action == Action::IntroEnding) perform(IntroEnding);
    if (!Playing() && chkAutoStart.isChecked()) SetDashboard();
}

void Crv::NextChord() {
    const QString sheet = txtSong.Text();
    const auto found = ::NextChord(sheet, txtSong.textCursor().selectionEnd());
    SheetWord word = found.value_or(SheetWord{sheet.size(), 0});
    const QString name = sheet.mid(word.start, word.length);
    const bool first = !Playing();
    if (first && !chkAutoStart.isChecked())
        SoundChord(name);
    else if (found && StartBand(name) && chkInsertTiming.isChecked())
        word = WriteTiming(word, first);
    txtSong.Select(int(word.start), int(word.length));
    KeepInView(int(word.start));
}

SheetWord Crv::WriteTiming(SheetWord chord, bool first) {
    BarAndBeat now;
    if (first) {
        previousChord_ = {};
    } else {
        int32_t beats = 0, denominator = 4, division = 0;
        Engine(SmfGetTimesig)(SequenceSlot::OfStyle(CurrentStyleId), &beats, &denominator, &division);
        Engine(LiveGetBarBeat)(&now.bar, &now.beat);
        now.beat = NearestQuarter(now.beat * 4, denominator);
    }
    QString sheet = txtSong.Text();
    const auto length = int(sheet.size());
    const int top = txtSong.ScrollPosition();
    chord = InsertTiming(sheet, chord, std::exchange(previousChord_, now), now);
    txtSong.Replace(0, length, sheet);
    txtSong.SetScrollPosition(top);
    return chord;
}

void Crv::SoundChord(const QString& chord) {
    Engine(MidiPortPlayChord)(chord.toUtf8().constData(), lblChord.text().toUtf8().constData());
    lblChord.setText(chord);
}

void Crv::Silence() {
    if (!lblChord.text().isEmpty()) SoundChord({});
}
