#pragma once

#include "common/controls/dialogs/dialog_base.h"
#include "common/pdf_report/document/pdf_options.h"

class NumberBox;
class QCheckBox;

/// Edits the options of printed documents, and saves them on OK.
class CDlgPDFOptions : public CQDVDialog
{
    Q_OBJECT
public:
    explicit CDlgPDFOptions(QWidget *parent = nullptr);

protected:
    bool takeBack() override;

private:
    CPDFOptions m_options;
    QCheckBox *m_fillsPages, *m_landscape, *m_onlyWaveforms, *m_greyCalendar;
    NumberBox *m_flowMinutes, *m_waveformHours;
    QLineEdit *m_password;
};
