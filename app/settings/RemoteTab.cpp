#include <QNetworkInterface>

#include "platform/Messages.h"
#include "remote/Ghost.h"
#include "settings/SettingsTab.h"
#include "shared/program/Program.h"
#include "shared/program/Settings.h"
#include "zephnumbers.h"

using namespace GlobalStuff;

namespace {

/// Those under which another device can reach this one.
QStringList IpAddresses() {
    QStringList addresses;
    for (const QNetworkInterface& network : QNetworkInterface::allInterfaces()) {
        if (!network.flags().testFlag(QNetworkInterface::IsRunning)) continue;
        for (const QNetworkAddressEntry& entry : network.addressEntries())
            if (entry.ip().protocol() == QAbstractSocket::IPv4Protocol && !entry.ip().isLoopback())
                addresses += entry.ip().toString();
    }
    return addresses;
}

/// Everything is in force at once.
class RemoteTab final : public SettingsTab {
public:
    explicit RemoteTab(QTabWidget& panel) : SettingsTab(panel, "Remote") {
        AddLabel(this,
                 "Enable remote control then start the ZephRemote app on your Android device, type the IP address of "
                 "this device listed below and press the connect button.",
                 {40, 36, 542, 71})
            .setWordWrap(true);
        Place(chkRemote, {40, 116, 150, 20}, "Enable remote control with ZephRemote app.");
        Place(chkDirectTouch, {210, 116, 130, 20},
              "Direct Touch will result in faster button actions and will allow you to play notes on the touch screen. "
              "But be careful when you swipe the buttons up to show the style list. The button that you touch while "
              "swiping will be activated. Use an empty button as handle when you swipe in Direct Touch mode.");
        Place(chkStyleList, {360, 116, 130, 20},
              "You can include the style list on the remote control. Then you can swipe up and down between the button "
              "panel and the style list and select styles. But there is the risk that you scroll the button panel "
              "unintendly. Therefor it is advised to not include the style list but to use preset buttons to switch "
              "styles.");
        Place(txtThisDeviceIp, {40, 156, 542, 80});
        txtThisDeviceIp.setWordWrap(true);
        txtThisDeviceIp.setAlignment(Qt::AlignTop);
        for (CCheckBox* box : {&chkDirectTouch, &chkStyleList}) box->setVisible(ProductCode == EditionCode::Tavrolo);

        Bind(chkRemote, bRemoteEnabled);
        Bind(chkDirectTouch, bDirectTouch);
        Bind(chkStyleList, bStyleList);

        On(chkRemote, "Preferences.chkRemote.Action", [this] {
            Apply();
            SwitchLink();
        });
        On(chkDirectTouch, "Preferences.chkDirectTouch.Action", [this] { Apply(); });
        On(chkStyleList, "Preferences.chkStyleList.Action", [this] { Apply(); });
    }

    void Fill() override {
        SettingsTab::Fill();
        SwitchLink();  // a backup may say otherwise, or the port was taken at the start
        txtThisDeviceIp.setText("This device IP-Address: " + IpAddresses().join(" or "));
    }

private:
    void SwitchLink() {
        if (Ghost::ApplySetting()) return;
        bRemoteEnabled = false;
        chkRemote.SetValueNoAction(false);
        Tell(QString("Remote control is switched off: port %1 is in use by another program.").arg(Ghost::ReceivePort));
    }

    CCheckBox chkRemote{"Remote control", this};
    CCheckBox chkDirectTouch{"Direct touch", this};
    CCheckBox chkStyleList{"Style List", this};
    QLabel txtThisDeviceIp{this};
};

}  // namespace

SettingsTab* AddRemoteTab(QTabWidget& panel) { return new RemoteTab(panel); }
