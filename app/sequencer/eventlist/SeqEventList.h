#pragma once

#include <QLabel>

#include "sequencer/EditorWindow.h"
#include "views/eventlist/EventList.h"

/// The song's events as a list, all of them or those of one kind and channel.
class SeqEventList final : public EditorWindow, public OneWindow<SeqEventList>, private EventListHost {
    Q_OBJECT

public:
    static constexpr int32_t Number = WindowId::EventList;

    SeqEventList();

    void ShowSong() override;
    void GoToStart() override;
    void ShowChannel(int32_t channel, int32_t bar) override;
    void ShowStyleTrack(int32_t channel) override;

    ShownEvents EventsShown() const override;
    ListedEvents EventsToList() const override;

private:
    void LayOut() override;
    int32_t StartBar() const override;
    void Follow(const SongPosition& position, bool jumped) override;
    void ChangeEvents(const std::function<void()>& work) override;

    QLabel lblEventTypes{"Show event types:", form_};
    PopUpMenuZeph popIncludeTypes{form_};
    QLabel lblChannel{"Channels:", form_};
    PopUpMenuZeph popIncludeChannels{form_};
    EventList eventList{*this, form_};
};
