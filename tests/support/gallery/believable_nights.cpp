#include "tests/support/gallery/believable_nights.h"

#include "common/foundation/patient/analysis_thresholds.h"
#include "common/foundation/texts/texts.h"
#include "common/graphs/calendars/night_calendar.h"

#include <algorithm>
#include <random>

namespace
{

class Sleeper
{
public:
    double between(double low, double high) { return low + (high - low) * (m_random() % 1000) / 1000.0; }
    bool sometimes(double share) { return between(0, 1) < share; }

    /// A block for each hour, from that many hours after noon.
    void sleep(CNightCalendar &calendar, const CMyOleDateTime &noon, double start, double hours)
    {
        double pressure = between(5, 8);
        for (double done = 0; done < hours; ++done) {
            const CMyOleDateTime time = noon + CMyOleDateTimeSpan((start + done) / 24);
            calendar.AddItem({time, std::min(1.0, hours - done), sometimes(0.004) ? 3 : pressure});
            pressure = std::clamp(pressure + between(-1.5, 3.5), 5.0, 20.0);
        }
    }

private:
    std::mt19937 m_random{7};
};

} // namespace

void setPressureScale(CNightCalendar &calendar)
{
    calendar.SetXAxisRange(text(Txt::PressureCmH2O), 4, 20, 1, "%.f");
    calendar.LoadShadingPalette(BASIC_COLOR::Cyan, BASIC_COLOR::Yellow, BASIC_COLOR::Red, 4, 21);
}

void addBelievableNights(CNightCalendar &calendar, int nights)
{
    Sleeper sleeper;
    std::vector<CMyOleDateTime> flow;
    std::map<CMyOleDateTime, QString> oximetry;
    calendar.SetAnalyzeValues(AnalyzeParameters(), text(Txt::AHI_2056));
    for (int night = 0; night < nights; ++night) {
        const CMyOleDateTime noon = CMyOleDateTime(2024, 1, 1, 12, 0, 0) + CMyOleDateTimeSpan(night, 0, 0, 0);
        if (night % 37 > 33 && night < nights - 1)
            continue;
        if (sleeper.sometimes(0.12))
            sleeper.sleep(calendar, noon, sleeper.between(1, 3), sleeper.between(0.5, 1.5));
        const double start = sleeper.between(10, 12), length = sleeper.between(4.5, 8.5);
        const double first = sleeper.sometimes(0.3) ? sleeper.between(2, 4) : length;
        sleeper.sleep(calendar, noon, start, first);
        sleeper.sleep(calendar, noon, start + first + 0.4, length - first);

        const bool restless = sleeper.sometimes(0.2);
        const double index = sleeper.between(1, restless ? 28 : 9);
        const double leak = sleeper.between(5, restless ? 95 : 45);
        calendar.CheckIndicators_byDay(noon, index, leak, leak / 8, sleeper.between(restless ? 55 : 90, 100));
        if (night >= nights - 6)
            flow.push_back(noon);
        if (night % 16 == 8)
            oximetry[noon] = QStringList{"CDX", "SPO2", "NO_SP_CDX"}[night % 3];
        if (night % 25 == 12)
            calendar.AddSettingChange(noon);
    }
    calendar.SetFlowHRLastDate(flow);
    calendar.SetOxyDates(oximetry);
}
