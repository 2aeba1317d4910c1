#pragma once

#include <cstdint>
#include <map>

#include "live/StyleBrowser.h"
#include "live/keys/KeySurface.h"
#include "live/keys/LiveKeys.h"
#include "remote/RemoteForm.h"
#include "shared/play/Transport.h"

/// The live window on the remote control: 56 of its keys, and the rows of its style browser.
class LiveRemote final : public RemoteForm {
public:
    LiveRemote(LiveKeys& keys, const KeySurface& surface, StyleBrowser& browser, QObject* window);

    void RemoteInitForm() override;
    void RemoteMessage(const RemoteCommand& command) override;
    void RemoteEnded() override;

    /// Sends what the buttons do now.
    void RemoteShowForm() const;

private:
    void RemoteShowStyleList() const;
    void RemoteShowStyleList1() const;
    void ChooseRow(int row);
    void Press(int button);
    void Release(int button);
    void ReleaseUntil(int64_t time);

    LiveKeys& keys_;
    const KeySurface& surface_;
    StyleBrowser& browser_;
    std::map<int, int64_t> down_;  // buttons, and when they come up by themselves
    GlobalStuff::Ticker releases_{"Live.RemoteMessage", [this] { ReleaseUntil(GlobalStuff::Now()); }};
};
