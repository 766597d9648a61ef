#pragma once

#include "common/controls/dialogs/dialog_base.h"
#include "common/foundation/therapy/device_type.h"

#include <cstdint>

class ChoiceBox;
class QComboBox;
enum class CPAP_PRESSURE_UNIT : std::int32_t;

// Small dialogs that each edit one value. They store nothing: read the value when the dialog was accepted.

/// Units of height and weight.
class CSetSizeAndWeightUnitsDlg : public CQDVDialog
{
    Q_OBJECT
public:
    explicit CSetSizeAndWeightUnitsDlg(bool standard, QWidget *parent = nullptr);

    /// cm and kg; otherwise inches and pounds.
    bool IsStdUnits() const;

private:
    ChoiceBox *m_units;
};

/// The unit in which pressures are shown.
class CSetPressureUnitsDlg : public CQDVDialog
{
    Q_OBJECT
public:
    explicit CSetPressureUnitsDlg(CPAP_PRESSURE_UNIT unit, QWidget *parent = nullptr);

    CPAP_PRESSURE_UNIT GetUnits() const;

private:
    ChoiceBox *m_units;
};

/// The patient reference that a maintenance card gives to a device.
class CSetReferenceDlg : public CQDVDialog
{
    Q_OBJECT
public:
    explicit CSetReferenceDlg(const QString &reference, QWidget *parent = nullptr);

    QString GetReference() const;

protected:
    bool takeBack() override;

private:
    QLineEdit *m_reference;
};

/// The shift of a device's clock in quarters of an hour, -48 to 48. None at all cannot be chosen: 0 opens as
/// twelve hours.
class CSetTimeShiftDlg : public CQDVDialog
{
    Q_OBJECT
public:
    explicit CSetTimeShiftDlg(std::int8_t shift, QWidget *parent = nullptr);

    std::int8_t GetTimeShift() const;

private:
    QComboBox *m_sign, *m_amount;
};

/// The type of device that a maintenance card is for.
class CTargetDlg : public CQDVDialog
{
    Q_OBJECT
public:
    /// Without a type that can be chosen, OK waits for the user.
    explicit CTargetDlg(DeviceType preset = DeviceType::None, QWidget *parent = nullptr);

    DeviceType GetDeviceType() const;

protected:
    /// A double click on a type also confirms.
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    ChoiceBox *m_types;
};
