#pragma once

#include "common/foundation/texts/texts.h"
#include "common/foundation/therapy/device_type.h"
#include "common/foundation/threads/progress.h"

#include <QDateTime>
#include <QString>

#include <functional>
#include <map>
#include <memory>
#include <vector>

class CDeviceSDcard;
class CKestoBaseData;
class CKestoBaseSettings;
class CPPCSettings;
class CSLDataObservance;
class CSLDataPatient;

/// One download of the current patient, read from its data file.
struct StoredDownload {
    QString fileName; ///< the label of its entry in the patient's record, too
    std::shared_ptr<CKestoBaseData> data;
};

/// How reading a patient's downloads has ended.
enum class ReadingResult {
    Read,
    Stopped,          ///< by the user, or there is no patient: everything is as before
    PatientGone,      ///< or somebody else has his identifier
    FolderUnreadable, ///< nobody knows what he has
    NotSaved          ///< they are read, but his record does not list them
};

/// Whether a data file is damaged, and its copy is not.
bool canRestoreDownload(const QString &damaged, const QString &copy);

/// What the program's windows have in hand: the current patient with his downloads, the data set that is
/// being looked at, and the settings and memory card prepared for him. Shared objects stay valid for whoever
/// still shows them after they have been replaced here. Used on the user-interface thread.
class CKVOMainDoc
{
public:
    /// Asks for the folder of all patients whenever it needs it.
    explicit CKVOMainDoc(std::function<QString()> patientRoot);
    ~CKVOMainDoc();

    QString patientRoot() const { return m_patientRoot(); }

    // Patient
    const std::shared_ptr<CSLDataPatient> &patient() const { return m_patient; } ///< null: none is chosen
    QString patientId() const;                                                   ///< empty: none is chosen
    /// Somebody has deleted him or given him another identifier since he was chosen; his can be another
    /// person's by now.
    bool hasPatientGone() const;
    /// Makes him the current patient, also when his file is missing or could not be read; of the latter the
    /// user is told.
    void LoadPatient(const QString &puid);
    /// Makes the patient of a loaded record the current one. Settings and memory card of the one before are
    /// dropped.
    void setPatient(std::shared_ptr<CSLDataPatient> patient);
    /// No patient, and nothing of his.
    void clearPatient();

    // Downloads
    /// Reads the data files that are new or have changed, lists the patient's downloads after them, here and
    /// in his record, which is brought up to date, and saved if that changes it. Files that cannot be read
    /// are left out, and the user is told of each once, until it changes, and once of each further record in
    /// the folder. Of the results he is told only that the folder is unreadable. Whoever has gone or cannot
    /// be read has no downloads.
    ReadingResult ReloadDownloads(const Progress &progress = {});
    /// In the order of their file names, so by download time; call ReloadDownloads() first.
    const std::vector<StoredDownload> &downloads() const { return m_downloads; }
    /// Reads the data files that are new or have changed. Writes nothing and tells nothing.
    ReadingResult readFiles(const Progress &progress);
    /// Every data file that ReloadDownloads() or readFiles() could read, also those without sessions, which
    /// downloads() lacks; in the same order.
    std::vector<StoredDownload> readings() const;
    /// Spares reading what another document has read of the same patient.
    void takeFilesFrom(const CKVOMainDoc &other);
    /// By label; null when its file is gone or could not be read.
    std::shared_ptr<CKestoBaseData> FindDownload(const QString &fileName) const;
    /// The last of the readings of that device, whatever the names of the files say. Null without one.
    std::shared_ptr<CKestoBaseData> latestReading(DeviceType type, const QString &serialNumber) const;
    /// One data set of readings of one device, which are given in the order of their files. Null when the
    /// user stopped.
    static std::shared_ptr<CKestoBaseData> join(const std::vector<std::shared_ptr<CKestoBaseData>> &readings,
                                                const Progress &progress);
    /// Everything that was read of that device. Null when the user stopped, and when a file cannot be read
    /// for the moment, which he is told; those that are damaged are left out.
    std::shared_ptr<CKestoBaseData> joinReadings(const CKestoBaseData &ofDevice, const Progress &progress);
    /// The last file that cannot be read, when its name is later than that of every readable one of that
    /// device: it may hold a newer prescription. Else empty.
    QString unreadableBehind(DeviceType type, const QString &serialNumber) const;
    /// The settings that the latest reading of the patient's current device tells; false, with the target
    /// unchanged, without one, when a later file cannot be read and when the user stopped.
    bool GetLastDownloadSettings(CPPCSettings &target, const Progress &progress = {});

    // The selected download: a row of the treatment history, and the file that the analysis opens
    const QString &dataFileName() const { return m_dataFileName; }
    void SetDataFileName(const QString &name) { m_dataFileName = name; }
    QString dataFilePath() const; ///< empty without a patient or a selected download

    // The data set in hand: a new download, an opened one or a merged period
    const std::shared_ptr<CKestoBaseData> &currentData() const { return m_currentData; }
    /// Null changes nothing. The list of downloads stays.
    void SetCurrentData(std::shared_ptr<CKestoBaseData> data);
    /// An empty one; null for a type that this program does not know.
    static std::shared_ptr<CKestoBaseData> CreateDeviceData(DeviceType type);
    /// What a patient's record keeps of a download, without its label.
    static CSLDataObservance FillCompliance(CKestoBaseData &data);

    // What is prepared for a memory card
    const std::shared_ptr<CKestoBaseSettings> &settings() const { return m_settings; }
    const std::shared_ptr<CDeviceSDcard> &cardSettings() const { return m_cardSettings; }
    void setCardObjects(std::shared_ptr<CKestoBaseSettings> settings, std::shared_ptr<CDeviceSDcard> card);

private:
    /// A data file as it was when it was read; without data when it could not be, or when it is that of a
    /// device type which this program does not serve.
    struct ReadFile {
        qint64 size;
        QDateTime changed;
        std::shared_ptr<CKestoBaseData> data;
        Txt problem{}; ///< why it should have been read and was not
    };
    const ReadFile &readFile(const QString &fileName);
    std::vector<std::shared_ptr<CKestoBaseData>> readingsOf(DeviceType type,
                                                            const QString &serialNumber) const;
    void tellProblems();

    std::function<QString()> m_patientRoot;
    std::shared_ptr<CSLDataPatient> m_patient;
    std::map<QString, ReadFile> m_files;         ///< by file name
    std::vector<QString> m_records;              ///< the names of all patient files in his folder
    std::map<QString, QDateTime> m_toldProblems; ///< paths and dates of files that the user knows of
    std::vector<StoredDownload> m_downloads;
    QString m_dataFileName;
    std::shared_ptr<CKestoBaseData> m_currentData;
    std::shared_ptr<CKestoBaseSettings> m_settings;
    std::shared_ptr<CDeviceSDcard> m_cardSettings;
};
