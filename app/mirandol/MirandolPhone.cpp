// The form, and the rows of channels and percussion.

#include "mirandol/MirandolPhone.h"

#include <QScopeGuard>
#include <algorithm>
#include <utility>
#include <vector>

#include "mirandol/GeneratorDialogs.h"
#include "platform/Forms.h"
#include "platform/Look.h"
#include "platform/Picture.h"
#include "shared/engine/Engine.h"
#include "shared/play/Edits.h"
#include "shared/play/Transport.h"
#include "shared/program/Command.h"
#include "views/ChannelEditors.h"

using namespace GlobalStuff;

namespace {

const Command windowMirandol("WindowMirandol", MirandolPhone::Open);

constexpr int rowDistance = 24;
constexpr int32_t percussionSlots = 8;

QString NameInRow(const char* control, int32_t row) { return QString("%1(%2)").arg(control).arg(row); }

QString ChannelCaption(int32_t channel) {
    if (channel == MidiChannel::Drums) return "drums";
    return channel == MidiChannel::Bass ? "bass" : QString::number(channel + 1);
}

void AddCaption(QWidget* form, const QString& caption, QRect place, Qt::Alignment side = Qt::AlignLeft) {
    QLabel& label = AddLabel(form, caption, place, side);
    QPalette colours = label.palette();
    colours.setColor(QPalette::WindowText, Qt::white);
    label.setPalette(colours);
}

void PaintWallPaper(QWidget& form) {
    constexpr Picture tile("darkgrey");
    QPalette colours = form.palette();
    colours.setBrush(QPalette::Window, QBrush(QColor(0x4D, 0x4B, 0x4A), tile.Scaled(tile.Size())));
    form.setPalette(colours);
    form.setAutoFillBackground(true);
}

/// Reports at the release.
void SetUp(CSlider& slider, int value) {
    slider.setTracking(false);
    slider.setPageStep(20);
    QPalette colours;
    colours.setColor(QPalette::Highlight, QColor(0x00, 0x68, 0xA6));  // the usual blue is lost on the dark ground
    slider.setPalette(colours);
    slider.SetValueWithoutAction(value);
}

void Fill(PopUpMenuZeph& popUp, const std::vector<PopUpEntry>& entries) {
    const QuietChange quiet = popUp.Quiet();
    popUp.clear();
    for (const PopUpEntry& entry : entries) popUp.addItem(entry.text, entry.identifier);
}

/// With what it plays, also when that has been edited into a kind for other channels.
std::vector<PopUpEntry> OfferedTo(int32_t channel, std::vector<PopUpEntry> entries) {
    const int32_t played = Engine(MirandolGetChannelIdent)(channel);
    std::erase_if(entries,
                  [=](const PopUpEntry& entry) { return !entry.channels[channel] && entry.identifier != played; });
    return entries;
}

void EditLoop(int32_t channel) {
    int32_t loopChannel = -1, tick = 0;
    Engine(MirandolGetChannelLoop)(channel, &loopChannel, &tick);
    LoopEditInit();
    OpenChannelEditor(WindowId::EventList, loopChannel, Engine(SmfTicksToBars)(SequenceSlot::Loops, tick));
}

void CloseLoopEditors() {
    LoopEditFinish();
    for (const int32_t id : {WindowId::EventList, WindowId::PianoRoll, WindowId::Sequencer, WindowId::Staff})
        if (MainWindow* editor = MainWindow::Find(id)) editor->close();
}

}  // namespace

MirandolPhone::ChannelRow::ChannelRow(int32_t number, QWidget* form)
    : channel(number),
      chkAutoInstrument({}, form),
      chkMute({}, form),
      popChannelInstrument(form),
      sliderVolume(127, form),
      btnEdit("Edit", form) {
    const int top = 131 + channel * rowDistance;
    AddCaption(form, ChannelCaption(channel), {20, top, 62, 20}, Qt::AlignHCenter);
    PlaceAs(chkAutoInstrument, NameInRow("chkAutoInstrument", channel), {94, top, 16, 20},
            "Auto-conductor will change instrument on this channel automatically if checked.");
    PlaceAs(chkMute, NameInRow("chkMute", channel), {132, top, 16, 20},
            "Left click to mute/unmute the channel. Right click to solo/unsolo (mute all other channels).");
    PlaceAs(popChannelInstrument, NameInRow("popChannelInstrument", channel), {165, top, 245, 20},
            "Select a note generator (first part of the list) or MIDI-loop (last part of the list) for this channel.");
    PlaceAs(sliderVolume, NameInRow("sliderVolume", channel), {422, top + 2, 100, 16});
    PlaceAs(btnEdit, NameInRow("btnEdit", channel), {543, top - 1, 52, 22});
    chkMute.setContextMenuPolicy(Qt::CustomContextMenu);
    SetUp(sliderVolume, 80);
}

MirandolPhone::PercussionRow::PercussionRow(int32_t number, QWidget* form)
    : slot(number), popPercussion(form), btnEditPercussion("Edit", form) {
    const int top = 240 + slot * rowDistance;
    PlaceAs(popPercussion, NameInRow("popPercussion", slot), {650, top, 212, 20}, "Select a percussion instrument.");
    PlaceAs(btnEditPercussion, NameInRow("btnEditPercussion", slot), {868, top - 1, 52, 22},
            "Edit the percussion instrument definition.");
}

MirandolPhone::MirandolPhone() : MainWindow(Number) {
    setWindowFlags(Qt::Window | Qt::CustomizeWindowHint | Qt::WindowTitleHint | Qt::WindowMinimizeButtonHint |
                   Qt::WindowCloseButtonHint);
    constexpr QSize allControls(940, 535);
    form_->setMinimumSize(allControls);
    SetFormSize(allControls);
    PaintWallPaper(*form_);
    CreateControls();
    for (int32_t channel = 0; channel < 16; ++channel) Connect(channels_.emplace_back(channel, form_));
    for (int32_t slot = 0; slot < percussionSlots; ++slot) Connect(percussion_.emplace_back(slot, form_));
    Connect();
    ShowConductor();
    PopulateInstruments();
    PopulatePercussion();
    MirandolPlay.Tick = [this] { Tick(); };
}

MirandolPhone::~MirandolPhone() { MirandolPlay.Tick = {}; }

void MirandolPhone::CreateControls() {
    Place(btnPlay, {20, 14, 62, 22});
    Place(chkRecord, {105, 15, 16, 20},
          "Record MIDI sequence while playing, result can be edited and saved in the Sequencer windows.");
    AddCaption(form_, "record", {122, 15, 50, 20});
    Place(chkAuto, {176, 15, 16, 20}, "Auto-conductor will change chordsequence and tempo automatically if checked.");
    AddCaption(form_, "auto", {195, 15, 46, 20});
    AddCaption(form_, "generator", {253, 15, 67, 20}, Qt::AlignRight);
    Place(sliderGeneratorLoops, {332, 17, 100, 16}, "Adjust the choice for more note generators or more MIDI loops.");
    AddCaption(form_, "loops", {444, 15, 46, 20});
    AddCaption(form_, "tempo", {517, 15, 41, 20}, Qt::AlignRight);
    Place(txtTempo, {570, 14, 52, 22});
    AddCaption(form_, "beats/bar", {629, 15, 60, 20}, Qt::AlignRight);
    Place(popBeats, {701, 15, 68, 20});
    AddCaption(form_, "ticks/beat", {781, 15, 59, 20}, Qt::AlignRight);
    Place(popTicks, {852, 15, 68, 20});
    AddCaption(form_, "chord sequence: ", {20, 56, 107, 20});
    Place(txtChordsSequence, {127, 55, 793, 22});

    AddCaption(form_, "channel", {20, 99, 62, 20}, Qt::AlignHCenter);
    AddCaption(form_, "auto", {83, 99, 37, 20}, Qt::AlignHCenter);
    AddCaption(form_, "mute", {122, 99, 37, 20}, Qt::AlignHCenter);
    AddCaption(form_, "instrument", {184, 99, 123, 20}, Qt::AlignHCenter);
    Place(btnNewNoteGenerator, {319, 98, 63, 22}, "Add new note generator definition");
    Place(chkVolEdit, {432, 99, 16, 20},
          "If checked the volume will be changed in the settings of the MIDI loop or in the instrument definitions and "
          "thus possibly effect other arrangements.  If not checked the volume will be changed in this arrangement "
          "only.");
    AddCaption(form_, "volume", {460, 99, 62, 20});
    AddCaption(form_, "percussion", {656, 208, 103, 20}, Qt::AlignHCenter);
    Place(btnNewPercussion, {760, 207, 61, 22}, "Add new percussion generator definition");

    chkAuto.SetValueNoAction(true);
    SetUp(sliderGeneratorLoops, 50);
    txtTempo.ShowValue(120);
    popBeats.SetRowsNoAction({"2", "3", "4", "5", "6", "7"}, 4 - fewestBeats);
    popTicks.SetRowsNoAction({"2", "3", "4", "5", "6"}, 4 - fewestTicks);
}

void MirandolPhone::Connect() {
    const auto setArrangement = [this] { SetArrangement(); };
    On(btnPlay, "MirandolPhone.btnPlay.Action", [this] { btnPlay.Caption() == "Play" ? Play() : Stop(); });
    On(chkRecord, "MirandolPhone.chkRecord.Action", [this] { SwitchRecording(); });
    On(chkAuto, "MirandolPhone.chkAuto.Action", [this] {
        form_->setFocus();
        SetArrangement();
        ShowConductor();
    });
    On(sliderGeneratorLoops, "MirandolPhone.sliderGeneratorLoops.ValueChanged", setArrangement);
    On(txtTempo, "MirandolPhone.txtTempo.LostFocus", setArrangement);
    On(popBeats, "MirandolPhone.popBeats.Change", setArrangement);
    On(popTicks, "MirandolPhone.popTicks.Change", setArrangement);
    On(txtChordsSequence, &ChordField::Committed, "MirandolPhone.txtChordsSequence.LostFocus", setArrangement);
    On(btnNewNoteGenerator, "MirandolPhone.btnNewNoteGenerator.Action", [this] {
        NewNoteGenerator(this);
        PopulateInstruments();
    });
    On(btnNewPercussion, "MirandolPhone.btnNewPercussion.Action", [this] {
        NewPercussionGenerator(this);
        PopulatePercussion();
    });
}

void MirandolPhone::Connect(ChannelRow& row) {
    On(row.chkAutoInstrument, "MirandolPhone.chkAutoInstrument.Action", [this, &row] { SetArrangementChannel(row); });
    On(row.chkMute, "MirandolPhone.chkMute.Action", [this, &row] { SetArrangementChannel(row); });
    On(row.chkMute, &QWidget::customContextMenuRequested, "MirandolPhone.chkMute.Solo", [this, &row] { Solo(row); });
    On(row.popChannelInstrument, "MirandolPhone.popChannelInstrument.Change", [this, &row] { ChooseInstrument(row); });
    On(row.sliderVolume, "MirandolPhone.sliderVolume.ValueChanged", [this, &row](int volume) {
        SetArrangementChannel(row, volume, chkVolEdit.isChecked());
        if (chkVolEdit.isChecked()) PopulateInstruments();  // a note generator's entry names its volume
    });
    On(row.btnEdit, "MirandolPhone.btnEdit.Action", [this, &row] { Edit(row); });
}

void MirandolPhone::Connect(PercussionRow& row) {
    On(row.popPercussion, "MirandolPhone.popPercussion.Change", [this, &row] {
        Engine(MirandolActivatePercussion)(row.slot, row.popPercussion.currentData().toInt());
        ShowPercussion(row);
    });
    On(row.btnEditPercussion, "MirandolPhone.btnEditPercussion.Action", [this, &row] {
        EditPercussionGenerator(row.slot, this);
        PopulatePercussion();
    });
}

void MirandolPhone::Activate(bool back) {
    if (bEditLoops) CloseLoopEditors();
    MainWindow::Activate(back);
    if (back) return;
    PopulateInstruments();
    PopulatePercussion();
}

// Channels

void MirandolPhone::PopulateInstruments() {
    Engine(MirandolMidiLoopsInit)();
    const std::vector<PopUpEntry> entries = InstrumentEntries();
    for (ChannelRow& row : channels_) {
        Fill(row.popChannelInstrument, OfferedTo(row.channel, entries));
        ShowInstrument(row);
    }
}

/// What the engine has for the channel, whoever chose it.
void MirandolPhone::ShowInstrument(ChannelRow& row) {
    const int32_t identifier = Engine(MirandolGetChannelIdent)(row.channel), volume = VolumeOfChannel(row.channel);
    const bool isOther = std::exchange(row.identifier, identifier) != identifier;
    const bool hasOtherVolume = std::exchange(row.ownVolume, volume) != volume;
    if ((isOther || hasOtherVolume) && volume != noVolume) {
        row.sliderVolume.SetValueWithoutAction(volume);
        if (!isOther) SetArrangementChannel(row, volume);  // it may have been stored through another channel
    }
    row.popChannelInstrument.SetIndexWithoutAction(row.popChannelInstrument.findData(identifier));
    row.btnEdit.setVisible(identifier != LoopChoice::Nothing);
    SetHelpTag(&row.btnEdit, identifier >= LoopChoice::FirstGenerator ? "Edit the note generator definitions"
                                                                      : "Edit the MIDI loop in the sequencer windows.");
}

void MirandolPhone::ChooseInstrument(ChannelRow& row) {
    const int32_t identifier = row.popChannelInstrument.currentData().toInt();
    Engine(MirandolActivateMidiLoop)(row.channel, identifier);
    ShowInstrument(row);
    const bool isLoop = identifier != LoopChoice::Nothing && identifier < LoopChoice::FirstGenerator;
    if (isLoop) SetArrangementChannel(row, row.sliderVolume.value());  // it may bring no volume of its own
}

void MirandolPhone::SetArrangementChannel(const ChannelRow& row, int32_t volume, bool store) {
    Engine(MirandolSetArrangementChannel)(row.channel, row.chkAutoInstrument.isChecked(), row.chkMute.isChecked(),
                                          volume, store);
}

void MirandolPhone::Solo(const ChannelRow& alone) {
    const bool isSolo = std::all_of(channels_.begin(), channels_.end(),
                                    [&](const ChannelRow& row) { return row.chkMute.isChecked() == (&row != &alone); });
    for (ChannelRow& row : channels_) row.chkMute.setChecked(!isSolo && &row != &alone);
}

void MirandolPhone::Edit(ChannelRow& row) {
    // Meanwhile the auto-conductor leaves the channel alone, or the dialog would write into another generator.
    Engine(MirandolSetArrangementChannel)(row.channel, false, row.chkMute.isChecked(), noVolume, false);
    const auto release = qScopeGuard([&] { SetArrangementChannel(row); });
    if (Engine(MirandolGetChannelIdent)(row.channel) < LoopChoice::FirstGenerator) return EditLoop(row.channel);
    EditNoteGenerator(row.channel, this);
    PopulateInstruments();
}

// Percussion

void MirandolPhone::PopulatePercussion() {
    const std::vector<PopUpEntry> entries = PercussionEntries();
    for (PercussionRow& row : percussion_) {
        Fill(row.popPercussion, entries);
        ShowPercussion(row);
    }
}

void MirandolPhone::ShowPercussion(PercussionRow& row) {
    const int32_t id = DefinitionOfSlot(row.slot).id;
    row.popPercussion.SetIndexWithoutAction(row.popPercussion.findData(id));
    row.btnEditPercussion.setVisible(id != LoopChoice::Nothing);
}
