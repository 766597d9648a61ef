#include "gearbase/dialogs/analysis/recording_periods_dialog.h"

#include "common/controls/dialogs/message_boxes.h"
#include "common/controls/lists/tree_list.h"
#include "common/controls/style/look.h"

#include <QGroupBox>
#include <QLabel>
#include <QVBoxLayout>

CDlgAnalysisPeriodForOxy::CDlgAnalysisPeriodForOxy(QWidget *parent)
    : CQDVDialog(parent), m_warning(new QLabel), m_list(new COxyPeriodsListTreeNavCtrl)
{
    setWindowTitle(text(Txt::AnalysisPeriodSelection));
    m_warning->setObjectName("warning");
    m_warning->setWordWrap(true);
    m_warning->hide();
    m_list->setObjectName("periods");
    m_list->SetColumns({text(Txt::Start), text(Txt::End), QString(), text(Txt::Duration)});

    auto *box = new QGroupBox(text(Txt::AnalysisPeriodSelection));
    auto *content = new QVBoxLayout(box);
    content->setSpacing(look::gap);
    content->addWidget(m_warning);
    content->addWidget(m_list, 1);
    auto *layout = columnWithMargins(this);
    layout->addWidget(box, 1);
    layout->addWidget(addButtons());
    resize(640, 480);
}

void CDlgAnalysisPeriodForOxy::SetFilterBounds(const CMyOleDateTime &from, const CMyOleDateTime &to)
{
    m_handler.SetFilterBounds(from, to);
}

void CDlgAnalysisPeriodForOxy::SetParameters(const CSLDataOxyIndex *index,
                                             const std::vector<CSLDataPatientAnalysisPeriod> &periods,
                                             unsigned maximumDays)
{
    m_handler.SetMaxDuration(maximumDays);
    m_handler.SetPeriods(periods);
    m_handler.SetIndex(index);
    m_handler.ReadData();
    const QString warning = m_handler.filterWarning();
    m_warning->setText(warning);
    m_warning->setVisible(!warning.isEmpty());
    fillList();
}

void CDlgAnalysisPeriodForOxy::fillList()
{
    for (const auto &[night, periods] : m_handler.GetNights()) {
        m_list->AddRoot(night, COxyAnalysisPeriodsDataHandler::nightLabel(night, periods));
        for (const auto &[key, data] : periods)
            if (data.hasData)
                m_list->AddDetail(night, key, data.columns(), m_handler.HasPeriod(data.period));
    }
    m_list->Build(true);
}

void CDlgAnalysisPeriodForOxy::readTicks()
{
    std::vector<std::pair<QString, QString>> keys;
    for (const auto &[night, periods] : m_handler.GetNights())
        for (const auto &[key, data] : periods)
            keys.emplace_back(night, key);
    for (const auto &[night, key] : keys)
        m_handler.SetSelected(night, key, m_list->GetCheck(night, key).value_or(false));
}

void CDlgAnalysisPeriodForOxy::accept()
{
    using Handler = COxyAnalysisPeriodsDataHandler;
    readTicks();
    const unsigned result = m_handler.Checkresult();
    MsgDlg box(this);
    if (result == Handler::DHRES_EMPTY) {
        box.DoModal(Txt::Warning, Txt::PleaseSelectAPeriodToAnalyse);
    } else if (result & Handler::DHRES_CONTIGUITY) {
        // Who insists on nights apart may also exceed the maximum.
        if (box.DoModal(Txt::Warning, Txt::WarningNoncontiguousPeriodsSelectedPlease, Buttons::YesNo) ==
            BoxResult::Yes)
            QDialog::accept();
    } else if (result & Handler::DHRES_DURATION) {
        box.DoModal(Txt::Warning,
                    formatText(Txt::TheCumulatedAnalysisPeriodsSpanTimeCan,
                               static_cast<int>(m_handler.GetMaxDuration())),
                    {}, {});
    } else if (result & Handler::DHRES_UNCHANGED) {
        reject();
    } else {
        QDialog::accept();
    }
}
