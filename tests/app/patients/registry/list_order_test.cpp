#include "app/patients/registry/folder_copy.h"
#include "app/patients/registry/list_order.h"
#include "app/patients/registry/patient_saving.h"
#include "tests/app/patients/downloads.h"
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

CSLDataPatient recordOf(const CPUIDIdentity &identity, const QString &root)
{
    CSLDataPatient patient(identity.puid, root);
    patient.info.firstName = identity.firstName;
    patient.info.lastName = identity.lastName;
    patient.info.birthDate = identity.birthDate;
    if (identity.deviceType != DeviceType::None)
        patient.SetCurrentDevice(identity.deviceType, identity.serialNumber, false);
    return patient;
}

/// Files everything with a patient whom nobody knows yet.
struct ToNewPatient : ToTheFirstPatient {
    Answer choosePatient(const std::vector<CPUIDIdentity> &) override { return {Choice::NewPatient, {}}; }
    bool enterNewPatient(NewPatient &patient) override
    {
        patient = {"D4", "Écu", {}, {}, "Fanny"};
        return true;
    }
};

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
    for (const CPUIDIdentity &identity : patients)
        ASSERT_EQ(recordOf(identity, home.path()).Save(true), 0);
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

TEST(PatientList, StaysInOrderWhateverChanges)
{
    using enum PatientColumn;
    const TestHome home;
    const QString root = home.file("Patients"), elsewhere = home.file("Elsewhere");
    const CPUIDIdentity zola{"d1", "Anne", "Zola", {1960, 1, 1, 0, 0, 0}, "", "s4", DeviceType::Auto2730},
        bernard{"D3", "Luc", "Bernard", {1970, 1, 1, 0, 0, 0}, "", "S2", DeviceType::Bilevel2710},
        dupont{"d5", "Ève", "dupont", {1950, 1, 1, 0, 0, 0}, "", "S6", DeviceType::Auto2700},
        moreau{"d7", "Ina", "Moreau", {1965, 1, 1, 0, 0, 0}, "", "S1", DeviceType::Auto2700},
        ecu{"D4", "Fanny", "Écu", {1955, 1, 1, 0, 0, 0}, "", ""},
        adam{"D2", "Zoé", "Adam", {1980, 1, 1, 0, 0, 0}, "", ""};
    using Deed = std::function<void()>;
    const auto add = [&](const CPUIDIdentity &identity, const Progress &progress = {}) {
        CSLDataPatient patient = recordOf(identity, root);
        EXPECT_FALSE(tryAddPatient(patient, progress));
    };
    const auto correctZola = [&](const PatientChange &change) {
        CSLDataPatient patient(zola.puid, root);
        EXPECT_EQ(patient.Load(), 0);
        EXPECT_TRUE(saveChangedPatient(patient, change).isSaved);
    };
    const auto file = [&](FilingQuestions &&questions) {
        CKVOMainDoc document([&] { return root; });
        EXPECT_EQ(ImportDownload(document, readDevice(usedDevice(2, "S3")), questions), FilingResult::Filed);
    };
    const auto sort = [&](PatientColumn column) {
        CPUIDFinder registry(root);
        EXPECT_TRUE(SortPatientRegistry(registry, column));
    };
    const auto copyIn = [&](const std::vector<CPUIDIdentity> &identities) {
        for (const CPUIDIdentity &identity : identities)
            EXPECT_EQ(recordOf(identity, elsewhere).Save(true), 0);
        FolderCopy copy(elsewhere, root);
        EXPECT_TRUE(copy.findPatients(identities));
        copy.chooseTargets({});
        copy.CopyPatients();
        EXPECT_TRUE(copy.isComplete());
    };
    const auto copyMore = [&, more = std::vector{ecu, adam}] { copyIn(more); };
    const auto copyIntoEmptyList = [&] {
        QDir(root).removeRecursively();
        QDir().mkdir(root);
        copyIn({zola, bernard});
    };
    const auto enterWhile = [&](Deed meanwhile) { // another desk does something
        return [&, meanwhile] {
            bool isDone = false;
            add(ecu, {[&](auto, auto) {
                          if (!std::exchange(isDone, true))
                              meanwhile();
                      },
                      {}});
        };
    };
    const Deed enter = [&] { add(ecu); }, toNewPatient = [&] { file(ToNewPatient()); },
               toFirst = [&] { file(ToTheFirstPatient()); },
               rename = [&] { correctZola([](auto &stored) { stored.info.lastName = "Adam"; }); },
               renumber = [&] { correctZola([](auto &stored) { stored.SetPUID("d9"); }); };
    const struct {
        const char *name;
        std::optional<PatientColumn> column; ///< nothing: the list is out of order
        Deed deed;
        const char *expected;
    } cases[] = {
        {"new", LastName, enter, "D3 d5 D4 d7 d1"},
        {"new", FirstName, enter, "d1 d5 D4 d7 D3"},
        {"new", BirthDate, enter, "d5 D4 d1 d7 D3"},
        {"new", Identifier, enter, "d1 D3 D4 d5 d7"},
        {"new", Device, enter, "D4 d7 d5 D3 d1"},
        {"new", SerialNumber, enter, "D4 d7 D3 d1 d5"},
        {"new", {}, enter, "d5 D3 d1 d7 D4"},
        {"corrected", LastName, rename, "d1 D3 d5 d7"},
        {"corrected", BirthDate, rename, "d5 d1 d7 D3"},
        {"corrected", {}, rename, "d5 D3 d1 d7"},
        {"renumbered", Identifier, renumber, "D3 d5 d7 d9"},
        {"imported", LastName, copyMore, "D2 D3 d5 D4 d7 d1"},
        {"imported into an empty list", LastName, copyIntoEmptyList, "D3 d1"},
        {"new, by a download", LastName, toNewPatient, "D3 d5 D4 d7 d1"},
        {"new, by a download", SerialNumber, toNewPatient, "d7 D3 D4 d1 d5"},
        {"another device", SerialNumber, toFirst, "D3 d7 d1 d5"},
        {"meanwhile another desk sorts", LastName, enterWhile([&] { sort(BirthDate); }), "d5 D4 d1 d7 D3"},
        {"meanwhile another desk adds", LastName, enterWhile([&] { add(adam); }), "D2 D3 d5 D4 d7 d1"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(testing::Message() << c.name << ", " << (c.column ? int(*c.column) : -1));
        for (const QString &folder : {root, elsewhere}) {
            QDir(folder).removeRecursively();
            QDir().mkdir(folder);
        }
        CPUIDFinder registry(root);
        for (const CPUIDIdentity &identity : {dupont, bernard, zola, moreau}) {
            ASSERT_EQ(recordOf(identity, root).Save(true), 0);
            ASSERT_EQ(registry.AddIdentity(identity), 0);
        }
        ASSERT_EQ(registry.Save(), 0);
        if (c.column)
            sort(*c.column);
        c.deed();
        ASSERT_EQ(registry.Load(), 0);
        EXPECT_EQ(puidsOf(registry.identities()), c.expected);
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
