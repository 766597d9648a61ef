#pragma once

#include "common/foundation/device_type.h"
#include "gearbase/data/file_mover.h"
#include "gearbase/data/recorder_set.h"
#include "gearbase/main_pane.h"

#include <QString>

#include <memory>
#include <stop_token>
#include <vector>

class CKestoBaseData;
class CPPCData;
class CRAMFileLoader;

/// Imports what a device wrote to its memory card, in stages called by main window and analysis view: check
/// the dump, load it, copy dump and recordings into an archive, file the recordings with the patient, erase
/// the card. One object for the whole process, used by one thread at a time.
class SDFileMgr : public COxyBase
{
public:
    /// Ends the name of the folder with a patient's recordings.
    static constexpr QLatin1StringView OxyDataDirExt{"_SDCard Data"};

    static SDFileMgr &GetSDFileMgr();
    ~SDFileMgr() override;

    /// Forgets the import before and checks the dump; its device type is known then.
    bool LoadRamFile(const QString &path);
    bool LoadData(CKestoBaseData &data, const std::stop_token &stop);
    /// The archive that an earlier import could not file keeps its files under another name.
    bool ArchiveFiles(const std::stop_token &stop, CardReading reading);
    /// Moves the archived recordings into the patient's folder and lists them in the data set.
    bool SetDataToPatient(const QString &patientRoot, const QString &patientId, CPPCData &data);
    /// Clears the archive; nothing can be erased from the card after it.
    bool RollbackCopiedFiles();
    /// Erases from the card exactly what this import has archived and filed.
    bool EraseSourceFiles();

    DEVICE_TYPE_HARDWARE GetDevice() const { return m_device; }
    const QString &GetRamSrcPath() const { return m_dumpFolder; }  ///< folder of the dump
    const QString &GetBaseSrcPath() const { return m_baseFolder; } ///< the folder above it
    const QString &GetDestArchDir();                               ///< holds one archive for each device

private:
    SDFileMgr();
    void Clear() override;
    bool FetchAndCopySets(const QString &archive, const std::stop_token &stop);

    std::unique_ptr<CRAMFileLoader> m_loader; ///< between LoadRamFile() and LoadData()
    QString m_dumpPath, m_dumpFolder, m_baseFolder, m_title;
    QString m_archiveRoot;
    QString m_serialNumber;
    std::vector<COxySet> m_sets;     ///< archived, in the order found
    std::vector<QString> m_erasable; ///< folders on the card whose recordings were archived without an error
    bool m_archived = false, m_filed = false;
    DEVICE_TYPE_HARDWARE m_device = DEVICE_TYPE_HARDWARE::None;
};
