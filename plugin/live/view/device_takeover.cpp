#include "plugin/live/view/device_view.h"

#include "common/foundation/files/app_folders.h"
#include "common/foundation/texts/notifier.h"
#include "plugin/device/protocol/answer_lengths.h"
#include "plugin/live/link/device_identity.h"
#include "plugin/live/pages/panel_page.h"
#include "wirelink/link_worker.h"

// How the view gets the open link of the main window, and gives it back.

void CKestoAutoDevice::setLinkWorker(ProtocolRSThread *worker)
{
    const QPointer<CKestoAutoDevice> window(this);
    stopWorker();
    if (!window)
        return;
    ProtocolRSThread *former = std::exchange(m_lent, worker);
    if (worker)
        takeOver(*worker);
    else if (const auto protocol = former ? former->protocol() : nullptr)
        storeFavourite(*protocol);
}

/// Values are shown and commands possible only when everything could be read.
void CKestoAutoDevice::takeOver(ProtocolRSThread &lent)
{
    const DeviceType type = DeviceTypeHWtoSW(lent.GetDeviceTypeHW());
    m_panel->setLinkGood(false);
    // Before anything can fail: when the link goes back, an empty check box ends the pairing.
    if (const auto protocol = lent.protocol())
        showFavourite(*protocol);
    if (!lent.isFound() || !(isAutoCpap(type) || isBilevel(type)))
        return m_shell.endDeviceSession();
    m_data.SetDeviceType(type);

    m_worker = std::make_shared<LiveWorker>();
    connect(m_worker.get(), &LiveWorker::resultsReady, this, &CKestoAutoDevice::takeResults);
    const bool isRead = runCommand([&](CommandContext &context) {
        try {
            readDevice(context.hold, lent);
        } catch (const LinkHold::Cancelled &) {
            m_shell.endDeviceSession();
            throw;
        }
    });
    if (!isRead)
        return;
    m_isTakenOver = true;
    m_panel->PreparePage();
    m_panel->setLinkGood(true);
    showPanel();
}

void CKestoAutoDevice::readDevice(LinkHold &hold, ProtocolRSThread &lent)
{
    const NewProtocol::Dictionary answerLengths = GetCommandDictionary(m_data.GetDeviceType());
    DeviceIdentity identity;
    CKestoAutoSettings settings = m_data.currentSettings(), defaults = m_data.defaultSettings();
    settings.forgetAutomaticMode();
    QByteArray statistics, accessory;
    hold.run(
        [&](CKestoAutoProtocol &protocol) {
            lent.Stop();
            lent.SetType(ProtocolRSThread::Idle);
            lent.SetThreadProtocol(&protocol);
            for (NewProtocol *user : {static_cast<NewProtocol *>(&protocol), lent.protocol().get()})
                if (user)
                    user->SetDeviceDictionnary(answerLengths);

            // A box may have held up the take-over since the search, and the cable been changed.
            if (protocol.ReadDeviceType() != lent.GetDeviceTypeHW())
                throw ProtocolException(ProtocolError::Link, LinkError::NoConnection);
            identity = DeviceIdentity::read(protocol);
            hold.checkCancelled();
            readPrescription(protocol, settings);
            hold.checkCancelled();
            protocol.ReadCardType();
            protocol.ReadDeviceUserSettings(settings);
            protocol.ReadDefaultParameters(defaults);
            hold.checkCancelled();
            protocol.ReadComplianceStatistics(statistics);
            try {
                accessory = protocol.ReadSPO2AndAccessoryProperty();
            } catch (const ProtocolException &) {
                // The only one that may fail: a device without accessory works, too.
            }
        },
        LinkHold::EndedBy::Cancel);
    m_data.currentSettings() = settings;
    m_data.defaultSettings() = defaults;
    identity.store(m_data);
    m_data.SetComplianceStatistics(statistics);
    if (!accessory.isEmpty())
        m_data.SetAccessoryData(accessory);
}

void CKestoAutoDevice::showFavourite(const NewProtocol &protocol)
{
    if (protocol.GetPortType() != CSerialLink::BT)
        return;
    QString address;
    if (const auto link = protocol.GetSerialLink())
        link->GetParameter("BTDeviceAddr", address);
    m_panel->setBluetooth(address, protocol.IsBTFavDevice());
}

void CKestoAutoDevice::storeFavourite(NewProtocol &protocol)
{
    if (protocol.GetPortType() != CSerialLink::BT)
        return;
    if (!(m_panel->keepsPairing() ? protocol.AddBTFavDevice() : protocol.RemoveBTFavDevice()))
        Notifier::current().tell(formatText(Txt::AccessToFileIsDenied, AppFolders::profile()));
}
