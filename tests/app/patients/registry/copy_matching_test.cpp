#include "app/patients/registry/copy_matching.h"

#include <gtest/gtest.h>

TEST(CopyMatching, TellsWhetherTwoRecordsAreOnePatient)
{
    const CMyOleDateTime born(1960, 5, 17, 0, 0, 0), other(1961, 5, 17, 0, 0, 0), none(2.0);
    using enum PatientMatch;
    const struct {
        CPUIDIdentity source, known;
        PatientMatch expected;
    } cases[] = {
        // An identifier that this program has issued on both sides.
        {{"PAT00000007", "Marie", "Durand", born, {}, {}},
         {"pat00000007", "Marie", "Durand", born, {}, {}},
         Same},
        {{"PAT00000007", "marie", "DURAND", none, {}, {}},
         {"PAT00000007", "Marie", "Durand", born, {}, {}},
         Same},
        {{"PAT00000007", "", "Durand", born, {}, {}}, {"PAT00000007", "Marie", "Durand", born, {}, {}}, Same},
        {{"PAT00000007", "", "Durand", none, {}, {}},
         {"PAT00000007", "Marie", "Durand", born, {}, {}},
         Similar},
        {{"PAT00000007", "Anne", "Durand", born, {}, {}},
         {"PAT00000007", "Marie", "Durand", born, {}, {}},
         None},
        {{"PAT00000007", "Marie", "Durand", other, {}, {}},
         {"PAT00000007", "Marie", "Durand", born, {}, {}},
         None},
        // A typed one is expected to be unique.
        {{"D7", "Marie", "Durand", born, {}, {}}, {"d7", "Marie", "Durand", born, {}, {}}, Same},
        {{"D7", "", "Durand", none, {}, {}}, {"D7", "Marie", "Durand", born, {}, {}}, Similar},
        {{"D7", "Marie", "Petit", born, {}, {}}, {"D7", "Marie", "Durand", born, {}, {}}, IdentifierConflict},
        {{"PAT007", "Marie", "Petit", born, {}, {}},
         {"PAT007", "Marie", "Durand", born, {}, {}},
         IdentifierConflict},
        // Different identifiers.
        {{"D7", "Marie", "Durand", born, {}, {}}, {"D8", "Marie", "Durand", born, {}, {}}, Same},
        {{"D7", "Marie", "Durand", none, {}, {}}, {"D8", "Marie", "Durand", none, {}, {}}, Similar},
        {{"D7", "Anne", "Durand", born, {}, {}}, {"D8", "Marie", "Durand", born, {}, {}}, Similar},
        {{"D7", "", "Durand", none, {}, {}}, {"D8", "Marie", "Durand", born, {}, {}}, None},
        {{"D7", "Marie", "Petit", born, {}, {}}, {"D8", "Marie", "Durand", born, {}, {}}, None},
    };
    for (const auto &[source, known, expected] : cases)
        EXPECT_EQ(comparePatients(source, known), expected)
            << source.puid.toStdString() << ' ' << source.GetDisplayName().toStdString() << " / "
            << known.puid.toStdString() << ' ' << known.GetDisplayName().toStdString();
}

TEST(CopyMatching, LeavesAKnownPatientToHimself)
{
    const CMyOleDateTime born(1960, 5, 17, 0, 0, 0);
    const CPUIDIdentity himself{"D7", "Marie", "Durand", born, {}, {}},
        another{"D8", "Marie", "Durand", born, {}, {}};
    CopyMatcher matcher({another, himself}, {himself});
    EXPECT_EQ(matcher.MatchCopyTarget(another, {}).kind, CopyTarget::Kind::NewPatient);
    EXPECT_EQ(matcher.MatchCopyTarget(himself, {}).puid, "D7");
}
