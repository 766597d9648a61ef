#pragma once

#include "common/foundation/patient/analysis_thresholds.h"
#include "common/foundation/patient/download_summary.h"
#include "common/foundation/patient/insurance.h"
#include "common/foundation/patient/patient_analysis.h"
#include "common/foundation/patient/patient_companion.h"
#include "common/foundation/patient/patient_info.h"
#include "common/foundation/patient/physician.h"
#include "common/foundation/patient/same_person.h"

#include <QString>

#include <array>
#include <vector>

class CPDFDocument;

/// What a patient's record says of his device.
struct CurrentDevice {
    DeviceType type = DeviceType::None; ///< none: he has given it back, or never had one
    QString serialNumber;
    CMyOleDateTime since; ///< when that was set: of two records, the later one is right
};

/// One patient: identity, device, downloads, physicians, notes and thresholds, and the files that hold them.
/// The patient's folder is <root>/<identifier>_KV.
class CSLDataPatient
{
public:
    CSLDataPatient(const QString &identifier, const QString &patientRoot);

    const QString &GetPUID() const { return m_puid; }
    void SetPUID(const QString &identifier) { m_puid = identifier; }
    const QString &patientRoot() const { return m_root; }
    QString folder() const;      ///< without a separator at its end
    QString patientFile() const; ///< the ".kv1" file
    KnownPerson person() const;  ///< with the folder in which he was found, or which was made for him

    /// 0 or -1. A file that is missing is no error to speak of; one that is damaged is told unless `silent`,
    /// and so is a damaged or locked companion, without which the record is loaded all the same.
    /// Save() never replaces what Load() has not seen: it refuses after a damaged patient file until this is
    /// set aside, after a locked companion, and when a missing patient file has come back.
    int Load(bool silent = false);
    /// 0 or -1; makes the folder, but not again when that of a patient on disk has gone. `showError` tells
    /// the user what failed. For a new patient: one who is on disk is changed by changePatient().
    int Save(bool showError);
    /// Save() for a caller who tells of a failure himself: it throws FileError.
    void store();
    /// Reads the companion of the archive's file as well, but does not write it: that is for store().
    void Serialize(Archive &archive);
    /// Load() has found nobody: who is there later is another.
    bool isMissing() const { return m_missing; }
    /// For a new patient, in place of Load(): store() then replaces nobody who is there all the same.
    void expectNobody() { m_missing = true; }
    /// The file was there but could not be read.
    bool isUnreadable() const { return m_unreadable; }
    /// The record was loaded without what its companion held.
    bool hadDamagedCompanion() const { return m_companion == XMLPatientFile::Found::Damaged; }
    /// Everything that his files hold has been read.
    bool isWhole() const
    {
        return m_wasOnDisk && m_companion != XMLPatientFile::Found::Damaged &&
               m_companion != XMLPatientFile::Found::Locked;
    }
    /// Keeps the damaged patient file under another name, so that the record can be saved again.
    bool setAsideDamagedFile();
    /// Renames the folder; false, and nothing changed, when that is impossible, as it is while another
    /// deleted patient has the identifier. The program deletes by `deletePatientFolder`
    /// (app/patients/registry/patient_renaming.h).
    bool MarkAsDeleted();
    /// Empty when there is no photo.
    QString GetPatientPhotoFileName() const;

    int SetCurrentDevice(DeviceType type, const QString &serialNumber, bool save);
    int GetCurrentDevice(DeviceType &type, QString &serialNumber) const;
    CurrentDevice device() const;
    /// Takes over what was known before, with its date; SetCurrentDevice() is for news.
    void setDevice(const CurrentDevice &device);

    const std::vector<CSLDataObservance> &downloads() const { return m_downloads; }
    std::vector<CSLDataObservance> &downloads() { return m_downloads; }
    void AddDownload(const CSLDataObservance &download) { m_downloads.push_back(download); }
    /// False when an equal download is stored, whose label is then given out. One without oximetry data
    /// does not count as equal to a candidate that has them. The program files by a stricter rule:
    /// `findEqualDownload` (app/patients/filing/download_filing.cpp).
    bool CheckIfNewCompliance(const CSLDataObservance &candidate, QString &label) const;
    int FindDownload(const CSLDataObservance &candidate) const;

    CSLDataPatientInfo info;
    CSLDataPatientParam param;
    std::array<CSLDataPhysician, 3> physicians;
    CSLDataInsuranceInfo insurance;

    const QString &GetFreeNotes() const { return info.freeNotes; }
    void SetFreeNotes(const QString &text) { info.freeNotes = text; }
    const QString &GetTechNotes() const { return info.techNotes; }
    void SetTechNotes(const QString &text) { info.techNotes = text; }
    void AddTechNotes(const QString &text);
    const QString &GetOxyNotes() const { return info.oxyNotes; }
    void SetOxyNotes(const QString &text) { info.oxyNotes = text; }

    /// A text without a matching physician is left as it is.
    void Get_Physician_Pratician(QString &physician, QString &practitioner) const;

    const AnalyzeParameters &GetAP() const { return m_thresholds; }
    AnalyzeParameters &GetAP() { return m_thresholds; }
    void SetAP(const AnalyzeParameters &thresholds) { m_thresholds = thresholds; }
    void SetupAPFromIniFile() { m_thresholds.SetupFromAppIni(); }

    /// Draw the patient sheet and the notes at `y` and move it below them.
    void ExportPDF(CPDFDocument &document, const QString &font, double &y) const;
    void ExportPDFNotes(CPDFDocument &document, const QString &font, double &y) const;

private:
    void serialize(Archive &archive, XMLPatientFile *companion);
    /// Whether anything could be read from the companion of the patient file.
    bool readCompanion(XMLPatientFile &companion, const QString &patientFile);
    /// The identifier that names the patient's files: a deleted patient's keep theirs.
    QString fileIdentifier() const;

    QString m_puid;
    QString m_root;
    std::int32_t m_deviceSet = -1; ///< 1 set, 0 none, -1 never set
    CMyOleDateTime m_deviceDate;
    DeviceType m_deviceType = DeviceType::None;
    QString m_deviceSerialNumber;
    std::vector<CSLDataObservance> m_downloads;
    AnalyzeParameters m_thresholds;
    bool m_unreadable = false, m_missing = false;
    bool m_wasOnDisk = false;   ///< so a folder that is missing has been deleted or renamed since
    std::uint64_t m_folder = 0; ///< its inode
    XMLPatientFile::Found m_companion = XMLPatientFile::Found::Nothing;
};
