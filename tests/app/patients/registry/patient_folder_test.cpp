#include "app/patients/registry/patient_folder.h"
#include "app/patients/registry/patient_renaming.h"
#include "app/patients/registry/patient_saving.h"
#include "tests/app/patients/patients_on_disk.h"
#include "tests/app/patients/registry/remembered_status.h"
#include "tests/support/locked_elsewhere.h"
#include "tests/support/synced_paths.h"
#include "tests/support/test_home.h"

#include <filesystem>
#include <gtest/gtest.h>

TEST(PatientFolder, TakesItsFilesAlongToANewIdentifier)
{
    const TestHome home;
    const QString root = home.file("patients");
    for (const char *name : {"12.kv1", "12.kv3", "12.jpg", "12_202412121212.kv2", "12_KV.alg",
                             "12_SDCard Data/S/12_a", "12 - Rapport Synthèse.pdf", "12 - 3.txt", "120.txt",
                             ".hidden", "notes 12.txt", "été.txt", "reçu.txt"})
        makeFile(root + "/12_KV/" + name);
    for (const char *name : {"12 - Rapport Synthèse.pdf", "été.txt", "reçu.txt"})
        ASSERT_TRUE(nameInLatin1(root + "/12_KV/" + name));
    makeFile(root + "/12_KV/été.txt", "another");
    ASSERT_TRUE(QFile::link("/nowhere", root + "/12_KV/reçu.txt")); // in the way, too
    ASSERT_TRUE(RenamePatientFolder(root, "12", "P"));

    std::map<QString, QByteArray> expected{
        {"P_KV", "(folder)"}, {"P_KV/P_SDCard Data", "(folder)"}, {"P_KV/P_SDCard Data/S", "(folder)"}};
    for (const char *name :
         {"P.kv1", "P.kv3", "P.jpg", "P_202412121212.kv2", "P_KV.alg", "P_SDCard Data/S/12_a",
          "P - Rapport Synthèse.pdf", "P - 3.txt", "120.txt", ".hidden", "notes 12.txt"})
        expected[QString("P_KV/") + name] = "content";
    expected["P_KV/été.txt"] = "another"; // which was in the way
    EXPECT_EQ(contentOf(root), expected);
    std::filesystem::remove_all(root.toStdString()); // Qt removes no file whose name is no text
}

TEST(PatientFolder, StaysAsItWasWhenAnythingIsInTheWayOfTheNewIdentifier)
{
    const struct {
        const char *inTheWay, *newPuid;
    } cases[] = {{"new_KV/", "New"},          {"New_KV/New.kv1", "New"},          {"Old_KV/New.kv1", "New"},
                 {"Old_KV/New_1.kv2", "New"}, {"Old_KV/New_SDCard Data/", "New"}, {"Other_KV/", "../New"},
                 {"Other_KV/", "Old"}};
    for (const auto &[inTheWay, newPuid] : cases) {
        const TestHome home;
        const QString root = home.file("patients");
        for (const char *name : {"Old.kv1", "Old_1.kv2", "Old_SDCard Data/S/1"})
            makeFile(root + "/Old_KV/" + name);
        if (QString(inTheWay).endsWith('/'))
            QDir(root).mkpath(inTheWay);
        else
            makeFile(root + '/' + inTheWay, "other content");
        const auto before = contentOf(home.path());
        EXPECT_FALSE(RenamePatientFolder(root, "Old", newPuid)) << inTheWay;
        EXPECT_EQ(contentOf(home.path()), before) << inTheWay;
    }
}

TEST(PatientFolder, IsFreeAgainWhenTheMakingOfAPatientWasCutOff)
{
    const struct {
        QStringList files;
        bool isFree;
    } cases[] = {{{}, true},
                 {{"A.kv3"}, true},
                 {{"A.kv3", "A.kv1.x7Zq1b"}, true},
                 {{"A.kv1"}, false},
                 {{"A.kv1.damaged"}, false},
                 {{"A.kv3", "A_202401010000.kv2"}, false},
                 {{"A_SDCard Data/S/1"}, false}};
    for (const auto &[files, isFree] : cases) {
        SCOPED_TRACE(files.join(' ').toStdString());
        const TestHome home;
        const QString root = home.file("patients");
        QDir().mkpath(root + "/A_KV");
        for (const QString &name : files)
            makeFile(root + "/A_KV/" + name, "damaged");
        const auto before = contentOf(root + "/A_KV");
        CSLDataPatient patient("A", root);
        EXPECT_EQ(CPUIDFinder(root).isTaken("A"), !isFree);
        std::optional<LockedElsewhere> other(root + "/A_KV"); // he is being made
        EXPECT_TRUE(tryAddPatient(patient));
        EXPECT_EQ(contentOf(root + "/A_KV"), before);
        other.reset();
        EXPECT_EQ(!tryAddPatient(patient), isFree);
        EXPECT_EQ(contentOf(root + "/A_KV").size(), isFree ? 2U : before.size());

        // The same for somebody who is given the identifier.
        ASSERT_TRUE(!isFree || (QFile::remove(root + "/A_KV/A.kv1") && makePatient(root, "B", "Petit")));
        EXPECT_EQ(RenamePatientFolder(root, "B", "A"), isFree);
    }

    for (const char *name : {"A.kv1", "A.jpg"})
        for (const int listings : {1, 2, 3, 100}) {
            const TestHome home;
            makeFile(home.file("A_KV/") + name);
            const RememberedListing older(name, listings);
            CSLDataPatient patient("A", home.path());
            EXPECT_TRUE(tryAddPatient(patient));
            EXPECT_TRUE(QFileInfo::exists(home.file("A_KV/") + name)) << name << ", " << listings;
        }
}

TEST(PatientFolder, IsFreeAgainWhenTheDiskRefusesANewPatient)
{
    const TestHome home;
    CSLDataPatient patient("A", home.path());
    {
        const SyncedPaths broken(EIO, home.file("A_KV"));
        EXPECT_TRUE(tryAddPatient(patient));
    }
    EXPECT_FALSE(QFileInfo::exists(home.file("A_KV")));
    EXPECT_FALSE(tryAddPatient(patient));
}

TEST(PatientFolder, TakesTheFilesOfADeletedPatientAlongThoughTheProgramWasKilled)
{
    const TestHome home;
    const QString root = home.file("patients");
    for (const char *name : {"####1-1-2_KV/1-1.kv1", "####1-1-2_KV/1-1-2.kv3", "####1-1-2_KV/1-1_1.kv2",
                             "####7_KV/7.kv1", "####8-2_KV/other", "1-1_KV/1-1.kv1"})
        makeFile(root + '/' + name);
    EXPECT_TRUE(finishDeletion(root, "####1-1-2_KV"));
    EXPECT_FALSE(finishDeletion(root, "####8-2_KV"));
    EXPECT_FALSE(finishDeletion(root, "####7_KV"));
    EXPECT_EQ(QDir(root + "/####1-1-2_KV").entryList(QDir::Files),
              QStringList({"1-1-2.kv1", "1-1-2.kv3", "1-1-2_1.kv2"}));
}

TEST(PatientFolder, KeepsOnePhotoOfThePatient)
{
    const TestHome home;
    const QString root = home.file("patients");
    makeFile(root + "/A_KV/A.kv1");
    makeFile(root + "/A_KV/A.gif", "old");
    makeFile(root + "/A_KV/other.gif", "other");
    makeFile(home.file("photo.JPEG"), "new");
    makeFile(home.file("photo.txt"), "text");

    const auto before = contentOf(root);
    EXPECT_FALSE(CopyPatientPhoto(home.file("photo.txt"), root, "A"));
    EXPECT_FALSE(CopyPatientPhoto(home.file("missing.jpg"), root, "A"));
    EXPECT_EQ(contentOf(root), before);

    ASSERT_TRUE(CopyPatientPhoto(home.file("photo.JPEG"), root, "A"));
    auto expected = before;
    expected.erase("A_KV/A.gif");
    expected["A_KV/A.jpg"] = "new";
    EXPECT_EQ(contentOf(root), expected);
    EXPECT_EQ(CSLDataPatient("A", root).GetPatientPhotoFileName(), root + "/A_KV/A.jpg");
    EXPECT_TRUE(CopyPatientPhoto(root + "/A_KV/A.jpg", root, "A"));
    EXPECT_EQ(contentOf(root), expected);
}
