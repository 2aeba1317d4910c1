#include "shared/files/SongsAndStyles.h"

#include <QDir>
#include <QFileInfo>
#include <map>
#include <vector>

#include "platform/Guarded.h"
#include "shared/engine/Engine.h"
#include "shared/engine/Events.h"
#include "shared/files/FileTypes.h"
#include "shared/files/Files.h"
#include "shared/files/Paths.h"
#include "shared/music/Channels.h"
#include "shared/music/Texts.h"
#include "shared/play/Edits.h"
#include "shared/play/Transport.h"
#include "shared/program/Karaoke.h"
#include "shared/program/MainWindows.h"
#include "shared/program/Program.h"

namespace {

struct StyleEvent {
    int32_t id;
    QString style;
    bool operator==(const StyleEvent&) const = default;
};

// Whose styles were loaded last, and which these were
int32_t songOfStyles = SequenceSlot::Song;
std::vector<StyleEvent> styleEvents;

std::vector<StyleEvent> StyleEvents(int32_t seqSlot) {
    std::vector<StyleEvent> events;
    for (SongEvent event : EventsOf(seqSlot))
        if (event.status == PseudoEventStatus::Style)
            events.push_back({event.id, GlobalStuff::GetEventValue1(seqSlot, event.id)});
    return events;
}

/// Builds the file with the engine's two save functions and writes it. Fetching it marks the song as saved, so a failed
/// write has to take that back.
template <class Prepare, class GetBuffer>
bool Save(const QString& kind, const QString& file, int32_t slot, int32_t seqId, Prepare prepare, GetBuffer getBuffer) {
    QByteArray data(prepare(slot, QFileInfo(file).fileName().toUtf8().constData()), '\0');
    if (data.isEmpty()) {
        GlobalStuff::TellNotSaved(kind, file, "It could not be built.");
        return false;
    }
    getBuffer(slot, RoomIn(data), static_cast<int32_t>(data.size()));
    if (GlobalStuff::WriteFile(kind, file, data)) return true;
    Engine(SmfSetDirty)(seqId);
    return false;
}

QString FindFile(const QString& path, const FileType& type, const QString& folderName) {
    const auto fits = [&type](const QString& file) {
        return QDir::isAbsolutePath(file) && QFileInfo(file).isFile() && type.Has(file);
    };
    if (fits(path)) return path;
    const QString folder = GlobalStuff::fDocuments + folderName + '/';
    if (QString moved = folder + path.section('/' + folderName + '/', -1); fits(moved)) return moved;
    const QString name = GlobalStuff::CleanFileName(path);
    for (const QString& other : QDir(folder).entryList(QDir::Files))
        if (other.compare(name, Qt::CaseInsensitive) == 0 && fits(folder + other)) return folder + other;
    return {};
}

constexpr char noMidiFile[] = "It is damaged or not a MIDI file.";
constexpr char noStyle[] = "It is damaged or not a style.";

template <class Check>
bool CanLoad(const QString& kind, const QString& file, Check check, const QString& reason) {
    const std::optional<QByteArray> data = GlobalStuff::ReadFile(kind, file);
    if (!data) return false;
    if (check(BytesOf(*data), static_cast<int32_t>(data->size()))) return true;
    GlobalStuff::TellNotLoaded(kind, file, reason);
    return false;
}

void NoteCutShort(const QString& file) {
    GlobalStuff::FilesCutShort += file;
    GlobalStuff::TellUnlessUnattended("MIDI file " + file + " is damaged. A part of its music could not be read.");
}

}  // namespace

QString GlobalStuff::FindStyle(const QString& style) { return FindFile(style, FileTypes::StyleFiles, "Styles"); }

QString GlobalStuff::FindMidiFile(const QString& song) {
    return FindFile(song, FileTypes::MidifilesAndStyles, "MIDI files");
}

bool GlobalStuff::CanLoadMidiFile(const QString& file) {
    return CanLoad("MIDI file", file, Engine(SmfCanLoad), noMidiFile);
}

bool GlobalStuff::CanLoadStyle(const QString& file) { return CanLoad("style", file, Engine(StyleCanLoad), noStyle); }

QString GlobalStuff::FileOfCurrentSong() {
    if (CurrentSeqId == SequenceSlot::StyleTrack) return OpenedStyleFile;
    return CurrentSeqId == SequenceSlot::Loops ? OpenedMidiLoops : OpenedMidiFile;
}

void GlobalStuff::NameCurrentSong(const QString& file) {
    if (CurrentSeqId != SequenceSlot::StyleTrack && CurrentSeqId != SequenceSlot::Loops) OpenedMidiFile = file;
}

bool GlobalStuff::LoadMidiFile(const QString& file, int32_t slot) {
    bKaraokeBarscrolling = false;
    if (file.isEmpty()) return false;
    return Guarded("Global.LoadMidiFile", [&] {
        const std::optional<QByteArray> data = ReadFile("MIDI file", file);
        if (!data) return false;
        if (!Engine(SmfLoad)(slot, BytesOf(*data), static_cast<int32_t>(data->size()))) {
            TellNotLoaded("MIDI file", file, noMidiFile);
            return false;
        }
        ClearClipboard(slot);
        MainWindow::ForEach("Global.LoadMidiFile", [](MainWindow& window) { window.GoToStart(); });
        if (slot == CurrentSeqId) UnmuteAll();
        FilesCutShort.removeAll(file);
        if (Engine(SmfIsCutShort)(slot)) NoteCutShort(file);
        return true;
    });
}

bool GlobalStuff::SaveMidiFile(const QString& file, int32_t slot) {
    return Guarded("Global.SaveMidiFile", [&] {
        const bool isLibrary = !OpenedMidiLoops.isEmpty() && QFileInfo(file) == QFileInfo(OpenedMidiLoops);
        if (slot != SequenceSlot::Loops && isLibrary) {
            TellNotSaved("MIDI file", file, "It holds the MIDI loops. Choose another name for the song.");
            return false;
        }
        if (isLibrary && FilesCutShort.contains(file)) SetAside(file);  // it has loops that were not read
        // A copy of the loops is not what the next start loads.
        const bool staysChanged = slot == SequenceSlot::Loops && !isLibrary && Engine(SmfIsDirty)(slot) == 1;
        if (!Save("MIDI file", file, slot, slot, Engine(SmfSavePrepare), Engine(SmfSaveGetBuffer))) return false;
        if (staysChanged) Engine(SmfSetDirty)(slot);
        FilesCutShort.removeAll(file);
        return true;
    });
}

bool GlobalStuff::LoadStyle(const QString& file, int32_t& slot, int32_t seqSlot, int32_t eventId, const QString& name) {
    if (file.isEmpty()) return false;
    return Guarded("Global.LoadStyle", [&] {
        const std::optional<QByteArray> data = ReadFile("style", file);
        if (!data) return false;
        const bool anyFreeSlot = slot == StyleSlot::AnyFree;
        Engine(StyleLoad)(&slot, BytesOf(*data), static_cast<int32_t>(data->size()), seqSlot, eventId,
                          name.toUtf8().constData());
        if (slot == -1) {
            TellNotLoaded(
                "style", file,
                anyFreeSlot ? "It is damaged or not a style, or too many styles are loaded already." : noStyle);
        }
        if (slot < 0) return false;
        if (slot != StyleSlot::Import) ClearClipboard(SequenceSlot::OfStyle(slot));
        return true;
    });
}

bool GlobalStuff::SaveStyleFile(const QString& file, int32_t slot) {
    return Guarded("Global.SaveStyleFile", [&] {
        EventEditFinish();
        if (!Save("style", file, slot, SequenceSlot::OfStyle(slot), Engine(StyleSavePrepare),
                  Engine(StyleSaveGetBuffer)))
            return false;
        FilesCutShort.removeAll(file);
        return true;
    });
}

bool GlobalStuff::UseStyle(const QString& file, int32_t slot) {
    if (!LoadStyle(file, slot, -1, -1, file)) return false;
    FilesCutShort.removeAll(file);
    if (Engine(SmfIsCutShort)(SequenceSlot::OfStyle(slot))) FilesCutShort += file;  // no box: the band may be playing
    OpenedStyleFile = file;
    CurrentStyleId = slot;
    liveFileType = LiveFileType::Style;
    DisplayStyle();
    return true;
}

void GlobalStuff::LoadSequenceStyles(int32_t seqSlot) {
    if (ProductCode != EditionCode::Tavrolo && ProductCode != EditionCode::Corvane) return;
    Guarded("Global.LoadSequenceStyles", [&] {
        bStyleMissing = false;
        songOfStyles = seqSlot;
        const std::vector<StyleEvent> events = styleEvents = StyleEvents(seqSlot);
        for (int32_t slot = StyleSlot::FirstOfSongs; slot <= StyleSlot::LastOfSongs; ++slot) Engine(StyleClear)(slot);

        constexpr int32_t room = StyleSlot::LastOfSongs - StyleSlot::FirstOfSongs + 1;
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
                TellUnlessUnattended("Style " + style + " doesn't exist.");
            else if (loaded < room)
                loaded += LoadStyle(file, slot, seqSlot, id, QString());
            else
                tooMany = true;
            if (slot < 0) bStyleMissing = true;
        }
        if (tooMany)
            TellUnlessUnattended("The song has more styles than can be loaded. It plays without the last ones.");
    });
}

void GlobalStuff::EnsureSequenceStyles(int32_t seqSlot) {
    if (songOfStyles != seqSlot || styleEvents != StyleEvents(seqSlot)) LoadSequenceStyles(seqSlot);
}

void GlobalStuff::InitSequence() {
    Guarded("Global.InitSequence", [] {
        Engine(SmfInit)(CurrentSeqId);
        ClearClipboard(CurrentSeqId);
        NameCurrentSong({});
        ShowAndSendSong();
    });
}

void GlobalStuff::InitStyle() {
    Guarded("Global.InitStyle", [] {
        Engine(SmfInit)(SequenceSlot::OfStyle(CurrentStyleId));
        ClearClipboard(SequenceSlot::OfStyle(CurrentStyleId));
        if (!OpenedStyleFile.isEmpty()) PrevStyleFile = std::exchange(OpenedStyleFile, {});
    });
}

void GlobalStuff::ClearClipboard(int32_t slot) {
    const bool ofStyle = SequenceSlot::IsStyle(slot) && SequenceSlot::IsStyle(ClipBoardId);
    const bool ofSong = slot == SequenceSlot::Song && ClipBoardId == SequenceSlot::Song;
    if (ofStyle || ofSong) ClipBoardId = -1;
}
