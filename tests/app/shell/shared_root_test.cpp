#include "common/foundation/files/profile_file.h"
#include "common/foundation/patient/patient_change.h"
#include "common/foundation/patient/patient_root.h"
#include "tests/app/patients/patients_on_disk.h"
#include "tests/app/shell/station.h"
#include "tests/support/keys_and_clicks.h"
#include "tests/support/locked_elsewhere.h"
#include "tests/support/recording_notifier.h"
#include "tests/support/test_home.h"

namespace
{

/// Two programs on a root with P1, whom A has selected, and P2, who holds the device OLD.
class SharedRoot : public testing::Test
{
protected:
    ~SharedRoot() override { RecordingNotifier::restore(); }

    void startAgain()
    {
        QDir(root).removeRecursively();
        QDir().mkdir(root);
        makePatient(root, "P1", "Dupont");
        CSLDataPatient holder("P2", root);
        holder.info.lastName = "Martin";
        holder.SetCurrentDevice(DeviceType::Auto2700, "OLD", true);
        a.emplace(root);
        b.emplace(root);
        a->select("P1");
        b->select("P1");
        notifier = RecordingNotifier::install();
    }

    /// All that the tests change of each patient. The registry must know the same, without being mended.
    QString onDisk() const
    {
        CPUIDFinder registry(root);
        registry.Load();
        QStringList patients;
        for (const QString &folder : QDir(root).entryList({"[!#]*_KV"}, QDir::Dirs, QDir::Name)) {
            CSLDataPatient patient(folder.chopped(3), root);
            EXPECT_EQ(patient.Load(true), 0) << folder.toStdString();
            const CPUIDIdentity identity = CPUIDIdentity::of(patient);
            const CPUIDIdentity listed = registry.FindByPUID(identity.puid).value_or(CPUIDIdentity());
            EXPECT_EQ(listed.lastName + listed.serialNumber, identity.lastName + identity.serialNumber);
            QStringList facts{identity.puid,           identity.lastName,
                              patient.info.home.phone, patient.GetFreeNotes().simplified(),
                              identity.serialNumber,   QString(std::ssize(patient.downloads()), '*')};
            facts.removeAll({});
            patients += facts.join(' ');
        }
        EXPECT_EQ(std::ssize(registry.identities()), patients.size());
        return patients.join(", ");
    }

    const TestHome home;
    const QString root = home.file("Patients");
    std::shared_ptr<RecordingNotifier> notifier;
    std::optional<Station> a, b;
};

} // namespace

TEST_F(SharedRoot, KeepsBothChangesOrRefusesTheLaterOne)
{
    // B acts when A has the patient in hand.
    const Deed phone = [&] { b->edit("P1", "home.phone", "555"); }, note = [&] { b->note("B's"); },
               download = [&] { b->file("NEW", "P1"); }, identifier = [&] { b->edit("P1", "puid", "P3"); },
               otherPatient = [&] { b->edit("P2", "lastName", "Morel"); }, toAnother = [&] {
                   b->edit("P1", "puid", "P3");
                   makePatient(root, "P1", "Petit", "Anne", {1971, 1, 1, 0, 0, 0});
                   CPUIDFinder(root).LoadAndMatchFolders();
               };
    using Act = std::function<void(const Deed &meanwhile)>;
    const Act history = [&](const Deed &meanwhile) { meanwhile(), a->show(Page::History); },
              laterNote = [&](const Deed &meanwhile) { meanwhile(), a->note("A's"); },
              noteTooLate =
                  [&](const Deed &meanwhile) {
                      meanwhile();
                      EXPECT_FALSE(a->note("in vain"));
                  },
              openNote = [&](const Deed &meanwhile) { a->note("A's", meanwhile); },
              name = [&](const Deed &meanwhile) { a->edit("P1", "lastName", "Roux", meanwhile); },
              renaming = [&](const Deed &meanwhile) { a->edit("P1", "puid", "P0", meanwhile); },
              filing = [&](const Deed &meanwhile) { a->file("OLD", "P1", meanwhile); },
              removal = [&](const Deed &meanwhile) { a->remove(meanwhile); };
    const char *const renamed = "P2 Martin OLD, P3 Dupont";
    const char *const passedOn = "P1 Petit, P2 Martin OLD, P3 Dupont"; // the identifier, to a newcomer
    const struct {
        Act ofA;
        Deed ofB;
        const char *afterwards;
    } meetings[] = {
        {history, phone, "P1 Dupont 555, P2 Martin OLD"},
        {history, download, "P1 Dupont NEW *, P2 Martin OLD"},
        {history, identifier, renamed},
        {laterNote, note, "P1 Dupont B's A's, P2 Martin OLD"},
        {openNote, note, "P1 Dupont A's B's, P2 Martin OLD"},
        {openNote, download, "P1 Dupont A's NEW *, P2 Martin OLD"},
        {noteTooLate, identifier, renamed},
        {name, phone, "P1 Roux 555, P2 Martin OLD"},
        {name, note, "P1 Roux B's, P2 Martin OLD"},
        {name, download, "P1 Roux NEW *, P2 Martin OLD"},
        {name, identifier, renamed},
        {renaming, download, "P0 Dupont NEW *, P2 Martin OLD"},
        {renaming, identifier, renamed},
        {filing, otherPatient, "P1 Dupont OLD *, P2 Morel"},
        {filing, phone, "P1 Dupont 555 OLD *, P2 Martin"},
        {filing, [&] { b->edit("P2", "puid", "P4"); }, "P1 Dupont OLD *, P4 Martin"},
        {filing, identifier, renamed},
        {history, toAnother, passedOn},
        {noteTooLate, toAnother, passedOn},
        {openNote, toAnother, passedOn},
        {name, toAnother, passedOn},
        {renaming, toAnother, passedOn},
        {filing, toAnother, passedOn},
        {removal, toAnother, passedOn},
    };
    for (const auto &meeting : meetings) {
        SCOPED_TRACE(&meeting - meetings);
        startAgain();
        meeting.ofA(meeting.ofB);
        EXPECT_EQ(onDisk(), meeting.afterwards);
        const std::vector refusal{formatText(Txt::PatientHasGone, "P1")};
        const bool isRefused = meeting.afterwards == renamed || meeting.afterwards == passedOn;
        EXPECT_EQ(notifier->messages(), isRefused ? refusal : std::vector<QString>());
    }
}

TEST_F(SharedRoot, LosesNothingWhileAnotherComputerIsBusy)
{
    const QString list = root + "/puidlist.kv0", patient = root + "/P1_KV";
    const QString listIsBusy = text(Txt::PatientListIsBusy),
                  patientIsBusy = formatText(Txt::PatientIsBusy, QString("P1"));
    std::optional<LockedElsewhere> other;
    const Deed typeNewPatient =
                   [&] { a->show(Page::NewPatient), a->type("lastName", "Durand"), a->pressSave(); },
               saveAgain = [&] { a->pressSave(); };
    const Deed editPatient = [&] { a->edit("P1", "lastName", "Roux"); },
               renamePatient = [&] { a->edit("P1", "puid", "P3"); },
               confirmAgain = [&] { pressInNextBox("ok"), a->pressSave(); };
    const Deed remove = [&] { a->remove(); };
    const Deed writeNote = [&] {
        a->note("A's", [&] {
            onNextBox([&](QDialog &box) {
                EXPECT_EQ(box.findChild<QPlainTextEdit *>("free")->toPlainText().trimmed(), "A's");
                other.reset();
                box.accept();
            });
        });
    };
    const Deed file = [&] { EXPECT_EQ(a->file("OLD", "P1"), FilingResult::FiledInPart); },
               fileAgain = [&] { EXPECT_EQ(a->file("OLD", "P1"), FilingResult::AlreadyFiled); };
    const struct {
        QString locked, message;
        Deed first, second;
        const char *between, *afterwards;
    } cases[] = {
        {list, listIsBusy, typeNewPatient, saveAgain, "P1 Dupont, P2 Martin OLD",
         "P1 Dupont, P2 Martin OLD, PAT00000001 Durand"},
        {list, listIsBusy, editPatient, confirmAgain, "P1 Dupont, P2 Martin OLD", "P1 Roux, P2 Martin OLD"},
        {patient, patientIsBusy, editPatient, confirmAgain, "P1 Dupont, P2 Martin OLD",
         "P1 Roux, P2 Martin OLD"},
        {patient, patientIsBusy, renamePatient, confirmAgain, "P1 Dupont, P2 Martin OLD",
         "P2 Martin OLD, P3 Dupont"},
        {patient, patientIsBusy, writeNote, [] {}, "P1 Dupont A's, P2 Martin OLD",
         "P1 Dupont A's, P2 Martin OLD"},
        {patient, patientIsBusy, remove, remove, "P1 Dupont, P2 Martin OLD", "P2 Martin OLD"},
        {list, listIsBusy, file, fileAgain, "P1 Dupont, P2 Martin OLD", "P1 Dupont OLD *, P2 Martin"},
        {patient, patientIsBusy, file, fileAgain, "P1 Dupont, P2 Martin OLD", "P1 Dupont OLD *, P2 Martin"},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(&c - cases);
        startAgain();
        CPUIDFinder(root).LoadAndMatchFolders();
        other.emplace(c.locked);
        c.first();
        EXPECT_EQ(onDisk(), c.between);
        EXPECT_EQ(notifier->messages(), std::vector{c.message});
        other.reset();
        c.second();
        EXPECT_EQ(onDisk(), c.afterwards);
    }
}

TEST_F(SharedRoot, WritesNothingWhileTheFolderIsAway)
{
    const QString away = home.file("away"), gone = formatText(Txt::PatientRootIsGone, root);
    for (const bool leavesMountPoint : {false, true}) {
        SCOPED_TRACE(leavesMountPoint);
        startAgain();
        ASSERT_TRUE(choosePatientRoot(root));
        a->show(Page::PatientList);
        ASSERT_TRUE(QDir().rename(root, away) && (!leavesMountPoint || QDir().mkdir(root)));
        a->note("A's", [&] {
            onNextBox([](QDialog &box) {
                EXPECT_EQ(box.findChild<QPlainTextEdit *>("free")->toPlainText().trimmed(), "A's");
                pressInNextBox("ok"); // it may be lost
                box.reject();
            });
        });
        a->show(Page::PatientList);
        a->edit("P1", "lastName", "Roux");
        EXPECT_EQ(a->file("NEW", "P1"), FilingResult::Failed);
        EXPECT_EQ(notifier->messages(), std::vector(4, gone));
        EXPECT_TRUE(contentOf(root).empty());

        CKVOMainApp nextStart;
        nextStart.start({"KVOMain"});
        EXPECT_EQ(nextStart.patientRoot(), home.file("Patient"));
        EXPECT_EQ(appProfile().text("Patient", "file path"), root);

        QDir().rmdir(root);
        ASSERT_TRUE(QDir().rename(away, root));
        pressInNextBox("ok"); // what was typed may be lost
        a->show(Page::PatientList);
        EXPECT_EQ(a->listed(), "Dupont Martin");
    }
}

TEST_F(SharedRoot, BeginsNoNewListWhereAFolderIsMountedThatHadNone)
{
    for (const bool isListMade : {true, false}) {
        startAgain();
        ASSERT_TRUE(choosePatientRoot(root) && QFile::remove(root + "/puidlist.kv0"));
        std::optional<LockedElsewhere> other;
        if (!isListMade)
            other.emplace(root + "/puidlist.kv0");
        a->show(Page::PatientList);
        EXPECT_EQ(a->listed(), "Dupont Martin");
        other.reset();
        ASSERT_TRUE(QDir(root).removeRecursively() && QDir().mkdir(root));

        CKVOMainApp nextStart;
        nextStart.start({"KVOMain"});
        EXPECT_EQ(nextStart.patientRoot(), home.file("Patient"));
        EXPECT_TRUE(contentOf(root).empty());
    }
}

TEST_F(SharedRoot, FindsThePatientWhomTheOtherHasJustCreated)
{
    startAgain();
    b->show(Page::NewPatient);
    b->type("lastName", "Durand");
    b->pressSave();
    a->type("search", "du");
    EXPECT_EQ(a->listed(), "Dupont Durand");
}

TEST_F(SharedRoot, NoticesAFolderThatWasReplaced)
{
    const Deed lookAtList = [&] {
        a->show(Page::PatientList);
        EXPECT_EQ(a->listed(), "Dupont Stranger");
    };
    const Deed changeAnother = [&] { b->edit("P1", "firstName", "Eva"); }, nothing = [] {};
    for (const Deed &next : {lookAtList, changeAnother, nothing}) {
        ASSERT_TRUE(makePatient(home.path(), "P2", "Stranger")); // his files are older than the registry
        startAgain();
        ASSERT_TRUE(QDir(root + "/P2_KV").removeRecursively() &&
                    QDir().rename(home.file("P2_KV"), root + "/P2_KV"));
        next();
        EXPECT_EQ(a->file("OLD", {}), FilingResult::Cancelled) << "the device is nobody's";
        EXPECT_EQ(onDisk(), "P1 Dupont, P2 Stranger");
    }
}

TEST_F(SharedRoot, BelievesThePatientsFileRatherThanANewerRegistry)
{
    startAgain();
    CPUIDFinder stale(root);
    ASSERT_EQ(stale.Load(), 0);
    ASSERT_TRUE(makePatient(root, "P2", "Stranger"));
    CSLDataPatient stranger("P2", root);
    ASSERT_TRUE(changePatient(
        stranger, [](auto &stored) { stored.SetCurrentDevice(DeviceType::Auto2700, "OTHER", false); }));
    QTest::qSleep(30);
    ASSERT_EQ(stale.Save(), 0);
    EXPECT_EQ(a->file("OLD", {}), FilingResult::Cancelled) << "the device is nobody's";
    EXPECT_EQ(a->file("OLD", "P1"), FilingResult::Filed);
    EXPECT_EQ(onDisk(), "P1 Dupont OLD *, P2 Stranger OTHER");

    // He is not the one whom the list has offered; the next time it offers himself.
    ASSERT_EQ(stale.Load(), 0);
    ASSERT_TRUE(makePatient(root, "P1", "Petit", "Anne", {1971, 1, 1, 0, 0, 0}));
    QTest::qSleep(30);
    ASSERT_EQ(stale.Save(), 0);
    EXPECT_EQ(a->file("NEW", "P1"), FilingResult::Failed);
    EXPECT_EQ(a->file("NEW", "P1"), FilingResult::Filed);
}

TEST_F(SharedRoot, MarksNobodyWhoseIdentifierHasPassedToAnother)
{
    startAgain();
    a->show(Page::PatientList);
    EXPECT_EQ(a->marked(), "P1");
    ASSERT_TRUE(makePatient(root, "P1", "Petit", "Anne", {1971, 1, 1, 0, 0, 0}));
    a->show(Page::PatientList);
    EXPECT_EQ(a->marked(), "") << "Enter would open the former one";
}

TEST_F(SharedRoot, FilesWithAPatientWhoseRenamingWasCutShort)
{
    startAgain();
    ASSERT_TRUE(QDir(root).rename("P2_KV", "P5_KV"));
    EXPECT_EQ(a->file("OLD", {}), FilingResult::Filed);
    EXPECT_EQ(onDisk(), "P1 Dupont, P5 Martin OLD *");
}
