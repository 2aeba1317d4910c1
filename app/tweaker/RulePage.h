#pragma once

#include <array>
#include <functional>

#include "platform/Controls.h"
#include "tweaker/Rule.h"

class QTabWidget;

/// The tweaker's page "Selection for this rule". Each change of a control stores the whole rule in the engine.
class RulePage final : public QWidget {
public:
    /// Becomes the next page of the panel. stored is called after each change.
    RulePage(QTabWidget& tabs, std::function<void()> stored);

    /// With TweakerRule::none the controls stay as they are, and store nothing.
    void Show(int32_t number);

    /// What a rule selects, in words: "channel 1".
    QString TweakerRuleRowDisplay(int32_t number) const;

private:
    /// A pop-up and the number of the rule that it shows and stores.
    struct Field {
        PopUpMenuZeph RulePage::*popUp;
        int32_t TweakerRule::*value;
        int32_t firstValue;  // that of row 0
    };
    static const std::array<Field, 11> fields_;

    void Layout();
    void FillPopUps();
    void TweakerUpdateRule();

    /// The row for a field of a rule; for a value that has none, the nearest.
    int RowOf(const Field& field, const TweakerRule& rule) const;

    RadioButtonZeph optChannel{"Channel:", this};
    PopUpMenuZeph popSelectChannel{this};
    RadioButtonZeph optInstrument{"Instrument:", this};
    PopUpMenuZeph popSelectPatch{this}, popSelectCtrl0{this}, popSelectCtrl32{this};
    PopUpMenuZeph popNewChannel{this};
    PopUpMenuZeph popNewPatch{this}, popNewCtrl0{this}, popNewCtrl32{this};
    PopUpMenuZeph popPreferedLowKey{this}, popPreferedHighKey{this}, popOutsideRangeAction{this};
    std::function<void()> stored_;
    int32_t rule_ = TweakerRule::none;
};
