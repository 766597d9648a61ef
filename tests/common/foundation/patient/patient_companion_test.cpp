#include "common/foundation/files/stored_file.h"
#include "common/foundation/patient/patient_companion.h"
#include "common/foundation/patient/patient_info.h"
#include "tests/support/test_home.h"

#include <QFileInfo>
#include <gtest/gtest.h>

#include <functional>

namespace
{

constexpr char declaration[] = "<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"yes\"?>\r\n";

QString conclusionIn(const QString &path)
{
    XMLPatientFile companion;
    QString text = "not read";
    if (companion.Load(path))
        companion.GetHDdataText("conclusion", text);
    return text;
}

} // namespace

TEST(PatientCompanion, IsWrittenWithItsDeclarationAndLineBreaks)
{
    const TestHome home;
    const QString path = home.file("a.kv3");
    XMLPatientFile companion;
    ASSERT_TRUE(companion.openOrCreate(path));
    companion.SetHDdataText("conclusion", QString::fromUtf8("é < 3\r\nend"));
    companion.SetLeakDisplay(1);
    companion.SetLkTimePercent(80);
    companion.SetLeakDisplay(0);
    ASSERT_TRUE(companion.Save(path));
    EXPECT_EQ(readWholeFile(path), QByteArray(declaration) +
                                       "<Patient>\r\n"
                                       "    <PatientParam>\r\n"
                                       "        <LeakDisplay>0</LeakDisplay>\r\n"
                                       "        <LkTimePercent>80</LkTimePercent>\r\n"
                                       "    </PatientParam>\r\n"
                                       "    <HDdata>\r\n"
                                       "        <conclusion>é &lt; 3\r\nend</conclusion>\r\n"
                                       "    </HDdata>\r\n"
                                       "</Patient>\r\n");
    EXPECT_EQ(conclusionIn(path), QString::fromUtf8("é < 3\r\nend"));
}

TEST(PatientCompanion, KeepsWhatItCanReadAndSetsTheRestAside)
{
    constexpr char content[] = "<Patient><HDdata><conclusion>old</conclusion></HDdata></Patient>";
    const struct {
        const char *name;
        QByteArray before;
        bool loads, setAside;
        const char *conclusion;
    } cases[] = {
        {"sound", QByteArray(declaration) + content, true, false, "old"},
        {"other declaration", QByteArray("<?xml version=\"1.0\"?>") + content, false, false, "old"},
        {"no declaration", content, false, false, "old"},
        {"no root", QByteArray(declaration) + "<Other/>", true, false, "not read"},
        {"cut", QByteArray(declaration) + QByteArray(content).chopped(20), false, true, "not read"},
        {"empty", "", false, true, "not read"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        const TestHome home;
        const QString path = home.file("a.kv3");
        writeWholeFile(path, c.before);
        writeWholeFile(path + ".bad", "an earlier one");
        XMLPatientFile companion;
        EXPECT_EQ(companion.Load(path), c.loads);
        ASSERT_TRUE(companion.openOrCreate(path));
        companion.SetHDdataText("analyst", "new");
        ASSERT_TRUE(companion.Save(path));
        EXPECT_EQ(conclusionIn(path), c.conclusion);
        EXPECT_TRUE(readWholeFile(path).startsWith(declaration));
        EXPECT_TRUE(readWholeFile(path).contains("<analyst>new</analyst>"));
        EXPECT_EQ(readWholeFile(path + ".bad"), "an earlier one");
        ASSERT_EQ(QFileInfo::exists(path + ".bad2"), c.setAside);
        if (c.setAside) {
            EXPECT_EQ(readWholeFile(path + ".bad2"), c.before);
        }
    }
}

TEST(PatientCompanion, IsNamedAfterTheStoredFile)
{
    EXPECT_EQ(XMLPatientFile::pathFor("/p/J.D_KV/J.D.kv1"), "/p/J.D_KV/J.D.kv3");
    EXPECT_EQ(XMLPatientFile::pathFor("/p/A_B_KV/A_B_202001022130.kv2", '_'), "/p/A_B_KV/A_B.kv3");
    EXPECT_EQ(XMLPatientFile::pathFor("/p/A_KV/data", '_'), "/p/A_KV/data.kv3");
}

TEST(PatientIdentity, SharesItsNotesWithTheCompanion)
{
    const struct {
        const char *notes, *inArchive, *readBack;
    } cases[] = {
        {"hd$*$c\r\nd$*$a", "hd", "hd$*$c\r\nd$*$a"},
        {"hd$*$$*$", "hd", "hd$*$$*$"},
        {"plain", "plain", "plain$*$old c$*$old a"},
        {"one$*$two", "one$*$two", "one$*$two"},
        {"a $*$ in$*$the$*$notes", "a $*$ in$*$the$*$notes", "a $*$ in$*$the$*$notes"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.notes);
        const TestHome home;
        const QString path = home.file("a.kv1");
        XMLPatientFile companion;
        ASSERT_TRUE(companion.openOrCreate(home.file("a.kv3")));
        CSLDataPatientInfo info;
        const auto store = [&](const char *notes) {
            info.oxyNotes = notes;
            Archive archive = Archive::writing(path);
            info.Serialize(archive, &companion);
            return archive.bytes();
        };
        store("$*$old c$*$old a");
        for (const char *notes : {c.notes, c.readBack}) { // the second round changes nothing
            Archive archive = Archive::reading(store(notes), path);
            info.Serialize(archive, &companion);
            EXPECT_EQ(info.oxyNotes, c.readBack);
        }
        Archive expected = Archive::writing(path);
        QString inArchive = c.inArchive;
        expected &inArchive;
        EXPECT_TRUE(store(c.notes).endsWith(expected.bytes()));
    }
}

TEST(PatientIdentity, ComparesWithoutCaseAndNotes)
{
    CSLDataPatientInfo a;
    a.lastName = "Martin";
    a.home.town = "Lyon";
    a.birthDate = CMyOleDateTime(1950, 2, 3, 0, 0, 0);
    CSLDataPatientInfo b = a;
    b.lastName = "MARTIN";
    b.home.town = "lyon";
    b.freeNotes = b.techNotes = b.oxyNotes = "other";
    EXPECT_TRUE(a == b);
    const std::function<void(CSLDataPatientInfo &)> changes[] = {
        [](auto &i) { i.maidenName = "x"; },
        [](auto &i) { i.email = "x"; },
        [](auto &i) { i.other.cellPhone = "x"; },
        [](auto &i) { i.birthDate = CMyOleDateTime::null(); },
        [](auto &i) { i.secondDate = CMyOleDateTime(1); },
        [](auto &i) { i.weight = 1; }};
    for (const auto &change : changes) {
        CSLDataPatientInfo changed = a;
        change(changed);
        EXPECT_FALSE(a == changed);
    }
}

TEST(PatientIdentity, HasAMassIndexOnlyWithHeightAndWeight)
{
    CSLDataPatientInfo info;
    double value = 1;
    info.weight = 70;
    EXPECT_FALSE(info.GetBMI(value));
    EXPECT_EQ(value, 0);
    info.height = 175;
    EXPECT_TRUE(info.GetBMI(value));
    EXPECT_NEAR(value, 22.857, 0.001);
}
