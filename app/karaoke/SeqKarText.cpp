#include "karaoke/SeqKarText.h"

#include <QLineEdit>
#include <QMenu>
#include <optional>

#include "platform/Dialog.h"
#include "platform/Forms.h"
#include "platform/WindowOrder.h"
#include "shared/engine/Engine.h"
#include "shared/engine/Events.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/Texts.h"
#include "shared/play/Edits.h"

using namespace GlobalStuff;

namespace {

class SeqKarText final : public Dialog {
public:
    SeqKarText(const QString& title, const QString& text, QWidget* parent) : Dialog(title, {277, 101}, parent) {
        Place(TextField1, {20, 14, 237, 22});
        Place(btnOK, {20, 59, 80, 22});
        Place(btnCancel, {177, 59, 80, 22});
        On(btnOK, "SeqKarText.btnOk.Action", [this] { accept(); });
        On(btnCancel, "SeqKarText.btnCancel.Action", [this] { reject(); });
        TextField1.setText(text);
    }

    QLineEdit TextField1{this};
    PushButton btnOK{"OK", this};
    PushButton btnCancel{"Cancel", this};
};

std::optional<QString> AskText(const QString& title, const QString& text, QWidget& window) {
    SeqKarText dialog(title, text, &window);
    if (WindowOrder::Run(dialog) != QDialog::Accepted) return std::nullopt;
    return dialog.TextField1.text();
}

void NameChord(int32_t id, const QString& name) {
    Engine(SmfSetEventValue1)(CurrentSeqId, id, Convert(name));
    const QString understood = GetEventValue1(CurrentSeqId, id);
    if (understood.isEmpty() || understood == "none") Engine(SmfDeleteEvent)(CurrentSeqId, &id);
}

}  // namespace

void AddChord(int32_t ticks, const QString& name) {
    NameChord(Engine(SmfAddEventNoPointer)(CurrentSeqId, ticks, PseudoEventStatus::Chord, 0, 0, 0, ""), name);
}

void ShowLyricMenu(const Karaoke::Pointed& pointed, QPoint onScreen, QWidget& window,
                   const std::function<bool()>& sameSong) {
    const CKaraokeText& text = pointed.text;
    int32_t id = pointed.InChordArea ? text.ChordEventId : text.TextEventId;
    if (!IsEvent(id)) return;
    QMenu menu(&window);
    const QAction* remove = menu.addAction("Delete");
    const QAction* edit = menu.addAction("Edit");
    if (!pointed.InChordArea) menu.addAction("Attach Chord");
    const QAction* chosen = menu.exec(onScreen);
    if (!chosen || !sameSong()) return;
    if (chosen == remove) return EditSong([&] { Engine(SmfDeleteEvent)(CurrentSeqId, &id); });

    const bool isLyric = chosen == edit && !pointed.InChordArea;
    const auto typed =
        isLyric ? AskText("Lyric", GetEventValue1(CurrentSeqId, id), window) : AskText("Chord", text.Chord, window);
    if (!typed || !sameSong()) return;
    EditSong([&] {
        if (isLyric) return Engine(SmfSetEventValue1)(CurrentSeqId, id, Convert(*typed));
        const UndoStep step(CurrentSeqId, "Chord");
        IsEvent(text.ChordEventId) ? NameChord(text.ChordEventId, *typed) : AddChord(text.Ticks, *typed);
    });
}
