#include "style/editor/TrackPanel.h"

#include <QScopeGuard>
#include <QTabBar>
#include <algorithm>

#include "platform/Forms.h"
#include "shared/engine/Engine.h"
#include "shared/engine/Events.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/Instruments.h"
#include "shared/music/Texts.h"
#include "shared/program/MainWindows.h"
#include "style/editor/StyleNames.h"
#include "views/strips/StripEdits.h"

using namespace GlobalStuff;

namespace {

constexpr int longestName = 8;  // that a style file keeps

QStringList ChannelNames() {
    QStringList names;
    for (int32_t channel = firstStyleChannel; channel < 16; ++channel) names << QString::number(channel + 1);
    return names;
}

/// -1 for a channel that keyboards don't play.
int RowOfChannel(int32_t channel) { return std::max(channel - firstStyleChannel, -1); }

/// Where a track sounds that has no channel in the control area: as in the variation, else on an upper channel, though
/// not on that of the drums.
int32_t ChannelOfTrack(int32_t track) {
    if (const int32_t channel = SettingsOfRow(track).DestChan; channel >= 0) return channel;
    if (track >= firstStyleChannel) return track;
    return track + firstStyleChannel == MidiChannel::Drums ? 15 : track + firstStyleChannel;
}

void SendEvent(int32_t slot, int32_t eventId, int32_t channel) {
    const auto values = ValuesOf(slot, eventId, "EventList.EditFinish");
    const int32_t kind = values ? KindOfStatus(Engine(SmfGetEventStatus)(slot, eventId)) : 0;
    if (kind == MidiStatus::Program) {
        PatchNumbers patch;
        Engine(SmfGetPatchMsbLsb)(slot, eventId, &patch.program, &patch.msb, &patch.lsb);
        SendPatch(channel, patch);
    } else if (IsChannelMessage(kind)) {
        Engine(MidiPortSendShort)(kind + channel, values->value1, values->value2);
    }
}

}  // namespace

TrackPanel::TrackPanel(QWidget* form) : QTabWidget(form) {
    addTab(&parameters_, "Track parameters");
    addTab(&controlEvents_, "Control events");
    addTab(&mutes_, "Mute");
    setFocusPolicy(Qt::NoFocus);
    tabBar()->setFocusPolicy(Qt::NoFocus);
    PlaceAs(*this, "TabPanel1", {493, 4, 378, 376});
    LayoutParameters();
    LayoutControlEvents();
    LayoutMutes();
    Connect();
}

std::vector<TrackPanel::Setting> TrackPanel::Settings() {
    using namespace TrackFieldCode;
    return {
        {&popChordNote, "StyleEditor.popChordNote.Change", SourceRoot, &CTrack::ChordNote},
        {&popChordType, "StyleEditor.popChordType.Change", SourceType, &CTrack::ChordType},
        {&popTranspositionType, "StyleEditor.popTranspositionType.Change", Ntt, &CTrack::Ntt},
        {&popNoteLow, "StyleEditor.popNoteLow.Change", LowNote, &CTrack::NoteLowLimit},
        {&popNoteHigh, "StyleEditor.popNoteHigh.Change", HighNote, &CTrack::NoteHighLimit},
        {&popHighKey, "StyleEditor.popHighKey.Change", HighKey, &CTrack::HighKey},
        {&popRetriggerRule, "StyleEditor.popRetriggerRule.Change", Retrigger, &CTrack::RetriggerRule},
        {&popNoteTransposRule, "StyleEditor.popNoteTransposRule.Change", Ntr, &CTrack::Ntr},
    };
}

void TrackPanel::LayoutParameters() {
    AddLabel(&parameters_, "Apply changes to:", {507, 43, 129, 20});
    Place(PopApplyParts, {639, 43, 182, 20},
          "The changes made to the settings below will be applied to all the variations specified here.");
    AddLabel(&parameters_, "Track name:", {507, 87, 111, 20});
    Place(txtTrackName, {639, 86, 88, 22}, "Name of the track in maximum 8 characters.");
    Place(checkDrumTrack, {746, 86, 75, 20}, "Indicates that this is a drum track. ");
    AddLabel(&parameters_, "Destination channel:", {507, 120, 129, 20});
    Place(popDestChan, {639, 120, 63, 20},
          "Channel where the track will be played. Only channel 9 thru 16 will work in Yamaha keyboards. Usually 10 is "
          "for drums and 11 for bass.");
    AddLabel(&parameters_, "Source chord:", {507, 152, 111, 20});
    Place(popChordNote, {639, 152, 63, 20},
          "Indicates in which chord the notes in this track are played.  E.g. CMaj7 will contain the notes c-e-g-b.");
    Place(popChordType, {714, 152, 107, 20}, "Source chord type.");
    AddLabel(&parameters_, "Transposition type:", {507, 184, 129, 20});
    Place(popTranspositionType, {639, 184, 182, 20},
          "Defines how the notes in track are transposed according to the played chords.");
    AddLabel(&parameters_, "Note range:", {507, 216, 111, 20});
    Place(popNoteLow, {639, 216, 77, 20},
          "Specify the lowest note allowed in this track. Lower notes will be raised an octave.");
    Place(popNoteHigh, {744, 216, 77, 20},
          "Specify the highest note allowed in this track. Higher notes will be lowered an octave.");
    AddLabel(&parameters_, "High key:", {507, 248, 111, 20});
    Place(popHighKey, {639, 248, 63, 20},
          "If the base key of the chord played is higher then the high-key then all the notes played will be lowered "
          "an octave.");
    AddLabel(&parameters_, "Retrigger rule:", {507, 280, 129, 20});
    Place(popRetriggerRule, {639, 280, 182, 20},
          "Defines what happens to notes that are still sounding (between note-on and note-off) when a chord change "
          "occurs. ");
    AddLabel(&parameters_, "Note transpos. rule:", {507, 312, 129, 20});
    Place(popNoteTransposRule, {639, 312, 182, 20},
          "Indicates wether the notes are transposed or not. Drum tracks should be \"root fixed\" all other tracks "
          "should be \"root trans\" ");

    QStringList notes;
    for (int32_t note = 0; note < 128; ++note) notes << NoteName(note);
    txtTrackName.setMaxLength(longestName);
    popDestChan.SetRowsNoAction(ChannelNames());
    popChordNote.SetRowsNoAction(RootNames());
    popChordType.SetRowsNoAction(ChordTypeNames(" "));
    popTranspositionType.SetRowsNoAction({"Bypass", "Melody", "Chord", "Bass", "M.minor", "H.minor"});
    popNoteLow.SetRowsNoAction(notes);
    popNoteHigh.SetRowsNoAction(notes);
    popHighKey.SetRowsNoAction(RootNames());
    popRetriggerRule.SetRowsNoAction({"Stop", "Pitch shift", "Pitch shift to root", "Retrigger", "Retrigger to root"});
    popNoteTransposRule.SetRowsNoAction({"Root trans", "Root fixed"});
}

void TrackPanel::LayoutControlEvents() {
    AddLabel(&controlEvents_, "Destination channel for control area:", {506, 41, 236, 20});
    Place(popDestChanControlArea, {762, 41, 63, 20},
          "Channel where the instrument settings shown in the eventlist above will be applied. Only channel 9 thru 16 "
          "will work in Yamaha keyboards. Usually 10 is for drums and 11 for bass.");
    Place(eventList, {500, 69, 364 - EventList::ScrollBarWidth, 288},
          "The control area contains the instrument settings for each track.");
    popDestChanControlArea.SetRowsNoAction(ChannelNames());
}

void TrackPanel::LayoutMutes() {
    AddLabel(&mutes_, "Note mute:", {504, 39, 83, 20});
    Place(btnNoteAll, {599, 38, 89, 22});
    Place(btnNoteNone, {713, 38, 96, 22});
    checkNoteMute = AddMuteBoxes("checkNoteMute", RootNames(), {504, 64, 46, 20},
                                 "You can create separate tracks for different chord root notes. The track will only "
                                 "be played in chord root notes that are checked here. ");
    AddLabel(&mutes_, "Chord mute:", {504, 128, 83, 20});
    Place(btnChordAll, {599, 127, 89, 22});
    Place(btnChordNone, {713, 127, 96, 22});
    checkChordMute = AddMuteBoxes("checkChordMute", ChordTypeNames("Maj"), {504, 154, 84, 20},
                                  "You can create separate tracks for different chord types. The track will only be "
                                  "played in chord types that are checked here. ");
}

std::vector<CCheckBox*> TrackPanel::AddMuteBoxes(const QString& name, const QStringList& captions, QRect first,
                                                 const QString& helpTag) {
    constexpr int rightEdge = 865;
    const int columns = (rightEdge - first.x()) / first.width();
    std::vector<CCheckBox*> boxes;
    for (int i = 0; i < captions.size(); ++i) {
        CCheckBox& box = *boxes.emplace_back(new CCheckBox(captions[i], &mutes_));
        PlaceAs(box, name + QString::number(i),
                first.translated(i % columns * first.width(), i / columns * first.height()), helpTag);
        On(box, "StyleEditor.checkMute().Action", [this] { UpdateMutes(); });
    }
    return boxes;
}

void TrackPanel::Connect() {
    for (const Setting& setting : Settings())
        On(*setting.popUp, setting.place,
           [this, field = setting.field](int row) { Update(EditedPart.PartNr, field, row); });
    On(txtTrackName, "StyleEditor.txtTrackName.LostFocus",
       [this] { Update(EditedPart.PartNr, TrackFieldCode::Name, 0, Convert(txtTrackName.text()).left(longestName)); });
    On(checkDrumTrack, "StyleEditor.checkDrumTrack.Action", [this](bool drums) {
        Update(EditedPart.PartNr, TrackFieldCode::Drum, drums);
        emit StripsChanged();
    });
    On(popDestChan, "StyleEditor.popDestChan.Change", [this](int row) {
        Update(EditedPart.PartNr, TrackFieldCode::Channel, firstStyleChannel + row);
        DisplayStyle();
    });
    On(popDestChanControlArea, "StyleEditor.popDestChanControlArea.Change", [this](int row) {
        Update(controlArea, TrackFieldCode::Channel, firstStyleChannel + row);
        emit StripsChanged();
    });
    On(btnNoteAll, "StyleEditor.btnNoteAll.Action", [this] { CheckAll(checkNoteMute, true); });
    On(btnNoteNone, "StyleEditor.btnNoteNone.Action", [this] { CheckAll(checkNoteMute, false); });
    On(btnChordAll, "StyleEditor.btnChordAll.Action", [this] { CheckAll(checkChordMute, true); });
    On(btnChordNone, "StyleEditor.btnChordNone.Action", [this] { CheckAll(checkChordMute, false); });
    On(*tabBar(), &QTabBar::tabBarClicked, "StyleEditor.TabPanel1.MouseDown", [] { NumberField::EndEdit(); });
}

// Showing

void TrackPanel::ShowScopes(const QString& variation) {
    PopApplyParts.SetRowsNoAction(variation.isEmpty() ? QStringList() : ScopeNames(variation));
}

void TrackPanel::DisplayTrack() {
    ShowSettings();
    eventList.ListEvents(1);
    eventList.SetCursor(1);
}

void TrackPanel::ShowSettings() {
    const CTrack track = SettingsOfRow(EditedPart.TrackNr);
    txtTrackName.ShowValue(Decode(track.Name));
    checkDrumTrack.SetValueNoAction(track.DrumTrack);
    popDestChan.SetIndexWithoutAction(RowOfChannel(track.DestChan));
    for (const Setting& setting : Settings()) setting.popUp->SetIndexWithoutAction(track.*setting.value);
    for (size_t root = 0; root < checkNoteMute.size(); ++root)
        checkNoteMute[root]->SetValueNoAction(track.NoteMute.at(root));
    for (size_t type = 0; type < checkChordMute.size(); ++type)
        checkChordMute[type]->SetValueNoAction(track.ChordMute.at(type));

    CTrack initial;
    initial.GetTrack(CurrentStyleId, controlArea, SimpleChanToTrack(controlArea, EditedPart.TrackNr));
    popDestChanControlArea.SetIndexWithoutAction(RowOfChannel(initial.DestChan));
}

// Changing

/// The engine makes the undo step, one for equal changes in a row.
void TrackPanel::Update(int32_t part, int32_t field, int32_t value, const QByteArray& text) {
    if (field != TrackFieldCode::Name) NumberField::EndEdit();
    const int32_t scope = std::max<int32_t>(PopApplyParts.currentIndex(), UpdateScope::Part);
    const int32_t track = SimpleChanToTrack(part, EditedPart.TrackNr);
    if (EditedPart.PartNr > 0) Engine(StyleTrackUpdate)(CurrentStyleId, part, track, field, value, scope, text);
    ShowSettings();
}

void TrackPanel::CheckAll(std::span<CCheckBox* const> boxes, bool value) {
    for (CCheckBox* box : boxes) box->SetValueNoAction(value);
    UpdateMutes();
}

/// Always for the shown variation alone.
void TrackPanel::UpdateMutes() {
    const CTrack old = SettingsOfRow(EditedPart.TrackNr);
    CTrack track = old;
    for (size_t root = 0; root < checkNoteMute.size(); ++root)
        track.NoteMute.at(root) = checkNoteMute[root]->isChecked();
    for (size_t type = 0; type < checkChordMute.size(); ++type)
        track.ChordMute.at(type) = checkChordMute[type]->isChecked();
    if (track.DestChan < 0) return ShowSettings();
    if (track.NoteMute == old.NoteMute && track.ChordMute == old.ChordMute) return;
    Engine(StyleSaveUndo)(
        CurrentStyleId, QByteArray(" Settings Edit (Variation " + PartName(CurrentStyleId, track.PartNr) + ", Track " +
                                   QByteArray::number(track.TrackNr + 1) + ')'));
    track.SetTrack();
}

// The list of the control area

ListedEvents TrackPanel::EventsToList() const {
    ListedEvents listed{.slot = SequenceSlot::OfStyle(CurrentStyleId), .channel = EditedPart.TrackNr + 1};
    int32_t part = controlArea;
    Engine(StyleGetPartBars)(CurrentStyleId, &part, &listed.barOffset, &listed.barLength);
    return listed;
}

void TrackPanel::ChangeEvents(const std::function<void()>& work) {
    work();
    eventList.ListEvents();
    emit StripsChanged();
}

void TrackPanel::InListedPart(const std::function<void()>& work) {
    if (CurrentWindow != WindowId::StyleEditor) return work();  // the engine's variation is the live band's
    Engine(StyleSetPart)(controlArea);
    const auto back = qScopeGuard([] { Engine(StyleSetPart)(EditedPart.PartNr); });
    work();
}

/// The setting is heard at once.
void TrackPanel::EditEnded(int32_t eventId, bool changed) {
    CTrack initial;
    initial.GetTrack(CurrentStyleId, controlArea, EditedPart.TrackNr);
    if (initial.DestChan < 0) {  // its settings would go nowhere
        initial.DestChan = ChannelOfTrack(EditedPart.TrackNr);
        if (changed) initial.SetTrack();
        ShowSettings();
    }
    SendEvent(SequenceSlot::OfStyle(CurrentStyleId), eventId, initial.DestChan);
}
