#include "app/patients/registry/folder_copy.h"
#include "tests/app/patients/patients_on_disk.h"
#include "tests/support/full_disk.h"
#include "tests/support/test_home.h"

#include <gtest/gtest.h>

namespace
{

class FolderCopy : public testing::Test
{
protected:
    FolderCopy()
    {
        QDir().mkpath(source);
        QDir().mkpath(target);
    }

    CopyReport copy(const std::vector<QString> &puids, bool isSamePatient = true,
                    const Progress &progress = {})
    {
        const auto before = contentOf(source);
        const CopyReport report = CopyPatients(
            source, target, puids, [=](const auto &, const auto &) { return isSamePatient; }, progress);
        EXPECT_EQ(contentOf(source), before);
        return report;
    }

    const TestHome home;
    const QString source = home.file("source"), target = home.file("target");
};

} // namespace

TEST_F(FolderCopy, GivesAPatientANewIdentifierWhenHisIsTaken)
{
    ASSERT_TRUE(makePatient(source, "2", "Durand"));
    makeFile(source + "/2_KV/2_202402021212.kv2");
    makeFile(source + "/2_KV/2.jpg");
    makeFile(source + "/2_KV/2_SDCard Data/S2/20240202/2.dat");
    makeFile(target + "/2_KV/2.kv1", "damaged");

    const CopyReport report = copy({"2"});
    EXPECT_EQ(report.copied, 1u);
    EXPECT_TRUE(report.errors.empty());
    const auto copied = contentOf(target);
    for (const char *name : {"PAT00000001.kv1", "PAT00000001_202402021212.kv2", "2.jpg",
                             "PAT00000001_SDCard Data/S2/20240202/2.dat"})
        EXPECT_TRUE(copied.contains(QString("PAT00000001_KV/") + name)) << name;
    EXPECT_EQ(copied.at("2_KV/2.kv1"), "damaged");
    CPUIDFinder registry(target);
    ASSERT_EQ(registry.Load(), 0);
    EXPECT_EQ(puidsOf(registry.identities()), "PAT00000001");
    EXPECT_EQ(registry.identities()[0].lastName, "Durand");
}

TEST_F(FolderCopy, AddsWhatAKnownPatientLacksAndReplacesNothing)
{
    ASSERT_TRUE(makePatient(source, "D7", "Durand"));
    makeFile(source + "/D7_KV/D7_202401010000.kv2", "first");
    makeFile(source + "/D7_KV/D7_202402010000.kv2", "second");
    makeFile(source + "/D7_KV/D7_202403010000.kv2", "third");
    makeFile(source + "/D7_KV/D7_SDCard Data/S/1/a", "a");
    makeFile(source + "/D7_KV/D7_SDCard Data/S/2/b", "b");
    ASSERT_TRUE(makePatient(target, "D9", "DURAND"));
    makeFile(target + "/D9_KV/D9_202401010000.kv2", "first");
    makeFile(target + "/D9_KV/D9_202402010000.kv2", "not the second");
    makeFile(target + "/D9_KV/D9_SDCard Data/S/1/a", "a");
    auto expected = contentOf(target + "/D9_KV");

    const CopyReport report = copy({"D7"});
    expected["D9_202403010000.kv2"] = "third";
    expected["D9_SDCard Data/S/2"] = "(folder)";
    expected["D9_SDCard Data/S/2/b"] = "b";
    EXPECT_EQ(contentOf(target + "/D9_KV"), expected);
    EXPECT_EQ(report.copied, 0u) << "the second download is still missing";
    ASSERT_EQ(report.errors.size(), 1u);
    EXPECT_TRUE(report.errors[0].GetMsg().contains("D9_202402010000.kv2"));
}

TEST_F(FolderCopy, NamesWhatCouldNotBeCopied)
{
    ASSERT_TRUE(makePatient(source, "A", "Durand"));
    QFile::link("/nowhere", source + "/A_KV/A_SDCard Data");
    ASSERT_TRUE(makePatient(source, "B", "Petit"));
    ASSERT_TRUE(makePatient(target, "B", "Other"));
    ASSERT_TRUE(makePatient(source, "C", "Similar", "Anne"));
    ASSERT_TRUE(makePatient(target, "D", "Similar"));

    const CopyReport report = copy({"A", "B", "C", "missing"}, false);
    EXPECT_EQ(report.copied, 0u);
    ASSERT_EQ(report.errors.size(), 3u);
    EXPECT_TRUE(report.errors[0].GetMsg().contains("A_SDCard Data"));
    EXPECT_EQ(report.errors[1].GetTechDesc(), "B");
    EXPECT_TRUE(report.errors[2].GetMsg().contains("missing"));
    CPUIDFinder registry(target);
    ASSERT_EQ(registry.Load(), 0);
    EXPECT_EQ(puidsOf(registry.identities()), "B D A");
    EXPECT_FALSE(QFileInfo::exists(target + "/missing_KV"));

    EXPECT_EQ(CopyPatients(source, source + "/", {"A"}, {}).errors.size(), 1u);
}

TEST_F(FolderCopy, CountsNobodyAsCopiedWhenTheDiskIsFull)
{
    ASSERT_TRUE(makePatient(source, "A", "Durand"));
    makeFile(source + "/A_KV/A_202401010000.kv2", QByteArray(300, 'x')); // still in the buffer at its end
    ASSERT_TRUE(makePatient(target, "A", "Durand"));
    ASSERT_TRUE(makePatient(source, "B", "Petit"));
    const auto before = contentOf(target + "/A_KV");

    const FullDisk disk(250);
    const CopyReport report = copy({"A", "B"});
    EXPECT_EQ(report.copied, 0u);
    EXPECT_GE(report.errors.size(), 2u);
    EXPECT_EQ(contentOf(target + "/A_KV"), before);
    EXPECT_FALSE(QFileInfo::exists(target + "/B_KV"));
}

TEST_F(FolderCopy, LeavesNoHalfPatientWhenTheUserStops)
{
    ASSERT_TRUE(makePatient(source, "A", "Durand"));
    ASSERT_TRUE(makePatient(source, "B", "Petit"));
    makeFile(source + "/B_KV/B_202401010000.kv2");
    std::stop_source stop;
    const auto stopInsideSecond = [&, steps = 0](std::size_t done, std::size_t total) mutable {
        if (total == 2 && done == 1 && ++steps == 4)
            stop.request_stop();
    };
    const CopyReport report = copy({"A", "B"}, true, {stopInsideSecond, stop.get_token()});
    EXPECT_TRUE(report.stopped);
    EXPECT_EQ(report.copied, 1u);
    EXPECT_FALSE(QFileInfo::exists(target + "/B_KV"));
    CPUIDFinder registry(target);
    ASSERT_EQ(registry.Load(), 0);
    EXPECT_EQ(puidsOf(registry.identities()), "A");
}

TEST_F(FolderCopy, TakesTheRootWhenAPatientsFolderWasChosen)
{
    ASSERT_TRUE(makePatient(source, "A", "Durand"));
    EXPECT_EQ(PatientRootOf(source + "/A_KV"), source + "/A_KV") << "no patient list above";
    ASSERT_EQ(CPUIDFinder(source).Load(), 0);
    EXPECT_EQ(PatientRootOf(source + "/A_KV/"), source);
    EXPECT_EQ(PatientRootOf(source), source);
    EXPECT_EQ(PatientRootOf(home.path()), home.path());
}
