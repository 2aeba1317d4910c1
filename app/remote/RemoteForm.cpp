#include "remote/RemoteForm.h"

#include <QApplication>
#include <QFileDialog>
#include <QMessageBox>

#include "remote/Ghost.h"
#include "shared/program/MainWindows.h"

namespace {

void Send(const char* command, int element = 0, int value = 0, const QString& text = {}) {
    Ghost::Send(RemoteLine(command, element, value, text));
}

}  // namespace

void RemoteForm::ClearForm() { Send("fc"); }

void RemoteForm::SendButton(int button, const QString& caption, RemoteState state) {
    Send("st", button, 0, caption);
    SendState(button, state);
}

void RemoteForm::SendState(int element, RemoteState state) { Send("ss", element, static_cast<int>(state)); }

void RemoteForm::SendStatus(const QString& text) { Send("st", RemoteElement::StatusLine, 0, text); }

void RemoteForm::ClearList() { Send("cl"); }

void RemoteForm::SendRow(const QString& text) { Send("al", 0, 0, text); }

void RemoteForm::SendRows(const std::vector<FolderRow>& rows) {
    for (const FolderRow& row : rows) SendRow(row.text);
}

void RemoteForm::SendSelectedFolder(const QString& folder) { SendStatus("Selected folder: " + folder); }

void RemoteForm::SendSelectedFile(const QString& name) { SendStatus("Selected file: " + name.trimmed()); }

void RemoteForm::SendFolderOpens() { SendStatus("Processing files in folder...."); }

bool RemoteForm::ComeToFront() const {
    using namespace GlobalStuff;
    const int32_t id = static_cast<const MainWindow*>(parent())->Id();
    if (CurrentWindow != id && !QApplication::activeModalWidget()) OpenWindow(id);
    return CurrentWindow == id;
}

void RemoteForm::SendPanel(const QStringList& captions, int disabled) {
    ClearForm();
    for (int button = 0; button < captions.size(); ++button)
        SendButton(button, captions[button], button == disabled ? RemoteState::Disabled : RemoteState::Normal);
    SendStatus({});
    SendState(RemoteElement::StatusLine, RemoteState::Normal);
    SendState(RemoteElement::Unused, RemoteState::Hidden);
    ClearList();
    SendState(RemoteElement::List, RemoteState::Normal);
}

void RemoteForm::ToggleHelp(const QString& text) {
    bRemoteHelp = !bRemoteHelp;
    SendStatus(bRemoteHelp ? "Press the Help button again to remove this text.<newline>" + text : "    ");
}

bool RemoteForm::DesktopAsks() {
    QWidget* dialog = QApplication::activeModalWidget();
    return qobject_cast<QMessageBox*>(dialog) || qobject_cast<QFileDialog*>(dialog);
}
