#pragma once

#include <QTabWidget>
#include <cstdint>
#include <functional>
#include <optional>
#include <vector>

#include "platform/Forms.h"

/// A page of the settings window. Its table says once for each control which setting it shows; Fill and Apply both
/// walk that table. A setting whose control the user has left alone stays as it is, also one that it can't show.
class SettingsTab : public QWidget {
public:
    /// Becomes the panel's last page, and belongs to the panel.
    SettingsTab(QTabWidget& panel, const QString& caption);

    /// Shows the settings in force: when the window opens, and after a backup was loaded.
    virtual void Fill();

    /// Puts in force what the controls show.
    virtual void Apply();

protected:
    /// A number outside the bounds becomes the substitute, or without one the nearer bound.
    struct Limits {
        int32_t lowest, highest;
        std::optional<int32_t> substitute = {};
    };

    // The rows of the table

    /// The setting is the number of the chosen row.
    void Bind(PopUpMenuZeph& popUp, int32_t& setting, const QStringList& rows);
    void Bind(NumberField& field, int32_t& setting, Limits limits);

    /// The setting is a bool, or a number that is 1 for on.
    template <class Flag>
    void Bind(CCheckBox& box, Flag& setting) {
        Bind([&] { box.SetValueNoAction(setting == Flag(1)); },
             [&] {
                 if (box.isChecked() != (setting == Flag(1))) setting = box.isChecked();
             });
    }

    /// For every other kind of control. show changes it quietly.
    void Bind(std::function<void()> show, std::function<void()> store);

    /// Selects a row quietly; none where a damaged setting names one that isn't there.
    static void ShowRow(PopUpMenuZeph& popUp, int32_t row);

    void AddSeparator(int top, int width = 768);

private:
    struct Row {
        std::function<void()> show, store;
    };
    std::vector<Row> table_;
};

// The tabs. Each has its own file.

/// madeIdentical: the user has said that the styles were made for this synthesizer.
SettingsTab* AddMidiPortsTab(QTabWidget& panel, const std::function<void()>& madeIdentical);
SettingsTab* AddLiveControlTab(QTabWidget& panel);
SettingsTab* AddKaraokeTab(QTabWidget& panel);
SettingsTab* AddRemoteTab(QTabWidget& panel);
SettingsTab* AddMidiFilesTab(QTabWidget& panel);
SettingsTab* AddVoiceListTab(QTabWidget& panel);
SettingsTab* AddKeyboardTab(QTabWidget& panel);
