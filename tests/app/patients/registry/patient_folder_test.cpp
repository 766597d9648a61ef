#include "app/patients/registry/patient_folder.h"
#include "app/patients/registry/patient_renaming.h"
#include "tests/app/patients/patients_on_disk.h"
#include "tests/support/test_home.h"

#include <gtest/gtest.h>

TEST(PatientFolder, TakesItsFilesAlongToANewIdentifier)
{
    const TestHome home;
    const QString root = home.file("patients");
    for (const char *name :
         {"12.kv1", "12.kv3", "12.jpg", "12_202412121212.kv2", "12_KV.alg", "12_SDCard Data/S/12_a",
          "12 - report.pdf", "12 - 3.txt", "120.txt", ".hidden", "notes 12.txt"})
        makeFile(root + "/12_KV/" + name);
    ASSERT_TRUE(RenamePatientFolder(root, "12", "P"));

    std::map<QString, QByteArray> expected{
        {"P_KV", "(folder)"}, {"P_KV/P_SDCard Data", "(folder)"}, {"P_KV/P_SDCard Data/S", "(folder)"}};
    for (const char *name :
         {"P.kv1", "P.kv3", "P.jpg", "P_202412121212.kv2", "P_KV.alg", "P_SDCard Data/S/12_a",
          "P - report.pdf", "P - 3.txt", "120.txt", ".hidden", "notes 12.txt"})
        expected[QString("P_KV/") + name] = "content";
    EXPECT_EQ(contentOf(root), expected);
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
