#include "common/pdf_report/document/pdf_document.h"
#include "gearbase/analysis/recording/signal_views.h"
#include "tests/support/box_script.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/opened_recording.h"
#include "tests/support/pdf_reader.h"
#include "tests/support/recording_canvas.h"
#include "tests/support/test_home.h"
#include "tests/support/wheel_turns.h"

#include <QComboBox>
#include <QDoubleSpinBox>
#include <QMenu>

namespace
{

/// Twenty minutes from 22:30 with one apnoea, one desaturation, and no SpO2 from 200 to 220 seconds.
RecorderCard night(bool withBelts)
{
    RecorderCard card{.blocks = 120,
                      .channels = {{"FLW"}, {"PRE"}, {"DET"}, {.code = "SPO", .missingBlocks = {20, 21}}},
                      .apnoeas = {{40, 20}},
                      .desaturations = {{100, 30}}};
    if (withBelts)
        card.channels.insert(card.channels.end(), {{"THO"}, {"ABD"}, {"POS"}});
    return card;
}

class OximetryPage : public testing::Test
{
protected:
    void open(const std::vector<RecorderCard> &nights)
    {
        opened.emplace(DeviceType::Auto2700, nights);
        page().show();
    }
    void restart()
    {
        opened->reopen();
        page().show();
    }

    CKestoAutoOxyReport &page() { return *opened->page; }
    PVarnSignalsView &view() { return *page().findChild<PVarnSignalsView *>(); }
    QWidget &part(const char *name) { return *page().findChild<QWidget *>(name); }
    SignalRows rows() { return signalRows(*opened->data, *SignalsView::m_pPresentation, SignalScope::Page); }

    /// In the middle of the channel's row.
    QPoint placeOf(SignalsView &in, double second, const QString &code = "FLW")
    {
        const QRect working = in.GetWorkingRect();
        const double scale = 72.0 / in.logicalDpiX();
        const SignalScope scope = &in == &view() ? SignalScope::Page : SignalScope::WholeNight;
        const SignalRows shown = signalRows(*opened->data, *SignalsView::m_pPresentation, scope);
        const SignalDrawing drawing(*opened->data, shown, in.stretch(),
                                    {0, 0, working.width() * scale, working.height() * scale});
        const auto row = std::ranges::find(shown, opened->data->GetChannelIndex(code), &SignalRow::channel);
        const QPointF point(drawing.xOf(second), drawing.rowArea(row - shown.begin()).toRectF().center().y());
        return working.topLeft() + (point / scale).toPoint();
    }
    static void choose(const QString &caption)
    {
        QWidget *menu = QApplication::activePopupWidget();
        ASSERT_TRUE(menu);
        const auto actions = menu->findChildren<QAction *>();
        const auto action = std::ranges::find(actions, caption, &QAction::text);
        ASSERT_NE(action, actions.end());
        menu->close();
        (*action)->trigger();
        QCoreApplication::processEvents();
    }
    void mark(double from, double to, Txt what, const QString &row = "PRE")
    {
        QTest::mousePress(&view(), Qt::LeftButton, {}, placeOf(view(), from, row));
        QTest::mouseRelease(&view(), Qt::LeftButton, {}, placeOf(view(), to, row));
        choose(text(what));
    }
    void deleteAt(double second, const QString &code = "FLW")
    {
        QTest::mouseClick(&view(), Qt::LeftButton, {}, placeOf(view(), second, code));
        QTest::keyClick(&view(), Qt::Key_Delete);
    }
    std::vector<Event> scored()
    {
        std::vector<Event> events = opened->data->GetAllEvents();
        std::erase_if(events, std::not_fn(&Event::IsManualOrAlgo));
        return events;
    }

    TestHome home;
    std::optional<OpenedRecording> opened;
};

} // namespace

TEST_F(OximetryPage, SamplesStandAtTheirPlaceAndGapsStayEmpty)
{
    open({night(false)});
    const SignalRow saturation = rows().front();
    ASSERT_EQ(std::pair(saturation.low, saturation.high), std::pair(85.0, 100.0));
    for (const double columnWidth : {0.75, 9.0}) { // as a line, and with several samples in a column
        const SignalDrawing drawing(*opened->data, {saturation}, {0, 300}, {0, 0, 712, 169});
        ASSERT_EQ(drawing.plot(), CDoubleRect(106, 0, 706, 156)); // 2 points a second, 10 a percent
        RecordingCanvas canvas;
        drawing.draw(canvas, BASIC_COLOR::White, columnWidth);
        std::set<int> heights;
        std::set<double> timesOfDip;
        for (const RecordingCanvas::Call &call : canvas.calls) {
            if (call.ink.pen.rgb() != saturation.colour.rgb() || call.points.empty())
                continue;
            EXPECT_TRUE(call.points.back().x() < 106 + 2 * 205 || call.points.front().x() > 106 + 2 * 215);
            for (const QPointF &point : call.points) {
                heights.insert(qRound(point.y()));
                if (point.y() > 100)
                    timesOfDip.insert(drawing.secondAt(point.x()));
            }
        }
        ASSERT_EQ(heights, (std::set{43, 153})) << "96 and 85 %";
        EXPECT_NEAR(*timesOfDip.begin(), 100, columnWidth);
        EXPECT_NEAR(*timesOfDip.rbegin(), 129, columnWidth);
    }
    ChannelSpec &channel = *opened->data->GetChannelMgr().GetChannel("SPO");
    channel.GetDataSignal()[300] = 127; // no saturation
    for (const auto &[second, value] :
         {std::pair{99.9, "96 %"}, {100, "85 %"}, {210, "--"}, {300, "--"}, {1200, "--"}})
        EXPECT_EQ(signalValueAt(channel, second), value) << second;
}

TEST_F(OximetryPage, SpontaneousCyclesKeepTheirWholeScaleWhenThereAreNoOthers)
{
    RecorderCard card = night(false);
    card.channels.push_back({"Y17"}); // no breath is the device's
    opened.emplace(DeviceType::Bilevel2720, std::vector{card});
    const int channel = opened->data->GetChannelIndex("S_F");
    CDisplayPresentation &layout = *SignalsView::m_pPresentation;
    layout.ShowChannel(layout.Get_CHDisplayListrev().at(channel));
    const SignalRow row = rows().back();
    ASSERT_EQ(row.channel, channel);
    EXPECT_EQ(std::pair(row.low, row.high), std::pair(0.0, 100.0));
}

TEST_F(OximetryPage, ASignalOfAnyRateStandsAboveItsTimes)
{
    open({night(false)});
    ChannelSpec &pressure = *opened->data->GetChannelMgr().GetChannel("PRE");
    ASSERT_EQ(pressure.rate(), 5);
    ChannelSpec::Samples &samples = pressure.GetDataSignal();
    std::ranges::fill(samples, 80);
    std::fill_n(samples.begin() + 5 * 120, 5 * 10, 120);
    samples[5 * 200] = 40;
    EXPECT_EQ(signalValueAt(pressure, 125), "12.0 cmH2O");

    const SignalRow row{opened->data->GetChannelIndex("PRE"), BASIC_COLOR::Red, 1, 0, 200};
    for (const double columnWidth : {0.75, 9.0}) {
        const SignalDrawing drawing(*opened->data, {row}, {60, 300}, {0, 0, 712, 169});
        RecordingCanvas canvas;
        drawing.draw(canvas, BASIC_COLOR::White, columnWidth);
        std::vector<QPointF> curve;
        for (const RecordingCanvas::Call &call : canvas.calls)
            if (call.ink.pen == row.colour)
                curve.insert(curve.end(), call.points.begin(), call.points.end());
        ASSERT_FALSE(curve.empty());
        const auto [highest, lowest] = std::ranges::minmax(curve, {}, &QPointF::y);
        EXPECT_NEAR(drawing.secondAt(highest.x()), 120, columnWidth);
        EXPECT_NEAR(drawing.secondAt(lowest.x()), 200, columnWidth) << "a single sample";
        const auto times = canvas.of(RecordingCanvas::Kind::Text);
        const auto label = std::ranges::find(times, "22:32:00", &RecordingCanvas::Call::text);
        ASSERT_NE(label, times.end());
        EXPECT_NEAR(drawing.secondAt(label->area.toRectF().center().x()), 120, 1);
    }
}

TEST_F(OximetryPage, PagesStayWithinTheNight)
{
    open({night(false)});
    const std::pair<Qt::Key, double> keys[] = {{Qt::Key_Left, 0},     {Qt::Key_Right, 300},
                                               {Qt::Key_End, 900},    {Qt::Key_PageDown, 900},
                                               {Qt::Key_PageUp, 600}, {Qt::Key_Home, 0}};
    for (const auto &[key, start] : keys) {
        QTest::keyClick(&view(), key);
        EXPECT_EQ(view().stretch(), (SignalStretch{start, 300})) << key;
    }
    auto &whole = *page().findChild<WholeNightView *>();
    QTest::mouseClick(&whole, Qt::LeftButton, {}, placeOf(whole, 700));
    EXPECT_NEAR(view().stretch().start, 550, 1);
    auto &durations = *page().findChild<QComboBox *>("timeScale");
    durations.setCurrentIndex(0);
    EXPECT_NEAR(view().stretch().start, 685, 1);
    view().showPage({600, 30});
    WheelTurns wheel;
    wheel.turn(view(), 10, -15); // a touchpad: a notch and a quarter of it
    EXPECT_EQ(view().stretch(), (SignalStretch{607, 30}));
    wheel.turn(whole, 1, 120);
    EXPECT_EQ(view().stretch(), (SignalStretch{601, 30}));
    durations.setCurrentIndex(5);
    restart();
    EXPECT_EQ(view().stretch(), (SignalStretch{0, 1800})) << "longer than the recording";
}

TEST_F(OximetryPage, MarksByHandAreFoundAgainAndOnlyTheyCanBeDeleted)
{
    open({night(false)});
    mark(170, 150, Txt::CentralApnoea);
    mark(240, 280, Txt::ExcludeFromTheAnalysis);
    restart();
    ASSERT_EQ(scored().size(), 1U);
    EXPECT_EQ(scored()[0].subClass, EventSubClass::Central);
    EXPECT_NEAR(scored()[0].start, 150, 0.3);
    EXPECT_NEAR(scored()[0].duration, 20, 0.3);
    ASSERT_EQ(opened->data->GetZIToStore().size(), 1U);
    EXPECT_NEAR(opened->data->GetZIToStore()[0].start, 240, 1);

    const std::size_t all = opened->data->GetAllEvents().size();
    deleteAt(50, "W00"); // the device's
    QTest::mouseClick(&view(), Qt::LeftButton, {}, placeOf(view(), 160));
    QTest::keyClick(&view(), Qt::Key_Right);
    QTest::keyClick(&view(), Qt::Key_Delete); // out of sight
    EXPECT_EQ(opened->data->GetAllEvents().size(), all);

    view().centreOn(0);
    deleteAt(160);
    deleteAt(260);
    restart();
    EXPECT_TRUE(scored().empty());
    EXPECT_TRUE(opened->data->GetZIToStore().empty());
}

TEST_F(OximetryPage, AMarkStandsOnARowOfItsRecordingWhereThereIsNoFlow)
{
    RecorderCard second = night(true), third = night(false);
    second.start += CMyOleDateTimeSpan(0, 0, 30, 0);
    second.folder = "DATA0002";
    second.channels.erase(second.channels.begin());
    third.start += CMyOleDateTimeSpan(0, 1, 0, 0);
    third.folder = "DATA0003";
    third.channels.erase(third.channels.begin());
    open({night(true), second, third});
    view().centreOn(1900);
    mark(1900, 1920, Txt::CentralApnoea, "THO");
    mark(1940, 1960, Txt::CentralApnoea, "FLW");
    view().centreOn(3600);
    mark(3590, 3620, Txt::CentralApnoea, "THO"); // from the pause into a recording without belts
    const auto channels = [&] {
        std::vector<int> list;
        std::ranges::transform(scored(), std::back_inserter(list), &Event::displayChannel);
        return list;
    };
    const int thorax = opened->data->GetChannelIndex("THO"), pressure = opened->data->GetChannelIndex("PRE");
    EXPECT_EQ(channels(), (std::vector<int>{thorax, pressure, pressure}));
    restart();
    EXPECT_EQ(channels(), (std::vector<int>{thorax, pressure, pressure}));

    view().centreOn(3500);
    QTest::mousePress(&view(), Qt::LeftButton, {}, placeOf(view(), 3490));
    QTest::mouseRelease(&view(), Qt::LeftButton, {}, placeOf(view(), 3510));
    QWidget *menu = QApplication::activePopupWidget();
    ASSERT_TRUE(menu);
    EXPECT_FALSE(menu->findChild<QMenu *>()->isEnabled()) << "in the pause";
    menu->close();
}

TEST_F(OximetryPage, NoMarkFollowsTheMouseWithoutItsButton)
{
    open({night(false)});
    const auto picture = [&] { return view().grab().toImage(); };
    const auto moveTo = [&](double second, Qt::MouseButtons buttons) {
        const QPoint place = placeOf(view(), second);
        QMouseEvent move(QEvent::MouseMove, place, view().mapToGlobal(place), Qt::NoButton, buttons, {});
        QApplication::sendEvent(&view(), &move);
    };
    moveTo(200, {});
    const QImage before = picture();
    QTest::mousePress(&view(), Qt::LeftButton, {}, placeOf(view(), 100));
    moveTo(200, Qt::LeftButton);
    EXPECT_NE(picture(), before);
    QContextMenuEvent menu(QContextMenuEvent::Mouse, {200, 100}, view().mapToGlobal(QPoint(200, 100)));
    QApplication::sendEvent(&view(), &menu);
    EXPECT_FALSE(QApplication::activePopupWidget());

    moveTo(200, {}); // a box has kept the release to itself
    EXPECT_EQ(picture(), before);
    QApplication::sendEvent(&view(), &menu);
    ASSERT_TRUE(QApplication::activePopupWidget());
    QApplication::activePopupWidget()->close();
}

TEST_F(OximetryPage, AsynchroniesAreOfferedForBilevelDevicesAlone)
{
    for (const auto &[type, kinds] : {std::pair{DeviceType::Auto2700, 7}, {DeviceType::Bilevel2720, 8}}) {
        opened.emplace(type, std::vector{night(true)});
        page().show();
        QTest::mousePress(&view(), Qt::LeftButton, {}, placeOf(view(), 150));
        QTest::mouseRelease(&view(), Qt::LeftButton, {}, placeOf(view(), 170));
        QWidget *menu = QApplication::activePopupWidget();
        ASSERT_TRUE(menu);
        EXPECT_EQ(menu->findChild<QMenu *>()->actions().size(), kinds);
        menu->close();
    }
}

TEST_F(OximetryPage, ChangedChannelsComeBackAfterARestart)
{
    open({night(false)});
    const std::size_t shown = rows().size();
    const auto edit = [&](std::deque<BoxScript::Step> steps) {
        const BoxScript user(std::move(steps));
        QContextMenuEvent click(QContextMenuEvent::Mouse, {200, 100}, {200, 100});
        QCoreApplication::sendEvent(&view(), &click);
        choose(text(Txt::SignalChannels));
    };
    const auto set = [](QDialog &box, const char *field, double value) {
        box.findChild<QDoubleSpinBox *>(field)->setValue(value);
    };
    const auto type = [](QDialog &box, const char *field, const char *number) {
        auto *const edit = box.findChild<QDoubleSpinBox *>(field);
        edit->selectAll();
        QTest::keyClicks(edit, number);
        EXPECT_EQ(edit->text(), QString(number).replace(',', '.'));
    };
    const auto putBack = qScopeGuard([former = QLocale()] { QLocale::setDefault(former); });
    QLocale::setDefault(QLocale::German);
    const auto change = [&](QDialog &box) {
        box.findChild<QAbstractButton *>("shownFLW")->click();
        box.findChild<QComboBox *>("colourPRE")->setCurrentIndex(2);
        type(box, "minimumPRE", "4.0");
        type(box, "maximumPRE", "12,0");
        type(box, "gainPRE", "2,0");
        set(box, "offsetPRE", 50); // lifts the curve by a quarter of the row
    };
    const auto cross = [&](QDialog &box) { set(box, "minimumPRE", 12); };
    edit({{change, "cancel"}});
    EXPECT_EQ(rows().size(), shown);
    edit({{change, "ok"}});
    edit({{cross, "ok"}, "cancel"});

    restart();
    ASSERT_EQ(rows().size(), shown - 1);
    const SignalRow pressure = rows().back();
    EXPECT_EQ(std::pair(pressure.low, pressure.high), std::pair(50.0, 90.0));
    EXPECT_EQ(pressure.colour.rgb(), qRgb(0, 128, 0));
}

TEST_F(OximetryPage, ReportStandsBesideAnOximetryAndCoversAPolygraphy)
{
    const struct {
        bool isPolygraphy;
        int width, views, cordix, device;
    } cases[] = {{false, 1340, 705, 0, 635},
                 {false, 800, 0, 0, 800},
                 {true, 930, 0, 930, 930}, // one above the other
                 {true, 1340, 0, 700, 640},
                 {true, 1900, 0, 950, 950}};
    const auto widthOf = [&](const char *name) { return part(name).isVisible() ? part(name).width() : 0; };
    for (const auto &c : cases) {
        open({night(c.isPolygraphy)});
        ASSERT_EQ(widthOf("signalPage"), 1340);
        part("wholeNight").findChild<QAbstractButton *>("withdraw")->click();
        restart();
        page().resize(c.width, 700);
        EXPECT_EQ(std::tuple(widthOf("signalPage"), widthOf("cordixReport"), widthOf("report")),
                  std::tuple(c.views, c.cordix, c.device));
        const auto buttons = page().findChildren<QAbstractButton *>("withdraw");
        const auto wayBack = std::ranges::find_if(buttons, &QWidget::isVisible);
        ASSERT_NE(wayBack, buttons.end());
        (*wayBack)->click();
        EXPECT_EQ(widthOf("signalPage"), c.width);
    }
}

TEST_F(OximetryPage, PrintsReportsViewsAndTheCopiesOfThisRecording)
{
    RecorderCard earlier = night(false);
    earlier.start = {2024, 3, 1, 23, 0, 0};
    open({earlier, night(true)});
    const auto print = [&] {
        CPDFDocument document;
        EXPECT_TRUE(document.NewDocument(home.file("night.pdf")));
        page().ExportScreenViewPDF(document, false);
        document.Close();
        return PdfReader(home.file("night.pdf")).pages();
    };
    view().centreOn(750);
    page().memoriseView();
    view().centreOn(0);
    page().releaseRecording(); // as when loading is cancelled
    page().grab();
    page().UpdateReport();

    QStringList pages = print();
    ASSERT_GE(pages.size(), 4);
    EXPECT_TRUE(pages.first().contains(text(Txt::CORDIXReport)));
    EXPECT_TRUE(pages.takeLast().contains("05/03/2024 22:40:00 / 22:45:00"));
    EXPECT_TRUE(pages.takeLast().contains("05/03/2024 22:30:00 / 22:35:00"));
    EXPECT_EQ(pages.filter(QRegularExpression("^\\s*" + text(Txt::NuvoResults))).size(), 1);
    EXPECT_EQ(page().GetCurrentDateAndDuration(), "20240305@22H30_0h20min.");
    {
        const BoxScript user({"ok"});
        page().openMemorisedViews();
        EXPECT_EQ(view().stretch(), (SignalStretch{600, 300}));
    }

    page().releaseRecording();
    ASSERT_TRUE(opened->analysis->chooseNight({2024, 3, 1, 0, 0, 0}) && !opened->analysis->load());
    page().UpdateReport();
    pages = print();
    EXPECT_TRUE(pages.filter(text(Txt::CORDIXReport)).isEmpty());
    EXPECT_EQ(pages.filter(text(Txt::LargerView)), QStringList{pages.last()});
    EXPECT_TRUE(pages.last().contains("01/03/2024 23:00:00 / 23:05:00"));

    CPDFDocument nowhere;
    EXPECT_FALSE(page().ExportReportPDF(nowhere, home.file("no folder/night.pdf")));
}
