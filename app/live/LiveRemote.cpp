#include "live/LiveRemote.h"

#include <QScopedValueRollback>
#include <limits>

#include "live/keys/KeyAction.h"
#include "live/keys/KeyLayout.h"
#include "platform/Forms.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/program/Settings.h"
#include "zephnumbers.h"

using namespace GlobalStuff;

namespace {

constexpr int buttonCount = 56;
constexpr int64_t tapMilliseconds = 200;  // how long a key is down when no release is reported
constexpr int64_t never = std::numeric_limits<int64_t>::max();

}  // namespace

LiveRemote::LiveRemote(LiveKeys& keys, const KeySurface& surface, StyleBrowser& browser, QObject* window)
    : RemoteForm(window), keys_(keys), surface_(surface), browser_(browser) {
    On(browser, &StyleBrowser::Listed, "Live.RemoteShowStyleList", [this] { RemoteShowStyleList(); });
}

void LiveRemote::RemoteInitForm() {
    SendState(RemoteElement::List, RemoteState::Hidden);
    if (bStyleList) RemoteShowStyleList1();
    ClearForm();
    RemoteShowForm();
    SendStatus({});
    SendState(RemoteElement::StatusLine, RemoteState::Hidden);
    SendState(RemoteElement::Unused, RemoteState::Hidden);
    if (bStyleList) SendState(RemoteElement::List, RemoteState::Normal);
}

void LiveRemote::RemoteShowForm() const {
    for (int button = 0; button < buttonCount; ++button) {
        const int key = BtnToKey(button);
        const int shape = ShapeToKey(button, LiveUItype, LiveUIbuttons) == key ? button : key;
        const KeyLabel& label = surface_.Labels().at(shape);
        const bool marked = label.type1 == KeyActionType::SubMenu && !surface_.KeyShape().at(shape).IsBlack;
        SendButton(button, label.KeyText, marked ? RemoteState::Marked : RemoteState::Normal);
    }
}

void LiveRemote::RemoteShowStyleList() const {
    if (!bStyleList) return SendState(RemoteElement::List, RemoteState::Hidden);
    SendState(RemoteElement::List, RemoteState::Normal);
    ClearList();
    RemoteShowStyleList1();
    SendState(RemoteElement::List, RemoteState::Hidden);
    SendState(RemoteElement::List, RemoteState::Normal);
}

void LiveRemote::RemoteShowStyleList1() const {
    SendStatus("Searching files...");
    SendRows(browser_.Rows());
    SendSelectedFolder(InitialStyleFolder);
}

void LiveRemote::RemoteMessage(const RemoteCommand& command) {
    using Kind = RemoteCommand::Kind;
    if (command.number < 0) return;
    if (command.kind == Kind::Row && bStyleList) ChooseRow(command.number);
    if (command.kind == Kind::Press && command.number < buttonCount) Press(command.number);
    if (command.kind == Kind::Release) Release(command.number);
}

void LiveRemote::RemoteEnded() { ReleaseUntil(never); }

void LiveRemote::ChooseRow(int row) {
    if (row >= std::ssize(browser_.Rows())) return;
    if (browser_.Rows().at(row).kind != FolderRow::Kind::File || ComeToFront()) browser_.ClickRow(row);
}

void LiveRemote::Press(int button) {
    if (ReadKeyAction(BtnToKey(button)).type1 == KeyActionType::Preset && !ComeToFront()) return;
    Release(button);
    down_[button] = bDirectTouch ? never : Now() + tapMilliseconds;
    releases_.Enabled = true;
    const QScopedValueRollback remote(keys_.bRemoteShowForm, true);
    keys_.ProcessKey(KeySource::Number, BtnToKey(button), 0);
}

void LiveRemote::Release(int button) {
    if (down_.erase(button)) keys_.ProcessKey(KeySource::Number, BtnToKey(button), 1);
    releases_.Enabled = !down_.empty();
}

void LiveRemote::ReleaseUntil(int64_t time) {
    for (const auto& [button, due] : std::map(down_))
        if (due <= time) Release(button);
}
