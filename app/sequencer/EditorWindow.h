#pragma once

#include <cstdint>
#include <initializer_list>
#include <limits>
#include <vector>

#include "platform/Controls.h"
#include "shared/program/MainWindows.h"

/// The frame of the event list, the piano roll and the staff. It plays the song, lays the window out when its size
/// changes, and shows one track of a style for as long as the window stays in front.
///
/// An editor places btnPlay, calls LayOut at the end of its constructor, and overrides ShowSong, GoToStart and
/// ShowChannel.
class EditorWindow : public MainWindow {
    Q_OBJECT

public:
    /// smallest: the form that still holds all tools.
    EditorWindow(int32_t id, QSize smallest);

    void Activate(bool back) override;
    void Deactivate(OrderedWindow* next) override;
    void ShowStyleTrack(int32_t channel) override;
    void StyleTrackReturned() final;
    void SongStarts(int32_t fromBar) final;
    void FollowSong(const SongPosition& position) final;
    void SongEnded() final;

protected:
    /// Fits the controls to FormSize.
    virtual void LayOut() = 0;

    /// Where Play begins.
    virtual int32_t StartBar() const = 0;

    /// Marks what sounds and turns the page. jumped: the song has just begun or gone back, so the page may lie ahead of
    /// it and the marks are out of date.
    virtual void Follow(const SongPosition& position, bool jumped) = 0;

    void PlacePlayButton(QRect place);

    /// "1" to "16", for a pop-up.
    static QStringList ChannelNumbers();

    /// The first tick of a bar of the song.
    static int32_t StartOfBar(int32_t bar);

    /// Names the controls that choose what is shown. A style track leaves no choice, so they are hidden then.
    void SetChoosers(std::initializer_list<QWidget*> controls) { choosers_ = controls; }

    void Closing() final;
    void resizeEvent(QResizeEvent* event) final;

    QWidget* const form_ = centralWidget();

private:
    static constexpr int32_t notPlaying = std::numeric_limits<int32_t>::max();

    void SetHasTrack(bool hasTrack);

    PushButton btnPlay{"Play", form_};
    std::vector<QWidget*> choosers_;
    bool hasTrack_ = false;
    int32_t followed_ = notPlaying;  // the last tick
};
