#pragma once

#include <QStringList>
#include <vector>

#include "remote/RemoteForm.h"

class Crv;

/// The song player on the remote control: its buttons, and a list of songs or styles that only the remote has.
class CrvRemote final : public RemoteForm {
public:
    explicit CrvRemote(Crv& window);

    void RemoteInitForm() override;
    void RemoteMessage(const RemoteCommand& command) override;

private:
    enum class List { Songs, Styles };

    void Press(int button);
    void ShowList(List list);
    QString& Folder() const;
    void ChooseRow(int row);
    void OpenFolder(const QString& folder);
    void PlayFrom(int row);
    bool GetNextOnList();

    Crv& window_;
    List RemoteList = List::Songs;
    std::vector<FolderRow> ListFiles;  // as sent last
    QStringList toPlay_;               // what stood below the touched song, whatever the list shows now
};
