// The edits that change notes and controllers where they stand.

#include <array>
#include <bitset>

#include "platform/Forms.h"
#include "platform/Look.h"
#include "sequencer/edits/ChosenTrack.h"
#include "sequencer/edits/EditFields.h"
#include "shared/engine/Engine.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/play/Edits.h"
#include "shared/program/Command.h"

using namespace GlobalStuff;

namespace {

void PlaceResolution(PopUpMenuZeph& popResolution, int top) {
    constexpr int eighth = 2;
    PlaceRow(popResolution, "Resolution:", {92, top, 168, 22});
    SetHelpTag(&popResolution, "Snap inserted and edited notes to the specified interval.");
    popResolution.SetRowsNoAction({"Quarter", "Quarter Triplet", "Eighth", "Eighth Triplet", "Sixteenth",
                                   "Sixteenth Triplet", "32nd", "32nd Triplet"},
                                  eighth);
}

struct seqQuantize final : EditDialog {
    seqQuantize() : EditDialog("seqQuantize", "Quantize", {300, 263}) {
        bars.PlaceAt(24);
        PlaceResolution(popResolution, 64);
        channels.PlaceAt(109);
        PlaceButtons();
    }

    bool Apply() override {
        EditSong([this] {
            Engine(SmfEditQuantize)(CurrentSeqId, bars.From(), bars.Thru(), channels.Mask(),
                                    popResolution.currentIndex());
        });
        return true;
    }

    BarFields bars{this};
    PopUpMenuZeph popResolution{this};
    ChannelBoxes channels{this};
};

struct TrackQuantize final : EditDialog {
    explicit TrackQuantize(const ChosenTrack& chosen)
        : EditDialog("seqQuantize", "Quantize", {300, 109}), track(chosen) {
        PlaceResolution(popResolution, 24);
        PlaceButtons();
    }

    bool Apply() override {
        EditStyle(track.UndoName("Quantize"), [this] {
            Engine(SmfEditQuantize)(track.slot, track.firstBar, track.lastBar, track.Mask(),
                                    popResolution.currentIndex());
        });
        return true;
    }

    const ChosenTrack track;
    PopUpMenuZeph popResolution{this};
};

struct seqTranspose final : EditDialog {
    static constexpr int octave = 12;

    seqTranspose() : EditDialog("seqTranspose", "Transpose", {300, 279}) {
        bars.PlaceAt(24);
        PlaceRow(popSemitones, "Semitones", {92, 64, 70, 22});
        channels.PlaceAt(104);
        Place(chkChords, {92, 196, 100, 20});
        PlaceButtons();
        popSemitones.SetRowsNoAction(NumberRows(-octave, octave), octave);
        channels.Check(std::bitset<16>().set().reset(MidiChannel::Drums));
        chkChords.setChecked(true);
    }

    bool Apply() override {
        EditSong([this] {
            Engine(SmfEditTranspose)(CurrentSeqId, bars.From(), bars.Thru(), channels.Mask(),
                                     popSemitones.currentIndex() - octave, chkChords.isChecked());
        });
        return true;
    }

    BarFields bars{this};
    PopUpMenuZeph popSemitones{this};
    ChannelBoxes channels{this};
    CCheckBox chkChords{"Chords", this};
};

struct seqHumanize final : EditDialog {
    seqHumanize() : EditDialog("SeqHumanize", "Humanizer", {304, 355}) {
        bars.PlaceAt(20);
        PlaceRow(popBass, "Basspatch variety", {160, 58, 100, 22});
        PlaceRow(popPitch, "Pitch variety", {160, 88, 100, 22});
        PlaceRow(popVelocity, "Velocity variety", {160, 118, 100, 22});
        PlaceRow(popStart, "Notestart variety", {160, 148, 100, 22});
        PlaceRow(popLength, "Notelength variety", {160, 178, 100, 22});
        channels.PlaceAt(216);
        PlaceButtons();
        for (PopUpMenuZeph* variety : findChildren<PopUpMenuZeph*>()) variety->SetRowsNoAction(NumberRows(0, 10));
    }

    bool Apply() override {
        EditSong([this] {
            Engine(SmfEditHumanize)(CurrentSeqId, bars.From(), bars.Thru(), channels.Mask(), popBass.currentIndex(),
                                    popPitch.currentIndex(), popVelocity.currentIndex(), popStart.currentIndex(),
                                    popLength.currentIndex());
        });
        return true;
    }

    BarFields bars{this};
    PopUpMenuZeph popBass{this};
    PopUpMenuZeph popPitch{this};
    PopUpMenuZeph popVelocity{this};
    PopUpMenuZeph popStart{this};
    PopUpMenuZeph popLength{this};
    ChannelBoxes channels{this};
};

struct seqAdjust final : EditDialog {
    seqAdjust() : EditDialog("seqAdjust", "Adjust events", {332, 418}) {
        PlaceRow(txtFrom1, "New Value Range", {144, 24, 56, 22});
        AddLabel(this, "Thru", {200, 24, 56, 22}, Qt::AlignHCenter);
        Place(txtThru1, {256, 24, 56, 22});
        include.PlaceAt(84, popControllerType);
        bars.PlaceAt(128);
        channels.PlaceAt(172);
        Place(chkNotes, {92, 278, 100, 20});
        Place(chkControllers, {92, 310, 100, 20});
        Place(popControllerType, {196, 309, 64, 22});
        PlaceButtons();
        chkNotes.setChecked(true);
        chkControllers.setChecked(true);

        for (PushButton* button : {&include.btnIncludeAll, &include.btnIncludeNone}) {
            On(*button, "seqAdjust.Include", [this] {
                bars.txtFrom.clear();
                bars.txtThru.clear();
            });
        }
    }

    bool Apply() override {
        constexpr int32_t highest = 127;
        const int32_t high = txtThru1.text().trimmed().isEmpty() ? highest : WholeNumber(txtThru1);
        EditSong([&] {
            Engine(SmfEditAdjust)(CurrentSeqId, bars.From(), bars.Thru(), channels.Mask(), chkNotes.isChecked(),
                                  chkControllers.isChecked(), popControllerType.currentIndex(), WholeNumber(txtFrom1),
                                  high);
        });
        return true;
    }

    NumberField txtFrom1{this};
    NumberField txtThru1{this};
    IncludeButtons include{this};
    BarFields bars{this};
    ChannelBoxes channels{this};
    CCheckBox chkNotes{"Notes", this};
    CCheckBox chkControllers{"Controllers", this};
    PopUpMenuZeph popControllerType{this};
};

struct seqChannels final : EditDialog {
    seqChannels() : EditDialog("SeqChannels", "Switch channels", {300, 549}) {
        bars.PlaceAt(24);
        AddLabel(this, "Old", {92, 72, 50, 20});
        AddLabel(this, "New channel", {160, 72, 100, 20});
        int channel = 0;
        for (PopUpMenuZeph*& row : popNewChannel) {
            const int top = 100 + 24 * channel;
            AddLabel(this, QString::number(channel + 1) + "   ->", {82, top, 60, 22}, Qt::AlignRight);
            row = new PopUpMenuZeph(this);
            PlaceAs(*row, "popNewChannel" + QString::number(channel), {160, top, 100, 22});
            row->SetRowsNoAction(NumberRows(1, 16), channel++);
        }
        PlaceButtons();
    }

    bool Apply() override {
        QByteArray map;
        for (const PopUpMenuZeph* row : popNewChannel) map += static_cast<char>(row->currentIndex());
        EditSong([&] { Engine(SmfEditChannels)(CurrentSeqId, bars.From(), bars.Thru(), BytesOf(map)); });
        return true;
    }

    BarFields bars{this};
    std::array<PopUpMenuZeph*, 16> popNewChannel{};
};

void QuantizeTrack() {
    if (const auto track = ChosenTrack::Find()) RunEdit<TrackQuantize>(*track);
}

const Command editQuantize("EditQuantize", RunEdit<seqQuantize>);
const Command trackQuantize("TrackQuantize", QuantizeTrack, WindowId::StyleEditor);
const Command editTranspose("EditTranspose", RunEdit<seqTranspose>);
const Command editHumanize("EditHumanize", RunEdit<seqHumanize>);
const Command editAdjust("EditAdjust", RunEdit<seqAdjust>);
const Command editChannels("EditChannels", RunEdit<seqChannels>);

}  // namespace
