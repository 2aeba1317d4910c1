#include <QApplication>
#include <QFontMetrics>
#include <QKeyEvent>
#include <map>

#include "platform/KeyTable.h"
#include "platform/Look.h"
#include "settings/SettingsTab.h"
#include "shared/engine/Engine.h"
#include "shared/music/Keyboard.h"
#include "shared/program/Program.h"

using namespace GlobalStuff;

namespace {

/// The live keys that stand where a keyboard has its characters.
struct KeyRow {
    int32_t first, last;
    QPoint corner;
};
constexpr KeyRow keyRows[] = {{14, 26, {37, 193}}, {29, 41, {86, 220}}, {43, 53, {98, 247}}, {56, 65, {110, 274}}};
constexpr int keyDistance = 37;
constexpr int32_t liveKeys = 128, noKey = -1;

/// The live key that had the code gets the one that becomes free: of two with the same, only one could be played.
void Assign(int32_t key, int32_t code) {
    const int32_t freed = Engine(GetKeyCode)(key);
    for (int32_t other = 0; other < liveKeys; ++other)
        if (Engine(GetKeyCode)(other) == code) Engine(SetKeyCode)(other, freed);
    Engine(SetKeyCode)(key, code);
}

/// A long name gets smaller letters, and is whole in the help tag.
void ShowName(PushButton& button, const QString& name, bool bold) {
    constexpr int smallest = 9;
    const int room = button.width() - 4;
    QFont font = TextFont({}, 0, bold);
    while (font.pixelSize() > smallest && QFontMetrics(font).horizontalAdvance(name) >= room)
        font.setPixelSize(font.pixelSize() - 1);
    button.setFont(font);
    button.SetCaption(QFontMetrics(font).elidedText(name, Qt::ElideRight, room));
    SetHelpTag(&button, name.size() > 1 ? name : QString());
}

/// A click selects a live key, and the next key that is pressed plays it from then on.
class KeyboardTab final : public SettingsTab {
public:
    explicit KeyboardTab(QTabWidget& panel) : SettingsTab(panel, "Keyboard") {
        AddLabel(this, "National keyboard-layout adjustment (qwerty, azerty and others).", {40, 56, 488, 20});
        AddLabel(this,
                 "Click on one of the keys in the keyboard-layout below, then press the key on your keyboard that is "
                 "on the same location. Restart the application after all changes are made.",
                 {40, 90, 475, 57})
            .setWordWrap(true);
        if (ProductCode != EditionCode::Tavrolo) return;
        for (const KeyRow& row : keyRows)
            for (int32_t key = row.first; key <= row.last; ++key)
                AddKey(key, row.corner + QPoint((key - row.first) * keyDistance, 0));
    }

    void Fill() override { Select(noKey); }

    /// Sees the press ahead of the controls, which would keep Tab, Space and the arrows for themselves.
    bool eventFilter(QObject* /*receiver*/, QEvent* event) override {
        if (event->type() != QEvent::KeyPress) return false;
        const int code = KeyTable::Code(static_cast<QKeyEvent&>(*event));
        if (code < 0 || !isActiveWindow()) return false;
        Guarded("Preferences.KeyDown", [&] {
            Assign(SelectedKey, code);
            Fill();
        });
        return true;
    }

protected:
    void hideEvent(QHideEvent* /*event*/) override { Select(noKey); }

private:
    void AddKey(int32_t key, QPoint corner) {
        PushButton& button = KeyCaption.try_emplace(key, QString(), this).first->second;
        PlaceAs(button, QString("KeyCaption%1").arg(key), {corner, QSize(32, 22)});
        button.setCheckable(true);
        On(button, "Preferences.KeyCation.Action", [this, key] { Select(key == SelectedKey ? noKey : key); });
    }

    void Select(int32_t selected) {
        SelectedKey = selected;
        for (auto& [key, button] : KeyCaption) {
            ShowName(button, KeyName(key), key == selected);
            button.setChecked(key == selected);
        }
        if (selected == noKey)
            qApp->removeEventFilter(this);
        else
            qApp->installEventFilter(this);
    }

    int32_t SelectedKey = noKey;
    std::map<int32_t, PushButton> KeyCaption;  // by live key
};

}  // namespace

SettingsTab* AddKeyboardTab(QTabWidget& panel) { return new KeyboardTab(panel); }
