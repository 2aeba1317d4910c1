#pragma once

#include <QTabWidget>
#include <span>
#include <vector>

#include "platform/Controls.h"
#include "platform/NumberField.h"
#include "shared/music/StyleTracks.h"
#include "views/eventlist/EventList.h"

/// The tabs of the style editor's advanced view: the current track's settings in the variation that is shown, its
/// events in the control area, and the chords on which it plays. Every change goes into the style at once.
class TrackPanel final : public QTabWidget, private EventListHost {
    Q_OBJECT
public:
    explicit TrackPanel(QWidget* form);

    /// Offers the scopes of this variation, and goes back to the first: the variation alone.
    void ShowScopes(const QString& variation);

    void DisplayTrack();
    void ListEvents() { eventList.ListEvents(); }

    /// The list of control events is shown, for which letters insert and delete.
    bool TakesKeys() const { return eventList.isVisible(); }

signals:
    /// Something that the strips show has been changed here.
    void StripsChanged();

private:
    /// A pop-up whose row is the value of a setting.
    struct Setting {
        PopUpMenuZeph* popUp;
        const char* place;
        int32_t field;
        int32_t CTrack::*value;
    };
    std::vector<Setting> Settings();

    void LayoutParameters();
    void LayoutControlEvents();
    void LayoutMutes();
    std::vector<CCheckBox*> AddMuteBoxes(const QString& name, const QStringList& captions, QRect first,
                                         const QString& helpTag);
    void Connect();

    void ShowSettings();
    void Update(int32_t part, int32_t field, int32_t value, const QByteArray& text = {});
    void CheckAll(std::span<CCheckBox* const> boxes, bool value);
    void UpdateMutes();

    ListedEvents EventsToList() const override;
    void ChangeEvents(const std::function<void()>& work) override;
    void InListedPart(const std::function<void()>& work) override;
    void EditEnded(int32_t eventId, bool changed) override;

    QWidget parameters_, controlEvents_, mutes_;

    PopUpMenuZeph PopApplyParts{&parameters_};
    NumberField txtTrackName{&parameters_};
    CCheckBox checkDrumTrack{"Drums", &parameters_};
    PopUpMenuZeph popDestChan{&parameters_};
    PopUpMenuZeph popChordNote{&parameters_};
    PopUpMenuZeph popChordType{&parameters_};
    PopUpMenuZeph popTranspositionType{&parameters_};
    PopUpMenuZeph popNoteLow{&parameters_};
    PopUpMenuZeph popNoteHigh{&parameters_};
    PopUpMenuZeph popHighKey{&parameters_};
    PopUpMenuZeph popRetriggerRule{&parameters_};
    PopUpMenuZeph popNoteTransposRule{&parameters_};

    PopUpMenuZeph popDestChanControlArea{&controlEvents_};
    EventList eventList{*this, &controlEvents_};

    PushButton btnNoteAll{"Check All", &mutes_};
    PushButton btnNoteNone{"Check None", &mutes_};
    PushButton btnChordAll{"Check All", &mutes_};
    PushButton btnChordNone{"Check None", &mutes_};
    std::vector<CCheckBox*> checkNoteMute, checkChordMute;
};
