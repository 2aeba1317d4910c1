// The texts by which lists and fields show an event.

#include "chords/Chord.h"
#include "sequence/MidiSequence.h"
#include "zephnumbers.h"

namespace {

std::string ControllerText(int32_t number) {
    switch (number) {
        case ControllerNumber::BankMsb:
            return "0-bank select msb";
        case ControllerNumber::Modulation:
            return "1-modulation";
        case ControllerNumber::Volume:
            return "7-volume";
        case ControllerNumber::Pan:
            return "10-pan";
        case ControllerNumber::BankLsb:
            return "32-bank select lsb";
        case ControllerNumber::Reverb:
            return "91-reverb";
        case ControllerNumber::Chorus:
            return "93-chorus";
        default:
            return std::to_string(number);
    }
}

std::string_view ChannelVoiceText(int32_t mode) {
    static constexpr std::string_view modes[] = {"Not enabled",  "Single melody",          "Close harmony",
                                                 "Wide harmony", "Close and wide harmony", "Left hand (chord area)"};
    return mode < 0 || mode > 5 ? std::string_view{} : modes[mode];
}

}  // namespace

std::string CMidiSequence::Value1Text(int32_t id) const {
    const CMidiEvent& event = At(id);
    const int32_t value = event.value1;
    if (IsChannelMessage(event.status)) {
        switch (KindOfStatus(event.status)) {
            case MidiStatus::NoteOff:
            case MidiStatus::NoteOn:
            case MidiStatus::KeyPressure:
                return NoteName(value);
            case MidiStatus::Controller:
                return ControllerText(value);
            case MidiStatus::Program:
                return NumberedProgramName(value);
            case MidiStatus::PitchWheel:
                return std::to_string(value + 128 * event.value2 - 8192);
            default:
                return std::to_string(value);
        }
    }
    switch (event.status) {
        case MetaType::Tempo:
        case MetaType::TimeSignature:
            return std::to_string(value);
        case PseudoEventStatus::Chord:
            return CChord{value, event.value2, event.value3}.Name();
        case PseudoEventStatus::ChannelVoice:
            return std::string(ChannelVoiceText(value));
        default:
            return Details(id).text;
    }
}

std::string CMidiSequence::Value2Text(int32_t id) const {
    const CMidiEvent& event = At(id);
    const bool hasSecond = event.status == MetaType::TimeSignature ||
                           (event.status >= MidiStatus::NoteOff && event.status < MidiStatus::Program);
    if (hasSecond) return std::to_string(event.value2);
    return event.status == PseudoEventStatus::ChannelVoice ? std::to_string(event.value3) : std::string();
}

std::string CMidiSequence::LengthText(int32_t id) const {
    const CMidiEvent& event = At(id);
    if (!IsNoteOn(event.status) || !event.partner) return {};
    return NoteLengthText(At(event.partner).ticks - event.ticks, ticksPerQuarter);
}

std::string CMidiSequence::EventTimeText(int32_t id) const {
    const int32_t tick = At(id).ticks;
    return TimeText(tick, BarAt(PartFirstTick(tick)));
}
