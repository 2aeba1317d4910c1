#include <array>

#include "platform/Messages.h"
#include "settings/SettingsTab.h"
#include "shared/engine/Engine.h"
#include "shared/program/Outputs.h"
#include "shared/program/Program.h"

using namespace GlobalStuff;

namespace {

constexpr int32_t channels = 16;
constexpr int32_t synthesizer = 1;  // its number among the destinations
constexpr int32_t identical = 2;    // the compatibility of the synthesizer that the styles were made for

/// The names that MidiPortGetNameSource or MidiPortGetNameDest lists.
QStringList PortNames(int32_t (*nameOf)(int32_t* port, char* text, int32_t textSize)) {
    QStringList names;
    for (int32_t port = 0;; ++port) {
        const QString name = TextOf(nameOf, &port);
        if (port < 0) return names;
        names += name;
    }
}

int32_t OutputOf(int32_t channel) {
    int32_t destination = 0;
    Engine(MidiPortGetChannelDevice)(channel, &destination);
    return destination;
}

QString SynthProblem() { return TextOf(Engine(MidiPortGetSynthProblem)); }

/// Whether the channels go to different outputs.
bool AdvancedMidi() {
    for (int32_t channel = 1; channel < channels; ++channel)
        if (OutputOf(channel) != OutputOf(0)) return true;
    return false;
}

/// Outputs change at once; the rest waits for Exit.
class MidiPortsTab final : public SettingsTab {
public:
    MidiPortsTab(QTabWidget& panel, const std::function<void()>& madeIdentical) : SettingsTab(panel, "MIDI Ports") {
        Layout();
        Bind(popSynthCompatibility, compatibility_, {"GM", "XG", "Identical"});
        Bind(txtGmMsb, gmMsb_, {0, 127});
        Bind(txtGmLsb, gmLsb_, {0, 127});

        const auto changed = [this] { MidiChanged = true; };
        On(lstMidiIn, &QListWidget::itemChanged, "Preferences.lstMidiIn.CellAction", changed);
        On(txtGmMsb, &QLineEdit::textChanged, "Preferences.txtGmMsb.TextChange", changed);
        On(txtGmLsb, &QLineEdit::textChanged, "Preferences.txtGmLsb.TextChange", changed);
        On(popSynthCompatibility, "Preferences.popSynthCompatibility.Change", [this, madeIdentical](int row) {
            MidiChanged = true;
            if (row == identical) madeIdentical();
        });
        On(btnAdvanced, "Preferences.btnAdvanced.Action", [this] { SetMidiAdvanced(); });
        // Choosing the row that is shown counts too: it brings back channels that have gone elsewhere.
        On(popMidiOut, &QComboBox::activated, "Preferences.popMidiOut.Change", [this](int row) {
            if (Route(0, channels - 1, row)) device_ = row;
            ShowOutputs();
        });
        for (int32_t channel = 0; channel < channels; ++channel)
            On(popMidiOutChannel[channel], &QComboBox::activated, "Preferences.popMidiOutChannel.Change",
               [this, channel](int row) {
                   Route(channel, channel, row);
                   ShowOutputs();
               });
    }

    void Fill() override {
        Engine(GetPrefMidiDevices)(&device_, &compatibility_, &gmMsb_, &gmLsb_, &master_, &masterOpen_);
        SettingsTab::Fill();
        PopulateMidiIn();
        PopulateMidiOut();
        if (AdvancedMidi()) SetMidiAdvanced();
        MidiChanged = false;
    }

    void Apply() override {
        if (!MidiChanged) return;
        SettingsTab::Apply();
        // Until an input is set, the engine also listens to every keyboard that is plugged in later.
        for (int32_t source = 0; source < lstMidiIn.count(); ++source)
            if (IsTicked(source) != (Engine(MidiPortGetMidiInOpen)(source) == 1))
                Engine(MidiPortSetMidiInOpen)(source, IsTicked(source));
        Engine(SetPrefMidiDevices)(device_, compatibility_, gmMsb_, gmLsb_, master_, IsTicked(master_ - 1));
    }

private:
    void Layout() {
        AddLabel(this, "MIDI In:", {32, 34, 100, 20});
        Place(lstMidiIn, {32, 56, 251, 66});
        QWidget* const synthControls[] = {&AddLabel(this, "Compatibility:", {315, 56, 105, 20}),
                                          &AddLabel(this, "GM bank msb:", {315, 90, 105, 27}),
                                          &AddLabel(this, "lsb:", {475, 90, 30, 27}),
                                          &popSynthCompatibility,
                                          &txtGmMsb,
                                          &txtGmLsb};
        Place(popSynthCompatibility, {424, 56, 119, 20},
              "Specify how much your synthesizer is compatible with the styles played. Adjustments will be made "
              "automatically to compensate for incompatibility. Select GM (default) for a generic synth, XP for a "
              "Yamaha XP synth and Identical if the styles were made for the current synthesizer.");
        Place(txtGmMsb, {424, 90, 34, 27});
        Place(txtGmLsb, {509, 90, 34, 27});
        for (NumberField* field : {&txtGmMsb, &txtGmLsb}) field->setAlignment(Qt::AlignCenter);
        AddLabel(this, "MIDI Out:", {32, 131, 100, 20});
        Place(popMidiOut, {32, 153, 251, 20}, "Selected MIDI Out Port for all channels.");
        Place(lblProblems, {32, 182, 251, 200});
        lblProblems.setTextFormat(Qt::PlainText);
        lblProblems.setWordWrap(true);
        lblProblems.setAlignment(Qt::AlignTop);
        Place(btnAdvanced, {315, 153, 250, 20});
        for (int32_t channel = 0; channel < channels; ++channel) {
            const QPoint corner(290 + channel / 8 * 260, 153 + channel % 8 * 30);
            lblChannel[channel] = &AddLabel(this, QString("%1:").arg(channel + 1), {corner, QSize(24, 20)});
            lblChannel[channel]->hide();
            popMidiOutChannel[channel].setParent(this);
            popMidiOutChannel[channel].hide();
            PlaceAs(popMidiOutChannel[channel], QString("popMidiOutChannel%1").arg(channel),
                    {corner + QPoint(25, 0), QSize(228, 20)}, "Selected MIDI Out Port for this channel.");
        }

        btnAdvanced.setVisible(ProductCode == EditionCode::Tavrolo);
        const bool playsStyles = ProductCode == EditionCode::Tavrolo || ProductCode == EditionCode::Corvane;
        for (QWidget* control : synthControls) control->setVisible(playsStyles);
    }

    void PopulateMidiIn() {
        lstMidiIn.DeleteAllRowsNoAction();
        for (const QString& name : PortNames(Engine(MidiPortGetNameSource))) {
            const int32_t source = lstMidiIn.count();
            const bool open = Engine(MidiPortGetMidiInOpen)(source) == 1 && (source != master_ - 1 || masterOpen_ == 1);
            lstMidiIn.AddRowNoAction(name);
            lstMidiIn.item(source)->setCheckState(open ? Qt::Checked : Qt::Unchecked);
        }
    }

    bool IsTicked(int32_t source) const {
        const QListWidgetItem* row = lstMidiIn.item(source);
        return row && row->checkState() == Qt::Checked;
    }

    void PopulateMidiOut() {
        QStringList names = PortNames(Engine(MidiPortGetNameDest));
        const QString problem = SynthProblem();
        if (!problem.isEmpty()) names[synthesizer] += " (" + problem + ')';
        popMidiOut.SetRowsNoAction(names);
        for (PopUpMenuZeph& popUp : popMidiOutChannel) popUp.SetRowsNoAction(names);
        ShowOutputs();
    }

    /// Shows where the channels really go, whatever has been chosen.
    void ShowOutputs() {
        ShowRow(popMidiOut, AdvancedMidi() ? device_ : OutputOf(0));
        for (int32_t channel = 0; channel < channels; ++channel) ShowRow(popMidiOutChannel[channel], OutputOf(channel));
        const QString problem = SynthProblem();
        lblProblems.setText((problem.isEmpty() ? "" : "The software synthesizer is silent: " + problem + ".\n") +
                            AwaitedOutputs());
    }

    bool Route(int32_t firstChannel, int32_t lastChannel, int32_t destination) {
        MidiChanged = true;
        for (int32_t channel = firstChannel; channel <= lastChannel; ++channel) {
            if (Engine(MidiPortSetChannelDevice)(channel, destination)) continue;
            ShowOutputs();
            Tell(CannotOpenOutput(popMidiOut.itemText(destination)));
            return false;
        }
        return true;
    }

    void SetMidiAdvanced() {
        for (QLabel* label : lblChannel) label->show();
        for (PopUpMenuZeph& popUp : popMidiOutChannel) popUp.show();
        btnAdvanced.hide();
    }

    int32_t device_ = 0, compatibility_ = 0, gmMsb_ = 0, gmLsb_ = 0;
    int32_t master_ = 0, masterOpen_ = 0;  // no control chooses the source of the clock
    bool MidiChanged = false;

    CListBox lstMidiIn{this};
    PopUpMenuZeph popSynthCompatibility{this};
    NumberField txtGmMsb{this}, txtGmLsb{this};
    PopUpMenuZeph popMidiOut{this};
    QLabel lblProblems{this};
    PushButton btnAdvanced{"Specify MIDI Out for each channel", this};
    std::array<QLabel*, channels> lblChannel{};
    PopUpMenuZeph popMidiOutChannel[channels];
};

}  // namespace

SettingsTab* AddMidiPortsTab(QTabWidget& panel, const std::function<void()>& madeIdentical) {
    return new MidiPortsTab(panel, madeIdentical);
}
