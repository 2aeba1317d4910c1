#include "tweaker/RulePage.h"

#include <QTabWidget>
#include <algorithm>

#include "platform/Forms.h"
#include "shared/engine/Engine.h"
#include "shared/music/Instruments.h"

const std::array<RulePage::Field, 11> RulePage::fields_{{
    {&RulePage::popSelectChannel, &TweakerRule::channel, 0},
    {&RulePage::popSelectPatch, &TweakerRule::patch, -1},
    {&RulePage::popSelectCtrl0, &TweakerRule::bankMsb, -1},
    {&RulePage::popSelectCtrl32, &TweakerRule::bankLsb, -1},
    {&RulePage::popNewChannel, &TweakerRule::newChannel, -1},
    {&RulePage::popNewPatch, &TweakerRule::newPatch, -1},
    {&RulePage::popNewCtrl0, &TweakerRule::newBankMsb, -1},
    {&RulePage::popNewCtrl32, &TweakerRule::newBankLsb, -1},
    {&RulePage::popPreferedLowKey, &TweakerRule::lowKey, 0},
    {&RulePage::popPreferedHighKey, &TweakerRule::highKey, 0},
    {&RulePage::popOutsideRangeAction, &TweakerRule::outsideAction, 1},
}};

RulePage::RulePage(QTabWidget& tabs, std::function<void()> stored) : stored_(std::move(stored)) {
    Layout();
    FillPopUps();
    const auto update = [this] { TweakerUpdateRule(); };
    for (RadioButtonZeph* kind : {&optChannel, &optInstrument}) On(*kind, "seqTweaker.TweakerUpdateRule", update);
    for (const Field& field : fields_) On(this->*field.popUp, "seqTweaker.TweakerUpdateRule", update);
    tabs.addTab(this, "Selection for this rule");
}

void RulePage::Layout() {
    const QString noBanks =
        " GM synths like ZephSynth do not have instrument banks and in that case you should not specify this value.";
    Place(optChannel, {10, 16, 104, 22});
    Place(popSelectChannel, {116, 16, 66, 22}, "All events in this channel will be selected for this conversion rule.");
    Place(optInstrument, {10, 50, 104, 22});
    Place(popSelectPatch, {116, 50, 198, 22},
          "Patch of the instrument to select. All events in a channel will be selected from the moment this instrument "
          "is detected on a channel until the next patch is detected on the channel.");
    AddLabel(this, "Ctrl-0", {322, 50, 38, 22});
    Place(popSelectCtrl0, {360, 50, 56, 22}, "Instrumentbank ctrl-0 value of the instrument to select." + noBanks);
    AddLabel(this, "Ctrl-32", {424, 50, 46, 22});
    Place(popSelectCtrl32, {470, 50, 56, 22}, "Instrumentbank ctrl-32 value of the instrument to select." + noBanks);

    AddLabel(this, "New channel:", {10, 108, 104, 22});
    Place(popNewChannel, {116, 108, 66, 22}, "New channel for each event in the selection.");
    AddLabel(this, "New instrument:", {10, 142, 104, 22});
    Place(popNewPatch, {116, 142, 198, 22}, "New patchnumber for each patch event in the selection.");
    AddLabel(this, "Ctrl-0", {322, 142, 38, 22});
    Place(popNewCtrl0, {360, 142, 56, 22},
          "New instrumentbank ctrl-0 value for each ctrl-0 event in de selection." + noBanks);
    AddLabel(this, "Ctrl-32", {424, 142, 46, 22});
    Place(popNewCtrl32, {470, 142, 56, 22},
          "New instrumentbank ctrl-32 value for each ctrl-32 event in the selection." + noBanks);
    AddLabel(this, "Prefered range:", {10, 176, 104, 22});
    Place(popPreferedLowKey, {116, 176, 66, 22}, "Lowest pitch that is allowed for notes in this rule.");
    AddLabel(this, "thru", {182, 176, 66, 22}, Qt::AlignHCenter);
    Place(popPreferedHighKey, {248, 176, 66, 22}, "Highest pitch that is allowed for notes in this rule.");
    Place(popOutsideRangeAction, {360, 176, 166, 22},
          "Action to be taken upon notes that are outside the prefered range.");
}

void RulePage::FillPopUps() {
    QStringList numbers, patches;
    for (int32_t number = 0; number < 128; ++number) {
        numbers += QString::number(number);
        patches += QString::fromUtf8(TextOf(Engine(GetPatchName), number));
    }
    const QStringList any{"Any"}, keep{"-"}, channels = numbers.mid(1, 16);
    popSelectChannel.SetRowsNoAction(channels);
    popSelectPatch.SetRowsNoAction(any + patches);
    popSelectCtrl0.SetRowsNoAction(any + numbers);
    popSelectCtrl32.SetRowsNoAction(any + numbers);
    popNewChannel.SetRowsNoAction(keep + channels);
    popNewPatch.SetRowsNoAction(keep + patches);
    popNewCtrl0.SetRowsNoAction(keep + numbers);
    popNewCtrl32.SetRowsNoAction(keep + numbers);
    popPreferedLowKey.SetRowsNoAction(GlobalStuff::NoteNames());
    popPreferedHighKey.SetRowsNoAction(GlobalStuff::NoteNames());
    popOutsideRangeAction.SetRowsNoAction({"Delete outside range", "Transpose into range"});
}

int RulePage::RowOf(const Field& field, const TweakerRule& rule) const {
    return std::clamp(rule.*field.value - field.firstValue, 0, (this->*field.popUp).count() - 1);
}

void RulePage::Show(int32_t number) {
    rule_ = number;
    const std::optional<TweakerRule> rule = TweakerRule::Read(number);
    if (!rule) return;
    if (rule->kind == TweakerRule::ByChannel) optChannel.SetValueWithoutAction(true);
    if (rule->kind == TweakerRule::ByInstrument) optInstrument.SetValueWithoutAction(true);
    for (const Field& field : fields_) (this->*field.popUp).SetIndexWithoutAction(RowOf(field, *rule));
}

void RulePage::TweakerUpdateRule() {
    if (rule_ == TweakerRule::none) return;
    TweakerRule rule;
    if (optChannel.isChecked()) rule.kind = TweakerRule::ByChannel;
    if (optInstrument.isChecked()) rule.kind = TweakerRule::ByInstrument;
    for (const Field& field : fields_) rule.*field.value = (this->*field.popUp).currentIndex() + field.firstValue;
    rule.Store(rule_);
    stored_();
}

QString RulePage::TweakerRuleRowDisplay(int32_t number) const {
    const TweakerRule rule = TweakerRule::Read(number).value();
    const auto text = [&](int32_t TweakerRule::*value) {
        const Field& field = *std::ranges::find(fields_, value, &Field::value);
        return (this->*field.popUp).itemText(RowOf(field, rule));
    };
    if (rule.kind == TweakerRule::ByChannel) return "channel " + text(&TweakerRule::channel);
    if (rule.kind != TweakerRule::ByInstrument) return {};
    return "instrument " + text(&TweakerRule::patch) + '/' + text(&TweakerRule::bankMsb) + '/' +
           text(&TweakerRule::bankLsb);
}
