#include "common/foundation/files/stored_file.h"
#include "common/foundation/patient/physician.h"
#include "tests/support/recording_notifier.h"
#include "tests/support/test_home.h"

#include <QDir>
#include <gtest/gtest.h>

TEST(Physician, IsFiledUnderTheNextFreeNumber)
{
    const TestHome home;
    QString id;
    EXPECT_EQ(CSLDataPhysician::GeneratePhysID(id), -1);
    CSLDataPhysician physician("PHY00000007");
    physician.Name = "Martin";
    ASSERT_EQ(physician.Save(), 0);
    for (const char *name : {"phy00000012.kv1", "PHY99.txt", "PHYx50.kv1", "other"})
        writeWholeFile(home.file("PHYSDIR/") + name, "");
    EXPECT_EQ(CSLDataPhysician::GeneratePhysID(id), 0);
    EXPECT_EQ(id, "PHY00000013");

    CSLDataPhysician loaded("PHY00000007");
    EXPECT_EQ(loaded.Load(), 0);
    EXPECT_EQ(loaded.Name, "Martin");
    for (const char *damagedOrMissing : {"phy00000012", "PHY00000001", "../kvomain", ""}) {
        loaded.id = damagedOrMissing;
        EXPECT_EQ(loaded.Load(), -1);
        EXPECT_EQ(loaded.Name, "Martin");
    }
}

TEST(Physician, TellsWhenItCannotBeFiled)
{
    const TestHome home;
    const auto notifier = RecordingNotifier::install();
    QDir().mkpath(home.file("PHYSDIR/A.kv1"));
    EXPECT_EQ(CSLDataPhysician("A").Save(), -1);
    EXPECT_EQ(notifier->messages(),
              std::vector{"access to file " + home.file("PHYSDIR/A.kv1") + " is denied"});
    RecordingNotifier::restore();
}

TEST(Physician, IsShownWithTitleNameAndInitials)
{
    CSLDataPhysician physician;
    physician.Name = "Martin";
    EXPECT_EQ(physician.GetPhysicianTitleAndNameStr(), "Martin");
    physician.Initials = "J.";
    physician.Title = 1;
    EXPECT_EQ(physician.GetPhysicianTitleAndNameStr(), "Dr. Martin J.");
    physician.Speciality = static_cast<Speciality>(4);
    EXPECT_EQ(physician.GetSpecialityStr(), "");

    CSLDataPhysician same = physician;
    same.id = "other";
    EXPECT_TRUE(same == physician);
    same.Name = "martin";
    EXPECT_FALSE(same == physician);
}
