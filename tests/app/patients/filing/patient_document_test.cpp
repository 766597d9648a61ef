#include "app/patients/filing/patient_document.h"

#include "app/patients/filing/device_data_file.h"
#include "app/patients/registry/patient_folder.h"
#include "app/patients/registry/patient_renaming.h"
#include "common/foundation/patient/patient_change.h"
#include "plugin/device/settings/settings_record.h"
#include "tests/app/patients/downloads.h"
#include "tests/app/patients/patients_on_disk.h"
#include "tests/support/failing_reads.h"
#include "tests/support/recording_notifier.h"
#include "tests/support/test_home.h"

#include <gtest/gtest.h>

namespace
{

class PatientDocument : public testing::Test
{
protected:
    PatientDocument()
    {
        QDir().mkdir(root);
        makePatient(root, "P1", "Dupont");
    }
    ~PatientDocument() override { RecordingNotifier::restore(); }

    bool save(const QString &name, const DeviceDescription &device)
    {
        return SaveDataFile(*readDevice(device), "P1", file(name));
    }
    QString file(const QString &name) const { return root + "/P1_KV/" + name; }
    QString listed() const
    {
        QStringList names;
        for (const StoredDownload &download : document.downloads())
            names += download.fileName;
        return names.join(' ');
    }

    const TestHome home;
    const QString root = home.file("Patient");
    const std::shared_ptr<RecordingNotifier> notifier = RecordingNotifier::install();
    CKVOMainDoc document{[this] { return root; }};
};

} // namespace

TEST_F(PatientDocument, ListsTheDownloadsThatCanBeRead)
{
    ASSERT_TRUE(save("P1_202401011200.kv2", usedDevice(2)));
    ASSERT_TRUE(save("P1_202401011201.kv2", usedDevice(3, "B", DeviceType::Bilevel2710)));
    const QByteArray stored = readWholeFile(file("P1_202401011200.kv2"));
    const auto changed = [&](qsizetype at, char difference) {
        QByteArray bytes = stored;
        bytes[at] = static_cast<char>(bytes[at] ^ difference);
        return bytes;
    };
    makeFile(file("P1_1_other_version.kv2"), changed(0, 1));
    makeFile(file("P1_2_unknown_device.kv2"), changed(4, 64));
    makeFile(file("P1_3_cut.kv2"), stored.left(stored.size() / 2));
    makeFile(file("P1_4_empty.kv2"), {});
    DeviceDescription unused = usedDevice(1);
    unused.sessions.clear();
    ASSERT_TRUE(save("P1_5_without_sessions.kv2", unused));
    makeFile(file("P1_5.kv2.bak"), stored);
    makeFile(file("P2_202401011200.kv2"), stored);
    makeFile(file("XP1_202401011200.kv2"), stored);
    const std::map<QString, QByteArray> before = contentOf(root);

    document.LoadPatient("P1");
    ASSERT_EQ(document.ReloadDownloads(), ReadingResult::Read);
    EXPECT_EQ(listed(), "P1_202401011200.kv2 P1_202401011201.kv2");
    const auto incorrect = [this] {
        QStringList names;
        for (const CError &error : notifier->errors())
            names += error == Txt::FileIsIncorrect ? error.GetMsg().section('/', -1).section(' ', 0, 0) : "?";
        return names.join(' ');
    };
    const QString damaged = "P1_1_other_version.kv2 P1_3_cut.kv2 P1_4_empty.kv2";
    EXPECT_EQ(incorrect(), damaged);
    document.LoadPatient("P1");
    document.clearPatient();
    document.LoadPatient("P1");
    EXPECT_EQ(document.ReloadDownloads(), ReadingResult::Read);
    EXPECT_EQ(incorrect(), damaged) << "told once";
    EXPECT_EQ(document.FindDownload("P1_202401011201.kv2")->GetSerialNumber(), "B");
    EXPECT_EQ(document.FindDownload("P1_202401011201.kv2")->GetSourcePath(), root + "/P1_KV");

    CSLDataPatient patient("P1", root);
    ASSERT_EQ(patient.Load(), 0);
    ASSERT_EQ(patient.downloads().size(), 2U);
    const CSLDataObservance &record = patient.downloads().front();
    EXPECT_EQ(record.label, "P1_202401011200.kv2");
    EXPECT_EQ(record.sessionCount, 2);
    EXPECT_EQ(record.dataOrigin, COMPLIANCE_ORIGIN::DirectLink);
    EXPECT_EQ(record.firstSession.Format("%Y%m%d"), "20240301");
    EXPECT_EQ(record.lastSession.Format("%Y%m%d"), "20240302");
    EXPECT_GT(record.totalUsage.GetTotalHours(), 1);
    for (const auto &[name, content] : contentOf(root))
        EXPECT_TRUE(name.startsWith("P1_KV/P1.kv") || content == before.at(name)) << name.toStdString();
}

TEST_F(PatientDocument, TellsOnceOfASecondRecordInTheFolder)
{
    makeFile(file("P1.sync-conflict-20240301.kv1"), readWholeFile(file("P1.kv1")));
    const auto before = contentOf(root);
    for (int time = 1; time <= 2; ++time) {
        document.LoadPatient("P1");
        EXPECT_EQ(document.ReloadDownloads(), ReadingResult::Read);
        document.clearPatient();
    }
    ASSERT_EQ(notifier->errors().size(), 1U);
    EXPECT_TRUE(notifier->errors().front().GetMsg().startsWith(file("P1.sync-conflict-20240301.kv1")));
    EXPECT_EQ(contentOf(root), before);
}

TEST_F(PatientDocument, ReadsAgainOnlyWhatHasChanged)
{
    ASSERT_TRUE(save("P1_1.kv2", usedDevice(1)) && save("P1_2.kv2", usedDevice(2)));
    document.LoadPatient("P1");
    std::stop_source stop;
    stop.request_stop();
    EXPECT_EQ(document.ReloadDownloads({{}, stop.get_token()}), ReadingResult::Stopped);
    EXPECT_EQ(listed(), "");
    {
        const FailingReads server(file("P1_1.kv2"), 0); // for a moment
        ASSERT_EQ(document.ReloadDownloads(), ReadingResult::Read);
        EXPECT_EQ(listed(), "P1_2.kv2");
        EXPECT_FALSE(canRestoreDownload(file("P1_1.kv2"), file("P1_2.kv2"))) << "it may be sound";
    }
    ASSERT_EQ(document.ReloadDownloads(), ReadingResult::Read);
    EXPECT_EQ(listed(), "P1_1.kv2 P1_2.kv2");
    const auto first = document.FindDownload("P1_1.kv2");
    const FileStamp record = FileStamp::of(file("P1.kv1"));
    ASSERT_EQ(document.ReloadDownloads(), ReadingResult::Read);
    EXPECT_EQ(FileStamp::of(file("P1.kv1")), record) << "there was nothing to save";

    QFile::remove(file("P1_2.kv2"));
    ASSERT_TRUE(save("P1_2.kv2", usedDevice(3)));
    ASSERT_EQ(document.ReloadDownloads(), ReadingResult::Read);
    EXPECT_EQ(document.FindDownload("P1_1.kv2"), first);
    EXPECT_EQ(document.FindDownload("P1_2.kv2")->GetSessionCount(), 3);
    QFile::remove(file("P1_1.kv2"));
    ASSERT_EQ(document.ReloadDownloads(), ReadingResult::Read);
    EXPECT_EQ(listed(), "P1_2.kv2");
}

TEST_F(PatientDocument, JoinsEverythingThatWasReadOfADeviceOrNothing)
{
    DeviceDescription device = describeNights(DeviceType::Auto2700, 2, {2024, 1, 20, 22, 0, 0});
    ASSERT_TRUE(save("P1_1.kv2", device));
    device.sessions = describeNights(DeviceType::Auto2700, 3, {2024, 2, 20, 22, 0, 0}).sessions;
    device.countedSessions = 5; // the device was erased in between
    ASSERT_TRUE(save("P1_2.kv2", device) && save("P1_3.kv2", usedDevice(7, "OTHER")));
    document.LoadPatient("P1");
    const auto open = readDevice(device);
    {
        const FailingReads server(file("P1_1.kv2"), 0); // for a moment
        EXPECT_FALSE(document.joinReadings(*open, {}));
        EXPECT_EQ(notifier->messages(), std::vector{formatText(Txt::AccessToFileIsDenied, file("P1_1.kv2"))});
    }
    EXPECT_EQ(document.joinReadings(*open, {})->sessions().elements().size(), 5U);
}

TEST_F(PatientDocument, LeavesAnUnreadablePatientFileAlone)
{
    ASSERT_TRUE(save("P1_1.kv2", usedDevice(1)));
    makeFile(file("P1.kv1"), "damaged");
    document.LoadPatient("P1");
    EXPECT_EQ(notifier->messages(), std::vector{formatText(Txt::UnableToOpenFile, file("P1.kv1"))});
    EXPECT_EQ(document.ReloadDownloads(), ReadingResult::NotSaved);
    EXPECT_EQ(listed(), "P1_1.kv2");
    EXPECT_EQ(readWholeFile(file("P1.kv1")), "damaged");
}

TEST_F(PatientDocument, FindsEverythingUnderUnusualIdentifiers)
{
    QString former = "P1";
    ASSERT_TRUE(save("P1_202401011200.kv2", usedDevice(1)));
    makeFile(home.file("face.jpg"));
    for (const QString &puid :
         {QString("J.D"), QString(".J D "), QString("A[1-9]_KV"), QString("###"), QString(220, 'x'),
          QString::fromUtf8("\u00E9").repeated(100), QString("p1")}) {
        SCOPED_TRACE(puid.toStdString());
        const QString folder = root + '/' + puid + "_KV";
        ASSERT_TRUE(RenamePatientFolder(root, former, puid));
        ASSERT_TRUE(CopyPatientPhoto(home.file("face.jpg"), root, puid));
        document.LoadPatient(puid);
        changePatient(*document.patient(),
                      [&](CSLDataPatient &stored) { stored.SetOxyNotes("hd$*$conclusion$*$" + puid); });
        EXPECT_EQ(document.ReloadDownloads(), ReadingResult::Read);
        EXPECT_EQ(listed(), puid + "_202401011200.kv2");

        CPUIDFinder registry(root);
        EXPECT_EQ(registry.LoadAndMatchFolders(), 0);
        EXPECT_EQ(puidsOf(registry.identities()), puid);
        CSLDataPatient patient(puid, root);
        ASSERT_EQ(patient.Load(), 0);
        EXPECT_EQ(patient.GetOxyNotes(), "hd$*$conclusion$*$" + puid);
        EXPECT_EQ(patient.GetPatientPhotoFileName(), folder + '/' + puid + ".jpg");
        EXPECT_EQ(contentOf(folder).size(), 4U);
        ASSERT_TRUE(patient.MarkAsDeleted());
        EXPECT_EQ(CSLDataPatient("####" + puid, root).Load(), 0);
        ASSERT_TRUE(QDir().rename(root + "/####" + puid + "_KV", folder));
        former = puid;
    }
    EXPECT_TRUE(notifier->messages().empty());
}

TEST_F(PatientDocument, FindsFilesWhoseNamesDifferInCaseFromTheirFolder)
{
    ASSERT_TRUE(save("P1_202401011200.kv2", usedDevice(1)) && QDir(root).rename("P1_KV", "p1_KV"));
    CPUIDFinder registry(root);
    EXPECT_EQ(registry.LoadAndMatchFolders(), 0);
    EXPECT_EQ(puidsOf(registry.identities()), "p1");
    document.LoadPatient("p1");
    EXPECT_EQ(document.ReloadDownloads(), ReadingResult::Read);
    ASSERT_TRUE(RenamePatientFolder(root, "p1", "Q"));
    EXPECT_EQ(QDir(root + "/Q_KV").entryList(QDir::Files),
              QStringList({"Q.kv1", "Q.kv3", "Q_202401011200.kv2"}));
}

TEST_F(PatientDocument, DoesNotBringBackAPatientWhoHasGone)
{
    ASSERT_TRUE(QDir(root).rename("P1_KV", "####P1_KV"));
    document.LoadPatient("P1");
    EXPECT_EQ(document.ReloadDownloads(), ReadingResult::PatientGone);
    EXPECT_FALSE(QFile::exists(root + "/P1_KV"));
}

TEST_F(PatientDocument, ListsNothingOfSomebodyElse)
{
    document.LoadPatient("P1");
    ASSERT_TRUE(QDir(root).rename("P1_KV", "P2_KV"));
    makeFile(file("P1.kv1"), "damaged"); // so that only the folder tells whose it is
    ASSERT_TRUE(save("P1_1.kv2", usedDevice(1)));
    EXPECT_EQ(document.ReloadDownloads(), ReadingResult::PatientGone);
    EXPECT_EQ(listed(), "");
}

TEST_F(PatientDocument, TakesSettingsFromTheCurrentDeviceOnly)
{
    DeviceDescription own = usedDevice(1, "OWN"), newer = usedDevice(2, "OWN"),
                      other = usedDevice(3, "OTHER");
    own.patientReference = "FORMER";
    newer.patientReference = "NEWEST";
    other.patientReference = "OTHER";
    ASSERT_TRUE(save("P1_1.kv2", own) && save("P1_2.kv2", newer) && save("P1_3.kv2", other));
    QByteArray unknownDevice = readWholeFile(file("P1_3.kv2"));
    unknownDevice[4] = static_cast<char>(unknownDevice[4] ^ 64);
    makeFile(file("P1_4.kv2"), unknownDevice);
    CSLDataPatient patient("P1", root);
    ASSERT_EQ(patient.Load(), 0);

    const struct {
        DeviceType type;
        const char *serialNumber;
        const char *reference; ///< empty: no settings
    } cases[] = {{DeviceType::Auto2700, "OWN", "NEWEST"},
                 {DeviceType::Auto2700, "OTHER", "OTHER"},
                 {DeviceType::Auto2700, "NEW", ""},
                 {DeviceType::Auto2730, "OWN", ""},
                 {DeviceType::None, "", ""}};
    for (const auto &[type, serialNumber, reference] : cases) {
        ASSERT_EQ(patient.SetCurrentDevice(type, serialNumber, true), 0);
        document.LoadPatient("P1");
        CKestoAutoSettings settings(DeviceType::Auto2700);
        EXPECT_EQ(document.GetLastDownloadSettings(settings), *reference != 0) << serialNumber;
        EXPECT_EQ(settings.GetPatientReference().trimmed(), reference) << serialNumber;
    }

    // An older prescription must not pass for the present one.
    ASSERT_EQ(patient.SetCurrentDevice(DeviceType::Auto2700, "OWN", true), 0);
    document.LoadPatient("P1");
    makeFile(file("P1_2.kv2"), readWholeFile(file("P1_2.kv2")).left(200));
    CKestoAutoSettings settings(DeviceType::Auto2700);
    EXPECT_FALSE(document.GetLastDownloadSettings(settings));
    ASSERT_EQ(notifier->errors().size(), 1U);
    EXPECT_TRUE(notifier->errors()[0].GetMsg().contains("P1_2.kv2"));
}
