#pragma once

#include "common/foundation/therapy/device_type.h"
#include "common/foundation/values/date_time.h"
#include "gearbase/dialogs/card/recording_selection.h"

#include <vector>

/// One image of its memory that a device wrote to its card, and whose device it is.
struct COxyFileSelectGridSourceLine {
    QString m_BaseName;
    QString m_Extension; ///< as it stands in the file's name
    CMyOleDateTime m_LastWriteTime;
    int m_HDSetCount = 0; ///< high-resolution recordings of the same device beside the file
    QString m_SerialNumber;
    DeviceType m_DeviceType = DeviceType::None;
    QString m_PatientID, m_PatientName;
    QString m_Folder;

    QString GetFileName() const { return m_BaseName + '.' + m_Extension; }
};

/// Finds the memory images on a card or in a folder: files ".RAM", and ".BKP" where the one beside it is
/// missing or damaged. Below the folder it looks only where devices write.
class COxyFileSelectGridSourceEngine : public CGridSourceEngine
{
public:
    explicit COxyFileSelectGridSourceEngine(const QString &patientRoot) : m_PatientRoot(patientRoot) {}

    bool GetCellText(int column, int row, QString &out) const override;
    void SetParameter(const QString &value, Parameter parameter) override;
    void Clear() override;
    bool Scan(const std::function<bool()> &mayGoOn) override;
    int GetRowCount() const override { return static_cast<int>(m_Lines.size()); }

private:
    std::vector<COxyFileSelectGridSourceLine> m_Lines;
    QString m_SourceFolder, m_PatientRoot, m_PlaceholderText;
};
