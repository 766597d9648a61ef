#include "common/controls/dialogs/dialog_base.h"
#include "tests/support/keys_and_clicks.h"

#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>
#include <QSignalSpy>
#include <QVBoxLayout>
#include <gtest/gtest.h>

namespace
{

class Form : public CQDVDialog
{
public:
    explicit Form(Txt ok = Txt::OK)
    {
        QVBoxLayout *column = columnWithMargins(this);
        column->addLayout(m_fields);
        column->addWidget(m_other);
        column->addWidget(addButtons(ok));
    }

    /// Above those that are there.
    void add(int fields)
    {
        for (int i = 0; i < fields; ++i)
            m_fields->insertWidget(0, new QLineEdit);
    }
    QWidget *firstField() const { return m_fields->itemAt(0)->widget(); }
    QWidget *lastField() const { return m_fields->itemAt(m_fields->count() - 1)->widget(); }
    QPushButton *other() const { return m_other; }

private:
    QVBoxLayout *m_fields = new QVBoxLayout;
    QPushButton *m_other = new QPushButton("other");
};

} // namespace

TEST(Dialogs, TheButtonsStayOnTheScreenWhateverStandsAboveThem)
{
    const auto isInSight = [](const QWidget *widget) {
        return widget->visibleRegion().boundingRect() == widget->rect();
    };
    for (const int fieldsAtFirst : {2, 60}) {
        SCOPED_TRACE(fieldsAtFirst);
        Form form;
        form.add(fieldsAtFirst);
        form.show();
        QApplication::setActiveWindow(&form);
        form.lastField()->setFocus();
        form.add(60 - fieldsAtFirst);
        for (int turn = 0; turn < 10; ++turn) // one layout asks for the next
            QCoreApplication::sendPostedEvents();
        const QRect screen = form.screen()->availableGeometry();
        if (fieldsAtFirst < 60) // a window manager may place it as if it had not grown
            form.move(screen.center());
        EXPECT_TRUE(screen.contains(form.frameGeometry()));
        EXPECT_TRUE(isInSight(form.findChild<QPushButton *>("ok")));
        EXPECT_FALSE(isInSight(form.firstField()));
        EXPECT_TRUE(isInSight(form.lastField()));

        form.other()->setMinimumHeight(2 * screen.height());
        for (int turn = 0; turn < 10; ++turn)
            QCoreApplication::sendPostedEvents();
        form.firstField()->setFocus();
        form.other()->setFocus();
        const auto topInSight = [&] { return form.other()->visibleRegion().boundingRect().top(); };
        EXPECT_EQ(topInSight(), 0);
        form.findChild<QPushButton *>("ok")->setFocus();
        form.findChild<QScrollArea *>()->verticalScrollBar()->triggerAction(QScrollBar::SliderToMaximum);
        const int before = topInSight();
        form.other()->setFocus();
        EXPECT_EQ(topInSight(), before) << "stays under the mouse";
    }
}

TEST(Dialogs, TheContentRestsUnderThePressOfAMouse)
{
    constexpr int cut = 30;
    const auto letTheLayoutSettle = [] {
        for (int turn = 0; turn < 10; ++turn)
            QCoreApplication::sendPostedEvents();
    };
    Form form;
    form.add(60);
    form.show();
    QApplication::setActiveWindow(&form);
    letTheLayoutSettle();
    form.lastField()->setFocus();
    auto *bar = form.findChild<QScrollArea *>()->verticalScrollBar();
    bar->setValue(cut);
    QWidget *field = form.firstField();
    const QPoint itsEnd = field->mapTo(&form, field->rect().bottomLeft() + QPoint(20, -2));
    QTest::mousePress(form.windowHandle(), Qt::LeftButton, {}, itsEnd);
    EXPECT_TRUE(field->hasFocus());
    EXPECT_EQ(bar->value(), cut);
    QTest::mouseRelease(form.windowHandle(), Qt::LeftButton, {}, itsEnd);
    form.other()->setMinimumHeight(200); // what a press changes may give the content another height
    letTheLayoutSettle();
    EXPECT_EQ(bar->value(), cut) << "a second press would meet something else";
    form.lastField()->setFocus();
    field->setFocus();
    EXPECT_LT(bar->value(), cut) << "with the keys a field is shown whole";
}

TEST(Dialogs, ReturnPressesTheButtonWithTheFocusAndNoOther)
{
    for (const Txt ok : {Txt::OK, Txt{}}) {
        Form form(ok);
        form.add(1);
        form.other()->setFocus();
        form.show();
        QApplication::setActiveWindow(&form);
        EXPECT_TRUE(form.other()->hasFocus());
        const QSignalSpy pressed(form.other(), &QPushButton::clicked);
        QTest::keyClick(form.other(), Qt::Key_Return);
        EXPECT_EQ(pressed.size(), 1);
        EXPECT_TRUE(form.isVisible());
        form.lastField()->setFocus();
        QTest::keyClick(form.lastField(), Qt::Key_Return);
        EXPECT_EQ(pressed.size(), 1);
        EXPECT_EQ(form.isVisible(), ok == Txt{}) << "only a default button is pressed from a field";
    }
}

TEST(Dialogs, NothingIsCutWhileTheScreenHasRoom)
{
    Form form;
    for (int i = 0; i < 3; ++i)
        static_cast<QVBoxLayout *>(form.layout())->insertWidget(0, new QPlainTextEdit);
    form.show();
    EXPECT_EQ(form.size(), form.sizeHint());
}
