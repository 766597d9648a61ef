#include "common/controls/dates/period_combo.h"

#include <QSignalBlocker>

CComboPeriod::CComboPeriod(QWidget *parent) : QComboBox(parent)
{
    m_offered.set();
    ShowHidePeriod(false, 'S');
}

void CComboPeriod::HideAllPeriods()
{
    m_offered.reset();
    fill();
}

bool CComboPeriod::ShowHidePeriod(bool show, char type, int length)
{
    bool found = false;
    for (std::size_t i = 0; i < analysisPeriods.size(); ++i)
        if (analysisPeriods[i].type == type && (length == -1 || analysisPeriods[i].length == length)) {
            m_offered[i] = show;
            found = true;
        }
    if (found)
        fill();
    return found;
}

/// The selection stays where it is still offered.
void CComboPeriod::fill()
{
    const QSignalBlocker blocker(this);
    const QVariant before = currentData();
    clear();
    for (std::size_t i = 0; i < analysisPeriods.size(); ++i)
        if (m_offered[i])
            addItem(text(analysisPeriods[i].label), int(i));
    setCurrentIndex(before.isValid() ? findData(before) : -1);
}

bool CComboPeriod::select(std::optional<int> period)
{
    setCurrentIndex(period ? findData(*period) : -1);
    return currentIndex() >= 0;
}

const AnalysisPeriod *CComboPeriod::selected() const
{
    return currentIndex() >= 0 ? &analysisPeriods[currentData().toInt()] : nullptr;
}

QString CComboPeriod::GetPeriod() const
{
    const AnalysisPeriod *period = selected();
    return period ? period->code() : QString();
}

bool CComboPeriod::SetInitialRange(const CMyOleDateTime &first, const CMyOleDateTime &last)
{
    m_data.reset();
    if (first.isValid() && last.isValid() && first <= last)
        m_data = Range{first, last};
    return m_data.has_value();
}

std::optional<CComboPeriod::Range> CComboPeriod::GetRealRange(bool exact) const
{
    const AnalysisPeriod *period = selected();
    if (!period || !m_data)
        return std::nullopt;
    const auto start = periodStart(*period, m_data->start, m_data->end, exact);
    if (!start)
        return std::nullopt;
    return Range{*start, m_data->end, (m_data->end - *start).GetDays() + 1};
}
