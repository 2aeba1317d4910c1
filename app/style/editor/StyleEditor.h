#pragma once

#include <QLabel>
#include <array>

#include "platform/Controls.h"
#include "platform/NumberField.h"
#include "shared/program/MainWindows.h"
#include "style/editor/StyleStrips.h"
#include "style/editor/TrackPanel.h"
#include "views/strips/ChannelStrips.h"

/// Edits the current style, one variation and one track at a time. EditedPart says which; DisplayStyle shows a change.
class StyleEditor final : public MainWindow, public OneWindow<StyleEditor> {
    Q_OBJECT
public:
    static constexpr int32_t Number = WindowId::StyleEditor;

    StyleEditor();

    /// Shows a variation, counted from 1. One that is new is known after DisplayStyle.
    void SelectVariation(int32_t part);

    /// Shows where an audition is, also that of another style.
    void ShowTime(const QString& time) { lblTimeList.setText(time); }

    void Activate(bool back) override;
    void ShowStyle() override;
    void KeyChanged(int32_t key, bool down) override;

private:
    void Layout();
    void Connect();

    // Showing
    void PopulateParts();
    void ShowPartValues();
    void ShowVariation();
    void SetView(bool simple);

    // The row of the variation
    void BarsTyped();
    void SetBars(int32_t part, int32_t bars);
    void SetTempo();
    void ChangeTimesig();

    // The current track
    void SelectTrack(int32_t row);
    void SetTrack();
    void SetMute();
    void PlayNote(int32_t note, bool down);

    // Audition
    void PlayOrStop();
    void SetChord();

    QWidget* const form_ = centralWidget();
    int32_t timesShown_ = 0;             // tells a question that waits whether it is still about what is shown
    std::array<bool, 128> notesDown_{};  // by the computer keyboard

    PopUpMenuZeph PopPart{form_};
    NumberField txtBars{form_};
    NumberField txtTempo{form_};
    PushButton btnTimesig{"4/4", form_};

    PushButton btnPlay{"Play", form_};
    QLabel lblTimeList{form_};
    CCheckBox chkAllTracks{"All tracks", form_};
    CCheckBox chkRecord{"Record", form_};
    CCheckBox chkMetronome{"Metronome", form_};
    PopUpMenuZeph popPlayChordNote{form_};
    PopUpMenuZeph popPlayChordType{form_};

    QLabel lblTrackName{form_};
    std::array<QLabel*, 16> lblTrackNr{};  // from the top
    StyleStrips strips_{[this](int32_t row) { SelectTrack(row); }, [this] { TabPanel1.ListEvents(); }};
    SeqView seqView{strips_, form_};
    InfoLine lblInfo{form_};
    TrackPanel TabPanel1{form_};

    PushButton btnWizard{"Style Wizard", form_};
    PushButton btnAdvanced{"Advanced", form_};
};
