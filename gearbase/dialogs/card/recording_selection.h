#pragma once

#include "common/controls/dialogs/dialog_base.h"

#include <functional>
#include <memory>

class CMyCListCtrl;
class QLineEdit;
class QPushButton;
class QTreeWidgetItem;

/// Where the selection of recordings gets its rows from.
class CGridSourceEngine
{
public:
    /// The columns of a row. The path is that of the recording's file.
    enum Column {
        SerialNumber,
        MachineType,
        FileName,
        FileDate,
        RecordingCount,
        PatientId,
        PatientName,
        Path
    };
    enum class Parameter { Folder, UnknownText };

    virtual ~CGridSourceEngine() = default;

    /// False, with the text unchanged, for a cell that does not exist.
    virtual bool GetCellText(int column, int row, QString &out) const = 0;
    virtual void SetParameter(const QString &value, Parameter parameter) = 0;
    /// Forgets the folder and every row.
    virtual void Clear() = 0;
    /// Adds the rows of the folder; false without any. Asks between folders whether to go on.
    virtual bool Scan(const std::function<bool()> &mayGoOn) = 0;
    virtual int GetRowCount() const = 0;
};

/// Lets the user choose a recording on a memory card or in another folder, and how much of it to import. The
/// folder is kept in the profile.
class CDlgOxyFileSelect : public CQDVDialog
{
    Q_OBJECT
public:
    enum class Choice { None, ComplianceOnly, ComplianceAndCurves };

    explicit CDlgOxyFileSelect(std::unique_ptr<CGridSourceEngine> engine, QWidget *parent = nullptr);
    ~CDlgOxyFileSelect() override;

    /// None after Cancel.
    Choice choice() const { return m_choice; }
    /// Empty when no recording was ticked.
    const QString &GetPathName() const { return m_path; }

protected:
    void showEvent(QShowEvent *event) override;

private:
    QWidget *buildFolder();
    QWidget *buildButtons();
    bool Update_Data();
    bool scan();
    void DisplayData();
    void changeFolder();
    void tick(QTreeWidgetItem *item);
    void import(Choice choice);
    void updateButtons();

    std::unique_ptr<CGridSourceEngine> m_engine;
    QString m_folder, m_path;
    Choice m_choice = Choice::None;
    int m_tickedRow = -1;
    bool m_wasShown = false;

    QLineEdit *m_folderField;
    CMyCListCtrl *m_list;
    QPushButton *m_withoutCurves, *m_withCurves;
};
