#include "style/editor/StyleEditor.h"

#include <QFileInfo>
#include <QLayout>
#include <QTimer>
#include <algorithm>
#include <functional>
#include <utility>

#include "pickers/Timesignature.h"
#include "platform/ClickLabel.h"
#include "platform/Forms.h"
#include "platform/Messages.h"
#include "shared/engine/Engine.h"
#include "shared/engine/Events.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/Channels.h"
#include "shared/music/Keyboard.h"
#include "shared/music/StyleTracks.h"
#include "shared/play/Edits.h"
#include "shared/play/Transport.h"
#include "shared/program/Command.h"
#include "shared/program/Settings.h"
#include "style/editor/StyleNames.h"
#include "style/editor/StylePlay.h"
#include "style/wizard/WizardStart.h"

using namespace GlobalStuff;

namespace {

const Command windowStyle("WindowStyle", StyleEditor::Open);

int32_t StyleSeqId() { return SequenceSlot::OfStyle(CurrentStyleId); }

CEditedPart PlaceOfPart(int32_t part) {
    CEditedPart place = EditedPart;
    place.PartNr = part;
    place.PartOffset = place.PartLength = 0;
    if (part > 0) Engine(StyleGetPartBars)(CurrentStyleId, &part, &place.PartOffset, &place.PartLength);
    return place;
}

}  // namespace

StyleEditor::StyleEditor() : MainWindow(Number) {
    EditedPart = {.PartNr = 0, .TrackNr = MidiChannel::Drums};
    Layout();
    Connect();
    SetView(true);
}

void StyleEditor::Layout() {
    SetGround(*form_, QColor(163, 168, 215));
    AddLabel(form_, "Variation:", {20, 14, 64, 20});
    Place(PopPart, {86, 14, 143, 20}, "Select a variation in this style.");
    Place(txtBars, {235, 14, 30, 22}, "Number of bars (measures) in this variation.");
    AddLabel(form_, "bars", {268, 15, 42, 20});
    AddLabel(form_, "Tempo:", {314, 15, 48, 20});
    Place(txtTempo, {363, 14, 36, 22}, "Initial tempo, may be overridden by tempo events in the sequence.");
    Place(btnTimesig, {413, 14, 57, 20}, "Timesignature.");
    for (NumberField* field : {&txtBars, &txtTempo}) field->setAlignment(Qt::AlignCenter);

    AddGroup(form_, {}, {13, 43, 468, 65});
    Place(btnPlay, {19, 50, 63, 22}, "Play the selected track in the selected variation. ");
    Place(lblTimeList, {103, 54, 49, 14});
    Place(chkAllTracks, {164, 51, 86, 20},
          "Play all tracks in the current variation instead of just the selected track.");
    Place(chkRecord, {252, 51, 78, 20},
          "Record when the play button is pressed. Repeated sequences of the variation length can be played, only the "
          "last one will be kept.");
    Place(chkMetronome, {342, 51, 117, 20}, "Sound metronome ticks while recording.");
    AddLabel(form_, "Play this chord:", {25, 80, 129, 20});
    Place(popPlayChordNote, {154, 80, 70, 20}, "Root note of the chord");
    Place(popPlayChordType, {226, 80, 99, 20}, "Chord type.");
    chkAllTracks.SetValueNoAction(true);
    chkMetronome.hide();
    popPlayChordNote.SetRowsNoAction(RootNames());
    popPlayChordType.SetRowsNoAction(ChordTypeNames("(Major)"));

    Place(seqView, {QPoint(25, 116), seqView.size()});
    Place(lblTrackName, {5, 121, 75, 20});
    lblTrackName.raise();
    for (int32_t i = 0; i < 16; ++i) {
        auto* label = new ClickLabel(form_);
        lblTrackNr.at(i) = label;
        On(*label, &ClickLabel::Pressed, "StyleEditor.lblTrackNr.MouseDown", [this, i, label] {
            if (!label->text().isEmpty()) SelectTrack(strips_.FirstRow() + i);
        });
        const QRect strip = seqView.PlaceOf({i, SeqElementType::Mute}).translated(seqView.pos());
        PlaceAs(*lblTrackNr.at(i), "lblTrackNr" + QString::number(i), {5, strip.y(), 19, strip.height()});
    }
    Place(lblInfo, {5, 0, seqView.width() + 20, 18});
    Place(btnWizard, {0, 0, 106, 22}, "Create a style from a MIDI file");
    Place(btnAdvanced, {0, 0, 93, 22}, "Switch between simple and advanced view.");
}

void StyleEditor::Connect() {
    On(PopPart, "StyleEditor.PopPart.Change", [this] { ShowPartValues(); });
    On(txtBars, "StyleEditor.txtBars.LostFocus", [this] { BarsTyped(); });
    On(txtTempo, "StyleEditor.txtTempo.LostFocus", [this] { SetTempo(); });
    On(btnTimesig, "StyleEditor.btnTimesig.Action", [this] { ChangeTimesig(); });
    On(btnPlay, "StyleEditor.btnPlay.Action", [this] { PlayOrStop(); });
    On(chkAllTracks, "StyleEditor.chkAllTracks.Action", [this] {
        SetMute();
        AllNotesOff();
    });
    On(chkRecord, "StyleEditor.chkRecord.Action", [this](bool record) { chkMetronome.setVisible(record); });
    On(popPlayChordNote, "StyleEditor.popPlayChordNote.Change", [this] { SetChord(); });
    On(popPlayChordType, "StyleEditor.popPlayChordType.Change", [this] { SetChord(); });
    On(btnWizard, "StyleEditor.btnWizard.Action", StartStyleWizard);
    On(btnAdvanced, "StyleEditor.btnAdvanced.Action", [this] {
        NumberField::EndEdit();
        if (StyleRecording) StopPlayingAndWait();  // the row may stand for another track afterwards
        SetView(!EditedPart.bSimple);
        ShowVariation();
    });
    On(TabPanel1, &TrackPanel::StripsChanged, "StyleEditor.TabPanel1.Change", [this] { seqView.ShowChannels(); });
    connect(&seqView, &SeqView::InfoChanged, &lblInfo, &InfoLine::ShowText);
}

// Showing

void StyleEditor::Activate(bool back) {
    MainWindow::Activate(back);
    if (back) return;
    ShowStyle();
    SetChord();
}

void StyleEditor::ShowStyle() {
    const QString name = OpenedStyleFile.isEmpty() ? "Untitled" : QFileInfo(OpenedStyleFile).fileName();
    setWindowTitle(QString(KindOfWindow(Number).title) + " - " + name);
    if (CurrentWindow != Number) return;  // the engine's variation and mutes are the live band's now

    ++timesShown_;
    txtTempo.ShowValue(Engine(SmfGetTempo)(StyleSeqId()));
    int32_t beats = 0, beatValue = 0;
    Engine(SmfGetTimesig)(StyleSeqId(), &beats, &beatValue, nullptr);
    btnTimesig.SetCaption(QString("%1/%2").arg(beats).arg(beatValue));
    PopulateParts();
    ShowPartValues();
}

void StyleEditor::SelectVariation(int32_t part) { PopPart.setCurrentIndex(part - 1); }

/// The variation stays chosen by its name.
void StyleEditor::PopulateParts() {
    const QStringList names = PartNames(CurrentStyleId);
    const auto isChosen = [&](int row) {
        return !names.value(row).compare(PopPart.currentText(), Qt::CaseInsensitive);
    };
    int row = PopPart.currentIndex();
    if (row < 0 || !isChosen(row)) {
        row = static_cast<int>(names.size()) - 1;
        while (row > 0 && !isChosen(row)) --row;
    }
    PopPart.SetRowsNoAction(names, row);
}

void StyleEditor::ShowPartValues() {
    const int32_t part = PopPart.currentIndex() + 1;
    NumberField::EndEdit();
    StopPlayingAndWait();  // a take that it keeps shows the style, so the choice is made afterwards
    PopPart.SetIndexWithoutAction(part - 1);
    EditedPart = PlaceOfPart(part);
    Engine(StyleSetPart)(part);
    ShowVariation();
}

void StyleEditor::ShowVariation() {
    Engine(StyleSimplifyPrepare)(CurrentStyleId, EditedPart.bSimple);
    txtBars.ShowValue(EditedPart.PartNr > 0 ? QString::number(EditedPart.PartLength) : QString());
    txtBars.setReadOnly(EditedPart.PartNr < 1);
    TabPanel1.ShowScopes(PopPart.currentText());
    SetTrack();
    SetMute();
    seqView.ShowChannels();
    lblInfo.move(lblInfo.x(), seqView.geometry().bottom() + 1);
    TabPanel1.DisplayTrack();
}

void StyleEditor::SetView(bool simple) {
    EditedPart.bSimple = simple;
    if (EditedPart.TrackNr < strips_.FirstRow()) EditedPart.TrackNr = MidiChannel::Drums;
    const QSize size = simple ? QSize(490, 356) : QSize(877, 460);
    form_->setFixedSize(size);
    layout()->setSizeConstraint(QLayout::SetFixedSize);
    layout()->activate();
    btnWizard.move(simple ? QPoint(25, 320) : QPoint(533, 420));
    btnAdvanced.move(simple ? 353 : 722, btnWizard.y());
    btnAdvanced.SetCaption(simple ? "Advanced" : "Simple");
    TabPanel1.setVisible(!simple);
    lblTrackName.setText(strips_.RowName());
    for (int32_t i = 0; i < 16; ++i) {
        const int32_t row = strips_.FirstRow() + i;
        lblTrackNr.at(i)->setText(row < 16 ? QString::number(row + 1) : QString());
    }
}

// The row of the variation

void StyleEditor::BarsTyped() {
    const auto bars = static_cast<int32_t>(std::clamp<double>(txtBars.Number(), 0, mostBarsOfVariation + 1));
    QTimer::singleShot(0, this, [this, bars, part = EditedPart.PartNr, shown = timesShown_] {
        Guarded("StyleEditor.txtBars.LostFocus", [&] {
            if (!IsOpen() || CurrentWindow != Number) return;
            if (shown == timesShown_ && !QApplication::activeModalWidget()) SetBars(part, bars);
            txtBars.ShowValue(EditedPart.PartLength);
        });
    });
}

void StyleEditor::SetBars(int32_t part, int32_t bars) {
    if (bars < 1) return Tell("The variation must be at least 1 bar long");
    if (!MayHaveBars(bars)) return;
    const int32_t old = PlaceOfPart(part).PartLength;
    if (bars == old) return;
    const bool longer = bars > old;
    const Answer answer =
        longer ? AskOrCancel(
                     "Do you want to fill the added bars with repeated sequences of the events that are "
                     "currently present in the variation?",
                     "The new variation length is longer.", false)
               : AskOrCancel(
                     "Do you want to remove bars from the end of the variation? Answer No to remove bars from "
                     "the beginning of the variation.",
                     "The new variation length is shorter.", false);
    if (answer == Answer::Cancel) return;
    EditStyle("Change length variation " + PartName(CurrentStyleId, part), [&] {
        Engine(StyleSetPartBars)(CurrentStyleId, part, bars, longer && answer == Answer::Yes,
                                 !longer && answer == Answer::No);
    });
}

void StyleEditor::SetTempo() {
    constexpr double beyondAnyTempo = 1e6;
    const int32_t old = Engine(SmfGetTempo)(StyleSeqId());
    Engine(SmfSetTempo)(StyleSeqId(), static_cast<int32_t>(std::clamp<double>(txtTempo.Number(), 0, beyondAnyTempo)));
    const int32_t kept = Engine(SmfGetTempo)(StyleSeqId());
    if (kept != old) Engine(SmfSetDirty)(StyleSeqId());
    txtTempo.ShowValue(kept);
}

void StyleEditor::ChangeTimesig() {
    NumberField::EndEdit();
    StopPlayingAndWait();
    if (IsEvent(EventAfter(StyleSeqId(), 0).id))
        Tell("Warning, changing the Timesignature will erase all the MIDI events in the sequence.");
    const std::optional<Metre> metre = PickTimesignature(StyleSeqId(), this);
    if (!metre) return;
    Engine(SmfSetTimesig)(StyleSeqId(), metre->beats, metre->beatValue, metre->ticksPerQuarter);  // makes its undo step
    DisplayStyle();
}

// The current track

void StyleEditor::SelectTrack(int32_t row) {
    NumberField::EndEdit();
    if (StyleRecording && SettingsOfRow(row).DestChan < 0) StopPlayingAndWait();  // no track there could hold the take
    EditedPart.TrackNr = row;
    SetTrack();
    SetMute();
    if (!chkAllTracks.isChecked()) AllNotesOff();
    seqView.ShowChannels();
    TabPanel1.DisplayTrack();
}

/// Tells the engine where the MIDI keyboard sounds and records.
void StyleEditor::SetTrack() {
    const int32_t row = EditedPart.TrackNr;
    const CTrack track = SettingsOfRow(row);
    if (track.TrackNr >= 0) return Engine(SetStyleEditorTrack)(track.TrackNr, track.DestChan);
    Engine(SetStyleEditorTrack)(row, row);  // a channel that no track plays yet
}

void StyleEditor::SetMute() {
    for (int32_t row = 0; row < 16; ++row)
        Engine(SetChannelMute)(row, !chkAllTracks.isChecked() && row != EditedPart.TrackNr);
}

/// The note keys play the current track as a MIDI keyboard does.
void StyleEditor::KeyChanged(int32_t key, bool down) {
    constexpr int32_t downToBassDrum = -4;  // white keys, so that the first one plays C3
    if (down && TabPanel1.TakesKeys()) return;
    for (const NoteKey& noteKey : NoteKeys(downToBassDrum))
        if (Engine(GetKeyCode)(noteKey.liveKey) == key) PlayNote(noteKey.note, down);
}

void StyleEditor::PlayNote(int32_t note, bool down) {
    if (std::exchange(notesDown_.at(note), down) == down) return;
    Engine(MidiPortReceiveShort)(down ? MidiStatus::NoteOn : MidiStatus::NoteOff, note, PianoVelocity);
}

// Audition

void StyleEditor::PlayOrStop() {
    NumberField::EndEdit();
    if (JustStopped()) return;
    if (btnPlay.Caption() == "Stop") return StopPlayingAndWait();
    const int32_t part = EditedPart.PartNr, row = EditedPart.TrackNr;
    if (part < 1) return;

    Audition audition{.part = part, .metronome = chkMetronome.isChecked()};
    if (chkRecord.isChecked()) {
        audition.take = "Record Track (Variation " + PartName(CurrentStyleId, part) + ", Track " +
                        QByteArray::number(row + 1) + ')';
        if (SettingsOfRow(row).DestChan < 0)
            EditStyle(audition.take, [&] { StyleTrackDefault(CurrentStyleId, part, TrackOfRow(part, row)); });
    }
    audition.showTime = [this](const QString& time) { ShowTime(time); };
    audition.ended = [this] { btnPlay.SetCaption("Play"); };
    Engine(SendControlData)();
    if (PlayVariation(std::move(audition))) btnPlay.SetCaption("Stop");
}

void StyleEditor::SetChord() {
    constexpr int32_t noBass = 0;
    StopPlayingAndWait();
    Engine(StyleEditorSetChord)(popPlayChordNote.currentIndex(), popPlayChordType.currentIndex(), noBass);
}
