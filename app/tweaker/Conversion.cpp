#include "tweaker/Conversion.h"

#include <QDir>
#include <QScopeGuard>

#include "platform/Guarded.h"
#include "platform/Messages.h"
#include "platform/Progress.h"
#include "shared/engine/Engine.h"
#include "shared/files/Files.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/files/Unsaved.h"
#include "shared/play/Edits.h"
#include "shared/program/MainWindows.h"

using namespace GlobalStuff;

namespace {

/// Where the files of a folder are converted, one after the other.
struct WorkSlot {
    const FileType& type;
    int32_t slot;  // as the functions for songs know it
    bool (*load)(const uint8_t* data, int32_t size);
    bool (*save)(const QString& file);
    void (*empty)();
};

WorkSlot CurrentSongSlot() {
    return {.type = FileTypes::MidiAndKarFiles,
            .slot = CurrentSeqId,
            .load = [](const uint8_t* data, int32_t size) { return Engine(SmfLoad)(CurrentSeqId, data, size) == 1; },
            .save = [](const QString& file) { return SaveMidiFile(file, CurrentSeqId); },
            .empty =
                [] {
                    MainWindow::ForEach("seqTweaker.GoToStart", [](MainWindow& window) { window.GoToStart(); });
                    InitSequence();
                }};
}

bool LoadCurrentStyle(const uint8_t* data, int32_t size) {
    int32_t used = CurrentStyleId;
    Engine(StyleLoad)(&used, data, size, -1, -1, "");
    return used >= 0;
}

WorkSlot CurrentStyleSlot() {
    return {.type = FileTypes::StyleFiles,
            .slot = SequenceSlot::OfStyle(CurrentStyleId),
            .load = LoadCurrentStyle,
            .save = [](const QString& file) { return SaveStyleFile(file, CurrentStyleId); },
            .empty =
                [] {
                    InitStyle();
                    DisplayStyle();
                }};
}

class FolderRun {
public:
    FolderRun(const WorkSlot& work, const QString& from, const QString& to) : work_(work), from_(from), to_(to) {}

    /// Whether it has reached the last file. However it ends, no file stays in the slot under the name of the user's.
    bool Run() {
        const auto empty = qScopeGuard([this] {
            if (loaded_ || completed_) Guarded("seqTweaker.EmptySlot", work_.empty);
        });
        return completed_ = ConvertAll();
    }

    void TellWhatIsLeft() const {
        const QString stop = existing_.isEmpty() ? QString() : existing_ + " already exists. Processing canceled.";
        if (!unreadable_.isEmpty())
            TellWithList((stop + "\n\nThese files are damaged or could not be read, and were left out:").trimmed(),
                         unreadable_);
        else if (!stop.isEmpty())
            Tell(stop);
    }

private:
    bool ConvertAll() {
        Progress progress;
        const QStringList names =
            from_.entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot, QDir::Name | QDir::IgnoreCase);
        size_t done = 0;
        for (const QString& name : names) {
            const QFileInfo entry(from_, name);
            if (entry.isFile() && !entry.isHidden() && work_.type.Has(name) && !Convert(name)) return false;
            if (!progress.Show(++done, static_cast<size_t>(names.size()))) return false;
        }
        return true;
    }

    /// False ends the run.
    bool Convert(const QString& name) {
        const QFileInfo copy(to_, name);
        if (copy.exists() || copy.isSymLink()) {  // a write would follow even a link that leads nowhere
            existing_ = copy.absoluteFilePath();
            return false;
        }
        if (!Load(from_.filePath(name))) {
            unreadable_ += name;
            return true;
        }
        if (Engine(TweakerConvert)(work_.slot) == 1) return work_.save(copy.absoluteFilePath());
        TellNotSaved("file", copy.absoluteFilePath(), "It could not be converted.");
        return false;
    }

    /// A file that breaks off doesn't count: its copy would look sound and lack a part of the music.
    bool Load(const QString& file) {
        QString reason;
        const std::optional<QByteArray> data = ReadFileQuietly(file, reason);
        if (!data || !work_.load(BytesOf(*data), static_cast<int32_t>(data->size()))) return false;
        loaded_ = true;
        return Engine(SmfIsCutShort)(work_.slot) == 0;
    }

    WorkSlot work_;
    QDir from_, to_;
    bool loaded_ = false;
    bool completed_ = false;
    QStringList unreadable_;
    QString existing_;
};

}  // namespace

void ConvertCurrent(Tweaked kind) {
    if (kind == Tweaked::Styles)
        return void(EditStyle("Tweak", [] { Engine(TweakerConvert)(SequenceSlot::OfStyle(CurrentStyleId)); }));
    Engine(TweakerConvert)(CurrentSeqId);
    ShowAndSendSong();
}

bool ConvertFolder(Tweaked kind, const QString& fromFolder, const QString& toFolder) {
    if (!(kind == Tweaked::Styles ? MayReplaceStyle() : MayReplaceSong())) return false;
    FolderRun run(kind == Tweaked::Styles ? CurrentStyleSlot() : CurrentSongSlot(), fromFolder, toFolder);
    const bool completed = run.Run();
    run.TellWhatIsLeft();
    return completed;
}
