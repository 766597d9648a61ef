#include "plugin/live/view/device_view.h"

#include "plugin/device/sessions/device_session.h"
#include "plugin/live/commands/session_text_file.h"
#include "plugin/live/link/device_identity.h"
#include "plugin/live/pages/session_page.h"

// How the view shows the session in progress and the stored ones, and how the worker reads them.

using namespace std::chrono_literals;

CDisplaySessionView &CKestoAutoDevice::sessionPage()
{
    if (m_sessionPage)
        return *m_sessionPage;
    m_sessionPage = new CDisplaySessionView(m_data, m_shell.language(), this);
    connect(m_sessionPage, &CDisplaySessionView::sessionWanted, this, [this](const SessionPlace &place) {
        if (const auto *shown = std::get_if<RecordedSession>(&m_mode))
            showLivePage(m_sessionPage, RecordedSession{m_data.currentSettings(), place, shown->headerWords});
    });
    connect(m_sessionPage, &CDisplaySessionView::storedSessionShown, this,
            [this](const DeviceSession &session) { collectSession(m_data, session); });
    connect(m_sessionPage, &CDisplaySessionView::exportRequested, this, [this] { run(OnExportText); });
    return *m_sessionPage;
}

void CKestoAutoDevice::OnShowCurrentSession(CommandContext &context)
{
    CurrentSession job{m_data.currentSettings(), {}, 0};
    if (!job.settings.IsOnline())
        return context.tell(text(Txt::TheSessionRecordingHasNotStarted));
    if (!job.settings.IsComplianceActivated())
        return context.tell(text(Txt::TheSessionRecordingHasNotStarted) + '\n' + text(Txt::PleaseWait));

    CKestoAutoSettings defaults = m_data.defaultSettings();
    context.read([&](CKestoAutoProtocol &protocol) {
        job.headerWords = protocol.ReadSessionSize();
        job.header = protocol.ReadSizeAdrCurrentSession();
        protocol.ReadDefaultParameters(defaults);
    });
    m_data.defaultSettings() = defaults;
    sessionPage().followSessionInProgress(job.headerWords, job.header.words);
    showLivePage(m_sessionPage, job);
}

void CKestoAutoDevice::OnShowRecordedSessions(CommandContext &context)
{
    CKestoAutoSettings settings = m_data.currentSettings();
    SessionMemory memory;
    std::uint32_t newestMark = 0;
    int headerWords = 0;
    bool isEmpty = false;
    context.read([&](CKestoAutoProtocol &protocol) {
        protocol.ReadDeviceCurrentConfiguration(settings);
        memory = protocol.ReadSRAMSizeAdr();
        newestMark = readNewestSessionMark(protocol, settings.GetDeviceType());
        headerWords = protocol.ReadSessionSize();
        // Writing goes on at the start also after a session that ends with the ring's last word.
        isEmpty = memory.writePosition == newestMark ||
                  (memory.writePosition == memory.ringAddress &&
                   !holdsWholeSession(protocol, settings.GetDeviceType(),
                                      {newestMark, memory.writePosition, std::nullopt}, headerWords));
    });
    m_data.currentSettings() = settings;
    // The device counts the session that is, or will be, in progress.
    const int counted = static_cast<int>(settings.GetSessionCount());
    if (counted == 0 || isEmpty) {
        context.hold.resume();
        return context.tell(text(Txt::WARNINGNoSessionRecorded));
    }
    const SessionBrowser browser(counted - 1, newestMark, memory.writePosition);
    sessionPage().browse(headerWords, browser);
    showLivePage(m_sessionPage, RecordedSession{settings, browser.place(), headerWords});
}

void CKestoAutoDevice::take(const SessionReading &reading)
{
    m_data.currentSettings() = reading.settings;
    shownPage()->OnWorkerData(reading);
}

void LiveWorker::run(CurrentSession &job)
{
    releaseKey();
    m_protocol.ReadDeviceCurrentConfiguration(job.settings);
    post(SessionReading{job.settings, readSessionInProgress(m_protocol, job.settings.GetDeviceType(),
                                                            job.header, job.headerWords)});
    m_worker.wait(200ms);
}

void LiveWorker::run(RecordedSession &job)
{
    releaseKey();
    std::optional<QByteArray> record;
    if (job.isRead) {
        m_protocol.ReadDeviceCurrentConfiguration(job.settings);
    } else {
        record = readStoredSession(m_protocol, job.settings.GetDeviceType(), job.place, job.headerWords);
        requireDevice(m_protocol, job.settings.GetSerialNumber()); // another one may have been plugged in
    }
    job.isRead = true;
    post(SessionReading{job.settings, record});
    m_worker.wait(100ms);
}
