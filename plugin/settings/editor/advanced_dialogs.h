#pragma once

#include "common/controls/dialogs/dialog_base.h"
#include "plugin/settings/rules/advanced_edit.h"

#include <vector>

class QCheckBox;
class ValueBar;

/// The technician's dialog for the parameters of the algorithm; the rows follow the family of `edited`.
class CDlgAdvancedSettings : public CQDVDialog
{
    Q_OBJECT
public:
    CDlgAdvancedSettings(const CKestoAutoSettings &edited, const CKestoAutoSettings &defaults,
                         QWidget *parent = nullptr);

    CKestoAutoSettings GetNewSettings() const { return m_edit.result(); }

private:
    QWidget *buildDetectors();
    QWidget *buildColumn(std::span<const AdvancedRow> rows);
    ValueBar *buildBar(const AdvancedRow &row);
    void showRecord();

    AdvancedEdit m_edit;
    AdvancedEdit m_taken; ///< as it was when a thumb was taken
    std::vector<std::pair<AdvancedEdit::Detector, QCheckBox *>> m_detectors;
    std::vector<std::pair<const AdvancedRow *, ValueBar *>> m_bars;
};

using CDlgPairoAdvancedSettings = CDlgAdvancedSettings;
