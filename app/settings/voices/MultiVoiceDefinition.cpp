// The window in which multi-voices are named and put together. Every change is stored and heard at once.

#include <array>

#include "platform/Forms.h"
#include "settings/voices/VoicePanel.h"
#include "shared/engine/Engine.h"
#include "shared/music/Instruments.h"
#include "shared/program/Command.h"
#include "shared/program/MainWindows.h"

using namespace GlobalStuff;

namespace {

constexpr int longestName = 79;  // in bytes

class MultiVoiceDefinition final : public MainWindow, public OneWindow<MultiVoiceDefinition> {
public:
    static constexpr int32_t Number = WindowId::MultiVoices;

    MultiVoiceDefinition() : MainWindow(Number) {
        SetGround(*form_, 0xF0E0BF);
        AddLabel(form_, "Name:", {23, 6, 100, 20});
        Place(txtName, {23, 31, 150, 22});
        Place(VoiceList, {23, 65, 150, 385});
        txtName.setMaxLength(longestName);
        txtName.setFocusPolicy(Qt::StrongFocus);
        VoiceList.setFocusPolicy(Qt::StrongFocus);
        form_->setFocusProxy(&VoiceList);  // where Return and a press on the ground lead

        On(VoiceList, "MultiVoiceDefinition.VoiceList.Change", [this] { ShowSelected(); });
        // Another window may have given the right hand another one since this row was selected.
        On(VoiceList, &QListWidget::itemClicked, "MultiVoiceDefinition.VoiceList.Change", [this] {
            if (Selected() != Engine(LiveGetCurrentVoiceNr)()) ShowSelected();
        });
        const char* const update = "MultiVoiceDefinition.UpdateMultivoice";
        On(txtName, update, [this] { UpdateMultiVoice(); });
        for (VoicePanel& panel : panels_) On(panel, update, [this] { UpdateMultiVoice(); });

        Guarded("MultiVoiceDefinition.Open", [this] { ListVoices(); });
        VoiceList.setFocus();
    }

    void SettingsLoaded() override { ListVoices(); }

    /// Instruments may have got other names meanwhile. The right hand keeps the multi-voice that it has.
    void Activate(bool back) override {
        MainWindow::Activate(back);
        if (VoiceList.ListIndex() < 0) return;
        for (VoicePanel& panel : panels_) panel.Load(Selected());
    }

protected:
    /// A window that cuts off the lower panels gets them as high as they go.
    void resizeEvent(QResizeEvent* event) override {
        MainWindow::resizeEvent(event);
        if (FormSize().height() > panels_[3].geometry().bottom()) return;
        for (VoicePanel* lower : {&panels_[2], &panels_[3]}) lower->move(lower->x(), panels_[0].height() + 2);
        VoiceList.resize(VoiceList.width(), panels_[2].y() + panels_[2].height() - VoiceList.y());
    }

private:
    void ListVoices() {
        VoiceList.DeleteAllRowsNoAction();
        for (const NamedVoice& voice : MultiVoicesByName(multiVoiceCount)) {
            VoiceList.AddRowNoAction(voice.name, voice.number);
            if (voice.number == Engine(LiveGetCurrentVoiceNr)()) VoiceList.SetListIndexNoAction(VoiceList.count() - 1);
        }
        VoiceList.scrollToItem(VoiceList.item(VoiceList.ListIndex()), QAbstractItemView::PositionAtCenter);
        ShowSelected();
    }

    int32_t Selected() const { return VoiceList.RowData(VoiceList.ListIndex()).toInt(); }

    /// It becomes the one that the right hand plays.
    void ShowSelected() {
        if (VoiceList.ListIndex() < 0) return;
        const QString name = MultiVoiceName(Selected());
        VoiceList.item(VoiceList.ListIndex())->setText(name);
        txtName.ShowValue(name);
        for (VoicePanel& panel : panels_) panel.Load(Selected());
        Engine(SetVoice)(Selected());
    }

    void UpdateMultiVoice() {
        if (VoiceList.ListIndex() < 0) return;
        QString name = txtName.text();
        while (name.toUtf8().size() > longestName || !name.isValidUtf16()) name.chop(1);
        Engine(SetVoiceName)(Selected(), name.toUtf8());
        for (VoicePanel& panel : panels_) panel.Store(Selected());
        ShowSelected();
    }

    QWidget* const form_ = centralWidget();
    NumberField txtName{form_};
    CListBox VoiceList{form_};
    std::array<VoicePanel, 4> panels_{
        VoicePanel(0, {192, 0, 253, 229}, form_), VoicePanel(1, {450, 0, 253, 229}, form_),
        VoicePanel(2, {192, 233, 253, 217}, form_), VoicePanel(3, {450, 233, 253, 217}, form_)};
};

const Command windowMultiVoices("WindowMultiVoices", MultiVoiceDefinition::Open);

}  // namespace
