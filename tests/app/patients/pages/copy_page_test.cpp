#include "app/patients/filing/device_data_file.h"
#include "common/foundation/files/profile_file.h"
#include "tests/app/patients/downloads.h"
#include "tests/app/patients/shown_pages.h"

#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

#include <atomic>

namespace
{

std::atomic_int syncedDisks = 0;

class CopyPages : public ShownPages
{
protected:
    CopyPages()
    {
        makePatient(root, "PAT00000001", "Durand");
        makePatient(root, "PAT00000002", "Moreau");
        QDir().mkdir(other);
        makePatient(other, "PAT00000001", "Roux", "Anne");
    }

    QString listed(const QString &list)
    {
        QStringList names;
        for (const CSmartList2Row &row : find<CSmartList2Ctrl>(list).rows())
            names += row.GetCell(0)->GetCellStr().section(' ', 0, 0) + row.GetRowID().right(1);
        return names.join(' ');
    }

    void choose(const QString &folder)
    {
        onNextBox([folder](QDialog &box) {
            box.findChild<QLineEdit *>("fileNameEdit")->setText(folder);
            box.accept();
        });
        click("chooseRight");
    }

    const QString other = home.file("Transfer");
};

} // namespace

/// Stands in front of the system's function for the whole test program.
extern "C" __attribute__((visibility("default"))) int syncfs(int) noexcept
{
    ++syncedDisks;
    return 0;
}

TEST_F(CopyPages, ExportWhatIsSelectedToTheFolderThatTheUserChooses)
{
    view.showPage(Page::ExportFiles);
    EXPECT_EQ(listed("leftPatients"), "Durand1 Moreau2");
    EXPECT_EQ(listed("rightPatients"), "");
    EXPECT_FALSE(find("copyAll").isEnabled()) << "no folder to copy to";
    CPUIDFinder(other).RebuildFromFolders();
    choose(other + "/PAT00000001_KV");
    EXPECT_EQ(find<QLineEdit>("rightRoot").text(), other); // not one patient's folder

    pressInNextBox("ok"); // nobody is selected
    click("copySelection");
    QTest::mouseClick(&find("leftPatients"), Qt::LeftButton, {}, line("leftPatients", 0));
    QTest::mouseClick(&find("rightPatients"), Qt::LeftButton, {}, line("rightPatients", 0));
    EXPECT_EQ(find<CSmartList2Ctrl>("leftPatients").GetSelectedRowID(), "");
    QTest::mouseClick(&find("leftPatients"), Qt::LeftButton, {}, line("leftPatients", 0));
    pressInNextBox("ok"); // done
    syncedDisks = 0;
    click("copySelection");
    EXPECT_EQ(syncedDisks, 1) << "it can be pulled out";
    EXPECT_EQ(listed("rightPatients"), "Roux1 Durand2"); // his identifier was taken
    EXPECT_EQ(listed("leftPatients"), "Durand1 Moreau2");
}

TEST_F(CopyPages, ImportEverybodyFromTheFolderUsedLast)
{
    makePatient(other, "PAT00000007", "Moreau", "Marie", {1971, 1, 1, 0, 0, 0});
    appProfile().setText("CopyUtility", "RightPath", other);
    view.showPage(Page::ImportFiles);
    onNextBox([](QDialog &box) { // another Moreau, born on another day
        EXPECT_TRUE(box.findChild<QPushButton *>("cancel")->isDefault());
        QStringList persons;
        for (const char *row : {"row0", "row1"})
            persons += box.findChild<QLabel *>(row)->text();
        EXPECT_TRUE(persons[0].contains("PAT00000007") && persons[0].contains("1971"));
        EXPECT_TRUE(persons[1].contains("PAT00000002") && persons[1].contains("1960"));
        box.findChild<QPushButton *>("no")->click();
        pressInNextBox("ok"); // done
    });
    click("copyAll");
    EXPECT_EQ(listed("leftPatients"), "Durand1 Moreau2 Roux3 Moreau7");
    EXPECT_EQ(listed("rightPatients"), "Roux1 Moreau7");
    EXPECT_FALSE(find<CSmartList2Ctrl>("rightPatients").IsSelectAllRows());

    QDir(other).removeRecursively();
    view.showPage(Page::ImportFiles);
    EXPECT_EQ(find<QLineEdit>("rightRoot").text(), "");
}

TEST_F(CopyPages, AskBeforeTheMountPointOfAShareIsFilled)
{
    const struct {
        const char *name, *command, *answer;
        QStringList boxes;
        bool isChosenAgain = false, isFilledAway = false; ///< one patient went to the bare mount point
    } cases[] = {{"share away", "copyAll", "cancel", {"question"}},
                 {"new disk", "copyAll", "ok", {"question", "done"}},
                 {"one patient", "copySelection", "ok", {"done"}},
                 {"chosen again", "copyAll", "ok", {"done"}, true},
                 {"one patient there", "copyAll", "cancel", {"question"}, false, true},
                 {"one patient there, no other disk", "copyAll", "ok", {"question", "done"}, false, true}};
    appProfile().setText("CopyUtility", "RightPath", other);
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        ASSERT_TRUE(makePatient(other, "PAT00000009", "Durand"));
        view.showPage(Page::ExportFiles);
        QDir(other).removeRecursively();
        QDir().mkdir(other);
        if (c.isChosenAgain)
            choose(other);
        if (c.isFilledAway) {
            appProfile().setText("CopyUtility", "FilledMount", other);
            QTest::mouseClick(&find("leftPatients"), Qt::LeftButton, {}, line("leftPatients", 0));
            pressInNextBox("ok"); // done
            click("copySelection");
        }
        for (const QStringList &boxes : {c.boxes, QStringList(c.boxes.last())}) {
            QStringList shown;
            const std::function<void(QDialog &)> answer = [&](QDialog &box) {
                const auto *cancel = box.findChild<QPushButton *>("cancel");
                shown += cancel && cancel->isDefault() ? "question" : "done";
                if (shown.size() < boxes.size())
                    onNextBox(answer);
                box.findChild<QPushButton *>(cancel ? c.answer : "ok")->click();
            };
            onNextBox(answer);
            QTest::mouseClick(&find("leftPatients"), Qt::LeftButton, {}, line("leftPatients", 0));
            click(c.command);
            EXPECT_EQ(shown, boxes);
            EXPECT_EQ(QDir(other).isEmpty(), boxes.last() == "question" && !c.isFilledAway);
            view.showPage(Page::ExportFiles);
        }
    }
}

TEST_F(CopyPages, RememberTheFolderOfTheExportByItself)
{
    const QString laptop = home.file("Laptop"), disk = home.file("Disk");
    const auto shown = [this](Page page) {
        view.showPage(page);
        return find<QLineEdit>("rightRoot").text();
    };
    ASSERT_TRUE(QDir().mkdir(laptop) && QDir().mkdir(disk));
    for (const QString &former : {QString(), other}) {
        appProfile().removeSection("CopyUtility");
        appProfile().setText("CopyUtility", "RightPath", former); // of both, so far
        EXPECT_EQ(shown(Page::ImportFiles), former);
        choose(laptop);
        EXPECT_EQ(shown(Page::ExportFiles), former);
        choose(disk);
        EXPECT_EQ(shown(Page::ImportFiles), laptop);
        EXPECT_EQ(shown(Page::ExportFiles), disk);
    }
}

TEST_F(CopyPages, SortNamesAsThePatientListDoes)
{
    makePatient(root, "PAT00000003", "Écu", "Zoë");
    makePatient(root, "PAT00000004", "écu", "Anne");
    view.showPage(Page::ExportFiles);
    find<CSmartList2Ctrl>("leftPatients").SortColumn(0);
    EXPECT_EQ(listed("leftPatients"), "Durand1 écu4 Écu3 Moreau2");
}

TEST_F(CopyPages, ShowAndNamePatientsWhoseDamagedRecordNoListExplains)
{
    makeFile(other + "/PAT00000001_KV/PAT00000001.kv1", "damaged");
    makeFile(other + "/PAT00000005_KV/PAT00000005.kv1", "damaged");
    makeFile(other + "/####PAT00000006_KV/PAT00000006.kv1", "damaged");
    appProfile().setText("CopyUtility", "RightPath", other);
    view.showPage(Page::ImportFiles);
    EXPECT_EQ(listed("rightPatients"), "PAT000000011 PAT000000055");
    click("copyAll");
    const std::vector<CError> errors = told->errors();
    ASSERT_EQ(errors.size(), 2u);
    EXPECT_TRUE(errors[0].GetMsg().contains("PAT00000005.kv1")) << "his identifier is free";
    EXPECT_EQ(errors[1].GetMsg().section('\n', 1), "PAT00000001");
    EXPECT_TRUE(QFileInfo::exists(root + "/PAT00000005_KV"));
}

TEST_F(CopyPages, RestoreADamagedDownloadFromABackup)
{
    const QString download = "/PAT00000002_KV/PAT00000002_202404011405.kv2";
    makePatient(other, "PAT00000002", "Moreau");
    ASSERT_TRUE(SaveDataFile(*readDevice(usedDevice(2)), "PAT00000002", other + download));
    const QByteArray sound = readWholeFile(other + download), cut = sound.left(sound.size() / 2);
    ASSERT_TRUE(SaveDataFile(*readDevice(usedDevice(3)), "PAT00000002", home.file("another.kv2")));
    const QByteArray another = readWholeFile(home.file("another.kv2"));
    appProfile().setText("CopyUtility", "RightPath", other);
    const struct {
        const char *name;
        QByteArray backup, present;
        bool isRestored;
    } cases[] = {{"cut", sound, cut, true},
                 {"empty", sound, {}, true},
                 {"the backup is damaged", cut, sound, false},
                 {"both are damaged", cut, {}, false},
                 {"both are sound", sound, another, false}};
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        QFile::remove(root + download + ".damaged");
        makeFile(other + download, c.backup);
        makeFile(root + download, c.present);
        for (int time = 0; time < 2; ++time) {
            const auto toldNow = RecordingNotifier::install();
            view.showPage(Page::ImportFiles);
            QTest::mouseClick(&find("rightPatients"), Qt::LeftButton, {}, line("rightPatients", 1));
            if (c.isRestored)
                pressInNextBox("ok"); // done
            click("copySelection");
            EXPECT_EQ(toldNow->errors().size(), c.isRestored ? 0u : 1u);
            EXPECT_EQ(readWholeFile(root + download), c.isRestored ? c.backup : c.present);
            EXPECT_EQ(QFileInfo::exists(root + download + ".damaged"), c.isRestored);
            EXPECT_FALSE(QFileInfo::exists(root + download + ".damaged2"));
        }
        if (c.isRestored) {
            EXPECT_EQ(readWholeFile(root + download + ".damaged"), c.present);
        }
    }
}
