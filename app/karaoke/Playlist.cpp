#include "karaoke/Playlist.h"

#include <algorithm>

#include "shared/program/Program.h"

QString PathInPlaylist(const QString& line) {
    return line.contains('/') ? line : GlobalStuff::fDocuments + "MIDI files/" + line;
}

QStringList ParsePlaylist(const QByteArray& file) {
    QStringList files;
    for (const QString& line : QString::fromUtf8(file).remove(QChar::ByteOrderMark).replace('\r', '\n').split('\n'))
        if (!line.trimmed().isEmpty()) files << PathInPlaylist(line);
    return files;
}

Playlist::Playlist(QWidget* parent) : CListBox(parent) { Clear(); }

QStringList Playlist::Files() const {
    QStringList files;
    for (int row = 0; row < EndMarker(); ++row) files << RowData(row).toString();
    return files;
}

QString Playlist::SelectedFile() const { return ListIndex() < 0 ? QString() : RowData(ListIndex()).toString(); }

void Playlist::Clear() {
    DeleteAllRowsNoAction();
    AddRowNoAction(QString(34, '-'));
    SetListIndexNoAction(0);
}

void Playlist::Insert(int row, const QString& file) { InsertRowNoAction(row, file.section('/', -1), file); }

void Playlist::Add(const QStringList& files) {
    int row = ListIndex() < 0 ? EndMarker() : ListIndex();
    for (const QString& file : files) Insert(row++, file);
    SetListIndexNoAction(row);
}

void Playlist::RemoveSelected() {
    if (SelectedFile().isEmpty()) return;
    const int row = ListIndex();
    const auto quiet = Quiet();
    delete takeItem(row);
    SetListIndexNoAction(row);
}

void Playlist::MoveSelected(int by) {
    const QString file = SelectedFile();
    const int row = ListIndex() + by;
    if (file.isEmpty() || row < 0 || row >= EndMarker()) return;
    RemoveSelected();
    Insert(row, file);
    SetListIndexNoAction(row);
}

void Playlist::SelectNext() { SetListIndexNoAction(std::min(ListIndex() + 1, EndMarker())); }
