#include "common/foundation/files/file_stamp.h"
#include "common/foundation/files/stored_file.h"
#include "common/foundation/patient/patient_change.h"
#include "common/foundation/patient/patient_record.h"
#include "common/graphs/calendars/calendar_graph.h"
#include "common/pdf_report/document/pdf_options.h"
#include "plugin/analysis/report_printing.h"
#include "plugin/analysis/session_facts.h"
#include "plugin/device/settings/card_file.h"
#include "plugin/device/settings/device_dialogs.h"
#include "plugin/reports/pages/device_report_page.h"
#include "plugin/settings/editor/settings_dialog.h"
#include "tests/support/analysis_shell.h"
#include "tests/support/box_script.h"
#include "tests/support/full_disk.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/patience.h"
#include "tests/support/pdf_reader.h"
#include "tests/support/recording_notifier.h"
#include "tests/support/small_week.h"
#include "tests/support/test_home.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDir>
#include <QLabel>
#include <QLineEdit>
#include <QPointer>
#include <QRegularExpression>
#include <QTreeWidget>

namespace
{

using Item = PRINT_ITEM_TYPE;

class Analysis : public testing::Test
{
protected:
    Analysis()
    {
        patient->info.lastName = "Martin";
        patient->store();
        view.resize(1280, 700);
        view.show();
        open(smallWeek(DeviceType::Auto2700));
    }
    ~Analysis() override { RecordingNotifier::restore(); }

    void open(const DeviceDescription &device) { view.showData(downloadOf(device), patient); }
    const Days &selected() const { return view.analysis()->selectedDays(); }
    CCalendarGraph &calendar() { return *view.findChild<CCalendarGraph *>("complianceCalendar"); }
    void click(const Days &days)
    {
        calendar().SelectItems(days);
        emit calendar().dayClicked({});
    }
    CKestoReportChildWnd &shownPage() const
    {
        const auto pages = view.findChildren<CKestoReportChildWnd *>();
        return **std::ranges::find_if(pages, &QWidget::isVisible);
    }
    /// The report on screen, as text.
    QString summary() const
    {
        QString lines;
        for (const QString &line :
             dynamic_cast<CKestoAutoReportChildWnd &>(shownPage()).GetSynthesisReportSummary())
            lines += line + '\n';
        return lines;
    }
    Printed print(const std::vector<Item> &types, int periodKind = PrintItem::allData)
    {
        std::vector<PrintItem> items;
        for (const Item type : types)
            items.push_back({type, june(1), june(7), periodKind});
        return view.printer().MakePDF(items);
    }

    const TestHome home;
    std::shared_ptr<RecordingNotifier> notifier = RecordingNotifier::install();
    std::shared_ptr<CSLDataPatient> patient = std::make_shared<CSLDataPatient>("P1", home.path());
    AnalysisShell shell;
    CKestoAutoAnalysis &view = shell.view;
};

BoxScript::Step clickRow(int row)
{
    return {[row](QDialog &box) {
                auto *rows = box.findChild<QTreeWidget *>("rows");
                emit rows->itemClicked(rows->topLevelItem(row), 0);
            },
            "ok"};
}

BoxScript::Step excludeRamp()
{
    return {[](QDialog &box) { box.findChild<QCheckBox *>("excludeRamp")->click(); }, "ok"};
}

TEST_F(Analysis, EveryPageFollowsTheNightsChosenInTheCalendar)
{
    EXPECT_EQ(view.shownReport(), ANALYSIS_REPORT::Synthesis);
    EXPECT_EQ(calendar().GetSelectedCount(), 7);
    EXPECT_EQ(calendar().chartData().curves.all().at(0).items().at(0).GetY(), 290 / 60.0);
    EXPECT_EQ(calendar().chartData().curves.all().at(0).items().at(2).GetY(), 5.5);
    view.runReport(ReportCommand::Pressure);
    const QString week = summary();

    click({june(7)});
    const QString night = summary();
    EXPECT_NE(night, week);
    EXPECT_TRUE(night.contains("3.3 evts/h")) << "18 events in 330 minutes\n" << night.toStdString();
    view.runReport(ReportCommand::Synthesis);
    EXPECT_EQ(summary(), night);
}

TEST_F(Analysis, OtherDataBringNewPagesAndWithoutASessionTheGlobalInformation)
{
    click({june(7)});
    view.runReport(ReportCommand::Waveforms);
    const QPointer curvesOfOtherFamily(&shownPage());
    open(smallWeek(DeviceType::Bilevel2720));
    EXPECT_FALSE(curvesOfOtherFamily);
    EXPECT_EQ(calendar().GetSelectedCount(), 7);
    EXPECT_TRUE(summary().contains(text(Txt::AverageRespiratoryRate)));

    view.showData(std::make_shared<CKestoAutoData>(), patient);
    EXPECT_EQ(view.shownReport(), ANALYSIS_REPORT::GlobalInformation);
    for (const ReportCommand command :
         {ReportCommand::Synthesis, ReportCommand::Pressure, ReportCommand::Flow, ReportCommand::Print,
          ReportCommand::PatientCard})
        view.runReport(command);
    EXPECT_EQ(shell.tools, ReportCommand::Pressure);
    EXPECT_EQ(notifier->messages(),
              (std::vector{text(Txt::NoDataAvailable), text(Txt::PleaseSelectAPeriodToAnalyse),
                           text(Txt::FunctionNotAvailableForThisTypeOf)}));
}

TEST_F(Analysis, ThePatientCardAndItsEditorTellOfFactoryValues)
{
    const auto data = downloadOf(smallWeek(DeviceType::Auto2700));
    data->currentSettings() = dynamic_cast<const DeviceSession &>(*data->GetSession(0)).GetSettings();
    view.showData(data, patient);
    const auto expectNotice = [](const QDialog &box) {
        const auto *notice = box.findChild<QLabel *>("factoryValues");
        EXPECT_TRUE(notice && notice->text().contains("Display brightness"));
    };
    const BoxScript user({{expectNotice, "ok"}});
    view.runReport(ReportCommand::PatientCard);
    CKestoAutoSDCard card(SDCARD_CARD_TYPE::Patient, true);
    expectNotice(CKestoDlgSet(data->currentSettings(), data->currentSettings(), &card));
}

TEST_F(Analysis, ThePatientCardStartsFromWhatThePresentDeviceWasToldLast)
{
    const auto data = downloadOf(smallWeek(DeviceType::Auto2700));
    const auto latest = std::make_shared<CKestoAutoSettings>(
        dynamic_cast<const DeviceSession &>(*data->GetSession(0)).GetSettings());
    latest->SetDate(june(20, 9, 5));
    const auto inForceOn = [](const char *date) { return formatText(Txt::SettingsInForceOn, QString(date)); };
    const struct {
        QString device;
        std::shared_ptr<CPPCSettings> settings;
        QString notice; ///< what it begins with
    } cases[] = {{"FORMER", latest, inForceOn("08/06/2022 10:15")},
                 {data->GetSerialNumber(), latest,
                  inForceOn("20/06/2022 09:05") + '\n' +
                      text(Txt::SomeSettingsStartFromFactoryValues).section('%', 0, 0)},
                 {data->GetSerialNumber(), nullptr, text(Txt::CardStartsFromFactoryValues)}};
    for (const auto &test : cases) {
        patient->SetCurrentDevice(data->GetDeviceType(), test.device, false);
        shell.presentSettings = test.settings;
        view.showData(data, patient);
        const auto expectNotice = [&](const QDialog &box) {
            const auto *notice = box.findChild<QLabel *>("factoryValues");
            EXPECT_EQ(notice != nullptr, !test.notice.isEmpty());
            EXPECT_TRUE(!notice || notice->text().startsWith(test.notice)) << notice->text().toStdString();
        };
        const BoxScript user({{expectNotice, "ok"}});
        view.runReport(ReportCommand::PatientCard);
    }
}

/// Sets 10.5 cmH2O on each card.
class Prescriber : public DeviceDialogs
{
public:
    explicit Prescriber(std::vector<int> &found) : m_found(found) {}
    bool editSettings(CKestoAutoSettings &settings, CDeviceSDcard &card) override
    {
        m_found.push_back(settings.GetConsPressure());
        settings.SetConsPressure(105);
        card.SetMask(CKestoAutoSettings::Pressures);
        return true;
    }

private:
    std::vector<int> &m_found;
};

TEST_F(Analysis, ThePatientCardKeepsWhatWasEnteredUntilOtherSettingsHaveBeenRead)
{
    std::vector<int> found; ///< by whoever edits the card
    DeviceDialogs::install(std::make_unique<Prescriber>(found));
    const auto putBack = qScopeGuard([] { DeviceDialogs::install(std::make_unique<DeviceDialogs>()); });
    const auto edit = [](QDialog &box) { box.findChild<QAbstractButton *>("edit1")->click(); };
    const auto expectChange = [](QDialog &box) {
        const auto *pressure = box.findChild<QLabel *>("row0");
        EXPECT_EQ(pressure->text(), "Prescribed pressure : 10.5 cmH2O");
        EXPECT_TRUE(pressure->font().bold());
        EXPECT_TRUE(
            box.findChild<QLabel *>("note")->text().startsWith("These settings were in force on 21/"));
    };
    for (const DeviceType type : {DeviceType::Auto2700, DeviceType::Bilevel2720}) {
        const auto data = downloadOf(smallWeek(type));
        patient->SetCurrentDevice(type, data->GetSerialNumber(), false);
        const auto read = [&](int pressure, int day) {
            const auto settings = std::make_shared<CKestoAutoSettings>(type);
            settings->SetModeAutoCPAP(0, false);
            if (settings->IsBilevel())
                settings->SetPairoModeCPAP();
            settings->SetConsPressure(pressure);
            settings->SetDate(june(day));
            shell.presentSettings = settings;
        };
        const auto open = [&](std::deque<BoxScript::Step> steps) {
            const BoxScript user(std::move(steps));
            view.runReport(ReportCommand::PatientCard);
        };
        view.showData(data, patient);
        found.clear();
        read(100, 20);
        open({{edit, "ok"}});
        shell.presentSettings = nullptr; // a server refuses the file for a moment
        open({"ok"});
        read(100, 21);
        open({"write", {expectChange, "cancel"}, {edit, "ok"}});
        read(120, 22); // at another computer
        open({{edit, "ok"}});
        EXPECT_EQ(found, (std::vector{100, 105, 120}));
    }
}

TEST_F(Analysis, StoresNewThresholdsBesideWhatAnotherComputerHasWritten)
{
    CSLDataPatient elsewhere("P1", home.path());
    const auto setHours = [&](std::uint32_t hours, std::uint32_t tachycardia) {
        OxyAnalyzeParameters oximetry = elsewhere.GetAP().GetOxyAnalyzeParameters();
        oximetry.tachycardiaRate = tachycardia;
        ASSERT_TRUE(changePatient(elsewhere, [&](CSLDataPatient &stored) {
            stored.SetFreeNotes("new mask");
            stored.GetAP().setObsHours(hours);
            stored.GetAP().SetOxyAnalyzeParameters(oximetry);
        }));
    };
    setHours(6, 130);
    const QString before = summary();
    const auto readAndExclude = [&](QDialog &sheet) {
        EXPECT_EQ(sheet.findChild<QLineEdit *>("hours")->text(), "6");
        setHours(7, 140); // once more, under the open sheet
        excludeRamp().first(sheet);
    };
    const BoxScript user({{readAndExclude, "ok"}, "ok"});
    view.runReport(ReportCommand::ReportSettings);

    EXPECT_NE(summary(), before);
    ASSERT_EQ(elsewhere.Load(), 0);
    EXPECT_EQ(elsewhere.GetAP().getExcludeEvtInRamp(), 1u);
    EXPECT_EQ(elsewhere.GetFreeNotes(), "new mask");
    EXPECT_EQ(elsewhere.GetAP().getObsHours(), 7u);
    EXPECT_EQ(elsewhere.GetAP().GetOxyAnalyzeParameters().tachycardiaRate, 140u);
    EXPECT_EQ(view.analysis()->parameters(), elsewhere.GetAP());

    setHours(8, 150);
    const FileStamp stored = FileStamp::of(elsewhere.patientFile());
    view.runReport(ReportCommand::ReportSettings); // read, and left as it is
    EXPECT_EQ(FileStamp::of(elsewhere.patientFile()), stored);
    EXPECT_EQ(view.analysis()->parameters(), elsewhere.GetAP());
}

TEST_F(Analysis, KeepsTheOldThresholdsWhenTheNewCannotBeStored)
{
    QFile::remove(patient->patientFile());
    const BoxScript user({excludeRamp()});
    emit shownPage().parametersRequested();
    EXPECT_FALSE(view.analysis()->excludesRamp());
    EXPECT_EQ(notifier->messages().size(), 1u);
}

TEST_F(Analysis, ChoosesThePeriodByTheSettingsInForce)
{
    DeviceDescription device = describeNights(DeviceType::Auto2700, 9, {2022, 6, 9, 22, 0, 0});
    for (TherapySession &session : device.sessions)
        for (TherapyMinute &minute : session.minutes)
            minute.settingsChanged = false;
    device.sessions[1].minutes[0].settingsChanged = device.sessions[5].minutes[0].settingsChanged = true;
    device.firstUse = {2022, 6, 1, 10, 0, 0};
    device.sessions.push_back({{2025, 1, 1, 22, 0, 0}, std::vector<TherapyMinute>(30)}); // by a wrong clock
    const auto data = downloadOf(device);
    data->SetDateTimeDownload(june(10, 9));
    view.showData(data, patient);
    const struct {
        BoxScript::Step step;
        int first, last;
    } cases[] = {{"cancel", 1, 9}, {"ok", 1, 9},        {clickRow(2), 1, 5}, {clickRow(0), 2, 5},
                 {"ok", 2, 5},     {clickRow(1), 2, 5}, {clickRow(2), 2, 9}};
    for (const auto &[step, first, last] : cases) {
        const BoxScript user({step});
        view.runReport(ReportCommand::Period);
        EXPECT_EQ(selected().front().GetDay(), first);
        EXPECT_EQ(selected().back().GetDay(), last);
        EXPECT_EQ(calendar().GetSelectedCount(), last - first + 1);
    }
}

TEST_F(Analysis, ShowsTheSessionThatRanAtATime)
{
    EXPECT_EQ(sessionAt(*view.analysis(), june(7, 15)), nullptr);
    const DeviceSession *first = sessionAt(*view.analysis(), june(2, 1));
    ASSERT_TRUE(first);
    QStringList values;
    for (const ReportRow &row : sessionRows(*first, first->GetSettings()))
        values += row.value;
    EXPECT_EQ(values.mid(1).join('|').toStdString(),
              "5 h 00|4 h 50|0 h 20|0 h 10|OK|7.7 cmH2O|17 l/min|14|7|5|2|31|17");
    CKestoAutoSettings present(first->GetSettings());
    present.SetPressureUnit(CPAP_PRESSURE_UNIT::HPa);
    EXPECT_EQ(sessionRows(*first, present).at(6).value, "7.6 hPA");
    const TimeShares shares = timeShares(*first);
    EXPECT_NEAR(shares.percent.at(8 - shares.firstClass) / shares.percent.at(4 - shares.firstClass), 13.5,
                0.1);

    const BoxScript user({"ok"});
    emit shownPage().sessionRequested(june(2, 1));
}

TEST_F(Analysis, ABilevelSessionShowsItsRatesWithTheRamp)
{
    DeviceDescription device = smallWeek(DeviceType::Bilevel2720);
    device.sessions[0].minutes.resize(25); // 240 breaths at 12 in the ramp, then 75 at 15
    open(device);
    const DeviceSession &session = *view.analysis()->selectedSessions().at(0);
    EXPECT_EQ(sessionRows(session, session.GetSettings()).at(6),
              (ReportRow{"Average respiratory rate", "13 bpm"}));
    const TimeShares shares = timeShares(session);
    EXPECT_EQ(shares.percent.at(15 - shares.firstClass), 20);
}

TEST_F(Analysis, PrintsTheSelectedNightsWithTwoTextFiles)
{
    view.runReport(ReportCommand::Pressure); // the synthesis page is out of date
    click({june(6), june(7)});
    const Printed printed =
        print({Item::PatientInformation, Item::Usage, Item::Statistics, Item::NightCalendar});
    const QString stem = patient->folder() + "/P1 - Analysis Compliance Report 20220606-20220607";
    EXPECT_EQ(printed.path, stem + ".pdf");
    EXPECT_EQ(printed.failures, QStringList());

    const PdfReader pdf(printed.path);
    EXPECT_EQ(pdf.text().count(text(Txt::StatisticalReport)), 1);
    EXPECT_TRUE(pdf.text().contains("3.3 evts/h"));
    for (const QString &page : pdf.pages())
        EXPECT_TRUE(page.contains("Martin"));
    EXPECT_EQ(readWholeFile(stem + "_syn.txt"), "\xEF\xBB\xBF" + summary().toUtf8());
    EXPECT_EQ(readWholeFile(stem + ".txt").trimmed().count('\n'), 2)
        << "a line for each session of the nights";

    const std::vector<PrintItem> items{{Item::Statistics, june(6), june(7)}};
    const QString ofModel =
        patient->folder() + "/P1 - Analysis Compliance Report For me_you 20220606-20220607";
    for (const auto &[number, chosenByHand] :
         {std::pair{" (1)", true}, {"", false}, {" (2)", true}, {" (3)", true}, {"", false}})
        EXPECT_EQ(view.printer().MakePDF(items, {}, "For me/you", chosenByHand).path,
                  ofModel + number + ".pdf");
    EXPECT_TRUE(QFile::exists(ofModel + " (2)_syn.txt"));
}

TEST_F(Analysis, AFailedPrintIsToldAndLeavesTheOldFileAndTheSelection)
{
    click({june(1), june(7)});
    const QString path = print({Item::GlobalInformation}).path;
    const QByteArray old = readWholeFile(path);
    const struct {
        std::function<Printed()> attempt;
        QString told;
    } cases[] = {
        {[&] {
             return print({Item::Waveforms, Item::Flow}, PrintItem::memorisedSelection);
         },
         text(Txt::NoDataAvailable)},
        {[&] {
             const FullDisk disk(1000);
             return print({Item::Statistics});
         },
         formatText(Txt::DiskIsFull, path)},
        {[&] {
             QDir().rename(patient->folder(), home.file("away"));
             const Printed printed = print({Item::Statistics});
             QDir().rename(home.file("away"), patient->folder());
             return printed;
         },
         formatText(Txt::PatientHasGone, QString("P1"))},
        {[&] {
             int asked = 0;
             return view.printer().MakePDF({{Item::Statistics, {}, {}}}, [&] { return ++asked < 3; });
         },
         {}}};
    for (const auto &[attempt, told] : cases) {
        SCOPED_TRACE(told.toStdString());
        const Printed printed = attempt();
        EXPECT_EQ(printed.path, QString());
        EXPECT_EQ(printed.failures.size(), told.isEmpty() ? 0 : 1);
        EXPECT_TRUE(printed.failures.join(' ').contains(told));
        EXPECT_EQ(readWholeFile(path), old);
        EXPECT_EQ(selected(), (Days{june(1), june(7)}));
    }
}

/// Four nights of which those named have ten minutes of flow.
DeviceDescription withFlow(std::initializer_list<std::size_t> nights, int lastDay = 4)
{
    DeviceDescription device = describeNights(DeviceType::Auto2700, 4, {2022, 6, lastDay, 22, 0, 0});
    device.flow.clear();
    for (const std::size_t night : nights)
        device.flow.push_back({device.sessions[night].start, std::vector<std::uint8_t>(6000, 130)});
    return device;
}

TEST_F(Analysis, TheFlowKeepsItsNightsAndMovesToTheOneAskedFor)
{
    const auto nightUnderCursor = [this] {
        shownPage().UpDateParentViewPosition();
        return view.analysis()->pendingPosition.GetNCDate().GetDay();
    };
    open(withFlow({1, 2, 3}));
    emit shownPage().recordingRequested(june(4));
    EXPECT_EQ(shell.tools, ReportCommand::Flow);
    EXPECT_EQ(nightUnderCursor(), 4);
    click({june(1), june(2)});
    EXPECT_EQ(selected(), (Days{june(2), june(3), june(4)}));
    EXPECT_EQ(calendar().GetSelectedCount(), 3);
    EXPECT_EQ(nightUnderCursor(), 2);

    const BoxScript user({"cancel", "ok", "ok", "ok"});
    view.runReport(ReportCommand::PrintScreen);
    emit shownPage().printRequested();
    emit shownPage().printRequested();
    shownPage().findChild<QComboBox *>("scaleFactor")->setCurrentIndex(3);
    emit shownPage().printRequested();
    const QString stem =
        patient->folder() + "/P1 - Flow wave " + shownPage().GetCurrentDateAndDuration().chopped(1);
    EXPECT_EQ(notifier->opened(), (std::vector{stem + ".pdf", stem + ".pdf", stem + " (2).pdf"}));
}

TEST_F(Analysis, ALowWindowScrollsToCurvesThatCanBeRead)
{
    view.resize(870, 400);
    view.runReport(ReportCommand::Waveforms);
    EXPECT_TRUE(QTest::qWaitFor([this] { return view.findChild<QWidget *>("largerView")->height() >= 250; },
                                patience));
    view.runReport(ReportCommand::Synthesis);
    EXPECT_TRUE(QTest::qWaitFor([this] { return shownPage().height() < 250; }, patience))
        << "a report scrolls on its own";
}

TEST_F(Analysis, ALookAtTheFlowLeavesTheChosenNightsAlone)
{
    open(withFlow({3}));
    click({june(1), june(2), june(3)});
    const QString chosen = summary();
    view.runReport(ReportCommand::Flow);
    EXPECT_EQ(selected(), Days{june(4)});
    view.runReport(ReportCommand::Synthesis);
    EXPECT_EQ(selected(), (Days{june(1), june(2), june(3)}));
    EXPECT_EQ(calendar().GetSelectedCount(), 3);
    EXPECT_EQ(summary(), chosen);

    view.runReport(ReportCommand::Flow);
    const BoxScript user({"ok"});
    view.runReport(ReportCommand::Print);
    EXPECT_TRUE(notifier->opened().back().endsWith("Report Synthesis 20220601-20220603.pdf"));
    EXPECT_EQ(selected(), Days{june(4)});
    click({june(2)});
    view.runReport(ReportCommand::Pressure);
    EXPECT_EQ(selected(), Days{june(2)}) << "chosen meanwhile";

    view.runReport(ReportCommand::Flow);
    click({}); // beside the days
    EXPECT_EQ(selected(), Days{june(4)});
    view.runReport(ReportCommand::Synthesis);
    EXPECT_EQ(selected(), Days{june(2)}) << "nothing seemed to change";
}

TEST_F(Analysis, ChoosesTheFlowAmongMergedDownloads)
{
    const auto merged = downloadOf(withFlow({}, 4));
    ASSERT_EQ(merged->ConcatenateWith(*downloadOf(withFlow({3}, 8)), 1, 3), 0);
    ASSERT_EQ(merged->ConcatenateWith(*downloadOf(withFlow({3}, 12)), 2, 3), 0);
    view.showData(merged, patient);
    view.runReport(ReportCommand::Flow);
    EXPECT_EQ(selected().size(), 5u);

    const BoxScript user({clickRow(1)});
    view.runReport(ReportCommand::Period);
    EXPECT_EQ(selected(), Days{june(8)});
}

TEST_F(Analysis, DatesChosenForTheFlowHoldWhileItsPageIsShown)
{
    const auto merged = downloadOf(withFlow({3}, 4));
    ASSERT_EQ(merged->ConcatenateWith(*downloadOf(withFlow({3}, 8)), 1, 3), 0);
    ASSERT_EQ(merged->ConcatenateWith(*downloadOf(withFlow({3}, 12)), 2, 3), 0);
    merged->SetFilterBounds(june(5), june(12));
    view.showData(merged, patient);
    view.runReport(ReportCommand::Flow);

    const BoxScript user({clickRow(2), clickRow(1), "ok", clickRow(2)});
    view.runReport(ReportCommand::Period);
    EXPECT_EQ(selected(), Days{june(8)});
    view.runReport(ReportCommand::Period);
    EXPECT_EQ(selected(), Days{june(8)}) << "4 June alone lies outside the period";

    view.runReport(ReportCommand::Synthesis);
    emit shownPage().recordingRequested(june(12));
    EXPECT_EQ(selected().size(), 5u);
    shownPage().UpDateParentViewPosition();
    EXPECT_EQ(view.analysis()->pendingPosition.GetNCDate(), june(12));
    view.runReport(ReportCommand::Period);
    EXPECT_EQ(selected(), Days{june(8)}) << "all dates were ticked again";
}

TEST_F(Analysis, ItemsWithNightsOrAFormatOfTheirOwnLeaveTheNextItemAlone)
{
    CPDFOptions options;
    options.WF_ORIENT = true;
    ASSERT_TRUE(options.save());
    open(withFlow({2}));
    click({june(1), june(2), june(3)});
    const Printed printed =
        view.printer().MakePDF({{Item::Flow, june(1), june(3), PrintItem::allData},
                                {Item::Waveforms, june(3), june(3), PrintItem::lastPeriod},
                                {Item::Statistics, june(1), june(3)},
                                {Item::Waveforms, {}, {}, PrintItem::memorisedSelection}});
    const PdfReader pdf(printed.path);
    const QStringList pages = pdf.pages();
    ASSERT_EQ(pages.size(), 3);
    EXPECT_GT(pdf.picture(2).width(), pdf.picture(3).width());
    EXPECT_TRUE(pages[2].contains("01/06/2022 - 03/06/2022"));
    EXPECT_EQ(selected().size(), 3u);

    const FullDisk disk(1000);
    EXPECT_EQ(print({Item::Flow}).path, QString());
    EXPECT_EQ(selected().size(), 3u);
}

TEST_F(Analysis, TheFlowIsPrintedForTheChosenNightsAlone)
{
    open(withFlow({1, 2, 3}));
    const struct {
        Days chosen;
        PrintItem item;
        const char *printed; ///< where each page begins and ends
    } cases[] = {
        {{june(2)}, {Item::Flow, june(2), june(2), PrintItem::allData}, "02 02"},
        {{june(2), june(4)}, {Item::Flow, june(2), june(4), PrintItem::allData}, "02 04|04 04"},
        {{june(2), june(3)}, {Item::Flow, june(2, 22), june(3), PrintItem::lastPeriod}, "03 03"},
        {{june(1), june(2), june(3), june(4)},
         {Item::Flow, june(3), june(4), PrintItem::lastPeriod},
         "03 04|04 04"},
        {{june(1)}, {Item::Flow, june(1), june(1), PrintItem::allData}, ""},
    };
    for (const auto &[chosen, item, expected] : cases) {
        click(chosen);
        const Printed printed = view.printer().MakePDF({item});
        QStringList pages;
        if (!printed.path.isEmpty())
            for (const QString &page : PdfReader(printed.path).pages()) {
                static const QRegularExpression dates(R"(\((\d\d)/06/2022[^>]*->\s*(\d\d)/06/2022)");
                const QRegularExpressionMatch match = dates.match(page);
                pages << match.captured(1) + ' ' + match.captured(2);
            }
        EXPECT_EQ(pages.join('|').toStdString(), expected);
        EXPECT_EQ(printed.failures.contains(text(Txt::NoDataAvailable)), pages.isEmpty());
    }
}

TEST_F(Analysis, TheWaveformsOfTheLastHoursAreThoseOfTheLastNight)
{
    open(withFlow({3}));
    const auto printedFrom = [&](const CMyOleDateTime &first) {
        const PrintItem item{Item::Waveforms, first, june(3), PrintItem::lastPeriod};
        return PdfReader(view.printer().MakePDF({item}).path).pages();
    };
    EXPECT_EQ(printedFrom(june(2, 22)), printedFrom(june(3)));
    EXPECT_NE(printedFrom(june(2)), printedFrom(june(3)));
}

TEST_F(Analysis, TellsOfATextFileThatCannotBeWrittenAndKeepsNamesInTheFolder)
{
    patient->SetPUID("12:34*");
    const QString stem = patient->folder() + "/12_34_ - Analysis Compliance Report 20220601-20220607";
    QDir().mkpath(stem + ".txt");
    patient->store();
    const Printed printed = print({Item::Statistics});
    EXPECT_EQ(printed.path, stem + ".pdf");
    EXPECT_TRUE(printed.failures.size() == 1 && printed.failures[0].contains(stem + ".txt"));
    EXPECT_TRUE(QFile::exists(stem + "_syn.txt"));
}

} // namespace
