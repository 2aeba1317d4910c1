#include "settings/SettingsTab.h"

#include <QFrame>
#include <cmath>
#include <utility>

SettingsTab::SettingsTab(QTabWidget& panel, const QString& caption) { panel.addTab(this, caption); }

void SettingsTab::Fill() {
    for (const Row& row : table_) row.show();
}

void SettingsTab::Apply() {
    for (const Row& row : table_) row.store();
}

void SettingsTab::Bind(PopUpMenuZeph& popUp, int32_t& setting, const QStringList& rows) {
    popUp.SetRowsNoAction(rows);
    Bind([&] { ShowRow(popUp, setting); },
         [&] {
             if (popUp.currentIndex() >= 0) setting = popUp.currentIndex();
         });
}

void SettingsTab::Bind(NumberField& field, int32_t& setting, Limits limits) {
    Bind([&] { field.ShowValue(setting); },
         [&field, &setting, limits] {
             if (field.text() == QString::number(setting)) return;
             const double typed = std::trunc(field.Number());
             const int32_t within = field.Corrected(limits.lowest, limits.highest);
             setting = within == typed ? within : limits.substitute.value_or(within);
         });
}

void SettingsTab::Bind(std::function<void()> show, std::function<void()> store) {
    table_.push_back({std::move(show), std::move(store)});
}

void SettingsTab::ShowRow(PopUpMenuZeph& popUp, int32_t row) {
    const QuietChange quiet = popUp.Quiet();
    popUp.setCurrentIndex(row);
}

void SettingsTab::AddSeparator(int top, int width) {
    auto& line = *new QFrame(this);
    line.setFrameStyle(QFrame::HLine | QFrame::Sunken);
    PlaceAs(line, {}, {36, top, width, 4});
}
