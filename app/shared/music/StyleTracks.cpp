#include "shared/music/StyleTracks.h"

#include <span>

#include "platform/Guarded.h"
#include "platform/Messages.h"
#include "shared/engine/Engine.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/program/MainWindows.h"

namespace {

// The engine keeps the tables of roots and chord types as bits, the first one lowest in the last byte.

template <size_t count>
std::array<bool, count> Flags(std::span<const uint8_t> bytes) {
    std::array<bool, count> flags;
    for (size_t flag = 0; flag < count; ++flag) flags[flag] = bytes[bytes.size() - 1 - flag / 8] >> (flag % 8) & 1;
    return flags;
}

template <size_t size, size_t count>
std::array<uint8_t, size> Bytes(const std::array<bool, count>& flags) {
    std::array<uint8_t, size> bytes{};
    for (size_t flag = 0; flag < count; ++flag)
        bytes[size - 1 - flag / 8] |= static_cast<uint8_t>(flags[flag] << (flag % 8));
    return bytes;
}

bool SimpleView() { return GlobalStuff::CurrentWindow == WindowId::StyleEditor && GlobalStuff::EditedPart.bSimple; }

int32_t PartOrEdited(int32_t part) { return part == -1 ? GlobalStuff::EditedPart.PartNr : part; }

}  // namespace

void CTrack::GetTrack(int32_t style, int32_t part, int32_t track) {
    *this = CTrack();
    StyleId = style;
    PartNr = part;
    TrackNr = track;
    Guarded("Ctrack.GetTrack", [&] {
        CTrack read = *this;
        std::array<char, 256> name{};
        std::array<uint8_t, 2> noteMute{};
        std::array<uint8_t, 5> chordMute{};
        int32_t editable = 0;
        int32_t drum = 0;
        Engine(StyleGetTrack)(style, part, track, &read.DestChan, name.data(), name.size(), &editable, noteMute.data(),
                              &drum, chordMute.data(), &read.ChordNote, &read.ChordType, &read.Ntr, &read.Ntt,
                              &read.HighKey, &read.NoteLowLimit, &read.NoteHighLimit, &read.RetriggerRule);
        DestChan = read.DestChan;
        if (DestChan < 0 || part <= 0) return;  // only a variation's tracks have settings
        *this = read;
        Name = name.data();
        Editable = editable != 0;
        DrumTrack = drum == 1;
        NoteMute = Flags<12>(noteMute);
        ChordMute = Flags<34>(chordMute);
    });
}

void CTrack::SetTrack() const {
    if (PartNr < 0 || TrackNr < 0) return;
    Guarded("CTrack.SetTrack", [this] {
        Engine(StyleSetTrack)(StyleId, PartNr, TrackNr, DestChan, Name.constData(), Editable, Bytes<2>(NoteMute).data(),
                              DrumTrack, Bytes<5>(ChordMute).data(), ChordNote, ChordType, Ntr, Ntt, HighKey,
                              NoteLowLimit, NoteHighLimit, RetriggerRule, false);
    });
}

bool GlobalStuff::HasVariation() {
    if (EditedPart.PartNr < 1) Tell("Add a variation first");
    return EditedPart.PartNr > 0;
}

bool GlobalStuff::MayHaveBars(int32_t bars) {
    if (bars > mostBarsOfVariation) Tell(QString("The variation can be at most %1 bars long").arg(mostBarsOfVariation));
    return bars <= mostBarsOfVariation;
}

void GlobalStuff::TellStyleTooLong() { Tell("The style would be too long to be loaded again. Use fewer bars."); }

void GlobalStuff::StyleTrackDefault(int32_t style, int32_t part, int32_t track) {
    CTrack settings;
    settings.GetTrack(style, part, track);
    if (settings.DestChan != -1) return;
    settings.DestChan = -2;
    settings.SetTrack();
}

int32_t GlobalStuff::SimpleChanToTrack(int32_t part, int32_t channel) {
    if (!SimpleView()) return channel;
    int32_t track = -1;
    Engine(StyleGetSimplified)(CurrentStyleId, PartOrEdited(part), &track, &channel, nullptr);
    return track;
}

int32_t GlobalStuff::SimpleTrackToChan(int32_t part, int32_t track) {
    if (!SimpleView()) return track;
    int32_t channel = -1;
    Engine(StyleGetSimplified)(CurrentStyleId, PartOrEdited(part), &track, &channel, nullptr);
    return channel;
}

CTrack GlobalStuff::SettingsOfRow(int32_t row) {
    CTrack track;
    track.GetTrack(CurrentStyleId, EditedPart.PartNr, SimpleChanToTrack(EditedPart.PartNr, row));
    if (EditedPart.PartNr == controlArea) track.DestChan = -1;
    return track;
}

bool GlobalStuff::IsAlternate(int32_t row) {
    if (!SimpleView()) return false;
    int32_t track = -1;
    bool alternate = false;
    Engine(StyleGetSimplified)(CurrentStyleId, EditedPart.PartNr, &track, &row, &alternate);
    return alternate;
}

bool GlobalStuff::MayEditEvents(int32_t row) {
    if (!IsAlternate(row)) return true;
    Tell(
        "On this channel alternate tracks are played depending on the played chord. Before you can edit the events you "
        "need to switch to advanced view (press button Advanced) or eliminate the alternate tracks (menu Edit/Simplify "
        "Style) .");
    return false;
}

int32_t GlobalStuff::TrackOfRow(int32_t part, int32_t row) {
    int32_t track = SimpleChanToTrack(part, row);
    if (track >= 0) return track;
    track = SimpleChanToTrack(controlArea, row);
    CTrack inPart;
    if (track >= 0) inPart.GetTrack(CurrentStyleId, part, track);
    if (track < 0 || inPart.DestChan >= 0) track = Engine(StyleGetSimpleTrackNrNew)(CurrentStyleId, row);
    if (track >= 0 && part != controlArea)
        Engine(StyleTrackUpdate)(CurrentStyleId, part, track, TrackFieldCode::Defaults, 0, UpdateScope::Part, "");
    return track;
}
