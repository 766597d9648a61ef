#include "common/pdf_report/document/pdf_document.h"
#include "common/pdf_report/reports/report_models.h"
#include "common/pdf_report/reports/report_window.h"
#include "gearbase/analysis/waveforms/condensed_view.h"
#include "gearbase/analysis/waveforms/larger_view.h"
#include "plugin/reports/waveforms/flow_page.h"
#include "plugin/reports/waveforms/waveform_page.h"
#include "tests/plugin/reports/figures/analysed_week.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/modal_box.h"
#include "tests/support/pdf_reader.h"
#include "tests/support/recording_canvas.h"
#include "tests/support/recording_notifier.h"
#include "tests/support/wheel_turns.h"

#include <QAbstractButton>
#include <QApplication>
#include <QComboBox>
#include <QTemporaryDir>
#include <QToolTip>

namespace
{

using enum PRINT_ITEM_TYPE;
using Larger = CZoomedBarTitledWaveForm;

/// The small week with the flow of its second night: 60 minutes from 23:00, 40 from 01:00.
DeviceDescription weekWithFlow(DeviceType type)
{
    DeviceDescription device = smallWeek(type);
    for (const TherapySession &session : {device.sessions[1], device.sessions[2]})
        device.flow.push_back({session.start, std::vector<std::uint8_t>(session.minutes.size() * 600, 100)});
    return device;
}

template <typename Widget>
Widget &part(const QWidget &whole, const char *name = nullptr)
{
    return *whole.findChild<Widget *>(name);
}

/// Both pages, treated as the analysis view treats them.
struct Pages {
    explicit Pages(const DeviceDescription &device) : analysis(downloadOf(device), nullptr)
    {
        for (CKestoReportChildWnd *page : std::initializer_list<CKestoReportChildWnd *>{&waveforms, &flow}) {
            QObject::connect(&analysis, &PeriodAnalysis::changed, page,
                             &CKestoReportChildWnd::NeedSelectionUpdate);
            page->UpdateReport();
            page->resize(1519, 700);
        }
    }

    void show(CKestoReportChildWnd &page)
    {
        page.UpdateSelection(analysis.selectedDays());
        page.show();
        page.Display();
    }
    void togglePane() { part<QAbstractButton>(part<Larger>(waveforms), "withdraw").click(); }
    std::string pane() const
    {
        RecordingCanvas canvas;
        part<CReportWnd>(waveforms).Draw(canvas, 1000);
        const auto texts = canvas.texts();
        return QStringList(texts.begin(), texts.end()).join('|').toStdString();
    }

    PeriodAnalysis analysis;
    CKestoAutoWaveFormsReport waveforms{analysis};
    CKestoAutoFlowHRReport flow{analysis};
};

class WaveformPages : public AnalysedWeek
{
protected:
    ~WaveformPages() override { RecordingNotifier::restore(); }

    /// The text of each page.
    QStringList printed(const std::function<void(CPDFDocument &)> &draw)
    {
        CPDFDocument document;
        EXPECT_TRUE(document.NewDocument(m_folder.filePath("waves.pdf")));
        draw(document);
        if (document.isBlank())
            return {};
        document.Close();
        QStringList pages = PdfReader(m_folder.filePath("waves.pdf")).pages();
        for (QString &page : pages)
            page = page.simplified();
        return pages;
    }
    QStringList printed(Pages &pages, CKestoReportChildWnd &page, const PrintItem &item)
    {
        return printed([&](CPDFDocument &document) {
            double y = 0;
            page.UpdateSelection(pages.analysis.selectedDays());
            page.ExportPDF(document, y, item);
        });
    }

    QTemporaryDir m_folder;
};

void expectIn(const std::string &whole, std::initializer_list<const char *> parts)
{
    for (const char *part : parts)
        EXPECT_NE(whole.find(part), std::string::npos) << part << "\nin " << whole;
}

TEST_F(WaveformPages, ThePaneOfAnAutoDeviceFollowsWindowCheckBoxAndParameters)
{
    Pages pages(smallWeek(DeviceType::Auto2700));
    pages.show(pages.waveforms);
    EXPECT_EQ(part<CTabloidBarTitledWaveForm>(pages.waveforms).title(),
              "Condensed view : 01/06/2022 22:01 / 08/06/2022 03:30");
    EXPECT_EQ(pages.waveforms.GetCurrentDateAndDuration(), "20220602@00H06_8h0min.");
    pages.togglePane();
    part<QComboBox>(pages.waveforms, "timeScale").setCurrentText("16h00");
    expectIn(
        pages.pane(),
        {"Patient reference|REF00007", "01/06/2022 22:01|End date|08/06/2022 03:30|Analysis duration|12 h 00",
         "P.90%|10.0 cmH2O|", "Aver.|8.6 cmH2O|Min.|4.0 cmH2O|Max.|12.0 cmH2O",
         "AHI total (OBS AHI + CNT AHI)|5.8|69|OBS AH|3.8|46|CNT AH|1.9|23|OBS Apnoeas|1.7|20|OBS "
         "Hypopnoeas|2.2|26|"
         "CNT Apnoeas|0.8|9|CNT Hypopnoeas|1.2|14|SNG|2.6|31|FL Runs|1.4|17|AHI over limit leak|1.6 evts/h",
         "L.90%|30|0.50|Aver.|27|0.44|Min.|6|0.10|Max.|90|1.50|% of time over|the limit leak|8.3 %"});

    part<QAbstractButton>(pages.waveforms, "excludeInvalidData").click();
    expectIn(pages.pane(), {"11 h 00", "(excluding over limit leak)", "|4.5|50|", "AHI over limit leak|--",
                            "the limit leak|--"});

    exclude(pages.analysis, {.ramp = true, .centralApnoeas = true});
    pages.show(pages.waveforms);
    expectIn(pages.pane(), {"12 h 00", "(excluding ramp)",
                            "(OBS AHI + CNT HI)|4.8|57|OBS AH|3.6|43|OBS Apnoeas|1.4|17|"
                            "OBS Hypopnoeas|2.2|26|CNT Hypopnoeas|"});

    part<Larger>(pages.waveforms).excludeInvalidData(true);
    part<QComboBox>(pages.waveforms, "timeScale").setCurrentText("00h15");
    part<Larger>(pages.waveforms).centreOn(330);
    expectIn(pages.pane(),
             {"0 h 00|Pressure|P.90%|--|Aver.|--|Min.|--|Max.|--|Detected", "OBS AH|--|--|", "Max.|--|--|"});
}

TEST_F(WaveformPages, ThePaneIsPrintedForSixteenHoursFromAPageNeverShown)
{
    Pages pages(smallWeek(DeviceType::Bilevel2710));
    expectIn(printed(pages, pages.waveforms, {WaveFormReport, {}, {}}).join(' ').toStdString(),
             {"Analysis duration 11 h 59", "AHI 5.8 evts/h (69)", "Average respiratory rate 16 bpm",
              "Max. respiratory rate 20 bpm", "L.90% 30 l/min", "Aver. 27 l/min", "the limit leak 8.3%",
              "Avg. percentage spontaneous cycles 76 %", "Aver. 510 ml", "Min. 400 ml", "Max. 600 ml"});
}

TEST_F(WaveformPages, ThePaneTakesAQuarterOrOnANarrowPageThePlaceOfTheLargerView)
{
    Pages pages(smallWeek(DeviceType::Auto2700));
    pages.show(pages.waveforms);
    const auto &pane = part<CReportWnd>(pages.waveforms);
    const auto &larger = part<Larger>(pages.waveforms);
    EXPECT_FALSE(pane.isVisible());
    pages.togglePane();
    EXPECT_EQ(pane.x(), 1143);
    EXPECT_EQ(pages.waveforms.childAt(pane.geometry().center())->parentWidget(), pane.viewport());
    pages.waveforms.resize(1014, 700);
    EXPECT_TRUE(larger.isVisible());
    pages.waveforms.resize(1013, 700);
    EXPECT_FALSE(larger.isVisible());
    QTest::mouseClick(&part<QAbstractButton>(pane, "withdraw"), Qt::LeftButton);
    EXPECT_TRUE(larger.isVisible() && !pane.isVisible());
}

TEST_F(WaveformPages, TheKeysMoveThroughTheCurvesAfterAClickOnAControl)
{
    Pages pages(smallWeek(DeviceType::Bilevel2720));
    pages.waveforms.resize(1000, 700);
    pages.show(pages.waveforms);
    pages.waveforms.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&pages.waveforms));
    auto &larger = part<Larger>(pages.waveforms);
    for (const char *name : {"timeScale", "signals", "excludeInvalidData", "withdraw"}) {
        auto *control = larger.findChild<QWidget *>(name);
        QTest::mouseClick(control ? control : &part<QWidget>(pages.waveforms, name), Qt::LeftButton);
        if (QWidget *list = QApplication::activePopupWidget())
            list->close();
        larger.centreOn(100);
        QTest::keyClick(pages.waveforms.windowHandle(), Qt::Key_End);
        EXPECT_EQ(larger.GetCursorPosInDtArray(), 729) << name;
    }
    pages.waveforms.memoriseView();
    EXPECT_EQ(QToolTip::text(), "Screen copies in memory: 1");
}

/// Each curve and kind of event of both views with its value at a sample; what they share stands once.
std::string valuesAt(const CKestoReportChildWnd &page, int sample)
{
    QStringList values;
    for (const CBarTitledWaveForm *view : std::initializer_list<const CBarTitledWaveForm *>{
             &part<Larger>(page), &part<CTabloidBarTitledWaveForm>(page)})
        for (const CWaveFormChannel &channel : view->getWaveFormGraph().channels())
            if (channel.GetType() < CHANNEL_TYPE::CHANNEL_CHANGE ||
                channel.GetType() == CHANNEL_TYPE::CHANNEL_TWIN) {
                const QString value = channel.valueText(channel.valueOf(channel.GetAt(sample)));
                values << (channel.GetName() + ' ' + value).simplified();
            }
    values.removeDuplicates();
    return values.join('|').toStdString();
}

TEST_F(WaveformPages, EachNameStandsBesideItsOwnSignalInTheRightUnit)
{
    const struct {
        DeviceType type;
        int flowSample; ///< at which the minute is read
        const char *ofMinutes, *ofFlow;
    } cases[] = {
        {DeviceType::Auto2700, 6000,
         "Unintentional leak 60 l/min (1.00 l/s)|Limit leak 83 l/min|4.0|15.0|Pressure 13.0 cmH2O|"
         "OBS Apnoeas 1|OBS Hypopnoeas 3|CNT Apnoeas 2|CNT Hypopnoeas 0|SNG 5|FL Runs 4|UA Status 0|"
         "Events 15",
         "Flow 54 l/min|Pressure 13.0 cmH2O|Unintentional leak 60 l/min (1.00 l/s)|Limit leak 83 l/min|"
         "OBS Apnoeas 1|OBS Hypopnoeas 3|CNT Apnoeas 2|CNT Hypopnoeas 0|SNG 5|FL Runs 4|UA Status 0"},
        {DeviceType::Bilevel2720, 6599,
         "Volume 520 ml|Unintentional leak 60 l/min (1.00 l/s)|Limit leak 75 l/min|Respiratory Rate 16 bpm|"
         "Spontaneous cycles 75 %|AHI 6",
         "Flow 54 l/min|Volume 520 ml|Unintentional leak 60 l/min (1.00 l/s)|Limit leak 75 l/min|"
         "Respiratory Rate 16 bpm|Spontaneous cycles 75 %|AHI 6"}};
    for (const auto &[type, flowSample, ofMinutes, ofFlow] : cases) {
        DeviceDescription device = smallWeek(type);
        TherapySession &session = device.sessions[1];
        session.minutes[10] = {.pressure = 130,
                               .leak = 100,
                               .obstructiveApnoeas = 1,
                               .centralApnoeas = 2,
                               .obstructiveHypopnoeas = 3,
                               .snores = 5,
                               .runs = 4,
                               .breaths = 16,
                               .spontaneous = 75,
                               .volume = 52};
        device.flow = {{session.start, std::vector<std::uint8_t>(36000, 130)}};
        device.flowWords = 0x8000; // with room to spare: else its first minute is lost
        Pages pages(device);
        pages.analysis.select(daysOfJune({2}));
        pages.show(pages.waveforms);
        EXPECT_EQ(valuesAt(pages.waveforms, 10), ofMinutes);
        pages.show(pages.flow);
        EXPECT_EQ(valuesAt(pages.flow, flowSample), ofFlow);
    }
}

TEST_F(WaveformPages, CurvesScreenAndMemorisedViewsArePrinted)
{
    CPDFOptions options;
    options.WF_SCALE = 6;
    ASSERT_TRUE(options.save());
    Pages pages(smallWeek(DeviceType::Auto2700));
    QStringList sheets = printed(pages, pages.waveforms, {Waveforms, {}, {}, PrintItem::allData});
    ASSERT_EQ(sheets.size(), 3); // 300 + 60, 40 + 30, 300
    expectIn(sheets[1].toStdString(), {"03/06/2022 - 01:01 -> 07/06/2022 - 14:30"});
    EXPECT_TRUE(printed(pages, pages.waveforms, {Statistics, {}, {}}).isEmpty());

    pages.analysis.select(daysOfJune({2}));
    pages.show(pages.waveforms);
    for (const bool curvesOnly : {true, false}) {
        sheets = printed(
            [&](CPDFDocument &document) { pages.waveforms.ExportScreenViewPDF(document, curvesOnly); });
        EXPECT_EQ(sheets.join(' ').contains("Analysis duration 1 h 40"), !curvesOnly);
        expectIn(sheets.value(0).toStdString(), {"02/06/2022 - 23:01 -> 03/06/2022 - 01:40"});
    }

    pages.waveforms.memoriseView();
    pages.analysis.select(daysOfJune({7}));
    sheets = printed(pages, pages.waveforms, {Waveforms, {}, {}, PrintItem::memorisedSelection});
    ASSERT_EQ(sheets.size(), 1);
    expectIn(sheets[0].toStdString(), {"02/06/2022 - 23:01 -> 03/06/2022 - 01:40"});
    EXPECT_EQ(pages.analysis.selectedDays(), daysOfJune({7}));
    pressInNextBox("ok");
    pages.waveforms.openMemorisedViews();
    EXPECT_EQ(pages.analysis.selectedDays(), daysOfJune({2}));
}

TEST_F(WaveformPages, TheFlowSelectsItsNightsAndBothPagesHandOverTheirPosition)
{
    for (const DeviceType type : {DeviceType::Auto2730, DeviceType::Bilevel2720}) {
        Pages pages(weekWithFlow(type));
        pages.show(pages.waveforms);
        part<Larger>(pages.waveforms).SetCenterPos(june(2, 23, 20));
        pages.waveforms.UpDateParentViewPosition();
        pages.show(pages.flow);
        EXPECT_EQ(pages.analysis.selectedDays(), daysOfJune({2}));
        EXPECT_FALSE(pages.analysis.pendingPosition.isSet());
        EXPECT_EQ(pages.flow.GetCurrentDateAndDuration(), "20220602@23H18_0h3min.");

        QWheelEvent wheel({50, 50}, {50, 50}, {}, {0, -120}, Qt::NoButton, {}, Qt::NoScrollPhase, false);
        QApplication::sendEvent(&pages.flow, &wheel);
        QTest::keyClick(&pages.flow, Qt::Key_PageDown);
        pages.show(pages.flow);
        EXPECT_EQ(pages.flow.GetCurrentDateAndDuration(), "20220602@23H22_0h5min.");

        pages.flow.UpDateParentViewPosition();
        pages.show(pages.waveforms);
        const auto &minutes = part<Larger>(pages.waveforms);
        EXPECT_EQ(minutes.GetTotalValueCount(), 100);
        EXPECT_EQ(minutes.GetTimeAt(minutes.GetCursorPosInDtArray()), june(2, 23, 25));
    }
}

TEST_F(WaveformPages, AFingerTurnsTheScalesOfTheFlowOneByOne)
{
    struct Case {
        const char *name;
        int count, angle;
        Qt::ScrollPhase phase;
        const char *scale;
    };
    const Case cases[] = {
        {"a touch", 6, -15, Qt::NoScrollPhase, "3 min."},
        {"a notch of a fine wheel", 8, -15, Qt::NoScrollPhase, "5 min."},
        {"a swipe of 0.4 s", 40, -50, Qt::NoScrollPhase, "10 min."},
        {"another screen's swipe of 0.4 s", 40, -120, Qt::ScrollUpdate, "10 min."},
        {"four notches of a mouse", 4, -120, Qt::NoScrollPhase, "30 min."},
    };
    Pages pages(weekWithFlow(DeviceType::Auto2730));
    pages.show(pages.flow);
    auto &scales = part<QComboBox>(pages.flow, "timeScale");
    WheelTurns wheel;
    for (const Case &c : cases) {
        scales.setCurrentIndex(0);
        wheel.time += 5000;
        wheel.turn(pages.flow, c.count, c.angle, c.phase);
        EXPECT_EQ(scales.currentText().toStdString(), c.scale) << c.name;
    }
}

TEST_F(WaveformPages, TheFlowIsPrintedAQuarterOfAnHourAPage)
{
    Pages pages(weekWithFlow(DeviceType::Auto2700));
    EXPECT_EQ(printed(pages, pages.flow, {Flow, june(1), june(7), PrintItem::allData}).size(), 7);
    const QStringList lastHour =
        printed(pages, pages.flow, {Flow, june(7, 5), june(7, 6), PrintItem::lastPeriod});
    ASSERT_EQ(lastHour.size(), 4);
    expectIn(lastHour[0].toStdString(), {"02/06/2022 - 23:40 -> 02/06/2022 - 23:55"});
    EXPECT_TRUE(printed(pages, pages.flow, {Flow, {}, {}, PrintItem::memorisedSelection}).isEmpty());
}

TEST_F(WaveformPages, WithoutSamplesSaySoAndPrintNothing)
{
    const auto notifier = RecordingNotifier::install();
    for (const DeviceType type : {DeviceType::Auto2700, DeviceType::Bilevel2720}) {
        Pages pages(smallWeek(type));
        pages.togglePane();
        pages.show(pages.waveforms);
        pages.analysis.select(daysOfJune({4}));
        pages.show(pages.waveforms);
        EXPECT_EQ(pages.pane(), "WaveForm Report|No data available");
        pages.show(pages.flow);
        pages.show(pages.waveforms);
        EXPECT_EQ(pages.pane(), "WaveForm Report|Please select a period to analyse");
        for (CKestoReportChildWnd *page :
             std::initializer_list<CKestoReportChildWnd *>{&pages.waveforms, &pages.flow}) {
            page->grab();
            page->UpDateParentViewPosition();
            EXPECT_EQ(page->GetCurrentDateAndDuration(), "-");
            EXPECT_TRUE(printed([&](CPDFDocument &document) {
                            page->ExportScreenViewPDF(document, false);
                        }).isEmpty());
        }
    }
    EXPECT_EQ(notifier->messages(), std::vector<QString>(2, "No data available"));
}

} // namespace
