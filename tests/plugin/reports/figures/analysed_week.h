#pragma once

#include "plugin/reports/figures/period_analysis.h"
#include "plugin/reports/figures/report_texts.h"
#include "tests/support/small_week.h"
#include "tests/support/test_home.h"

#include <QStringList>

#include <gtest/gtest.h>

class AnalysedWeek : public testing::Test
{
protected:
    static std::unique_ptr<PeriodAnalysis> analyse(const DeviceDescription &device)
    {
        return std::make_unique<PeriodAnalysis>(downloadOf(device), nullptr);
    }
    static std::unique_ptr<PeriodAnalysis> analyse(DeviceType type = DeviceType::Auto2700)
    {
        return analyse(smallWeek(type));
    }

    TestHome m_home;
};

inline Days daysOfJune(std::initializer_list<int> numbers)
{
    Days days;
    for (const int day : numbers)
        days.push_back(june(day));
    return days;
}

struct Exclusions {
    bool ramp = false, overLimitLeak = false, centralApnoeas = false, centralHypopnoeas = false;
};

inline void exclude(PeriodAnalysis &analysis, const Exclusions &exclusions)
{
    AnalyzeParameters parameters = analysis.parameters();
    parameters.setExcludeEvtInRamp(exclusions.ramp);
    parameters.setExcludeTimeOverLimitLeak(exclusions.overLimitLeak);
    parameters.setDispWO_ApneaCNT(exclusions.centralApnoeas);
    parameters.setDispWO_HypnoneaCNT(exclusions.centralHypopnoeas);
    analysis.setParameters(parameters);
}

/// "caption=value", one row a line.
inline std::string linesOf(const ReportRows &rows)
{
    QStringList lines;
    for (const ReportRow &row : rows)
        lines << row.caption + '=' + row.value;
    return lines.join('\n').toStdString();
}
