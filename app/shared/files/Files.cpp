#include "shared/files/Files.h"

#include <unistd.h>

#include <QFileDialog>
#include <QFileIconProvider>
#include <QFileInfo>
#include <QSaveFile>
#include <cerrno>
#include <limits>

#include "platform/Messages.h"
#include "platform/WindowOrder.h"
#include "shared/files/Paths.h"
#include "shared/play/Transport.h"
#include "shared/program/Log.h"
#include "shared/program/Program.h"

namespace {

/// Tells folders from files and no more: looking up what each file is would hold up the program in a large folder.
class PlainIcons final : public QFileIconProvider {
public:
    QIcon icon(const QFileInfo& entry) const override { return QFileIconProvider::icon(entry.isDir() ? Folder : File); }
    QString type(const QFileInfo& entry) const override { return entry.suffix(); }
};

/// folder: empty or gone, the dialog begins in the user data folder.
QString Run(QFileDialog& dialog, const QString& folder) {
    dialog.setDirectory(QFileInfo(folder).isDir() ? folder : GlobalStuff::fDocuments);
    dialog.setOption(QFileDialog::HideNameFilterDetails);
    static auto* const icons = new PlainIcons;  // the dialogs need it to their very end
    dialog.setIconProvider(icons);
    dialog.setViewMode(QFileDialog::List);  // the columns of the other one are too narrow for what they say
    const bool chosen = dialog.exec() == QDialog::Accepted;
    if (auto* window = qobject_cast<OrderedWindow*>(dialog.parentWidget())) WindowOrder::Show(window);
    return chosen ? dialog.selectedFiles().value(0) : QString();
}

/// Sticks and network drives report their errors only now, and the commit would overlook them. Gives the reason.
QString Flush(const QSaveFile& file) {
    const bool done = fdatasync(file.handle()) == 0 || errno == EINVAL;  // not every disk can
    return done ? QString() : qt_error_string(errno);
}

}  // namespace

QString GlobalStuff::AskFileToOpen(const QString& title, const FileType& type, const QString& folder) {
    QFileDialog dialog(BoxOwner(), title);
    dialog.setFileMode(QFileDialog::ExistingFile);
    dialog.setNameFilter(type.Filter());
    return Run(dialog, folder);
}

QString GlobalStuff::AskFolder(const QString& folder) {
    QFileDialog dialog(BoxOwner());
    dialog.setFileMode(QFileDialog::Directory);
    dialog.setOption(QFileDialog::ShowDirsOnly);
    return Run(dialog, folder);
}

QString GlobalStuff::AskFileToSave(const QString& title, const FileType& type, const QString& folder,
                                   const QString& name) {
    QFileDialog dialog(BoxOwner(), title);
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    dialog.setDefaultSuffix(type.Extensions.first());
    dialog.selectFile(name);
    dialog.setNameFilter(type.Filter());
    const QString chosen = Run(dialog, folder);
    if (chosen.isEmpty()) return {};

    // The dialog has asked about the file that was chosen, not about this one.
    QString corrected = FileNameCorrectedExtension(chosen, '.' + type.Extensions.first());
    if (corrected == chosen || !QFileInfo::exists(corrected)) return corrected;
    return Ask(corrected + " already exists. Do you want to replace it?", title) ? corrected : QString();
}

std::optional<QByteArray> GlobalStuff::ReadFile(const QString& kind, const QString& path) {
    QString reason;
    std::optional<QByteArray> data = ReadFileQuietly(path, reason);
    if (!data) TellNotLoaded(kind, path, reason);
    return data;
}

std::optional<QByteArray> GlobalStuff::ReadFileQuietly(const QString& path, QString& reason) {
    QFile file(path);
    if (QFileInfo(path).exists() && !QFileInfo(path).isFile()) {
        reason = "It isn't a file.";
    } else if (!file.open(QIODevice::ReadOnly)) {
        reason = file.errorString();
    } else if (file.size() > std::numeric_limits<int32_t>::max()) {
        reason = "It is too large.";
    } else {
        const QByteArray data = file.readAll();
        if (file.error() == QFileDevice::NoError) return data;
        reason = file.errorString();
    }
    return std::nullopt;
}

bool GlobalStuff::WriteFile(const QString& kind, const QString& path, const QByteArray& data) {
    QSaveFile file(path);
    QString reason;
    if (file.open(QIODevice::WriteOnly | QIODevice::Unbuffered)) {
        // A disk that fills up first takes a part, and only the next attempt tells why. The commit forgets it.
        for (qint64 done = 0; done < data.size() && file.error() == QFileDevice::NoError;)
            done += file.write(data.constData() + done, data.size() - done);
        if (file.error() != QFileDevice::NoError) reason = file.errorString();
        if (reason.isEmpty()) reason = Flush(file);
        if (reason.isEmpty() && file.commit()) return true;
    }
    TellNotSaved(kind, path, reason.isEmpty() ? file.errorString() : reason);
    return false;
}

QString GlobalStuff::SetAside(const QString& file) {
    QString copy = file + ".damaged";
    for (int number = 2; QFileInfo::exists(copy); ++number) copy = file + ".damaged" + QString::number(number);
    return QFile::rename(file, copy) ? copy : QString();
}

void GlobalStuff::TellUnlessUnattended(const QString& text) {
    bPlaylistPlaying ? LogLine(1, text.simplified().toUtf8().constData()) : Tell(text);
}

void GlobalStuff::TellNotLoaded(const QString& kind, const QString& path, const QString& reason) {
    TellUnlessUnattended("Unable to load " + kind + ' ' + path + "\n\n" + reason);
}

void GlobalStuff::TellNotSaved(const QString& kind, const QString& path, const QString& reason) {
    Tell("Unable to save " + kind + ' ' + path + "\n\n" + reason);
}
