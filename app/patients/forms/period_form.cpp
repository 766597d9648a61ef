#include "app/patients/forms/period_form.h"

#include "common/controls/dates/date_fields.h"
#include "common/controls/dates/period_combo.h"
#include "common/controls/dialogs/message_boxes.h"
#include "common/controls/style/icons.h"
#include "common/controls/style/look.h"
#include "common/foundation/files/profile_settings.h"
#include "common/foundation/files/shared_names.h"
#include "common/foundation/values/calendar_day.h"

#include <QButtonGroup>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QPainter>
#include <QPushButton>
#include <QRadioButton>
#include <QSignalBlocker>

#include <algorithm>

namespace
{

QRadioButton *newChoice(QButtonGroup *group, const char *name, Txt caption)
{
    auto *choice = new QRadioButton(text(caption));
    choice->setObjectName(name);
    group->addButton(choice);
    return choice;
}

/// Leads from one group to the next, and gives way in a narrow window.
class Arrow : public QWidget
{
public:
    Arrow() { setSizePolicy(QSizePolicy::Maximum, QSizePolicy::Preferred); }

    QSize sizeHint() const override { return {look::icon + 2 * look::gap, look::icon}; }
    QSize minimumSizeHint() const override { return {look::gap, look::icon}; }

protected:
    void paintEvent(QPaintEvent *) override
    {
        const QRect room(0, 0, std::min(width() - look::gap / 2, look::icon), look::icon);
        QPainter painter(this);
        if (room.width() >= look::smallIcon)
            icon("arrow-right").paint(&painter, room.translated(rect().center() - room.center()));
    }
};

} // namespace

CSelectAnalysisPeriode::CSelectAnalysisPeriode(QWidget *parent)
    : TitledPanel(text(Txt::SelectionByAnalysisPeriod), parent)
{
    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins(look::gap, GetBarHeight() + look::gap / 2, look::gap, look::gap);
    layout->setSpacing(0);
    layout->addWidget(buildData(), 3);
    layout->addWidget(new Arrow);
    layout->addWidget(buildSelection(), 5);
    layout->addWidget(new Arrow);
    layout->addWidget(buildResult(), 2);
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    SetPeriodList({});
}

QWidget *CSelectAnalysisPeriode::buildData()
{
    auto *box = new QGroupBox(text(Txt::DataAvailable));
    m_source = new QComboBox;
    m_source->setObjectName("dataSource");
    m_source->setSizeAdjustPolicy(QComboBox::AdjustToContents);
    m_firstSession = new QLabel;
    m_firstSession->setObjectName("firstSession");
    m_lastSession = new QLabel;
    m_lastSession->setObjectName("lastSession");
    auto *layout = new QGridLayout(box);
    layout->setContentsMargins(look::gap, look::gap / 2, look::gap, look::gap / 2);
    layout->setVerticalSpacing(look::gap / 2);
    layout->setColumnStretch(1, 1);
    layout->setRowStretch(3, 1);
    layout->addWidget(m_source, 0, 0, 1, 2);
    layout->addWidget(new QLabel(text(Txt::FirstSession)), 1, 0);
    layout->addWidget(m_firstSession, 1, 1);
    layout->addWidget(new QLabel(text(Txt::LastSession)), 2, 0);
    layout->addWidget(m_lastSession, 2, 1);
    connect(m_source, &QComboBox::currentIndexChanged, this, &CSelectAnalysisPeriode::OnDataSourceChanged);
    return box;
}

QWidget *CSelectAnalysisPeriode::buildSelection()
{
    auto *box = new QGroupBox(text(Txt::PeriodSelection));
    auto *ends = new QButtonGroup(this), *modes = new QButtonGroup(this);
    m_endAtLastSession = newChoice(ends, "endAtLastSession", Txt::LastSessionDate);
    m_endAtDownload = newChoice(ends, "endAtDownload", Txt::DownloadDate);
    m_automatic = newChoice(modes, "automatic", Txt::AutomaticSelection);
    m_manual = newChoice(modes, "manual", Txt::ManualSelection);
    m_automatic->setChecked(true);
    (CIniMgr::AnalysisPeriodEndIsDLDDate() ? m_endAtDownload : m_endAtLastSession)->setChecked(true);

    m_period = new CComboPeriod;
    m_period->setObjectName("period");
    for (const char type : {'*', 'H', 'D'})
        m_period->ShowHidePeriod(false, type);
    m_period->ShowHidePeriod(false, 'W', 2);
    m_period->SelectPeriod('W', 4);
    m_start = new DateField("start");
    m_end = new DateField("end");

    auto *layout = new QGridLayout(box);
    layout->setContentsMargins(look::gap, look::gap / 2, look::gap, look::gap / 2);
    layout->setVerticalSpacing(look::gap / 2);
    layout->setHorizontalSpacing(look::gap);
    layout->setRowStretch(4, 1);
    layout->addWidget(new QLabel(text(Txt::PeriodsEndDate)), 0, 0);
    layout->addWidget(m_endAtLastSession, 0, 1);
    layout->addWidget(m_endAtDownload, 0, 2);
    layout->addWidget(m_automatic, 1, 0);
    layout->addWidget(m_period, 1, 1, 1, 2);
    layout->addWidget(new QLabel(text(Txt::Start)), 2, 1, Qt::AlignBottom);
    layout->addWidget(new QLabel(text(Txt::End)), 2, 2, Qt::AlignBottom);
    layout->addWidget(m_manual, 3, 0);
    layout->addWidget(m_start, 3, 1);
    layout->addWidget(m_end, 3, 2);

    connect(ends, &QButtonGroup::buttonClicked, this, &CSelectAnalysisPeriode::onEndDateChosen);
    connect(modes, &QButtonGroup::buttonClicked, this, &CSelectAnalysisPeriode::updateMode);
    connect(m_period, &QComboBox::currentIndexChanged, this, &CSelectAnalysisPeriode::OnPeriodChanged);
    for (const DateField *date : {m_start, m_end}) {
        connect(date, &DateField::dateEntered, this, &CSelectAnalysisPeriode::takeDates);
        connect(date, &DateField::textEdited, this, &CSelectAnalysisPeriode::UpdateDayCount);
    }
    return box;
}

QWidget *CSelectAnalysisPeriode::buildResult()
{
    auto *result = new QWidget;
    m_dayCount = new QLabel;
    m_dayCount->setObjectName("dayCount");
    m_dayCount->setAlignment(Qt::AlignCenter);
    m_dayCount->setMinimumWidth(
        m_dayCount->fontMetrics().horizontalAdvance(text(Txt::NumberOfDays) + ": 8888"));
    m_seeData = new QPushButton(text(Txt::SeeData));
    m_seeData->setObjectName("seeData");
    m_seeData->setDefault(true);
    m_seeData->setMinimumHeight(48);
    auto *layout = new QVBoxLayout(result);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(look::gap);
    layout->addStretch(1);
    layout->addWidget(m_dayCount);
    layout->addWidget(m_seeData);
    layout->addStretch(1);
    connect(m_seeData, &QPushButton::clicked, this, &CSelectAnalysisPeriode::choosePeriod);
    return result;
}

void CSelectAnalysisPeriode::SetPeriodList(const std::map<QString, Source> &sources, const QString &preferred)
{
    m_sources = sources;
    {
        const QSignalBlocker blocker(m_source);
        m_source->clear();
        for (const auto &[label, source] : sources)
            m_source->addItem(label);
        const int found = m_source->findText(preferred, Qt::MatchExactly);
        m_source->setCurrentIndex(found >= 0 ? found : m_source->count() - 1);
    }
    for (QWidget *control : std::initializer_list<QWidget *>{m_source, m_endAtLastSession, m_endAtDownload,
                                                             m_automatic, m_manual, m_seeData})
        control->setEnabled(!sources.empty());
    for (DateField *date : {m_start, m_end})
        date->setText(g_NoValueText);
    OnDataSourceChanged();
}

QString CSelectAnalysisPeriode::source() const
{
    return m_source->currentText();
}

CMyOleDateTime CSelectAnalysisPeriode::start() const
{
    return startOfDay(m_start->date().value_or(QDate()));
}

CMyOleDateTime CSelectAnalysisPeriode::end() const
{
    return startOfDay(m_end->date().value_or(QDate()));
}

void CSelectAnalysisPeriode::OnDataSourceChanged()
{
    const auto found = m_sources.find(source());
    if (found == m_sources.end()) {
        m_firstSession->setText(g_NoValueText);
        m_lastSession->setText(g_NoValueText);
        return updateMode();
    }
    const Source &data = found->second;
    m_firstSession->setText(data.first.Format(text(Txt::DatePattern)));
    m_lastSession->setText(data.last.Format(text(Txt::DatePattern)));
    const CMyOleDateTime last =
        m_endAtDownload->isChecked() ? std::max(data.last, data.beforeDownload) : data.last;
    m_period->SetInitialRange(data.first, last);
    m_first = calendarDay(data.first);
    m_last = calendarDay(last);
    setDates(m_first, m_last);
    updateMode();
}

void CSelectAnalysisPeriode::onEndDateChosen()
{
    CIniMgr::savePeriodSelectionDate(m_endAtDownload->isChecked()
                                         ? PERIOD_END_DATE_SELECTION::DownloadDate
                                         : PERIOD_END_DATE_SELECTION::LastSessionDate);
    const std::optional<QDate> start = m_start->date(), end = m_end->date();
    OnDataSourceChanged();
    if (m_manual->isChecked() && start && end)
        setDates(*start, m_endAtDownload->isChecked() ? m_last : std::min(*end, m_last));
}

void CSelectAnalysisPeriode::updateMode()
{
    const bool hasData = !m_sources.empty();
    m_period->setEnabled(hasData && m_automatic->isChecked());
    m_start->setEnabled(hasData && m_manual->isChecked());
    m_end->setEnabled(hasData && m_manual->isChecked());
    if (m_automatic->isChecked())
        OnPeriodChanged();
}

void CSelectAnalysisPeriode::OnPeriodChanged()
{
    if (const auto range = m_period->GetRealRange())
        setDates(calendarDay(range->start), calendarDay(range->end));
    UpdateDayCount();
}

/// Neither date can pass the other one.
void CSelectAnalysisPeriode::setDates(const QDate &start, const QDate &end)
{
    m_start->setDateRange(m_first, end);
    m_start->setDate(start);
    m_end->setDateRange(*m_start->date(), m_last);
    m_end->setDate(end);
    UpdateDayCount();
}

/// A start typed behind the end waits for the end to be typed, too.
void CSelectAnalysisPeriode::takeDates()
{
    for (DateField *date : {m_start, m_end})
        date->setDateRange(m_first, m_last);
    if (hasPeriod())
        setDates(*m_start->date(), *m_end->date());
    UpdateDayCount();
}

bool CSelectAnalysisPeriode::hasPeriod() const
{
    return m_start->date() && m_end->date() && *m_start->date() <= *m_end->date();
}

void CSelectAnalysisPeriode::choosePeriod()
{
    if (hasPeriod())
        return emit periodChosen();
    DateField *wrong = m_start->date() ? m_end : m_start;
    MsgDlg(this).DoModal(Txt::Warning,
                         wrong->isOutsideRange() ? Txt::NoDataAvailable : Txt::IncorrectDateHour);
    wrong->setFocus();
}

void CSelectAnalysisPeriode::UpdateDayCount()
{
    m_dayCount->setText(
        text(Txt::NumberOfDays) + ": " +
        (hasPeriod() ? QString::number((end() - start()).GetDays() + 1) : QString(g_NoValueText)));
}
