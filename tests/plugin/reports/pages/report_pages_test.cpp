#include "common/foundation/files/profile_settings.h"
#include "common/graphs/calendars/night_calendar.h"
#include "common/graphs/calendars/profile_graph.h"
#include "common/pdf_report/document/pdf_document.h"
#include "common/pdf_report/reports/report_models.h"
#include "common/pdf_report/reports/report_window.h"
#include "plugin/reports/pages/information_page.h"
#include "plugin/reports/pages/settings_page.h"
#include "plugin/reports/pages/synthesis_page.h"
#include "plugin/reports/pages/treatment_page.h"
#include "tests/plugin/reports/figures/analysed_week.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/pdf_reader.h"
#include "tests/support/recording_canvas.h"

#include <QAbstractButton>
#include <QScrollBar>
#include <QSignalSpy>

namespace
{

using Page = CKestoAutoReportChildWnd;

/// As the analysis view makes and marks it.
template <typename Kind>
std::unique_ptr<Page> makePage(PeriodAnalysis &analysis)
{
    auto page = std::make_unique<Kind>(analysis);
    QObject::connect(&analysis, &PeriodAnalysis::changed, page.get(), &Page::NeedSelectionUpdate);
    page->UpdateReport();
    return page;
}

constexpr std::array allPages{makePage<CKestoAutoSynthesisReport>, makePage<CKestoAutoTreatmentReport>,
                              makePage<CKestoAutoGlobalInfoReport>, makePage<CKestoAutoSettingsReport>};

void show(Page &page, int width = 1200)
{
    page.resize(width, 600);
    page.show();
    page.grab();
}

QString textOf(const Page &page, const char *window = "report")
{
    RecordingCanvas canvas;
    page.findChild<CReportWnd *>(window)->Draw(canvas, 1000);
    const auto texts = canvas.texts();
    return QStringList(texts.begin(), texts.end()).join('|');
}

NightLayout layoutOfTheWeek(const CNightCalendar &calendar)
{
    return {calendar.GetDrawRect(), Medium::Screen, 8, {dayNumber(june(1)), dayNumber(june(7))}};
}

QPoint pixelOf(const QPointF &point)
{
    return (point / pointsPerPixel).toPoint();
}

void clickTheVisibleButton(QWidget &page)
{
    for (auto *button : page.findChildren<QAbstractButton *>())
        if (button->isVisible()) {
            QTest::mouseClick(button, Qt::LeftButton);
            return;
        }
    ADD_FAILURE() << "no button is to be seen";
}

class ReportPages : public AnalysedWeek
{
protected:
    ReportPages() { CIniMgr::savePeriodSelectionDate(PERIOD_END_DATE_SELECTION::LastSessionDate); }

    /// The text of each sheet.
    QStringList print(Page &page, const PrintItem &item)
    {
        CPDFDocument document;
        EXPECT_TRUE(document.NewDocument(m_home.file("report.pdf")));
        double y = 0;
        page.ExportPDF(document, y, item);
        document.Close();
        QStringList sheets = PdfReader(m_home.file("report.pdf")).pages();
        for (QString &sheet : sheets)
            sheet = sheet.simplified();
        return sheets;
    }
    QString print(Page &page, PRINT_ITEM_TYPE type) { return print(page, {type, {}, {}, -1}).join(' '); }
};

TEST_F(ReportPages, ClicksInTheCalendarChooseNightsAndSessions)
{
    const auto analysis = analyse();
    const auto page = makePage<CKestoAutoSynthesisReport>(*analysis);
    show(*page);
    auto &calendar = *page->findChild<CNightCalendar *>();
    const NightLayout layout = layoutOfTheWeek(calendar);
    const CDoubleRect row = layout.row(dayNumber(june(2)));

    QTest::mouseClick(&calendar, Qt::LeftButton, {},
                      pixelOf(layout.cell(row, NightLayout::Column::Date).toRectF().center()));
    EXPECT_EQ(analysis->selectedDays(), daysOfJune({2}));
    EXPECT_TRUE(textOf(*page).contains("13.8 evts/h"));

    CMyOleDateTime within;
    QObject::connect(page.get(), &Page::sessionRequested, [&](const CMyOleDateTime &time) { within = time; });
    QTest::mouseDClick(&calendar, Qt::LeftButton, {}, pixelOf({layout.x(1.3), row.toRectF().center().y()}));
    EXPECT_TRUE(within > june(3, 1) && within < june(3, 1, 40));

    analysis->select(daysOfJune({7}));
    page->UpdateSelection(analysis->selectedDays());
    EXPECT_EQ(calendar.GetSelectedItems(), daysOfJune({7}));
    EXPECT_TRUE(textOf(*page).contains("3.3 evts/h")); // 18 in 330 minutes
}

TEST_F(ReportPages, NewParametersReachTheIndicatorsAndThePaper)
{
    DeviceDescription device = smallWeek(DeviceType::Auto2700);
    device.sessions[0].minutes.resize(400, {.maskOn = false});
    device.sessions.insert(device.sessions.begin() + 3,
                           {{2022, 6, 4, 22, 0, 0}, std::vector<TherapyMinute>(30, {.maskOn = false})});
    const auto analysis = analyse(device);
    const auto page = makePage<CKestoAutoSynthesisReport>(*analysis);
    show(*page);
    const auto &calendar = *page->findChild<CNightCalendar *>();
    const auto indicator = [&](int day, NightLayout::Column column) {
        const NightLayout layout = layoutOfTheWeek(calendar);
        const QPointF centre = layout.cell(layout.row(dayNumber(june(day))), column).toRectF().center();
        RecordingCanvas canvas;
        calendar.Draw(canvas, calendar.GetDrawRect());
        COLORREF topmost = 0;
        for (const auto &call : canvas.of(RecordingCanvas::Kind::Rectangle))
            if (call.ink.fillKind == Fill::Solid && call.area.toRectF().contains(centre))
                topmost = call.ink.fill.GetCOLORREF();
        return topmost;
    };
    using enum NightLayout::Column;
    EXPECT_EQ(indicator(2, Index), NightIndicators::orange); // 13.8 an hour
    EXPECT_EQ(indicator(2, Leak), NightIndicators::red);     // 90 l/min
    EXPECT_EQ(indicator(7, Leak), NightIndicators::blue);    // 24 l/min
    EXPECT_EQ(indicator(1, Use), NightIndicators::red);      // 290 of 400 minutes
    EXPECT_NE(indicator(4, Index), NightIndicators::green) << "nobody knows";

    AnalyzeParameters parameters = analysis->parameters();
    parameters.setAHIDisplayLowTH(12);
    parameters.setLeakDisplay(0);
    parameters.setPCTOVLLHighTH(60);
    analysis->setParameters(parameters);
    exclude(*analysis, {.ramp = true, .overLimitLeak = true, .centralApnoeas = true});
    page->UpdateReport();
    EXPECT_EQ(indicator(2, Index), NightIndicators::green); // 11.4
    EXPECT_EQ(indicator(2, Leak), NightIndicators::orange); // 60 % of the time over the limit
    EXPECT_TRUE(print(*page, PRINT_ITEM_TYPE::Statistics)   // 38 events in 640 minutes
                    .contains("(excluding ramp and over limit leak) AHI total= OBS AHI + CNT HI 3.6 evts/h"));
}

TEST_F(ReportPages, TheReportStandsBesideTheChartOrTakesTurnsWithIt)
{
    const auto analysis = analyse();
    for (const auto make : {makePage<CKestoAutoSynthesisReport>, makePage<CKestoAutoTreatmentReport>}) {
        const auto page = make(*analysis);
        auto &report = *page->findChild<CReportWnd *>();
        for (const auto &[width, reportWidth] : {std::pair{1020, 439}, {1019, 1019}}) {
            show(*page, width);
            EXPECT_EQ(report.geometry(), QRect(width - reportWidth, 0, reportWidth, 600));
            clickTheVisibleButton(*page);
            EXPECT_FALSE(report.isVisible());
            clickTheVisibleButton(*page);
            EXPECT_TRUE(report.isVisible());
            EXPECT_EQ(report.width(), reportWidth);
        }
        const QSignalSpy asked(page.get(), &Page::parametersRequested);
        emit report.rightClicked();
        EXPECT_EQ(asked.size(), 1);
    }
}

TEST_F(ReportPages, NarrowPagesDoNotOpenAlike)
{
    const auto analysis = analyse();
    const auto synthesis = makePage<CKestoAutoSynthesisReport>(*analysis);
    const auto treatment = makePage<CKestoAutoTreatmentReport>(*analysis);
    const auto showsReport = [](const auto &page) {
        return page->template findChild<CReportWnd *>()->isVisible();
    };
    show(*synthesis, 1019);
    EXPECT_TRUE(showsReport(synthesis));
    for (const int width : {1019, 1020, 1019}) {
        show(*treatment, width);
        EXPECT_TRUE(treatment->findChild<QWidget *>("evolution")->isVisible());
        EXPECT_EQ(showsReport(treatment), width == 1020);
    }
    clickTheVisibleButton(*treatment);
    EXPECT_TRUE(showsReport(treatment));
}

TEST_F(ReportPages, TheBandsHoldTheSelectedDaysAndScrollTogether)
{
    const auto analysis = analyse(describeNights(DeviceType::Auto2700, 200, {2022, 6, 7}));
    const auto page = makePage<CKestoAutoTreatmentReport>(*analysis);
    show(*page);
    const auto bands = page->findChildren<CProfileGraph *>();
    auto &bar = *page->findChild<QScrollBar *>("evolutionDays");
    ASSERT_EQ(bands.size(), 4);
    EXPECT_EQ(bands.back()->screenLayout()->shown().last, dayNumber(june(7)));
    bar.setValue(12);
    for (const CProfileGraph *band : bands)
        EXPECT_EQ(band->firstDay(), 12);

    analysis->select(june(2), june(6));
    page->UpdateSelection(analysis->selectedDays());
    EXPECT_FALSE(bar.isVisible());
    const QStringList sheets =
        print(*page, {PRINT_ITEM_TYPE::Evolution, analysis->allDays().front(), june(7), 2});
    EXPECT_EQ(sheets.size(), 4); // 65 days each
    for (const QString &sheet : sheets)
        EXPECT_TRUE(sheet.contains("Usage duration (h/d)") && sheet.contains("Index (evts/h)"));
    for (const CProfileGraph *band : bands) {
        EXPECT_EQ(band->screenLayout()->shown(), (DayRange{dayNumber(june(2)), dayNumber(june(6))}));
        EXPECT_EQ(band->chartData().curves.all().front().GetItemCount(), 5);
    }
}

TEST_F(ReportPages, EachCurveOfTheBandsShowsWhatItsLegendSays)
{
    DeviceDescription device = smallWeek(DeviceType::Auto2700);
    device.sessions[0].minutes[100] = {.pressure = 130, .leak = 100};
    const auto analysis = analyse(device);
    const auto page = makePage<CKestoAutoTreatmentReport>(*analysis);
    QStringList firstNight;
    for (const CProfileGraph *band : page->findChildren<CProfileGraph *>())
        for (const CCurve &curve : band->chartData().curves.all())
            firstNight += curve.GetLegend() + ' ' + numberText(curve.items().at(0).GetY(), 1);
    EXPECT_EQ(firstNight.join('|').toStdString(),
              "Usage time 4.8|Max. 13.0|Aver. 7.7|Min. 4.0|L.90% 18.0|Aver. 17.3|OBS AHI + CNT AHI 5.8");
}

TEST_F(ReportPages, PagesThatWereNeverShownPrintTheSelection)
{
    using enum PRINT_ITEM_TYPE;
    const struct {
        decltype(allPages)::value_type make;
        PRINT_ITEM_TYPE item;
        QString printed, leftOut;
    } cases[] = {
        {makePage<CKestoAutoSynthesisReport>, NightCalendar, "02/06/2022", "07/06/2022"},
        {makePage<CKestoAutoTreatmentReport>, Statistics, "13.8 evts/h", "5.8 evts/h"},
        {makePage<CKestoAutoTreatmentReport>, Usage, "1 h 40 / 0 h 40", "Night calendar"},
        {makePage<CKestoAutoGlobalInfoReport>, GlobalInformation, "Total usage time 16 h 40",
         "Settings list"},
        {makePage<CKestoAutoSettingsReport>, SettingsList, "03/06/2022 - 01:01", "07/06/2022 - 14:01"}};
    for (const DeviceType type : {DeviceType::Auto2700, DeviceType::Bilevel2720})
        for (const auto &[make, item, printed, leftOut] : cases) {
            const auto analysis = analyse(type);
            const auto page = make(*analysis);
            analysis->select(daysOfJune({2}));
            page->UpdateSelection(analysis->selectedDays());
            const QString sheets = print(*page, item);
            EXPECT_TRUE(sheets.contains(printed) && !sheets.contains(leftOut)) << sheets.toStdString();
        }
}

TEST_F(ReportPages, WithoutADayTheStatisticsStayAndTheListsAskForOne)
{
    const auto analysis = analyse(DeviceType::Bilevel2710);
    std::vector<std::unique_ptr<Page>> pages;
    for (const auto make : allPages)
        pages.push_back(make(*analysis));
    analysis->select(Days());
    for (const auto &page : pages) {
        page->UpdateSelection({});
        show(*page);
    }
    EXPECT_TRUE(textOf(*pages[0]).contains("01/06/2022 - 07/06/2022"));
    EXPECT_TRUE(textOf(*pages[1]).contains("01/06/2022 - 07/06/2022"));
    EXPECT_EQ(textOf(*pages[2], "settingsList"), "Settings list|Please select a period to analyse");
    EXPECT_EQ(textOf(*pages[3]), "Settings list|Please select a period to analyse");
    EXPECT_TRUE(textOf(*allPages[1](*analysis)).endsWith("Please select a period to analyse"));
}

TEST_F(ReportPages, WithoutASessionEveryPageSaysSo)
{
    const auto analysis = analyse(DeviceDescription());
    for (const auto make : allPages) {
        const auto page = make(*analysis);
        show(*page);
        const bool hasTwoReports = page->findChild<CReportWnd *>("settingsList");
        EXPECT_TRUE(textOf(*page, hasTwoReports ? "settingsList" : "report").endsWith("No data available"));
    }
    EXPECT_TRUE(print(*allPages[0](*analysis), PRINT_ITEM_TYPE::NightCalendar).contains("No data available"));
    EXPECT_TRUE(print(*allPages[1](*analysis), PRINT_ITEM_TYPE::Evolution).contains("No data available"));
}

TEST_F(ReportPages, SessionsDecadesApartAreShown)
{
    DeviceDescription device = smallWeek(DeviceType::Auto2700);
    device.sessions.front().start = {2000, 1, 1, 22, 0, 0};
    const auto analysis = analyse(device);
    analysis->select(analysis->allDays());
    for (const auto make : allPages)
        show(*make(*analysis));
    EXPECT_TRUE(textOf(*allPages[0](*analysis)).contains("8191 (100%)")); // 8194 days, 3 of them used
}

} // namespace
