#include "plugin/live/service/motor_readings.h"

#include "common/controls/style/look.h"
#include "common/foundation/texts/texts.h"
#include "plugin/device/protocol/device_protocol.h"

#include <QGridLayout>
#include <QLabel>
#include <QPainter>

/// Two pixels for each value; at the right edge it begins again at the left, over the oldest ones.
class MotorTrace : public QWidget
{
public:
    explicit MotorTrace(Txt caption) : m_caption(caption) { setMinimumSize(220, 84); }

    /// `share` of the full height.
    void add(double share)
    {
        m_next = stride * static_cast<int>(m_next) < width() ? m_next : 0;
        m_shares.resize(std::max(m_shares.size(), m_next + 1));
        m_shares[m_next++] = share;
        update();
    }
    void clear()
    {
        m_shares.clear();
        m_next = 0;
        update();
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        painter.fillRect(rect(), Qt::white);
        painter.setPen(look::border);
        painter.drawRect(rect().adjusted(0, 0, -1, -1));
        const auto point = [this](std::size_t i) {
            return QPointF(stride * static_cast<double>(i),
                           std::clamp(height() * (1 - m_shares[i]), 2.0, height() - 2.0));
        };
        painter.fillRect(stride * static_cast<int>(m_next), 1, stride, height() - 2, Qt::yellow);
        painter.setPen(look::accent);
        painter.drawText(rect().adjusted(look::gap, 2, 0, 0), text(m_caption));
        painter.setRenderHint(QPainter::Antialiasing);
        for (std::size_t i = 1; i < m_shares.size(); ++i)
            if (i != m_next)
                painter.drawLine(point(i - 1), point(i));
    }

private:
    static constexpr int stride = 2;

    const Txt m_caption;
    std::vector<double> m_shares;
    std::size_t m_next = 0;
};

MotorReadings::MotorReadings(bool isBilevel, QWidget *parent)
    : QGroupBox(text(Txt::BlowerMeasures), parent), m_isBilevel(isBilevel),
      m_pressure(new MotorTrace(Txt::MeasuredPressure)), m_current(new MotorTrace(Txt::MeasuredCurrent))
{
    constexpr int rows = 5;
    auto *grid = new QGridLayout(this);
    grid->setHorizontalSpacing(look::margin);
    grid->setVerticalSpacing(2);
    for (int i = 0; const Txt label :
                    {Txt::MeasuredPressure, Txt::MeasuredVoltage, Txt::MeasuredCurrent, Txt::MeasuredSpeed,
                     Txt::MeasuredFlow, Txt::MeasuredMotorHeat, Txt::MeasuredHumidifierHeat,
                     Txt::MeasuredHumidifierCurrent, Txt::MeasuredTubeCurrent}) {
        QLabel *value = m_values[i] = new QLabel("--");
        value->setObjectName("reading" + QString::number(i));
        value->setFont(look::font(10, true));
        value->setAlignment(Qt::AlignRight);
        value->setMinimumWidth(44);
        grid->addWidget(new QLabel(text(label)), i % rows, 2 * (i / rows));
        grid->addWidget(value, i % rows, 2 * (i / rows) + 1);
        ++i;
    }
    for (int column = 4; MotorTrace * trace : {m_pressure, m_current}) {
        grid->addWidget(trace, 0, column, rows, 1);
        grid->setColumnStretch(column++, 1);
    }
}

void MotorReadings::add(const DEVICE_VAR &readings)
{
    const double pressure = readings.pressure / (m_isBilevel ? 5.0 : 10.0);
    const auto fixed = [](double value, int decimals) { return QString::number(value, 'f', decimals); };
    const QString texts[] = {fixed(pressure, 1),
                             fixed(readings.voltage / 10.0 + (m_isBilevel ? 5 : 0), 1),
                             fixed(readings.current / 100.0, 2),
                             QString::number(readings.speed).rightJustified(4, '0'),
                             fixed((readings.linearFlow - 300) / 100.0, 2),
                             QString::number(readings.motorTemperature),
                             QString::number(readings.humidifierTemperature),
                             fixed(readings.humidifierCurrent / 100.0, 2),
                             fixed(readings.heatedTubeCurrent / 100.0, 2)};
    for (std::size_t i = 0; i < m_values.size(); ++i)
        m_values[i]->setText(texts[i]);
    m_pressure->add(17 * pressure / 512);
    m_current->add(4.0 * readings.current / 1024);
}

void MotorReadings::clearTraces()
{
    m_pressure->clear();
    m_current->clear();
}
