#include "shell/MenuBar.h"

#include <QAction>
#include <QApplication>
#include <QMenuBar>

#include "platform/Guarded.h"
#include "platform/NumberField.h"
#include "shared/engine/Engine.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/Texts.h"
#include "shared/program/Command.h"
#include "shared/program/Karaoke.h"
#include "shared/program/MainWindows.h"
#include "shared/program/Program.h"
#include "shared/program/Settings.h"

struct MenuItem {
    const char* name;  // empty for a separator
    const char* caption;
    const char* shortcut = "";
    uint32_t windows = ~0U;   // the main windows that have it, a bit each
    uint32_t editions = ~0U;  // the same for editions
};

namespace {

/// Numbers of windows or editions.
constexpr uint32_t Set(std::initializer_list<int> numbers) {
    uint32_t set = 0;
    for (const int number : numbers) set |= 1U << number;
    return set;
}
constexpr bool Has(uint32_t set, int number) { return number >= 0 && number < 32 && (set >> number & 1) != 0; }

constexpr uint32_t all = ~0U;
constexpr uint32_t songViews = Set({WindowId::Sequencer, WindowId::EventList, WindowId::PianoRoll, WindowId::Staff,
                                    WindowId::Arranger, WindowId::Karaoke});
constexpr uint32_t karaoke = Set({WindowId::Karaoke});
constexpr uint32_t songPlayer = Set({WindowId::SongPlayer});
constexpr uint32_t styleEditor = Set({WindowId::StyleEditor});
constexpr uint32_t live = Set({WindowId::Live});
constexpr uint32_t staff = Set({WindowId::Staff});

constexpr uint32_t tavrolo = Set({EditionCode::Tavrolo});
constexpr uint32_t mirandol = Set({EditionCode::Mirandol});
constexpr uint32_t lumirel = Set({EditionCode::Lumirel});
constexpr uint32_t corvane = Set({EditionCode::Corvane});

constexpr MenuItem fileMenu[] = {
    {"FileNewMidiFile", "New MIDI File", "Ctrl+N", songViews},
    {"FileOpenMidiFile", "Open MIDI File...", "Ctrl+O", songViews},
    {"FileSaveMidiFile", "Save MIDI File", "Ctrl+S", songViews},
    {"FileSaveMidiFileAs", "Save MIDI File As...", "Ctrl+Shift+S", songViews},
    {"FileNewStyleFile", "New Style File", "", styleEditor},
    {"FileOpenStyleFile", "Open Style File...", "", styleEditor | live},
    {"FileSaveStyleFile", "Save Style File", "", styleEditor},
    {"FileSaveStyleFileAs", "Save Style File As...", "", styleEditor},
    {"FileNewPlaylist", "New Playlist", "", karaoke, lumirel},
    {"FileOpenPlaylist", "Open Playlist...", "", karaoke, lumirel},
    {"FileSavePlaylist", "Save Playlist", "", karaoke, lumirel},
    {"FileSavePlaylistAs", "Save Playlist As...", "", karaoke, lumirel},
    {"FileNewSong", "New Song", "", songPlayer},
    {"FileOpenSong", "Open Song...", "", songPlayer},
    {"FileSaveSong", "Save Song", "", songPlayer},
    {"FileSaveSongAs", "Save Song As...", "", songPlayer},
    {"FileExportMidiFile", "Export MIDI File", "", songPlayer},
    {"FileImportMidiFile", "Import MIDI File", "", songPlayer},
    {"FileSaveRecording", "Save Recording...", "", live},
    {"FilePrint", "Print Staff", "Ctrl+P", staff},
    {"FilePreference", "Preferences", "Ctrl+,"},
    {"About", "About Tavrolo"},
    {"FileQuit", "&Quit", "Ctrl+Q"},
};

constexpr MenuItem editMenu[] = {
    {"EditUndo", "&Undo", "Ctrl+Z", songViews | styleEditor},
    {"", ""},
    {"VariationAdd", "Variation: Add...", "", styleEditor},
    {"VariationDelete", "Variation: Delete...", "", styleEditor},
    {"VariationVelocity", "Variation: Velocity...", "", styleEditor},
    {"VariationImport", "Variation: Import...", "", styleEditor},
    {"VariationMultiCopy", "Variation: Copy...", "", styleEditor},
    {"TrackInit", "Track: Initialize", "", styleEditor},
    {"TrackClear", "Track: Clear...", "", styleEditor},
    {"TrackVelocity", "Track: Velocity...", "", styleEditor},
    {"TrackQuantize", "Track: Quantize..."},
    {"TrackImport", "Track: Import...", "", styleEditor},
    {"TrackDrumNotes", "Track: Drum note conversion...", "", styleEditor},
    {"TrackCutEvents", "Track: Cut events...", "", styleEditor},
    {"TrackCopyEvents", "Track: Copy events...", "", styleEditor},
    {"TrackPasteEvents", "Track: Paste events...", "", styleEditor},
    {"EditSimplifyStyle", "Simplify Style...", "", styleEditor},
    {"EditExtractLyrics", "Extract all lyrics to editor", "", karaoke},
    {"EditExtractChords", "Extract all chords to editor", "", karaoke},
    {"EditExtractChordsLyrics", "Extract all chords and lyrics to editor", "", karaoke},
    {"EditRemoveLyrics", "Remove all lyrics", "", karaoke},
    {"EditRemoveChords", "Remove all chords", "", karaoke},
    {"EditRemoveChordsLyrics", "Remove all chords and lyrics", "", karaoke},
    {"EditCutEvents", "Cut events...", "", songViews},
    {"EditCopyEvents", "Copy events...", "", songViews},
    {"EditPasteEvents", "Paste events...", "", songViews},
    {"EditClear", "Clear bars...", "", songViews},
    {"EditInsert", "Insert bars...", "", songViews},
    {"EditDelete", "Delete bars...", "", songViews},
    {"EditQuantize", "Quantize events...", "", songViews},
    {"EditTranspose", "Transpose events...", "", songViews},
    {"EditAdjust", "Adjust events...", "", songViews},
    {"EditSlide", "Slide events...", "", songViews},
    {"EditChannels", "Switch channels...", "", songViews},
    {"EditImport", "Import MIDI File...", "", songViews},
    {"EditProcessBarTriggers", "Process bar triggers...", "", songViews, tavrolo | mirandol},
    {"EditHumanize", "Humanize...", "", songViews, tavrolo | mirandol},
    {"EditTweak", "Tweak...", "", songViews | styleEditor, tavrolo | mirandol},
    {"EditCut", "Cu&t text", "Ctrl+X"},
    {"EditCopy", "&Copy text", "Ctrl+C"},
    {"EditPaste", "&Paste text", "Ctrl+V"},
};

constexpr MenuItem windowMenu[] = {
    {"WindowEditor", "Editor", "", all, lumirel},
    {"WindowPlaylist", "Playlist", "", all, lumirel},
    {"WindowLive", "Live", "", all, tavrolo},
    {"WindowCrv", "Chords and Lyrics", "", all, tavrolo | corvane},
    {"WindowMirandol", "Music Generator", "", all, mirandol},
    {"WindowStyle", "Style Editor", "", all, tavrolo},
    {"WindowMultiVoices", "Multi-Voices", "", all, tavrolo},
};

constexpr MenuItem sequencerMenu[] = {
    {"WindowSequencer", "Main/Recorder"}, {"WindowSeqArranger", "Arranger", "", all, tavrolo},
    {"WindowSeqEventlist", "Event List"}, {"WindowSeqRoll", "Piano Roll"},
    {"WindowSeqStaff", "Staff"},          {"WindowSeqKaraoke", "Karaoke", "", all, tavrolo},
};

constexpr MenuItem helpMenu[] = {
    {"HelpManual", "Manual"},
    {"HelpWebsite", "Website"},
};

/// The text commands act on the control that has the focus, through its slots.
constexpr struct {
    const char* item;
    const char* slot;
} textCommands[] = {{"EditCut", "cut"}, {"EditCopy", "copy"}, {"EditPaste", "paste"}};

const char* TextSlot(const QString& item) {
    for (const auto& command : textCommands)
        if (item == QLatin1String(command.item)) return command.slot;
    return nullptr;
}

bool CanRun(const QString& item) {
    if (!TextSlot(item)) return Command::Find(item) != nullptr;
    if (!GlobalStuff::TextHasFocus()) return false;
    return item == "EditCopy" || !QApplication::focusWidget()->property("readOnly").toBool();  // the slots don't look
}

void Run(const QString& item) {
    if (const char* slot = TextSlot(item)) {
        QMetaObject::invokeMethod(QApplication::focusWidget(), slot);
        return;
    }
    NumberField::EndEdit();
    if (const Command* command = Command::Find(item)) command->Run();
}

bool Belongs(const MenuItem& item, int32_t window, int32_t edition) {
    if (!Has(item.editions, edition)) return false;
    if (item.windows == all) return true;
    const bool karaokeOnly =
        window == WindowId::Karaoke && !Has(tavrolo | lumirel, edition);  // these editions edit nothing there
    return Has(item.windows, window) && !karaokeOnly;
}

}  // namespace

MenuBar1::MenuBar1() {
    AddMenu("&File", fileMenu);
    AddMenu("&Edit", editMenu);
    QMenu* window = AddMenu("Window", windowMenu);
    AddMenu("Help ", helpMenu);

    auto* sequencer = new QMenu("Sequencer", window);
    Fill(sequencer, sequencerMenu);
    window->insertMenu(Item("WindowStyle"), sequencer);

    Item("About")->setMenuRole(QAction::AboutRole);
    Item("FilePreference")->setMenuRole(QAction::PreferencesRole);
    Item("FileQuit")->setMenuRole(QAction::QuitRole);
}

MenuBar1::~MenuBar1() = default;

QMenu* MenuBar1::AddMenu(const QString& caption, std::span<const MenuItem> items) {
    QMenu* menu = menus_.emplace_back(std::make_unique<QMenu>(caption)).get();
    connect(menu, &QMenu::aboutToShow, this, [this] { EnableItems(); });
    Fill(menu, items);
    return menu;
}

void MenuBar1::Fill(QMenu* menu, std::span<const MenuItem> items) {
    for (const MenuItem& item : items) {
        if (!*item.name) {
            menu->addSeparator();
            continue;
        }
        QAction* action = menu->addAction(item.caption);
        action->setShortcut(QKeySequence(item.shortcut));
        connect(action, &QAction::triggered, this, [&item] { Run(item.name); });
        items_.emplace_back(&item, action);
    }
}

void MenuBar1::PutInto(QMenuBar& bar) const {
    for (const auto& menu : menus_) bar.addMenu(menu.get());
}

void MenuBar1::ShowItems(int32_t window, int32_t edition) {
    for (const auto& [item, action] : items_) action->setVisible(Belongs(*item, window, edition));
}

void MenuBar1::EnableItems() {
    Guarded("App.EnableMenuItems", [this] {
        using namespace GlobalStuff;
        for (const auto& [item, action] : items_) action->setEnabled(CanRun(item->name));
        Item("About")->setText("About " + ProductName);
        Item("HelpManual")->setText(ProductName + " Help");
        Item("HelpWebsite")->setText(ProductName + " on the Web");

        const auto allow = [this](const char* item, bool condition) {
            if (!condition) Item(item)->setEnabled(false);
        };
        allow("EditPasteEvents", ClipBoardId != -1);
        allow("TrackPasteEvents", ClipBoardId != -1);
        allow("EditExtractLyrics", KaraokeMode != LyricsMode::Chords);
        allow("EditExtractChords", HasChords(KaraokeMode));
        allow("EditExtractChordsLyrics", KaraokeMode == LyricsMode::ChordsAndLyrics);

        const QByteArray step = TextOf(Engine(SmfGetUndoDescription), UndoSlot());
        Item("EditUndo")->setText("Undo " + DoubleAmpersand(Decode(step)));
        allow("EditUndo", !step.isEmpty());
    });
}

int32_t MenuBar1::UndoSlot() {
    using namespace GlobalStuff;
    return Has(styleEditor | live, CurrentWindow) ? SequenceSlot::OfStyle(CurrentStyleId) : CurrentSeqId;
}

QAction* MenuBar1::Item(const QString& name) const {
    for (const auto& [item, action] : items_)
        if (name == QLatin1String(item->name)) return action;
    return nullptr;
}

QStringList MenuBar1::ItemNames() const {
    QStringList names;
    for (const auto& [item, action] : items_) names += item->name;
    return names;
}
