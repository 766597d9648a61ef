#include "common/foundation/files/stored_file.h"
#include "gearbase/data/card/card_import.h"
#include "plugin/analysis/report_printing.h"
#include "plugin/reports/figures/period_analysis.h"
#include "tests/support/analysis_shell.h"
#include "tests/support/box_script.h"
#include "tests/support/damage.h"
#include "tests/support/recorded_patient.h"
#include "tests/support/recording_notifier.h"
#include "tests/support/simulation/memory_card.h"
#include "tests/support/simulation/memory_image.h"
#include "tests/support/simulation/sample_recordings.h"
#include "tests/support/small_week.h"
#include "tests/support/test_home.h"

#include <QDirIterator>
#include <gtest/gtest.h>

// What the parsers make of damaged input goes on through the real device families, to every page and onto
// paper. Nothing may throw, and the sanitizers tell the rest.

namespace
{

class DamagedData : public testing::TestWithParam<DeviceType>
{
protected:
    DamagedData()
    {
        view.resize(1100, 600);
        view.show();
        TherapySession &night = device.sessions[2];
        device.flow = {{night.start, std::vector<std::uint8_t>(2 * 600, 110)}};
        device.ringWords = 0x1000;
        device.flowWords = 0x400;
    }
    ~DamagedData() override { RecordingNotifier::restore(); }

    void showAndPrint(const std::shared_ptr<CKestoAutoData> &data)
    {
        using enum ReportCommand;
        view.showData(data, patient);
        for (const ReportCommand page : {Synthesis, Pressure, GlobalInfo, Waveforms}) {
            view.runReport(page);
            view.grab();
        }
        printAll();
        view.runReport(Flow); // last: it selects its own nights
        view.grab();
    }

    void printAll()
    {
        const Days &days = view.analysis()->allDays();
        if (days.empty())
            return;
        std::vector<PrintItem> items;
        for (int type = 1; type < static_cast<int>(PRINT_ITEM_TYPE::None); ++type)
            items.push_back(
                {static_cast<PRINT_ITEM_TYPE>(type), days.front(), days.back(), PrintItem::allData});
        EXPECT_EQ(view.printer().MakePDF(items).failures, QStringList());
    }

    const TestHome home;
    std::shared_ptr<RecordingNotifier> notifier = RecordingNotifier::install();
    std::shared_ptr<CSLDataPatient> patient = [this] {
        auto made = std::make_shared<CSLDataPatient>("P1", home.path());
        made->store();
        return made;
    }();
    DeviceDescription device = smallWeek(GetParam());
    Random random{static_cast<unsigned>(GetParam())};
    AnalysisShell shell;
    CKestoAutoAnalysis &view = shell.view;
};

INSTANTIATE_TEST_SUITE_P(Families, DamagedData,
                         testing::Values(DeviceType::Auto2700, DeviceType::Bilevel2720));

TEST_P(DamagedData, OfMemoryCards)
{
    const QByteArray good = dumpFile(device);
    const QString path = MemoryCard{.device = device, .withBackup = false}.write(home.file("card"));
    SDFileMgr &card = SDFileMgr::GetSDFileMgr();
    for (int round = 0, shown = 0; shown < damageRounds(4); ++round) {
        ASSERT_LT(round, 20 * (shown + 1)) << "nothing gets through";
        writeWholeFile(path, withRightDumpSum(damaged(good, random)));
        const auto data = std::make_shared<CKestoAutoData>();
        if (!card.LoadRamFile(path) || !card.LoadData(*data, {}) || data->SortSessionFromDLD() <= 0)
            continue;
        showAndPrint(data);
        ++shown;
    }
}

TEST_P(DamagedData, OfDataFiles)
{
    const auto good = downloadOf(device);
    good->SetRawData(MemoryImage(device).download(static_cast<int>(COMPLIANCE_ORIGIN::SdCard)));
    Archive written = Archive::writing(home.file("P1.kv2"));
    good->Serialize(written);
    for (int round = 0, shown = 0; shown < damageRounds(6); ++round) {
        ASSERT_LT(round, 20 * (shown + 1)) << "nothing gets through";
        const auto data = std::make_shared<CKestoAutoData>();
        try {
            Archive archive = Archive::reading(damaged(written.bytes(), random), written.fileName());
            data->Serialize(archive);
        } catch (const ArchiveError &) {
            continue;
        }
        data->SortSessionFromDLD();
        showAndPrint(data);
        ++shown;
    }
}

/// A session with a wrong sum is set aside; these have a right one over nonsense.
TEST_P(DamagedData, OfSessionsWithRightSums)
{
    const auto byte = [this] {
        return static_cast<int>(random() % 3 == 0 ? 255 * (random() % 2) : random() % 256);
    };
    for (int round = 0; round < damageRounds(4); ++round) {
        DeviceDescription changed = device;
        for (TherapySession &session : changed.sessions) {
            session.start.year = random() % 8 == 0 ? 2023 : session.start.year;
            session.missingSeconds = byte();
            session.minutes.resize(random() % 3 == 0 ? random() % 3 : session.minutes.size());
            session.settings = fromConfigurationBlock(damaged(QByteArray(40, 'P'), random).leftJustified(14),
                                                      isBilevel(GetParam()), {});
            for (TherapyMinute &minute : session.minutes)
                if (random() % 4 == 0)
                    for (int *value :
                         {&minute.pressure, &minute.leak, &minute.breaths, &minute.spontaneous,
                          &minute.volume, &minute.snores, &minute.runs, &minute.obstructiveApnoeas})
                        *value = byte();
        }
        showAndPrint(downloadOf(changed));
    }
}

TEST_P(DamagedData, OfRecordings)
{
    TherapySession session = device.sessions.front();
    session.minutes.resize(30);
    device.serialNumber = RecorderCard().serialNumber.toLatin1();
    const RecorderCard good = sampleRecording(device, session, Sensors::Polygraph).card;
    for (int round = 0; round < damageRounds(4); ++round) {
        RecorderCard card = good;
        for (RecordedChannel &channel : card.channels)
            channel.badBlocks = {static_cast<int>(random() % 180)};
        card.source =
            [&](const QString &code) -> RecorderCard::Signal { // stretches of nonsense with right sums
            return [this, signal = good.source(code), from = random() % 1800,
                    length = random() % 900](double second) {
                return second >= from && second < from + length ? static_cast<int>(random() % 256)
                                                                : signal(second);
            };
        };
        const RecordedPatient recorded(GetParam(), {card});
        QDirIterator file(recorded.patient->folder(), QDir::Files, QDirIterator::Subdirectories);
        while (round % 2 == 1 && file.hasNext())
            if (const QString path = file.next(); path.contains("SDCard") && random() % 8 == 0)
                writeWholeFile(path, damaged(readWholeFile(path), random));
        view.showData(recorded.data, recorded.patient);
        view.runReport(ReportCommand::Oximetry);
        view.grab();
        if (view.shownReport() == ANALYSIS_REPORT::Oximetry) {
            const BoxScript user({"ok"});
            view.runReport(ReportCommand::PrintScreen);
        }
    }
    EXPECT_FALSE(notifier->opened().empty()) << "nothing gets through";
}

} // namespace
