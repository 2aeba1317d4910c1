#include "whole/Work.h"

#include <QFileInfo>
#include <QRegularExpression>

#include "ProgramTest.h"
#include "karaoke/Playlist.h"
#include "shared/files/Files.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/play/Transport.h"
#include "song/SongFile.h"

using namespace GlobalStuff;

namespace {

QByteArray BytesIn(const QString& file) {
    QString reason;
    return file.isEmpty() ? QByteArray() : ReadFileQuietly(file, reason).value_or(QByteArray());
}

QByteArray SongIn(const QString& file) {
    const QByteArray bytes = BytesIn(file);
    Engine(SmfLoad)(SequenceSlot::Import, BytesOf(bytes), int32_t(bytes.size()));
    return SavedBytes(SequenceSlot::Import);
}

QByteArray StyleIn(const QString& file) {
    const QByteArray bytes = BytesIn(file);
    int32_t slot = StyleSlot::Import;
    Engine(StyleLoad)(&slot, BytesOf(bytes), int32_t(bytes.size()), -1, -1, "");
    return SavedBytes(SequenceSlot::OfStyle(StyleSlot::Import));
}

QByteArray SheetIn(const QString& file) {
    CTextField field;  // it has its own line ends
    field.SetText(ReadSongFile(BytesIn(file)).value_or(SongFile()).text);
    return field.Text().toUtf8();
}

QByteArray PlaylistIn(const QString& file) { return ParsePlaylist(BytesIn(file)).join('\n').toUtf8(); }

Work InSlot(int32_t slot, const QString& question, const QString& save, const QString& file) {
    return {.question = question,
            .save = save,
            .file = file,
            .content = SavedBytes(slot),
            .changed = Engine(SmfIsDirty)(slot) == 1,
            .read = SequenceSlot::IsStyle(slot) ? StyleIn : SongIn};
}

Work Sheet() {
    const MainWindow* window = MainWindow::Find(WindowId::SongPlayer);
    Work sheet{.question = "Song has", .save = "FileSaveSong", .isOpen = window != nullptr, .read = SheetIn};
    if (!window) return sheet;
    sheet.file = OpenedSongFile;
    sheet.content = Control<CTextField>("txtSong", *window).Text().toUtf8();
    sheet.changed = sheet.content != SheetIn(sheet.file);
    return sheet;
}

Work OpenPlaylist() {
    const MainWindow* window = MainWindow::Find(WindowId::Karaoke);
    Work list{.question = {}, .save = "FileSavePlaylist", .isOpen = window != nullptr, .read = PlaylistIn};
    if (!window) return list;
    list.file = OpenedPlaylist;
    list.content = Control<Playlist>({}, *window).Files().join('\n').toUtf8();
    list.changed = list.content != PlaylistIn(list.file);
    return list;
}

bool Tells(const QString& story, const QString& pattern) { return story.contains(QRegularExpression(pattern)); }

bool WasGivenUp(const Work& work, const QString& story) {
    return work.question.isEmpty() || Tells(story, "asked: " + work.question + ".*No");
}

bool WasSavedOnRequest(const Work& work, const QString& story) {
    return !work.question.isEmpty() && Tells(story, "asked: " + work.question + ".*Yes\nfile: .*/saved");
}

bool WasSaved(const Work& before, const Work& after, const QString& story) {
    const bool wanted = story.contains("menu " + before.save) || Tells(story, "asked: " + before.question + ".*Yes");
    return wanted && !after.changed && (before.file != after.file || before.written != after.written);
}

void ExpectKept(const Work& before, const Work& after, const QString& story) {
    const bool hasNewFormat = story.startsWith("menu FilePreference");  // the same song gives other bytes then
    const bool isOther = before.content != after.content && !hasNewFormat;
    const bool replaced =
        before.isOpen != after.isOpen || (isOther && Tells(story, "^(menu File(New|Open|Import)|phone row)"));
    const bool saved = WasSavedOnRequest(before, story) || (!replaced && WasSaved(before, after, story));
    const bool editedBack = before.read == SheetIn && !replaced && before.file == after.file;  // it has no mark here
    const bool isGone = before.changed && (replaced || !after.changed);
    EXPECT_TRUE(!isGone || saved || editedBack || WasGivenUp(before, story)) << "it is lost";

    const bool isNew = isOther || before.file != after.file || before.changed != after.changed;
    const bool isFresh = replaced && !story.contains("phone button");  // that may open a window and edit in it
    if (after.file.isEmpty() || !(isFresh || (isNew && !after.changed && !saved))) return;
    EXPECT_TRUE(after.content == after.read(after.file)) << "it passes for " << after.file.toStdString();
}

}  // namespace

std::vector<Work> AllWork() {
    std::vector<Work> all{
        InSlot(SequenceSlot::Song, "Sequence has", "FileSaveMidiFile", OpenedMidiFile),
        InSlot(SequenceSlot::OfStyle(CurrentStyleId), "Style has", "FileSaveStyleFile", OpenedStyleFile),
        InSlot(SequenceSlot::Loops, "MIDI loops have", "FileSaveMidiFile", OpenedMidiLoops), Sheet(), OpenPlaylist()};
    for (Work& work : all) work.written = QFileInfo(work.file).lastModified();
    return all;
}

void ExpectNothingLost(const std::vector<Work>& before, const std::vector<Work>& after, const QString& story) {
    QStringList savedFiles;  // the library or a style may be open as the song too
    for (size_t kind = 0; kind < before.size(); ++kind)
        if (WasSaved(before[kind], after[kind], story)) savedFiles += after[kind].file;
    for (size_t kind = 0; kind < before.size(); ++kind) {
        const Work& work = before[kind];
        SCOPED_TRACE(("the work of " + work.save + ", after\n" + story).toStdString());
        ExpectKept(work, after[kind], story);
        EXPECT_TRUE(QFileInfo(work.file).lastModified() == work.written || savedFiles.contains(work.file))
            << "something else has been written over its file";
    }
}

void ExpectAllOffered(const QString& story) {
    StopPlayingAndWait();
    for (const Work& work : AllWork())
        EXPECT_TRUE(!work.changed || WasGivenUp(work, story))
            << "a quit loses the work of " << work.save.toStdString() << ", after\n"
            << story.toStdString();
}
