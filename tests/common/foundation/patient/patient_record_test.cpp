#include "common/foundation/files/stored_file.h"
#include "common/foundation/patient/patient_record.h"
#include "common/foundation/storage/encoded_file.h"
#include "tests/support/full_disk.h"
#include "tests/support/recording_notifier.h"
#include "tests/support/test_home.h"

#include <QDir>
#include <gtest/gtest.h>

namespace
{

/// A patient root of its own and the messages of the test.
class PatientRecord : public testing::Test
{
protected:
    ~PatientRecord() override { RecordingNotifier::restore(); }

    CSLDataPatient record(const QString &identifier = "P") const { return {identifier, home.path()}; }

    CSLDataPatient saved() const
    {
        CSLDataPatient patient = record();
        patient.info.lastName = "Martin";
        patient.SetOxyNotes("hd$*$conclusion$*$analyst");
        EXPECT_EQ(patient.Save(true), 0);
        return patient;
    }

    static QString denied(const QString &path) { return "access to file " + path + " is denied"; }

    const TestHome home;
    const QString file = home.file("P_KV/P.kv1"), companion = home.file("P_KV/P.kv3");
    const std::shared_ptr<RecordingNotifier> notifier = RecordingNotifier::install();
};

} // namespace

TEST_F(PatientRecord, IsTheSameAfterAnyNumberOfRounds)
{
    CSLDataPatient patient = saved();
    patient.param.AddPeriod({"200102", "2200", true});
    patient.GetAP().setObsHours(6);
    patient.GetAP().setPercentOfTimeAtLk(77);
    patient.physicians[2].Name = "Durand";
    patient.SetCurrentDevice(DeviceType::Auto2700, "123", false);
    patient.AddDownload(CSLDataObservance());
    ASSERT_EQ(patient.Save(true), 0);
    const QByteArray stored = readWholeFile(file), storedCompanion = readWholeFile(companion);
    for (int round = 0; round < 2; ++round) {
        CSLDataPatient loaded = record();
        ASSERT_EQ(loaded.Load(), 0);
        EXPECT_EQ(loaded.GetOxyNotes(), "hd$*$conclusion$*$analyst");
        EXPECT_EQ(loaded.GetAP().getPercentOfTimeAtLk(), 77u);
        EXPECT_EQ(loaded.param.GetPeriods(), patient.param.GetPeriods());
        ASSERT_EQ(loaded.Save(true), 0);
        EXPECT_EQ(readWholeFile(file), stored);
        EXPECT_EQ(readWholeFile(companion), storedCompanion);
    }
    EXPECT_TRUE(notifier->messages().empty());
}

TEST_F(PatientRecord, NeverWritesBackWhatItCouldNotRead)
{
    CSLDataPatient original = saved();
    original.GetAP().setPercentOfTimeAtLk(77);
    original.Save(true);
    const QByteArray whole = CEncodedFile(file).readAll();
    for (const QByteArray &damaged : {whole.left(60), '\x0B' + whole.mid(1), QByteArray()}) {
        CEncodedFile(file).writeAll(damaged);
        const QByteArray before = readWholeFile(companion);
        const std::size_t told = notifier->messages().size();

        CSLDataPatient patient = record();
        EXPECT_EQ(patient.Load(true), -1);
        EXPECT_EQ(notifier->messages().size(), told);
        EXPECT_EQ(patient.Load(), -1);
        EXPECT_EQ(notifier->messages().back(), "Unable to open file " + file + ".");
        EXPECT_EQ(patient.SetCurrentDevice(DeviceType::Auto2700, "1", true), -1);
        EXPECT_EQ(notifier->messages().back(), denied(file));
        EXPECT_EQ(CEncodedFile(file).readAll(), damaged);
        EXPECT_EQ(readWholeFile(companion), before);

        {
            const FullDisk disk(0);
            EXPECT_EQ(patient.setAsideDamagedFile(), damaged.isEmpty());
        }
        EXPECT_TRUE(patient.setAsideDamagedFile());
        EXPECT_EQ(CEncodedFile(file).readAll(), damaged) << "until there is a new one";
        EXPECT_EQ(patient.Save(true), 0);
        EXPECT_EQ(readWholeFile(companion), before);
        EXPECT_EQ(record().Load(), 0);
    }
    EXPECT_EQ(CEncodedFile(file + ".damaged").readAll(), whole.left(60));
    EXPECT_EQ(CEncodedFile(file + ".damaged3").readAll(), "");
}

TEST_F(PatientRecord, NeverReplacesWhatItHasNotSeen)
{
    saved();
    const QByteArray stored = readWholeFile(file), storedCompanion = readWholeFile(companion);
    for (const QString &away : {companion, file}) { // just while the record is loaded
        ASSERT_TRUE(QFile::rename(away, home.file("away")));
        if (away == companion)
            QDir().mkdir(away);
        CSLDataPatient patient = record();
        EXPECT_EQ(patient.Load(), away == companion ? 0 : -1);
        QDir().rmdir(away);
        ASSERT_TRUE(QFile::rename(home.file("away"), away));

        patient.SetOxyNotes("new$*$$*$");
        EXPECT_EQ(patient.Save(true), -1);
        EXPECT_EQ(notifier->messages().back(), denied(away));
        EXPECT_EQ(readWholeFile(file), stored);
        EXPECT_EQ(readWholeFile(companion), storedCompanion);
        EXPECT_EQ(patient.Load(), 0);
        EXPECT_EQ(patient.Save(true), 0);
    }
    EXPECT_EQ(notifier->messages().front(), "Unable to open file " + companion + ".");
}

TEST_F(PatientRecord, ReadsEveryCompanionThatCanBeRead)
{
    CSLDataPatient original = saved();
    original.GetAP().setPercentOfTimeAtLk(77);
    original.Save(true);
    const QByteArray stored = readWholeFile(companion);
    const QByteArray content = stored.mid(stored.indexOf("<Patient>"));
    const struct {
        QByteArray content;
        bool isReadable;
    } cases[] = {
        {"<?xml version=\"1.0\"?>\n" + content, true},
        {content, true},
        {"<?xml version=\"1.0\" encoding=\"ISO-8859-1\"?>" +
             QByteArray(content).replace("analyst<", "Ren\xE9<"),
         false},
        {content.chopped(20), false},
        {QByteArray(stored).insert(stored.indexOf("<Patient>"), '\0'), false},
        {QByteArray(stored).replace("<Patient>", "</Patient>"), false},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.content.toStdString());
        QFile::remove(companion + ".bad");
        writeWholeFile(companion, c.content);
        const std::size_t told = notifier->messages().size();
        for (int round = 0; round < 2; ++round) {
            CSLDataPatient patient = record();
            EXPECT_EQ(patient.Load(), 0);
            if (c.isReadable) {
                EXPECT_EQ(patient.GetOxyNotes(), "hd$*$conclusion$*$analyst");
                EXPECT_EQ(patient.GetAP().getPercentOfTimeAtLk(), 77u);
            }
            EXPECT_EQ(patient.Save(true), 0);
        }
        EXPECT_EQ(notifier->messages().size(), told + (c.isReadable ? 0 : 1));
        EXPECT_EQ(QFile::exists(companion + ".bad"), !c.isReadable);
        if (!c.isReadable) {
            EXPECT_EQ(readWholeFile(companion + ".bad"), c.content);
        }
    }
}

TEST_F(PatientRecord, TellsWhichFileCouldNotBeWritten)
{
    // A folder in the file's place fails for every user.
    const struct {
        QString blocked, told;
    } cases[] = {{file, file}, {companion, companion}};
    for (const auto &c : cases) {
        QDir(home.file("P_KV")).removeRecursively();
        QDir().mkpath(c.blocked);
        CSLDataPatient patient = record();
        patient.SetOxyNotes("hd$*$conclusion$*$analyst");
        const std::size_t told = notifier->messages().size();
        EXPECT_EQ(patient.Save(false), -1);
        EXPECT_EQ(notifier->messages().size(), told);
        EXPECT_EQ(patient.Save(true), -1);
        EXPECT_EQ(notifier->messages().back(), denied(c.told));
    }
    // Without a companion, the patient file keeps all the notes.
    CSLDataPatient patient = record();
    EXPECT_EQ(patient.Load(), 0);
    EXPECT_EQ(patient.GetOxyNotes(), "hd$*$conclusion$*$analyst");

    writeWholeFile(home.file("Q_KV"), "not a folder");
    EXPECT_EQ(record("Q").Save(true), -1);
    EXPECT_EQ(record("../Q").Save(true), -1);
    EXPECT_EQ(CSLDataPatient("Q", "").Save(true), -1);
}

TEST_F(PatientRecord, ReplacesBothFilesOrNone)
{
    const QString tooLong(5000, 'x');
    for (const QString &notes : {tooLong + "$*$new$*$new", "new$*$" + tooLong + "$*$new"}) {
        CSLDataPatient patient = saved();
        patient.SetOxyNotes(notes);
        {
            const FullDisk disk(4000);
            EXPECT_EQ(patient.Save(false), -1);
        }
        EXPECT_EQ(patient.Load(), 0);
        EXPECT_EQ(patient.GetOxyNotes(), "hd$*$conclusion$*$analyst");
    }
}

TEST_F(PatientRecord, KeepsItsFileWhenDeleted)
{
    saved();
    QDir().mkdir(home.file("####P_KV"));
    EXPECT_FALSE(record().MarkAsDeleted());
    EXPECT_EQ(record().Load(), 0);
    QDir().rmdir(home.file("####P_KV"));
    EXPECT_TRUE(record().MarkAsDeleted());
    EXPECT_EQ(record().Load(), -1);
    EXPECT_FALSE(record().MarkAsDeleted());
    EXPECT_TRUE(notifier->messages().empty());

    CSLDataPatient deleted("####P", home.path() + "//");
    ASSERT_EQ(deleted.Load(), 0);
    deleted.info.lastName = "Durand";
    ASSERT_EQ(deleted.Save(true), 0);
    CSLDataPatient again = record("####P");
    ASSERT_EQ(again.Load(), 0);
    EXPECT_EQ(again.info.lastName, "Durand");
    EXPECT_EQ(again.GetPUID(), "####P");
}

TEST_F(PatientRecord, FindsThePhoto)
{
    QDir().mkpath(home.file("P_KV/a.jpg"));
    EXPECT_EQ(record().GetPatientPhotoFileName(), "");
    EXPECT_EQ(record("..").GetPatientPhotoFileName(), "");
    for (const char *name : {"photo.BMP", "b.gif", "P.JPG"}) { // each is preferred to those before it
        writeWholeFile(home.file("P_KV/") + name, "x");
        EXPECT_EQ(record().GetPatientPhotoFileName(), home.file("P_KV/") + name);
    }
    QDir().mkdir(home.file(".J.D_KV"));
    for (const char *name : {".J.D.jpg", ".J.jpg"})
        writeWholeFile(home.file(".J.D_KV/") + name, "x");
    EXPECT_EQ(record(".J.D").GetPatientPhotoFileName(), home.file(".J.D_KV/.J.D.jpg"));
}

TEST_F(PatientRecord, KnowsADownloadItHas)
{
    CSLDataObservance stored;
    stored.firstSession = CMyOleDateTime(2020, 1, 2, 22, 0, 0);
    stored.sessionCount = 3;
    stored.totalUsage = CMyOleDateTimeSpan(1);
    stored.label = "stored";
    CSLDataPatient patient = record();
    QString label = "x";
    EXPECT_TRUE(patient.CheckIfNewCompliance(stored, label));
    EXPECT_EQ(label, "");
    patient.AddDownload(CSLDataObservance());
    patient.AddDownload(stored);

    using Change = void (*)(CSLDataObservance &);
    const struct {
        Change change;
        bool isNew, isEqual;
    } cases[] = {
        {[](auto &d) { d.label = "x", d.downloadDate = CMyOleDateTime(9); }, false, true},
        {[](auto &d) { d.totalUsage += CMyOleDateTimeSpan::fromSeconds(0.4); }, false, true},
        {[](auto &d) { d.totalUsage += CMyOleDateTimeSpan::fromSeconds(0.6); }, true, false},
        {[](auto &d) { d.totalUsage.SetStatus(DateStatus::Invalid); }, true, false},
        {[](auto &d) { d.lastSession = CMyOleDateTime(1); }, true, false},
        {[](auto &d) { d.dataOrigin = COMPLIANCE_ORIGIN::SdCard; }, true, false},
        {[](auto &d) { d.hasOximetry = true; }, true, true}, // now with its recordings
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(&c - cases);
        CSLDataObservance candidate = stored;
        c.change(candidate);
        EXPECT_EQ(patient.CheckIfNewCompliance(candidate, label), c.isNew);
        EXPECT_EQ(label, c.isNew ? "" : "stored");
        EXPECT_EQ(patient.FindDownload(candidate), c.isEqual ? 0 : -1);
    }
}

TEST_F(PatientRecord, AnswersItsDeviceNotesAndPhysicians)
{
    CSLDataPatient patient = record();
    DeviceType type = DeviceType::Auto2700;
    QString serialNumber = "x";
    EXPECT_EQ(patient.GetCurrentDevice(type, serialNumber), -1);
    EXPECT_EQ(type, DeviceType::None);
    patient.SetCurrentDevice(DeviceType::Auto2730, "12", false);
    EXPECT_EQ(patient.GetCurrentDevice(type, serialNumber), 0);
    EXPECT_EQ(serialNumber, "12");
    patient.SetCurrentDevice(DeviceType::None, "12", false);
    EXPECT_EQ(patient.GetCurrentDevice(type, serialNumber), -1);
    EXPECT_EQ(serialNumber, "");
    const CMyOleDateTime ahead(2090, 1, 1, 0, 0, 0); // by the clock of another computer
    patient.setDevice({DeviceType::Auto2730, "12", ahead});
    patient.SetCurrentDevice(DeviceType::Auto2730, "12", false);
    EXPECT_EQ(patient.device().since, ahead);
    patient.SetCurrentDevice(DeviceType::Auto2730, "13", false);
    EXPECT_GT(patient.device().since, ahead);

    patient.AddTechNotes("a");
    patient.AddTechNotes("b");
    EXPECT_EQ(patient.GetTechNotes(), "a\r\nb");

    QString physician = "as given", practitioner = "as given";
    patient.physicians[0].Name = "A";
    patient.physicians[0].Speciality = Speciality::GeneralPractitioner;
    patient.Get_Physician_Pratician(physician, practitioner);
    EXPECT_EQ(physician, "as given");
    EXPECT_EQ(practitioner, "A");
    patient.physicians[1].Name = "B";
    patient.physicians[1].Speciality = Speciality::SleepSpecialist;
    patient.physicians[2].Name = "C";
    patient.physicians[2].Speciality = Speciality::Pneumologist;
    patient.Get_Physician_Pratician(physician, practitioner);
    EXPECT_EQ(physician, "B");
}
