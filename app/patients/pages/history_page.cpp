#include "app/patients/pages/history_page.h"

#include "app/patients/app_shell.h"
#include "app/patients/filing/patient_document.h"
#include "app/patients/forms/download_list.h"
#include "app/patients/forms/period_form.h"
#include "app/patients/pages/patient_manager.h"
#include "app/patients/progress_box.h"
#include "common/controls/style/look.h"
#include "common/controls/widgets/labels.h"
#include "common/foundation/patient/patient_change.h"
#include "common/foundation/patient/patient_record.h"
#include "common/foundation/texts/notifier.h"
#include "gearbase/data/download/device_data.h"

#include <QVBoxLayout>

#include <optional>

namespace
{

using Nights = CKestoBaseData::Nights;

/// Nothing for a download without sessions.
std::optional<Nights> nightsOf(CKestoBaseData &data)
{
    if (data.GetSessionCount() == 0)
        return std::nullopt;
    return Nights{data.GetSession(0)->GetNCDate(), data.GetLastSessionNCDate()};
}

/// One device: its model and serial number.
QString sourceOf(const CKestoBaseData &data)
{
    return data.GetDeviceTypeLabel() + ' ' + data.GetSerialNumber();
}

std::map<QString, CSelectAnalysisPeriode::Source> findSources(const CKVOMainDoc &document)
{
    std::map<QString, CSelectAnalysisPeriode::Source> sources;
    for (const StoredDownload &download : document.downloads()) {
        const auto nights = download.data->IsConcatenable() ? download.data->nightsInUse() : std::nullopt;
        if (!nights)
            continue;
        const auto [entry, isNew] = sources.try_emplace(sourceOf(*download.data));
        auto &source = entry->second;
        if (isNew || nights->first < source.first)
            source.first = nights->first;
        if (isNew || nights->last > source.last)
            source.last = nights->last;
    }
    for (const StoredDownload &reading : document.readings()) // one without a night tells of days without use
        if (const auto source = sources.find(sourceOf(*reading.data)); source != sources.end())
            source->second.beforeDownload = reading.data->nightBeforeDownload();
    return sources;
}

/// The source of the device that the patient has now.
QString presentDevice(const CKVOMainDoc &document)
{
    DeviceType type = DeviceType::None;
    QString serialNumber;
    if (document.patient())
        document.patient()->GetCurrentDevice(type, serialNumber);
    return text(DeviceTypeToIDS(type)) + ' ' + serialNumber;
}

/// The downloads of one device that have a night within the period.
std::vector<std::shared_ptr<CKestoBaseData>> findDownloads(const std::vector<StoredDownload> &downloads,
                                                           const QString &source, const Nights &period)
{
    std::vector<std::shared_ptr<CKestoBaseData>> found;
    for (const StoredDownload &download : downloads) {
        const auto nights = sourceOf(*download.data) == source ? nightsOf(*download.data) : std::nullopt;
        if (nights && nights->first <= period.last && nights->last >= period.first)
            found.push_back(download.data);
    }
    return found;
}

} // namespace

HistoryPage::HistoryPage(AppShell &shell, PatientMgrView &manager, QWidget *parent)
    : PatientPage(parent), m_shell(shell), m_manager(manager)
{
    const bool hasPatient = shell.document().patient() != nullptr;
    shell.showIdentityBand(hasPatient, false);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(look::margin, look::gap, look::margin, look::gap);
    layout->setSpacing(look::gap);
    if (!hasPatient) {
        auto *nobody = new CSmartText(text(Txt::NoPatientSelected));
        nobody->setObjectName("noPatient");
        layout->addStretch(1);
        layout->addWidget(nobody, 0, Qt::AlignHCenter);
        layout->addStretch(3);
        return;
    }

    m_period = new CSelectAnalysisPeriode;
    m_downloads = new CNewTreatmentHistoryForm;
    auto *separator = new CSmartText("-  " + text(Txt::OR) + "  -");
    separator->ChangeFont(3);
    auto *column = new QVBoxLayout; // both panels equally wide
    column->setSpacing(look::gap / 2);
    column->addWidget(m_period);
    column->addWidget(separator, 0, Qt::AlignHCenter);
    column->addWidget(m_downloads, 1);
    auto *middle = new QHBoxLayout;
    middle->addStretch(1);
    middle->addLayout(column);
    middle->addStretch(1);
    layout->addLayout(middle, 100);
    layout->addStretch(1); // what the list does not take
    setFocusProxy(m_downloads);

    connect(m_period, &CSelectAnalysisPeriode::periodChosen, this, &HistoryPage::OnPeriodChosen);
    connect(m_downloads, &CNewTreatmentHistoryForm::downloadActivated, this, &HistoryPage::openDownload);
    connect(m_downloads, &CNewTreatmentHistoryForm::reloadRequested, this, &HistoryPage::readDownloads);
    readDownloads();
}

void HistoryPage::readDownloads()
{
    CKVOMainDoc &document = m_shell.document();
    // The patient's record lists them, too, but this page never relies on what is stored there.
    if (document.ReloadDownloads(ProgressBox(this).progress()) == ReadingResult::Stopped)
        Notifier::current().tell(text(Txt::ListIsIncomplete));
    if (document.hasPatientGone())
        Notifier::current().tell(patientHasGone(*document.patient()));
    m_manager.UpdateIdentityPanel();
    m_downloads->FillHistoryList(document);
    m_period->SetPeriodList(findSources(document), presentDevice(document));
}

void HistoryPage::OnPeriodChosen()
{
    const Nights period{m_period->start(), m_period->end()};
    const auto downloads = findDownloads(m_shell.document().downloads(), m_period->source(), period);
    if (downloads.empty())
        return m_shell.analyse(nullptr);

    const auto merged = CKVOMainDoc::join(downloads, ProgressBox(this).progress());
    if (!merged)
        return;
    merged->SetFilterBounds(period.first, period.last);
    m_shell.analyse(merged);
}

void HistoryPage::openDownload(const QString &label)
{
    m_shell.document().SetDataFileName(label);
    m_shell.openSelectedDownload();
}
