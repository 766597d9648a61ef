#pragma once

#include "app/patients/forms/titled_panel.h"
#include "common/foundation/values/date_time.h"

#include <QDate>

#include <map>

class CComboPeriod;
class QComboBox;
class DateField;
class QLabel;
class QPushButton;
class QRadioButton;

/// Chooses which device's data to analyse and over which nights: a length counted back from the period's end,
/// or two dates. Whether the period ends with the last session or at the download is kept in the profile.
class CSelectAnalysisPeriode : public TitledPanel
{
    Q_OBJECT
public:
    /// What there is of one device.
    struct Source {
        CMyOleDateTime first, last, beforeDownload; ///< nights
    };

    explicit CSelectAnalysisPeriode(QWidget *parent = nullptr);

    /// By the label that the user chooses from. The preferred one is selected, else the last. Without any,
    /// nothing can be chosen.
    void SetPeriodList(const std::map<QString, Source> &sources, const QString &preferred = {});

    QString source() const;
    CMyOleDateTime start() const;
    CMyOleDateTime end() const;

signals:
    void periodChosen();

private:
    QWidget *buildData();
    QWidget *buildSelection();
    QWidget *buildResult();

    void OnDataSourceChanged();
    void onEndDateChosen();
    void updateMode();
    void OnPeriodChanged();
    void setDates(const QDate &start, const QDate &end);
    void takeDates();
    bool hasPeriod() const;
    void choosePeriod();
    void UpdateDayCount();

    std::map<QString, Source> m_sources;
    QDate m_first, m_last; ///< how far the dates can be moved

    QComboBox *m_source;
    QLabel *m_firstSession, *m_lastSession;
    QRadioButton *m_endAtLastSession, *m_endAtDownload, *m_automatic, *m_manual;
    CComboPeriod *m_period;
    DateField *m_start, *m_end;
    QLabel *m_dayCount;
    QPushButton *m_seeData;
};
