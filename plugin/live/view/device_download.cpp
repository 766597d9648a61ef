#include "plugin/live/view/device_view.h"

#include "common/controls/dialogs/message_boxes.h"
#include "common/foundation/texts/notifier.h"
#include "gearbase/data/download/after_download.h"
#include "plugin/live/link/device_identity.h"
#include "plugin/live/pages/download_page.h"

// The memory of the device on its way to the main window. The device is erased only by the function that goes
// along with the data, which the main window runs when they are on disk.

namespace
{

CMyOleDateTimeSpan timeSpan(int hours, int minutes)
{
    return CMyOleDateTimeSpan(hours / 24.0 + minutes / 1440.0);
}

} // namespace

void CKestoAutoDevice::startDownload()
{
    if (shownPage() != m_downloadPage)
        run([this](CommandContext &context) { beginReading(context.hold); });
}

void CKestoAutoDevice::beginReading(LinkHold &hold)
{
    DeviceIdentity identity;
    CKestoAutoSettings settings = m_data.currentSettings();
    ComplianceCounters counters;
    FirstCompliance first;
    DownloadImage image;
    hold.run(
        [&, serialNumber = m_data.GetSerialNumber()](CKestoAutoProtocol &protocol) {
            identity = DeviceIdentity::read(protocol);
            requireNumber(identity.serialNumber, serialNumber);
            hold.checkCancelled();
            readAllSettings(protocol, settings);
            hold.checkCancelled();
            counters = protocol.ReadGlobalOBS();
            first = protocol.ReadConfigData();
            hold.checkCancelled();
            image = DownloadImage::begin(protocol);
        },
        LinkHold::EndedBy::Cancel);
    m_data.currentSettings() = settings;
    identity.store(m_data);
    m_data.SetComplianceDuration(timeSpan(counters.hours, counters.minutes));
    m_data.SetTotalSessionsCount(static_cast<unsigned>(counters.sessions));
    m_data.SetDateTime1stCompliance(first.date);
    m_data.SetHourMeterAt1stCompliance(timeSpan(first.hours, first.minutes));

    m_writePosition = image.writePosition();
    m_downloadPage->setSteps(image.steps());
    showLivePage(m_downloadPage, MemoryRead{std::move(image), identity.serialNumber});
}

void CKestoAutoDevice::finishDownload(const QByteArray &image)
{
    const QPointer<CKestoAutoDevice> window(this);
    runCommand([&](CommandContext &context) {
        const auto data = std::make_shared<CKestoAutoData>(m_data);
        data->SetComplianceOrigin(COMPLIANCE_ORIGIN::DirectLink);
        data->SetDateTimeDownload(CMyOleDateTime::GetTickCount());
        data->SetRawData(image);
        int sessions = 0;
        try {
            workAside(this, [&] {
                data->DestroySessions(); // those of an earlier look would count as overlaps
                sessions = data->SortSessionFromDLD();
            });
        } catch (const std::exception &) {
            sessions = 0;
        }
        if (sessions <= 0)
            Notifier::current().tell(text(Txt::NoValidSession));
        context.requireWindow();
        m_shell.fileDownload({data, sessions > 0 ? eraser() : std::function<void()>()});
    });
    if (window)
        showPanel();
}

// Erasing

/// Does nothing when the connection has ended meanwhile.
std::function<void()> CKestoAutoDevice::eraser()
{
    const AfterDownload action = afterDeviceDownload();
    if (action == AfterDownload::Keep)
        return {};
    return [window = QPointer<CKestoAutoDevice>(this), link = std::weak_ptr<LiveWorker>(m_worker),
            asks = action == AfterDownload::Ask, position = m_writePosition] {
        if (window && window->m_worker && window->m_worker == link.lock())
            window->eraseSessions(asks, position);
    };
}

/// Only what has been read: a device that has written since, or is recording a session, keeps everything.
void CKestoAutoDevice::eraseSessions(bool asks, std::uint32_t writePosition)
{
    Txt obstacle{};
    const bool isDone = runCommand([&](CommandContext &context) {
        if (asks) {
            MsgDlg question(context.dialogParent());
            question.preferCancel();
            const BoxResult answer =
                question.DoModal(Txt::Warning, text(Txt::DoYouWantToEraseAllSessions) + " ?", " ",
                                 text(Txt::AllDetailedComplianceSessionsWillBeErased), Buttons::OkCancel);
            context.requireWindow();
            if (answer != BoxResult::Ok)
                return;
        }
        context.change([&](CKestoAutoProtocol &protocol) {
            CKestoAutoSettings state;
            protocol.ReadDeviceCurrentConfiguration(state);
            if (state.IsOnline() && state.IsComplianceActivated())
                obstacle = Txt::NotErasedSessionRunning;
            else if (protocol.ReadSRAMSizeAdr().writePosition != writePosition)
                obstacle = Txt::NotErasedNewSession;
            else
                protocol.EraseSession();
        });
    });
    if (isDone && obstacle != Txt{})
        Notifier::current().tell(text(obstacle));
}
