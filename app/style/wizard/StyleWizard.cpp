#include "style/wizard/StyleWizard.h"

#include <QFileInfo>
#include <QScopeGuard>
#include <algorithm>
#include <array>
#include <deque>
#include <utility>

#include "pickers/EditDialog.h"
#include "pickers/ListPickers.h"
#include "platform/Forms.h"
#include "platform/Look.h"
#include "shared/engine/Engine.h"
#include "shared/files/Files.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/Channels.h"
#include "shared/music/StyleTracks.h"
#include "style/wizard/Template.h"

using namespace GlobalStuff;

namespace {

constexpr int step = 22;  // from row to row, and from channel to channel
constexpr int firstChannelLeft = 210;

/// The engine's advice, made softer or louder by each variation's letter.
TemplateParts Suggestions(int32_t firstBar, const std::array<uint8_t, 16>& channels) {
    constexpr std::array<int32_t, 4> velocities{85, 100, 120, 150};
    TemplateParts parts;
    auto part = parts.begin();
    for (const QString& name : StandardVariations()) {
        CTemplatePart& suggested = *part++;
        suggested.Velocity = 100;
        if (name == "Fill In AB" || name == "Fill In BA") continue;
        suggested.From = firstBar;
        suggested.Length = 1;
        suggested.Velocity = velocities.at(name.back().unicode() - 'A');
        suggested.Repeats = name.startsWith("Fill") ? 0 : 3;
        if (name.startsWith("Fill")) suggested.Effect = WizardEffect::DrumRoll;
        if (name.startsWith("Intro")) suggested.Effect = WizardEffect::FadeIn;
        if (name.startsWith("Ending")) suggested.Effect = WizardEffect::FadeOut;
        std::copy(channels.begin(), channels.end(), suggested.DestChan.begin());
    }
    return parts;
}

/// The number of a field, which keeps its text.
int32_t NumberIn(const NumberField& field) {
    return static_cast<int32_t>(std::clamp<double>(field.Number(), 0, INT32_MAX));
}

void ShowOrEmpty(NumberField& field, int32_t number) { field.ShowValue(number > 0 ? QString::number(number) : ""); }

/// The controls of one variation.
struct Row {
    Row(QWidget* form, int number, const QString& name);

    void Show(const CTemplatePart& part);
    CTemplatePart Values() const;

    PushButton btnPlay;
    NumberField txtBarFrom;
    NumberField txtBarlength;
    std::array<NumberField*, 16> txtChannel;  // they belong to the form
    PopUpMenuZeph popTransposition;
    PopUpMenuZeph popEffect;
    NumberField txtVelocity;
    NumberField txtRepeat;
};

std::array<NumberField*, 16> NewChannelFields(QWidget* form) {
    std::array<NumberField*, 16> fields;
    for (NumberField*& field : fields) field = new NumberField(form);
    return fields;
}

Row::Row(QWidget* form, int number, const QString& name)
    : btnPlay("Play", form),
      txtBarFrom(form),
      txtBarlength(form),
      txtChannel(NewChannelFields(form)),
      popTransposition(form),
      popEffect(form),
      txtVelocity(form),
      txtRepeat(form) {
    const int top = 32 + number * step;
    const QString index = QString::number(number);
    AddLabel(form, name, {8, top + 1, 76, 20});
    PlaceAs(btnPlay, "btnPlay" + index, {88, top + 1, 50, 20});
    PlaceAs(txtBarFrom, "txtBarFrom" + index, {142, top, 33, 22},
            "Specify the first bar in the MIDI file from which the variation will be copied.");
    PlaceAs(txtBarlength, "txtBarlength" + index, {176, top, 33, 22}, "Specify the length of the variation.");
    for (int channel = 0; channel < 16; ++channel)
        PlaceAs(*txtChannel.at(channel), "txtChannel" + QString::number(number * 16 + channel),
                {firstChannelLeft + channel * step, top, step, 22},
                "Specify the destiny channel for this MIDI file channel. Only channels 9 thru 16 will work in Yamaha "
                "keyboards. If no channel is specified then the channel is omitted. All specified destiny channels in "
                "a column must be the same. Type an X to erase an entire column.");
    PlaceAs(popTransposition, "popTransposition" + index, {567, top + 1, 80, 20},
            "Choose the transposition type. Chord will transpose according to chordtypes. Melody will ignore "
            "chordtypes and retain the original melody, this might be usefull in intro and ending and sometimes in "
            "fill ins.");
    PlaceAs(popEffect, "popEffect" + index, {650, top + 1, 84, 20},
            "Add an effect to this variation. Fill adds a drum roll. FadeOut and FadeIn: decrease/increase volume. ");
    PlaceAs(txtVelocity, "txtVelocity" + index, {736, top, 33, 22},
            "Adjust the velocity (loudness) of the notes from 1 to 200%.");
    PlaceAs(txtRepeat, "txtRepeat" + index, {771, top, 33, 22},
            "Repeat the selected bars the indicated number of times with a slight variety in note velocity and drum "
            "instruments.");
    txtRepeat.setHidden(name.startsWith("Fill"));
    popTransposition.SetRowsNoAction({"Chord", "Melody"});
    popEffect.SetRowsNoAction({"None", "Fill", "FadeOut", "FadeIn"});

    On(txtBarlength, "StyleWizard.txtBarlength().LostFocus", [this] {
        if (txtBarlength.Corrected(0, CTemplatePart::mostBars) > 0) return;
        txtBarlength.clear();
        txtBarFrom.clear();
    });
    On(txtVelocity, "StyleWizard.txtVelocity().LostFocus",
       [this] { txtVelocity.Corrected(1, CTemplatePart::mostVelocity); });
    On(txtRepeat, "StyleWizard.txtRepeat().LostFocus", [this] { txtRepeat.Corrected(0, CTemplatePart::mostRepeats); });
}

void Row::Show(const CTemplatePart& part) {
    ShowOrEmpty(txtBarFrom, part.From);
    ShowOrEmpty(txtBarlength, part.Length);
    for (size_t channel = 0; channel < 16; ++channel) ShowOrEmpty(*txtChannel[channel], part.DestChan[channel]);
    popTransposition.SetIndexWithoutAction(part.Transposition);
    popEffect.SetIndexWithoutAction(part.Effect);
    ShowOrEmpty(txtVelocity, part.Velocity);
    ShowOrEmpty(txtRepeat, part.Repeats);
}

CTemplatePart Row::Values() const {
    CTemplatePart part{.From = NumberIn(txtBarFrom),
                       .Length = NumberIn(txtBarlength),
                       .Transposition = popTransposition.currentIndex(),
                       .Effect = popEffect.currentIndex(),
                       .Velocity = NumberIn(txtVelocity),
                       .Repeats = NumberIn(txtRepeat)};
    for (size_t channel = 0; channel < 16; ++channel) part.DestChan[channel] = NumberIn(*txtChannel[channel]);
    return part.Corrected();
}

class StyleWizard final : public EditDialog {
public:
    explicit StyleWizard(WizardRows rows)
        : EditDialog("StyleWizard", "StyleWizard - " + QFileInfo(OpenedMidiFile).fileName(), {810, 436}) {
        Layout();
        int32_t firstBar = 1;
        std::array<uint8_t, 16> channels{};
        Engine(WizardInit)(&firstBar, channels.data());
        const TemplateParts parts = rows == WizardRows::Suggested ? Suggestions(firstBar, channels) : TemplatePart;
        for (size_t row = 0; row < parts.size(); ++row) rows_[row].Show(parts[row]);
    }

    void done(int result) override {
        Stop();
        EditDialog::done(result);
    }

private:
    void Layout() {
        SetGround(*this, QColor(218, 218, 218));
        AddLabel(this, "Variation", {8, 7, 76, 20});
        const struct {
            const char* text;
            int left, width;
        } headings[] = {{"From", 138, 41},   {"Len", 176, 33},  {"Transpos.", 567, 80},
                        {"Effect", 650, 84}, {"Vel.", 736, 33}, {"Rep.", 771, 33}};
        for (const auto& [text, left, width] : headings) AddLabel(this, text, {left, 7, width, 20}, Qt::AlignHCenter);
        for (int channel = 0; channel < 16; ++channel)
            AddLabel(this, QString::number(channel + 1), {firstChannelLeft + channel * step, 7, step, 20},
                     Qt::AlignHCenter);
        for (const QString& name : StandardVariations())
            Connect(rows_.emplace_back(this, static_cast<int>(rows_.size()), name));
        for (NumberField* field : findChildren<NumberField*>()) field->setAlignment(Qt::AlignCenter);
        PlaceButtons(600);
        TabLast({&btnSave});
        Place(btnSave, {564, 396, 152, 22}, "Save all the data on this screen for later editing.");
        On(btnSave, "StyleWizard.btnSave.Action", [this] { Save(); });
    }

    void Connect(Row& row) {
        On(row.btnPlay, "StyleWizard.btnPlay().Action", [this, &row] { PlayOrStop(row); });
        for (int32_t channel = 0; channel < 16; ++channel) {
            NumberField* const field = row.txtChannel.at(channel);
            On(*field, "StyleWizard.txtChannel().LostFocus", [this, field, channel] { ChannelTyped(*field, channel); });
        }
    }

    /// A channel of the song plays on the same one in all variations that take it.
    void ChannelTyped(NumberField& field, int32_t channel) {
        if (field.text().toLower() == "x") {
            for (Row& row : rows_) row.txtChannel.at(channel)->clear();
            return;
        }
        if (NumberIn(field) < 1 || NumberIn(field) > 16) return field.clear();
        if (channel == MidiChannel::Drums) field.ShowValue(MidiChannel::Drums + 1);
        for (Row& row : rows_) {
            NumberField& other = *row.txtChannel.at(channel);
            if (NumberIn(row.txtBarlength) > 0 && NumberIn(other) > 0) other.ShowValue(field.text());
        }
    }

    // Listening to the bars of a row, as the song has them

    void PlayOrStop(Row& row) {
        const bool stops = playing_ == &row;
        const CTemplatePart part = row.Values();
        Stop();
        if (stops || !part.IsUsed()) return;
        for (int32_t channel = 0; channel < 16; ++channel) Engine(SetChannelMute)(channel, !part.DestChan.at(channel));
        SendSongChannelsAt(part.From);
        const bool loop = false, record = false, metronome = false, halfSpeed = false;
        Engine(SmfPlay)(SequenceSlot::Song, part.From, part.From + part.Length - 1, loop, record, metronome, halfSpeed);
        row.btnPlay.SetCaption("Stop");
        playing_ = &row;
        follower_.Enabled = true;
    }

    void Stop() {
        StopPlayingAndWait();
        follower_.Run();
    }

    void Follow() {
        if (Engine(IsPlaying)()) return;
        follower_.Enabled = false;
        std::exchange(playing_, nullptr)->btnPlay.SetCaption("Play");
    }

    // What becomes of the rows

    void FillTemplate() {
        NumberField::EndEdit();
        TemplateMidiFile = OpenedMidiFile;
        for (size_t row = 0; row < rows_.size(); ++row) TemplatePart[row] = rows_[row].Values();
    }

    void Save() {
        FillTemplate();
        const QString file = AskFileToSave("Save Style Wizard Template", FileTypes::Template, {}, {});
        if (!file.isEmpty()) SaveTemplate(file);
    }

    bool Apply() override {
        Stop();
        FillTemplate();
        for (const CTemplatePart& part : TemplatePart)
            if (part.IsUsed() && !MayHaveBars(part.Length * (part.Repeats + 1))) return false;
        const int32_t slot = Build();
        if (slot < 0) {
            TellStyleTooLong();
            return false;
        }
        CurrentStyleId = slot;
        ClearClipboard(SequenceSlot::OfStyle(slot));
        liveFileType = LiveFileType::Style;
        if (!OpenedStyleFile.isEmpty()) PrevStyleFile = std::exchange(OpenedStyleFile, {});
        return true;
    }

    /// The slot of the new style; -1 when it would be too long.
    static int32_t Build() {
        ShowWaitPointer(true);
        const auto arrow = qScopeGuard([] { ShowWaitPointer(false); });
        Engine(WizardInit)(nullptr, nullptr);  // an OK that was refused has left variations behind
        QStringList names = StandardVariations();
        for (const CTemplatePart& part : TemplatePart) {
            const QByteArray name = names.takeFirst().toUtf8();
            if (!part.IsUsed()) continue;
            std::array<uint8_t, 16> channels{};
            std::copy(part.DestChan.begin(), part.DestChan.end(), channels.begin());
            Engine(WizardPartAdd)(name, part.From, part.Length, channels.data(), part.Transposition, part.Effect,
                                  part.Velocity, part.Repeats);
        }
        return Engine(WizardFinish)();
    }

    std::deque<Row> rows_;
    PushButton btnSave{"Save Template", this};
    Row* playing_ = nullptr;
    Ticker follower_{"StyleWizard.Follow", [this] { Follow(); }};
};

}  // namespace

void ShowStyleWizard(WizardRows rows) { RunEdit<StyleWizard>(rows); }
