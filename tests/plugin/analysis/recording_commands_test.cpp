#include "common/controls/dialogs/waiting_box.h"
#include "common/controls/lists/tree_list.h"
#include "common/foundation/patient/patient_change.h"
#include "common/pdf_report/reports/report_window.h"
#include "gearbase/analysis/recording/signal_views.h"
#include "plugin/device/settings/device_dialogs.h"
#include "tests/support/analysis_shell.h"
#include "tests/support/box_script.h"
#include "tests/support/pdf_reader.h"
#include "tests/support/recorded_patient.h"
#include "tests/support/recording_canvas.h"
#include "tests/support/recording_notifier.h"
#include "tests/support/test_home.h"

#include <QDirIterator>
#include <QLabel>
#include <QLineEdit>
#include <QScopeGuard>
#include <QTabWidget>

namespace
{

RecorderCard nightOf(int day)
{
    return {.start = {2024, 3, day, 22, 30, 0},
            .blocks = 60,
            .channels = {{"FLW"}, {"PRE"}, {"DET"}, {"SPO"}},
            .desaturations = {{100, 30}}};
}

void tickSecondNight(QDialog &box)
{
    auto *list = box.findChild<CListTreeNavCtrl *>("periods");
    list->SetCheckAll(false);
    list->SetCheck("20240305", true);
}

class Recordings : public testing::Test
{
protected:
    Recordings()
    {
        view.resize(1280, 700);
        view.show();
        view.showData(recorded.data, recorded.patient);
    }
    ~Recordings() override { RecordingNotifier::restore(); }

    /// The day of the recording on screen; 0 for another page.
    int shownDay() const
    {
        const auto *night = view.findChild<WholeNightView *>();
        return night && night->isVisible() ? night->title().section(" : ", 1).left(2).toInt() : 0;
    }
    QString report() const
    {
        RecordingCanvas canvas;
        view.findChild<WholeNightView *>()->parent()->findChild<CReportWnd *>("report")->Draw(canvas, 500);
        const std::vector<QString> texts = canvas.texts();
        return QStringList(texts.begin(), texts.end()).join('|');
    }
    void clickSymbolOf(int day)
    {
        emit view.findChild<CKestoReportChildWnd *>()->recordingRequested({2024, 3, day, 0, 0, 0});
    }

    const TestHome home;
    std::shared_ptr<RecordingNotifier> notifier = RecordingNotifier::install();
    RecordedPatient recorded{DeviceType::Auto2700, {nightOf(3), nightOf(5), nightOf(8)}};
    AnalysisShell shell;
    CKestoAutoAnalysis &view = shell.view;
};

} // namespace

TEST_F(Recordings, TheLatestOpensAndOthersAreChosenByNightOrFromTheList)
{
    view.runReport(ReportCommand::Oximetry);
    EXPECT_EQ(shownDay(), 8);
    EXPECT_EQ(shell.tools, ReportCommand::Oximetry);
    clickSymbolOf(3);
    EXPECT_EQ(shownDay(), 3);

    const BoxScript user({{tickSecondNight, "ok"}});
    view.runReport(ReportCommand::Period);
    EXPECT_EQ(shownDay(), 5);

    recorded.restart();
    view.showData(recorded.data, recorded.patient);
    view.runReport(ReportCommand::Oximetry);
    EXPECT_EQ(shownDay(), 5);
}

TEST_F(Recordings, APrintOfTheirPageIsAReportAndOfTheOthersTheScreen)
{
    for (const auto &[page, question] : {std::pair{ReportCommand::Oximetry, Txt::SaveReportAsPdf},
                                         {ReportCommand::Waveforms, Txt::SaveScreenAsPdf}}) {
        view.runReport(page);
        QStringList asked;
        const auto read = [&](QDialog &box) {
            for (const auto *label : box.findChildren<QLabel *>())
                asked += label->text();
        };
        const BoxScript user({{read, "cancel"}});
        view.runReport(ReportCommand::PrintScreen);
        EXPECT_TRUE(asked.contains(text(question))) << asked.join('|').toStdString();
    }
}

TEST_F(Recordings, APrintHasWhatAnotherComputerHasStoredMeanwhile)
{
    RecorderCard polygraphy = nightOf(9);
    polygraphy.channels.push_back({"POS"});
    RecordedPatient his(DeviceType::Auto2700, {polygraphy}), newcomers(DeviceType::Auto2700, {polygraphy});
    const auto shown = his.data;
    view.showData(shown, his.patient);
    view.runReport(ReportCommand::Oximetry);
    his.restart();
    for (const RecordedPatient *opening : {&his, &newcomers}) {
        ASSERT_FALSE(opening->analysis->load());
        opening->analysis->addEvent(EventClass::Apnoea, EventSubClass::Central, 0, opening == &his ? 50 : 300,
                                    15);
    }
    ASSERT_TRUE(changePatient(*his.patient, [](CSLDataPatient &stored) {
        stored.SetOxyNotes(CSLDataPatientInfo::BuildOXY_CDXnotes({}, "Slept badly", {}));
    }));
    const BoxScript user({"ok", "ok"});
    view.runReport(ReportCommand::PrintScreen);
    ASSERT_EQ(notifier->opened().size(), 1U);
    const QString paper = PdfReader(notifier->opened().front()).text().simplified();
    EXPECT_TRUE(paper.contains("Conclusion Slept badly")) << paper.toStdString();
    EXPECT_TRUE(paper.contains("AHI total 6.0 evts/h")) << paper.toStdString();

    // None of the marks of somebody who has his identifier by now come to the page.
    ASSERT_TRUE(
        changePatient(*newcomers.patient, [](CSLDataPatient &stored) { stored.info.lastName = "Baker"; }));
    ASSERT_TRUE(QDir().rename(his.filed.patient, his.filed.patient + " before") &&
                QDir().rename(newcomers.filed.patient, his.filed.patient));
    const std::vector<Scored> before = scored(shown->GetAllEvents());
    view.runReport(ReportCommand::PrintScreen);
    EXPECT_EQ(scored(shown->GetAllEvents()), before);
}

TEST_F(Recordings, AMissingFileIsNamedAndLeavesWhatWasShown)
{
    QDirIterator files(recorded.filed.patient, {"*.SPO"}, QDir::Files, QDirIterator::Subdirectories);
    while (files.hasNext())
        if (files.next().contains("240308"))
            QFile::remove(files.filePath());
    const BoxScript user({{tickSecondNight, "cancel"}, {tickSecondNight, "ok"}});
    view.runReport(ReportCommand::Oximetry);
    EXPECT_EQ(shownDay(), 0);
    EXPECT_NE(shell.tools, ReportCommand::Oximetry);

    view.runReport(ReportCommand::Oximetry);
    ASSERT_EQ(shownDay(), 5);
    auto &page = *view.findChild<PVarnSignalsView *>();
    page.centreOn(400);
    const QImage before = page.grab().toImage();
    clickSymbolOf(8);
    EXPECT_EQ(shownDay(), 5);
    EXPECT_EQ(page.grab().toImage(), before);
    ASSERT_EQ(notifier->errors().size(), 3U);
    EXPECT_TRUE(notifier->errors().back() == Txt::FileIsMissing);
}

TEST_F(Recordings, CancelOpensNothingAndSaysNothing)
{
    const auto cancel = [this] { view.window()->findChild<CWaitingDlg *>()->reject(); };
    QMetaObject::invokeMethod(qApp, cancel, Qt::QueuedConnection);
    view.runReport(ReportCommand::Oximetry);
    EXPECT_EQ(shownDay(), 0);
    EXPECT_EQ(view.shownReport(), ANALYSIS_REPORT::GlobalInformation);
    EXPECT_TRUE(notifier->errors().empty() && notifier->messages().empty());
    view.runReport(ReportCommand::Oximetry);
    EXPECT_EQ(shownDay(), 8);
}

TEST_F(Recordings, TheReportFollowsThresholdsAndNotes)
{
    view.runReport(ReportCommand::Oximetry);
    EXPECT_FALSE(report().contains("(6%)"));
    const auto deepen = [](QDialog &box) {
        box.findChild<QTabWidget *>()->setCurrentIndex(1);
        box.findChild<QLineEdit *>("desaturation")->setText("6");
    };
    const BoxScript user({{deepen, "ok"}});
    view.runReport(ReportCommand::ReportSettings);
    EXPECT_TRUE(report().contains("(6%)")) << report().toStdString();

    recorded.patient->SetOxyNotes(CSLDataPatientInfo::BuildOXY_CDXnotes("Slept badly", {}, {}));
    view.notesChanged();
    EXPECT_TRUE(report().contains("Slept badly"));
}

TEST_F(Recordings, TheAutomaticAnalysisRunsWithTheParametersOfItsSheet)
{
    // While the question stands another computer scores an event.
    struct Yes : DeviceDialogs {
        explicit Yes(RecordingAnalysis &other) : other(other) {}
        bool confirm(const QString &, const QString &) override
        {
            other.addEvent(EventClass::Hypopnoea, EventSubClass::Central, 0, 50, 15);
            return true;
        }
        RecordingAnalysis &other;
    };
    recorded.restart();
    ASSERT_FALSE(recorded.analysis->load());
    DeviceDialogs::install(std::make_unique<Yes>(*recorded.analysis));
    const auto putBack = qScopeGuard([] { DeviceDialogs::install(std::make_unique<DeviceDialogs>()); });
    view.runReport(ReportCommand::Oximetry);
    const auto lengthen = [](QDialog &box) { box.findChild<QLineEdit *>("apnoeaDuration")->setText("17"); };
    for (const auto &[button, seconds] : {std::pair{"cancel", 10}, {"ok", 17}}) {
        const BoxScript user({{lengthen, button}});
        emit view.findChild<PVarnSignalsView *>()->automaticAnalysisRequested();
        AlgoAdvParameters stored;
        stored.LoadFromFile(recorded.data->GetAlgoFileName());
        EXPECT_EQ(stored.getAPNMinDuration(), seconds);
    }
    recorded.restart();
    ASSERT_FALSE(recorded.analysis->load());
    EXPECT_EQ(std::ranges::count(recorded.data->GetAllEvents(), EventOrigin::Manual, &Event::origin), 1);
}
