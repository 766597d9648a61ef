#include "plugin/analysis/recording_commands.h"

#include "common/controls/dialogs/background_work.h"
#include "common/foundation/texts/notifier.h"
#include "gearbase/analysis/recording/recording_analysis.h"
#include "gearbase/data/recording/recording_periods.h"
#include "gearbase/dialogs/analysis/detection_sheet.h"
#include "gearbase/dialogs/analysis/recording_periods_dialog.h"
#include "plugin/device/download/download_data.h"
#include "plugin/device/settings/device_dialogs.h"
#include "plugin/reports/recording/oximetry_page.h"

#include <algorithm>

namespace
{

bool hasSeveralNights(const CKestoBaseData &data)
{
    COxyAnalysisPeriodsDataHandler handler;
    handler.SetIndex(data.GetOxyIndex());
    handler.ReadData();
    return handler.GetNights().size() > 1;
}

} // namespace

RecordingCommands::RecordingCommands(std::shared_ptr<CKestoAutoData> data,
                                     std::shared_ptr<CSLDataPatient> patient, QWidget *window)
    : m_data(std::move(data)), m_recording(std::make_shared<RecordingAnalysis>(m_data, std::move(patient))),
      m_window(window)
{
}

std::unique_ptr<CKestoReportChildWnd> RecordingCommands::makePage()
{
    auto page = std::make_unique<CKestoAutoOxyReport>(*m_recording);
    m_page = page.get();
    QObject::connect(m_page, &CKestoOxyReport::automaticAnalysisRequested, m_page,
                     [this] { analyseAutomatically(); });
    return page;
}

bool RecordingCommands::load()
{
    if (!m_recording->needsLoading())
        return true;
    if (m_page)
        m_page->releaseRecording();
    std::stop_source stop;
    std::optional<CError> error;
    // The thread shares the recording: the window, and this with it, may go meanwhile.
    workAside(
        m_window,
        [&, recording = m_recording] {
            try {
                error = recording->load(stop.get_token());
            } catch (const std::bad_alloc &) {
                error.emplace(CError::EErrorType::Error, Txt::SelectionRequiresTooMuchDataPleaseRestrict);
            }
        },
        [&] { stop.request_stop(); });
    if (m_page)
        m_page->UpdateReport();
    if (!error)
        return !stop.stop_requested();
    const QPointer window(m_window);
    Notifier::current().tell(std::vector{*error});
    if (!window)
        throw WindowGone();
    if (m_recording->isLoaded() || m_recording->periods().empty() || !hasSeveralNights(*m_data))
        return false;
    choosePeriods(); // the page, whose tool this is, cannot open without a recording
    return m_recording->isLoaded();
}

void RecordingCommands::choosePeriods()
{
    constexpr unsigned mostDays = 10;
    CDlgAnalysisPeriodForOxy dialog(m_window);
    if (CMyOleDateTime from, to; m_data->GetFilterBounds(from, to))
        dialog.SetFilterBounds(from, to);
    dialog.SetParameters(m_data->GetOxyIndex(), m_recording->periods(), mostDays);
    if (dialog.exec() != QDialog::Accepted)
        return;
    if (m_recording->choose(dialog.GetResults(false)))
        load();
    else
        Notifier::current().tell(text(Txt::NoDataAvailable));
}

void RecordingCommands::notesChanged()
{
    if (m_page)
        m_page->UpdateReport();
}

void RecordingCommands::analyseAutomatically()
{
    const bool isSecond = std::ranges::any_of(m_data->scorings(), &Scoring::isAnalysed);
    AlgoSelection sheet(m_recording->detectionParameters(), m_window);
    // All is asked before the analysis looks at what others have scored.
    if (sheet.exec() == QDialog::Accepted && m_data->IsPVarnDataReady() &&
        DeviceDialogs::current().confirm(
            text(Txt::DoYouConfirmYourChoice),
            text(isSecond ? Txt::DeletedEventsComeBack : Txt::LaunchAutomaticAnalysis)))
        m_recording->runAutomaticAnalysis(sheet.getAlgoParam(),
                                          std::bind_front(&CKestoAutoData::DoAutoAnalysis, m_data));
}
