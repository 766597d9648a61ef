#include "common/foundation/files/stored_file.h"
#include "common/foundation/patient/patient_change.h"
#include "common/foundation/patient/patient_record.h"
#include "tests/support/full_disk.h"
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
