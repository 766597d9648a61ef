#include "app/patients/period_form.h"

#include "common/controls/dates/period_combo.h"
#include "common/foundation/files/profile_settings.h"
#include "tests/support/test_home.h"

#include <QAbstractButton>
#include <QDateEdit>
#include <QLabel>
#include <QSignalSpy>
#include <QTest>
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
    QDateEdit &date(const char *name) { return *form.findChild<QDateEdit *>(name); }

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
    date("start").setDate({2023, 1, 1});
    EXPECT_EQ(period(), "01/01 to 31/03 (91)");
    date("end").setDate({2024, 2, 10});
    date("start").setDate({2024, 3, 1});
    EXPECT_EQ(period(), "10/02 to 10/02 (1)");
    press("endAtDownload");
    EXPECT_EQ(period(), "10/02 to 10/04 (61)");
    press("endAtLastSession");
    EXPECT_EQ(period(), "10/02 to 31/03 (51)");

    QSignalSpy chosen(&form, &CSelectAnalysisPeriode::periodChosen);
    QTest::mouseClick(form.findChild<QWidget *>("seeData"), Qt::LeftButton);
    EXPECT_EQ(chosen.count(), 1);
}

TEST_F(PeriodForm, TakesATypedDateWhenItsFieldIsLeft)
{
    form.SetPeriodList({{"Device", {{2022, 3, 1, 0, 0, 0}, {2023, 2, 10, 0, 0, 0}, {2023, 2, 10, 0, 0, 0}}}});
    press("manual");
    form.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&form));
    date("start").setFocus(Qt::TabFocusReason);
    QTest::keyClicks(&date("start"), "15112022");
    form.findChild<QWidget *>("seeData")->setFocus();
    EXPECT_EQ(period(), "15/11 to 10/02 (88)");
}

TEST_F(PeriodForm, OffersNothingWithoutData)
{
    form.SetPeriodList(sources);
    form.SetPeriodList({});
    for (const char *name : {"dataSource", "period", "start", "end", "endAtDownload", "manual", "seeData"})
        EXPECT_FALSE(form.findChild<QWidget *>(name)->isEnabled()) << name;
    EXPECT_EQ(form.findChild<QLabel *>("firstSession")->text(), "--");
}
