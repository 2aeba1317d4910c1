#pragma once

#include <QByteArray>
#include <QStringList>

#include "platform/Controls.h"

/// The full path that a line of a playlist, or the setting InitialPlaylist, stands for: a bare name is one in the
/// user's "MIDI files".
QString PathInPlaylist(const QString& line);

QStringList ParsePlaylist(const QByteArray& file);

/// Songs and pictures in the order in which they play, above a last row that marks the end. The selected row is the one
/// that plays, and new entries go in before it.
class Playlist final : public CListBox {
    Q_OBJECT
public:
    explicit Playlist(QWidget* parent);

    QStringList Files() const;

    /// Empty for the end marker.
    QString SelectedFile() const;

    void Clear();
    void Add(const QStringList& files);
    void RemoveSelected();
    void MoveSelected(int by);
    void SelectNext();

private:
    int EndMarker() const { return count() - 1; }
    void Insert(int row, const QString& file);
};
