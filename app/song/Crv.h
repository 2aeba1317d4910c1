#pragma once

#include <QLabel>
#include <functional>

#include "platform/Controls.h"
#include "platform/NumberField.h"
#include "shared/engine/Events.h"
#include "shared/play/Choice.h"
#include "shared/program/MainWindows.h"
#include "song/CrvRemote.h"
#include "song/SongFile.h"
#include "song/sheet/FreeSheet.h"

/// The song player: a chord sheet with a style and a tempo. A structured sheet plays by itself; through an unstructured
/// one the musician steps chord by chord.
class Crv : public MainWindow, public OneWindow<Crv> {
public:
    static constexpr int32_t Number = WindowId::SongPlayer;

    Crv();
    ~Crv() override;

    // Files. What would lose a changed sheet asks first; false means that nothing has changed.
    void NewSong();
    bool OpenSongFile(const QString& file);
    bool SaveSong();
    bool SaveSongFileAs();
    void ExportMidiFile();
    void ImportMidiFile();
    bool OfferToSave() override;

    /// While the band still waits for another style, this one follows as soon as it can.
    bool ChooseStyle(const QString& file);

    // Playing

    /// A press of the play button: starts or stops, but is ignored right after a stop.
    void btnPlay_Action();

    /// Starts at once, in place of whatever plays. False when the song can't be played.
    bool Play();
    void Stop();

    /// Plays the open song and then each one that openNext opens, until that says no, a song doesn't start, or a stop.
    void PlayList(std::function<bool()> openNext);

    void Transpose(int32_t steps);
    void SetTempo(int32_t delta);

    enum class Action { IntroEnding, VariationDown, VariationUpOrSilence, NextChord, FillOrRepeat };
    void DoAction(Action action);

    void Activate(bool back) override;
    void Deactivate(OrderedWindow* next) override;

protected:
    void Closing() override;
    void resizeEvent(QResizeEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void Layout();
    void Connect();
    void Resize();
    void ShowButtons();
    void ShowType();
    void DisplayStyleName();
    void RestFocus();
    void KeepInView(int position);
    bool Unstructured() const { return PopType.currentIndex() == 1; }

    SongFile Song() const;
    void ShowSongFile(const SongFile& song, const QString& file);
    void NameSong(const QString& file);
    bool SaveSongFile(const QString& file);
    bool LoadLiveStyle(const QString& file);

    bool CreateSeq();
    bool PlayStructured();
    void Follow();
    void EndFollowing();
    void PlayNextOnList();
    void ShowStopped();
    void SendTempo();

    bool StartBand(const QString& chord);
    void FollowBand();
    void NextChord();
    SheetWord WriteTiming(SheetWord chord, bool first);
    void SoundChord(const QString& chord);
    void Silence();
    void SetDashboard();

    QWidget* form_ = centralWidget();
    PushButton btnStyle{"Style", form_}, btnPlay{"Play", form_};
    QLabel lblStyle{form_}, lblChord{form_}, lblPart{form_};
    CTextField txtSong{form_};
    NumberField txtTempo{form_};
    PushButton btnTransposeUp{"+", form_}, btnTransposeDown{"-", form_};
    PopUpMenuZeph PopType{form_};
    PushButton btnNextChord{"Next Chord", form_}, btnFill{"Fill In", form_};
    PushButton btnVarUp{"Variation Up", form_}, btnVarDown{"Variation Down", form_};
    PushButton btnIntroEnding{"Intro/Ending", form_};
    CCheckBox chkCursorKeys{"Cursor Keys", form_}, chkAutoStart{"Auto Start", form_};
    PushButton btnRepeatChord{"Repeat Chord", form_}, btnSilence{"Silence", form_};
    CCheckBox chkInsertTiming{"Insert Timing", form_};
    CrvRemote remote_{*this};

    QString songStyleName;
    Choice nextStyle_;
    bool bSongIsDirty = false;
    bool bPlayList = false;
    std::function<bool()> openNext_;
    int32_t ticksFrom = 0;  // what lies before it is not coloured
    SongEvent due_;         // the next event to follow
    SheetWord selection_;   // hidden while the song plays
    BarAndBeat previousChord_;
};
