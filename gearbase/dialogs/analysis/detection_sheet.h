#pragma once

#include "common/foundation/therapy/detection_parameters.h"
#include "gearbase/dialogs/fields/values_page.h"

/// Edits which events are detected in a recording, and by what thresholds. It stores nothing: read the
/// parameters when it was accepted.
class AlgoSelection : public CQDVPropSheet
{
    Q_OBJECT
public:
    explicit AlgoSelection(const AlgoAdvParameters &parameters, QWidget *parent = nullptr);

    const AlgoAdvParameters &getAlgoParam() const { return m_parameters; }

private:
    AlgoAdvParameters m_parameters;
};

// Two more pages, which that sheet does not show. The parameters must outlive them.

/// The sensitivities of the breath detectors.
class AlgoAdvParam : public ValuesPage
{
public:
    explicit AlgoAdvParam(AlgoAdvParameters &parameters);
};

/// The link between an event and the desaturation that follows it.
class AlgoLinkEvent : public ValuesPage
{
public:
    explicit AlgoLinkEvent(AlgoAdvParameters &parameters);
};
