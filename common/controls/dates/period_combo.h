#pragma once

#include "common/controls/dates/periods.h"

#include <QComboBox>

#include <bitset>

/// The choice of an analysis period, such as "Last 4 weeks". At first it offers all but the memorised
/// selection and nothing is selected.
class CComboPeriod : public QComboBox
{
    Q_OBJECT
public:
    struct Range {
        CMyOleDateTime start, end;
        int days = 0; ///< both ends included
    };

    explicit CComboPeriod(QWidget *parent = nullptr);

    void HideAllPeriods();
    /// Length -1: all periods of that type. False when there is none.
    bool ShowHidePeriod(bool show, char type, int length = -1);
    /// False, with nothing selected, for a period that is unknown or not offered.
    bool SelectPeriod(char type, int length) { return select(findPeriod(type, length)); }
    bool SelectPeriod(const QString &code) { return select(findPeriod(code)); }
    /// The code of the selected period ("W4"), empty without a selection.
    QString GetPeriod() const;

    /// First and last date of the data; false when they are not valid or in the wrong order.
    bool SetInitialRange(const CMyOleDateTime &first, const CMyOleDateTime &last);
    /// The dates of the selected period; nothing for a memorised selection, whose dates belong to the owner.
    std::optional<Range> GetRealRange(bool exact = false) const;

private:
    void fill();
    bool select(std::optional<int> period);
    const AnalysisPeriod *selected() const;

    std::bitset<analysisPeriods.size()> m_offered;
    std::optional<Range> m_data;
};
