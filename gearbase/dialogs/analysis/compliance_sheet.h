#pragma once

#include "common/controls/dialogs/dialog_base.h"
#include "common/foundation/patient/analysis_thresholds.h"

/// Edits the thresholds of the compliance and oximetry analysis. It stores nothing: read them when it was
/// accepted.
class CSetComplianceValuesPSh : public CQDVPropSheet
{
    Q_OBJECT
public:
    struct Options {
        bool spO2Page = true;
        bool centralEvents = true;
        bool cpapOnly = true; ///< false for a bilevel device: what only a CPAP has is disabled
    };

    CSetComplianceValuesPSh(const AnalyzeParameters &parameters, Options options, QWidget *parent = nullptr);

    const AnalyzeParameters &GetAP() const { return m_parameters; }

protected:
    bool takeBack() override;

private:
    AnalyzeParameters m_parameters;
    OxyAnalyzeParameters m_oximetry;
};
