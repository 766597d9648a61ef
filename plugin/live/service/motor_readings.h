#pragma once

#include <QGroupBox>

#include <array>

class MotorTrace;
class QLabel;
struct DEVICE_VAR;

/// What a device measures at its blower, as numbers; pressure and current also as running traces.
class MotorReadings : public QGroupBox
{
public:
    explicit MotorReadings(bool isBilevel, QWidget *parent = nullptr);

    void add(const DEVICE_VAR &readings);
    void clearTraces();

private:
    const bool m_isBilevel;
    std::array<QLabel *, 9> m_values{};
    MotorTrace *m_pressure, *m_current;
};
