#pragma once

#include "common/foundation/files/shared_names.h"
#include "common/foundation/therapy/device_type.h"
#include "common/foundation/threads/progress.h"
#include "gearbase/data/card/file_mover.h"
#include "gearbase/data/card/recorder_set.h"
#include "gearbase/main_pane.h"

#include <QString>

#include <functional>
#include <memory>
#include <stop_token>
#include <vector>

class CKestoBaseData;
class CRAMFileLoader;

/// Imports what a device wrote to its memory card, in stages called by main window and analysis view: check
/// the dump, load it, copy dump and recordings into an archive, file the recordings with the patient, erase
/// the card. One object for the whole process, used by one thread at a time.
class SDFileMgr : public COxyBase
{
public:
    /// Ends the name of the folder with a patient's recordings.
    static constexpr QLatin1StringView OxyDataDirExt = g_RecordingsFolderSuffix;

    static SDFileMgr &GetSDFileMgr();
    ~SDFileMgr() override;

    /// Forgets the import before and checks the dump; its device type is known then.
    bool LoadRamFile(const QString &path);
    bool LoadData(CKestoBaseData &data, const std::stop_token &stop);
    /// What an earlier import of the device could not file stays in the archive under another name.
    bool ArchiveFiles(const std::stop_token &stop, CardReading reading);
    const std::vector<COxySet> &recordings() const { return m_sets; } ///< in the archive
    /// These are neither filed nor erased. The dump stays, too: nobody could import them later without it.
    void leaveOnCard(const std::function<bool(const COxySet &)> &isLeft);
    /// Moves the archived recordings into the patient's folder and lists them in the data set. One that has
    /// the start of another recording of the patient gets a record and stays on the card; that is no failure.
    /// False when one could not be moved or the user stopped: the others stay in the archive. `progress` is
    /// told before each of them, and can end the work there.
    bool SetDataToPatient(const QString &patientRoot, const QString &patientId, CKestoBaseData &data,
                          const Progress &progress = {});
    /// Clears the archive of this import; nothing can be erased from the card after it.
    bool RollbackCopiedFiles();
    /// Erases from the card exactly what this import has archived and filed; not before the data are on disk.
    bool EraseSourceFiles();
    bool isBackupRead() const; ///< in place of the dump, which is newer
    bool hasSomethingToErase() const { return !m_erasable.empty(); }

    DEVICE_TYPE_HARDWARE GetDevice() const { return m_device; }
    const QString &GetRamSrcPath() const { return m_dumpFolder; }  ///< folder of the dump
    const QString &GetBaseSrcPath() const { return m_baseFolder; } ///< the folder above it
    const QString &GetDestArchDir();                               ///< holds one archive for each device

private:
    SDFileMgr();
    void Clear() override;
    bool makeArchive();
    bool archiveDump(QLatin1StringView extension, const std::stop_token &stop);
    bool FetchAndCopySets(const std::stop_token &stop, CardReading reading);
    bool fetchSet(const QString &folderName, const std::stop_token &stop);
    void keepOnCard(const COxySet &set);
    bool putOnDisk(const QString &patient, const QString &recordings);
    bool isSameCard() const;

    std::unique_ptr<CRAMFileLoader> m_loader; ///< between LoadRamFile() and LoadData()
    QByteArray m_dump;                        ///< as it was read
    QString m_dumpPath, m_dumpFolder, m_baseFolder, m_title;
    QString m_archiveRoot;
    QString m_serialNumber;
    QString m_archive;               ///< of this import; empty until it has been made
    std::vector<COxySet> m_sets;     ///< archived, in the order found
    std::vector<QString> m_erasable; ///< files on the card that have been archived whole
    bool m_archived = false, m_filed = false;
    DEVICE_TYPE_HARDWARE m_device = DEVICE_TYPE_HARDWARE::None;
};
