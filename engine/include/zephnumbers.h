// The names of the numbers that cross between the program and the engine. They are plain 32-bit enumerations, so that
// they pass through zephseq.h without a cast. Files hold most of them: none ever changes its value.

#pragma once

#include <cstdint>

/// Which of the four programs runs.
namespace EditionCode {
enum Code : int32_t { Tavrolo = 1, Mirandol, Lumirel, Corvane };
}

/// The main windows.
namespace WindowId {
enum Code : int32_t {
    None,
    Sequencer,
    StyleEditor,
    MultiVoices,
    Live,
    EventList,
    PianoRoll,
    Staff,
    Arranger,
    Karaoke,
    Mirandol,
    SongPlayer,
};
}

/// Where the engine keeps songs.
namespace SequenceSlot {
enum Code : int32_t {
    Song = 0,
    FirstRecording = 11,
    LastRecording = 49,
    StyleTrack = 94,  // taken out of a style for editing
    SongPlayer = 95,
    Loops = 96,
    Import = 98,
    Spare = 99,
    FirstStyle = 100,
};

/// Under which number the functions for songs know a style's slot.
constexpr int32_t OfStyle(int32_t styleSlot) { return FirstStyle + styleSlot; }
constexpr bool IsStyle(int32_t slot) { return slot >= FirstStyle; }
}  // namespace SequenceSlot

/// Where it keeps styles. 0 and 1 are the two live ones; the negative numbers let StyleLoad choose.
namespace StyleSlot {
enum Code : int32_t { IdleLive = -2, AnyFree = -1, FirstOfSongs = 10, LastOfSongs = 49, Import = 99 };
}

// An event's status is a MidiStatus with its channel, a MetaType or a PseudoEventStatus.

/// Channel messages, each + channel 0 to 15.
namespace MidiStatus {
enum Code : int32_t {
    NoteOff = 128,
    NoteOn = 144,
    KeyPressure = 160,
    Controller = 176,
    Program = 192,
    ChannelPressure = 208,
    PitchWheel = 224,
};
}

namespace MidiChannel {
enum Code : int32_t { Drums = 9, Bass = 10 };
}

constexpr bool IsChannelMessage(int32_t status) { return status >= 128 && status < 240; }

/// A status without its channel; any other status as it is.
constexpr int32_t KindOfStatus(int32_t status) { return IsChannelMessage(status) ? status & 0xF0 : status; }

/// Of a channel message: its channel, and the same message on another one.
constexpr int32_t ChannelOfStatus(int32_t status) { return status & 15; }
constexpr int32_t OnChannel(int32_t status, int32_t channel) { return KindOfStatus(status) | channel; }

constexpr bool IsNoteOff(int32_t status) { return KindOfStatus(status) == MidiStatus::NoteOff; }
constexpr bool IsNoteOn(int32_t status) { return KindOfStatus(status) == MidiStatus::NoteOn; }
constexpr bool IsNote(int32_t status) { return IsNoteOff(status) || IsNoteOn(status); }

namespace ControllerNumber {
enum Code : int32_t {
    BankMsb = 0,
    Modulation = 1,
    DataMsb = 6,  // the value of the chosen parameter
    Volume = 7,
    Balance = 8,
    Pan = 10,
    Expression = 11,
    BankLsb = 32,
    DataLsb = 38,
    Pedal = 64,
    FirstOfSound = 70,  // timbre, attack, brightness and their like
    LastOfSound = 79,
    Reverb = 91,
    Chorus = 93,
    UnregisteredLsb = 98,  // these four choose a parameter
    UnregisteredMsb = 99,
    RegisteredLsb = 100,
    RegisteredMsb = 101,
    AllSoundOff = 120,  // from here on they are commands to the channel, not settings
    ResetControllers = 121,
    AllNotesOff = 123,
};
}

constexpr bool IsBankSelect(int32_t controller) {
    return controller == ControllerNumber::BankMsb || controller == ControllerNumber::BankLsb;
}

/// The second byte of a pitch wheel at rest; the first is 0.
inline constexpr int32_t wheelAtRest = 64;

/// Meta events of MIDI files.
namespace MetaType {
enum Code : int32_t { Text = 1, Copyright = 2, TrackName = 3, Lyric = 5, Marker = 6, Tempo = 81, TimeSignature = 88 };
}

/// System exclusive, and the events that only this system knows.
namespace PseudoEventStatus {
enum Code : int32_t {
    SystemExclusive = -1,
    Chord = -2,
    Style = -3,
    Variation = -4,
    MultiVoice = -5,
    ChannelVoice = -6,
    Melody = -7,
    TextPosition = -8,
    Directive = -9,
    Text = -10,
    NoteGenerator = -11,
};
}

/// The places in the text of "0" and "1" that tells a cut or copy which kinds of events to take.
namespace EditKindMask {
enum Code : int32_t {
    Notes,
    Controllers,
    Programs,
    Wheel,
    Lyrics,
    Chords,
    Styles,
    MultiVoices,
    SystemExclusive,
    Tempo,
    ChannelPressure,
    Texts,
    Markers,
    Variations,
    TimeSignatures,
    Melody,
    Count,
};
}

/// What SmfEditCopy does with the events.
namespace CopyMode {
enum Code : int32_t { Copy = 1, Cut };
}

/// Where SmfEditPaste takes them from.
namespace PasteMode {
enum Code : int32_t { Clipboard = 1, Import };
}

/// What SmfEditDelete does with the bars.
namespace BarEditMode {
enum Code : int32_t { Delete = 1, Insert, Clear, ClearInClipboard, DeleteWithoutUndo = 11 };
}

/// Which events an event list shows.
namespace EventListKind {
enum Code : int32_t {
    All,
    Notes,
    Controllers,
    Programs,
    WheelAndPressure,
    TempoAndSignatures,
    SystemExclusive,
    Texts,
    Chords,
    Styles,
    MultiVoices,
    KaraokeLyrics = 101,
    KaraokeChords,
    KaraokeLyricsAndChords,
};
}

/// What a press on the piano roll does.
namespace RollMouseMode {
enum Code : int32_t { TakeHold, Insert, Delete };
}

/// Where the mouse is on a note of the roll. Its head moves it in time, its body changes its key, its tail its length.
namespace RollZone {
enum Code : int32_t { Nowhere, Head, Body, Tail };
}

/// What is drawn on the staff.
namespace StaffKind {
enum Code : int32_t {
    TrebleClef = 1,
    Line,
    Signature,
    BlockRest,  // whole and half
    QuarterRest,
    EighthRest,
    SixteenthRest,
    ThirtySecondRest,
    WholeHead,
    DisplacedHalfHead,
    HalfHead,
    DisplacedFilledHead,
    FilledHead,
    Dot,
    Sharp,
    Flat,
    Natural,
    Tie,
    BarNumber,
    BarLine,
    FinalBarLine,
    FlagUp,
    TwoFlagsUp,
    ThreeFlagsUp,
    FlagDown,
    TwoFlagsDown,
    ThreeFlagsDown,
    Stem,
    NewHead,
    Beam,
    BassClef,
    PlainText,
    ChannelNumber,
    Lyric,
    Text,
    ChordSymbol,
};
}

/// What roll and staff have to show while a song plays.
namespace FollowMode {
enum Code : int32_t { NothingNew, Reached, TurnPage = 3 };
}

/// What SmfSetArrangerBar does with the bar's style event.
namespace StyleChange {
enum Code : int32_t { Remove = -1, Keep, Add };
}

/// What a variation of a style is for. The control area has the initial settings.
namespace PartKind {
enum Code : int32_t { Control = -1, Main, Fill, Intro, Ending, Break };
}

/// Which variations an edit of one means: itself, those with its letter, those of its kind, all, or all and the control
/// area.
namespace UpdateScope {
enum Code : int32_t { Part, Letter, Kind, Variations, Everything };
}

/// A style with a longer variation can't be loaded.
inline constexpr int32_t mostBarsOfVariation = 999;

/// How the velocities of a style's notes change.
namespace VelocityMode {
enum Code : int32_t { Percent = 1, Fixed, Random, FadeIn, FadeOut };
}

/// Where the initial settings of an imported variation or track go.
namespace ImportAction {
enum Code : int32_t { NoControllers = 1, ToControlArea, ToVariation };
}

/// What the style wizard adds to a variation.
namespace WizardEffect {
enum Code : int32_t { None, DrumRoll, FadeOut, FadeIn };
}

/// A setting of a style's track, or what is done with all of them.
namespace TrackFieldCode {
enum Code : int32_t {
    Defaults = -2,
    Clear = -1,
    Name = 1,
    Channel,
    Drum,
    SourceRoot,
    SourceType,
    Ntt,
    LowNote,
    HighNote,
    HighKey,
    Retrigger,
    Ntr,
};
}

/// What a live key does.
namespace KeyActionType {
enum Code : int32_t { None, Function, Voice, Chord, Note, Midi, Preset, SubMenu };
}

/// How LiveDoKeyAction is told a key: by its number in the current menu, or by its code on the computer keyboard.
namespace KeySource {
enum Code : int32_t { Number = 0, ComputerKeyboard = 2 };
}

/// The keys that the live window shows. The buttons are for a touch screen and the remote control.
namespace KeySurfaceType {
enum Code : int32_t { ComputerKeyboard, MidiKeyboard, Buttons };
}

/// What the live window plays.
namespace LiveFileType {
enum Code : int32_t { Style, Song, Karaoke };
}

/// Live functions by number. Rows of like functions are named by their first and last one.
namespace LiveFunctionNumber {
enum Code : int32_t {
    VariationUp = 0,
    VariationDown = 1,
    FillIn = 2,
    IntroEnding = 3,
    StartStop = 4,
    IntroA = 5,
    MainA = 6,
    FillInMainA = 7,
    EndingA = 8,
    IntroB = 9,
    MainB = 10,
    FillInMainB = 11,
    EndingB = 12,
    IntroC = 13,
    MainC = 14,
    FillInMainC = 15,
    EndingC = 16,
    MainD = 17,
    FillInMainD = 18,
    MelodyUp = 19,
    MelodyDown = 20,
    AccompanimentUp = 21,
    AccompanimentDown = 22,  // up and down for drums, bass and other instruments follow
    OtherDown = 28,
    TempoUp = 29,
    TempoDown = 30,
    TransposeUp = 31,
    TransposeDown = 32,
    LeftHandSwitch = 33,
    DrumsSwitch = 34,
    BassSwitch = 35,
    OtherSwitch = 36,
    TapTempo = 37,
    FullFingered = 39,  // methods of chord recognition in their order
    Guitar = 44,
    Silence = 47,
    PauseRestart = 48,
    Attention = 49,
    FreeForm = 50,
    PresetVoice1 = 51,
    PresetVoice2 = 52,
    PresetVoice3 = 53,
    PresetVoice4 = 54,
    BlockTempo = 55,
    MinorPedal = 56,
    ExitMenu = 57,
    MaximizeLyrics = 58,
    ScrollDown = 59,
    ScrollUp = 60,
    BigFont = 61,
    ChordsSwitch = 65,
    DefineHighestChordKey = 66,
    DefineSplitArea = 67,
    BarLoop = 68,
    HeldFillA = 69,
    HeldFillD = 72,
    VelocityVarietyUp = 73,  // up and down for velocity, pitch and bass
    BassVarietyDown = 78,
    Count = 79,
    FirstMultiVoice = 100,  // + multi-voice
};
}

/// What a channel of the loop generator plays: nothing, a loop by its number, or a note generator by its id.
namespace LoopChoice {
enum Code : int32_t { Nothing = -1, FirstGenerator = 100'000, DeletedGenerator = FirstGenerator - 1 };
}

/// What a note generator plays. Melody, like any unknown type, is silent.
namespace GeneratorType {
enum Code : int32_t { Chord = 1, Arpeggio, Bass, Melody };
}

namespace ArpeggioType {
enum Code : int32_t { AtRandom = 1, UpAndDown, OnePitch };
}

/// Whether a channel of the loop generator is offered a loop of the library's channel: drums and bass have their own.
constexpr bool ChannelTakesLoop(int32_t channel, int32_t loopChannel) {
    const auto isOwn = [](int32_t one) { return one == MidiChannel::Drums || one == MidiChannel::Bass; };
    return isOwn(channel) ? loopChannel == channel : !isOwn(loopChannel);
}

/// The same for a note generator of a type.
constexpr bool ChannelTakesGenerator(int32_t channel, int32_t type) {
    return type != GeneratorType::Melody &&
           ChannelTakesLoop(channel, type == GeneratorType::Bass ? MidiChannel::Bass : 0);
}
