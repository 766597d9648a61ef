#include "common/pdf_report/document/pdf_document.h"
#include "gearbase/analysis/waveforms/condensed_view.h"
#include "gearbase/analysis/waveforms/larger_view.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/modal_box.h"
#include "tests/support/pdf_reader.h"
#include "tests/support/recording_notifier.h"

#include <QAbstractButton>
#include <QComboBox>
#include <QMenu>
#include <QScrollBar>
#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTreeWidget>
#include <QVBoxLayout>
#include <gtest/gtest.h>

namespace
{

using Larger = CZoomedBarTitledWaveForm;
/// Start, count, cursor.
using State = std::array<int, 3>;

TEST(WaveformWindow, StaysWithinTheSamplesUnderEveryMove)
{
    using W = WaveformWindow;
    const struct {
        const char *what;
        W window;
        void (W::*move)(int);
        int argument;
        State expected;
    } cases[]{
        {"zoom around the cursor", {1000, 300, 481, 500}, &W::zoom, 61, {470, 61, 500}},
        {"zoom at the end", {1000, 939, 61, 990}, &W::zoom, 481, {519, 481, 990}},
        {"fewer samples than the scale", {100, 20, 16, 30}, &W::zoom, 481, {0, 100, 30}},
        {"all", {100, 20, 16, 30}, &W::zoom, 0, {0, 100, 30}},
        {"centre near the start", {1000, 300, 61, 310}, &W::centreOn, 7, {0, 61, 7}},
        {"centre beyond the end", {1000, 300, 61, 310}, &W::centreOn, 5000, {939, 61, 999}},
        {"cursor within", {1000, 300, 61, 310}, &W::moveCursorTo, 360, {300, 61, 360}},
        {"cursor out right", {1000, 300, 61, 360}, &W::moveCursorTo, 361, {301, 61, 361}},
        {"cursor out left", {1000, 300, 61, 300}, &W::moveCursorTo, 299, {299, 61, 299}},
        {"scroll", {1000, 300, 61, 310}, &W::scrollTo, 2000, {939, 61, 949}},
        {"next page", {1000, 300, 61, 310}, &W::turnPages, 1, {360, 61, 370}},
        {"page before the first", {1000, 20, 61, 30}, &W::turnPages, -1, {0, 61, 0}},
        {"none: zoom", {0, 5, 61, 9}, &W::zoom, 16, {0, 0, 0}},
        {"none: cursor", {0, 0, 0, 0}, &W::moveCursorTo, 1, {0, 0, 0}},
        {"none: page", {0, 0, 0, 0}, &W::turnPages, 1, {0, 0, 0}},
    };
    for (auto [what, window, move, argument, expected] : cases) {
        (window.*move)(argument);
        EXPECT_EQ((State{window.start(), window.count(), window.cursor()}), expected) << what;
    }
}

/// The condensed above the larger view, as a page has them.
class LinkedWaveViews : public QWidget
{
public:
    LinkedWaveViews()
    {
        auto *column = new QVBoxLayout(this);
        column->setContentsMargins({});
        column->addWidget(condensed);
        column->addWidget(larger, 1);
        condensed->SetSlaveZoomedGraph(larger);
        connect(condensed, &CTabloidBarTitledWaveForm::resizeClicked, condensed,
                &CTabloidBarTitledWaveForm::switchHeight);
    }

    /// Up to two nights, of 415 and 440 minutes; minutes 200 to 209 are invalid.
    void showMinutes(int nights)
    {
        WaveTimes times;
        if (nights > 0) {
            times.append(CMyOleDateTime(2024, 3, 5, 22, 41, 0), 60000, 200);
            times.append(CMyOleDateTime(2024, 3, 6, 2, 1, 0), 60000, 10, false);
            times.append(CMyOleDateTime(2024, 3, 6, 2, 11, 0), 60000, 205);
        }
        if (nights > 1)
            times.append(CMyOleDateTime(2024, 3, 6, 22, 41, 0), 60000, 440);
        larger->SetTitle("Larger view", Txt::DateHourPattern);
        for (const int minutes : {15, 30, 60, 120, 240, 480, 960})
            larger->AddZoomPageSize(formatText("%02dh%02d", minutes / 60, minutes % 60), minutes + 1,
                                    minutes == 480);
        larger->SetWaveFormControlType(Larger::Controls::InvalidData);
        larger->showWithdrawButton();
        fill(times);
    }

    void showFlow(int minutes)
    {
        WaveTimes times;
        times.append(CMyOleDateTime(2024, 3, 5, 22, 40, 0), 100, minutes * 600);
        fill(times);
        condensed->AddSelectableSignal("Both", {0, 2});
        condensed->AddSelectableSignal("Pressure", {2});
        larger->AddOffsetValue("+50 l/s", -50, false);
        larger->AddOffsetValue("0 l/s", 0, true);
        for (const int factor : {1, 2, 3})
            larger->AddScaleFactor(formatText("x %d", factor), factor, factor == 1);
    }

    CTabloidBarTitledWaveForm *const condensed = new CTabloidBarTitledWaveForm;
    Larger *const larger = new Larger;

private:
    void fill(const WaveTimes &times)
    {
        using enum CHANNEL_TYPE;
        for (CBarTitledWaveForm *view : std::initializer_list<CBarTitledWaveForm *>{condensed, larger}) {
            view->AddChannel(
                {5, "Flow", CHANNEL_CURVE, {}, "l/min", "%d", true, -180, 249, 25, -180, 1.8, true});
            view->AddChannel(
                {1, "Limit", CHANNEL_TWIN, {}, "l/min", "%d", true, -180, 249, 25, -180, 1.8, true});
            view->AddChannel({4, "Pressure", CHANNEL_CURVE, {}, "cmH2O", "%d", true, 0, 21, 5, 0, 0.1, true});
            view->SetTwinChannel(1, 0);
            const auto level = std::make_shared<WaveSamples>(std::vector<std::uint32_t>(times.size(), 100));
            view->FillData(times, {level, level, level});
        }
        larger->OnComboPageSizeChange();
    }
};

class WaveViews : public testing::Test
{
protected:
    WaveViews()
    {
        views.resize(1200, 700);
        views.show();
    }

    State state() const
    {
        return {larger.GetStartOfDisplayDC(), larger.GetDisplayedPointCountDC(),
                larger.GetCursorPosInDtArray()};
    }
    template <typename Widget>
    Widget &control(const char *name)
    {
        return *views.findChild<Widget *>(name);
    }
    static QPoint at(const CBarTitledWaveForm &view, int sample)
    {
        const WaveLayout layout = view.waveLayout();
        return QPointF(layout.x(sample), layout.curves.top + 10).toPoint();
    }

    LinkedWaveViews views;
    Larger &larger = *views.larger;
    CTabloidBarTitledWaveForm &condensed = *views.condensed;
};

TEST_F(WaveViews, MouseKeysWheelAndBarMoveTheWindowAndTheMarkerFollows)
{
    views.showMinutes(2); // 855 samples
    QString told;
    QObject::connect(&larger, &Larger::windowMoved, [&] { told += 'w'; });
    QObject::connect(&larger, &Larger::displayChanged, [&] { told += 'd'; });
    const auto expect = [&](const char *what, State expected, const char *signalled = "wd") {
        const CWaveFormGraph &marked = condensed.getWaveFormGraph();
        EXPECT_EQ(state(), expected) << what;
        EXPECT_EQ(std::exchange(told, {}).toStdString(), signalled) << what;
        EXPECT_EQ(control<QScrollBar>("timeScroll").value(), expected[0]) << what;
        EXPECT_EQ((State{marked.GetSelectionStartPosInDtArray(), marked.GetSelectionCountInDtArray(),
                         marked.GetCursorPosInDtArray()}),
                  expected)
            << what;
    };

    larger.OnMouseWheel(120);
    expect("wheel", {307, 241, 427});
    QTest::mouseClick(&larger, Qt::LeftButton, {}, at(larger, 320));
    expect("click", {307, 241, 320});
    QTest::mousePress(&condensed, Qt::LeftButton, {}, at(condensed, 200));
    expect("click above", {80, 241, 200});
    QTest::mouseMove(&condensed, at(condensed, 600));
    QTest::mouseRelease(&condensed, Qt::LeftButton, {}, at(condensed, 600));
    expect("drag above", {480, 241, 600});
    QTest::keyClick(&condensed, Qt::Key_PageUp);
    expect("key above", {240, 241, 360});
    control<QScrollBar>("timeScroll").setValue(0);
    expect("bar", {0, 241, 120});
    EXPECT_EQ(larger.title(), "Larger view : 05/03/2024 22:41 / 06/03/2024 02:41");
    QTest::keyClick(&larger, Qt::Key_End);
    expect("end", {614, 241, 854});
    QTest::keyClick(&larger, Qt::Key_Right);
    expect("beyond the end", {614, 241, 854}, "");
    EXPECT_TRUE(larger.SetCenterPos({2024, 3, 6, 19, 0, 0}));
    expect("a time between two nights", {295, 241, 415});
    larger.SetCurPageSizeId(std::numeric_limits<int>::max());
    expect("last scale", {0, 855, 415});
    larger.OnMouseWheel(-120);
    expect("beyond the last scale", {0, 855, 415}, "");

    EXPECT_TRUE(larger.IsDateEnabled(205));
    QTest::mouseClick(&control<QAbstractButton>("excludeInvalidData"), Qt::LeftButton);
    expect("check box", {0, 855, 415});
    EXPECT_TRUE(!larger.IsDateEnabled(205) && larger.IsDateEnabled(100));
}

TEST_F(WaveViews, TheListsChooseCurvesAndRangeWhileValuesStayTrue)
{
    views.showFlow(10);
    QTest::keyClick(&control<QComboBox>("signals"), Qt::Key_Down);
    std::vector<CDoubleRect> rows = condensed.waveLayout().rows;
    EXPECT_TRUE(rows[0].Height() == 0 && rows[1].Height() == 0 && rows[2].Height() > 40);
    QTest::keyClick(&control<QComboBox>("signals"), Qt::Key_Up);
    EXPECT_EQ(condensed.GetChannel(0).GetImportance(), 5);
    QTest::mouseClick(&control<QAbstractButton>("switchHeight"), Qt::LeftButton);
    EXPECT_EQ(condensed.currentHeight(), 100);

    const CWaveFormChannel &flow = larger.GetChannel(0);
    control<QComboBox>("scaleFactor").setCurrentText("x 3");
    control<QComboBox>("scaleFactor").setCurrentText("x 2");
    control<QComboBox>("offset").setCurrentText("+50 l/s");
    EXPECT_EQ((std::array{flow.design().min, flow.design().max, flow.valueOf(100)}),
              (std::array{-140.0, 74.5, 0.0}));
    larger.SetScaleOffsetSensibleChannel(1);
    EXPECT_EQ(flow.design().min, -180);
}

TEST_F(WaveViews, WorkWithoutSamplesAndWithoutRoom)
{
    views.showMinutes(0);
    for (const int key : {Qt::Key_Left, Qt::Key_PageDown, Qt::Key_End})
        QTest::keyClick(&condensed, Qt::Key(key));
    QTest::mouseClick(&condensed, Qt::LeftButton);
    QTest::mouseClick(&larger, Qt::LeftButton);
    larger.memoriseView();
    EXPECT_FALSE(larger.SetCenterPos({2024, 3, 6, 1, 0, 0}));
    EXPECT_EQ(state(), (State{0, 0, 0}));
    EXPECT_TRUE(larger.memorisedViews().empty());
    EXPECT_EQ(larger.title(), "Larger view");
    views.grab();
    larger.SetGraphWidth(0);
    larger.resize(1, 1);
    larger.grab();
}

TEST_F(WaveViews, AskThePageToPrintAndToShowItsPane)
{
    views.showMinutes(1);
    QSignalSpy print(&larger, &Larger::printRequested), withdraw(&larger, &Larger::withdrawClicked);
    QTest::mouseClick(&control<QAbstractButton>("withdraw"), Qt::LeftButton);
    EXPECT_EQ(withdraw.size(), 1);
    QContextMenuEvent rightClick(QContextMenuEvent::Mouse, {50, 50}, {50, 50});
    QApplication::sendEvent(&larger, &rightClick);
    QTest::keyClick(larger.findChild<QMenu *>(), Qt::Key_Down);
    QTest::keyClick(larger.findChild<QMenu *>(), Qt::Key_Return);
    EXPECT_TRUE(print.wait());
}

/// As a page does it: the selected day brings its samples, ten hours from 22:00.
class MemorisedWaveViews : public WaveViews
{
protected:
    MemorisedWaveViews()
    {
        views.showMinutes(0);
        QObject::connect(&larger, &Larger::viewMemorised, [this] { larger.AddPDFSelectionSupp(selected); });
        QObject::connect(&larger, &Larger::memorisedViewChosen, [this] {
            if (larger.GetDisplayReportSelection() != selected)
                select(larger.GetDisplayReportSelection().at(0).GetDay());
        });
        for (const auto &[day, scale, centre] : {std::array{5, 2, 90}, {6, 0, 300}, {7, 3, 500}}) {
            select(day);
            larger.SetCurPageSizeId(scale);
            larger.centreOn(centre);
            larger.memoriseView();
        }
        select(9);
        larger.SetCurPageSizeId(4);
        larger.SetCursorPosInDtArray(200);
    }
    ~MemorisedWaveViews() override { RecordingNotifier::restore(); }

    void select(int day)
    {
        selected = {CMyOleDateTime(2024, 3, day, 0, 0, 0)};
        WaveTimes times;
        times.append(CMyOleDateTime(2024, 3, day, 22, 0, 0), 60000, day == dayWithoutSamples ? 0 : 600);
        larger.FillData(times, {});
        larger.OnComboPageSizeChange();
    }

    Days selected;
    int dayWithoutSamples = 0;
};

TEST_F(MemorisedWaveViews, AreDeletedAndDisplayedFromTheirList)
{
    onNextBox([](QDialog &box) {
        box.findChild<QAbstractButton *>("delete")->click();
        auto *list = box.findChild<QTreeWidget *>();
        EXPECT_EQ(list->topLevelItem(1)->text(0) + ' ' + list->topLevelItem(1)->text(1),
                  "08/03/2024 05:20:00 02:00:00");
        list->setCurrentItem(list->topLevelItem(1));
        box.findChild<QAbstractButton *>("ok")->click();
    });
    larger.openMemorisedViews();
    EXPECT_EQ(selected.at(0).GetDay(), 7);
    EXPECT_EQ(state(), (State{440, 121, 500}));
    EXPECT_EQ(control<QComboBox>("timeScale").currentText(), "02h00");

    const auto notifier = RecordingNotifier::install();
    dayWithoutSamples = 6;
    pressInNextBox("ok");
    larger.openMemorisedViews();
    EXPECT_EQ(notifier->messages(), std::vector<QString>{"No data available"});

    onNextBox([](QDialog &box) {
        for (int press = 0; press < 3; ++press)
            box.findChild<QAbstractButton *>("delete")->click();
        EXPECT_FALSE(box.findChild<QAbstractButton *>("ok")->isEnabled());
        box.reject();
    });
    larger.openMemorisedViews();
    EXPECT_TRUE(larger.memorisedViews().empty());
}

TEST_F(WaveViews, AMemorisedViewIsFoundAgainWhenItsTimeOccursTwice)
{
    WaveTimes times;
    times.append(CMyOleDateTime(2024, 10, 27, 2, 0, 0), 60000, 60);
    times.append(CMyOleDateTime(2024, 10, 27, 2, 0, 0), 60000, 60);
    larger.FillData(times, {});
    larger.SetPageSize(16);
    larger.centreOn(90);
    larger.memoriseView();
    larger.centreOn(0);
    pressInNextBox("ok");
    larger.openMemorisedViews();
    EXPECT_EQ(state(), (State{82, 16, 90}));
}

TEST_F(MemorisedWaveViews, ArePrintedAPageEachAndTheViewIsAsBeforeAlsoAfterAnError)
{
    const State before = state();
    const auto expectAsBefore = [&] {
        EXPECT_EQ(state(), before);
        EXPECT_EQ(selected.at(0).GetDay(), 9);
        EXPECT_EQ(control<QComboBox>("timeScale").currentText(), "04h00");
        EXPECT_EQ(larger.memorisedViews().size(), 3u);
    };
    dayWithoutSamples = 6;
    const QTemporaryDir folder;
    CPDFDocument document;
    ASSERT_TRUE(document.NewDocument(folder.filePath("views.pdf")));
    double y = 0;
    larger.ExportPDFWithMemoSelection(document, y);
    document.Close();
    expectAsBefore();
    const QStringList pages = PdfReader(folder.filePath("views.pdf")).pages();
    ASSERT_EQ(pages.size(), 2);
    EXPECT_TRUE(pages[0].simplified().contains("05/03/2024 - 23:00 -> 06/03/2024 - 00:00"));
    EXPECT_TRUE(pages[1].simplified().contains("08/03/2024 - 05:20 -> 08/03/2024 - 07:20"));

    EXPECT_THROW(larger.ExportPDFWithMemoSelection(document, y), CPDFException);
    expectAsBefore();
}

} // namespace
