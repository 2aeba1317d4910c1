#include "shared/SongsAndStyles.h"

#include <QDir>
#include <QFileInfo>
#include <map>
#include <vector>

#include "platform/Guarded.h"
#include "platform/Messages.h"
#include "shared/Engine.h"
#include "shared/FileTypes.h"
#include "shared/Files.h"
#include "shared/Karaoke.h"
#include "shared/MainWindows.h"
#include "shared/Paths.h"
#include "shared/Program.h"
#include "shared/Texts.h"

namespace {

struct StyleEvent {
    int32_t id;
    QString style;
    bool operator==(const StyleEvent&) const = default;
};

// Whose styles were loaded last, and which these were
int32_t songOfStyles = 0;
std::vector<StyleEvent> styleEvents;

std::vector<StyleEvent> StyleEvents(int32_t seqSlot) {
    std::vector<StyleEvent> events;
    int32_t id = 0;
    int32_t status = 0;
    while (Engine(SmfGetNextEvent)(seqSlot, &id, nullptr, &status, nullptr, nullptr, nullptr), id >= 100)
        if (status == -3) events.push_back({id, GlobalStuff::GetEventValue1(seqSlot, id)});
    return events;
}

const uint8_t* Bytes(const QByteArray& data) { return reinterpret_cast<const uint8_t*>(data.constData()); }

/// Builds the file with the engine's two save functions and writes it. Fetching it marks the song as saved, so a failed
/// write has to take that back.
template <class Prepare, class GetBuffer>
bool Save(const QString& kind, const QString& file, int32_t slot, int32_t seqId, Prepare prepare, GetBuffer getBuffer) {
    QByteArray data(prepare(slot, QFileInfo(file).fileName().toUtf8().constData()), '\0');
    if (data.isEmpty()) {
        GlobalStuff::TellNotSaved(kind, file, "It could not be built.");
        return false;
    }
    getBuffer(slot, reinterpret_cast<uint8_t*>(data.data()), static_cast<int32_t>(data.size()));
    if (GlobalStuff::WriteFile(kind, file, data)) return true;
    Engine(SmfSetDirty)(seqId);
    return false;
}

void GiveTempoToSong(int32_t styleSlot) {
    if (!std::exchange(GlobalStuff::bUseTempoOfStyleInSong, false)) return;
    Engine(SmfSetTempo)(GlobalStuff::CurrentSeqId, Engine(SmfGetTempo)(100 + styleSlot));
}

bool IsStyleFile(const QString& path) {
    return QDir::isAbsolutePath(path) && QFileInfo(path).isFile() && FileTypes::StyleFiles.Has(path);
}

/// The file of a style that a song names: where the song says, else the one of that name in the Styles folder.
QString FindStyle(const QString& style) {
    if (IsStyleFile(style)) return style;
    const QString folder = GlobalStuff::fDocuments + "Styles/";
    const QString name = GlobalStuff::CleanFileName(style);
    for (const QString& other : QDir(folder).entryList(QDir::Files))
        if (other.compare(name, Qt::CaseInsensitive) == 0 && IsStyleFile(folder + other)) return folder + other;
    return {};
}

}  // namespace

bool GlobalStuff::LoadMidiFile(const QString& file, int32_t slot) {
    bKaraokeBarscrolling = false;
    if (file.isEmpty()) return false;
    bool loaded = false;
    Guarded("Global.LoadMidiFile", [&] {
        const std::optional<QByteArray> data = ReadFile("MIDI file", file);
        if (!data) return;
        if (!Engine(SmfLoad)(slot, Bytes(*data), static_cast<int32_t>(data->size()))) {
            TellNotLoaded("MIDI file", file, "It is damaged or not a MIDI file.");
            return;
        }
        loaded = true;
        ClearClipboard(slot);
        MainWindow::ForEach("Global.LoadMidiFile", [](MainWindow& window) { window.GoToStart(); });
    });
    return loaded;
}

bool GlobalStuff::SaveMidiFile(const QString& file, int32_t slot) {
    bool saved = false;
    Guarded("Global.SaveMidiFile",
            [&] { saved = Save("MIDI file", file, slot, slot, Engine(SmfSavePrepare), Engine(SmfSaveGetBuffer)); });
    return saved;
}

bool GlobalStuff::LoadStyle(const QString& file, int32_t& slot, int32_t seqSlot, int32_t eventId, const QString& name) {
    if (file.isEmpty()) return false;
    bool loaded = false;
    Guarded("Global.LoadStyle", [&] {
        const std::optional<QByteArray> data = ReadFile("style", file);
        if (!data) return;
        const bool anyFreeSlot = slot == -1;
        Engine(StyleLoad)(&slot, Bytes(*data), static_cast<int32_t>(data->size()), seqSlot, eventId,
                          name.toUtf8().constData());
        if (slot == -1) {
            TellNotLoaded("style", file,
                          anyFreeSlot ? "It is damaged or not a style, or too many styles are loaded already."
                                      : "It is damaged or not a style.");
        }
        if (slot < 0) return;
        loaded = true;
        ClearClipboard(100 + slot);
        GiveTempoToSong(slot);
    });
    return loaded;
}

bool GlobalStuff::SaveStyleFile(const QString& file, int32_t slot) {
    bool saved = false;
    Guarded("Global.SaveStyleFile", [&] {
        saved = Save("style", file, slot, 100 + slot, Engine(StyleSavePrepare), Engine(StyleSaveGetBuffer));
    });
    return saved;
}

bool GlobalStuff::UseStyle(const QString& file, int32_t slot) {
    if (!LoadStyle(file, slot, -1, -1, file)) return false;
    OpenedStyleFile = file;
    CurrentStyleId = slot;
    liveFileType = 0;
    MainWindow::ForEach("Global.UseStyle", [](MainWindow& window) { window.ShowStyle(); });
    return true;
}

void GlobalStuff::LoadSequenceStyles(int32_t seqSlot) {
    if (ProductCode != 1 && ProductCode != 4) return;
    Guarded("Global.LoadSequenceStyles", [&] {
        bStyleMissing = false;
        songOfStyles = seqSlot;
        const std::vector<StyleEvent> events = styleEvents = StyleEvents(seqSlot);
        for (int32_t slot = 10; slot <= 50; ++slot) Engine(StyleClear)(slot);

        constexpr int32_t room = 40;
        std::map<QString, int32_t> styles;  // slots by file; -1 for what can't be had
        int32_t loaded = 0;
        bool tooMany = false;
        for (const auto& [id, style] : events) {
            const QString file = FindStyle(style);
            const auto [entry, isNew] = styles.try_emplace(file.isEmpty() ? style : file, -1);
            int32_t& slot = entry->second;
            if (!isNew) {
                if (slot >= 0) Engine(StyleAttach)(slot, seqSlot, id);
                continue;
            }
            if (file.isEmpty())
                Tell("Style " + style + " doesn't exist.");
            else if (loaded < room)
                loaded += LoadStyle(file, slot, seqSlot, id, QString());
            else
                tooMany = true;
            if (slot < 0) bStyleMissing = true;
        }
        if (tooMany) Tell("The song has more styles than can be loaded. It plays without the last ones.");
    });
}

void GlobalStuff::EnsureSequenceStyles(int32_t seqSlot) {
    if (songOfStyles != seqSlot || styleEvents != StyleEvents(seqSlot)) LoadSequenceStyles(seqSlot);
}

void GlobalStuff::InitSequence() {
    Guarded("Global.InitSequence", [] {
        Engine(SmfInit)(CurrentSeqId);
        ClearClipboard(CurrentSeqId);
        OpenedMidiFile.clear();
        DisplaySequencerWindow();
    });
}

void GlobalStuff::InitStyle() {
    Guarded("Global.InitStyle", [] {
        Engine(SmfInit)(100 + CurrentStyleId);
        ClearClipboard(100 + CurrentStyleId);
        if (!OpenedStyleFile.isEmpty()) PrevStyleFile = std::exchange(OpenedStyleFile, {});
    });
}

void GlobalStuff::ClearClipboard(int32_t slot) {
    const bool ofStyle = slot >= 100 && ClipBoardId >= 100;
    const bool ofSong = slot == 0 && ClipBoardId == 0;
    if (ofStyle || ofSong) ClipBoardId = -1;
}
