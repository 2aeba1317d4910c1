#pragma once

#include <QByteArray>
#include <cstdint>
#include <deque>

#include "mirandol/ChordField.h"
#include "mirandol/Generators.h"
#include "platform/Controls.h"
#include "platform/NumberField.h"
#include "shared/program/MainWindows.h"

/// The loop generator: sixteen channels that play loops or note generators, and eight percussion slots, over a
/// sequence of chords. The engine knows what they play; the rest of the arrangement lives in the controls, so closing
/// only hides the window.
class MirandolPhone final : public MainWindow, public OneWindow<MirandolPhone> {
    Q_OBJECT

public:
    static constexpr int32_t Number = WindowId::Mirandol;

    MirandolPhone();
    ~MirandolPhone() override;

    void Activate(bool back) override;
    bool OfferToSave() override;
    void ShowLoops() override { PopulateInstruments(); }
    void SongEnded() override;

private:
    struct ChannelRow {
        ChannelRow(int32_t number, QWidget* form);

        const int32_t channel;
        CCheckBox chkAutoInstrument, chkMute;
        PopUpMenuZeph popChannelInstrument;
        CSlider sliderVolume;
        PushButton btnEdit;
        int32_t identifier = LoopChoice::Nothing;  // what the row shows,
        int32_t ownVolume = noVolume;              // and the volume that came with it
    };
    struct PercussionRow {
        PercussionRow(int32_t number, QWidget* form);

        const int32_t slot;
        PopUpMenuZeph popPercussion;
        PushButton btnEditPercussion;
    };

    bool IsKept() const override { return true; }
    void Closing() override { Stop(); }

    // MirandolPhone.cpp
    void CreateControls();
    void Connect();
    void Connect(ChannelRow& row);
    void Connect(PercussionRow& row);
    void PopulateInstruments();
    void ShowInstrument(ChannelRow& row);
    void ChooseInstrument(ChannelRow& row);
    void SetArrangementChannel(const ChannelRow& row, int32_t volume = noVolume, bool store = false);
    void Solo(const ChannelRow& alone);
    void Edit(ChannelRow& row);
    void PopulatePercussion();
    void ShowPercussion(PercussionRow& row);

    // MirandolPlay.cpp
    void Play();
    void Stop();
    void Tick();
    void SetArrangement();
    void FollowConductor();
    void ShowConductor();
    void SwitchRecording();
    bool BeginTake();
    bool KeepTake();

    QWidget* const form_ = centralWidget();
    PushButton btnPlay{"Play", form_};
    CCheckBox chkRecord{{}, form_}, chkAuto{{}, form_};
    CSlider sliderGeneratorLoops{100, form_};
    NumberField txtTempo{form_};
    PopUpMenuZeph popBeats{form_}, popTicks{form_};
    ChordField txtChordsSequence{form_};
    PushButton btnNewNoteGenerator{"New", form_};
    CCheckBox chkVolEdit{{}, form_};
    PushButton btnNewPercussion{"New", form_};
    std::deque<ChannelRow> channels_;
    std::deque<PercussionRow> percussion_;

    static constexpr int fewestBeats = 2, fewestTicks = 2;  // the first rows of their pop-ups

    QByteArray sChordSequence;  // as last sent to the engine or read from it
    bool hasTake_ = false;      // the engine records one, or holds one that isn't the song yet
};
