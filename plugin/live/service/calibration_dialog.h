#pragma once

#include "plugin/live/service/ticking_dialog.h"

#include <array>

class NumberBox;
class QBoxLayout;
class QFormLayout;

/// Gains and offsets of a device's two sensors, beside what they measure. A number goes to the device as soon
/// as it is finished; Exit can put back those that it held before.
class CDlgCalibration : public TickingDialog
{
    Q_OBJECT
public:
    /// Gain and offset of the pressure sensor, then of the flow sensor.
    using Values = std::array<int, 4>;

    explicit CDlgCalibration(QWidget *parent = nullptr);

protected:
    void readAtOpening() override;
    void tick() override;
    bool takeBack() override;
    std::optional<Txt> untoldFailure() const override { return m_editFailure; }
    void keyPressEvent(QKeyEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    QFormLayout *addSensor(QBoxLayout &row, Txt title, std::size_t firstValue);
    Values shownValues() const;
    void showHeld(const Values &values);
    void showReadings(const std::optional<DEVICE_VAR> &readings);
    bool refusesShownValues();
    void write(const Values &values);
    void calibrateOffsets();

    std::array<NumberBox *, 4> m_fields{};
    QFormLayout *m_pressureForm;
    QLineEdit *m_maskPressure, *m_flow, *m_flowAMinute;
    Values m_atOpening{};
    std::optional<Values> m_held;     ///< by the device; unknown after a write that failed
    std::optional<Txt> m_editFailure; ///< still to be told
    bool m_isEdited = false;
};

void OnCalibration(CommandContext &context);
