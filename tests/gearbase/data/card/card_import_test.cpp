#include "gearbase/data/card/card_import.h"

#include "common/foundation/files/stored_file.h"
#include "common/foundation/patient/oximetry_index.h"
#include "common/foundation/patient/patient_analysis.h"
#include "gearbase/data/recording/channel_set.h"
#include "tests/support/failing_reads.h"
#include "tests/support/full_disk.h"
#include "tests/support/plain_device.h"
#include "tests/support/simulation/memory_card.h"
#include "tests/support/synced_paths.h"
#include "tests/support/test_home.h"

#include <QDir>
#include <QDirIterator>
#include <gtest/gtest.h>

#include <functional>

namespace
{

using Names = std::vector<std::string>;

const CMyOleDateTime firstNight(2024, 3, 5, 22, 30, 0), secondNight(2024, 3, 6, 23, 0, 0);

Names filesBelow(const QString &folder)
{
    Names files;
    QDirIterator entries(folder, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
    while (entries.hasNext())
        files.push_back(QDir(folder).relativeFilePath(entries.next()).toStdString());
    std::ranges::sort(files);
    return files;
}

void patch(const QString &path, const QByteArray &before, const QByteArray &after)
{
    writeWholeFile(path, readWholeFile(path).replace(before, after));
}

/// As it is called on the card or in the archive.
bool namesFirstNight(const CError &error, const QString &folder)
{
    const QString told = error.GetMsg() + error.GetDesc();
    return told.contains(folder) || told.contains("240305/223000");
}

class CardImport : public testing::Test
{
protected:
    CardImport()
    {
        card.device = describeNights(DeviceType::Auto2700, 3, {2024, 3, 7, 0, 0, 0});
        card.withBackup = false;
        card.addRecording(firstNight).channels = {{"FLW"}, {"SPO"}};
        card.addRecording(secondNight).channels = {{"FLW"}, {"CMD"}};
        QDir().mkpath(patients + "/P1_KV");
    }
    ~CardImport() override { import.LoadRamFile({}); }

    /// Everything up to the archive.
    bool archive(const QString &dump, CardReading reading = CardReading::ComplianceAndCurves)
    {
        data = std::make_unique<PlainDeviceData>();
        return import.LoadRamFile(dump) && import.LoadData(*data, {}) && data->SortSessionFromDLD() > 0 &&
               import.ArchiveFiles({}, reading);
    }
    bool file() { return import.SetDataToPatient(patients, "P1", *data); }

    std::vector<Txt> errors() const
    {
        std::vector<Txt> codes;
        for (const CError &error : import.GetErrors())
            codes.push_back(error.GetErrCode());
        return codes;
    }
    QString onCard(const QString &name) const { return m_home.file("card/DEVICE/") + name; }
    Names recordings() const { return filesBelow(patients + "/P1_KV/P1_SDCard Data/SIM0000123"); }
    Names archived() const { return filesBelow(m_home.file("tmp")); }
    /// On the days under which they were filed.
    Names nightsThatOpen() const
    {
        Names nights;
        for (const auto &[date, sets] : data->GetOxyIndex()->GetIndex())
            for (const auto &[time, channels] : sets) {
                CChannelSpecManager night;
                if (night.CreateChannels(data->GetSerialNumber(), *data->GetOxyIndex(), data->GetSourcePath(),
                                         "P1", {{date, time, true}}, {}, {}) &&
                    night.GetDtStart().Format("%y%m%d%H%M%S") == date + time)
                    nights.push_back(date.toStdString());
            }
        return nights;
    }

    TestHome m_home;
    MemoryCard card;
    const QString patients = m_home.file("Patient");
    SDFileMgr &import = SDFileMgr::GetSDFileMgr();
    std::unique_ptr<PlainDeviceData> data;
};

const Names bothNights{"240305/223000.FLW", "240305/223000.SPO", "240305/223000.ini",
                       "240306/230000.FLW", "240306/230000.Y17", "240306/230000.ini"};

} // namespace

TEST_F(CardImport, FilesACardWholeAndErasesIt)
{
    card.withBackup = true;
    const QString dump = card.write(m_home.file("card"));
    ASSERT_TRUE(archive(dump));
    EXPECT_EQ(import.GetLastResult(), COxyBase::OXYBASE_OK);
    EXPECT_EQ(errors(), std::vector<Txt>());
    EXPECT_EQ(data->GetSessionCount(), 3);
    EXPECT_FALSE(import.EraseSourceFiles()); // not filed yet
    EXPECT_TRUE(QFile::exists(dump));

    const SyncedPaths synced;
    ASSERT_TRUE(file());
    for (const char *folder : {"/P1_SDCard Data/SIM0000123/240305", "/P1_SDCard Data/SIM0000123/240306",
                               "/P1_SDCard Data/SIM0000123", "/P1_SDCard Data", ""})
        EXPECT_TRUE(synced.paths().contains(patients + "/P1_KV" + folder)) << folder;
    EXPECT_EQ(recordings(), bothNights);
    EXPECT_EQ(data->GetSourcePath(), patients + "/P1_KV");
    EXPECT_TRUE(data->GetOxyIndex()->GetChans("240305", "223000")->contains("SPO"));
    EXPECT_EQ(data->GetOxyIndex()->GetIndex().size(), 2U);

    EXPECT_TRUE(import.EraseSourceFiles());
    EXPECT_FALSE(QDir(m_home.file("card")).exists());
    EXPECT_TRUE(import.RollbackCopiedFiles());
    EXPECT_FALSE(QDir(m_home.file("tmp")).exists());
    EXPECT_EQ(recordings(), bothNights);
}

TEST_F(CardImport, CanBeStoppedBetweenTwoNights)
{
    ASSERT_TRUE(archive(card.write(m_home.file("card"))));
    std::stop_source stop;
    const auto stopAfterFirst = [&](std::size_t done, std::size_t) {
        if (done == 1)
            stop.request_stop();
    };
    EXPECT_FALSE(import.SetDataToPatient(patients, "P1", *data, {stopAfterFirst, stop.get_token()}));
    EXPECT_EQ(recordings(), Names(bothNights.begin(), bothNights.begin() + 3));
    EXPECT_EQ(data->GetOxyIndex()->GetIndex().size(), 1U);
    EXPECT_TRUE(QFile::exists(m_home.file("tmp/SIM0000123/240306/230000.FLW")));
    EXPECT_FALSE(import.EraseSourceFiles());
}

TEST_F(CardImport, ReadsTheSameCardAgain)
{
    const QString dump = card.write(m_home.file("card"));
    const Names before = filesBelow(m_home.file("card"));
    ASSERT_TRUE(archive(dump, CardReading::ComplianceOnly));
    EXPECT_EQ(errors(), std::vector<Txt>{Txt::NoDataFolderWithin});
    ASSERT_TRUE(file());
    EXPECT_FALSE(data->HasOxyData());
    EXPECT_TRUE(import.EraseSourceFiles());
    EXPECT_EQ(filesBelow(m_home.file("card")), before) << "the recordings need the dump";
    EXPECT_TRUE(import.RollbackCopiedFiles());
    for (int times = 0; times < 2; ++times) {
        ASSERT_TRUE(archive(dump));
        ASSERT_TRUE(file());
        EXPECT_EQ(recordings(), bothNights);
        EXPECT_EQ(data->GetOxyIndex()->GetIndex().size(), 2U);
        EXPECT_TRUE(import.RollbackCopiedFiles());
    }
    EXPECT_EQ(filesBelow(m_home.file("card")), before);
    EXPECT_FALSE(import.EraseSourceFiles());
    EXPECT_EQ(filesBelow(m_home.file("card")), before);

    for (const char *folder : {"DATA0001", "DATA0002"})
        QDir(onCard(folder)).removeRecursively();
    QDir().mkpath(onCard("DATA0003"));
    ASSERT_TRUE(archive(dump, CardReading::ComplianceOnly));
    EXPECT_TRUE(import.hasSomethingToErase()) << "a folder without a recording needs no dump";
}

TEST_F(CardImport, FilesWhatADamagedCardStillHolds)
{
    const Names second{"240306/230000.FLW", "240306/230000.Y17", "240306/230000.ini"};
    const Names whole{"DATA0001/DATA0001.FLW", "DATA0001/DATA0001.SPO", "DATA0001/DATA0001.ini"};
    const auto without = [](Names names, const std::string &name) {
        std::erase(names, name);
        return names;
    };
    const auto renamed = [&](const char *folder) {
        Names names = whole;
        for (std::string &name : names)
            name.replace(0, 8, folder).replace(name.rfind('/') + 1, 8, folder);
        return names;
    };
    using Describe = std::function<void(RecorderCard &)>;
    using Spoil = std::function<void(const QString &)>;
    const auto damaged = [](std::size_t channel, Damage damage) {
        return [=](RecorderCard &set) { set.channels[channel].damage = damage; };
    };
    const auto misread = [](const char *written, const char *read) {
        return [=](const QString &night) { patch(night + ".ini", written, read); };
    };
    const struct {
        const char *name;
        Describe describe;       ///< the first recording
        Spoil spoil;             ///< its files, once they are on the card
        std::vector<Txt> errors; ///< each names the recording
        Names filed, leftOnCard;
        DumpDamage dump = DumpDamage::None;
    } cases[] = {
        {"a start that cannot be read", {}, misread("Year=2024", "Year=2:24"), {}, bothNights, {}},
        {"a start in another year", {}, misread("Year=2024", "Year=2064"), {}, bothNights, {}},
        {"a start at another hour", {}, misread("Hour=22", "Hour=02"), {}, bothNights, {}},
        {"a date that ends early",
         {},
         misread("05/03/24 22:30:00", "05/03/24 2"),
         {Txt::FileIsIncorrect},
         second,
         whole},
        {"a date that leads elsewhere",
         {},
         misread("Date=05/03/24", "Date=../../.."),
         {Txt::FileIsIncorrect},
         second,
         whole},
        {"a wrong bit in the serial number",
         {},
         misread("SIM0000123", "SIM0000122"),
         {Txt::FileIsIncorrect},
         second,
         whole},
        {"no serial number",
         {},
         [](const QString &night) { writeWholeFile(night + ".ini", {}); },
         {Txt::FileIsIncorrect},
         second,
         whole},
        {"an endless description",
         {},
         [](const QString &night) { QFile::resize(night + ".ini", 2'000'000'000); },
         {Txt::FileIsIncorrect},
         second,
         whole},
        {"no description",
         {},
         [](const QString &night) { QFile::remove(night + ".ini"); },
         {Txt::FileIsMissing},
         second,
         without(whole, whole[2])},
        {"no flow",
         {},
         [](const QString &night) { QFile::remove(night + ".FLW"); },
         {Txt::FileIsMissing},
         second,
         without(whole, whole[0])},
        {"unknown version", damaged(0, Damage::UnknownVersion), {}, {Txt::FileIsIncorrect}, second, whole},
        {"no high resolution",
         damaged(0, Damage::FirstVersion),
         {},
         {Txt::NoHDDataFoundOnlyComplianceData_2971},
         second,
         whole},
        {"a dump without a date of first use", {}, {}, {}, bothNights, {}, DumpDamage::NoFirstUse},
        {"another device", [](auto &set) { set.serialNumber = "SOMEBODY"; }, {}, {}, second, whole},
        {"same start as the other",
         [](auto &set) {
             set.start = secondNight;
             set.folder = "DATA0003";
         },
         {},
         {Txt::FileIsIncorrect},
         second,
         renamed("DATA0003")},
        {"a channel without header",
         damaged(1, Damage::NoHeader),
         {},
         {Txt::FileIsIncorrect},
         without(bothNights, "240305/223000.SPO"),
         whole},
        {"blocks running backwards",
         damaged(0, Damage::BlocksBackwards),
         {},
         {Txt::FileIsIncorrect},
         without(bothNights, "240305/223000.FLW"),
         whole},
        {"no channel of any use",
         [](auto &set) {
             set.channels = {{"FLW"}};
             set.channels[0].damage = Damage::BlocksBackwards;
         },
         {},
         {Txt::FileIsIncorrect},
         second,
         without(whole, whole[1])},
        {"bad blocks",
         [](auto &set) {
             set.channels[1].badBlocks = {1, 3};
         },
         {},
         {Txt::FileIncorrectBlockSDataForThose},
         bothNights,
         {}},
        {"a recorder switched off within a block",
         {},
         [](const QString &night) { QFile::resize(night + ".SPO", QFileInfo(night + ".SPO").size() - 5); },
         {},
         bothNights,
         {}},
        {"a file that was cut off",
         [](auto &set) { set.blocks = 100; },
         [](const QString &night) { QFile::resize(night + ".FLW", 700); },
         {Txt::FileIsTruncated},
         bothNights,
         whole},
        {"a file that was cut off in its first block",
         [](auto &set) { set.blocks = 100; },
         [](const QString &night) { QFile::resize(night + ".SPO", 40); },
         {Txt::FileIsTruncated},
         bothNights,
         whole},
        {"no folder of a recorder",
         [](auto &set) { set.folder = "PHOTOS"; },
         {},
         {},
         second,
         renamed("PHOTOS")},
        {"folder of a damaged card",
         [](auto &set) { set.folder = "DATA_1_DATA_"; },
         {},
         {},
         second,
         renamed("DATA_1_DATA_")},
    };
    for (const auto &test : cases) {
        SCOPED_TRACE(test.name);
        QDir(m_home.path()).removeRecursively();
        MemoryCard spoilt = card;
        spoilt.damage = test.dump;
        RecorderCard &first = spoilt.recordings[0];
        if (test.describe)
            test.describe(first);
        const QString dump = spoilt.write(m_home.file("card"));
        if (test.spoil)
            test.spoil(onCard(first.folder + '/' + first.folder));
        ASSERT_TRUE(archive(dump));
        EXPECT_EQ(import.GetLastResult(), COxyBase::OXYBASE_OK);
        EXPECT_EQ(errors(), test.errors);
        for (const CError &error : import.GetErrors())
            EXPECT_TRUE(error == Txt::NoHDDataFoundOnlyComplianceData_2971 ||
                        namesFirstNight(error, first.folder))
                << qPrintable(error.GetMsg() + error.GetDesc());
        ASSERT_TRUE(file());
        EXPECT_EQ(data->GetSessionCount(), 3);
        EXPECT_EQ(recordings(), test.filed);
        EXPECT_EQ(nightsThatOpen(),
                  test.filed.size() > second.size() ? (Names{"240305", "240306"}) : Names{"240306"});
        EXPECT_TRUE(import.EraseSourceFiles());
        EXPECT_EQ(filesBelow(onCard({})), test.leftOnCard);
        EXPECT_TRUE(import.RollbackCopiedFiles());
    }
}

TEST_F(CardImport, ErasesNothingOfANightThatItCouldNotRead)
{
    const QString night = onCard("DATA0001/DATA0001"), away = m_home.file("pulled out");
    const auto pull = [&] { QDir().rename(m_home.file("card"), away); };
    using Fault = std::unique_ptr<FailingReads>;
    const auto failing = [](const QString &path, auto how) {
        return std::make_unique<FailingReads>(path, how);
    };
    const struct {
        const char *name;
        std::function<Fault()> spoil;
        Txt error;
        QString named;
        std::size_t filed; ///< files of both nights; 0: the import ends
    } cases[] = {
        {"a bad sector in a channel", [&] { return failing(night + ".SPO", 70); }, Txt::FileIsIncorrect,
         night + ".SPO", 5},
        {"a bad sector in the description", [&] { return failing(night + ".ini", 5); }, Txt::FileIsIncorrect,
         night + ".ini", 3},
        {"pulled out between two files", [&] { return failing(night + ".FLW", pull); }, Txt::FileIsMissing,
         night + ".SPO", 0},
        {"pulled out between two nights", [&] { return failing(night + ".SPO", pull); }, Txt::FileIsMissing,
         onCard("DATA0002"), 0},
        {"pulled out after the dump", [&] { return failing(onCard("MEMORY.RAM"), pull); }, Txt::FileIsMissing,
         onCard({}).chopped(1), 0},
        {"pulled out before the dump", [&] { return pull(), Fault(); }, Txt::CantCopyFileTo, "MEMORY.RAM", 0},
        {"no description", [&] { return QFile::remove(night + ".ini"), Fault(); }, Txt::FileIsMissing,
         night + ".ini", 3},
    };
    for (const auto &test : cases) {
        SCOPED_TRACE(test.name);
        QDir(m_home.path()).removeRecursively();
        data = std::make_unique<PlainDeviceData>();
        ASSERT_TRUE(import.LoadRamFile(card.write(m_home.file("card"))) && import.LoadData(*data, {}));
        const Fault fault = test.spoil();
        EXPECT_EQ(import.ArchiveFiles({}, CardReading::ComplianceAndCurves), test.filed > 0);
        ASSERT_FALSE(errors().empty());
        EXPECT_EQ(errors()[0], test.error);
        EXPECT_TRUE(import.GetErrors()[0].GetDesc().contains(test.named))
            << qPrintable(import.GetErrors()[0].GetDesc());

        QDir().rename(away, m_home.file("card"));
        const Names before = filesBelow(onCard("DATA0001"));
        EXPECT_EQ(file(), test.filed > 0);
        EXPECT_EQ(import.EraseSourceFiles(), test.filed > 0);
        EXPECT_EQ(recordings().size(), test.filed);
        EXPECT_EQ(filesBelow(onCard("DATA0001")), before);
        EXPECT_TRUE(import.RollbackCopiedFiles());
    }
}

TEST_F(CardImport, EndsAtOnceWhenTheDiskIsFull)
{
    card.recordings[0].blocks = 4000;
    const QString dump = card.write(m_home.file("card"));
    const qint64 sizeOfDump = QFileInfo(dump).size();
    ASSERT_LT(sizeOfDump, QFileInfo(onCard("DATA0001/DATA0001.FLW")).size());
    const Names before = filesBelow(onCard({}));
    for (const auto &[free, file] :
         {std::pair{sizeOfDump - 1, "MEMORY.RAM"}, {sizeOfDump, "240305/223000.FLW"}}) {
        {
            const FullDisk disk(static_cast<rlim_t>(free));
            EXPECT_FALSE(archive(dump));
        }
        EXPECT_EQ(import.GetLastResult(), COxyBase::OXYBASE_ERROR);
        ASSERT_EQ(errors(), std::vector{Txt::DiskIsFull});
        EXPECT_TRUE(import.GetErrors()[0].GetDesc().contains(file))
            << qPrintable(import.GetErrors()[0].GetDesc());
        EXPECT_FALSE(this->file() || import.EraseSourceFiles());
        EXPECT_EQ(filesBelow(onCard({})), before);
        EXPECT_TRUE(import.RollbackCopiedFiles());
    }
}

TEST_F(CardImport, TellsANightReadAgainFromAnotherOfTheSameSecond)
{
    using Channels = std::vector<RecordedChannel>;
    const Channels whole{{"FLW"}, {"SPO"}};
    const struct {
        const char *name;
        Channels first, second;
        bool isAnotherNight;
    } cases[] = {
        {"a cut file first", {{"FLW"}, {.code = "SPO", .blocks = 2}}, whole, false},
        {"a cut file last", whole, {{"FLW"}, {.code = "SPO", .blocks = 2}}, false},
        {"a cut night first", {{.code = "FLW", .blocks = 3}, {.code = "SPO", .blocks = 3}}, whole, false},
        {"a cut night last", whole, {{.code = "FLW", .blocks = 3}, {.code = "SPO", .blocks = 3}}, false},
        {"another night", whole, whole, true},
    };
    const auto filedNight = [&] {
        const QString night = patients + "/P1_KV/P1_SDCard Data/SIM0000123/240305/223000";
        return readWholeFile(night + ".FLW") + readWholeFile(night + ".SPO");
    };
    const auto read = [&](const Channels &channels, const std::vector<Stretch> &desaturations = {}) {
        card.recordings[0].channels = channels;
        card.recordings[0].desaturations = desaturations;
        EXPECT_TRUE(archive(card.write(m_home.file("card"))) && file() && import.EraseSourceFiles());
        EXPECT_TRUE(import.RollbackCopiedFiles());
    };
    read(whole);
    const QByteArray wholeNight = filedNight();
    const auto listed = *data->GetOxyIndex()->GetChans("240305", "223000");
    for (const auto &test : cases) {
        SCOPED_TRACE(test.name);
        QDir(m_home.path()).removeRecursively();
        read(test.first);
        read(test.second, test.isAnotherNight ? std::vector<Stretch>{{40, 15}} : std::vector<Stretch>());
        EXPECT_TRUE(filedNight() == wholeNight);
        EXPECT_EQ(filesBelow(onCard({})).size(), test.isAnotherNight ? 3U : 0U);
        EXPECT_EQ(data->GetOxyIndex()->GetIndex().size(), test.isAnotherNight ? 1U : 2U);
        if (test.isAnotherNight) {
            ASSERT_EQ(errors(), std::vector{Txt::FileIsIncorrect});
            EXPECT_TRUE(import.GetErrors()[0].GetDesc().contains(onCard("DATA0001/DATA0001.ini")));
        } else {
            EXPECT_EQ(errors(), std::vector<Txt>());
            EXPECT_EQ(data->GetOxyIndex()->GetChans("240305", "223000")->at("SPO").checksum,
                      listed.at("SPO").checksum);
        }
    }
}

TEST_F(CardImport, LeavesANightOnTheCardWhenEachCopyHasWhatTheOtherLacks)
{
    const RecordedChannel cut{.code = "FLW", .blocks = 3}, spoilt{.code = "FLW", .badBlocks = {1}};
    const struct {
        const char *name;
        RecordedChannel filed, onCard;
    } cases[] = {
        {"the shorter one on the card", spoilt, cut},
        {"the shorter one filed", cut, spoilt},
        {"equally long", {.code = "FLW", .missingBlocks = {2, 3}}, spoilt},
    };
    const QString flow = patients + "/P1_KV/P1_SDCard Data/SIM0000123/240305/223000.FLW";
    const auto read = [&](const RecordedChannel &channel) {
        card.recordings[0].channels = {channel};
        EXPECT_TRUE(archive(card.write(m_home.file("card"))) && file() && import.EraseSourceFiles());
        EXPECT_TRUE(import.RollbackCopiedFiles());
    };
    for (const auto &test : cases) {
        SCOPED_TRACE(test.name);
        QDir(m_home.path()).removeRecursively();
        read(test.filed);
        const QByteArray before = readWholeFile(flow);
        read(test.onCard);
        EXPECT_TRUE(readWholeFile(flow) == before);
        EXPECT_EQ(filesBelow(onCard({})), (Names{"DATA0001/DATA0001.FLW", "DATA0001/DATA0001.ini"}));
        ASSERT_FALSE(errors().empty());
        EXPECT_TRUE(import.GetErrors().back().GetDesc().contains(onCard("DATA0001/DATA0001.ini")));
    }
}

TEST_F(CardImport, LeavesAFiledNightReadableWhenItsDescriptionIsDamagedOnTheCard)
{
    card.recordings[0].channels = {{"FLW"}, {"PRE"}};
    card.recordings[0].blocks = 60;
    const QString dump = card.write(m_home.file("card"));
    ASSERT_TRUE(archive(dump) && file() && import.RollbackCopiedFiles());
    auto first = std::move(data);

    patch(onCard("DATA0001/DATA0001.ini"), "Name=PRE\r\n", "Name=PRE\r\nFreq=25\r\nMax=511\r\n");
    ASSERT_TRUE(archive(dump) && file());
    EXPECT_EQ(nightsThatOpen(), (Names{"240305", "240306"}));
    data = std::move(first);
    EXPECT_EQ(nightsThatOpen(), (Names{"240305", "240306"}));
}

TEST_F(CardImport, RefusesDamagedDumps)
{
    const struct {
        DumpDamage damage;
        const char *message, *reason;
    } cases[] = {
        {DumpDamage::Empty, "File %1 is incorrect.", "File %1 is incorrect."},
        {DumpDamage::WrongChecksum, "File %1 is incorrect.", "Checksum error"},
        {DumpDamage::MarkedTruncated, "File %1 is incorrect.", "File is truncated"},
        {DumpDamage::UnknownHardware,
         "The value of the field describing the CPAP type in the RAM file header does not match with any "
         "known "
         "CPAP type.",
         "File %1 is incorrect."},
        {DumpDamage::BlockOutside, "File %1 is incorrect.", "File %1 is incorrect."},
        {DumpDamage::UnsafeSerialNumber, "File %1 is incorrect.", "File %1 is incorrect."},
    };
    for (const auto &[damage, message, reason] : cases) {
        SCOPED_TRACE(static_cast<int>(damage));
        card.damage = damage;
        const QString dump = card.write(m_home.file("card"));
        EXPECT_FALSE(archive(dump));
        EXPECT_EQ(import.GetLastResult(), COxyBase::OXYBASE_ERROR);
        ASSERT_EQ(import.GetErrors().size(), 1U);
        EXPECT_EQ(import.GetErrors()[0].GetMsg(), QString(message).replace("%1", dump));
        EXPECT_EQ(import.GetErrors()[0].GetDesc(), QString(reason).replace("%1", dump));
        EXPECT_FALSE(import.ArchiveFiles({}, CardReading::ComplianceOnly));
        EXPECT_EQ(archived(), Names());
    }
    for (const QString &path :
         {QString("MEMORY.RAM"), QString("/MEMORY.RAM"), m_home.file("card.1/MEMORY")}) {
        EXPECT_FALSE(import.LoadRamFile(path));
        EXPECT_EQ(errors(), std::vector<Txt>{Txt::IncorrectFileNameFor});
    }
    const QString pulledOut = m_home.file("card pulled out/DEVICE/MEMORY.RAM");
    EXPECT_FALSE(import.LoadRamFile(pulledOut));
    ASSERT_EQ(errors(), std::vector<Txt>{Txt::UnableToOpenFile});
    EXPECT_EQ(import.GetErrors()[0].GetMsg(), "Unable to open file " + pulledOut + '.');
}

TEST_F(CardImport, StopsWhenAsked)
{
    const QString dump = card.write(m_home.file("card"));
    std::stop_source stop;
    stop.request_stop();
    PlainDeviceData loaded;
    ASSERT_TRUE(import.LoadRamFile(dump));
    EXPECT_FALSE(import.LoadData(loaded, stop.get_token()));
    EXPECT_EQ(import.GetLastResult(), COxyBase::OXYBASE_USERCANCEL);
    ASSERT_TRUE(import.LoadData(loaded, {}));
    EXPECT_FALSE(import.ArchiveFiles(stop.get_token(), CardReading::ComplianceAndCurves));
    EXPECT_EQ(import.GetLastResult(), COxyBase::OXYBASE_USERCANCEL);
    EXPECT_EQ(errors(), std::vector<Txt>());
    EXPECT_TRUE(import.RollbackCopiedFiles());
    EXPECT_EQ(archived(), Names());
}

TEST_F(CardImport, KeepsTheArchiveOfWhatCouldNotBeFiled)
{
    const QString dump = card.write(m_home.file("card"));
    const Names before = filesBelow(m_home.file("card"));
    const QString inTheWay = patients + "/P1_KV/P1_SDCard Data";
    writeWholeFile(inTheWay, "a file where the folder belongs");
    ASSERT_TRUE(archive(dump));
    const Names kept = archived();
    EXPECT_FALSE(file());
    EXPECT_EQ(import.GetLastResult(), COxyBase::OXYBASE_ERROR);
    EXPECT_FALSE(import.GetErrors().empty());
    EXPECT_FALSE(data->HasOxyData());
    EXPECT_FALSE(import.EraseSourceFiles());
    EXPECT_EQ(filesBelow(m_home.file("card")), before);
    EXPECT_EQ(archived(), kept);

    // The next import gives it another name; one that ends early does not touch it.
    PlainDeviceData loaded;
    ASSERT_TRUE(import.LoadRamFile(dump) && import.LoadData(loaded, {}));
    EXPECT_TRUE(import.RollbackCopiedFiles());
    EXPECT_EQ(archived(), kept);
    QFile::remove(inTheWay);
    ASSERT_TRUE(archive(dump));
    ASSERT_TRUE(file());
    EXPECT_TRUE(import.EraseSourceFiles());
    EXPECT_TRUE(import.RollbackCopiedFiles());
    EXPECT_EQ(recordings(), bothNights);
    EXPECT_EQ(filesBelow(m_home.file("tmp/SIM0000123_1")).size(), kept.size());
}

TEST_F(CardImport, ErasesOnlyWhatItRead)
{
    card.withBackup = true;
    card.damage = DumpDamage::WrongChecksum;
    card.write(m_home.file("card"));
    writeWholeFile(onCard("DATA0001/letter.txt"), "not from the device");
    writeWholeFile(onCard("OTHER.RAM"), "of another device");
    ASSERT_TRUE(archive(onCard("MEMORY.BKP")));
    ASSERT_TRUE(file());

    // Meanwhile somebody has put in the card of another device.
    const QByteArray backup = readWholeFile(onCard("MEMORY.BKP"));
    writeWholeFile(onCard("MEMORY.BKP"),
                   dumpFile(describeNights(DeviceType::Auto2730, 1, {2024, 3, 7, 0, 0, 0})));
    const Names before = filesBelow(onCard({}));
    EXPECT_FALSE(import.EraseSourceFiles());
    EXPECT_EQ(filesBelow(onCard({})), before);

    writeWholeFile(onCard("MEMORY.BKP"), backup);
    EXPECT_TRUE(import.EraseSourceFiles());
    EXPECT_EQ(filesBelow(onCard({})), (Names{"DATA0001/letter.txt", "MEMORY.RAM", "OTHER.RAM"}));
}

TEST_F(CardImport, ErasesNoCardThatWasPutInBeforeTheFilesWereCopied)
{
    const QString dump = card.write(m_home.file("card"));
    data = std::make_unique<PlainDeviceData>();
    ASSERT_TRUE(import.LoadRamFile(dump) && import.LoadData(*data, {}));
    writeWholeFile(dump, dumpFile(describeNights(DeviceType::Auto2730, 1, {2024, 3, 7, 0, 0, 0})));
    import.ArchiveFiles({}, CardReading::ComplianceOnly);
    file();
    EXPECT_FALSE(import.EraseSourceFiles());
    EXPECT_TRUE(QFile::exists(dump));
}
