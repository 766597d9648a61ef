#pragma once

#include "plugin/live/service/motor_fields.h"
#include "plugin/live/service/set_point_programme.h"
#include "plugin/live/service/ticking_dialog.h"

class CDlgSpeedProg;
class MotorReadings;
class NumberField;
class QComboBox;
class QLabel;
class QRadioButton;
class ValueBar;

/// Tunes a device's blower: its parameters, and set points by hand or by a programme. A set point overwrites
/// the prescribed pressure, and Cancel leaves the blower as it is.
class CKestoAutoDlgMotorParam : public TickingDialog
{
    Q_OBJECT
public:
    CKestoAutoDlgMotorParam(const CKestoAutoSettings &current, const CKestoAutoSettings &defaults,
                            QWidget *parent = nullptr);

    /// When the program ends over a test, the device stays as that has left it. At the next start the user is
    /// told how it was before.
    void oweTest() const;

protected:
    void readAtOpening() override;
    void tick() override;
    /// Stops the blower and writes the parameters.
    bool takeBack() override;

private:
    enum Mode { Standard, Dynamic, Programmed };

    QLayout *buildFields();
    QWidget *buildSetPoint();
    QLayout *buildButtons();
    QPushButton *makeButton(Txt caption, const char *name, const std::function<void()> &work);

    // Parameters
    _PARAM_MOTEUR typedParameters() const;
    void showParameters(const _PARAM_MOTEUR &motor);
    void markChanges();
    void read();
    bool write();
    void showDefaults();

    // Set points
    int step() const;
    void setUpRange();
    void showSetPoint(int setPoint);
    void moveSetPoint(int setPoint);
    /// None, after the user has been told, when it must not reach the device.
    std::optional<int> checkedPressure(std::optional<int> setPoint);
    void sendSetPoint();
    void switchBlower(bool on);
    void chooseMode(int mode);
    void endProgramme();

    const CKestoAutoSettings m_atOpening;
    CKestoAutoSettings m_settings; ///< the configuration that carries the set point
    const CKestoAutoSettings m_defaults;
    _PARAM_MOTEUR m_loaded; ///< what the fields are compared with
    int m_deviceSetPointType = 0;
    SetPointRange m_range;
    int m_position = 0;
    SetPointProgramme m_programme;
    bool m_isMoved = false; ///< a dynamic set point waits for the next tick

    std::vector<NumberField *> m_fields;
    QRadioButton *m_speedKind, *m_pressureKind;
    QLabel *m_caption, *m_lowest;
    ValueBar *m_bar;
    QLineEdit *m_setPoint;
    QComboBox *m_mode;
    QPushButton *m_send;
    MotorReadings *m_readings;
    CDlgSpeedProg *m_programmeDialog = nullptr;
};

/// A device error while the dialog polls ends the connection.
void OnMotorParameters(CommandContext &context);
