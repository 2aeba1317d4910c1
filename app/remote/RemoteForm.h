#pragma once

#include <QObject>
#include <QStringList>
#include <vector>

#include "platform/FolderRows.h"
#include "remote/RemoteProtocol.h"

/// What a main window shows on the remote control, and what it does with a touch there. The link finds it as the
/// window's child.
class RemoteForm : public QObject {
    Q_OBJECT
public:
    using QObject::QObject;

    /// A phone has connected, and gets the whole form.
    virtual void RemoteInitForm() = 0;

    /// Without "Direct touch" a press comes when the finger is lifted, and no release follows.
    virtual void RemoteMessage(const RemoteCommand& command) = 0;

    /// No release will come for the buttons that are down.
    virtual void RemoteEnded() {}

protected:
    static void ClearForm();
    static void SendButton(int button, const QString& caption, RemoteState state);
    static void SendState(int element, RemoteState state);
    static void SendStatus(const QString& text);
    static void ClearList();
    static void SendRow(const QString& text);
    static void SendRows(const std::vector<FolderRow>& rows);
    static void SendSelectedFolder(const QString& folder);
    static void SendSelectedFile(const QString& name);
    static void SendFolderOpens();

    /// Before the music is replaced. Another window may be recording, or would take the new song for its own; leaving
    /// it keeps its work. False while it has a dialog open.
    bool ComeToFront() const;

    // For the forms of a few buttons above a list

    /// The form with an empty status line and an empty list. disabled: a button that cannot be used yet.
    static void SendPanel(const QStringList& captions, int disabled = -1);

    /// Shows the text in the status line, and takes it away the next time.
    void ToggleHelp(const QString& text);

    /// A message or file box is open: the window is in the middle of something, and must keep its song.
    static bool DesktopAsks();

private:
    bool bRemoteHelp = false;
};
