// The settings window: its tabs, the backups, and Exit, which is the only way out.

#include <QScopeGuard>
#include <QScreen>
#include <QShowEvent>
#include <utility>
#include <vector>

#include "platform/Dialog.h"
#include "platform/Look.h"
#include "platform/Messages.h"
#include "settings/SettingsTab.h"
#include "settings/SoundControlTab.h"
#include "shared/engine/Engine.h"
#include "shared/files/Files.h"
#include "shared/files/Unsaved.h"
#include "shared/play/Transport.h"
#include "shared/program/Command.h"
#include "shared/program/Karaoke.h"
#include "shared/program/MainWindows.h"
#include "shared/program/Outputs.h"
#include "shared/program/Program.h"
#include "shared/program/Settings.h"

using namespace GlobalStuff;

namespace {

/// While it lives, nothing that is played meets settings of which only half are in force.
struct BlockedInput {
    BlockedInput() {
        Engine(SetBlockMidiIn)(1);
        ShowWaitPointer(true);
    }
    ~BlockedInput() {
        ShowWaitPointer(false);
        Engine(SetBlockMidiIn)(0);
    }
    BlockedInput(const BlockedInput&) = delete;
    BlockedInput& operator=(const BlockedInput&) = delete;
};

/// The live window builds its keys once, when it opens.
void ReopenLiveWindow() {
    MainWindow* live = MainWindow::Find(WindowId::Live);
    if (!live || bClosing) return;
    live->CloseForReopening();
    OpenWindow(WindowId::Live);
}

bool MayLoadBackup() {
    const auto mayOverwrite = [](const QString& what) {
        return Ask("This action will also overwrite " + what + " that you defined, do you want to continue?",
                   "Load preferences");
    };
    if (ProductCode == EditionCode::Tavrolo) return mayOverwrite("all the Live presets and menus") && MayReplaceStyle();
    return ProductCode != EditionCode::Mirandol || mayOverwrite("the note generators");
}

void SaveBackup() {
    const QString file = AskFileToSave("Select a configuration file", FileTypes::CfgFiles, fDocuments, "untitled.cfg");
    if (!file.isEmpty()) SaveConfiguration(file);
}

/// It has no parent, since the window below it may be the live window.
class Preferences final : public Dialog {
public:
    Preferences() : Dialog("Preferences", {838, 446}) {
        SetGround(*this, 0x9FA2B0);
        Place(TabPanel1, {20, 0, 800, 408});
        Place(btnExit, {20, 420, 80, 20});
        Place(btnLoad, {257, 420, 146, 20}, "Restore the preferences from a previously saved file.");
        Place(btnSave, {415, 420, 146, 20},
              ProductCode == EditionCode::Lumirel ? "Save all current preferences to a file."
                                                  : "Save all current preferences (except the voicelist) to a file. ");
        AddTabs();
        TabLast({&btnExit, &btnLoad, &btnSave});

        On(btnExit, "Preferences.btnExit.Action", [this] {
            Apply();
            accept();
        });
        On(btnLoad, "Preferences.btnLoad.Action", [this] { LoadBackup(); });
        On(btnSave, "Preferences.btnSave.Action", SaveBackup);

        FillPanels();
    }

    /// Some desktops close any window. Half of the settings are in force by then, so the others follow.
    void reject() override {
        Guarded("Preferences.btnExit.Action", [this] { Apply(); });
        Dialog::reject();
    }

protected:
    void showEvent(QShowEvent* event) override {
        Dialog::showEvent(event);
        if (!event->spontaneous()) move(x(), screen()->geometry().top() + 50);
    }

private:
    void AddTabs() {
        const bool tavrolo = ProductCode == EditionCode::Tavrolo;
        tabs_.push_back(AddMidiPortsTab(TabPanel1, [this] {
            if (soundControl_) soundControl_->LeaveLoudnessUnchanged();
        }));
        if (tavrolo) tabs_.push_back(AddLiveControlTab(TabPanel1));
        if (tavrolo) tabs_.push_back(soundControl_ = new SoundControlTab(TabPanel1));
        if (tavrolo || ProductCode == EditionCode::Lumirel) tabs_.push_back(AddKaraokeTab(TabPanel1));
        if (ProductCode != EditionCode::Mirandol) tabs_.push_back(AddRemoteTab(TabPanel1));
        tabs_.push_back(AddMidiFilesTab(TabPanel1));
        if (!tavrolo && ProductCode != EditionCode::Mirandol) return;
        tabs_.push_back(AddVoiceListTab(TabPanel1));
        tabs_.push_back(AddKeyboardTab(TabPanel1));
    }

    void FillPanels() {
        ReadPreferences();
        for (SettingsTab* tab : tabs_) Guarded("Preferences.FillPanels", [tab] { tab->Fill(); });
    }

    void Apply() {
        const BlockedInput blocked;
        // Also after a failure: the new key surface may be in force by then.
        const auto showKeys = qScopeGuard([before = std::pair(LiveUItype, LiveUIbuttons)] {
            if (before != std::pair(LiveUItype, LiveUIbuttons))
                AfterTicks("Preferences.btnExit.Action", ReopenLiveWindow);
        });
        for (SettingsTab* tab : tabs_) tab->Apply();
        Engine(SetPrefAdvanced)(ctrlDefault1, ctrlDefault7, ctrlDefault10, ctrlDefault91, ctrlDefault93,
                                styleLoudnessCorrection, styleLoudnessVolume, styleLoudnessVelocity, xfChords,
                                harmonyPerc, midiFileType, midiFileSubType);
        // The live window sends its sounds only when it becomes the current one, which it is already.
        if (CurrentWindow == WindowId::Live) GlobalStuff::SetWindow(WindowId::Live);
    }

    void LoadBackup() {
        if (!MayLoadBackup()) return;
        const QString file = AskFileToOpen("Select a configuration file", FileTypes::CfgFiles, fDocuments);
        if (file.isEmpty()) return;
        StopPlayingAndWait();  // a chord on the MIDI keyboard may have started the band meanwhile
        const int32_t window = CurrentWindow;
        if (!LoadConfiguration(file)) return;
        CurrentWindow = window;
        FillPanels();
        DisplayKaraokeSettings();
        DisplaySequencerWindow();
        MainWindow::ForEach("MainWindow.SettingsLoaded", &MainWindow::SettingsLoaded);
        ReopenLiveWindow();
        TellAwaitedOutputs();
    }

    QTabWidget TabPanel1{this};
    PushButton btnExit{"Exit", this};
    PushButton btnLoad{"Load backup file", this};
    PushButton btnSave{"Save backup file", this};
    std::vector<SettingsTab*> tabs_;
    SoundControlTab* soundControl_ = nullptr;
};

const Command filePreference("FilePreference", [] {
    StopPlayingAndWait();
    Preferences dialog;
    WindowOrder::Run(dialog);
});

}  // namespace
