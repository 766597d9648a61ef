#include "app/patients/forms/download_list.h"

#include "app/patients/filing/patient_document.h"
#include "common/controls/lists/paged_list.h"
#include "common/controls/style/look.h"
#include "common/foundation/patient/patient_record.h"
#include "gearbase/data/download/device_data.h"

#include <QVBoxLayout>

namespace
{

constexpr int linesPerPage = 16;
constexpr int sessionsColumn = 3;

/// "[First...Last] session", from the two titles of single dates.
QString periodTitle()
{
    const QString first = text(Txt::FirstSession), last = text(Txt::LastSession);
    return '[' + first.section(' ', 0, 0) + "..." + last.section(' ', 0, 0) + "] " + last.section(' ', 1, 1);
}

QString originText(COMPLIANCE_ORIGIN origin)
{
    switch (origin) {
    case COMPLIANCE_ORIGIN::DirectLink:
        return text(Txt::DirectLink);
    case COMPLIANCE_ORIGIN::MemoryCard:
        return text(Txt::MemoryCard);
    case COMPLIANCE_ORIGIN::SdCard:
        return text(Txt::SDCard_2863);
    case COMPLIANCE_ORIGIN::Merged:
        return text(Txt::Concatenation);
    case COMPLIANCE_ORIGIN::None:
        break;
    }
    return text(Txt::NoSession);
}

QString nightText(const CMyOleDateTime &date)
{
    return date.isSet() ? date.GetNCDate().Format(text(Txt::DatePattern)) : QStringLiteral(" - ");
}

QString usageText(const CMyOleDateTimeSpan &usage)
{
    if (!usage.isValid() || usage.days() == 0)
        return {};
    return formatText("%d h %02d", usage.GetDays() * 24 + usage.GetHours(), usage.GetMinutes());
}

QString recordingsText(const CSLDataObservance &record, const CKestoBaseData *data)
{
    const bool mayHaveRecordings = record.dataOrigin == COMPLIANCE_ORIGIN::DirectLink ||
                                   record.dataOrigin == COMPLIANCE_ORIGIN::SdCard || record.hasOximetry;
    if (!mayHaveRecordings)
        return text(Txt::No_2331);
    return data && data->HasOxyData() ? data->GetOxyIndex()->GetSPO2_CORDIX_status() : QString();
}

CSmartList2Row rowOf(const CSLDataObservance &record, const CKestoBaseData *data)
{
    const QString serialNumber = data ? data->GetSerialNumber() : QString();
    CSmartList2Row row(0, record.label);
    row.toolTip = text(DeviceTypeToIDS(record.deviceType)) + ' ' + serialNumber;
    row.AddCell(serialNumber);
    row.AddCell(originText(record.dataOrigin));
    row.AddCell({'[' + nightText(record.firstSession) + "..." + nightText(record.lastSession) + ']',
                 record.firstSession});
    row.AddCell({QString::number(record.sessionCount), record.sessionCount});
    row.AddCell(recordingsText(record, data));
    row.AddCell({QString::number(record.apparentSettingsCount), record.apparentSettingsCount});
    row.AddCell({usageText(record.totalUsage), record.totalUsage});
    return row;
}

} // namespace

CNewTreatmentHistoryForm::CNewTreatmentHistoryForm(QWidget *parent)
    : TitledPanel(text(Txt::SelectionByDownload), parent)
{
    const std::vector<CSmartList2ColumnAttrib> columns{
        {text(Txt::Device_2088), 140}, {text(Txt::Origin), 120}, {periodTitle(), 190},
        {text(Txt::Session), 70},      {text(Txt::HDData), 114}, {text(Txt::Settings), 95},
        {text(Txt::UsageTime), 117}};
    m_list = new CSmartList2Ctrl(columns, linesPerPage, text(Txt::Compliance));
    m_list->setObjectName("downloads");
    m_list->AddExtraIcon("reload", false, Txt::ReadDownloadsAgain);
    setFocusProxy(m_list);

    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(look::gap, GetBarHeight() + look::gap / 2, look::gap, look::gap);
    layout->addWidget(m_list, 0, Qt::AlignHCenter);
    const QMargins margins = layout->contentsMargins();
    setMaximumHeight(margins.top() + m_list->maximumHeight() + margins.bottom());
    connect(m_list, &CSmartList2Ctrl::rowActivated, this, &CNewTreatmentHistoryForm::downloadActivated);
    connect(m_list, &CSmartList2Ctrl::iconClicked, this, &CNewTreatmentHistoryForm::reloadRequested);
}

void CNewTreatmentHistoryForm::FillHistoryList(const CKVOMainDoc &document)
{
    m_list->EraseAllRows();
    if (document.patient())
        for (const CSLDataObservance &record : document.patient()->downloads())
            m_list->AddRow(rowOf(record, document.FindDownload(record.label).get()));
    m_list->SortColumn(sessionsColumn);
    m_list->SetSelectedRow(document.dataFileName());
}
