#include "plugin/live/service/set_point_programme.h"

#include <QStringList>

using namespace std::chrono_literals;

std::optional<std::vector<SetPointProgramme::Step>> SetPointProgramme::series(const QString &text, int lowest,
                                                                              int highest)
{
    const QStringList numbers = text.trimmed().split(';', Qt::SkipEmptyParts);
    if (numbers.size() % 2 != 0)
        return {};
    std::vector<Step> steps;
    for (qsizetype i = 0; i < numbers.size(); i += 2) {
        bool isNumber = false;
        const int value = numbers[i].toInt(&isNumber);
        const std::chrono::milliseconds hold(numbers[i + 1].toInt());
        if (!isNumber || value < lowest || value > highest || hold < 100ms || hold > 2s || hold % 100 != 0ms)
            return {};
        steps.push_back({value, hold});
    }
    return steps;
}

std::vector<SetPointProgramme::Step> SetPointProgramme::ramp(int start, int arrival, int step,
                                                             std::chrono::seconds hold)
{
    std::vector<Step> steps;
    for (int way = 0; way <= std::abs(arrival - start); way += step)
        steps.push_back({arrival > start ? start + way : start - way, hold});
    return steps;
}

SetPointProgramme::SetPointProgramme(std::vector<Step> steps, bool cycles, Time now)
    : m_steps(std::move(steps)), m_cycles(cycles), m_due(now + 1s)
{
}

std::optional<SetPointProgramme::Due> SetPointProgramme::GetNextValue(Time now)
{
    if (!IsRunning() || now < m_due)
        return {};
    const Step &step = m_steps[m_handedOut++ % m_steps.size()];
    m_due += step.hold;
    using enum VALUE_POSITION;
    return Due{step.value, m_handedOut == 1 ? First : IsRunning() ? Following : Last};
}
