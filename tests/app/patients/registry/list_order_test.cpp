#include "app/patients/registry/list_order.h"
#include "tests/app/patients/patients_on_disk.h"
#include "tests/support/test_home.h"

#include <gtest/gtest.h>

namespace
{

const std::vector<CPUIDIdentity> patients{
    {"PAT00000001", "Marie", "durand", CMyOleDateTime(1960, 5, 17, 0, 0, 0), "", "S10", DeviceType::Auto2730},
    {"D7", "Duncan", "Bernard", CMyOleDateTime(2.0), "", "s9", DeviceType::Bilevel2710},
    {"PAT00000003", "anne", "", CMyOleDateTime(1950, 1, 2, 0, 0, 0), "", "", DeviceType::Auto2700},
    {"PAT00000004", "Élodie", " Écu", CMyOleDateTime::null(), "", "S10", DeviceType::Auto2700}};

} // namespace

TEST(PatientList, SortsByEachColumn)
{
    const TestHome home;
    const struct {
        PatientColumn column;
        const char *expected;
    } cases[] = {{PatientColumn::LastName, "PAT00000003 D7 PAT00000001 PAT00000004"},
                 {PatientColumn::FirstName, "PAT00000003 D7 PAT00000004 PAT00000001"},
                 {PatientColumn::BirthDate, "PAT00000004 D7 PAT00000003 PAT00000001"},
                 {PatientColumn::Identifier, "D7 PAT00000001 PAT00000003 PAT00000004"},
                 {PatientColumn::Device, "PAT00000004 PAT00000003 D7 PAT00000001"},
                 {PatientColumn::SerialNumber, "PAT00000003 PAT00000004 PAT00000001 D7"}};
    for (const CPUIDIdentity &identity : patients) {
        CSLDataPatient patient(identity.puid, home.path());
        patient.info.firstName = identity.firstName;
        patient.info.lastName = identity.lastName;
        patient.info.birthDate = identity.birthDate;
        ASSERT_EQ(patient.SetCurrentDevice(identity.deviceType, identity.serialNumber, true), 0);
    }
    for (const auto &[column, expected] : cases) {
        CPUIDFinder registry(home.path());
        for (const CPUIDIdentity &patient : patients)
            registry.AddIdentity(patient);
        ASSERT_EQ(registry.Save(), 0);
        ASSERT_TRUE(SortPatientRegistry(registry, column));
        ASSERT_EQ(registry.Load(), 0);
        EXPECT_EQ(puidsOf(registry.identities()), expected);
    }
}

TEST(PatientList, ShowsWhatALetterOrASearchFinds)
{
    using Found = std::vector<std::size_t>;
    std::vector<CPUIDIdentity> more = patients;
    more.push_back({"12345 ", "Zoë D'Arc", "İbrahim-Müllerschönfeldbauer", CMyOleDateTime::null(), "", ""});
    const struct {
        PatientFilter filter;
        Found expected;
    } cases[] = {{{}, {0, 1, 2, 3, 4}},
                 {{'D', {}}, {0}},
                 {{'E', {}}, {3}},
                 {{{}, "DU"}, {0, 1}},
                 {{{}, "d7"}, {1}},
                 {{{}, "PAT"}, {}},
                 {{{}, "pat00000003"}, {2}},
                 {{{}, "s10"}, {0, 3}},
                 {{{}, "élo"}, {3}},
                 {{{}, "<undef"}, {2}},
                 {{{}, "durand m"}, {0}},
                 {{{}, "Durand ,Marie "}, {0}},
                 {{{}, "marie durand"}, {0}},
                 {{{}, "durand marc"}, {}},
                 {{{}, "ecu elodie"}, {3}},
                 {{{}, "ibrahim-mullerschonfeldbauer"}, {4}},
                 {{{}, "ibrahim-mullerschonfeldbauern"}, {}},
                 {{{}, "ibrahim muller"}, {4}},
                 {{{}, "zoe d’arc"}, {4}},
                 {{{}, " d7\t"}, {1}},
                 {{{}, "12345"}, {4}}};
    for (const auto &[filter, expected] : cases)
        EXPECT_EQ(findPatients(more, filter), expected) << filter.search.toStdString();

    EXPECT_EQ(patientCells(patients[0]), (PatientCells{"durand", "Marie", "17/05/1960", "PAT00000001",
                                                       text(DeviceTypeToIDS(DeviceType::Auto2730)), "S10"}));
    EXPECT_EQ(patientCells(patients[2])[0], "<Undefined>");
    EXPECT_EQ(patientCells(patients[1])[2], "");
}

TEST(PatientList, FindsThePatientsOfAPractitioner)
{
    const TestHome home;
    for (const char *puid : {"A", "B", "C"}) {
        CSLDataPatient patient(puid, home.path());
        patient.physicians[2].Name = "Moreau";
        patient.physicians[2].Initials = *puid == 'B' ? "X" : "G";
        ASSERT_EQ(patient.Save(false), 0);
    }
    CPUIDFinder registry(home.path());
    ASSERT_EQ(registry.Load(), 0);
    CSLDataPhysician meant("PRT00000001");
    meant.Name = "Moreau";
    meant.Initials = "G";
    EXPECT_EQ(findPatientsOf(meant, registry).value(), (std::vector<std::size_t>{0, 2}));
}
