#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <deque>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <thread>
#include <utility>
#include <vector>

#include "ports/MidiPort.h"
#include "ports/ShortLock.h"
#include "tools/BeatCount.h"
#include "tools/ChordSheet.h"
#include "tools/GeneratorSettings.h"
#include "tools/HeldNotes.h"
#include "tools/LoopLibrary.h"
#include "tools/LoopOutput.h"
#include "tools/NoteGenerator.h"

/// The loop generator: sixteen channels that each play a loop or a note generator, and eight drums struck by chance,
/// over a chord sequence. It plays on a thread of its own, beside songs and styles. Everything else belongs to the
/// program's thread.
///
/// While it plays, a new choice for a channel or a drum waits for the next bar; questions are answered as if it counted
/// already.
class CMirandolPhone {
public:
    explicit CMirandolPhone(CMidiPort& port);
    ~CMirandolPhone();  ///< stops and waits for the end

    // What a channel plays: a LoopChoice

    static constexpr int32_t nothing = LoopChoice::Nothing, firstInstrument = LoopChoice::FirstGenerator;

    void Choose(int32_t channel, int32_t identifier);
    int32_t Choice(int32_t channel) const;

    // Loops

    void SetLibrary(const CMidiSequence& library);  ///< channels go on with the same loops
    std::shared_ptr<const MidiLoop> Loop(int32_t number) const;
    std::shared_ptr<const MidiLoop> ChannelLoop(int32_t channel) const;

    // Note generators. Several channels may play one

    std::optional<CInstrument> Instrument(int32_t index) const;  ///< among those that are not deleted
    void AddInstrument(CInstrument instrument);
    std::optional<CInstrument> ChannelInstrument(int32_t channel) const;
    void SetChannelInstrument(int32_t channel, CInstrument instrument);  ///< it keeps its id
    void DeleteInstrument(int32_t channel);                              ///< the channel goes on with it
    void SaveInstrument(int32_t channel);                                ///< one copy for all channels
    void RestoreInstrument(int32_t channel);

    // Drums in slots 0 to 7, chosen by the id of their generator

    void ChoosePercussion(int32_t slot, int32_t id);
    std::optional<CPercussion> Percussion(int32_t index) const;
    void AddPercussion(CPercussion percussion);  ///< it gets an id of its own
    std::optional<CPercussion> SlotPercussion(int32_t slot) const;
    void SetSlotPercussion(int32_t slot, CPercussion percussion);  ///< it keeps its id
    void SavePercussion(int32_t slot);
    void RestorePercussion();

    // Playing

    struct Arrangement {
        bool record = false;         // a take, from the next bar line on
        bool autoConductor = false;  // composes the chords, and chooses for the channels that ask for it
        int32_t balance = 0;         // its chance to choose a loop, in per cent
        int32_t tempo = 120, beatsPerBar = 4, ticksPerBeat = 4;
    };
    void SetArrangement(const Arrangement& arrangement, std::string_view chords);  ///< other chords stop the player
    std::pair<Arrangement, std::string> GetArrangement() const;

    void SetMute(int32_t channel, bool autoInstrument, bool mute);
    void SetVolume(int32_t channel, int32_t volume, bool keepInGenerator);

    void Start();  ///< stays stopped when there is no thread to be had, and prints why
    void Stop() { stop_ = true; }
    bool IsPlaying() const { return playing_; }
    int32_t Position() const;  ///< in the text of the chords, behind the one that sounds

    // The take

    void FetchTake();  ///< to be called often while it records

    /// Ends the take and moves it into a new song. False when there is none.
    bool KeepTake(CMidiSequence& song);

    // Configuration

    GeneratorSettings Settings() const;
    void Use(GeneratorSettings settings);

private:
    struct Choices {
        std::shared_ptr<const MidiLoop> loop;
        int32_t number = nothing;      // of the loop
        int32_t instrument = nothing;  // place in the list

        bool operator==(const Choices&) const = default;
    };
    struct Channel {
        Choices now, next;
        bool waits = false;
        bool autoInstrument = false, mute = false;
        int32_t volume = -1;  // for this arrangement, -1 none
        NoteGenerator generator;
        int64_t loopStart = 0;  // tick at which the loop's bar began
        int32_t loopBar = 0;
        size_t loopEvent = 0;  // the next one

        const Choices& Wanted() const { return waits ? next : now; }
        int32_t Instrument() const { return waits && next.instrument >= 0 ? next.instrument : now.instrument; }
    };
    struct Slot {
        int32_t now = nothing, next = nothing;  // places in the list
        bool waits = false;

        int32_t Wanted() const { return waits ? next : now; }
    };

    void Halt();
    void Run();

    // All that follows needs the lock

    void TakeNext(int32_t channel);
    void TakeNext(Slot& slot);
    void SetUp(int32_t channel);
    void Clear(int32_t channel);
    void EndNotes(int32_t channel);
    void DropTake();
    void SeekLoop(Channel& channel, int64_t tick);

    void Compose();
    void ChooseByChance(int32_t channel);
    bool Pass();
    void Finish();
    int64_t NextTick() const;
    void PlayTick();
    void BeginBar();
    void RecordBar();
    void TakeChords();
    void PlayLoops();
    void PlayGenerators();
    void PlayDrums();
    bool Happens(const auto& generator);
    int64_t LoopDue(const Channel& channel) const;

    BeatCount::Meter Meter() const;
    int32_t Tempo() const;

    LoopOutput output_;
    std::deque<LoopOutput::Entry> take_;  // the program's thread only
    mutable ShortLock lock_;

    MidiLoops loops_;
    std::vector<CInstrument> instruments_;
    std::vector<CPercussion> percussions_;
    std::array<Channel, 16> channels_;
    std::array<Slot, 8> slots_;
    std::optional<std::pair<size_t, CInstrument>> savedInstrument_;  // with its place
    std::optional<std::pair<size_t, CPercussion>> savedPercussion_;

    Arrangement arrangement_;
    ChordSheet sheet_;
    SheetReader reader_{sheet_};

    // The player's

    std::thread thread_;
    std::atomic<bool> playing_{false}, stop_{false};
    zeph::Random random_;
    int64_t time_ = 0;  // of the last pass
    double place_ = 0;  // up to which it has played, in ticks
    int64_t tick_ = 0;  // that it is playing
    BeatCount beats_;
    int32_t repeats_ = 0;  // of the chords
    CChord chord_;
    uint32_t unfit_ = 0;  // channels whose generated notes don't belong to a new chord
    HeldNotes notes_{output_};
};
