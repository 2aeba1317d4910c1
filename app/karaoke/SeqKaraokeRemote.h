#pragma once

#include "remote/RemoteForm.h"

class SeqKaraoke;

/// The karaoke window on the remote control: its buttons, and a copy of its playlist or file list. The selected rows
/// are the window's own.
class SeqKaraokeRemote final : public RemoteForm {
public:
    explicit SeqKaraokeRemote(SeqKaraoke& window);

    void RemoteInitForm() override;
    void RemoteMessage(const RemoteCommand& command) override;

private:
    enum class List { None, Playlist, Files };

    void Press(int button);
    void RemoteShowPlaylist();
    void RemoteShowFilelist();
    void ChooseEntry(int row);
    void ChooseFile(int row);
    void SendSelectedEntry() const;
    void SendSelectedRow() const;
    const FolderRow* SelectedRow() const;
    bool FileIsSelected() const;

    SeqKaraoke& window_;
    List RemoteList = List::None;
};
