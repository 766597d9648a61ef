#include "app/patients/registry/copy_matching.h"

#include <gtest/gtest.h>

#include <atomic>

TEST(CopyMatching, TellsWhetherTwoRecordsAreOnePatient)
{
    const CMyOleDateTime born(1960, 5, 17, 0, 0, 0), sameDay(1960, 5, 17, 8, 0, 0),
        other(1961, 5, 17, 0, 0, 0), none(2.0);
    using enum PatientMatch;
    const struct {
        CPUIDIdentity source, known;
        /// With a download in common; with none though both have some; when one has none; when both have
        /// none.
        PatientMatch expected[4];
    } cases[] = {
        // All is given and equal.
        {{"D7", "marie", "DURAND", born, {}, {}},
         {"D8", "Marie", "Durand", sameDay, {}, {}},
         {Same, Same, Same, Same}},
        {{"PAT00000007", "Marie", "Durand", born, {}, {}},
         {"pat00000007", "Marie", "Durand", born, {}, {}},
         {Same, Same, Same, Same}},

        // One entry differs: somebody has married, or a mistake was corrected.
        {{"D7", "Marie", "Petit", born, {}, {}},
         {"D7", "Marie", "Durand", born, {}, {}},
         {Same, Similar, Similar, Similar}},
        {{"PAT00000007", "Marie", "Petit", born, {}, {}},
         {"PAT00000007", "Marie", "Durand", born, {}, {}},
         {Same, None, None, None}},
        {{"PAT00000007", "Marie", "Durand", other, {}, {}},
         {"PAT00000007", "Marie", "Durand", born, {}, {}},
         {Same, None, None, None}},
        {{"D7", "Marie", "Petit", born, {}, {}},
         {"D8", "Marie", "Durand", born, {}, {}},
         {Same, None, None, None}},
        {{"D7", "Anne", "Durand", born, {}, {}},
         {"D8", "Marie", "Durand", born, {}, {}},
         {Same, Similar, Similar, Similar}},
        {{"D7", "Marie", "Durand", other, {}, {}},
         {"D8", "Marie", "Durand", born, {}, {}},
         {Same, Similar, Similar, Similar}},

        // More differs: father and son have used one device, or a night was filed by mistake.
        {{"D7", "Jean", "Durand", other, {}, {}},
         {"D7", "Paul", "Durand", born, {}, {}},
         {Similar, IdentifierConflict, IdentifierConflict, IdentifierConflict}},
        {{"PAT007", "Anne", "Petit", other, {}, {}},
         {"PAT007", "Marie", "Durand", born, {}, {}},
         {Similar, IdentifierConflict, IdentifierConflict, IdentifierConflict}},
        {{"PAT00000007", "Jean", "Durand", other, {}, {}},
         {"PAT00000007", "Paul", "Durand", born, {}, {}},
         {Similar, None, None, None}},
        {{"D7", "Jean", "Durand", other, {}, "S1"},
         {"D8", "Paul", "Durand", born, {}, "S1"},
         {Similar, None, None, None}},
        {{"D7", "Jean", "Durand", other, {}, ""},
         {"D8", "Paul", "Durand", born, {}, ""},
         {None, None, None, None}},

        // A birth date is missing.
        {{"PAT00000007", "marie", "DURAND", none, {}, {}},
         {"PAT00000007", "Marie", "Durand", born, {}, {}},
         {Same, Similar, Same, Same}},
        {{"D7", "Marie", "Durand", born, {}, {}},
         {"D7", "Marie", "Durand", none, {}, {}},
         {Same, Similar, Same, Same}},
        {{"D7", "Marie", "Durand", none, {}, {}},
         {"D8", "Marie", "Durand", none, {}, {}},
         {Same, Similar, Similar, Similar}},

        // Without a name the identifier stands for it, also when it was changed since.
        {{"PAT00000007", "", "PAT00000007", none, {}, {}},
         {"PAT00000007", "", "PAT00000007", none, {}, {}},
         {Same, None, None, Same}},
        {{"PAT00000007", "", "PAT00000007", born, {}, {}},
         {"PAT00000007", "", "PAT00000007", born, {}, {}},
         {Same, Similar, Same, Same}},
        {{"PAT00000007", "", "PAT00000003", none, {}, {}},
         {"PAT00000007", "Marie", "Durand", born, {}, {}},
         {Same, None, None, Same}},
        {{"PAT00000007", "", "PAT00000007", none, {}, {}},
         {"PAT00000012", "", "PAT00000012", none, {}, {}},
         {Same, None, None, None}},
        {{"D7", "", "D7", none, {}, {}}, {"PAT00000012", "", "D7", none, {}, {}}, {Same, None, None, Same}},
        {{"D7", "", "D7", none, {}, {}},
         {"D7", "Marie", "Durand", born, {}, {}},
         {Same, Similar, Similar, Similar}},

        // A first name is missing.
        {{"PAT00000007", "<Undefined>", "Durand", born, {}, {}},
         {"PAT00000007", "Marie", "Durand", born, {}, {}},
         {Same, Same, Same, Same}},
        {{"D7", "", "Durand", none, {}, {}},
         {"D7", "Marie", "Durand", born, {}, {}},
         {Same, Similar, Similar, Similar}},
        {{"D7", "", "Durand", none, {}, {}},
         {"D8", "Marie", "Durand", born, {}, {}},
         {Same, None, None, None}},
    };
    using Downloads = CommonDownloads;
    const Downloads downloads[] = {Downloads::Some, Downloads::None, Downloads::OneIsEmpty,
                                   Downloads::BothAreEmpty};
    for (const auto &[source, known, expected] : cases) {
        SCOPED_TRACE(
            (source.puid + ' ' + source.GetDisplayName() + " / " + known.puid + ' ' + known.GetDisplayName())
                .toStdString());
        for (int i = 0; i < 4; ++i)
            EXPECT_EQ(PatientComparison(source, known).with(downloads[i]), expected[i]) << i;
        const bool isDecided = std::ranges::count(expected, expected[0]) == 4;
        EXPECT_EQ(PatientComparison(source, known).with(Downloads::Unknown),
                  isDecided ? expected[0] : Similar);
    }
}

TEST(CopyMatching, LeavesAKnownPatientToHimself)
{
    const CMyOleDateTime born(1960, 5, 17, 0, 0, 0), later(1989, 9, 9, 0, 0, 0);
    const struct {
        CPUIDIdentity himself, another, known;
    } cases[] = {
        {{"D7", "Marie", "Durand", born, {}, {}},
         {"D8", "Marie", "Durand", born, {}, {}},
         {"D7", "Marie", "Durand", born, {}, {}}},
        {{"D7", "Marie", "Durand", born, {}, {}},
         {"D8", "Marie", "Durand", later, {}, {}},
         {"D9", "Marie", "Durand", born, {}, {}}},
    };
    for (const auto &[himself, another, known] : cases) {
        CopyMatcher matcher({another, himself}, {known});
        EXPECT_EQ(matcher.MatchCopyTarget(another, {}).kind, CopyTarget::Kind::NewPatient);
        EXPECT_EQ(matcher.MatchCopyTarget(himself, {}).puid, known.puid);
    }
}

TEST(CopyMatching, FindsEachOfManyNamesakesUnderHisIdentifier)
{
    std::vector<CPUIDIdentity> patients;
    for (int i = 0; i < 2000; ++i)
        patients.push_back({"S" + QString::number(1000 + i), "", "Study", CMyOleDateTime::null(), {}, {}});
    const CPUIDIdentity newcomer = patients.back();
    CopyMatcher matcher(patients, {patients.begin(), patients.end() - 1});
    std::atomic<int> looks = 0;
    const auto compareDownloads = [&](const QString &source, const QString &known) {
        ++looks;
        return source == known ? CommonDownloads::Some : CommonDownloads::None;
    };
    ASSERT_TRUE(matcher.lookIntoFolders(patients, compareDownloads, {}));
    EXPECT_EQ(looks, 1999);
    for (const CPUIDIdentity &patient : patients)
        EXPECT_EQ(matcher.MatchCopyTarget(patient, {}).puid,
                  patient.puid == newcomer.puid ? QString() : patient.puid);
}
