#include "app/patients/registry/patient_registry.h"
#include "common/foundation/storage/encoded_file.h"
#include "tests/app/patients/patients_on_disk.h"
#include "tests/app/patients/registry/remembered_status.h"
#include "tests/support/full_disk.h"
#include "tests/support/locked_elsewhere.h"
#include "tests/support/recording_notifier.h"
#include "tests/support/test_home.h"

#include <QThread>
#include <gtest/gtest.h>

namespace
{

class PatientRegistry : public testing::Test
{
protected:
    ~PatientRegistry() override { RecordingNotifier::restore(); }

    const TestHome home;
    const QString root = home.path();
    const std::shared_ptr<RecordingNotifier> notifier = RecordingNotifier::install();
};

} // namespace

TEST_F(PatientRegistry, StoresItsListInTheAgreedBytes)
{
    CPUIDFinder registry(root);
    ASSERT_EQ(registry.AddIdentity({"P1", "Al", "Bo", CMyOleDateTime(2.0), "", "S7", DeviceType::Auto2700}),
              0);
    ASSERT_EQ(registry.Save(), 0);

    QByteArray expected =
        QByteArray::fromHex("0a000000 01000000 0a000000"
                            "fffeff02 50003100 fffeff02 42006f00 fffeff02 41006c00"
                            "00000000 0000000000000040 fffeff00 fffeff02 53003700 8c0a0000");
    char sum = 0;
    for (const char byte : expected)
        sum = static_cast<char>(sum + byte);
    EXPECT_EQ(CEncodedFile(registry.listFile()).readAll(), expected + sum);

    CPUIDFinder again(root);
    ASSERT_EQ(again.Load(), 0);
    ASSERT_EQ(again.identities().size(), 1u);
    EXPECT_EQ(again.identities()[0].GetDisplayName(), "Bo , Al");
    EXPECT_EQ(again.FindBySerialNumber("S7")->deviceType, DeviceType::Auto2700);
}

TEST_F(PatientRegistry, IsRebuiltFromTheFoldersWhenItsFileIsMissingOrDamaged)
{
    ASSERT_TRUE(makePatient(root, "PAT00000002", "Durand"));
    ASSERT_TRUE(makePatient(root, "PAT00000001", "Bernard"));
    ASSERT_TRUE(makePatient(root, "#5", "Petit"));
    ASSERT_TRUE(makePatient(root, "PAT00000003", "Gone"));
    ASSERT_TRUE(QDir(root).rename("PAT00000003_KV", "####PAT00000003_KV"));
    ASSERT_TRUE(makePatient(root, "PAT00000003", "Live"));
    makeFile(root + "/PAT00000004_KV/PAT00000004.kv1", "no patient");
    makeFile(root + "/PAT00000005_KV/other.kv1");
    ASSERT_TRUE(makePatient(root, "MÜLLER55", "Müller"));
    for (const char *name : {"MÜLLER55_KV/MÜLLER55.kv1", "MÜLLER55_KV/MÜLLER55.kv3", "MÜLLER55_KV"})
        ASSERT_TRUE(nameInLatin1(root + '/' + name));
    const QString patients = "#5 MÜLLER55 PAT00000001 PAT00000002 PAT00000003 PAT00000004";

    CPUIDFinder missing(root);
    ASSERT_EQ(missing.Load(), 0);
    EXPECT_EQ(puidsOf(missing.identities()), patients);

    const QByteArray sound = readWholeFile(missing.listFile());
    for (const QByteArray &damaged : {QByteArray(), sound.chopped(1), QByteArray(sound).replace(4, 1, "x")}) {
        writeWholeFile(missing.listFile(), damaged);
        CPUIDFinder registry(root);
        EXPECT_EQ(registry.Load(), 0);
        EXPECT_EQ(puidsOf(registry.identities()), patients);
        EXPECT_EQ(readWholeFile(registry.listFile()), sound);
    }

    ASSERT_TRUE(makePatient(root, "PAT00000004", "Moreau")) << "restored";
    QThread::msleep(10);                 // by the clock of the disk
    makeFile(missing.listFile(), sound); // by a computer that had read him before
    EXPECT_EQ(missing.LoadAndMatchFolders(), 0);
    EXPECT_EQ(missing.FindByPUID("PAT00000004")->lastName, "Moreau");
    EXPECT_TRUE(notifier->messages().empty());
}

TEST_F(PatientRegistry, NeverWritesBackAListOfAnotherVersion)
{
    const QByteArray newer = QByteArray::fromHex("0b0000000b");
    CPUIDFinder registry(root);
    CEncodedFile(registry.listFile()).writeAll(newer);
    EXPECT_EQ(registry.Load(), -1);
    EXPECT_EQ(registry.Save(), -1);
    EXPECT_EQ(CEncodedFile(registry.listFile()).readAll(), newer);
    ASSERT_EQ(notifier->messages().size(), 1u);
    EXPECT_TRUE(notifier->messages()[0].contains("not compatible"));
}

TEST_F(PatientRegistry, NeverWritesBackAListThatCannotBeRead)
{
    ASSERT_TRUE(makePatient(root, "A", "A") && makePatient(root, "B", "B"));
    CPUIDFinder registry(root);
    ASSERT_EQ(registry.Load(), 0);
    makeFile(root + "/B_KV/B.kv1", "damaged"); // only the list knows him
    const QString list = registry.listFile(), kept = home.file("kept");
    ASSERT_TRUE(QFile::rename(list, kept) && QFile::link(list, list)); // the system cannot say what it is
    EXPECT_EQ(registry.LoadAndMatchFolders(), -1);
    EXPECT_FALSE(registry.Change([] { return true; }));
    EXPECT_EQ(registry.refusal()->sentence, formatText(Txt::AccessToFileIsDenied, list));
    EXPECT_EQ(puidsOf(registry.identities()), "A B");
    EXPECT_TRUE(QFileInfo(list).isSymLink());
    ASSERT_TRUE(QFile::remove(list) && QFile::rename(kept, list));
    EXPECT_EQ(registry.LoadAndMatchFolders(), 0);
    EXPECT_EQ(puidsOf(registry.identities()), "A B");
}

TEST_F(PatientRegistry, FollowsTheFoldersAndKeepsAChosenOrder)
{
    for (const char *puid : {"A", "B", "C"})
        ASSERT_TRUE(makePatient(root, puid, puid));
    CPUIDFinder registry(root);
    ASSERT_EQ(registry.Load(), 0);
    registry.sortBy([](const CPUIDIdentity &) { return QString(); });
    ASSERT_EQ(puidsOf(registry.identities()), "C B A") << "equal entries change their order";
    ASSERT_EQ(registry.Save(), 0);

    ASSERT_TRUE(QDir(root + "/B_KV").removeRecursively());
    ASSERT_TRUE(makePatient(root, "0", "New"));
    CPUIDFinder shown(root);
    EXPECT_EQ(shown.LoadAndMatchFolders(), 0);
    EXPECT_EQ(puidsOf(shown.identities()), "C A 0");
    ASSERT_EQ(registry.Load(), 0);
    EXPECT_EQ(puidsOf(registry.identities()), "C A 0");

    EXPECT_EQ(puidsOf(CPUIDFinder::ListPatientsOfFolder(root).value()), "0 A C");
    EXPECT_FALSE(CPUIDFinder::ListPatientsOfFolder(root + "/none"));
}

TEST_F(PatientRegistry, ReadsAPatientFileAgainThatWasOverwrittenFromABackup)
{
    const QString path = root + "/A_KV/A.kv1";
    ASSERT_TRUE(makePatient(root, "A", "Former"));
    const QByteArray backup = readWholeFile(path);
    ASSERT_TRUE(makePatient(root, "A", "Present"));
    QThread::msleep(30); // the list becomes newer than the folder
    CPUIDFinder registry(root);
    ASSERT_EQ(registry.Load(), 0);

    QFile file(path); // in its place, which leaves the folder as it is
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(backup) == backup.size() && file.flush());
    ASSERT_EQ(registry.LoadAndMatchFolders(), 0);
    EXPECT_EQ(registry.identities().at(0).lastName, "Former");
}

TEST_F(PatientRegistry, FinishesARenamingThatWasCutShort)
{
    for (const char *puid : {"A", "B"})
        ASSERT_TRUE(makePatient(root, puid, puid));
    makeFile(root + "/A_KV/A_202401010000.kv2");
    ASSERT_EQ(CPUIDFinder(root).Load(), 0);
    ASSERT_TRUE(QDir(root).rename("A_KV", "New_KV") && QDir(root + "/New_KV").rename("A.kv3", "New.kv3"));
    makeFile(root + "/Copy of B_KV/B.kv1");

    CPUIDFinder shown(root);
    {
        const LockedElsewhere other(root + "/A_KV"); // still at it
        int asked = 0;
        EXPECT_EQ(shown.LoadAndMatchFolders({[&](auto, auto total) { asked += total == 100; }, {}}), -1);
        EXPECT_GT(asked, 0) << "the user sees that he waits";
        EXPECT_EQ(puidsOf(shown.identities()), "A B") << "only the list tells whose the files are";
    }
    EXPECT_EQ(shown.LoadAndMatchFolders(), 0);
    EXPECT_EQ(puidsOf(shown.identities()), "New B");
    EXPECT_EQ(QDir(root + "/New_KV").entryList(QDir::Files),
              QStringList({"New.kv1", "New.kv3", "New_202401010000.kv2"}));
    EXPECT_TRUE(QFile::exists(root + "/Copy of B_KV/B.kv1")) << "he has his folder";
}

TEST_F(PatientRegistry, KeepsWhatAnotherComputerSavesWhileItLooksThroughTheFolders)
{
    for (const char *puid : {"A", "B"})
        ASSERT_TRUE(makePatient(root, puid, "Former"));
    QThread::msleep(30); // the list becomes newer than the folders
    CPUIDFinder mine(root), theirs(root);
    ASSERT_EQ(mine.Load(), 0);
    const auto rename = [&](CPUIDFinder &registry, const char *puid) {
        return makePatient(root, puid, "New") && registry.UpdateIdentity({puid, {}, "New", {}, {}, {}}) == 0;
    };
    std::function<void()> meanwhile = [&] {
        ASSERT_TRUE(theirs.Change([&] { return rename(theirs, "B"); }));
    };
    const Progress progress{[&](auto, auto) {
                                if (meanwhile)
                                    std::exchange(meanwhile, {})();
                            },
                            {}};
    const RememberedStatus status({mine.listFile(), root + "/B_KV", root + "/B_KV/B.kv1"});
    int changes = 0;
    ASSERT_TRUE(mine.Change([&] { return ++changes == 1 && rename(mine, "A"); }, progress));

    CPUIDFinder shown(root);
    ASSERT_EQ(shown.Load(), 0);
    for (const CPUIDIdentity &patient : shown.identities())
        EXPECT_EQ(patient.lastName, "New") << patient.puid.toStdString();
}

TEST_F(PatientRegistry, ReadsWhatAnotherComputerHasChangedBeforeItDied)
{
    ASSERT_TRUE(makePatient(root, "A", "Former"));
    CPUIDFinder mine(root);
    ASSERT_EQ(mine.Load(), 0);
    const LockedElsewhere other(mine.listFile(), {std::chrono::seconds(10), std::chrono::milliseconds(100)});
    bool isChanged = false;
    const auto changeRecord = [&](std::size_t, std::size_t total) {
        if (total == 10'000 && !isChanged) // the matching is over
            isChanged = makePatient(root, "A", "New");
    };
    ASSERT_TRUE(mine.Change([] { return true; }, {changeRecord, {}}));
    ASSERT_TRUE(isChanged);
    ASSERT_EQ(mine.Load(), 0);
    EXPECT_EQ(mine.identities().at(0).lastName, "New");
}

TEST_F(PatientRegistry, TellsIdentifiersApartThatDifferInCase)
{
    for (const char *puid : {"p1", "P1"})
        ASSERT_TRUE(makePatient(root, puid, puid));
    CPUIDFinder registry(root);
    ASSERT_EQ(registry.Load(), 0);
    for (const char *puid : {"p1", "P1"})
        EXPECT_EQ(registry.FindByPUID(puid)->lastName, puid);
}

TEST_F(PatientRegistry, StaysAsItWasWhenItCannotBeRenewed)
{
    ASSERT_TRUE(makePatient(root, "A", "A"));
    CPUIDFinder registry(root);
    ASSERT_EQ(registry.Load(), 0);
    const QByteArray before = readWholeFile(registry.listFile());
    ASSERT_TRUE(makePatient(root, "B", "B"));

    std::stop_source stop;
    stop.request_stop();
    EXPECT_EQ(registry.RebuildFromFolders({{}, stop.get_token()}), -1);
    EXPECT_EQ(puidsOf(registry.identities()), "A");

    ASSERT_TRUE(QFile::setPermissions(registry.listFile(), QFile::ReadOwner));
    EXPECT_FALSE(registry.CanWriteListFile(true));
    EXPECT_FALSE(registry.GetNewPUID());
    EXPECT_EQ(registry.RebuildFromFolders(), -2);
    EXPECT_EQ(puidsOf(registry.identities()), "A B");
    EXPECT_EQ(readWholeFile(registry.listFile()), before);
    EXPECT_EQ(notifier->messages().size(), 2u);

    ASSERT_TRUE(QFile::setPermissions(registry.listFile(), QFile::ReadOwner | QFile::WriteOwner));
    const FullDisk disk(10);
    EXPECT_FALSE(registry.Change([] { return true; }));
    EXPECT_EQ(registry.refusal().value_or(Refusal()).sentence,
              formatText(Txt::DiskIsFull, registry.listFile()));
    EXPECT_EQ(readWholeFile(registry.listFile()), before);
}

TEST_F(PatientRegistry, KeepsAPatientWhoseFolderDoesNotAnswer)
{
    for (const char *puid : {"A", "B", "C"})
        ASSERT_TRUE(makePatient(root, puid, puid));
    ASSERT_EQ(CPUIDFinder(root).Load(), 0);
    ASSERT_TRUE(QDir(root + "/A_KV").removeRecursively() && QDir(root + "/B_KV").removeRecursively());
    ASSERT_TRUE(QFile::link(root + "/A_KV", root + "/A_KV")); // the system cannot say what it is
    CPUIDFinder registry(root);
    EXPECT_EQ(registry.LoadAndMatchFolders(), 0);
    EXPECT_EQ(puidsOf(registry.identities()), "A C");
}

TEST_F(PatientRegistry, ChangesOneEntryAtATime)
{
    CPUIDFinder registry(root);
    for (const char *puid : {"A", "B", "C"})
        ASSERT_EQ(registry.AddIdentity({puid, {}, {}, {}, {}, {}}), 0);
    EXPECT_EQ(registry.AddIdentity({"A", {}, {}, {}, {}, {}}), -1);
    EXPECT_EQ(registry.UpdateIdentity({"A", {}, "Name", {}, {}, {}}), 0);
    EXPECT_EQ(registry.UpdateIdentity({"a", {}, {}, {}, {}, {}}), -1);
    EXPECT_EQ(registry.replaceIdentity("B", {"D", {}, {}, {}, {}, {}}), 0);
    EXPECT_EQ(registry.replaceIdentity("D", {"A", {}, {}, {}, {}, {}}), -1);
    EXPECT_EQ(puidsOf(registry.identities()), "A D C");
    EXPECT_EQ(registry.FindByPUID("a")->lastName, "Name");
    EXPECT_FALSE(registry.FindBySerialNumber("")) << "nobody has a device yet";
    EXPECT_EQ(registry.RemoveIdentity("C"), 0);
    EXPECT_EQ(registry.RemoveIdentity("C"), -1);

    QDir(root).mkdir("Unreadable_KV");
    EXPECT_TRUE(registry.isTaken("d"));
    EXPECT_TRUE(registry.isTaken("UNREADABLE"));
    EXPECT_FALSE(registry.isTaken("C"));
}

TEST_F(PatientRegistry, IssuesTheNextFreeIdentifier)
{
    const struct {
        const char *listed, *folder, *next;
    } cases[] = {{"", "PRT", "PAT00000001"},
                 {"pat00000050", "Smith99_KV", "PAT00000051"},
                 {"PAT00000009", "PAT00000007_KV", "PAT00000010"},
                 {"PAT00000009", "####PAT00000012_KV", "PAT00000013"},
                 {"PAT20230115123", "Smith99_KV", "PAT20230115124"}};
    for (const auto &[listed, folder, next] : cases) {
        const QTemporaryDir patients;
        CPUIDFinder registry(patients.path());
        registry.AddIdentity({listed, {}, {}, {}, {}, {}});
        ASSERT_TRUE(QDir(patients.path()).mkdir(folder));
        EXPECT_EQ(registry.GetNewPUID().value_or("none"), next);
    }
}

TEST_F(PatientRegistry, AcceptsOnlyIdentifiersThatCanNameFolders)
{
    for (const QString &good : {QString("PAT00000001"), QString("#5"), QString("Zoë B."), QString(220, 'x')})
        EXPECT_TRUE(CPUIDFinder::IsValidFolderName(good)) << good.toStdString();
    for (const QString &bad : {QString("AB/12"), QString("a\\b"), QString("what?"), QString("a\nb"),
                               QString("####X"), QString(231, 'x'), QString(116, QChar(0xE9))})
        EXPECT_FALSE(CPUIDFinder::IsValidFolderName(bad)) << bad.toStdString();
}
