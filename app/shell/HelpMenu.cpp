#include <QDesktopServices>
#include <QLabel>
#include <QPainter>
#include <QUrl>

#include "platform/Dialog.h"
#include "platform/Forms.h"
#include "platform/Look.h"
#include "platform/Messages.h"
#include "platform/Picture.h"
#include "platform/WindowOrder.h"
#include "shared/play/Transport.h"
#include "shared/program/Command.h"
#include "shared/program/Program.h"

using namespace GlobalStuff;

namespace {

void ShowPage(const QUrl& page) {
    if (QDesktopServices::openUrl(page)) return;
    Tell("Unable to open a browser. The page is " + page.toString(QUrl::PreferLocalFile));
}

void ShowHelpTopic(const QString& topic) { ShowPage(QUrl::fromLocalFile(fStartFolder + "help/" + topic + ".htm")); }

/// The page with the edition's first five minutes.
QString FirstTopic() {
    constexpr const char* topics[] = {"index", "loops", "karaoke", "songplayer"};
    return topics[ProductCode - EditionCode::Tavrolo];
}

class AboutThisApp : public Dialog {
public:
    AboutThisApp() : Dialog("About " + ProductName, {515, 221}) {
        setWindowFlag(Qt::WindowCloseButtonHint);
        AddLabel(this, ProductName, {190, 14, 191, 20});
    }

protected:
    void paintEvent(QPaintEvent* /*event*/) override {
        QPainter painter(this);
        const auto draw = [&painter](Picture logo) { logo.Draw(painter, {{20, 15}, logo.Size()}); };
        if (ProductCode == EditionCode::Tavrolo) draw(Picture("tavrolo"));
        if (ProductCode == EditionCode::Mirandol) draw(Picture("mirandol"));
        if (ProductCode == EditionCode::Lumirel) draw(Picture("lumirel"));
        if (ProductCode == EditionCode::Corvane) draw(Picture("crv1"));
    }
};

const Command about("About", [] {
    StopPlayingAndWait();
    AboutThisApp dialog;
    WindowOrder::Run(dialog);
});

const Command manual("HelpManual", [] { ShowHelpTopic(FirstTopic()); });
const Command website("HelpWebsite", [] {
    const QString site = WEBSITE;  // a setting of the build
    if (site.isEmpty()) return ShowHelpTopic(FirstTopic());
    ShowPage(QUrl::fromUserInput(site + (site.endsWith('/') ? "" : "/") + ProductNameShort + "/index.htm"));
});

}  // namespace
