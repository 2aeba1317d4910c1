#pragma once

#include <QObject>
#include <cstdint>

#include "platform/Controls.h"
#include "shared/play/Choice.h"

/// Plays the keys of the live window: the engine does what a key is for, and this opens the file that a preset names.
class LiveKeys final : public QObject {
    Q_OBJECT
public:
    LiveKeys(Choice& choice, QObject* parent) : QObject(parent), choice_(choice) {}

    /// A key goes down, or up with release 1. source is a KeySource.
    void ProcessKey(int32_t source, int32_t key, int32_t release);

    /// While the result lives, no key changes the menu: one of its keys is being given another action.
    [[nodiscard]] QuietChange KeepMenu() { return QuietChange(keepMenu_); }

    /// The menu has changed otherwise than by a key.
    void MenuEntered(bool autoReturn) { autoReturn_ = autoReturn; }

    /// The key that is being played is the remote control's. True again while its preset is opened, which is later.
    bool bRemoteShowForm = false;

signals:
    /// The keys do other things now.
    void LabelsChanged();

    /// A preset has brought its style or song.
    void FileOpened();

private:
    bool Press(int32_t source, int32_t key);
    void PressPreset(int32_t source, int32_t key, int32_t number);
    void OpenPreset(int32_t source, int32_t key, int32_t number);

    Choice& choice_;
    int keepMenu_ = 0;
    bool autoReturn_ = false;  // the current menu is left after one key
};
