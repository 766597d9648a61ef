#pragma once

#include "plugin/settings/pages/settings_page.h"

/// The page with the device's pressure unit, the brightness of its display and what the patient may change.
class CKestoDLGGeneral : public CKestoDLGBase
{
    Q_OBJECT
public:
    explicit CKestoDLGGeneral(SettingsEdit &edit, QWidget *parent = nullptr);

private:
    QWidget *unit();
    QWidget *brightness();
    QWidget *patientLock();
};
