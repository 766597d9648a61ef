#pragma once

#include "plugin/settings/pages/pressure_page.h"

/// The Parameters page of the bilevel family: pressures and ramp, the bilevel parameters with the hint that
/// the rise does not fit into the inspiration, and Presso Start.
class CKestoDLGPairoParameters : public PressurePage
{
    Q_OBJECT
public:
    explicit CKestoDLGPairoParameters(SettingsEdit &edit, QWidget *parent = nullptr);

private:
    QWidget *bilevelParameters();
    void addBackup(QBoxLayout &rows);
    QWidget *slopeHint();
};
