#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <random>

#include "Band.h"

namespace {

constexpr int32_t pad = 12, bass = 10;

/// Listens to everything that is sent. Notes must end, and the patterns must keep to the chord.
class Listener {
public:
    /// The notes may belong to any of the chords, moved as they were before or now.
    void Listen(const std::vector<CChord>& chords, int32_t transposition, const std::string& what) {
        for (const SentMessage& message : TakeSent()) {
            log += std::to_string((message.time - start + 500) / 1000) + " " + message.bytes + "\n";
            const int32_t status = std::stoi(message.bytes.substr(0, 2), nullptr, 16), channel = status & 15;
            if (status >= 0xA0) continue;
            const int32_t key = std::stoi(message.bytes.substr(3, 2), nullptr, 16);
            bool& sounds = sounding[size_t(channel)][size_t(key)];
            const bool on = status >= 0x90;
            EXPECT_FALSE(on && sounds) << "struck twice: " << channel << " " << key << " after " << what;
            sounds = on;
            if (!on || (channel != pad && channel != bass) || std::getenv("LIVE_STYLES")) continue;
            const auto belongs = [&](const CChord& chord) {
                return Belongs(channel, (key - moved % 12 + 12) % 12, chord) ||
                       Belongs(channel, (key - transposition % 12 + 12) % 12, chord);
            };
            EXPECT_TRUE(std::any_of(chords.begin(), chords.end(), belongs))
                << "channel " << channel << ", " << key - transposition << " over " << chords.back().Name() << " after "
                << what;
        }
        moved = transposition;
    }

    int32_t Sounding() const {
        int32_t count = 0;
        for (const auto& channel : sounding)
            for (const bool sounds : channel) count += sounds;
        return count;
    }

    std::string log;

private:
    static bool Belongs(int32_t channel, int32_t tone, const CChord& chord) {
        if (channel == bass) return tone == chord.root || tone == chord.bass;
        for (const int8_t chordTone : chord.Tones())
            if ((chord.root + chordTone) % 12 == tone) return true;
        return false;
    }

    std::array<std::array<bool, 128>, 16> sounding{};
    int32_t moved = 0;
    int64_t start = Clock::Now() / 1000;
};

const char* Setting(const char* name) { return std::getenv(name); }

struct RandomBand : Band {
    /// The test's style at any tempo, or one of the folder that LIVE_STYLES names.
    static std::shared_ptr<CStyle> AnyStyle(const std::function<int32_t(int32_t)>& up) {
        if (!Setting("LIVE_STYLES")) return TestStyle(60 + up(120));
        static const std::vector<std::filesystem::path> files = [] {
            std::vector<std::filesystem::path> found;
            for (const auto& entry : std::filesystem::directory_iterator(Setting("LIVE_STYLES")))
                found.push_back(entry.path());
            std::sort(found.begin(), found.end());
            return found;
        }();
        std::ifstream file(files[size_t(up(int32_t(files.size())))], std::ios::binary);
        const std::string bytes{std::istreambuf_iterator<char>(file), {}};
        return CStyle::Read({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
    }

    /// The band from its beginning, with a preset for each of two style files on keys 100 and 101.
    static void Begin() {
        ObjectsInit(1);
        MidiPortSetMidiInOpen(0, 1);
        SetWindow(4);
        Load(0, TestStyle(), "/styles/Test.sty");
        for (const int32_t key : {100, 101}) {
            LiveSetKeyAction(key, 6, 0, 0, 0, 0, 0, 0, "", "", 0, 0, "", "");
            LiveSetPreset(key, 0, key == 100 ? "Test.sty" : "Other.sty", nullptr, 0, "Main B", key, 5, 6, 7, 8, 3, 0,
                          80, 1, 90, 0, 100, 0, 70, 100, 100, 0, "", 0, 0, "", 60, 0);
        }
        TakeSent();
    }

    /// Plays like somebody who tries everything. The messages, with their times in milliseconds.
    std::string Play(uint32_t seed, int32_t actions) {
        std::minstd_rand random(seed);
        const auto up = [&](int32_t end) { return int32_t(random() >> 4) % end; };
        Listener listener;
        chords = {CChord()};
        std::array<bool, 128> down{};
        for (int32_t i = 0; i < actions && !HasFailure(); ++i) {
            std::string what = Act(up, down);
            while (up(4) == 0) what += ", " + Act(up, down);  // at once
            for (const int32_t time : {30, up(700)}) {        // a grip takes its time
                Wait(time);
                chords.push_back(zephSeq->live.Chord());
                listener.Listen(chords, zephSeq->live.Transposition(), what);
                chords = {chords.back()};
            }
        }
        for (int32_t key = 0; key < 128; ++key) {
            if (down[size_t(key)]) Key(key, 0);
            LiveDoKeyAction(0, key, 1, nullptr, nullptr, 0, nullptr, 0, nullptr);
        }
        StopPlaying();
        Wait(20);
        listener.Listen({cMajor}, 0, "the end");
        EXPECT_EQ(listener.Sounding(), 0);
        return listener.log;
    }

    std::string Act(const std::function<int32_t(int32_t)>& up, std::array<bool, 128>& down) {
        Wait(0);  // until a player that begins has played what is due
        const auto named = [](const char* what, int32_t number) { return what + std::to_string(number); };
        const int32_t kind = up(20);
        if (kind < 4) {
            const CChord chord{up(12), up(CChord::types), up(3) ? -1 : up(12)};
            Expect(chord);
            Chord(chord);
            return chord.Name();
        }
        if (kind < 7) {
            const int32_t key = 36 + up(48);
            bool& isDown = down[size_t(key)];
            isDown = !isDown;
            Key(key, isDown ? 1 + up(127) : 0);
            return named("key ", key);
        }
        if (kind < 13) {
            const int32_t function = up(79);
            if (function != 66 && function != 67) Function(function);  // these would take the next key
            return named("function ", function);
        }
        if (kind == 13) {
            const int32_t slot = zephSeq->live.SlotForStyle();
            if (slot >= 0) Load(slot, AnyStyle(up), up(2) ? "/styles/Test.sty" : "/styles/Other.sty");
            return named("style in ", slot);
        }
        if (kind == 14) {
            const int32_t key = 100 + up(2);
            LiveDoKeyAction(0, key, 0, nullptr, nullptr, 0, nullptr, 0, nullptr);
            return named("preset ", key);
        }
        if (kind == 15) {
            SetVoice(up(60));
            return "voice";
        }
        if (kind == 16) {
            const int32_t key = up(78), release = up(2);
            Expect(zephSeq->live.Key(key).action.chord);
            LiveDoKeyAction(0, key, release, nullptr, nullptr, 0, nullptr, 0, nullptr);
            return named(release ? "live key up " : "live key ", key);
        }
        if (kind == 17) {
            const int32_t part = up(10);
            StyleSetPart(part);
            return named("part ", part);
        }
        if (kind == 18) {
            const int32_t controller = up(2) ? 64 : 1, value = up(128);
            Midi(0xB0, controller, value);
            return named("controller ", controller);
        }
        const int32_t split = up(2) ? 0 : 30 + up(50), bassChannel = up(3);
        SetPrefLiveControl(up(7), up(3), 40 + up(30), bassChannel, split, 0, up(8) == 0, up(2), 0, 0, 0, 0, 0);
        return "settings";
    }

    /// The minor pedal may be down.
    void Expect(const CChord& chord) {
        chords.push_back(chord);
        chords.push_back({chord.root, MinorType(chord.type), chord.bass});
    }

    std::vector<CChord> chords;  // since the last listening
};

}  // namespace

// LIVE_ACTIONS and LIVE_SEED play longer and something else, LIVE_STYLES the styles of a folder.
TEST_F(RandomBand, NeverHangsAndRepeatsItself) {
    const int32_t actions = Setting("LIVE_ACTIONS") ? std::atoi(Setting("LIVE_ACTIONS")) : 300;
    const int32_t seed = Setting("LIVE_SEED") ? std::atoi(Setting("LIVE_SEED")) : 1;
    std::string first;
    for (const bool again : {false, true}) {
        Begin();
        const std::string heard = Play(uint32_t(seed), actions);
        EXPECT_TRUE(!again || heard == first) << "the same actions, other messages";
        first = heard;
    }
}
