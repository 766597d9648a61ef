#include "app/patients/registry/folder_copy.h"
#include "app/patients/registry/patient_renaming.h"
#include "common/foundation/patient/oximetry_nights.h"
#include "common/foundation/patient/patient_change.h"
#include "tests/app/patients/patients_on_disk.h"
#include "tests/support/full_disk.h"
#include "tests/support/locked_elsewhere.h"
#include "tests/support/named_files.h"
#include "tests/support/recording_notifier.h"
#include "tests/support/test_home.h"

#include <QSet>
#include <QThread>

#include <gtest/gtest.h>

namespace
{

class CopyingPatients : public testing::Test
{
protected:
    CopyingPatients()
    {
        QDir().mkpath(source);
        QDir().mkpath(target);
    }
    ~CopyingPatients() override { RecordingNotifier::restore(); }

    /// All steps. Similar patients are said to be the same, or not.
    FolderCopy copy(const std::vector<QString> &puids, SamePatient answer = SamePatient::Yes,
                    const Progress &progress = {})
    {
        return copyBetween(source, target, puids, answer, progress);
    }
    FolderCopy copyBetween(const QString &from, const QString &to, const std::vector<QString> &puids,
                           SamePatient answer, const Progress &progress = {})
    {
        const auto before = contentOf(from);
        FolderCopy copy(from, to);
        asked = 0;
        if (copy.findPatients(listed(from, puids), progress)) {
            copy.chooseTargets([&](const auto &, const auto &) { return ++asked, answer; });
            copy.CopyPatients(progress);
        }
        EXPECT_EQ(contentOf(from), before);
        return copy;
    }

    /// As the user chooses them from a list.
    static std::vector<CPUIDIdentity> listed(const QString &root, const std::vector<QString> &puids)
    {
        const std::vector<CPUIDIdentity> all = CPUIDFinder::ListPatientsOfFolder(root).value();
        std::vector<CPUIDIdentity> chosen;
        for (const QString &puid : puids) {
            const auto patient = std::ranges::find(all, puid, &CPUIDIdentity::puid);
            chosen.push_back(patient == all.end() ? CPUIDIdentity{puid, {}, {}, {}, {}, {}} : *patient);
        }
        return chosen;
    }

    int asked = 0;
    const std::shared_ptr<RecordingNotifier> told = RecordingNotifier::install();
    const TestHome home;
    const QString source = home.file("source"), target = home.file("target");
};

} // namespace

TEST_F(CopyingPatients, GivesAPatientANewIdentifierWhenHisIsTaken)
{
    ASSERT_TRUE(makePatient(source, "2", "Durand"));
    makeFile(source + "/2_KV/2_202402021212.kv2");
    makeFile(source + "/2_KV/2.jpg");
    makeFile(source + "/2_KV/2_SDCard Data/S2/20240202/2.dat");
    makeFile(target + "/2_KV/2.kv1", "damaged");

    const FolderCopy report = copy({"2"}, SamePatient::No);
    EXPECT_TRUE(report.isComplete());
    EXPECT_TRUE(report.errors().empty());
    const auto copied = contentOf(target);
    for (const char *name : {"PAT00000001.kv1", "PAT00000001_202402021212.kv2", "2.jpg",
                             "PAT00000001_SDCard Data/S2/20240202/2.dat"})
        EXPECT_TRUE(copied.contains(QString("PAT00000001_KV/") + name)) << name;
    EXPECT_EQ(copied.at("2_KV/2.kv1"), "damaged");
    CPUIDFinder registry(target);
    ASSERT_EQ(registry.Load(), 0);
    EXPECT_EQ(puidsOf(registry.identities()), "2 PAT00000001");
    EXPECT_EQ(registry.identities()[1].lastName, "Durand");

    // Another one of the same copy takes it.
    ASSERT_TRUE(makePatient(source, "D7", "Petit") && makePatient(source, "d7", "Roux", "Anne"));
    EXPECT_TRUE(copy({"D7", "d7"}).isComplete());

    // One begins as the files do that other systems leave.
    ASSERT_TRUE(makePatient(source, "._5", "Blanc"));
    EXPECT_TRUE(copy({"._5"}).isComplete());
}

TEST_F(CopyingPatients, KeepsEveryPersonApartAndLosesNobody)
{
    enum Holds { Himself = 1, Namesake = 2, Damaged = 4 };
    const CMyOleDateTime born(1955, 3, 1, 0, 0, 0), later(1989, 9, 9, 0, 0, 0);
    const QString himself = "PAT00000007", namesake = "PAT00000003";
    for (const int holds :
         {0, +Himself, +Namesake, Himself | Namesake, Himself | Damaged, Himself | Damaged | Namesake}) {
        SCOPED_TRACE(holds);
        for (const QString &root : {source, target}) {
            QDir(root).removeRecursively();
            QDir().mkpath(root);
        }
        ASSERT_TRUE(makePatient(source, himself, "Durand", "Marie", born));
        makeFile(source + "/PAT00000007_KV/PAT00000007_202401010000.kv2", "1955");
        if (holds & Himself) {
            ASSERT_TRUE(makePatient(target, himself, "Durand", "Marie", born));
            makeFile(target + "/PAT00000007_KV/PAT00000007_202301010000.kv2", "1955");
        }
        if (holds & Namesake) {
            ASSERT_TRUE(makePatient(target, namesake, "Durand", "Marie", later));
            makeFile(target + "/PAT00000003_KV/PAT00000003_202201010000.kv2", "1989");
        }
        for (const QString &root : {source, target})
            ASSERT_EQ(CPUIDFinder(root).RebuildFromFolders(), 0);
        if (holds & Damaged)
            makeFile(target + "/PAT00000007_KV/PAT00000007.kv1", "damaged");

        const auto persons = [](const QString &root) {
            CPUIDFinder registry(root);
            EXPECT_EQ(registry.LoadAndMatchFolders(), 0);
            QStringList found;
            for (const CPUIDIdentity &patient : registry.identities()) {
                QSet<QString> nights;
                for (const auto &[name, content] : contentOf(root + '/' + patient.puid + "_KV"))
                    if (name.endsWith(".kv2"))
                        nights.insert(content);
                found +=
                    patient.puid + patient.birthDate.Format(" %Y ") + QStringList(nights.values()).join('+');
            }
            found.sort();
            return found.join(", ");
        };
        const QString one = "PAT00000007 1955 1955", both = "PAT00000003 1989 1989, " + one;
        for (int time = 0; time < 2; ++time) {
            copy({himself}, SamePatient::No);
            EXPECT_EQ(asked, holds == Namesake && time == 0 ? 1 : 0);
            EXPECT_EQ(persons(target).toStdString(), (holds & Namesake ? both : one).toStdString());
        }
        std::vector<QString> all{himself};
        if (holds & Namesake)
            all.push_back(namesake);
        for (int time = 0; time < 2; ++time) {
            copyBetween(target, source, all, SamePatient::No);
            EXPECT_EQ(persons(source).toStdString(), (holds & Namesake ? both : one).toStdString());
        }
    }
}

TEST_F(CopyingPatients, AsksNothingAboutTwoOfOneNameWhoComeTogether)
{
    ASSERT_TRUE(makePatient(source, "PAT00000001", "Durand", "Marie", {1955, 3, 1, 0, 0, 0}));
    ASSERT_TRUE(makePatient(source, "PAT00000002", "Durand", "Marie", {1989, 9, 9, 0, 0, 0}));
    ASSERT_TRUE(makePatient(target, "PAT00000001", "Roux"));
    for (int time = 0; time < 2; ++time) {
        EXPECT_TRUE(copy({"PAT00000002", "PAT00000001"}, SamePatient::Yes).isComplete());
        EXPECT_EQ(asked, 0);
        CPUIDFinder registry(target);
        ASSERT_EQ(registry.Load(), 0);
        QStringList persons;
        for (const CPUIDIdentity &patient : registry.identities())
            persons += patient.puid.right(1) + patient.lastName + patient.birthDate.Format("%Y");
        EXPECT_EQ(persons.join(' ').toStdString(), "2Durand1989 3Durand1955 1Roux1960");
    }
}

TEST_F(CopyingPatients, RecognisesAPatientByHisDownloads)
{
    const CMyOleDateTime none = CMyOleDateTime::null();
    const QByteArray large(200'000, 'x');
    enum Download { Same, Other, Unreadable };
    enum Result { Done, EntriesDiffer, LeftOut };
    const struct {
        const char *name;
        CPUIDIdentity source, known;
        Download download; ///< in the target, of the same name
        const char *expected;
        Result result;
    } cases[] = {
        {"two computers, no names",
         {"PAT00000001", "", "PAT00000001", none, {}, {}},
         {"PAT00000001", "", "PAT00000001", none, {}, {}},
         Other,
         "PAT00000001 PAT00000002",
         Done},
        {"one of them is the backup",
         {"PAT00000001", "", "PAT00000001", none, {}, {}},
         {"PAT00000001", "", "PAT00000001", none, {}, {}},
         Same,
         "PAT00000001",
         Done},
        {"she has married",
         {"4711", "Marie", "Petit", someBirthDate, {}, {}},
         {"4711", "Marie", "Durand", someBirthDate, {}, {}},
         Same,
         "4711",
         EntriesDiffer},
        {"and has another identifier",
         {"PAT00000001", "Marie", "Petit", someBirthDate, {}, {}},
         {"PAT00000009", "Marie", "Durand", someBirthDate, {}, {}},
         Same,
         "PAT00000009",
         EntriesDiffer},
        {"only the target has her name",
         {"PAT00000001", "", "PAT00000001", none, {}, {}},
         {"PAT00000001", "Marie", "Durand", someBirthDate, {}, {}},
         Same,
         "PAT00000001",
         Done},
        {"and his former identifier",
         {"PAT00000009", "", "PAT00000001", none, {}, {}},
         {"PAT00000001", "Marie", "Durand", someBirthDate, {}, {}},
         Same,
         "PAT00000001",
         Done},
        {"nobody can tell",
         {"PAT00000001", "", "PAT00000001", none, {}, {}},
         {"PAT00000001", "", "PAT00000001", none, {}, {}},
         Unreadable,
         "PAT00000001",
         LeftOut},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        for (const QString &root : {source, target}) {
            QDir(root).removeRecursively();
            QDir().mkpath(root);
            const CPUIDIdentity &patient = root == source ? c.source : c.known;
            ASSERT_TRUE(
                makePatient(root, patient.puid, patient.lastName, patient.firstName, patient.birthDate));
            const QString download = root + '/' + patient.puid + "_KV/" + patient.puid + "_202401010000.kv2";
            if (root == target && c.download == Unreadable)
                QFile::link(download, download);
            else
                makeFile(download, (c.download == Same ? "" : root.toUtf8().right(6)) + large);
        }
        makeFile(source + '/' + c.source.puid + "_KV/" + c.source.puid + "_202402020000.kv2", "new");
        for (int time = 0; time < 2; ++time) {
            const FolderCopy report = copy({c.source.puid}, SamePatient::Cancel);
            EXPECT_EQ(asked, c.result == LeftOut);
            EXPECT_EQ(report.isComplete(), c.result == Done);
            EXPECT_EQ(report.differing().empty(), c.result != EntriesDiffer);
            CPUIDFinder registry(target);
            ASSERT_EQ(registry.LoadAndMatchFolders(), 0);
            EXPECT_EQ(puidsOf(registry.identities()).toStdString(), c.expected);
        }
        const QString last = QString(c.expected).section(' ', -1);
        EXPECT_EQ(QFileInfo::exists(target + '/' + last + "_KV/" + last + "_202402020000.kv2"),
                  c.result != LeftOut);
    }
}

TEST_F(CopyingPatients, KeepsTwoPeopleApartWhenAWrongNameWasPutRight)
{
    // Anne's device was read into the record that had been entered for Jean, and that was copied. Now the
    // record bears her name, and he has one of his own.
    const QString annes = "PAT00000001", jeans = "PAT00000002", elsewhere = "PAT00000009";
    const std::vector<QString> both{jeans, annes};
    enum Deed { Corrected, CorrectedWithoutBirthDates, Exchanged }; // the last: their names, in two records
    using enum SamePatient;
    const struct {
        Deed deed;
        QString known; ///< the identifier of that record in the target
        std::vector<QString> copied;
        SamePatient answer;
        bool takesOver;
        int asked, askedAgain; ///< at the next copy
        const char *expected;
    } cases[] = {
        {Corrected, annes, both, Yes, true, 1, 0, "Anne A1 A2, Jean J1"},
        {Corrected, annes, both, Yes, false, 1, 1, "Jean A1 A2, Jean J1"},
        {Corrected, annes, both, No, false, 1, 0, "Anne A1 A2, Jean A1, Jean J1"},
        {Corrected, annes, both, Cancel, false, 1, 1, "Jean A1, Jean J1"},
        {Corrected, annes, {annes}, Yes, true, 1, 0, "Anne A1 A2"},
        {Corrected, annes, {jeans}, Yes, true, 0, 0, "Jean A1, Jean J1"},
        {Corrected, elsewhere, both, Yes, true, 1, 0, "Anne A1 A2, Jean J1"},
        {Corrected, elsewhere, {jeans}, Yes, true, 0, 0, "Jean A1, Jean J1"},
        {Corrected, jeans, both, Yes, true, 1, 0, "Anne A1 A2, Jean J1"}, // both computers issue it next
        {Corrected, jeans, {jeans}, Yes, true, 0, 0, "Jean A1, Jean J1"},
        {CorrectedWithoutBirthDates, annes, both, Yes, true, 1, 0, "Anne A1 A2, Jean J1"},
        {CorrectedWithoutBirthDates, elsewhere, both, Yes, true, 1, 0, "Anne A1 A2, Jean J1"},
        {Exchanged, annes, both, Yes, true, 2, 0, "Anne A1 A2, Jean J1"},
        {Exchanged, elsewhere, both, Yes, true, 2, 0, "Anne A1 A2, Jean J1"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(&c - cases);
        const auto make = [&](const QString &root, const QString &puid, const QString &name,
                              const QString &nights) {
            const bool isAnne = name == "Anne";
            const CMyOleDateTime born(isAnne ? 1989 : 1955, 3, 1, 0, 0, 0);
            ASSERT_TRUE(makePatient(root, puid, isAnne ? "Petit" : "Durand", name,
                                    c.deed == CorrectedWithoutBirthDates ? CMyOleDateTime::null() : born));
            CSLDataPatient patient(puid, root);
            ASSERT_TRUE(changePatient(patient, [&](CSLDataPatient &stored) {
                stored.setDevice({DeviceType::Auto2700, nights.left(1), someBirthDate});
            }));
            for (const QString &night : nights.split(' '))
                makeFile(root + '/' + puid + "_KV/" + puid + (night[0] == 'A' ? "_2024010" : "_2024020") +
                             night[1] + "0000.kv2",
                         night.toUtf8());
        };
        for (const QString &root : {source, target}) {
            QDir(root).removeRecursively();
            QDir().mkpath(root);
        }
        make(source, annes, "Anne", "A1 A2");
        make(source, jeans, "Jean", "J1");
        make(target, c.known, "Jean", "A1");
        if (c.deed == Exchanged)
            make(target, c.known == annes ? jeans : "PAT00000008", "Anne", "J1");
        for (const int questions : {c.asked, c.askedAgain}) {
            FolderCopy report = copy(c.copied, c.answer);
            EXPECT_EQ(asked, questions);
            if (c.takesOver)
                report.takeOverEntries();
            QStringList people;
            const auto listed = CPUIDFinder::ListPatientsOfFolder(target);
            for (const CPUIDIdentity &patient : *listed) {
                people += patient.firstName;
                for (const auto &[name, content] : contentOf(target + '/' + patient.puid + "_KV"))
                    if (name.endsWith(".kv2"))
                        people.last() += ' ' + content;
            }
            people.sort();
            EXPECT_EQ(people.join(", ").toStdString(), c.expected);
        }
    }
}

TEST_F(CopyingPatients, BelievesTheUserWhenTheDownloadsCanBeReadTooLate)
{
    const QString folder = "/PAT00000001_KV/", common = folder + "PAT00000001_202401010000.kv2";
    ASSERT_TRUE(makePatient(source, "PAT00000001", "Petit") && makePatient(target, "PAT00000001", "Durand"));
    makeFile(source + common);
    ASSERT_TRUE(QFile::link(target + common, target + common));
    FolderCopy copy(source, target);
    ASSERT_TRUE(copy.findPatients(listed(source, {"PAT00000001"})));
    copy.chooseTargets([](const auto &, const auto &) { return SamePatient::Yes; }); // she has married
    ASSERT_TRUE(QFile::remove(target + common));
    makeFile(target + folder + "PAT00000001_202402020000.kv2");
    copy.CopyPatients();
    EXPECT_TRUE(copy.errors().empty());
    EXPECT_TRUE(QFileInfo::exists(target + common));
}

TEST_F(CopyingPatients, AddsWhatAKnownPatientLacksAndReplacesNothing)
{
    ASSERT_TRUE(makePatient(source, "D7", "Durand"));
    makeFile(source + "/D7_KV/D7_202401010000.kv2", "first");
    makeFile(source + "/D7_KV/D7_202402010000.kv2", "second");
    makeFile(source + "/D7_KV/D7_202403010000.kv2", "third");
    makeFile(source + "/D7_KV/D7_SDCard Data/S/1/a", "a");
    makeFile(source + "/D7_KV/D7_SDCard Data/S/2/b", "b");
    for (const char *left : {".DS_Store", "._D7.kv1", "D7_SDCard Data/S/2/Thumbs.db", "Desktop.ini"})
        makeFile(source + "/D7_KV/" + left);
    const QString nights = home.file("nights");
    makeFile(nights, "<Patient><HDdata><day date=\"240202\"><SPO2/></day></HDdata></Patient>");
    AddOximetryNights(nights, source + "/D7_KV/D7.kv3");
    ASSERT_TRUE(makePatient(target, "D9", "DURAND"));
    makeFile(target + "/D9_KV/D9_202401010000.kv2", "first");
    makeFile(target + "/D9_KV/D9_202402010000.kv2", "not the second");
    makeFile(target + "/D9_KV/D9_SDCard Data/S/1/a", "a");
    auto expected = contentOf(target + "/D9_KV");

    const FolderCopy report = copy({"D7"});
    expected["D9.kv3"] = readWholeFile(target + "/D9_KV/D9.kv3");
    EXPECT_TRUE(expected["D9.kv3"].contains("<day date=\"240202\">")) << "a night with oximetry";
    expected["D9_202403010000.kv2"] = "third";
    expected["D9_SDCard Data/S/2"] = "(folder)";
    expected["D9_SDCard Data/S/2/b"] = "b";
    EXPECT_EQ(contentOf(target + "/D9_KV"), expected);
    EXPECT_FALSE(report.isComplete()) << "the second download is still missing";
    ASSERT_EQ(report.errors().size(), 1u);
    EXPECT_TRUE(report.errors()[0].GetMsg().contains("D9_202402010000.kv2"));
}

TEST_F(CopyingPatients, OffersNoReportInPlaceOfOneWhoseNameDiffersInCase)
{
    ASSERT_TRUE(makePatient(source, "D7", "Durand"));
    for (const char *name : {"Report.pdf", "report.pdf"})
        makeFile(source + "/D7_KV/" + name, name);
    for (int time = 0; time < 2; ++time) {
        EXPECT_TRUE(copy({"D7"}).isComplete());
        EXPECT_EQ(contentOf(target + "/D7_KV"), contentOf(source + "/D7_KV"));
        QFile::remove(target + "/D7_KV/Report.pdf"); // an earlier copy can have brought one alone
    }
    makeFile(target + "/D7_KV/Report.pdf", "older");
    EXPECT_EQ(copy({"D7"}).differing().size(), 1u) << "a newer one of the same name is offered";
    QFile::remove(target + "/D7_KV/Report.pdf");

    // Both get one name there, as on a disk that ignores case.
    for (const char *name : {"D7.pdf", "d7.pdf"})
        makeFile(source + "/D7_KV/" + name, name);
    for (int time = 0; time < 2; ++time) {
        const FolderCopy report = copy({"D7"});
        EXPECT_TRUE(report.differing().empty());
        EXPECT_EQ(report.errors().size(), 1u);
        EXPECT_EQ(readWholeFile(target + "/D7_KV/D7.pdf"), "D7.pdf");
    }
}

TEST_F(CopyingPatients, KeepsADownloadThatAnotherComputerRestoresMeanwhile)
{
    const QString download = "/A_KV/A_202401010000.kv2";
    for (const QString &root : {source, target})
        ASSERT_TRUE(makePatient(root, "A", "Durand"));
    makeFile(source + download, "sound");
    makeFile(target + download, "damaged");
    const auto isDamaged = [times = 0](const QString &file, const QString &) mutable {
        if (++times == 2)
            makeFile(file, "restored");
        return readWholeFile(file) == "damaged";
    };
    FolderCopy copy(source, target, isDamaged);
    ASSERT_TRUE(copy.findPatients(listed(source, {"A"})));
    copy.chooseTargets({});
    copy.CopyPatients();
    EXPECT_EQ(readWholeFile(target + download), "restored");
    EXPECT_FALSE(copy.isComplete());
}

TEST_F(CopyingPatients, KeepsWhatWasEnteredUnlessTheUserWantsTheCopy)
{
    const QStringList rewritten{"D7_KV_20240202.evts", "D7 - Report 20240202.pdf",
                                "D7 - Report 20240202.txt"};
    const QStringList kept{"D7_KV.alg", "D7_KV_20240202.evts.old", "D7.kv1.damaged2"};
    for (const QString &root : {source, target}) {
        ASSERT_TRUE(makePatient(root, "D7", "Durand"));
        for (const QString &name : rewritten + kept)
            makeFile(root + "/D7_KV/" + name, root.toUtf8());
        makeFile(root + "/D7_KV/" + (root == source ? "D7.jpg" : "D7.bmp"), root.toUtf8());
        CSLDataPatient patient("D7", root);
        ASSERT_TRUE(changePatient(patient, [&](CSLDataPatient &stored) {
            stored.SetFreeNotes(root);
            stored.SetOxyNotes("$*$" + root + "$*$");
            stored.setDevice({DeviceType::Auto2700, "SIM1", someBirthDate});
            stored.AddDownload({});
        }));
    }
    const auto notes = [this] {
        CSLDataPatient patient("D7", target);
        EXPECT_EQ(patient.Load(), 0);
        EXPECT_EQ(patient.downloads().size(), 1u);
        return patient.GetFreeNotes() + patient.info.GetCDXConclusionNotes();
    };
    const auto before = contentOf(target + "/D7_KV");

    FolderCopy first = copy({"D7"});
    EXPECT_EQ(contentOf(target + "/D7_KV"), before);
    EXPECT_EQ(puidsOf(first.differing()), "D7");
    EXPECT_FALSE(first.isComplete());
    first.takeOverEntries();
    EXPECT_TRUE(first.isComplete());
    EXPECT_EQ(notes(), source + source);
    const auto after = contentOf(target + "/D7_KV");
    for (const QString &name : kept)
        EXPECT_EQ(after.at(name), target.toUtf8()) << name.toStdString();
    for (const QString &name : rewritten + QStringList{"D7.jpg"})
        EXPECT_EQ(after.at(name), source.toUtf8()) << name.toStdString();
    EXPECT_FALSE(after.contains("D7.bmp"));
    for (const QString &name : rewritten + QStringList{"D7.kv1", "D7.kv3", "D7.bmp"})
        EXPECT_EQ(after.at(name + ".replaced"), before.at(name)) << name.toStdString();

    const auto unchanged = contentOf(source);
    EXPECT_TRUE(copy({"D7"}).isComplete());
    EXPECT_TRUE(copyBetween(target, source, {"D7"}, SamePatient::Yes).isComplete());
    for (const auto &[name, content] : contentOf(source))
        EXPECT_TRUE(unchanged.contains(name) || name.startsWith("puidlist")) << name.toStdString();
}

TEST_F(CopyingPatients, LeavesWhatTheCopyDoesNotKnow)
{
    const auto fill = [](CSLDataPatient &clinic) {
        clinic.info.height = 172;
        clinic.info.home = {"12 rue Haute", "Entrance B", "69001", "Lyon", {}, {}, "04 72", "06 12"};
        clinic.info.insuranceNumber = "I-1";
        clinic.insurance.name = "Mutuelle";
        clinic.physicians[0] = CSLDataPhysician("PHY00000003");
        clinic.physicians[0].Name = "Leroy";
        clinic.physicians[0].Title = 1;
        clinic.physicians[0].Phone1 = "04 78";
        clinic.physicians[2].Name = "Martin";
        clinic.SetFreeNotes("free");
        clinic.SetTechNotes("technical");
        clinic.SetOxyNotes("HD$*$conclusion$*$analyst");
        clinic.GetAP().setObsHours(6);
        clinic.GetAP().setAHIDisplayLowTH(18);
        clinic.param.SetPeriods({{"240202", "2200", true}});
        clinic.param.SetZI({Event()}, someBirthDate);
    };
    const auto become = [](const QString &lastName, const QString &firstName,
                           const CMyOleDateTime &birthDate = {}) -> PatientChange {
        return [=](CSLDataPatient &p) {
            p.info = {}, p.physicians = {}, p.insurance = {}, p.param = {}, p.SetAP({});
            p.info.lastName = lastName, p.info.firstName = firstName, p.info.birthDate = birthDate;
            p.SetOxyNotes("$*$$*$");
        };
    };
    const struct {
        const char *name;
        PatientChange laptop;
        bool isAsked = true;
        PatientChange clinic = laptop; ///< what OK changes there
    } cases[] = {
        {"nothing", [](auto &) {}, false},
        {"less", [](auto &p) { p.info.home.town = "LYON", p.physicians[0].Name = "Leroy"; }, false},
        {"a phone number", [](auto &p) { p.info.home.phone = "555"; }},
        {"another note", [](auto &p) { p.SetFreeNotes("other"); }},
        {"one part of the notes", [](auto &p) { p.SetOxyNotes("$*$other$*$"); }, true,
         [](auto &p) { p.SetOxyNotes("HD$*$other$*$analyst"); }},
        {"a threshold", [](auto &p) { p.GetAP().setAHIDisplayHighTH(30); }},
        {"a threshold below the other", [](auto &p) { p.GetAP().setAHIDisplayHighTH(15); }, true,
         [](auto &p) { p.SetAP({}), p.GetAP().setAHIDisplayHighTH(15); }},
        {"a period",
         [](auto &p) {
             p.param.SetPeriods({{"240303", "2200", true}});
         }},
        {"another address", [](auto &p) { p.info.home.line1 = "5 rue Basse"; }, true,
         [](auto &p) { p.info.home = {"5 rue Basse", {}, {}, {}, {}, {}, "04 72", "06 12"}; }},
        {"another practitioner", [](auto &p) { p.physicians[0].Name = "Petit"; }, true,
         [](auto &p) { (p.physicians[0] = {}).Name = "Petit"; }},
        {"another insurance", [](auto &p) { p.insurance.name = "Caisse"; }, true,
         [](auto &p) { p.insurance.name = "Caisse", p.info.insuranceNumber.clear(); }},
        {"another person", become("Petit", "Jean", {1989, 9, 9, 0, 0, 0})},
        {"her husband", become("Durand", "Jean"), true, become("Durand", "Jean")},
        {"another last name alone", become("Petit", {}), true, become("Petit", {})},
        {"another spelling", [](auto &p) { p.info.firstName = "María"; }},
        {"another spelling of the last name alone", become("Đurand", {}), true,
         [](auto &p) { p.info.lastName = "Đurand"; }},
        {"a married name", [](auto &p) { p.info.lastName = "Petit"; }},
        {"a first name put right",
         [](auto &p) { p.info.firstName = "Anne", p.info.birthDate = {1960, 5, 17, 8, 0, 0}; }},
        {"exchanged names put right",
         [](auto &p) { p.info.lastName = "Marie", p.info.firstName = "Durand"; }},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        for (const QString &root : {source, target, home.file("expected")}) {
            QDir(root).removeRecursively();
            QDir().mkpath(root);
            ASSERT_TRUE(makePatient(root, "D7", "Durand"));
            makeFile(root + "/D7_KV/D7_202401010000.kv2");
            CSLDataPatient patient("D7", root);
            ASSERT_TRUE(changePatient(patient, root == source ? c.laptop : fill));
            ASSERT_TRUE(root == source || root == target || !c.isAsked || changePatient(patient, c.clinic));
        }
        FolderCopy report = copy({"D7"});
        EXPECT_EQ(report.differing().size(), c.isAsked);
        report.takeOverEntries();
        EXPECT_TRUE(report.isComplete());
        for (const char *file : {"/D7_KV/D7.kv1", "/D7_KV/D7.kv3"})
            EXPECT_TRUE(readWholeFile(target + file) == readWholeFile(home.file("expected") + file)) << file;
        EXPECT_TRUE(copy({"D7"}).isComplete());
    }
}

TEST_F(CopyingPatients, LeavesADeviceToWhoeverReceivedItLast)
{
    const auto on = [](int day) { return CMyOleDateTime(2024, 1, day, 12, 0, 0); };
    const auto give = [](const QString &root, const QString &puid, const QString &device, const auto &since) {
        CSLDataPatient patient(puid, root);
        const DeviceType type = device.isEmpty() ? DeviceType::None : DeviceType::Auto2700;
        return changePatient(patient, [&](auto &stored) { stored.setDevice({type, device, since}); });
    };
    const struct {
        const char *name;
        int copied;                 ///< the day on which P received S1 in the source
        const char *known;          ///< his device in the target; null when he is new there
        int knownSince, otherSince; ///< other: Q, who holds S1 in the target; 0 for nobody
        const char *expected;       ///< P's and Q's
    } cases[] = {
        {"new, Q later", 3, nullptr, 0, 5, "|S1"},
        {"new, Q earlier", 3, nullptr, 0, 2, "S1|"},
        {"new, same day", 3, nullptr, 0, 3, "|S1"},
        {"known, changed later", 3, "S2", 4, 0, "S2|"},
        {"known, earlier", 3, "S2", 2, 0, "S1|"},
        {"known, given back later", 3, "", 4, 0, "|"},
        {"known, earlier, Q later", 3, "S2", 2, 4, "|S1"},
        {"known, earlier, Q the same day", 3, "S2", 2, 3, "|S1"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        for (const QString &root : {source, target}) {
            QDir(root).removeRecursively();
            QDir().mkpath(root);
        }
        ASSERT_TRUE(makePatient(source, "P", "Durand") && give(source, "P", "S1", on(c.copied)));
        ASSERT_TRUE(makePatient(target, "Q", "Petit"));
        ASSERT_TRUE(!c.otherSince || give(target, "Q", "S1", on(c.otherSince)));
        ASSERT_TRUE(!c.known ||
                    (makePatient(target, "P", "Durand") && give(target, "P", c.known, on(c.knownSince))));
        for (int time = 0; time < 2; ++time) {
            const FolderCopy report = copy({"P"});
            EXPECT_TRUE(report.isComplete());
            EXPECT_EQ(report.errors().size(), time == 0 && c.otherSince ? 1u : 0u);
            CPUIDFinder registry(target);
            ASSERT_EQ(registry.Load(), 0);
            QStringList listed, stored;
            for (const char *puid : {"P", "Q"}) {
                CSLDataPatient patient(puid, target);
                ASSERT_EQ(patient.Load(), 0);
                stored += patient.device().serialNumber;
                listed += registry.FindByPUID(puid)->serialNumber;
            }
            EXPECT_EQ(stored.join('|').toStdString(), c.expected);
            EXPECT_EQ(listed, stored);
        }
    }
}

TEST_F(CopyingPatients, ListsWhatItHasChangedAlthoughAnotherComputerSavesTheListMeanwhile)
{
    const CMyOleDateTime now = CMyOleDateTime::GetTickCount();
    for (const QString &root : {source, target}) {
        ASSERT_TRUE(makePatient(root, "P", "Durand"));
        CSLDataPatient patient("P", root);
        ASSERT_TRUE(changePatient(patient, [&](CSLDataPatient &stored) {
            stored.info.home.town = root;
            stored.setDevice({DeviceType::Auto2700, root.right(6), root == source ? now : someBirthDate});
        }));
    }
    ASSERT_TRUE(makePatient(source, "Q", "Petit")); // so that somebody comes after P
    CPUIDFinder theirs(target);
    ASSERT_EQ(theirs.Load(), 0);
    const Progress progress{[&](auto, auto) {
                                QThread::msleep(10); // by the clock of the disk their list is newer
                                theirs.Save();
                            },
                            {}};
    FolderCopy copy(source, target);
    ASSERT_TRUE(copy.findPatients(listed(source, {"P", "Q"})));
    copy.chooseTargets({});
    copy.CopyPatients(progress);
    CPUIDFinder shown(target);
    ASSERT_EQ(shown.LoadAndMatchFolders(), 0);
    EXPECT_EQ(shown.identities().at(0).serialNumber, "source");
    ASSERT_EQ(theirs.Load(), 0);
    copy.takeOverEntries(progress);
    ASSERT_EQ(shown.LoadAndMatchFolders(), 0);
    EXPECT_EQ(shown.identities().at(0).town, source);
}

TEST_F(CopyingPatients, LeavesADeviceWithItsHolderWhenAnOlderDamagedRecordNamesIt)
{
    const CMyOleDateTime now = CMyOleDateTime::GetTickCount();
    const auto give = [&](const QString &root, const QString &puid, int daysAgo) {
        CSLDataPatient patient(puid, root);
        const CMyOleDateTime since = now - CMyOleDateTimeSpan(daysAgo, 0, 0, 0);
        return makePatient(root, puid, puid) && changePatient(patient, [&](auto &stored) {
                   stored.setDevice({DeviceType::Auto2700, "S1", since});
               });
    };
    ASSERT_TRUE(give(source, "P", 9) && give(target, "Q", 2));
    ASSERT_EQ(CPUIDFinder(source).RebuildFromFolders(), 0);
    makeFile(source + "/P_KV/P.kv1", "damaged");
    QFile damaged(source + "/P_KV/P.kv1");
    ASSERT_TRUE(damaged.open(QIODevice::ReadWrite) &&
                damaged.setFileTime(QDateTime::currentDateTime().addDays(-5), QFile::FileModificationTime));
    damaged.close();

    copy({"P"});
    CSLDataPatient holder("Q", target);
    ASSERT_EQ(holder.Load(), 0);
    EXPECT_EQ(holder.device().serialNumber, "S1");
    CPUIDFinder registry(target);
    ASSERT_EQ(registry.LoadAndMatchFolders(), 0);
    EXPECT_EQ(registry.FindBySerialNumber("S1")->puid, "Q");
}

TEST_F(CopyingPatients, RecognisesAPatientWithADamagedRecordByTheList)
{
    ASSERT_TRUE(makePatient(source, "PAT00000001", "Durand") && makePatient(source, "PAT00000002", "Petit"));
    CSLDataPatient holder("PAT00000001", source);
    ASSERT_TRUE(changePatient(
        holder, [](auto &stored) { stored.SetCurrentDevice(DeviceType::Auto2700, "S1", false); }));
    ASSERT_EQ(CPUIDFinder(source).RebuildFromFolders(), 0);
    makeFile(source + "/PAT00000001_KV/PAT00000001.kv1", "damaged");
    makeFile(source + "/PAT00000003_KV/PAT00000003.kv1", "damaged, and no list tells who he is");
    ASSERT_EQ(CPUIDFinder(source).LoadAndMatchFolders(), 0);
    ASSERT_TRUE(makePatient(target, "PAT00000001", "Roux") && makePatient(target, "PAT00000003", "Moreau"));
    for (int time = 0; time < 2; ++time) {
        const std::vector<CError> errors = copy({"PAT00000001", "PAT00000002", "PAT00000003"}).errors();
        ASSERT_EQ(errors.size(), 2u);
        EXPECT_TRUE(errors[0].GetMsg().contains("PAT00000001.kv1"));
        EXPECT_EQ(errors[1].GetMsg().section('\n', 1), "PAT00000003");
        CPUIDFinder registry(target);
        ASSERT_EQ(registry.LoadAndMatchFolders(), 0);
        EXPECT_EQ(puidsOf(registry.identities()), "PAT00000001 PAT00000002 PAT00000003 PAT00000004");
        EXPECT_EQ(registry.FindByPUID("PAT00000004")->lastName, "Durand");
    }

    // His own record comes home to where only the damaged one is left.
    ASSERT_TRUE(makePatient(target, "PAT00000004", "Durand"));
    CPUIDFinder(target).LoadAndMatchFolders();
    copyBetween(target, source, {"PAT00000004"}, SamePatient::No);
    CSLDataPatient restored("PAT00000001", source);
    ASSERT_EQ(restored.Load(), 0);
    EXPECT_EQ(restored.info.lastName, "Durand");
    EXPECT_EQ(restored.device().serialNumber, "S1") << "the list knows it";
    const QString record = source + "/PAT00000001_KV/PAT00000001.kv1";
    EXPECT_EQ(readWholeFile(record + ".damaged"), "damaged");

    // One that cannot be opened may be sound.
    ASSERT_TRUE(QFile::remove(record) && QFile::link(record, record));
    copyBetween(target, source, {"PAT00000004"}, SamePatient::No);
    EXPECT_TRUE(QFileInfo(record).isSymLink());

    // Without a night in common, nobody takes the place of the one whom no list explains.
    ASSERT_TRUE(makePatient(target, "PAT00000003", "Moreau"));
    copyBetween(target, source, {"PAT00000003"}, SamePatient::No);
    EXPECT_TRUE(readWholeFile(source + "/PAT00000003_KV/PAT00000003.kv1").startsWith("damaged"));

    // A damaged record that is repaired during the copy keeps its new name.
    makeFile(source + "/PAT00000002_KV/PAT00000002.kv1", "damaged");
    ASSERT_TRUE(QDir(target).removeRecursively() && QDir().mkpath(target));
    const auto repair = [this](std::size_t done, std::size_t total) {
        if (CSLDataPatient copied("PAT00000002", target); done == 1 && total == 2 && copied.Load(true) != 0)
            (void)(copied.isUnreadable() && makePatient(target, "PAT00000002", "Blanc"));
    };
    copy({"PAT00000002", "PAT00000003"}, SamePatient::No, {repair, {}});
    EXPECT_EQ(listed(target, {"PAT00000002"})[0].lastName, "Blanc");
}

TEST_F(CopyingPatients, TakesEverybodyFromAFolderOfAnotherSystemAndBack)
{
    const QString report = "/MÜLLER55_KV/MÜLLER55 - Rapport Synthèse.pdf";
    ASSERT_TRUE(makePatient(source, "MÜLLER55", "Müller"));
    CSLDataPatient holder("MÜLLER55", source);
    ASSERT_TRUE(changePatient(holder, [](auto &stored) {
        stored.setDevice({DeviceType::Auto2700, "S1", someBirthDate});
    }));
    makeFile(source + "/MÜLLER55_KV/MÜLLER55_202401010000.kv2");
    makeFile(source + report);
    makeFile(source + "/MÜLLER55_KV/MÜLLER55 - rapport synthèse.pdf", "another report");
    makeFile(source + "/PAT00000002_KV/PAT00000002.kv1", "cut");
    for (const QString &name : QDir(source + "/MÜLLER55_KV").entryList(QDir::Files))
        ASSERT_TRUE(nameInLatin1(source + "/MÜLLER55_KV/" + name));
    ASSERT_TRUE(nameInLatin1(source + "/MÜLLER55_KV"));

    CPUIDFinder registry(source);
    ASSERT_EQ(registry.LoadAndMatchFolders(), 0);
    EXPECT_EQ(puidsOf(registry.identities()), "MÜLLER55 PAT00000002");
    EXPECT_EQ(copy({"MÜLLER55", "PAT00000002"}).errors().size(), 1u) << "one record is damaged";
    for (const char *folder : {"/MÜLLER55_KV", "/PAT00000002_KV"})
        EXPECT_EQ(contentOf(target + folder), contentOf(source + folder));
    EXPECT_TRUE(QFileInfo::exists(target + report));

    // A record that no list explains is restored from the copy.
    makeFile(source + "/MÜLLER55_KV/MÜLLER55.kv1", "cut");
    ASSERT_TRUE(QFile::remove(registry.listFile()));
    EXPECT_TRUE(copyBetween(target, source, {"MÜLLER55"}, SamePatient::No).isComplete());
    ASSERT_EQ(holder.Load(), 0);
    EXPECT_EQ(holder.device().serialNumber, "S1");
}

TEST_F(CopyingPatients, NamesWhatCouldNotBeCopied)
{
    ASSERT_TRUE(makePatient(source, "A", "Durand"));
    QFile::link("/nowhere", source + "/A_KV/A_SDCard Data");
    ASSERT_TRUE(makePatient(source, "B", "Petit"));
    ASSERT_TRUE(makePatient(target, "B", "Roux", "Anne"));
    ASSERT_TRUE(makePatient(source, "C", "Similar", "Anne"));
    ASSERT_TRUE(makePatient(target, "D", "Similar"));

    const FolderCopy report = copy({"A", "B", "C", "missing"}, SamePatient::Cancel);
    const std::vector<CError> errors = report.errors();
    ASSERT_EQ(errors.size(), 4u);
    EXPECT_TRUE(errors[0].GetMsg().contains("Petit , Marie (B)") &&
                errors[0].GetMsg().contains("Roux , Anne (B)"));
    EXPECT_TRUE(errors[1].GetMsg().contains("A_SDCard Data"));
    EXPECT_TRUE(errors[2].GetMsg().contains("missing"));
    EXPECT_EQ(errors[3].GetMsg().section('\n', 1), "Petit , Marie (B)\nSimilar , Anne (C)\nmissing");
    CPUIDFinder registry(target);
    ASSERT_EQ(registry.Load(), 0);
    EXPECT_EQ(puidsOf(registry.identities()), "A B D");
    EXPECT_FALSE(QFileInfo::exists(target + "/missing_KV"));

    ASSERT_TRUE(QFile::link(source, home.file("link")));
    for (const QString &same : {source + '/', home.file("link")}) {
        FolderCopy copy(source, same);
        EXPECT_FALSE(copy.findPatients(listed(source, {"A"})));
        ASSERT_EQ(copy.errors().size(), 1u);
        EXPECT_EQ(copy.errors()[0].GetMsg(), formatText(Txt::CopyIntoSameFolder, source));
    }
}

TEST_F(CopyingPatients, CountsNobodyAsCopiedWhenTheDiskIsFull)
{
    ASSERT_TRUE(makePatient(source, "A", "Durand"));
    ASSERT_TRUE(makePatient(target, "A", "Durand"));
    const qint64 room = QFileInfo(target + "/A_KV/A.kv3").size();              // for any companion
    makeFile(source + "/A_KV/A_202401010000.kv2", QByteArray(room + 50, 'x')); // still buffered at its end
    ASSERT_TRUE(makePatient(source, "B", "Petit"));
    const auto before = contentOf(target + "/A_KV");

    const FullDisk disk(static_cast<rlim_t>(room));
    const FolderCopy report = copy({"A", "B"});
    EXPECT_FALSE(report.isComplete());
    ASSERT_EQ(report.errors().size(), 2u) << "it stops there";
    EXPECT_EQ(report.errors()[0].GetMsg(), formatText(Txt::DiskIsFull, target + "/A_KV/A_202401010000.kv2"));
    EXPECT_EQ(contentOf(target + "/A_KV"), before);
    EXPECT_FALSE(QFileInfo::exists(target + "/B_KV"));
}

TEST_F(CopyingPatients, LeavesNoHalfPatientWhenTheUserStops)
{
    ASSERT_TRUE(makePatient(source, "A", "Durand"));
    ASSERT_TRUE(makePatient(source, "B", "Petit"));
    makeFile(source + "/B_KV/B_202401010000.kv2");
    for (const bool isOnServer : {false, true}) {
        SCOPED_TRACE(isOnServer);
        QDir(target).removeRecursively();
        QDir().mkpath(target);
        std::optional<NamedFiles> server;
        if (isOnServer)
            server.emplace();
        std::stop_source stop;
        const auto stopInsideSecond = [&, steps = 0](std::size_t done, std::size_t total) mutable {
            if (total == 2 && done == 1 && ++steps == 4)
                stop.request_stop();
        };
        const FolderCopy report = copy({"A", "B"}, SamePatient::Yes, {stopInsideSecond, stop.get_token()});
        ASSERT_EQ(report.errors().size(), 1u);
        EXPECT_EQ(report.errors()[0].GetMsg().section('\n', 1), "Petit , Marie (B)");
        EXPECT_FALSE(QFileInfo::exists(target + "/B_KV"));
        CPUIDFinder registry(target);
        ASSERT_EQ(registry.Load(), 0);
        EXPECT_EQ(puidsOf(registry.identities()), "A");
    }
}

TEST_F(CopyingPatients, CompletesAPatientAfterTheProgramWasKilled)
{
    ASSERT_TRUE(makePatient(source, "A", "Durand"));
    for (const char *name : {"A - report.pdf", "A_202401010000.kv2", "A_SDCard Data/S/1"})
        makeFile(source + "/A_KV/" + name);
    struct Killed {
    };
    const auto killAfterFirstFile = [this](std::size_t, std::size_t) {
        if (QDir folder(target + "/A_KV"); folder.exists() && !folder.isEmpty())
            throw Killed();
    };
    EXPECT_THROW(copy({"A"}, SamePatient::Yes, {killAfterFirstFile, {}}), Killed);
    EXPECT_TRUE(copy({"A"}).isComplete());
    EXPECT_EQ(contentOf(target + "/A_KV"), contentOf(source + "/A_KV"));
}

TEST_F(CopyingPatients, DoesNotBringBackWhoIsDeletedMeanwhile)
{
    for (const QString &root : {source, target})
        ASSERT_TRUE(makePatient(root, "A", "Durand"));
    makeFile(source + "/A_KV/A_SDCard Data/S/1");
    FolderCopy copy(source, target);
    ASSERT_TRUE(copy.findPatients(listed(source, {"A"})));
    copy.chooseTargets({});
    const auto deleteHim = [&, steps = 0](std::size_t, std::size_t) mutable {
        if (++steps == 2)
            (void)CSLDataPatient("A", target).MarkAsDeleted();
    };
    copy.CopyPatients({deleteHim, {}});
    EXPECT_FALSE(QFileInfo::exists(target + "/A_KV"));
    EXPECT_FALSE(copy.isComplete());
    EXPECT_TRUE(copy.differing().empty());
    ASSERT_FALSE(copy.errors().empty());
    EXPECT_EQ(copy.errors().back().GetMsg(), formatText(Txt::PatientHasGone, "A"));
}

TEST_F(CopyingPatients, NoticesThatAnIdentifierBelongsToSomebodyElseByNow)
{
    enum Moment { DuringQuestions, BeforeTakingOver };
    const struct {
        const QString &root;
        Moment moment;
        bool haveNames;
        bool isAsked = false; ///< the user says who he is, as his downloads cannot be read at first
    } cases[] = {{source, DuringQuestions, true},       {target, DuringQuestions, true},
                 {target, BeforeTakingOver, true},      {source, DuringQuestions, false},
                 {target, DuringQuestions, false},      {source, DuringQuestions, false, true},
                 {target, DuringQuestions, false, true}};
    const QString puid = "PAT00000001", download = target + "/PAT00000001_KV/PAT00000001_202401010000.kv2";
    for (const auto &[root, moment, haveNames, isAsked] : cases) {
        SCOPED_TRACE(root.toStdString() + std::to_string(moment) + std::to_string(haveNames));
        const auto make = [&](const QString &place, const QString &name) {
            const bool isMade = haveNames ? makePatient(place, puid, name)
                                          : makePatient(place, puid, puid, {}, CMyOleDateTime::null());
            makeFile(place + '/' + puid + "_KV/" + puid + "_202401010000.kv2", name.toUtf8());
            return isMade;
        };
        for (const QString &each : {source, target}) {
            QDir(each).removeRecursively();
            QDir().mkpath(each);
            ASSERT_TRUE(make(each, "Durand"));
        }
        CSLDataPatient patient(puid, source);
        ASSERT_TRUE(changePatient(patient, [](auto &stored) { stored.SetFreeNotes("Durand's"); }));
        makeFile(source + '/' + puid + "_KV/" + puid + "_202402020000.kv2", "new");
        std::map<QString, QByteArray> before;
        const auto giveToAnother = [&] {
            ASSERT_TRUE(RenamePatientFolder(root, puid, "B") && make(root, "Petit"));
            before = contentOf(target + '/' + puid + "_KV");
        };
        ASSERT_TRUE(!isAsked || (QFile::remove(download) && QFile::link(download, download)));
        FolderCopy copy(source, target);
        ASSERT_TRUE(copy.findPatients(listed(source, {puid})));
        copy.chooseTargets([](const auto &, const auto &) { return SamePatient::Yes; });
        if (isAsked) {
            ASSERT_TRUE(QFile::remove(download));
            makeFile(download, "Durand");
        }
        if (moment == DuringQuestions)
            giveToAnother();
        copy.CopyPatients();
        if (moment == BeforeTakingOver)
            giveToAnother();
        copy.takeOverEntries();
        EXPECT_EQ(contentOf(target + '/' + puid + "_KV"), before);
        EXPECT_FALSE(copy.isComplete());
        ASSERT_FALSE(copy.errors().empty());
        EXPECT_EQ(copy.errors()[0].GetMsg(), formatText(Txt::PatientHasGone, puid));
    }
}

TEST_F(CopyingPatients, KnowsAtTheSecondAttemptWhomARestoredListNamesWrongly)
{
    for (const QString &corrected : {source, target}) {
        SCOPED_TRACE(corrected.toStdString());
        for (const QString &root : {source, target}) {
            QDir(root).removeRecursively();
            QDir().mkpath(root);
            ASSERT_TRUE(makePatient(root, "A", "Durand"));
            makeFile(root + "/A_KV/A_202401010000.kv2");
            ASSERT_EQ(CPUIDFinder(root).Load(), 0);
        }
        const QByteArray yesterday = readWholeFile(CPUIDFinder(corrected).listFile());
        CSLDataPatient patient("A", corrected);
        ASSERT_TRUE(changePatient(patient, [](auto &stored) { stored.info.lastName = "Petit"; }));
        QThread::msleep(10); // by the clock of the disk
        writeWholeFile(CPUIDFinder(corrected).listFile(), yesterday);

        FolderCopy first = copy({"A"});
        ASSERT_EQ(first.errors().size(), 2u);
        EXPECT_EQ(first.errors()[0].GetMsg(), formatText(Txt::PatientHasGone, "A"));
        FolderCopy second = copy({"A"});
        EXPECT_TRUE(second.errors().empty());
        second.takeOverEntries();
        EXPECT_TRUE(second.isComplete());
    }
}

TEST_F(CopyingPatients, PutsNobodyIntoAFolderThatAnotherComputerHasMadeMeanwhile)
{
    ASSERT_TRUE(makePatient(source, "A", "Durand"));
    makeFile(source + "/A_KV/A_202401010000.kv2");
    FolderCopy copy(source, target);
    ASSERT_TRUE(copy.findPatients(listed(source, {"A"})));
    copy.chooseTargets({});
    ASSERT_TRUE(makePatient(target, "A", "Petit"));
    const auto before = contentOf(target + "/A_KV");
    copy.CopyPatients();
    EXPECT_EQ(contentOf(target + "/A_KV"), before);
    EXPECT_EQ(copy.errors().back().GetMsg().section('\n', 1), "Durand , Marie (A)");
}

TEST_F(CopyingPatients, LeavesOutWhomAnotherComputerIsCopying)
{
    ASSERT_TRUE(makePatient(source, "A", "Durand") && makePatient(source, "B", "Petit"));
    ASSERT_TRUE(makePatient(target, "B", "Petit"));
    FolderCopy late(source, target);
    ASSERT_TRUE(late.findPatients(listed(source, {"A", "B"})));
    EXPECT_TRUE(copy({"A", "B"}).isComplete());
    late.chooseTargets({});
    late.CopyPatients();
    ASSERT_EQ(late.errors().size(), 2u);
    EXPECT_EQ(late.errors()[0].GetMsg(), formatText(Txt::OthersAddPatients, target));
    EXPECT_EQ(late.errors()[1].GetMsg().section('\n', 1), "Durand , Marie (A)");
    EXPECT_EQ(puidsOf(CPUIDFinder::ListPatientsOfFolder(target).value()), "A B");
    EXPECT_TRUE(copy({"A", "B"}).isComplete());
}

TEST_F(CopyingPatients, KeepsWhatSomebodyStoresBeforeTheUserStops)
{
    for (const QString stored : {"A_202501010000.kv2", "A.kv1"}) {
        SCOPED_TRACE(stored.toStdString());
        QDir(target).removeRecursively();
        QDir().mkpath(target);
        ASSERT_TRUE(makePatient(source, "A", "Durand"));
        makeFile(source + "/A_KV/A_202401010000.kv2");
        std::stop_source stop;
        const auto storeAndStop = [&](std::size_t, std::size_t) {
            if (QFileInfo::exists(target + "/A_KV/A.kv3") && stop.request_stop())
                makeFile(target + "/A_KV/" + stored, "stored at another computer");
        };
        copy({"A"}, SamePatient::Yes, {storeAndStop, stop.get_token()});
        ASSERT_TRUE(QFileInfo::exists(target + "/A_KV/" + stored));
        EXPECT_EQ(readWholeFile(target + "/A_KV/" + stored), "stored at another computer");
    }

    // He is about to.
    QDir(target + "/A_KV").removeRecursively();
    std::optional<LockedElsewhere> other;
    std::stop_source stop;
    const auto lockAndStop = [&](std::size_t, std::size_t) {
        if (QFileInfo::exists(target + "/A_KV/A.kv3") && stop.request_stop())
            other.emplace(target + "/A_KV");
    };
    copy({"A"}, SamePatient::Yes, {lockAndStop, stop.get_token()});
    EXPECT_TRUE(QFileInfo::exists(target + "/A_KV/A.kv1"));
}

TEST_F(CopyingPatients, TakesTheRootWhenAPatientsFolderWasChosen)
{
    ASSERT_TRUE(makePatient(source, "A", "Durand"));
    EXPECT_EQ(patientRootOf(source + "/A_KV"), source + "/A_KV") << "no patient list above";
    ASSERT_EQ(CPUIDFinder(source).Load(), 0);
    EXPECT_EQ(patientRootOf(source + "/A_KV/"), source);
    EXPECT_EQ(patientRootOf(source), source);
    EXPECT_EQ(patientRootOf(home.path()), home.path());
}
