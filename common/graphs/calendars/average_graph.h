#pragma once

#include "common/foundation/texts/texts.h"
#include "common/graphs/calendars/calendar_graph.h"

/// One day of an average graph.
class CAverageGraphItem
{
public:
    CAverageGraphItem() = default;
    CAverageGraphItem(const CMyOleDateTime &date, double average, double minSet, double maxSet,
                      double minMeasured, double maxMeasured, bool settingsChanged)
        : m_date(date), m_average(average), m_minSet(minSet), m_maxSet(maxSet), m_minMeasured(minMeasured),
          m_maxMeasured(maxMeasured), m_settingsChanged(settingsChanged)
    {
    }

    /// The date stays.
    void InitMembers() { *this = {m_date, 0, 0, 0, 0, 0, false}; }
    const CMyOleDateTime &GetDate() const { return m_date; }
    double GetAverageValue() const { return m_average; }
    double GetMinSetValue() const { return m_minSet; }
    double GetMaxSetValue() const { return m_maxSet; }
    double GetMinMeasuredValue() const { return m_minMeasured; }
    double GetMaxMeasuredValue() const { return m_maxMeasured; }
    bool GetSettingsChanged() const { return m_settingsChanged; }

private:
    CMyOleDateTime m_date;
    double m_average = 0, m_minSet = 0, m_maxSet = 0, m_minMeasured = 0, m_maxMeasured = 0;
    bool m_settingsChanged = false;
};

/// For each day the range of the set value as a bar, that of the measured value hatched, and the average as
/// a line across the slot. Paper shows the selected days.
class CAverageGraph : public CCalendarGraph
{
    Q_OBJECT
public:
    explicit CAverageGraph(QWidget *parent = nullptr);
    /// Without symbols for changes of settings. Like a reset it ends with the usual ranges, not with these.
    CAverageGraph(double yMin, double yMax, const CMyOleDateTime &first, const CMyOleDateTime &last,
                  QWidget *parent = nullptr);

    /// Back to three empty curves with their usual colours and texts, over no days.
    void ResetGraph() override;
    void AddItem(const CMyOleDateTime &date, double average, double minSet, double maxSet, double minMeasured,
                 double maxMeasured, bool settingsChanged);
    void AddItem(const CAverageGraphItem &item);
    /// In place of all items; ascending. The days run from the first to the last.
    void SetItems(const std::vector<CAverageGraphItem> &items);
    bool DataAvailable() const override { return m_data.curves.days().has_value(); }

    void SetColorSetValue(const CColor &color) { setColor(SetCurve, color); }
    void SetColorMeasuredValue(const CColor &color) { setColor(MeasuredCurve, color); }
    void SetColorAverageValue(const CColor &color) { setColor(AverageCurve, color); }

protected:
    /// What tells one kind of average graph from another.
    struct Subject {
        Txt title, caption;
        double highestValue;
        Txt setLegend, measuredLegend, averageLegend;
    };

    CAverageGraph(const Subject &subject, QWidget *parent);
    void setLegendOfSetValue(const QString &legend);

private:
    enum CurveIndex : std::size_t { SetCurve, MeasuredCurve, AverageCurve };

    void setDefaults();
    void append(const CAverageGraphItem &item);
    void setColor(CurveIndex curve, const CColor &color);

    const Subject m_subject;
};

/// The set, measured and average pressure of each day.
class CPressureGraph : public CAverageGraph
{
    Q_OBJECT
public:
    explicit CPressureGraph(QWidget *parent = nullptr);
};

/// Its set value is the backup rate, which has no legend until it is asked for.
class CRespiratoryRateGraph : public CAverageGraph
{
    Q_OBJECT
public:
    explicit CRespiratoryRateGraph(QWidget *parent = nullptr);

    void ShowBackupRateLegend() { setLegendOfSetValue(text(Txt::BackupFrequency)); }
    void HideBackupRateLegend() { setLegendOfSetValue({}); }
};
