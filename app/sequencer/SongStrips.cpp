#include "sequencer/SongStrips.h"

#include "shared/engine/Engine.h"
#include "shared/music/Channels.h"
#include "shared/program/MainWindows.h"
#include "views/ChannelEditors.h"

using namespace GlobalStuff;

namespace {

bool IsMuted(int32_t channel) { return Engine(GetChannelMute)(channel) == 1; }

/// Mutes all other channels. When only this one sounds already, all sound again.
void SoloChannel(int32_t channel) {
    bool isSolo = true;
    for (int32_t other = 0; other < 16; ++other) isSolo &= IsMuted(other) == (other != channel);
    for (int32_t other = 0; other < 16; ++other) Engine(SetChannelMute)(other, !isSolo && other != channel);
}

}  // namespace

bool SongStrips::OwnsChannels() const { return CurrentWindow != WindowId::StyleEditor; }

StripRow SongStrips::Row(int32_t row) const {
    return {.channel = row, .muted = IsMuted(row), .drums = row == MidiChannel::Drums, .noInstrument = {}};
}

QString SongStrips::MuteInfo(int32_t row) const {
    return QString(IsMuted(row) ? " muted" : " not muted") + ", leftclick to mute/unmute, rightclick to solo/unsolo";
}

void SongStrips::MutePressed(int32_t row, Qt::MouseButton button) {
    if (button == Qt::LeftButton)
        Engine(SetChannelMute)(row, !IsMuted(row));
    else
        SoloChannel(row);
    AllNotesOff();
}

void SongStrips::SendTyped(int32_t /*row*/, const PatchNumbers& /*patch*/) { SequencerSendChannels(); }

void SongStrips::SendAfterRemoval(int32_t /*row*/) { SequencerSendChannels(); }

void SongStrips::OpenEditor(int32_t window, int32_t row) { OpenChannelEditor(window, row, 0); }
