#include "gearbase/analysis/recording/oximetry_base_page.h"
#include "plugin/analysis/analysis_view.h"
#include "plugin/reports/figures/period_analysis.h"
#include "tests/end_to_end/running_program.h"

#include "common/foundation/files/profile_file.h"
#include "common/foundation/files/stored_file.h"
#include "common/foundation/patient/patient_record.h"
#include "tests/support/pdf_reader.h"
#include "tests/support/simulation/memory_card.h"
#include "tests/support/simulation/simulated_device.h"

#include <QDialog>
#include <QFileInfo>
#include <QLockFile>
#include <QTreeWidget>

#include <cstdio>

// The variables of the environment let these tests run with a device or a memory card of one's own:
//   KVO_TEST_PORT   the port of the device
//   KVO_TEST_CARD   the folder of the card
//   KVO_TEST_ROOT   where the patients stay for inspection

namespace
{

constexpr int nights = 5;

/// What is erased from somebody's own device or card stays in the patients' folder, asked for or not.
QString rootFor(const QString &source)
{
    const QString wanted = qEnvironmentVariable("KVO_TEST_ROOT");
    if (!wanted.isEmpty() || source.isEmpty())
        return wanted;
    QTemporaryDir folder;
    folder.setAutoRemove(false);
    std::printf("The patients stay in %s\n", qPrintable(folder.path()));
    return folder.path();
}

/// The way of a download to the patient and into the analysis, and onto paper.
class DownloadRoad : public RunningProgram
{
protected:
    explicit DownloadRoad(const QString &source) : RunningProgram(rootFor(source)), m_turn(root + "/.lock")
    {
        m_turn.setStaleLockTime(0);
        m_turn.lock(); // other tests may keep their patients there, too
    }

    void expectFiledAndShown()
    {
        const auto patient = window->document().patient();
        ASSERT_TRUE(patient);
        EXPECT_EQ(patient->info.lastName, "Dupont");
        EXPECT_GT(sessionsOnScreen(), 0);
        EXPECT_GE(sessionsOnDisk(), sessionsOnScreen());
    }

    /// Opens every page, then prints every item for all nights.
    void expectAnalysedAndPrinted()
    {
        const int sessions = sessionsOnScreen();
        for (const char *report : {"flow", "waveforms", "pressure", "synthesis"}) {
            press(report);
            ASSERT_TRUE(restsAt(Place::Analysis)) << report;
        }
        const QString figure = figureOnScreen(Txt::Max).simplified(); // pressure; of a bilevel device, leak
        ASSERT_FALSE(figure.isEmpty());

        person.answers["items"] = [](QDialog &box) {
            const auto *items = box.findChild<QTreeWidget *>("items");
            for (int i = 0; i < items->topLevelItemCount(); ++i)
                items->topLevelItem(i)->setCheckState(0, Qt::Checked);
            return "ok";
        };
        press("print");
        ASSERT_EQ(opened.size(), 1);
        EXPECT_EQ(QFileInfo(opened[0]).path(), window->document().patient()->folder());
        const QString printed = PdfReader(opened[0]).text().simplified();
        for (const QString &expected : {QString("Dupont"), figure, text(Txt::DownloadedSessions)})
            EXPECT_TRUE(printed.contains(expected)) << expected.toStdString();
        const QString stem = opened[0].chopped(4);
        EXPECT_GT(readWholeText(stem + ".txt").count('\n'), sessions);
        EXPECT_TRUE(readWholeText(stem + "_syn.txt").simplified().contains(figure));
    }

    /// Opens the latest recording, lets the program score it, and prints it.
    void expectRecordingShownAndPrinted()
    {
        press("oximetry");
        ASSERT_TRUE(restsAt(Place::Analysis));
        auto *page = window->findChild<CKestoOxyReport *>();
        ASSERT_TRUE(page && page->isVisible());
        emit page->automaticAnalysisRequested();
        const CKestoBaseData &data =
            dynamic_cast<CKestoAutoAnalysis &>(window->activeView()).analysis()->data();
        EXPECT_TRUE(QFileInfo::exists(data.GetManualEventPathFileName()));

        opened.clear();
        window->activeView().runReport(ReportCommand::PrintScreen);
        ASSERT_EQ(opened.size(), 1);
        const QStringList pages = PdfReader(opened[0]).pages();
        ASSERT_GE(pages.size(), 2);
        EXPECT_TRUE(pages.first().contains("Dupont"));
        EXPECT_TRUE(pages.last().contains(data.GetStartRecordTime().Format(text(Txt::DateTimePattern))));
    }

private:
    QLockFile m_turn;
};

const QString ownPort = qEnvironmentVariable("KVO_TEST_PORT"),
              ownCard = qEnvironmentVariable("KVO_TEST_CARD");

class DeviceRoad : public DownloadRoad, public testing::WithParamInterface<DeviceType>
{
protected:
    DeviceRoad() : DownloadRoad(ownPort) {}
};

INSTANTIATE_TEST_SUITE_P(, DeviceRoad,
                         testing::ValuesIn(ownPort.isEmpty()
                                               ? std::vector{DeviceType::Auto2700, DeviceType::Auto2730,
                                                             DeviceType::Bilevel2710, DeviceType::Bilevel2720}
                                               : std::vector{DeviceType::None}),
                         deviceName);

TEST_P(DeviceRoad, LeadsToANewPatientAndTheAnalysis)
{
    std::unique_ptr<SimulatedDevice> device;
    if (ownPort.isEmpty()) {
        DeviceDescription description = describeNights(GetParam(), nights, {2024, 3, 9, 22, 30, 0});
        description.serialNumber = "SIM" + QByteArray::number(static_cast<int>(GetParam()));
        device = std::make_unique<SimulatedDevice>(description);
    }
    plugIn(device ? device->port() : ownPort);
    appProfile().setNumber("General", "ActionAfterDeviceDownload", 0); // asks whether to erase

    download();
    expectFiledAndShown();
    if (device) {
        EXPECT_EQ(sessionsOnScreen(), nights);
        EXPECT_EQ(device->memory().storedSessions, 0);
    }
    expectAnalysedAndPrinted();
}

class CardRoad : public DownloadRoad
{
protected:
    CardRoad() : DownloadRoad(ownCard) {}
};

TEST_F(CardRoad, LeadsToANewPatientAndTheAnalysis)
{
    MemoryCard card{describeNights(DeviceType::Auto2700, nights, {2024, 3, 9, 22, 30, 0})};
    card.addRecording({2024, 3, 9, 22, 30, 0});
    const QString dump = ownCard.isEmpty() ? card.write(home.file("card/20240309")) : QString();
    insertCard(ownCard.isEmpty() ? home.file("card") : ownCard);

    press("memoryCard");
    press("import");
    ASSERT_TRUE(restsAt(Place::Analysis));
    expectFiledAndShown();
    if (ownCard.isEmpty()) {
        EXPECT_EQ(sessionsOnScreen(), nights);
        EXPECT_FALSE(QFileInfo::exists(dump)) << "erased";
    }
    expectAnalysedAndPrinted();
    if (ownCard.isEmpty() || window->findChild<QWidget *>("oximetry")->isVisible())
        expectRecordingShownAndPrinted();
}

} // namespace
