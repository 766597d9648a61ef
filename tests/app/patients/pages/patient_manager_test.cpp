#include "app/patients/registry/patient_renaming.h"
#include "app/patients/registry/practitioner_files.h"
#include "common/controls/lists/paged_list.h"
#include "common/controls/widgets/alphabet_bar.h"
#include "common/foundation/files/profile_file.h"
#include "common/foundation/patient/patient_change.h"
#include "tests/app/patients/shown_pages.h"
#include "tests/support/keys_and_clicks.h"

#include <QLabel>
#include <QLineEdit>
#include <gtest/gtest.h>

namespace
{

class PatientManager : public ShownPages
{
protected:
    PatientManager()
    {
        makePatient(root, "PAT1", "Durand");
        makePatient(root, "PAT2", "Moreau", "Duncan");
        makePatient(root, "PAT3", "bernard");
        view.showPage(Page::PatientList);
    }

    CSmartList2Ctrl &list() { return find<CSmartList2Ctrl>("patients"); }
    QString listed()
    {
        QStringList puids;
        for (const CSmartList2Row &row : list().rows())
            puids += row.GetRowID();
        return puids.join(' ');
    }
    void clickLine(int line)
    {
        QTest::mouseClick(&list(), Qt::LeftButton, {}, list().lineRect(line).center());
    }
    void clickLetter(int letter)
    {
        auto &bar = *view.findChild<CSmartList2SortCtrl *>();
        QTest::mouseClick(&bar, Qt::LeftButton, {}, bar.letterRect(letter).center());
    }
};

} // namespace

TEST_F(PatientManager, SelectingInTheListChoosesTheCurrentPatient)
{
    EXPECT_TRUE(shell.bandShown && shell.bandButtons);
    clickLine(1);
    EXPECT_EQ(shell.document().patientId(), "PAT2");
    EXPECT_EQ(shell.identity.lastName, "Moreau");
    clickLine(1);
    EXPECT_EQ(shell.document().patient(), nullptr);
    EXPECT_EQ(shell.identityRecord, nullptr);

    // The keyboard leads from the search field to the first of those found, also when another one is marked.
    for (const char *typed : {"d", "u"}) {
        QTest::keyClicks(&find("search"), typed);
        QTest::keyClick(&find("search"), Qt::Key_Down);
        EXPECT_EQ(shell.document().patientId(), "PAT1");
        QTest::keyClick(&list(), Qt::Key_Down);
        EXPECT_EQ(shell.document().patientId(), "PAT2");
    }

    // He is still selected when the list is shown again.
    view.showPage(Page::DeletedPatients);
    EXPECT_EQ(view.goBack(), Back::Stepped);
    EXPECT_EQ(list().GetSelectedRowID(), "PAT2");
    clickLine(1);
    EXPECT_EQ(shell.document().patientId(), "PAT2");
    EXPECT_EQ(view.goBack(), Back::AtStart);
    EXPECT_EQ(view.goBack(), Back::Stayed);

    // Not if another computer has deleted him meanwhile.
    ASSERT_TRUE(QDir(root).rename("PAT2_KV", "####PAT2_KV"));
    view.showPage(Page::PatientList);
    EXPECT_EQ(shell.identityRecord, nullptr);
    EXPECT_EQ(shell.document().patient(), nullptr);
}

TEST_F(PatientManager, ChoosesOnlyWhomTheListShows)
{
    const auto passOn = [&](const char *lastName, const char *firstName, const CMyOleDateTime &birthDate) {
        ASSERT_TRUE(RenamePatientFolder(root, "PAT1", "PAT4"));
        ASSERT_TRUE(makePatient(root, "PAT1", lastName, firstName, birthDate));
    };
    const auto correct = [&](const char *puid, const PatientChange &change) {
        CSLDataPatient patient(puid, root);
        ASSERT_TRUE(changePatient(patient, change));
    };
    const CMyOleDateTime later(1990, 1, 1, 0, 0, 0);
    const auto correctName = [](CSLDataPatient &stored) { stored.info.lastName = "Dunand"; };
    const auto correctDate = [&](CSLDataPatient &stored) { stored.info.birthDate = later; };
    const struct {
        const char *name;
        std::function<void()> meanwhile;
        const char *found; ///< afterwards, by the search that stands; empty when nothing has to be told
    } cases[] = {
        {"passed to a stranger", [&] { passOn("Petit", "Anne", later); }, "PAT4 PAT2"},
        {"passed to her daughter", [&] { passOn("Durand", "Marie", later); }, "PAT1 PAT4 PAT2"},
        {"deleted", [&] { ASSERT_TRUE(QDir(root).rename("PAT1_KV", "####PAT1_KV")); }, "PAT2"},
        {"name corrected", [&] { correct("PAT1", correctName); }, ""},
        {"birth date corrected", [&] { correct("PAT1", correctDate); }, ""},
        {"damaged", [&] { makeFile(root + "/PAT1_KV/PAT1.kv1", "damaged"); }, ""},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        QDir(root).removeRecursively();
        QDir().mkdir(root);
        makePatient(root, "PAT1", "Durand");
        makePatient(root, "PAT2", "Moreau", "Duncan");
        view.ClearCurrentPatient();
        view.showPage(Page::PatientList);
        QTest::keyClicks(&find("search"), "du");
        c.meanwhile();
        const auto toldNow = RecordingNotifier::install();
        clickLine(0);
        const bool isHim = !*c.found;
        EXPECT_EQ(shell.document().patientId(), isHim ? "PAT1" : "");
        EXPECT_EQ(shell.identityRecord, shell.document().patient());
        EXPECT_EQ(listed(), isHim ? "PAT1 PAT2" : c.found);
        const QString gone = formatText(Txt::PatientHasLeftTheList, QString("PAT1"));
        EXPECT_EQ(std::ranges::count(toldNow->messages(), gone), isHim ? 0 : 1);
    }

    // Another computer has entered him since the list was opened.
    ASSERT_TRUE(makePatient(root, "PAT5", "Dubois"));
    ASSERT_EQ(CPUIDFinder(root).LoadAndMatchFolders(), 0);
    QTest::keyClicks(&find("search"), "b");
    correct("PAT5", correctDate);
    clickLine(0);
    EXPECT_EQ(shell.document().patientId(), "PAT5");
}

TEST_F(PatientManager, FindsWhomARestoredListNamesWronglyAtTheSecondClick)
{
    const QByteArray yesterday = readWholeFile(root + "/puidlist.kv0");
    CSLDataPatient patient("PAT1", root);
    ASSERT_TRUE(changePatient(patient, [](CSLDataPatient &stored) {
        stored.info.lastName = "Petit";
        stored.info.birthDate = {1990, 1, 1, 0, 0, 0};
    }));
    QTest::qSleep(10); // by the clock of the disk the list is newer
    writeWholeFile(root + "/puidlist.kv0", yesterday);
    view.showPage(Page::PatientList);
    for (const char *found : {"", "PAT1"}) {
        clickLine(0);
        EXPECT_EQ(shell.document().patientId(), found);
    }
    EXPECT_EQ(told->messages().size(), 1U);
}

TEST_F(PatientManager, NarrowsAndSortsTheList)
{
    clickLine(0);
    QTest::keyClicks(&find("search"), "du");
    EXPECT_EQ(listed(), "PAT1 PAT2") << "while typing, by last and by first name";
    EXPECT_EQ(shell.document().patientId(), "PAT1");
    EXPECT_EQ(list().GetSelectedRowID(), "");
    QTest::keyClick(&find("search"), Qt::Key_Return);
    EXPECT_EQ(listed(), "PAT1 PAT2");
    EXPECT_EQ(find<QLineEdit>("search").text(), "");
    QTest::keyClick(&list(), Qt::Key_Down);
    EXPECT_EQ(shell.document().patientId(), "PAT1");
    click("displayAll");
    EXPECT_EQ(listed(), "PAT1 PAT2 PAT3");

    clickLetter(2);
    EXPECT_EQ(listed(), "PAT3");
    EXPECT_EQ(shell.identityRecord, nullptr) << "the buttons beside his name would go on changing PAT1";
    const FileStamp stamp = FileStamp::of(root + "/puidlist.kv0");
    clickLetter(2);
    EXPECT_EQ(listed(), "PAT3 PAT1 PAT2") << "all again, by last name";
    EXPECT_EQ(shell.identity.puid, "PAT1") << "whoever only looked somebody up still has his patient";
    EXPECT_EQ(shell.identityRecord, shell.document().patient());
    EXPECT_EQ(FileStamp::of(root + "/puidlist.kv0"), stamp) << "it was in order";
    click("title1");
    EXPECT_EQ(listed(), "PAT2 PAT1 PAT3");
    EXPECT_EQ(list().GetSelectedRowID(), "PAT1");
    EXPECT_FALSE(find("displayAll").isVisible());
}

TEST_F(PatientManager, FindsThePatientsOfAPractitioner)
{
    CSLDataPhysician practitioner;
    practitioner.Name = "Leroy";
    ASSERT_TRUE(PractitionerFiles::storePhysician(practitioner));
    CSLDataPatient patient("PAT2", root);
    ASSERT_EQ(patient.Load(), 0);
    patient.physicians[1] = practitioner;
    ASSERT_EQ(patient.Save(true), 0);

    onNextBox([](QDialog &box) {
        auto &choice = *box.findChild<CSmartList2Ctrl *>("list");
        QTest::mouseDClick(&choice, Qt::LeftButton, {}, choice.lineRect(0).center());
    });
    click("choosePractitioner");
    EXPECT_EQ(listed(), "PAT2");
}

TEST_F(PatientManager, DeletesThePatientOnlyAfterAQuestion)
{
    clickLine(0);
    CSLDataPatient corrected("PAT1", root); // by another computer
    corrected.Load();
    changePatient(corrected, [](CSLDataPatient &stored) { stored.info.lastName = "Durant"; });
    QString question;
    onNextBox([&](QDialog &box) {
        for (const auto *label : box.findChildren<QLabel *>())
            question += label->text();
        box.reject();
    });
    view.deletePatient();
    EXPECT_TRUE(question.contains("DURANT", Qt::CaseInsensitive)) << question.toStdString();
    EXPECT_EQ(shell.document().patientId(), "PAT1");

    // Nothing is reported as deleted that may still be somewhere.
    ASSERT_TRUE(QDir(root).rename("PAT1_KV", "away"));
    pressInNextBox("ok");
    view.deletePatient();
    EXPECT_EQ(told->messages(), std::vector{formatText(Txt::PatientHasGone, QString("PAT1"))});
    EXPECT_EQ(shell.document().patientId(), "PAT1");
    ASSERT_TRUE(QDir(root).rename("away", "PAT1_KV"));

    pressInNextBox("ok");
    view.deletePatient();
    EXPECT_EQ(listed(), "PAT2 PAT3");
    EXPECT_EQ(shell.document().patient(), nullptr);

    // His identifier can be given again, and that patient deleted, too. "PAT1-2" lives.
    ASSERT_TRUE(makePatient(root, "PAT1-2", "Simon"));
    for (const char *name : {"Roux", "Petit"}) {
        ASSERT_TRUE(makePatient(root, "PAT1", name));
        view.selectPatient("PAT1");
        pressInNextBox("ok");
        view.deletePatient();
        EXPECT_EQ(listed(), "PAT1-2 PAT2 PAT3");
    }
    view.showPage(Page::DeletedPatients);
    QStringList deleted;
    for (const CSmartList2Row &row : find<CSmartList2Ctrl>("deletedPatients").rows())
        deleted += row.GetCell(0)->GetCellStr() + row.GetRowID();
    EXPECT_EQ(deleted, QStringList({"Roux####PAT1-3", "Petit####PAT1-4", "Durant####PAT1"}));
}

TEST_F(PatientManager, ShowsThePatientsOfAnotherFolder)
{
    const QString other = home.file("Others");
    QDir().mkpath(other);
    ASSERT_TRUE(makePatient(other, "PAT7", "Nguyen"));
    clickLine(0);
    onNextBox([](QDialog &box) { box.reject(); });
    click("chooseRoot");
    EXPECT_EQ(shell.document().patientId(), "PAT1") << "a cancelled choice changes nothing";

    const auto choose = [&](const QString &folder) {
        onNextBox([&](QDialog &box) {
            box.findChild<QLineEdit *>("fileNameEdit")->setText(folder);
            box.accept();
        });
        click("chooseRoot");
    };
    choose(root);
    EXPECT_EQ(appProfile().text("Patient", "file path"), root) << "the one in use is stored, too";
    choose(other);
    EXPECT_EQ(listed(), "PAT7");
    EXPECT_EQ(shell.document().patient(), nullptr);
    EXPECT_EQ(appProfile().text("Patient", "file path"), other);
}

TEST_F(PatientManager, TellsOnceThatThereAreMorePatientsThanItCanList)
{
    const QString everybody = home.file("everybody"); // many folders take many systems a minute to remove
    ASSERT_TRUE(QDir().mkdir(everybody));
    const auto addFolder = [&](std::size_t number) {
        const QString name = QString::number(number);
        return QFile::link(everybody, root + '/' + name + "_KV") &&
               QFile::link(root + "/PAT1_KV/PAT1.kv1", everybody + '/' + name + ".kv1");
    };
    CPUIDFinder registry(root);
    ASSERT_EQ(registry.Load(), 0);
    for (std::size_t i = 0; registry.AddIdentity({QString::number(i), {}, "Name", {}, {}, {}}) == 0; ++i)
        ASSERT_TRUE(addFolder(i));
    ASSERT_TRUE(addFolder(CPUIDFinder::maxIdentities));
    QTest::qSleep(30); // the list becomes newer than the folders
    ASSERT_EQ(registry.Save(), 0);

    const FileStamp list = FileStamp::of(registry.listFile());
    for (int times = 0; times < 2; ++times) {
        view.showPage(Page::PatientList);
        EXPECT_EQ(find<CSmartList2Ctrl>("patients").rows().size(), CPUIDFinder::maxIdentities);
        EXPECT_EQ(told->messages(), std::vector{text(Txt::PatientsNumberLimitReached)});
    }
    EXPECT_EQ(FileStamp::of(registry.listFile()), list) << "nothing has changed";
}
