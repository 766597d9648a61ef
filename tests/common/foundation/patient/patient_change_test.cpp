#include "common/foundation/files/stored_file.h"
#include "common/foundation/patient/patient_change.h"
#include "common/foundation/patient/patient_record.h"
#include "common/foundation/patient/same_person.h"
#include "tests/support/full_disk.h"
#include "tests/support/locked_elsewhere.h"
#include "tests/support/recording_notifier.h"
#include "tests/support/test_home.h"

#include <QDir>
#include <gtest/gtest.h>

#include <thread>

namespace
{

class PatientChanging : public testing::Test
{
protected:
    ~PatientChanging() override { RecordingNotifier::restore(); }

    CSLDataPatient saved() const
    {
        QDir(home.file("P_KV")).removeRecursively();
        CSLDataPatient patient("P", home.path());
        patient.SetOxyNotes("hd$*$conclusion$*$analyst");
        EXPECT_EQ(patient.Save(true), 0);
        return patient;
    }

    static void addNote(CSLDataPatient &stored) { stored.AddTechNotes("note"); }

    const TestHome home;
    const QString file = home.file("P_KV/P.kv1"), companion = home.file("P_KV/P.kv3");
    const std::shared_ptr<RecordingNotifier> notifier = RecordingNotifier::install();
};

} // namespace

TEST_F(PatientChanging, KeepsWhatAnotherSavesAtTheSameMoment)
{
    constexpr int rounds = 15;
    CSLDataPatient mine = saved(), theirs = mine;
    std::jthread other([&] {
        for (int i = 0; i < rounds; ++i)
            changePatient(theirs, [](CSLDataPatient &stored) { ++stored.info.weight; });
    });
    for (int i = 0; i < rounds; ++i)
        changePatient(mine, [](CSLDataPatient &stored) { stored.info.height += 2; });
    other.join();

    EXPECT_TRUE(changePatient(mine, addNote));
    EXPECT_EQ(mine.info.weight, rounds);
    EXPECT_EQ(mine.info.height, 2 * rounds);
    EXPECT_EQ(theirs.Load(), 0);
    EXPECT_EQ(theirs.GetTechNotes(), "note");
    EXPECT_TRUE(notifier->messages().empty());
}

TEST_F(PatientChanging, BringsNobodyBackWhoIsDeletedMeanwhile)
{
    CSLDataPatient patient = saved();
    std::jthread deletion;
    EXPECT_TRUE(changePatient(patient, [&](CSLDataPatient &stored) {
        deletion = std::jthread([this] { EXPECT_TRUE(CSLDataPatient("P", home.path()).MarkAsDeleted()); });
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        addNote(stored);
    }));
    deletion.join();
    CSLDataPatient deleted("####P", home.path());
    ASSERT_EQ(deleted.Load(), 0);
    EXPECT_EQ(deleted.GetTechNotes(), "note");

    // By somebody who does not wait for his turn.
    patient = saved();
    QDir(home.file("####P_KV")).removeRecursively();
    const auto remove = [this](CSLDataPatient &) { QDir(home.path()).rename("P_KV", "####P_KV"); };
    EXPECT_FALSE(changePatient(patient, remove));
    EXPECT_FALSE(QDir(home.file("P_KV")).exists());
}

TEST_F(PatientChanging, RefusesWithASentenceAndLeavesTheRecord)
{
    std::optional<FullDisk> disk;
    const struct {
        std::function<void()> mishap;
        QString told;
    } cases[] = {
        {[&] { QDir(home.file("P_KV")).removeRecursively(); }, "Patient P has been deleted"},
        {[&] { writeWholeFile(file, "damaged"); }, "Unable to open file " + file},
        {[&] { QFile::remove(companion), QDir().mkdir(companion); }, "access to file " + companion},
        {[&] { disk.emplace(0); }, "The disk, stick or card is full: file "},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.told.toStdString());
        CSLDataPatient patient = saved();
        c.mishap();
        const qint64 size = QFileInfo(file).size();
        EXPECT_FALSE(changePatient(patient, addNote));
        disk.reset();
        ASSERT_EQ(std::ssize(notifier->messages()), &c - cases + 1);
        EXPECT_TRUE(notifier->messages().back().startsWith(c.told));
        EXPECT_EQ(patient.GetTechNotes(), "");
        EXPECT_EQ(QFileInfo(file).size(), size);
    }

    CSLDataPatient patient = saved();
    const LockedElsewhere other(home.file("P_KV"));
    std::stop_source stop;
    stop.request_stop();
    const std::optional<Refusal> refusal = tryChangePatient(patient, addNote, {{}, stop.get_token()});
    ASSERT_TRUE(refusal && refusal->isForNow());
    EXPECT_EQ(refusal->sentence, "") << "the user has stopped it himself";
}

TEST_F(PatientChanging, WritesNothingWhenHisLockHasGoneToSomebodyElse)
{
    CSLDataPatient patient = saved();
    std::optional<LockedElsewhere> other;
    const auto fallAsleep = [&](CSLDataPatient &stored) {
        addNote(stored);
        other.emplace(home.file("P_KV"),
                      ChangeLock::Patience{.untilAbandoned = {}}); // long ago when it wakes
    };
    const std::optional<Refusal> refusal = tryChangePatient(patient, fallAsleep);
    ASSERT_TRUE(refusal);
    EXPECT_EQ(refusal->cause, Refusal::Cause::Busy) << refusal->sentence.toStdString();
    EXPECT_EQ(patient.Load(), 0);
    EXPECT_EQ(patient.GetTechNotes(), "");
}

TEST_F(PatientChanging, ReachesNobodyWhoCameAfterAPatientWasMissed)
{
    CSLDataPatient patient("P", home.path());
    ASSERT_EQ(patient.Load(), -1);
    saved();
    EXPECT_FALSE(changePatient(patient, addNote));
    EXPECT_EQ(notifier->messages(), std::vector{formatText(Txt::PatientHasGone, QString("P"))});
}

TEST_F(PatientChanging, TellsOnceOfACompanionDamagedMeanwhile)
{
    CSLDataPatient patient = saved();
    writeWholeFile(companion, "<Patient");
    EXPECT_TRUE(changePatient(patient, addNote));
    EXPECT_TRUE(changePatient(patient, addNote));
    EXPECT_EQ(notifier->messages(), std::vector<QString>{"Unable to open file " + companion + "."});
    EXPECT_EQ(readWholeFile(companion + ".bad"), "<Patient");
}

TEST(SamePerson, StaysHimselfWhenHisEntriesAreCorrected)
{
    const CMyOleDateTime born(1960, 5, 17, 0, 0, 0), bornAtNoon(1960, 5, 17, 12, 0, 0),
        corrected(1960, 5, 27, 0, 0, 0), notGiven(1900, 1, 1, 0, 0, 0), none = CMyOleDateTime::null();
    const struct {
        const char *name;
        KnownPerson before, now;
        bool isSomebodyElse, inAnotherFolder;
    } cases[] = {
        {"married", {"Dupont", "Marie", born}, {"Martin", "Marie", born}, false, true},
        {"married, by an older program",
         {"Dupont", "Marie", born},
         {"Martin", "Marie", bornAtNoon},
         false,
         true},
        {"married, no date", {"Dupont", "Marie", none}, {"Martin", "MARIE", notGiven}, false, true},
        {"names exchanged", {"Marie", "Dupont", born}, {"Dupont", "Marie", born}, false, true},
        {"date corrected", {"Dupont", "Marie", born}, {"dupont", "Marie", corrected}, false, true},
        {"first name and date", {"Dupont", "Mari", none}, {"Dupont", "Marie", born}, false, true},
        {"entered later", {"", "", none}, {"Dupont", "Marie", born}, false, true},
        {"entered later, older record", {"X", "<Undefined>", none}, {"Dupont", "Marie", born}, false, true},
        {"another", {"Dupont", "Marie", born}, {"Petit", "Marie", corrected}, true, true},
        {"another, no date", {"Dupont", "Marie", born}, {"Petit", "Anne", none}, true, true},
        {"nothing has changed", {"Dupont", "Marie", born}, {"DUPONT", "Marie", bornAtNoon}, false, false},
        {"never given", {"Dupont", "<Undefined>", none}, {"Dupont", "", notGiven}, false, false},
    };
    const auto in = [](std::uint64_t folder, KnownPerson person) {
        person.folder = folder;
        return person;
    };
    for (const auto &c : cases) {
        EXPECT_EQ(isSomebodyElse(in(1, c.before), in(1, c.now)), c.isSomebodyElse) << c.name;
        EXPECT_EQ(isSomebodyElse(in(1, c.before), in(2, c.now)), c.inAnotherFolder) << c.name;
        EXPECT_EQ(isSomebodyElse(c.before, in(2, c.now)), c.inAnotherFolder) << c.name << ", from a list";
    }
}
