#pragma once

#include <QWidget>
#include <cstdint>

#include "platform/ClickLabel.h"
#include "platform/Controls.h"
#include "platform/NumberField.h"

/// Shows and edits one of the four sounds of a multi-voice. Its controls are named with its index: "txtPatch2".
class VoicePanel final : public QWidget {
    Q_OBJECT
public:
    /// index: 0 to 3.
    VoicePanel(int32_t index, QRect place, QWidget* parent);

    /// Shows what the engine has. That is no change.
    void Load(int32_t multiVoice);

    /// Gives the engine what the panel shows. What makes no sense is stored as not set, or as the nearest that does.
    void Store(int32_t multiVoice);

signals:
    /// By the user.
    void Changed();

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    void Put(QWidget& control, const char* name, QRect place, const QString& helpTag = {});
    void LayoutFields();
    void LayoutHands();
    void Connect();
    void ShowHand(int32_t handCode);
    int32_t Hand() const;
    void ChoosePatch();

    int32_t index_;
    NumberField txtChannel{this};
    ClickLabel lblVoice{this};
    NumberField txtPatch{this}, txtMsb{this}, txtLsb{this};
    NumberField txtOctave{this}, txtVolume{this}, txtReverb{this}, txtChorus{this}, txtModulation{this}, txtPan{this};

    // The first sound is the right hand's, with or without harmony; the others choose their hand.
    CCheckBox chkRightHand{"Right Hand", this};
    CCheckBox chkCloseHarmony{"Close Harmony", this};
    CCheckBox chkWideHarmony{"Wide Harmony", this};
    RadioButtonZeph optRightHand{"Right Hand", this}, optLeftHand{"Left Hand", this};
    RadioButtonZeph optBassSplit{"Bass / Split", this}, optNotEnabled{"Not Enabled", this};
};
