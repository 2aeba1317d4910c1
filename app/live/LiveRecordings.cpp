#include <QRegularExpression>
#include <algorithm>
#include <vector>

#include "live/Live.h"
#include "platform/Controls.h"
#include "platform/Dialog.h"
#include "platform/Forms.h"
#include "platform/Guarded.h"
#include "shared/engine/Engine.h"
#include "shared/files/Files.h"
#include "shared/files/Paths.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/Texts.h"
#include "shared/program/Command.h"

namespace {

/// Saves what was recorded in the live window as MIDI files.
class LiveRecordings final : public Dialog {
public:
    explicit LiveRecordings(QWidget* parent) : Dialog("Live recordings", {381, 492}, parent) {
        setWindowFlag(Qt::WindowCloseButtonHint);
        Place(RecordingList, {20, 15, 341, 411});
        Place(btnSave, {58, 452, 80, 20});
        Place(btnCancel, {242, 452, 80, 20});
        On(RecordingList, "LiveRecordings.RecordingList.Change", [this](int row) { btnSave.setEnabled(row >= 0); });
        On(btnSave, "LiveRecordings.btnSave.Action", [this] { Save(); });
        On(btnCancel, "LiveRecordings.btnCancel.Action", [this] { reject(); });
        Guarded("LiveRecordings.Open", [&] { ListRecordings(); });
        btnSave.setEnabled(RecordingList.ListIndex() >= 0);
    }

private:
    void ListRecordings() {
        std::vector<std::pair<QString, int32_t>> recordings;
        for (int32_t slot = SequenceSlot::FirstRecording; slot <= SequenceSlot::LastRecording; ++slot) {
            const QByteArray name = TextOf(Engine(GetSeqName), slot);
            if (name.isEmpty()) continue;
            const QString bars = QString::number(Engine(SmfGetLastBar)(slot));
            recordings.emplace_back(GlobalStuff::Decode(name) + '-' + bars + " bars", slot);
        }
        std::sort(recordings.begin(), recordings.end());  // their names begin with the time
        for (const auto& [text, slot] : recordings) RecordingList.AddRowNoAction(text, slot);
        RecordingList.SetListIndexNoAction(RecordingList.count() - 1);
    }

    void Save() {
        using namespace GlobalStuff;
        static const QRegularExpression notForFiles(R"([/\\:*?"<>|])");  // not on every disk
        const int row = RecordingList.ListIndex();
        const QString name = RecordingList.item(row)->text().replace(notForFiles, "-") + ".mid";
        const QString file = AskFileToSave("Save a MIDI file", FileTypes::MidifilesAndStyles, InitialMidiFolder, name);
        if (file.isEmpty()) return;
        InitialMidiFolder = FolderPath(file);
        if (SaveMidiFile(file, RecordingList.RowData(row).toInt())) accept();
    }

    CListBox RecordingList{this};
    PushButton btnSave{"Save", this};
    PushButton btnCancel{"Cancel", this};
};

const Command saveRecording(
    "FileSaveRecording",
    [] {
        LiveRecordings dialog(Live::IfOpen());
        WindowOrder::Run(dialog);
    },
    Live::Number);

}  // namespace
