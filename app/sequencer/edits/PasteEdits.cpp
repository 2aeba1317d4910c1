// Paste and import: the clipboard, or a whole MIDI file, is added from a bar on.

#include "platform/Forms.h"
#include "platform/Messages.h"
#include "sequencer/edits/ChosenTrack.h"
#include "sequencer/edits/EditFields.h"
#include "shared/engine/Engine.h"
#include "shared/files/Files.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/StyleTracks.h"
#include "shared/play/Edits.h"
#include "shared/program/Command.h"

using namespace GlobalStuff;

namespace {

constexpr QSize formSize{300, 158};

/// If there is nothing, the user is told.
bool HasSource(PasteMode::Code mode) {
    if (Engine(SmfEditCanPaste)(ClipBoardId, mode)) return true;
    Tell(mode == PasteMode::Import ? "There is nothing to import." : "There is nothing to paste.");
    return false;
}

struct seqPaste final : EditDialog {
    explicit seqPaste(PasteMode::Code chosen)
        : EditDialog("seqPaste", chosen == PasteMode::Import ? "Import MIDI file" : "Paste", formSize), mode(chosen) {
        PlaceRow(txtBar, "Insert at bar:", {130, 24, 56, 22});
        PlaceRow(popChannel, "Channel:", {130, 64, 120, 22});
        PlaceButtons();
        popChannel.SetRowsNoAction(QStringList{"Unchanged"} + NumberRows(1, 16));
    }

    bool Apply() override {
        if (!HasSource(mode)) return false;
        EditSong([this] {
            Engine(SmfEditPaste)(CurrentSeqId, ClipBoardId, WholeNumber(txtBar), popChannel.currentIndex(), mode);
            LoadSequenceStyles(CurrentSeqId);
        });
        return true;
    }

    const PasteMode::Code mode;
    NumberField txtBar{this};
    PopUpMenuZeph popChannel{this};
};

/// Bars count from the start of the variation.
struct TrackPaste final : EditDialog {
    explicit TrackPaste(const ChosenTrack& chosen) : EditDialog("seqPaste", "Paste", formSize), track(chosen) {
        PlaceRow(txtBar, "Insert at bar:", {130, 44, 56, 22});
        PlaceButtons();
        txtBar.ShowValue(1);
    }

    bool Apply() override {
        const int32_t bar = WholeNumber(txtBar), length = track.lastBar - track.firstBar + 1;
        if (bar < 1 || bar > length) {
            Tell("Bar must be 1-" + QString::number(length) + ".");
            return false;
        }
        if (!HasSource(PasteMode::Clipboard)) return false;
        const QByteArray row = QByteArray::number(track.row + 1);
        EditStyle("Paste Track (Variation " + track.partName + ", Track " + row + ')', [&] {
            const int32_t target = TrackOfRow(track.part, track.row);
            if (target < 0) return;
            Engine(SmfEditPaste)(track.slot, ClipBoardId, track.firstBar + bar - 1, target + 1, PasteMode::Clipboard);
            StyleTrackDefault(CurrentStyleId, track.part, target);
        });
        return true;
    }

    const ChosenTrack track;
    NumberField txtBar{this};
};

void PasteTrack() {
    if (const auto track = ChosenTrack::Find(); track && MayEditEvents(track->row)) RunEdit<TrackPaste>(*track);
}

void Import() {
    StopPlayingAndWait();
    const QString file = AskFileToOpen("Select a MIDI file", FileTypes::MidifilesAndStyles, InitialMidiFolder);
    if (LoadMidiFile(file, SequenceSlot::Import)) RunEdit<seqPaste>(PasteMode::Import);
}

const Command editPaste("EditPasteEvents", [] { RunEdit<seqPaste>(PasteMode::Clipboard); });
const Command editImport("EditImport", Import);
const Command trackPaste("TrackPasteEvents", PasteTrack, WindowId::StyleEditor);

}  // namespace
