#include "app/patients/filing/device_data_file.h"
#include "common/foundation/files/profile_file.h"
#include "common/foundation/files/shared_names.h"
#include "common/foundation/patient/patient_record.h"
#include "gearbase/data/download/device_data.h"
#include "tests/end_to_end/monkey.h"
#include "tests/end_to_end/running_program.h"
#include "tests/support/simulation/data_server.h"
#include "tests/support/simulation/sample_recordings.h"
#include "tests/support/simulation/sample_therapy.h"
#include "tests/support/simulation/simulated_device.h"

#include <QDirIterator>

#include <cstdio>

// Nothing catches an exception here: one that leaves a window ends the test. A long run, outside ctest:
//   KVO_MONKEY_STEPS=20000 KVO_MONKEY_SEED=7 build-address/bin/test_end_to_end --gtest_filter='*Monkey*'

namespace
{

struct Playground {
    const char *name;
    DeviceType type;
    bool isConnected; ///< it begins on the device's panel, else in the analysis of the card
};

class MonkeyRun : public RunningProgram, public testing::WithParamInterface<Playground>
{
protected:
    void expectEverythingLoads() const
    {
        QDirIterator file(home.path(), {"*.kv1", "*.kv2"}, QDir::Files, QDirIterator::Subdirectories);
        while (file.hasNext()) {
            const QFileInfo stored = file.nextFileInfo();
            const QFileInfo folder(stored.path());
            if (stored.suffix() == "kv2") {
                const auto header = ReadDataFileHeader(stored.filePath());
                const auto data = header ? CKVOMainDoc::CreateDeviceData(header->deviceType) : nullptr;
                EXPECT_TRUE(data && LoadDataFile(*data, stored.filePath()))
                    << stored.filePath().toStdString();
            } else if (folder.fileName() == stored.completeBaseName() + g_PatientFolderSuffix) {
                EXPECT_EQ(CSLDataPatient(stored.completeBaseName(), folder.path()).Load(), 0)
                    << stored.filePath().toStdString();
            }
        }
    }
};

INSTANTIATE_TEST_SUITE_P(, MonkeyRun,
                         testing::Values(Playground{"AutoAnalysis", DeviceType::Auto2700, false},
                                         Playground{"BilevelAnalysis", DeviceType::Bilevel2710, false},
                                         Playground{"AutoDevice", DeviceType::Auto2700, true},
                                         Playground{"BilevelDevice", DeviceType::Bilevel2720, true}),
                         [](const auto &test) { return std::string(test.param.name); });

TEST_P(MonkeyRun, BreaksNothing)
{
    DeviceDescription description = sampleTherapy(GetParam().type, QDate::currentDate().addDays(-1), 12);
    description.flow.resize(1);
    sampleCard(description).write(home.file("card/20240309"));
    putToSleep(description);
    const SimulatedDevice device(description);
    const DataServer server;
    appProfile().setText("DataServer", "Host", server.url().toString());
    for (const char *code : {"Maintenance", "HiddenOptions"})
        appProfile().setText("Access", code, "banana");
    window->showNormal();
    window->resize(1280, 800);
    plugIn(device.port());
    insertCard(home.file("card"));
    press(GetParam().isConnected ? "connection" : "memoryCard");
    if (!GetParam().isConnected)
        press("import");
    ASSERT_TRUE(restsAt(GetParam().isConnected ? Place::DevicePanel : Place::Analysis));
    person.leave();

    const int steps = qEnvironmentVariableIntValue("KVO_MONKEY_STEPS");
    Monkey monkey(*window, home.file("chosen"),
                  static_cast<unsigned>(qEnvironmentVariableIntValue("KVO_MONKEY_SEED")));
    monkey.accessCode = "banana";
    monkey.beforeEachStep = [&] {
        if (appProfile().text("CONNECTION", "Type") != "EXT") // it shall never find a real device
            plugIn(device.port());
        // Now and then back to where it began: the ways there are too narrow for chance.
        if (monkey.stepsDone() % 150 != 0 || QApplication::activeModalWidget() ||
            QApplication::activePopupWidget())
            return;
        if (!GetParam().isConnected && place() != Place::Analysis && window->document().patient())
            window->openSelectedDownload();
        else if (GetParam().isConnected && !window->findChild<QWidget *>("panel"))
            window->toggleConnection();
    };
    monkey.play(steps > 0 ? steps : 600, steps > 0 ? 24 * 3600 : 10);
    std::printf("%d steps in: %s\n", monkey.stepsDone(),
                QByteArrayList(monkey.seen().begin(), monkey.seen().end()).join(' ').constData());
    expectEverythingLoads();
}

} // namespace
