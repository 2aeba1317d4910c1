#pragma once

#include "platform/Controls.h"
#include "platform/NumberField.h"
#include "platform/SpinWheel.h"
#include "sequencer/arranger/ArrangerGrid.h"
#include "shared/program/MainWindows.h"

/// The song as a chord sheet: a click on a bar edits it, and Generate makes accompaniment and harmony of it all.
class SeqArranger final : public MainWindow, public OneWindow<SeqArranger> {
    Q_OBJECT
public:
    static constexpr int32_t Number = WindowId::Arranger;

    SeqArranger();

    void Activate(bool back) override;
    void ShowSong() override { Arranger.Refresh(); }
    void GoToStart() override { Arranger.TurnTo(1); }
    void SongStarts(int32_t fromBar) override;
    void FollowSong(const SongPosition& position) override;
    void SongEnded() override;

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    void SetSize();
    void Play();
    void Generate();

    QWidget* const form_ = centralWidget();

    PushButton btnPlay{"Play", form_};
    NumberField txtFrom{form_};
    NumberField txtThru{form_};
    CCheckBox chkLoop{"Loop", form_};
    PushButton btnGenerate{"Generate", form_};
    CCheckBox chkAccomp{"Auto Accomp", form_};
    CCheckBox chkHarmony{"Auto Harmony", form_};
    CScrollBar YScrollBar{Qt::Vertical, form_};
    ArrangerGrid Arranger{YScrollBar, form_};
    SpinWheel SpinWheel1{form_};
};
