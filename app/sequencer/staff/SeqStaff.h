#pragma once

#include <QLabel>

#include "sequencer/EditorWindow.h"
#include "sequencer/NoteTools.h"
#include "sequencer/staff/Staff.h"

/// The staff with its tools, scroll bars and scale.
class SeqStaff final : public EditorWindow, public OneWindow<SeqStaff>, private StaffHost {
    Q_OBJECT

public:
    static constexpr int32_t Number = WindowId::Staff;

    SeqStaff();

    /// Asks for a printer, and prints the whole song as the window is set to show it.
    void Print();

    void KeyChanged(int32_t key, bool down) override { popStaffMode.KeyChanged(key, down); }
    ShownEvents EventsShown() const override;
    void ShowSong() override;
    void GoToStart() override { StaffXScrollBar.SetValueWithoutAction(1); }
    void ShowChannel(int32_t channel, int32_t bar) override;

private:
    void PlaceTools();
    void PlaceInformation();
    void Connect();
    void LayOut() override;

    StaffSettings Settings() const;
    void Scale(int change);
    void FitResolution(int lengthRow);

    /// Makes a bar the first of the page that is shown next, or the song's last one if it has no such bar.
    void SetFirstBar(int32_t bar);

    int32_t StartBar() const override { return StaffXScrollBar.value(); }
    void Follow(const SongPosition& position, bool jumped) override;

    const ModePopUp& Tools() const override { return popStaffMode; }
    int32_t InsertVelocity() override { return StaffInsertVelocity.Velocity(); }
    std::optional<StaffInsertion> Insertion() override;
    void ShowInformation(const StaffInformation& information) override;

    int StaffLineHeight = StaffSettings().StaffLineHeight;

    PopUpMenuZeph popStaffChannel{form_};
    QLabel lblChannel{"Channel", form_};
    ModePopUp popStaffMode{form_};
    PopUpMenuZeph popStaffLength{form_};
    VelocityField StaffInsertVelocity{form_};
    PopUpMenuZeph popStaffGrid{form_};
    PopUpMenuZeph popStaffResolution{form_};
    QLabel lblStart{"Start:", form_};
    QLabel StaffNoteStart{form_};
    QLabel lblLength{"Length:", form_};
    QLabel StaffNoteLength{form_};
    QLabel lblPitch{"Pitch:", form_};
    QLabel StaffNotePitch{form_};
    QLabel lblVelocity{"Velocity:", form_};
    QLabel StaffNoteVelocity{form_};
    Staff staff{*this, form_};
    CScrollBar StaffYScrollBar{Qt::Vertical, form_};
    CScrollBar StaffXScrollBar{Qt::Horizontal, form_};
    PushButton btnStaffScalePlus{"+", form_};
    PushButton btnStaffScaleMin{"-", form_};
};
