#include "common/foundation/files/stored_file.h"
#include "common/foundation/patient/oximetry_index.h"
#include "gearbase/data/card/recorder_set.h"
#include "tests/support/simulation/recorder_card.h"

#include <QDir>
#include <QDirIterator>
#include <QTemporaryDir>
#include <gtest/gtest.h>

#include <random>

namespace
{

/// The way of a set from the card into the archive and to the patient.
class RecorderSets : public testing::Test
{
protected:
    QTemporaryDir root;
    const QString card = root.filePath("card"), archive = root.filePath("archive"),
                  patient = root.filePath("patient");

    COxySet setOf(const RecorderCard &recorded) const
    {
        return {"K2700-0042", recorded.date(), recorded.time(), recorded.folder};
    }
    bool toArchive(COxySet &set, const std::stop_token &stop = {}) const
    {
        return set.CheckIniFile(card, stop) && set.CheckHDVersion(card) && set.CopySet(card, archive, stop) &&
               set.CheckChanFiles(archive, stop);
    }
    static QStringList filesIn(const QString &folder)
    {
        QStringList files;
        for (QDirIterator it(folder, QDir::Files, QDirIterator::Subdirectories); it.hasNext();)
            files += QDir(folder).relativeFilePath(it.next());
        files.sort();
        return files;
    }
};

std::vector<Txt> codes(const COxySet &set)
{
    std::vector<Txt> codes;
    for (const CError &error : set.GetErrors())
        codes.push_back(error.GetErrCode());
    return codes;
}

} // namespace

TEST_F(RecorderSets, ArchiveChannelsOverTheSameTime)
{
    const RecorderCard recorded{.channels = {{.code = "FLW", .firstBlock = 2},
                                             {.code = "SPO", .blocks = 4, .missingBlocks = {2}},
                                             {.code = "POS", .blocks = 0},
                                             {.code = "CMD", .badBlocks = {1}},
                                             {.code = "DET", .damage = Damage::BlocksBackwards},
                                             {.code = "PRE", .damage = Damage::NoHeader},
                                             {.code = "LK", .damage = Damage::FirstVersion}}};
    recorded.write(card);
    COxySet set = setOf(recorded);
    ASSERT_TRUE(toArchive(set));
    EXPECT_EQ(set.GetLastResult(), COxyBase::OXYBASE_OK);
    EXPECT_EQ(filesIn(archive), (QStringList{"240305/223000.FLW", "240305/223000.POS", "240305/223000.SPO",
                                             "240305/223000.Y17", "240305/223000.ini"}));
    for (const COxyChannel &channel : set.GetChannels())
        EXPECT_EQ(channel.GetNbBlocks(), 6) << qPrintable(channel.GetName());
    EXPECT_EQ(codes(set), (std::vector{Txt::FileIsIncorrect, Txt::FileIsIncorrect, Txt::FileIsIncorrect,
                                       Txt::FileIncorrectBlockSDataForThose}));
    EXPECT_EQ(set.GetErrors().back().GetType(), CError::EErrorType::Warning);
}

TEST_F(RecorderSets, ThatCannotBeArchivedLeaveNothingBehind)
{
    const QString date = "240305", time = "223000";
    const struct {
        const char *what;
        RecorderCard recorded;
        QString serial, date, time;
        unsigned status;
        std::vector<Txt> codes;
    } cases[] = {
        {"another device", {}, "K2700-0001", date, time, COxySet::OXYSET_SERIAL_NO_MATCH, {}},
        {"no high resolution",
         {.channels = {{.code = "FLW", .damage = Damage::FirstVersion}}},
         "K2700-0042",
         date,
         time,
         COxySet::OXYSET_BAD_VERSION,
         {Txt::NoHDDataFoundOnlyComplianceData_2971}},
        {"unknown version",
         {.channels = {{.code = "FLW", .damage = Damage::UnknownVersion}}},
         "K2700-0042",
         date,
         time,
         COxySet::OXYSET_LEFT_OUT,
         {Txt::FileIsIncorrect}},
        {"no usable channel",
         {.channels = {{.code = "FLW", .damage = Damage::BlocksBackwards}}},
         "K2700-0042",
         date,
         time,
         COxySet::OXYSET_LEFT_OUT,
         {Txt::FileIsIncorrect}},
        {"a date that is a path",
         {},
         "K2700-0042",
         "../../",
         time,
         COxySet::OXYSET_LEFT_OUT,
         {Txt::FileIsIncorrect}},
    };
    for (const auto &[what, recorded, serial, setDate, setTime, status, records] : cases) {
        QDir(card).removeRecursively();
        recorded.write(card);
        COxySet set(serial, setDate, setTime, recorded.folder);
        EXPECT_FALSE(toArchive(set)) << what;
        EXPECT_EQ(set.GetLastResult(), status) << what;
        EXPECT_EQ(codes(set), records) << what;
        EXPECT_EQ(filesIn(archive), QStringList()) << what;
    }
    COxySet missing("K2700-0042", date, time, "DATA0009");
    EXPECT_FALSE(toArchive(missing));
    EXPECT_EQ(codes(missing), std::vector{Txt::FileIsMissing});
}

TEST_F(RecorderSets, StopAndLeaveTheArchiveEmpty)
{
    const RecorderCard recorded;
    recorded.write(card);
    COxySet set = setOf(recorded);
    std::stop_source stop;
    ASSERT_TRUE(set.CheckIniFile(card, stop.get_token()));
    stop.request_stop();
    EXPECT_FALSE(set.CopySet(card, archive, stop.get_token()));
    EXPECT_EQ(set.GetLastResult(), COxyBase::OXYBASE_USERCANCEL);
    EXPECT_EQ(filesIn(archive), QStringList());
}

TEST_F(RecorderSets, OfTheSameSecondDoNotReplaceEachOther)
{
    RecorderCard recorded;
    recorded.write(card);
    COxySet first = setOf(recorded);
    ASSERT_TRUE(toArchive(first));
    const QByteArray flow = readWholeFile(archive + "/240305/223000.FLW");
    recorded.folder = "DATA0002";
    recorded.blocks = 3;
    recorded.write(card);
    COxySet second = setOf(recorded);
    EXPECT_FALSE(toArchive(second));
    EXPECT_EQ(second.GetLastResult(), COxySet::OXYSET_LEFT_OUT);
    EXPECT_EQ(codes(second), std::vector{Txt::FileIsIncorrect});
    EXPECT_EQ(readWholeFile(archive + "/240305/223000.FLW"), flow);
}

TEST_F(RecorderSets, SurviveAnyDamage)
{
    const RecorderCard recorded{.blocks = 3, .channels = {{"FLW"}, {"SPO"}}};
    recorded.write(card);
    QDir().mkpath(root.filePath("damaged/DATA0001"));
    std::mt19937 random(42);
    for (int round = 0; round < 60; ++round) {
        for (const char *name : {"ini", "FLW", "SPO"}) {
            const QString path = card + "/DATA0001/DATA0001." + name;
            QByteArray bytes = readWholeFile(path);
            for (int i = 0; i < 3; ++i)
                bytes[static_cast<qsizetype>(random() % static_cast<std::size_t>(bytes.size()))] =
                    static_cast<char>(random());
            if (round % 10 == 9)
                bytes.chop(static_cast<qsizetype>(random() % 40));
            writeWholeFile(root.filePath("damaged/DATA0001/DATA0001.") + name, bytes);
        }
        COxySet set = setOf(recorded);
        if (set.CopySet(root.filePath("damaged"), archive, {}))
            set.CheckChanFiles(archive, {});
        else
            EXPECT_FALSE(set.GetErrors().empty()) << round;
        QDir(archive).removeRecursively();
    }
}

TEST_F(RecorderSets, FiledTwiceKeepTheBetterFiles)
{
    const auto file = [&](const std::set<int> &badFlow, const std::set<int> &badSaturation) {
        const RecorderCard recorded{
            .channels = {{.code = "FLW", .badBlocks = badFlow}, {.code = "SPO", .badBlocks = badSaturation}}};
        recorded.write(card);
        COxySet set = setOf(recorded);
        EXPECT_TRUE(toArchive(set));
        EXPECT_TRUE(set.Move(archive, patient));
        EXPECT_EQ(filesIn(archive), QStringList());
        CSLDataOxyIndex index;
        EXPECT_TRUE(set.AddToIndex(index));
        return *index.GetChans("240305", "223000");
    };
    file({1}, {});
    const auto channels = file({}, {2, 3});
    for (const QString code : {"FLW", "SPO"}) {
        const COxChanProperties &properties = channels.at(code);
        EXPECT_TRUE(properties.blocksInError.empty()) << qPrintable(code);
        EXPECT_EQ(properties.status, 0u) << qPrintable(code);
    }
    EXPECT_EQ(filesIn(patient).size(), 3);
}

TEST_F(RecorderSets, MoveAllFilesOrNone)
{
    const RecorderCard recorded;
    recorded.write(card);
    COxySet set = setOf(recorded);
    ASSERT_TRUE(toArchive(set));
    std::stop_source stop;
    stop.request_stop();
    const QStringList before = filesIn(archive);
    EXPECT_FALSE(set.Move(archive, patient, stop.get_token()));
    EXPECT_EQ(filesIn(archive), before);

    QFile::remove(archive + "/240305/223000.POS");
    EXPECT_FALSE(set.Move(archive, patient));
    EXPECT_EQ(codes(set), std::vector{Txt::CantMoveFileTo});
    EXPECT_EQ(filesIn(archive).size(), before.size() - 1);
    EXPECT_EQ(filesIn(patient), QStringList());
}

TEST_F(RecorderSets, PathsNeverLeaveTheirFolder)
{
    EXPECT_EQ(COxySet("K270012345", "240305", "", "").GetPath("/p", true), "/p/K2700/70012345/240305");
    EXPECT_EQ(COxySet("K270012345", "240305", "", "").GetPath("/p", false), "/p/K270012345/240305");
    EXPECT_EQ(COxySet("../../etc", "240305", "", "").GetPath("/p", false), "");
}

TEST_F(RecorderSets, CopiesOfDumpsGetNumbers)
{
    QDir().mkpath(card);
    QDir().mkpath(archive);
    writeWholeFile(card + "/A.RAM", "new");
    writeWholeFile(card + "/A.ini", "new");
    for (const char *name : {"A.RAM", "A_1_RAM", "A.ini"})
        writeWholeFile(archive + '/' + name, "old");
    COxySet mover;
    EXPECT_TRUE(mover.CopyOneFile("a.ram", "A.RAM", card, archive, {})) << "found whatever its case";
    EXPECT_TRUE(mover.CopyOneFile("A.ini", card, archive, {}));
    EXPECT_EQ(filesIn(archive), (QStringList{"A.RAM", "A.ini", "A_1_RAM", "A_2_RAM"}));
    EXPECT_EQ(readWholeFile(archive + "/A_2_RAM"), "new");
    EXPECT_EQ(readWholeFile(archive + "/A.ini"), "old");
    EXPECT_FALSE(mover.MoveOneFile("A.ini", card, archive, {})) << "another content";
    EXPECT_FALSE(mover.CopyOneFile("A.ini", card, archive + "/A.ini/below", {}));
    EXPECT_EQ(mover.GetErrors().back(), Txt::CantCreateFolder);
    EXPECT_EQ(readWholeFile(card + "/A.ini"), "new");
}
