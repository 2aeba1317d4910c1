#include <gtest/gtest.h>

#include <string>

#include "style/StyleVoicing.h"

namespace {

constexpr int32_t bar = 1920;

CStyleTrack Track(int32_t destination, bool drums = false) {
    CStyleTrack track = CStyleTrack::ForDestination(drums ? 9 : destination);
    track.destination = destination;
    return track;
}

/// One part of two bars, and a voicing whose messages are written down.
struct StyleSounds : testing::Test {
    CStyle style;
    StylePreferences preferences;
    int32_t synthChannel = -1;
    std::string sent;
    CStyleVoicing voicing{CStyleVoicing::User::StylePlayer,
                          StyleSound(preferences, [this](int32_t channel) { return channel == synthChannel; }),
                          [this](int32_t status, int32_t data1, int32_t data2, bool) {
                              static const char* const kinds[] = {"off", "on", "key", "c", "p", "pressure", "wheel"};
                              sent +=
                                  std::to_string(status & 15) + ":" + kinds[(status >> 4) - 8] + std::to_string(data1);
                              if (status < 192 || status >= 224) sent += "=" + std::to_string(data2);
                              sent += " ";
                          }};

    StyleSounds() {
        style.Add({.ticks = bar, .status = MetaType::Marker}, "Main A");
        style.Finish();
        style.SetBars(1, 2, false, false);
    }

    void Set(int32_t track, const CStyleTrack& settings) {
        style.SetTrack(0, track, settings);
        style.SetTrack(1, track, settings);
    }

    int32_t Add(int32_t track, int32_t kind, int32_t value1, int32_t value2 = 0, int32_t tick = 0) {
        return style.Add({.ticks = tick, .value1 = value1, .value2 = value2, .status = int16_t(kind | track)});
    }

    int32_t Note(int32_t track, int32_t key, int32_t tick, int32_t length, int32_t velocity = 80) {
        return style.AddNote({.ticks = bar + tick, .value1 = key, .value2 = velocity, .status = int16_t(144 + track)},
                             bar + tick + length);
    }

    std::string Take() { return std::exchange(sent, {}); }

    std::string Start(const StyleVolumes& volumes = {}) {
        Take();
        voicing.Start(style, volumes);
        return Take();
    }
};

}  // namespace

TEST_F(StyleSounds, FitTheDevices) {
    Set(8, Track(8, true));
    Set(9, Track(9, true));
    Set(10, Track(10));
    Set(12, Track(12));
    for (const int32_t track : {8, 9, 10, 12}) {
        Add(track, 176, 0, track < 10 ? 127 : track == 10 ? 8 : 104);
        Add(track, 176, 32, 112);
        Add(track, 192, 17);
        Add(track, 176, 7, 80);
    }
    const struct {
        int32_t compatibility, synth;
        const char *drums8, *drums9, *bass, *strings;
    } cases[] = {
        {0, -1, "", "9:c0=3 9:c32=4 9:p0", "10:c0=3 10:c32=4 10:p33", "12:c0=3 12:c32=4 12:p17"},
        {0, 8, "8:c0=127 8:c32=0 8:p0", "9:c0=3 9:c32=4 9:p0", "10:c0=3 10:c32=4 10:p33", "12:c0=3 12:c32=4 12:p17"},
        {1, -1, "8:c0=127 8:c32=112 8:p17", "9:c0=127 9:c32=112 9:p17", "10:c0=0 10:c32=0 10:p33",
         "12:c0=0 12:c32=0 12:p17"},
        {2, -1, "8:c0=127 8:c32=112 8:p17", "9:c0=127 9:c32=112 9:p17", "10:c0=8 10:c32=112 10:p17",
         "12:c0=104 12:c32=112 12:p17"},
    };
    preferences.gmMsb = 3;
    preferences.gmLsb = 4;
    const int32_t drum = Note(8, 36, 0, 100), soft = Note(10, 40, 0, 100, 60), noise = Note(10, 98, 0, 100);
    for (const auto& [compatibility, synth, drums8, drums9, bass, strings] : cases) {
        preferences.compatibility = compatibility;
        synthChannel = synth;
        const std::string settings = Start();
        const std::string rest = " N:c1=0 N:c7=80 N:c10=64 N:c91=40 N:c93=0 N:wheel0=64 ";
        std::string expected;
        for (const std::string instrument : {drums8, drums9, bass, strings}) {
            if (instrument.empty()) continue;
            std::string all = instrument + rest;
            for (size_t at; (at = all.find('N')) != all.npos;)
                all.replace(at, 1, instrument.substr(0, instrument.find(':')));
            expected += all;
        }
        EXPECT_EQ(settings, expected);

        voicing.SetPart(1, 0, 0);
        voicing.SetChord({0, 2}, 0);
        for (const int32_t note : {drum, soft, noise}) voicing.Play(note);
        const std::string drumChannel = compatibility || synth == 8 ? "8" : "9";
        EXPECT_EQ(Take(), drumChannel + ":on36=87 " + (compatibility < 2 ? "10:on40=86 " : "10:on40=65 10:on98=87 "));
        voicing.EndNotes();
    }
}

TEST_F(StyleSounds, BringAKeyboardsDrumsAndGuitarsToGeneralMidi) {
    preferences.loudnessMode = 2;  // as written
    const struct {
        int32_t track, bank, program, key, velocity;
        const char* sounds;
    } cases[] = {
        {9, 127, 0, 33, 100, "9:on35=100 "},
        {9, 127, 0, 31, 100, "9:on38=90 "},
        {9, 127, 0, 26, 100, "9:on69=55 "},
        {9, 127, 0, 42, 100, "9:on42=100 "},
        {9, 127, 0, 82, 100, "9:on70=100 "},
        {9, 127, 0, 17, 100, ""},
        {9, 127, 0, 90, 100, ""},
        {9, 126, 40, 49, 100, "9:on60=70 "},
        {9, 126, 40, 72, 100, "9:on69=70 "},
        {9, 0, 0, 83, 100, "9:on83=100 "},
        {12, 8, 1, 60, 60, "12:on60=79 "},
        {12, 8, 1, 60, 80, "12:on60=50 12:off60=0 "},
        {12, 8, 17, 60, 80, "12:on60=84 "},
    };
    Set(9, Track(9, true));
    Set(12, Track(12));
    for (const auto& [track, bank, program, key, velocity, sounds] : cases) {
        Add(track, 176, 0, bank);
        Add(track, 192, program);
        const int32_t note = Note(track, key, 0, 400, velocity);
        Start();
        voicing.SetPart(1, 0, 0);
        voicing.SetChord({0, 2}, 0);
        Take();
        voicing.Play(note);
        voicing.EndDue(100);
        EXPECT_EQ(Take(), sounds) << bank << " " << key;
        voicing.EndNotes();
    }
    const StyleSound sound(preferences);
    EXPECT_EQ(sound.Instrument(Track(12), {.msb = 8, .program = 23}).program, 33);
    EXPECT_EQ(sound.Instrument(Track(12), {.msb = 8, .program = 48}).program, 48);
}

TEST_F(StyleSounds, PlayTheOnlyDrumsOnTheDrumChannel) {
    Set(8, Track(8, true));
    Add(8, 192, 24);
    EXPECT_EQ(Start(), "9:c0=0 9:c32=0 9:p24 9:c1=0 9:c7=80 9:c10=64 9:c91=40 9:c93=0 9:wheel0=64 ");
}

TEST_F(StyleSounds, AreAsLoudAsOtherStyles) {
    Set(10, Track(10));
    Set(12, Track(12));
    Add(10, 176, 7, 120);
    Add(12, 176, 7, 80);
    const std::array notes{Note(10, 40, 0, 100, 40), Note(12, 60, 0, 100, 80)};
    const struct {
        int32_t mode;
        const char *volumes, *notes;
    } cases[] = {{0, "60 40", "10:on40=47 12:on60=93 "},
                 {1, "50 50", "10:on40=70 12:on60=70 "},
                 {2, "120 80", "10:on40=40 12:on60=80 "}};
    preferences.loudnessVolume = 50;
    preferences.loudnessVelocity = 70;
    for (const auto& [mode, volumes, on] : cases) {
        preferences.loudnessMode = mode;
        const std::string settings = Start();
        const std::string wanted(volumes);
        EXPECT_NE(settings.find("10:c7=" + wanted.substr(0, wanted.find(' ')) + " "), settings.npos) << settings;
        EXPECT_NE(settings.find("12:c7=" + wanted.substr(wanted.find(' ') + 1) + " "), settings.npos) << settings;
        voicing.SetPart(1, 0, 0);
        voicing.SetChord({0, 2}, 0);
        for (const int32_t note : notes) voicing.Play(note);
        EXPECT_EQ(Take(), on);
    }
    voicing.SetVolumes({.accompaniment = 50, .bass = 200, .otherOff = true});
    EXPECT_EQ(Take(), "12:c7=40 12:off60=0 ");
    voicing.SetVolumes({});
    EXPECT_EQ(Take(), "12:c7=80 ");
    voicing.SetChord({5, 2}, 50);
    EXPECT_EQ(Take(), "10:off40=0 10:on45=40 12:on65=80 ");
}

TEST_F(StyleSounds, ReturnToTheirSettingsWhenAPartBeginsOver) {
    Set(12, Track(12));
    Add(12, 192, 20);
    Add(12, 176, 11, 90);
    const int32_t program = Add(12, 192, 30, 0, bar + 960), level = Add(12, 176, 11, 50, bar + 960),
                  pedal = Add(12, 176, 64, 127, bar + 960), wheel = Add(12, 224, 0, 100, bar + 960);
    Start();
    voicing.SetPart(1, 0, 0);
    EXPECT_EQ(Take(), "");
    voicing.SetChord({0, 0}, 0);
    for (const int32_t event : {program, level, pedal, wheel}) voicing.Play(event);
    EXPECT_EQ(Take(), "12:p30 12:c11=50 12:c64=127 12:wheel0=100 ");
    voicing.SetPart(1, 2 * int64_t{bar}, 2 * int64_t{bar});
    EXPECT_EQ(Take(), "12:c0=0 12:c32=0 12:p20 12:c11=90 12:c64=0 12:wheel0=64 ");
    voicing.SetPart(1, 4 * int64_t{bar}, 5 * int64_t{bar});  // entered on the way: what has been set by then
    EXPECT_EQ(Take(), "12:c0=0 12:c32=0 12:p30 12:c11=50 12:c64=127 12:wheel0=100 ");
    CStyle other;
    voicing.Start(other, {});
    voicing.SetPart(0, 0, 0);
    EXPECT_EQ(Take(), "12:c11=127 12:c64=0 12:wheel0=64 ");
}

TEST_F(StyleSounds, JoinInWithLongNotes) {
    Set(9, Track(9, true));
    Set(12, Track(12));
    Note(9, 36, 0, 1900);
    Note(12, 60, 0, 1900);
    Note(12, 64, 480, 500);
    const int32_t next = Note(12, 67, 960, 100);
    Start();
    voicing.SetChord({0, 2}, 0);
    voicing.SetPart(1, 10'000, 10'960);
    EXPECT_EQ(Take(), "12:on60=80 ");
    voicing.Play(next);
    EXPECT_EQ(Take(), "12:on67=80 ");
}

TEST_F(StyleSounds, WaitForAChordOnItsWay) {
    Set(9, Track(9, true));
    Set(12, Track(12));
    const int32_t drum = Note(9, 36, 0, 0), shortNote = Note(12, 64, 0, 10), note = Note(12, 60, 0, 900);
    Start();
    voicing.SetPart(1, 0, 0);
    voicing.SetChord({0, 2}, 0);
    voicing.AwaitChord();
    for (const int32_t event : {drum, shortNote, note, style.At(shortNote).partner}) voicing.Play(event);
    EXPECT_EQ(Take(), "9:on36=80 ");
    EXPECT_EQ(voicing.EndDue(0), 1);
    voicing.EndDue(1);
    EXPECT_EQ(Take(), "9:off36=0 ");
    voicing.SetChord({5, 0}, 20);
    EXPECT_EQ(Take(), "12:on69=80 12:on65=80 ");
    EXPECT_EQ(voicing.EndDue(29), 30);
    voicing.EndDue(30);
    EXPECT_EQ(Take(), "12:off69=0 ");
    voicing.EndNotes();
    EXPECT_EQ(Take(), "12:off65=0 ");
}

TEST_F(StyleSounds, ChangeTheirSettingsWithTheTracksThatPlay) {
    CStyleTrack settings = Track(12);
    settings.types = 1;  // major
    Set(12, settings);
    settings.types = 1 << 8;  // minor
    Set(5, settings);
    const int32_t program = Add(12, 192, 30, 0, bar), bend = Add(12, 224, 0, 100, bar),
                  pedal = Add(12, 176, 64, 127, bar), note = Note(12, 60, 0, 900);
    Add(5, 192, 40, 0, bar);
    Start();
    voicing.SetPart(1, 0, 0);
    for (const int32_t event : {program, bend, pedal, note}) voicing.Play(event);
    EXPECT_EQ(Take(), "") << "before any chord";
    voicing.SetChord({0, 0}, 10);
    EXPECT_EQ(Take(), "12:c0=0 12:c32=0 12:p30 12:c64=127 12:wheel0=100 12:on60=80 ");
    voicing.SetChord({0, 8}, 400);
    EXPECT_EQ(Take(), "12:off60=0 12:c0=0 12:c32=0 12:p40 12:c64=0 12:wheel0=64 ");
}
