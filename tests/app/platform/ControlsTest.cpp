#include <gtest/gtest.h>

#include <QSignalSpy>
#include <QTest>
#include <QTimer>

#include "ProgramTest.h"
#include "platform/Controls.h"
#include "platform/Dialog.h"
#include "platform/EventListField.h"
#include "platform/Messages.h"
#include "platform/Mouse.h"
#include "platform/Progress.h"
#include "platform/SpinWheel.h"
#include "platform/WindowOrder.h"

namespace {

/// A shown window with what the test puts on it.
struct Desk : OrderedWindow {
    template <class Control, class... Arguments>
    Control* Add(QRect place, Arguments... arguments) {
        auto* control = new Control(arguments..., centralWidget());
        control->setGeometry(place);
        return control;
    }
    void Open() {
        SetFormSize({400, 300});
        show();
        activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(this));
        EXPECT_TRUE(centralWidget()->hasFocus()) << "keys play, and go to no control";
    }
};

}  // namespace

TEST(Controls, ReportAllButQuietChanges) {
    CCheckBox box("Loop");
    RadioButtonZeph button("Notes");
    PopUpMenuZeph menu;
    CListBox list;
    CScrollBar bar(Qt::Horizontal);
    CTextField text;
    const struct {
        QWidget& control;
        const char* changed;
        std::function<void()> changeQuietly;
        std::function<void()> change;
    } cases[] = {
        {box, SIGNAL(Changed(bool)), [&] { box.SetValueNoAction(true); }, [&] { box.click(); }},
        {button, SIGNAL(Changed()), [&] { button.SetValueWithoutAction(true); },
         [&] {
             button.setAutoExclusive(false);
             button.setChecked(false);  // the button that is turned off reports nothing
             button.click();
         }},
        {menu, SIGNAL(Changed(int)),
         [&] {
             const auto quiet = menu.Quiet();
             menu.addItems({"Channel 1", "Channel 2"});
             menu.SetIndexWithoutAction(1);
             menu.setCurrentIndex(-1);  // a quiet change inside another one doesn't end it
         },
         [&] { menu.setCurrentIndex(0); }},
        {list, SIGNAL(Changed(int)),
         [&] {
             list.AddRowNoAction("Waltz");
             list.InsertRowNoAction(0, "Polka");
             list.SetListIndexNoAction(1);
             list.DeleteAllRowsNoAction();
             list.AddRowNoAction("March");
         },
         [&] { list.setCurrentRow(0); }},
        {bar, SIGNAL(Changed(int)), [&] { bar.SetRangeWithoutAction(7, 99); }, [&] { bar.setValue(1); }},
        {text, SIGNAL(Changed()), [&] { text.SetTextNoAction("C\rG7"); }, [&] { text.Replace(0, 1, "Am"); }},
    };
    for (const auto& [control, changed, changeQuietly, change] : cases) {
        QSignalSpy changes(&control, changed);
        changeQuietly();
        EXPECT_EQ(changes.size(), 0) << control.metaObject()->className();
        change();
        EXPECT_EQ(changes.size(), 1) << control.metaObject()->className();
    }
    EXPECT_EQ(bar.PrevValue, 7) << "what the bar shows, not what was asked for";
    EXPECT_EQ(text.Text(), "Am\rG7");
}

TEST(Controls, ReportARowThatIsNotThereAndShowNone) {
    CListBox list;
    list.AddRowNoAction("Waltz", "Waltz.sty");
    list.SetListIndexNoAction(0);
    EXPECT_EQ(list.ListIndex(), 0);
    EXPECT_EQ(list.RowData(0), "Waltz.sty");
    EXPECT_EQ(FailuresIn([&] { list.SetListIndexNoAction(1); }), "SetListIndexNoAction");
    EXPECT_EQ(list.ListIndex(), -1);

    QSignalSpy changes(&list, &CListBox::Changed);
    list.setCurrentRow(0);
    EXPECT_EQ(changes.size(), 1);
}

TEST(Lists, TakeADoubleClickForNothingElse) {
    Desk desk;
    auto* list = desk.Add<CListBox>({10, 10, 100, 100});
    for (const char* row : {"Waltz", "Polka", "March"}) list->AddRowNoAction(row);
    desk.Open();
    // The first click opens a folder: the list is filled anew under the pointer.
    QObject::connect(list, &CListBox::Changed, list, [list] {
        list->DeleteAllRowsNoAction();
        list->AddRowNoAction("Up");
        list->AddRowNoAction("Foxtrot");
    });
    QSignalSpy changes(list, &CListBox::Changed);
    QSignalSpy doubleClicks(list, &CListBox::DoubleClicked);
    const QPoint second = list->visualItemRect(list->item(1)).center();
    QTest::mouseClick(list->viewport(), Qt::LeftButton, {}, second);
    QTest::mouseDClick(list->viewport(), Qt::LeftButton, {}, second);
    EXPECT_EQ(changes.size(), 1);
    EXPECT_EQ(doubleClicks.size(), 1);
    EXPECT_EQ(list->ListIndex(), -1);
}

TEST(NumberFields, EndAnEditOnce) {
    Desk desk;
    auto* tempo = desk.Add<NumberField>({10, 10, 50, 22});
    auto* bar = desk.Add<NumberField>({10, 40, 50, 22});
    desk.Open();
    tempo->ShowValue("120");
    QSignalSpy left(tempo, &NumberField::Left);

    QTest::mouseClick(tempo, Qt::LeftButton);
    QTest::keyClicks(tempo, "90");
    tempo->ShowValue("121");
    EXPECT_EQ(tempo->text(), "90") << "the click selects all, and a refresh leaves the edit alone";
    QTest::keyClick(tempo, Qt::Key_Return);
    EXPECT_EQ(left, (QList<QVariantList>{{true}}));
    EXPECT_TRUE(desk.centralWidget()->hasFocus());

    QTest::mouseClick(tempo, Qt::LeftButton);
    QTest::mouseClick(bar, Qt::LeftButton);
    EXPECT_EQ(left, (QList<QVariantList>{{true}, {false}}));

    bar->hide();  // which by itself would leave its edit open
    NumberField::EndEdit();
    QTest::mouseClick(tempo, Qt::LeftButton);
    QTest::keyClicks(tempo, "80");
    QTest::mouseClick(desk.centralWidget(), Qt::LeftButton, {}, {300, 200});
    EXPECT_EQ(left.size(), 3);
}

TEST(NumberFields, StepWithinTheirBounds) {
    const struct {
        const char* text;
        int delta;
        const char* tempo;  // 10 to 1000
        const char* bar;
    } cases[] = {
        {"999", 1, "1000", "1000"}, {"1000", 1, "1000", "1001"}, {"10", -1, "10", "9"}, {"12.5", 1, "13.5", "13.5"},
        {"12abc", 1, "13", "13"},   {"", 1, "10", "1"},          {"", -1, "10", ""},    {"1", -1, "10", ""},
    };
    NumberField tempo;
    tempo.SetBounds(10, 1000);
    NumberField bar;
    bar.SetBarBounds();
    for (const auto& step : cases) {
        tempo.setText(step.text);
        tempo.Step(step.delta);
        EXPECT_EQ(tempo.text(), step.tempo) << step.text;
        bar.setText(step.text);
        bar.Step(step.delta);
        EXPECT_EQ(bar.text(), step.bar) << step.text;
    }
}

TEST(SpinWheels, StepTheFieldThatIsEditedWhilePressed) {
    Desk desk;
    auto* field = desk.Add<NumberField>({10, 10, 50, 22});
    auto* wheel = new SpinWheel(desk.centralWidget());
    wheel->Serve(field);
    desk.Open();
    field->ShowValue("5");
    EXPECT_TRUE(wheel->isHidden());
    QTest::mouseClick(field, Qt::LeftButton);
    EXPECT_EQ(wheel->pos(), QPoint(60, 11));

    QTest::mouseClick(wheel, Qt::LeftButton, {}, {5, 10});
    EXPECT_EQ(field->text(), "6") << "the middle row belongs to the upper arrow";
    QTest::mouseClick(wheel, Qt::LeftButton, {}, {5, 11});
    EXPECT_EQ(field->text(), "5");
    EXPECT_TRUE(field->hasFocus());

    QTest::mousePress(wheel, Qt::LeftButton, {}, {5, 5});
    EXPECT_TRUE(QTest::qWaitFor([&] { return field->Number() > 8; }));
    NumberField::EndEdit();
    EXPECT_TRUE(wheel->isHidden());
    const QString last = field->text();
    QTest::qWait(50);
    EXPECT_EQ(field->text(), last) << "a hidden wheel stands still";
}

TEST(EventListField, SelectsThePartThatIsClicked) {
    const struct {
        int column;
        const char* text;
        int caret;
        int range;
        const char* selected;
    } cases[] = {
        {0, "12:03:0240", 0, 1, "12"},   {0, "12:03:0240", 3, 1, "12"},     {0, "12:03:0240", 6, 2, "03"},
        {0, "12:03:0240", 7, 3, "0240"}, {5, "2:0120", 2, 1, "2"},          {5, "2:0120", 3, 2, "0120"},
        {0, "17", 1, 1, "17"},           {3, "7-volume", 2, 0, "7-volume"},
    };
    CEventListField field;
    field.resize(200, 22);
    for (const auto& click : cases) {
        field.CursorColumn = click.column;
        field.setText(click.text);
        const int x = 4 + field.fontMetrics().horizontalAdvance(QString(click.text).left(click.caret));
        QTest::mouseClick(&field, Qt::LeftButton, {}, {x, 11});
        EXPECT_EQ(field.SelectedRange, click.range) << click.text << " at " << click.caret;
        EXPECT_EQ(field.selectedText(), click.selected) << click.text << " at " << click.caret;
    }
}

TEST(TextFields, CountWrappedLines) {
    Desk desk;
    auto* text = desk.Add<CTextField>({10, 10, 100, 60});
    desk.Open();
    text->SetText("a few words that need several lines\r\nC\rG7\n1\n2\n3\n4\n5\n6");
    EXPECT_EQ(text->Text(), "a few words that need several lines\rC\rG7\r1\r2\r3\r4\r5\r6");
    text->SetScrollPosition(text->LineOf(36));
    EXPECT_EQ(text->cursorForPosition({5, 5}).position(), 36);
    text->Select(49, 999);
    EXPECT_EQ(text->textCursor().selectedText(), QString("5") + QChar::ParagraphSeparator + "6");
}

TEST(Questions, DoNothingOnEscape) {
    const auto escape = [] {
        QTimer::singleShot(0, [] { QTest::keyClick(QApplication::activeModalWidget(), Qt::Key_Escape); });
    };
    escape();
    EXPECT_FALSE(Ask("Replace it?"));
    for (const bool cancelButton : {true, false}) {
        escape();
        EXPECT_EQ(AskOrCancel("Save it?", "Changed", cancelButton), Answer::Cancel);
    }
}

TEST(Dialogs, EndOnlyByTheirButtons) {
    Dialog dialog("Humanize", {200, 100});
    auto* ok = new PushButton("OK", &dialog);
    QObject::connect(ok, &QPushButton::clicked, &dialog, &QDialog::accept);
    dialog.open();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
    EXPECT_TRUE(ok->hasFocus()) << "Tab reaches the buttons of a dialog";
    for (const auto key : {Qt::Key_Return, Qt::Key_Enter, Qt::Key_Escape}) {
        QTest::keyClick(&dialog, key);
        EXPECT_TRUE(dialog.isVisible());
    }
    ok->click();
    EXPECT_EQ(dialog.result(), QDialog::Accepted);
}

TEST(LongWork, ShowsItsProgressAndCanBeCancelled) {
    {
        Progress progress;
        EXPECT_TRUE(progress.Show(3, 10));
        EXPECT_EQ(progress.findChild<QProgressBar*>()->value(), 30);
        auto* cancel = progress.findChild<PushButton*>();
        QTest::mouseMove(cancel);
        cancel->click();
        EXPECT_TRUE(progress.isVisible());
        EXPECT_FALSE(progress.Show(4, 10));
    }
    {
        Progress progress;
        EXPECT_TRUE(progress.close()) << "or a quit would be refused";
        EXPECT_FALSE(progress.Show(1, 10));
    }
    EXPECT_EQ(QApplication::overrideCursor(), nullptr);
}

TEST(Mouse, DragsOnlyWithTheLeftButtonAndNotByTrembling) {
    const auto at = [](QEvent::Type type, int x, Qt::MouseButton button) {
        return QMouseEvent(type, QPointF(x, 0), QPointF(x, 0), button, button, Qt::NoModifier);
    };
    const int far = QApplication::startDragDistance();
    for (const auto button : {Qt::LeftButton, Qt::RightButton}) {
        MousePress press;
        EXPECT_TRUE(press.Begin(at(QEvent::MouseButtonPress, 0, button)));
        EXPECT_FALSE(press.Begin(at(QEvent::MouseButtonPress, 0, Qt::MiddleButton)));
        EXPECT_FALSE(press.End(at(QEvent::MouseButtonRelease, 0, Qt::MiddleButton)));
        EXPECT_FALSE(press.Drags(at(QEvent::MouseMove, far - 1, Qt::NoButton)));
        EXPECT_EQ(press.Drags(at(QEvent::MouseMove, far, Qt::NoButton)), button == Qt::LeftButton);
        EXPECT_EQ(press.Drags(at(QEvent::MouseMove, 0, Qt::NoButton)), button == Qt::LeftButton) << "and back again";
        EXPECT_TRUE(press.End(at(QEvent::MouseButtonRelease, 0, button)));
        EXPECT_FALSE(press.End());
    }
}

TEST(Mouse, MakesStepsOfTheSmallTurnsOfATouchpad) {
    WheelSteps wheel;
    QList<int> steps;
    for (const int turn : {50, 50, 50, 0, 360, 10, -60, -80}) {
        QWheelEvent event({}, {}, {}, {0, turn}, Qt::NoButton, Qt::NoModifier, Qt::NoScrollPhase, false);
        steps += wheel.Take(event);
        EXPECT_TRUE(event.isAccepted());
    }
    EXPECT_EQ(steps, (QList<int>{0, 0, 1, 0, 1, 0, 0, -1}));
}
