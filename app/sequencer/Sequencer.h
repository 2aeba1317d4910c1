#pragma once

#include <QLabel>

#include "platform/Controls.h"
#include "platform/NumberField.h"
#include "platform/SpinWheel.h"
#include "sequencer/BarOverview.h"
#include "sequencer/PianoKeys.h"
#include "sequencer/SongStrips.h"
#include "shared/program/MainWindows.h"
#include "views/strips/ChannelStrips.h"

/// The main view of the song: plays, mixes and records it.
class Sequencer final : public MainWindow, public OneWindow<Sequencer> {
    Q_OBJECT
public:
    static constexpr int32_t Number = WindowId::Sequencer;

    Sequencer();

    void Activate(bool back) override;
    void KeyChanged(int32_t key, bool down) override;
    void ShowSong() override;
    void GoToStart() override;
    void SongStarts(int32_t fromBar) override;
    void FollowSong(const SongPosition& position) override;
    void FollowChannels(const SongChanges& changes) override;
    void SongEnded() override;

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    void Layout();
    void ConnectTransport();
    void ConnectFields();

    /// Gives the bar overview the width that is left.
    void SetSize();

    /// Plays from a bar, as the boxes say, or stops.
    void Play(int32_t fromBar, int32_t thruBar, bool loop);
    void SetTempo();
    void ChangeTimesig();
    void DisplayTempoAndTimesig();

    QWidget* const form_ = centralWidget();

    PushButton btnPlay{"Play", form_};
    QLabel lblTimeList{form_};
    NumberField txtFrom{form_};
    NumberField txtThru{form_};
    CCheckBox chkLoop{"Loop", form_};
    PopUpMenuZeph popChannelDirection{form_};
    CCheckBox chkRecord{"Record", form_};
    CCheckBox chkMetronome{"Ticks", form_};
    NumberField txtTempo{form_};
    PushButton btnTimesig{"4/4", form_};
    PushButton btnSilence{"Silence", form_};

    SongStrips strips_;
    SeqView seqView{strips_, form_};
    InfoLine lblInfo{form_};
    BarOverview BarView{form_};

    PianoKeys Piano{form_};
    PushButton btnLeft{"<", form_};
    PushButton btnRight{">", form_};
    NumberField txtMChannel{form_};
    NumberField txtMVelocity{form_};
    NumberField txtCChannel{form_};
    NumberField txtCVelocity{form_};

    SpinWheel SpinWheel1{form_};
};
