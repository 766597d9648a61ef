#include "plugin/analysis/analysis_view.h"

#include "common/foundation/files/app_folders.h"
#include "common/foundation/files/profile_file.h"
#include "common/foundation/files/stored_file.h"
#include "gearbase/data/card/card_import.h"
#include "plugin/device/download/download_data.h"
#include "plugin/reports/figures/period_analysis.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/modal_box.h"
#include "tests/support/patience.h"
#include "tests/support/recording_notifier.h"
#include "tests/support/recording_shell.h"
#include "tests/support/simulation/memory_card.h"
#include "tests/support/simulation/memory_image.h"

#include <QDir>
#include <QLabel>
#include <QPushButton>
#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace
{

class AnalysisView : public testing::Test
{
protected:
    AnalysisView()
    {
        card.device = describeNights(DeviceType::Auto2700, 3, {2024, 3, 7, 22, 0, 0});
        card.addRecording({2024, 3, 5, 22, 30, 0}).channels = {{"FLW"}, {"SPO"}};
        view.resize(900, 600);
        view.show();
    }
    ~AnalysisView() override
    {
        SDFileMgr::GetSDFileMgr().RollbackCopiedFiles();
        appProfile().removeSection("GeneralDovozeraro");
        RecordingNotifier::restore();
    }

    /// As the main window does it.
    void readCard(CardReading reading = CardReading::ComplianceAndCurves)
    {
        ASSERT_TRUE(SDFileMgr::GetSDFileMgr().LoadRamFile(card.write(folder.path())));
        view.readMemoryCard(reading);
    }
    bool endsReading()
    {
        return QTest::qWaitFor([this] { return !shell.downloads.empty() || !shell.readingsEnded.empty(); },
                               patience);
    }
    template <typename Control>
    Control *control(const char *name) const
    {
        return view.findChild<Control *>(name);
    }
    static bool hasArchive() { return QDir(SDFileMgr::GetSDFileMgr().GetDestArchDir()).exists(); }

    MemoryCard card;
    QTemporaryDir folder;
    RecordingShell shell;
    std::shared_ptr<RecordingNotifier> notifier = RecordingNotifier::install();
    CKestoAutoAnalysis view{shell, nullptr};
};

TEST_F(AnalysisView, AnalysesADownloadOrSaysThatThereIsNone)
{
    shell.load = [this](std::shared_ptr<CKestoBaseData> data) {
        data->SetDeviceType(card.device.type);
        data->SetTotalSessionsCount(3);
        data->SetRawData(MemoryImage(card.device).download());
        EXPECT_EQ(data->SortSessionFromDLD(), 3);
        view.showData(data, nullptr);
        return true;
    };
    view.openDataFile();
    const auto *calendar = control<QWidget>("complianceCalendar");
    EXPECT_TRUE(calendar->isVisible());
    EXPECT_EQ(view.analysis()->daysOfUse(), 3);

    shell.load = {};
    view.openDataFile();
    EXPECT_FALSE(calendar->isVisible());
    EXPECT_TRUE(control<QLabel>("noData")->isVisible());
}

TEST_F(AnalysisView, HandsOverACardAndErasesItOnlyWhenItHasBeenFiled)
{
    readCard();
    EXPECT_FALSE(view.mayCloseWindow());
    ASSERT_TRUE(endsReading());
    EXPECT_TRUE(view.mayCloseWindow());
    EXPECT_TRUE(notifier->errors().empty());
    ASSERT_EQ(shell.downloads.size(), 1u);
    const Download &download = shell.downloads.front();
    EXPECT_EQ(download.data->GetSessionCount(), 3);
    EXPECT_TRUE(hasArchive());

    const auto onCard = [this] {
        return QDir(folder.path()).entryList(QDir::AllEntries | QDir::NoDotAndDotDot);
    };
    const QStringList before = onCard();
    appProfile().setNumber("GeneralDovozeraro", "ActionAfterSDCardDownload", 0);
    download.eraseSource();
    appProfile().setNumber("GeneralDovozeraro", "ActionAfterSDCardDownload", 1);
    pressInNextBox("no");
    download.eraseSource();
    EXPECT_EQ(onCard(), before);

    QDir().mkpath(folder.filePath("patients/P1_KV"));
    ASSERT_TRUE(
        SDFileMgr::GetSDFileMgr().SetDataToPatient(folder.filePath("patients"), "P1", *download.data));
    pressInNextBox("yes");
    download.eraseSource();
    EXPECT_EQ(onCard(), QStringList{"patients"});

    SDFileMgr::GetSDFileMgr().RollbackCopiedFiles();
    shell.downloads.clear();
    readCard(CardReading::ComplianceOnly);
    ASSERT_TRUE(endsReading());
    shell.downloads.front().eraseSource(); // no box waits for an answer: its recordings have not been read
}

TEST_F(AnalysisView, DropsAReadingThatIsStoppedOrFails)
{
    const struct {
        const char *name;
        std::function<void()> disturb;
        Request heldBack;
        bool isTold;
    } cases[] = {
        {"Cancel", [this] { control<QPushButton>("cancel")->click(); }, Request::None, false},
        {"way back", [this] { EXPECT_EQ(view.goBack(), Back::Stepped); }, Request::None, false},
        {"other request", [this] { EXPECT_TRUE(view.holdBack(Request::Configuration)); },
         Request::Configuration, false},
        {"no room for the archive", [] {}, Request::None, true},
        {"no session", [] {}, Request::None, true},
    };
    for (const auto &expected : cases) {
        SCOPED_TRACE(expected.name);
        const QString archives = AppFolders::inHome("tmp");
        if (expected.name == std::string("no room for the archive"))
            writeWholeFile(archives, "a file where the folder should be");
        else
            QFile::remove(archives);
        if (expected.name == std::string("no session"))
            card.device.sessions.clear();
        shell.readingsEnded.clear();
        notifier = RecordingNotifier::install();
        readCard();
        expected.disturb();
        ASSERT_TRUE(endsReading());
        EXPECT_TRUE(shell.downloads.empty());
        EXPECT_EQ(shell.readingsEnded, std::vector{expected.heldBack});
        EXPECT_EQ(!notifier->messages().empty() || !notifier->errors().empty(), expected.isTold);
        EXPECT_FALSE(hasArchive());
        EXPECT_TRUE(control<QLabel>("noData")->isVisible());
        EXPECT_EQ(view.goBack(), Back::Analysis);
    }
}

TEST_F(AnalysisView, MayGoWhileItReads)
{
    auto *other = new CKestoAutoAnalysis(shell, nullptr);
    ASSERT_TRUE(SDFileMgr::GetSDFileMgr().LoadRamFile(card.write(folder.path())));
    other->readMemoryCard(CardReading::ComplianceAndCurves);
    delete other;
    QTest::qWait(50);
    EXPECT_TRUE(shell.downloads.empty() && shell.readingsEnded.empty());
    EXPECT_FALSE(hasArchive());
}

} // namespace
