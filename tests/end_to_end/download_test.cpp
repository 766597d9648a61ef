#include "tests/end_to_end/running_program.h"

#include "common/foundation/patient_record.h"
#include "common/foundation/profile_file.h"
#include "tests/support/memory_card.h"
#include "tests/support/simulated_device.h"

#include <QFileInfo>
#include <QLockFile>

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

/// The way of a download to the patient and into the analysis.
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
                         [](const auto &test) {
                             return test.param == DeviceType::None
                                        ? "OwnDevice"
                                        : "Device" + std::to_string(static_cast<int>(test.param));
                         });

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
}

} // namespace
