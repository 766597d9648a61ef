#include "app/patients/registry/practitioner_files.h"
#include "common/foundation/files/stored_file.h"
#include "tests/support/test_home.h"

#include <QDir>
#include <gtest/gtest.h>

namespace
{

CSLDataPhysician practitioner(const QString &name, const QString &id = {})
{
    CSLDataPhysician made(id);
    made.Name = name;
    made.Title = 2;
    made.Speciality = Speciality::SleepSpecialist;
    made.Phone1 = "01 02, 03";
    return made;
}

} // namespace

TEST(PractitionerFiles, ReadWhatOtherVersionsHaveWritten)
{
    const TestHome home;
    QDir(home.path()).mkpath("PRT/PRT1.ini");
    const QString file = home.file("PRT/PRT00000010.ini");
    writeWholeFile(file, "[Practitioner]\r\nName=" + QByteArray(120, 'n') + "\r\nTitle=3\r\nSpeciality=\r\n");
    writeWholeFile(home.file("PRT/PRT00000003.ini"), "[Practitioner]\r\nTitle=1\r\nName=Moreau\r\n");
    writeWholeFile(home.file("PRT/other.ini"), "[Practitioner]\r\nName=Other\r\n");

    const auto all = PractitionerFiles::listPhysicians();
    ASSERT_EQ(all.size(), 2u);
    EXPECT_EQ(all[0].id, "PRT00000003");
    EXPECT_EQ(all[0].Title, 1);
    EXPECT_EQ(all[1].Name, QString(98, 'n'));
    EXPECT_EQ(all[1].Title, 0);
    EXPECT_EQ(readWholeFile(file),
              "[Practitioner]\r\nName=" + QByteArray(120, 'n') +
                  "\r\nTitle=3\r\nSpeciality=0\r\nInitials=\r\nHospital=\r\nAddress=\r\nMore=\r\n"
                  "State=\r\nCity=\r\nCountry=\r\nZipCode=\r\nPhone1=\r\nPhone2=\r\nFax=\r\n"
                  "Email=\r\n");

    EXPECT_FALSE(PractitionerFiles::ReadPhysicianFile("PRT00000004"));
    EXPECT_FALSE(PractitionerFiles::ReadPhysicianFile("../PRT/PRT00000003"));
}

TEST(PractitionerFiles, WriteOnlyThePractitionerWhoIsMeant)
{
    const TestHome home;
    CSLDataPhysician moreau = practitioner("Moreau"), lambert = practitioner("Lambert");
    ASSERT_TRUE(PractitionerFiles::storePhysician(moreau));
    ASSERT_TRUE(PractitionerFiles::storePhysician(lambert));
    EXPECT_EQ(moreau.id, "PRT00000001");
    EXPECT_EQ(lambert.id, "PRT00000002");
    EXPECT_EQ(PractitionerFiles::ReadPhysicianFile(moreau.id), moreau);

    moreau.Phone1 = "04";
    EXPECT_TRUE(PractitionerFiles::storePhysician(moreau)) << "his own file";
    CSLDataPhysician renamed = practitioner("Lambert", moreau.id);
    renamed.City = "Lyon";
    EXPECT_TRUE(PractitionerFiles::storePhysician(renamed)) << "somebody else's name";
    CSLDataPhysician replaced = practitioner("Girard", moreau.id);
    EXPECT_TRUE(PractitionerFiles::storePhysician(replaced)) << "a new practitioner in an old one's place";
    EXPECT_EQ(replaced.id, "PRT00000003");
    CSLDataPhysician namesake = practitioner("Moreau", moreau.id);
    namesake.Initials = "A.";
    EXPECT_TRUE(PractitionerFiles::storePhysician(namesake)) << "other initials typed over his";
    EXPECT_EQ(namesake.id, "PRT00000004");
    EXPECT_EQ(PractitionerFiles::listPhysicians(), (std::vector{moreau, lambert, replaced, namesake}));
}

TEST(PractitionerFiles, SayWhenNothingCouldBeWritten)
{
    const TestHome home;
    writeWholeFile(home.file("PRT"), "a file in the folder's place");
    CSLDataPhysician moreau = practitioner("Moreau");
    EXPECT_FALSE(PractitionerFiles::storePhysician(moreau));
    EXPECT_EQ(moreau.id, "");
}
