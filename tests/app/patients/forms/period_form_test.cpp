#include "app/patients/forms/period_form.h"

#include "common/controls/dates/date_fields.h"
#include "common/controls/dates/period_combo.h"
#include "common/foundation/files/profile_settings.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/modal_box.h"
#include "tests/support/test_home.h"

#include <QAbstractButton>
#include <QLabel>
#include <QSignalSpy>
#include <gtest/gtest.h>

namespace
{

class PeriodForm : public testing::Test
{
protected:
    PeriodForm() { form.show(); }

    void press(const char *button) { form.findChild<QAbstractButton *>(button)->click(); }
    /// "first to last (days)"
    QString period() const
    {
        return form.start().Format("%d/%m") + " to " + form.end().Format("%d/%m") + " (" +
               form.findChild<QLabel *>("dayCount")->text().section(' ', -1) + ')';
    }
    DateField &date(const char *name) { return *form.findChild<DateField *>(name); }
    void type(const char *name, const char *text)
    {
        date(name).selectAll();
        QTest::keyClicks(&date(name), text);
        QTest::keyClick(&date(name), Qt::Key_Return);
    }

    const TestHome home;
    CSelectAnalysisPeriode form;
    const std::map<QString, CSelectAnalysisPeriode::Source> sources{
        {"Device A", {{2023, 11, 1, 0, 0, 0}, {2023, 11, 1, 0, 0, 0}, {2023, 11, 2, 0, 0, 0}}},
        {"Device B", {{2024, 1, 1, 0, 0, 0}, {2024, 3, 31, 0, 0, 0}, {2024, 4, 10, 0, 0, 0}}}};
};

} // namespace

TEST_F(PeriodForm, CountsBackFromTheEndThatTheUserWants)
{
    form.SetPeriodList(sources);
    EXPECT_EQ(form.source(), "Device B");
    EXPECT_EQ(period(), "04/03 to 31/03 (28)");
    press("endAtDownload");
    EXPECT_EQ(period(), "14/03 to 10/04 (28)");
    EXPECT_TRUE(CIniMgr::AnalysisPeriodEndIsDLDDate());
    form.findChild<CComboPeriod *>("period")->SelectPeriod('W', 1);
    EXPECT_EQ(period(), "04/04 to 10/04 (7)");
    press("endAtLastSession");
    EXPECT_EQ(period(), "25/03 to 31/03 (7)");
    EXPECT_TRUE(CIniMgr::AnalysisPeriodEndIsLastSessionDate());
    form.findChild<QComboBox *>("dataSource")->setCurrentIndex(0);
    EXPECT_EQ(period(), "01/11 to 01/11 (1)");
}

TEST_F(PeriodForm, KeepsChosenDatesInOrderAndWithinTheData)
{
    form.SetPeriodList(sources);
    EXPECT_FALSE(date("start").isEnabled());
    press("manual");
    EXPECT_FALSE(form.findChild<QWidget *>("period")->isEnabled());
    date("start").enter({2023, 1, 1});
    EXPECT_EQ(period(), "01/01 to 31/03 (91)");
    date("end").enter({2024, 2, 10});
    date("start").enter({2024, 3, 1});
    EXPECT_EQ(period(), "10/02 to 10/02 (1)");
    press("endAtDownload");
    EXPECT_EQ(period(), "10/02 to 10/04 (61)");
    press("endAtLastSession");
    EXPECT_EQ(period(), "10/02 to 31/03 (51)");

    QSignalSpy chosen(&form, &CSelectAnalysisPeriode::periodChosen);
    QTest::mouseClick(form.findChild<QWidget *>("seeData"), Qt::LeftButton);
    EXPECT_EQ(chosen.count(), 1);
}

TEST_F(PeriodForm, TakesTypedDatesAndRefusesWhatIsNone)
{
    form.SetPeriodList(sources);
    press("manual");
    QSignalSpy chosen(&form, &CSelectAnalysisPeriode::periodChosen);
    type("end", "15/2/2024"); // before the start, for now
    EXPECT_TRUE(period().endsWith("(--)"));
    type("start", "01022024");
    EXPECT_EQ(period(), "01/02 to 15/02 (15)");
    date("end").selectAll();
    QTest::keyClicks(&date("end"), "20/02/2024");
    EXPECT_EQ(period(), "01/02 to 20/02 (20)") << "while the field is not left";

    for (const auto &[wrong, refusal] :
         {std::pair("30/02/2024", Txt::IncorrectDateHour), std::pair("01/01/2023", Txt::NoDataAvailable),
          std::pair("soon", Txt::IncorrectDateHour)}) {
        type("start", wrong);
        EXPECT_EQ(date("start").text(), wrong);
        QString said;
        onNextBox([&](QDialog &box) {
            said = box.findChild<QLabel *>("line1")->text();
            box.accept();
        });
        press("seeData");
        EXPECT_EQ(said, text(refusal));
        EXPECT_EQ(form.focusWidget(), &date("start"));
    }
    EXPECT_EQ(chosen.count(), 0);
}

TEST_F(PeriodForm, OffersNothingWithoutData)
{
    form.SetPeriodList(sources);
    form.SetPeriodList({});
    for (const char *name : {"dataSource", "period", "start", "end", "endAtDownload", "manual", "seeData"})
        EXPECT_FALSE(form.findChild<QWidget *>(name)->isEnabled()) << name;
    EXPECT_EQ(form.findChild<QLabel *>("firstSession")->text(), "--");
}
