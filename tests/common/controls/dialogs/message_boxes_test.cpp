#include "common/controls/dialogs/message_boxes.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/modal_box.h"

#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QTabWidget>
#include <QVBoxLayout>
#include <gtest/gtest.h>

namespace
{

TEST(MsgDlg, AnswersWithTheButtonThatClosedIt)
{
    const struct {
        Buttons buttons;
        QStringList shown;
        bool canBeCancelled;
    } cases[] = {
        {Buttons::Ok, {"ok"}, true},
        {Buttons::OkCancel, {"ok", "cancel"}, true},
        {Buttons::YesNoCancel, {"yes", "no", "cancel"}, true},
        {Buttons::YesNo, {"yes", "no"}, false},
    };
    const std::map<QString, BoxResult> results{
        {"ok", BoxResult::Ok}, {"cancel", BoxResult::Cancel}, {"yes", BoxResult::Yes}, {"no", BoxResult::No}};
    for (const auto &[buttons, shown, canBeCancelled] : cases) {
        for (const auto &[name, result] : results) {
            if (!shown.contains(name))
                continue;
            pressInNextBox(name);
            EXPECT_EQ(MsgDlg().DoModal(Txt::Warning, Txt::NoDataAvailable, buttons), result);
        }
        for (const bool byKey : {true, false}) {
            onNextBox([&, &names = shown](QDialog &box) {
                for (auto *button : box.findChildren<QPushButton *>())
                    EXPECT_EQ(button->isVisible(), names.contains(button->objectName()));
                byKey ? QTest::keyClick(&box, Qt::Key_Escape) : void(box.close());
                if (box.isVisible())
                    box.findChild<QPushButton *>("no")->click();
            });
            EXPECT_EQ(MsgDlg().DoModal(Txt::Warning, Txt::NoDataAvailable, buttons),
                      canBeCancelled ? BoxResult::Cancel : BoxResult::No);
        }
    }
}

TEST(MsgDlg, ReturnAgreesUnlessThatTakesSomethingAway)
{
    const struct {
        Buttons buttons;
        BoxResult agreement, refusal;
    } cases[] = {{Buttons::OkCancel, BoxResult::Ok, BoxResult::Cancel},
                 {Buttons::YesNo, BoxResult::Yes, BoxResult::No},
                 {Buttons::YesNoCancel, BoxResult::Yes, BoxResult::No}};
    for (const auto &[buttons, agreement, refusal] : cases)
        for (const bool prefersCancel : {false, true}) {
            MsgDlg question;
            if (prefersCancel)
                question.preferCancel();
            onNextBox([](QDialog &box) { QTest::keyClick(&box, Qt::Key_Return); });
            EXPECT_EQ(question.DoModal(Txt::Warning, Txt::NoDataAvailable, buttons),
                      prefersCancel ? refusal : agreement);
        }
}

TEST(MsgDlg, ShowsWhatBelongsToItsTitleAndNothingOfTheCallBefore)
{
    MsgDlg box;
    const auto visible = [&](const char *name) { return box.findChild<QLabel *>(name)->isVisible(); };
    pressInNextBox("ok");
    box.DoModal(Txt::Information, "a", "b", "c");

    const struct {
        Txt title;
        bool picture, top;
    } cases[] = {
        {Txt::Successful, true, false}, {Txt::Information, false, true}, {Txt::Version, true, false}};
    for (const auto &expected : cases) {
        onNextBox([&](QDialog &) {
            EXPECT_EQ(visible("picture"), expected.picture);
            EXPECT_EQ(visible("top"), expected.top);
            EXPECT_TRUE(visible("line1"));
            EXPECT_FALSE(visible("line2") || visible("line3"));
            box.accept();
        });
        box.DoModal(expected.title, Txt::NoDataAvailable);
    }
}

TEST(MsgDlg, WrapsALongTextWithoutBlanks)
{
    onNextBox([](QDialog &box) {
        EXPECT_LT(box.width(), 700);
        box.accept();
    });
    MsgDlg().DoModal(Txt::Warning, QString(300, 'W'), {}, {});
}

TEST(CDlgConfirmation, OffersTwoChoicesInPlaceOfOk)
{
    CDlgConfirmation box;
    box.SetButton_YESNO_ID(Txt::Import, Txt::Export);
    box.SetStrings({"<b>6</b>", "14"});
    onNextBox([](QDialog &shown) {
        EXPECT_EQ(shown.findChild<QPushButton *>("ok"), nullptr);
        EXPECT_EQ(shown.findChild<QPushButton *>("no")->text(), text(Txt::Export));
        EXPECT_TRUE(shown.findChild<QPushButton *>("cancel")->isDefault());
        EXPECT_EQ(shown.findChild<QLabel *>("row0")->textFormat(), Qt::PlainText);
        shown.findChild<QPushButton *>("no")->click();
    });
    EXPECT_EQ(box.DoModal(), BoxResult::No);

    onNextBox([](QDialog &shown) { shown.close(); });
    EXPECT_EQ(box.DoModal(), BoxResult::Cancel);
}

TEST(CMultiMsgListDlg, BreaksMessagesIntoLines)
{
    CMultiMsgListDlg box("Import");
    const QString message = QString("one%1two").arg(CMultiMsgListDlg::SPLITCHAR);
    box.AddMessage(message, true);
    box.AddMessage(message, false);
    box.AddError(CError(CError::EErrorType::Warning, Txt::NoDataAvailable));
    EXPECT_EQ(box.findChild<QPlainTextEdit *>("messages")->toPlainText(),
              "one\ntwo\n" + message + "\n*** Warning ***\n" + text(Txt::NoDataAvailable));
}

/// A field that takes 10 to 20, alone or on a page.
template <typename Base>
class RangeForm : public Base
{
public:
    using Base::Base;
    void addField(const QString &value)
    {
        auto *layout = this->layout() ? this->layout() : new QVBoxLayout(this);
        layout->addWidget(m_field = new QLineEdit(value));
        if constexpr (std::is_base_of_v<CQDVDialog, Base>)
            layout->addWidget(this->addButtons());
    }
    bool takeBack() override { return this->checkRange(*m_field, 10, 20); }
    QLineEdit *m_field = nullptr;
};

TEST(CQDVDialog, StaysOpenWhileAValueIsOutOfRange)
{
    RangeForm<CQDVDialog> dialog;
    dialog.addField("5");
    dialog.show();
    EXPECT_EQ(dialog.m_field->text(), "5");
    QString told;
    for (const char *wrong : {"5", "21", "", "x", "15.5"}) {
        dialog.m_field->setText(wrong);
        onNextBox([&](QDialog &box) {
            told = box.findChild<QLabel *>("line1")->text() + box.findChild<QLabel *>("line2")->text();
            box.accept();
        });
        dialog.findChild<QPushButton *>("ok")->click();
        const bool isWhole = !QString(wrong).contains('.');
        EXPECT_EQ(told,
                  text(isWhole ? Txt::PleaseEnterAValidValue : Txt::PleaseEnterAWholeNumber) + "[10 ... 20]");
        EXPECT_TRUE(dialog.isVisible());
    }
    dialog.m_field->setText("20");
    QTest::keyClick(dialog.m_field, Qt::Key_Return);
    EXPECT_EQ(dialog.result(), QDialog::Accepted);
    EXPECT_FALSE(dialog.isVisible());
}

TEST(CQDVPropSheet, BringsThePageThatRefusesToTheFront)
{
    CQDVPropSheet sheet("Settings");
    RangeForm<CQDVPropPage> *pages[3];
    for (auto *&page : pages) {
        page = new RangeForm<CQDVPropPage>("Circuit & mask");
        page->addField("15");
        sheet.AddPage(page);
    }
    sheet.show();
    QApplication::setActiveWindow(&sheet);
    for (const QWidget *next :
         {static_cast<QWidget *>(pages[0]->m_field), sheet.findChild<QWidget *>("ok")}) {
        QTest::keyClick(&sheet, Qt::Key_Tab);
        EXPECT_TRUE(next->hasFocus());
    }
    pages[1]->m_field->setText("30");
    onNextBox([&](QDialog &box) {
        EXPECT_TRUE(pages[1]->isVisible());
        box.accept();
    });
    sheet.findChild<QPushButton *>("ok")->click();
    EXPECT_TRUE(sheet.isVisible());
    EXPECT_EQ(sheet.findChild<QTabWidget *>("pages")->currentWidget(), pages[1]);
}

} // namespace
