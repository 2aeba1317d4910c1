// Somebody who does anything at all, in each edition. RANDOM_USER_STEPS and RANDOM_USER_SEED give a longer or another
// visit; RANDOM_USER_TRACE prints each step before it is done.

#include <QCloseEvent>
#include <QDirIterator>
#include <QMenu>
#include <QPointer>
#include <QRandomGenerator>
#include <QTabBar>
#include <QTest>
#include <memory>
#include <set>

#include "ProgramTest.h"
#include "platform/Canvas.h"
#include "platform/Controls.h"
#include "platform/Dialog.h"
#include "platform/Progress.h"
#include "platform/SpinWheel.h"
#include "remote/Phone.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/play/Edits.h"
#include "shared/play/Transport.h"
#include "shared/program/Program.h"
#include "shell/App.h"
#include "views/FolderBrowser.h"
#include "whole/Work.h"

using namespace GlobalStuff;

namespace {

int FromEnvironment(const char* name, int otherwise) {
    return qEnvironmentVariableIsSet(name) ? qEnvironmentVariableIntValue(name) : otherwise;
}

const QStringList texts = {
    "",   "0",    "1",   "2",     "3",         "4",  "8",     "16",  "64",  "127",      "128",
    "-1", "9999", "1.5", "2:1:0", "1:01:0240", "C5", "Am7/G", "abc", "é&<", "F0 7E F7", "| C | F G7 |\rla la la"};

/// The notes that have been sent and not ended.
class Sounding {
public:
    void Listen() {
        constexpr int allSoundOff = 120, allNotesOff = 123;
        for (const QByteArray& text : QByteArray::fromStdString(Sent()).split(',')) {
            const QByteArray message = QByteArray::fromHex(text);
            if (message.size() != 3) continue;
            const int status = uint8_t(message[0]), channel = status & 15, key = uint8_t(message[1]);
            if (IsNoteOn(status) && message[2])
                notes_.insert({channel, key});
            else if (IsNote(status))
                notes_.erase({channel, key});
            else if (KindOfStatus(status) == MidiStatus::Controller && (key == allSoundOff || key == allNotesOff))
                std::erase_if(notes_, [channel](const auto& note) { return note.first == channel; });
        }
    }

    std::set<std::pair<int, int>> Take() { return std::exchange(notes_, {}); }

private:
    std::set<std::pair<int, int>> notes_;
};

/// Keeps the program from ending, at the last moment.
struct StubbornWindow : QWidget {
    StubbornWindow() {
        setWindowModality(Qt::ApplicationModal);
        show();
    }
    void closeEvent(QCloseEvent* event) override {
        hasRefused = true;
        event->ignore();
    }
    bool hasRefused = false;
};

class RandomUser : public QObject {
public:
    RandomUser(quint32 seed, Messages& boxes) : random_(seed), boxes_(boxes) { qApp->installEventFilter(this); }

    /// Does one thing in what is in front, and whatever the dialogs ask for that it opens.
    void Step() {
        ++steps;
        QWidget& form = InFront();
        const int choice = Below(100);
        if (auto* menu = qobject_cast<QMenu*>(&form)) return UseMenu(*menu);
        if (choice < 15) return LetTimePass();
        if (choice < 18) return PlayMidiKeyboard();
        if (choice < 26) return PressAKey();
        if (choice < 42 && !form.isModal()) return UseMenuBar();
        if (choice < 44 && !form.isModal()) return CloseOrResize(form);
        if (choice == 99) return QuitAndStay();
        if (choice > 94 && ProductCode != EditionCode::Mirandol) return UsePhone();
        UseAControl(form);
    }

    bool eventFilter(QObject* receiver, QEvent* event) override {
        if (event->type() != QEvent::Show) return false;
        if (const auto* box = qobject_cast<QMessageBox*>(receiver))
            Answer(*box);
        else if (const auto* files = qobject_cast<QFileDialog*>(receiver))
            Answer(*files);
        else if (qobject_cast<QMenu*>(receiver) ||
                 (qobject_cast<QDialog*>(receiver) && !qobject_cast<Progress*>(receiver)))
            QTimer::singleShot(0, receiver, [this, receiver] { Visit(static_cast<QWidget*>(receiver)); });
        return false;
    }

    int steps = 0;
    QStringList story;  // of the steps since it was emptied

private:
    int Below(qsizetype count) { return random_.bounded(int(count)); }
    bool OneIn(int count) { return Below(count) == 0; }
    template <class List>
    auto AnyOf(const List& list) {
        return list[Below(std::ssize(list))];
    }
    QPoint Inside(const QWidget& surface) { return {Below(surface.width()), Below(surface.height())}; }

    void Say(const QString& what) {
        story += what;
        if (qEnvironmentVariableIsSet("RANDOM_USER_TRACE")) qInfo("%d %s", steps, qUtf8Printable(what));
    }

    /// The desktop's own dialogs, as that for printing, are only closed.
    void Visit(const QPointer<QWidget>& form) {
        const bool own = qobject_cast<Dialog*>(form) || qobject_cast<QMenu*>(form);
        const int patience = own ? 4 + int(form->findChildren<QWidget*>().size()) / 3 : 0;
        for (int step = 0; step < patience && form && &InFront() == form; ++step) Step();
        auto* ok = form && form->isVisible() ? form->findChild<PushButton*>("btnOK") : nullptr;
        if (ok && ok->isVisible() && !OneIn(3)) Use(*ok);
        if (form && form->isVisible()) form->close();
    }

    void Answer(const QMessageBox& box) {
        const auto button = box.standardButton(AnyOf(box.buttons()));
        Say("asked: " + box.text() + " " + box.button(button)->text());
        boxes_.Answers = {button};
    }

    void Answer(const QFileDialog& dialog) {
        boxes_.Files.clear();
        const QString filter =
            dialog.selectedNameFilter().section('(', 1).chopped(dialog.selectedNameFilter().contains('('));
        QStringList files;
        if (dialog.fileMode() == QFileDialog::Directory) {
            files = {ProgramTest::File(""), QDir::homePath()};
        } else if (dialog.acceptMode() == QFileDialog::AcceptSave) {
            files = {OneIn(6) ? QString("/proc/unwritable") : ProgramTest::File("saved " + QString::number(steps))};
        } else {
            const QStringList patterns = OneIn(8) ? QStringList("*") : filter.split(' ');
            for (QDirIterator all(ProgramTest::File(""), patterns, QDir::Files, QDirIterator::Subdirectories);
                 all.hasNext();)
                files += all.next();
            files.sort();
        }
        if (!files.isEmpty() && !OneIn(6)) boxes_.Files = {AnyOf(files)};
        Say("file: " + dialog.windowTitle() + " " + boxes_.Files.value(0));
    }

    void LetTimePass() {
        const int milliseconds = OneIn(5) ? 1500 : 90;
        Say("wait " + QString::number(milliseconds));
        ProgramTest::Pass(milliseconds);
    }

    void PlayMidiKeyboard() {
        const auto root = uint8_t(36 + Below(48));
        Say("MIDI keys from " + QString::number(root));
        for (const int velocity : {90, 0}) {
            for (const int interval : {0, 4, 7})
                Receive({MidiStatus::NoteOn, uint8_t(root + interval), uint8_t(velocity)});
            ProgramTest::Pass(60);
        }
    }

    void PressAKey() {
        constexpr Qt::Key named[] = {Qt::Key_Up,       Qt::Key_Down,   Qt::Key_Left,   Qt::Key_Right,
                                     Qt::Key_PageDown, Qt::Key_Return, Qt::Key_Delete, Qt::Key_Insert,
                                     Qt::Key_D,        Qt::Key_I,      Qt::Key_Tab,    Qt::Key_End};
        QWidget* focus = QApplication::focusWidget();
        if (focus && focus->window() == &InFront() && !InFolderBrowser(*focus) && OneIn(2)) {
            const Qt::Key key = AnyOf(named);
            Say("key " + QKeySequence(key).toString() + " in " + focus->objectName());
            return QTest::keyClick(focus, key);
        }
        constexpr int functionKeys[] = {122, 120, 99, 118, 96, 97, 114, 117};
        const int position = OneIn(8) ? AnyOf(functionKeys) : Below(52);
        Say("key at " + QString::number(position));
        KeyDown(position);
        if (OneIn(3)) Step();
        KeyUp(position);
    }

    void UseMenuBar() {
        MenuBar1& menus = App::Instance().Menus;
        menus.EnableItems();
        QStringList items = menus.ItemNames();
        const bool window = OneIn(4);
        items.removeIf([&](const QString& item) {
            const QAction& action = *menus.Item(item);
            const bool leaves = item == "FileQuit" || item.startsWith("Help");
            return leaves || !action.isVisible() || !action.isEnabled() || item.startsWith("Window") != window;
        });
        const QString item = AnyOf(items);
        Say("menu " + item);
        RunMenuItem(item);
    }

    void UseMenu(QMenu& menu) {
        const QAction* item = menu.actions().isEmpty() ? nullptr : AnyOf(menu.actions());
        if (!item || !item->isEnabled() || item->isSeparator() || item->menu()) return (void)menu.close();
        Say("item " + item->text());
        ChooseItem(item->text());
    }

    void CloseOrResize(QWidget& window) {
        if (windowsOpenCount > 1 && OneIn(2)) {
            Say("close " + window.windowTitle());
            window.close();
            return WindowOrder::Show(WindowOrder::Front());  // as a window manager would
        }
        const QSize size(100 + Below(1200), 100 + Below(800));
        Say(QString("resize to %1 x %2").arg(size.width()).arg(size.height()));
        window.resize(size);
    }

    /// Also beneath a dialog, as when the desktop's session ends.
    void QuitAndStay() {
        Say("quit");
        const qsizetype start = story.size();
        const QPointer<QWidget> form = &InFront();  // the editor of a style's track closes
        StubbornWindow last;
        QEvent quit(QEvent::Quit);
        QCoreApplication::sendEvent(qApp, &quit);
        last.hide();
        if (form) form->activateWindow();
        EXPECT_FALSE(bClosing) << "nothing would be asked any more";
        if (last.hasRefused) ExpectAllOffered(story.sliced(start).join('\n'));
    }

    /// It stays in the folder that it is shown, as the folder browsers do.
    void UsePhone() {
        const bool beneathDialog = QApplication::activeModalWidget();
        const int32_t window = CurrentWindow;
        if (!Ghost::IsConnected()) phone_ = std::make_unique<Phone>();
        for (const QString& message : phone_->Heard()) {
            if (message == "cl0000") phoneRows_.clear();
            if (message.startsWith("al0000")) phoneRows_ += message;
        }
        const int row = Below(phoneRows_.size() + 1), button = Below(ProductCode == EditionCode::Tavrolo ? 56 : 8);
        const bool touchesRow = QFileInfo(phoneRows_.value(row)).suffix().size() == 3 && OneIn(2);
        Say(touchesRow ? "phone row " + phoneRows_[row] : "phone button " + QString::number(button));
        phone_->Say(touchesRow ? QString::asprintf("li%02d\n", row).toUtf8()
                               : QString::asprintf("bt%02d\nup%02d\n", button, button).toUtf8());
        EXPECT_TRUE(!beneathDialog || CurrentWindow == window) << "the dialog has lost what it works on";
    }

    static bool Takes(const QWidget* control) {
        const bool works = qobject_cast<const QAbstractButton*>(control) || qobject_cast<const QComboBox*>(control) ||
                           qobject_cast<const QLineEdit*>(control) ||
                           qobject_cast<const QAbstractScrollArea*>(control) ||
                           qobject_cast<const QAbstractSlider*>(control) || qobject_cast<const QTabBar*>(control) ||
                           qobject_cast<const SpinWheel*>(control) || qobject_cast<const Canvas*>(control);
        const bool opensAPort = control->objectName().startsWith("chkRemote");
        return works && !opensAPort && control->isVisible() && control->isEnabled() && !control->size().isEmpty();
    }

    void UseAControl(QWidget& form) {
        QList<QWidget*> controls;
        for (QWidget* control : form.findChildren<QWidget*>()) {
            if (!Takes(control) || control->window() != &form) continue;
            const bool isSurface = qobject_cast<Canvas*>(control);
            controls += QList<QWidget*>(isSurface ? 6 : control->objectName() == "btnPlay" ? 3 : 1, control);
        }
        if (!controls.isEmpty()) Use(*AnyOf(controls));
    }

    void Use(QWidget& control) {
        Say(control.window()->windowTitle() + ": " + control.metaObject()->className() + " " + control.objectName());
        if (auto* button = qobject_cast<QAbstractButton*>(&control)) return button->click();
        if (auto* slider = qobject_cast<QAbstractSlider*>(&control))
            return slider->setValue(slider->minimum() + Below(slider->maximum() - slider->minimum() + 1));
        if (auto* field = qobject_cast<QLineEdit*>(&control)) return TypeInto(*field);
        if (auto* popUp = qobject_cast<QComboBox*>(&control)) return ChooseFrom(*popUp);
        if (auto* list = qobject_cast<QListWidget*>(&control)) return ChooseFrom(*list);
        if (auto* lines = qobject_cast<CTextField*>(&control)) return TypeInto(*lines);
        auto* area = qobject_cast<QAbstractScrollArea*>(&control);
        UseMouse(area ? area->viewport() : &control);
    }

    void TypeInto(QLineEdit& field) {
        const QString text = AnyOf(texts).section('\r', 0, 0);
        Say("type " + text);
        Click(field, field.rect().center());
        QKeyEvent typing(QEvent::KeyPress, text.isEmpty() ? Qt::Key_Delete : Qt::Key_unknown, Qt::NoModifier, text);
        QCoreApplication::sendEvent(&field, &typing);
        if (!OneIn(3)) QTest::keyClick(&field, Qt::Key_Return);
    }

    void TypeInto(CTextField& lines) {
        lines.Select(Below(lines.Text().size() + 1), Below(12));
        if (!lines.isReadOnly() && OneIn(2)) lines.insertPlainText(AnyOf(texts));
    }

    void ChooseFrom(QComboBox& popUp) {
        if (popUp.count() == 0) return;
        const int row = Below(popUp.count());
        Say("row " + popUp.itemText(row));
        popUp.setCurrentIndex(row);
        emit popUp.activated(row);
    }

    static const FolderBrowser* InFolderBrowser(const QWidget& control) {
        return dynamic_cast<const FolderBrowser*>(control.parentWidget());
    }

    /// Folder browsers stay in the user's folder: a song from elsewhere might be saved there.
    void ChooseFrom(QListWidget& list) {
        if (list.count() == 0) return;
        const int row = Below(list.count());
        const FolderBrowser* browser = InFolderBrowser(list);
        if (browser && !browser->Rows().at(size_t(row)).path.startsWith(ProgramTest::File(""))) return;
        Say("row " + list.item(row)->text());
        list.scrollToItem(list.item(row));
        const QRect place = list.visualItemRect(list.item(row)) & list.viewport()->rect();
        if (place.isEmpty()) return;
        const QPointer<QWidget> rows = list.viewport();
        const bool isFolder = browser && browser->Rows().at(size_t(row)).kind != FolderRow::Kind::File;
        Click(*rows, place.center());
        if (rows && !isFolder && OneIn(2)) ClickAgain(rows, place.center());
    }

    static void ClickAgain(const QPointer<QWidget>& surface, QPoint point) {
        QTest::mouseDClick(surface.data(), Qt::LeftButton, {}, point);
        if (surface) QTest::mouseRelease(surface.data(), Qt::LeftButton, {}, point);
    }

    void UseMouse(const QPointer<QWidget>& surface) {
        const QPoint from = Inside(*surface), to = OneIn(2) ? from : Inside(*surface) * 1.1;
        const int gesture = Below(8);
        Say(QString("gesture %1 from %2, %3 to %4, %5")
                .arg(gesture)
                .arg(from.x())
                .arg(from.y())
                .arg(to.x())
                .arg(to.y()));
        MoveMouse(*surface, from);
        if (gesture == 0) {
            QWheelEvent wheel(from, surface->mapToGlobal(from), {}, {0, OneIn(2) ? 120 : -120}, Qt::NoButton,
                              Qt::NoModifier, Qt::NoScrollPhase, false);
            QCoreApplication::sendEvent(surface, &wheel);
            return;
        }
        const Qt::MouseButton button = gesture == 1 ? Qt::RightButton : Qt::LeftButton;
        QTest::mousePress(surface.data(), button, {}, from);
        if (surface && button == Qt::RightButton) {
            QContextMenuEvent menu(QContextMenuEvent::Mouse, from, surface->mapToGlobal(from));
            QCoreApplication::sendEvent(surface, &menu);
        }
        if (surface && to != from) MoveMouse(*surface, to, button);
        if (gesture == 2) PressAKey();
        if (surface) QTest::mouseRelease(surface.data(), button, {}, to);
        if (surface && surface->isVisible() && gesture == 3) ClickAgain(surface, to);
    }

    QRandomGenerator random_;
    Messages& boxes_;
    std::unique_ptr<Phone> phone_;
    QStringList phoneRows_;
};

struct Anybody : ProgramTest, testing::WithParamInterface<int32_t> {
    Anybody() : ProgramTest(GetParam(), UserFolder::Delivered) {}

    static int32_t SlotOnShow() {
        if (bEditStyleTrack) return SequenceSlot::StyleTrack;
        if (bEditLoops) return SequenceSlot::Loops;
        return bCrvPlaying ? SequenceSlot::SongPlayer : SequenceSlot::Song;
    }

    static void StepAndKeepWork(RandomUser& user) {
        const std::vector<Work> before = AllWork();
        user.story.clear();
        user.Step();
        RunEventLoop();
        const QString story = user.story.join('\n');
        ExpectNothingLost(before, AllWork(), story);
        EXPECT_EQ(CurrentSeqId, SlotOnShow()) << "Save would write another song, after\n" << story.toStdString();
    }

    static void StopEverything() {
        StopPlayingAndWait();
        Pass(600);  // play buttons ignore a click right after a stop
        MainWindow::ForEach("StopEverything", [](MainWindow& window) {
            auto* play = window.findChild<PushButton*>("btnPlay");
            if (play && play->Caption() == "Stop") play->click();
            if (window.Id() == WindowId::SongPlayer)
                Control<PushButton>("btnSilence", window).click();  // it holds chords
        });
        Pass(900);
    }

    static QString Log() {
        QFile log(File("log.txt"));
        return log.open(QIODevice::ReadOnly) ? QString(log.readAll()) : QString();
    }
};

}  // namespace

TEST_P(Anybody, BreaksNothingAndLosesNothing) {
    constexpr int32_t firstWindows[] = {WindowId::Live, WindowId::Mirandol, WindowId::Karaoke, WindowId::SongPlayer};
    Open(firstWindows[GetParam() - EditionCode::Tavrolo]);
    bStyleList = ProductCode == EditionCode::Tavrolo;
    RandomUser user(quint32(FromEnvironment("RANDOM_USER_SEED", 1)), Boxes);
    Sounding sounding;
    for (int round = 1; !HasFailure() && user.steps < FromEnvironment("RANDOM_USER_STEPS", 300); ++round) {
        StepAndKeepWork(user);
        sounding.Listen();
        Boxes.Take();
        if (round % 25 != 0) continue;
        StopEverything();
        sounding.Listen();
        EXPECT_EQ(sounding.Take(), Sounding().Take()) << "notes hang at step " << user.steps;
    }
    for (const QString& line : Log().split('\n'))
        for (const char* failure : {"error in", "Invalid eventId", "did not stop"})
            EXPECT_FALSE(line.contains(failure)) << line.toStdString();
}

INSTANTIATE_TEST_SUITE_P(Editions, Anybody,
                         testing::Values(EditionCode::Tavrolo, EditionCode::Mirandol, EditionCode::Lumirel,
                                         EditionCode::Corvane));
