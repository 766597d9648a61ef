#include "plugin/live/service/accessory_setup.h"

#include "common/controls/dialogs/message_boxes.h"
#include "common/controls/dialogs/waiting_box.h"
#include "common/foundation/threads/program_end.h"
#include "common/foundation/values/clock.h"
#include "plugin/live/commands/command_context.h"
#include "plugin/live/service/accessory_dialog.h"
#include "plugin/live/service/box_dialog.h"
#include "plugin/live/service/wifi_dialog.h"

#include <QTimer>

using namespace std::chrono_literals;

namespace
{

using Type = AccessoryConfig::Type;
using Exchanges = LiveWorker::Exchanges;

/// What Yes does. Return answers No where the device would be changed.
enum class Yes { BeginsAgain, ChangesDevice };

bool asks(CommandContext &context, Yes yes, Txt first, Txt second, Txt third = Txt{})
{
    context.hold.resume();
    MsgDlg question(context.dialogParent());
    if (yes == Yes::ChangesDevice)
        question.preferCancel();
    const BoxResult answer = question.DoModal(Txt::Warning, text(first), text(second),
                                              third == Txt{} ? " " : text(third), Buttons::YesNo);
    context.requireWindow();
    return answer == BoxResult::Yes;
}

/// False after Cancel.
bool waitFor(CommandContext &context, Txt message, int seconds)
{
    CWaitingDlg box(context.dialogParent());
    box.setMessage(text(message));
    box.setWaitingTimeSec(seconds);
    const bool isOver = box.exec() == QDialog::Accepted;
    context.requireWindow();
    return isOver;
}

/// Empty when the device does not tell: the record then stays as it is.
QByteArray accessoryAnswer(CKestoAutoProtocol &protocol)
{
    try {
        return protocol.ReadSPO2AndAccessoryProperty();
    } catch (const ProtocolException &) {
        return {};
    }
}

/// An answer without a network leaves name and password of the old one in the record: they would stay there
/// for good.
void forgetNetwork(CommandContext &context)
{
    auto &wifi = context.data.GetAccessoryCFG().wifi;
    wifi.ssid.clear();
    wifi.password.clear();
    wifi.enabled = false;
}

void erasing(CKestoAutoProtocol &protocol)
{
    protocol.EraseWIFIConfig();
}

void eraseNetwork(CommandContext &context)
{
    context.change(erasing);
    forgetNetwork(context);
}

Exchanges sending(const WifiChoice &choice)
{
    return [choice](CKestoAutoProtocol &protocol) {
        protocol.WriteWIFIModuleParameters(QString::number(choice.security), choice.name.leftJustified(1),
                                           choice.key.leftJustified(1));
    };
}

/// A device that has just forgotten its network needs a while before it takes another one.
void sendAfter(std::chrono::seconds pause, CommandContext &context, const WifiChoice &choice)
{
    context.change([&](CKestoAutoProtocol &protocol) {
        Clock::sleep(pause);
        sending(choice)(protocol);
    });
    context.oweNothing();
}

/// How the attempt to join a network has ended.
enum class Joining { Succeeded, Failed, LeftWithoutNetwork };

/// Waits for the accessory to join the network: asks the device about it again and again, until it reports a
/// connection. A box also gets its network here, in two steps: its old one is erased, then the new one is
/// sent. Each step follows an answer about WiFi, as a box answers about its other parts, too. Until the new
/// network has been sent, a reported connection is the old one and does not count.
class ConnectionWatch
{
public:
    /// `toSend` is none when the network has been sent already.
    ConnectionWatch(CommandContext &context, std::optional<WifiChoice> toSend)
        : m_context(context), m_box(context.dialogParent()), m_toSend(std::move(toSend))
    {
    }

    Joining runFor(int seconds)
    {
        QTimer ticks;
        QObject::connect(&ticks, &QTimer::timeout, [this] { tick(); });
        ticks.start(200ms);
        m_lastErase = seconds - timeToSend;
        m_box.setMessage(text(Txt::CheckWIFIConnection));
        m_box.setWaitingTimeSec(seconds);
        m_box.exec();
        ticks.stop();
        if (m_erasedAt && ProgramEnd::isUnderWay())
            finishSending();
        m_context.requireWindow();
        m_context.hold.finishTick();
        if (m_failure)
            std::rethrow_exception(m_failure);
        return m_isConnected            ? Joining::Succeeded
               : m_erasedAt && m_toSend ? Joining::LeftWithoutNetwork
                                        : Joining::Failed;
    }

private:
    /// When the program ends after the old network was erased: the new one is still sent, so that the device
    /// is not left without any.
    void finishSending()
    {
        m_context.hold.finishTick();
        if (m_toSend)
            sendAfter(leastPause, m_context, *m_toSend);
        else if (!m_failure)
            m_context.oweNothing();
    }

    void tick()
    {
        const auto answer = std::make_shared<QByteArray>();
        start([answer](CKestoAutoProtocol &protocol) { *answer = accessoryAnswer(protocol); },
              [this, answer] {
                  if (!answer->isEmpty())
                      take(*answer);
              });
    }

    /// False, and nothing is sent, when the box has closed or the exchange before is under way.
    bool start(const Exchanges &exchanges, const std::function<void()> &then = {})
    {
        const auto done = [this, then](std::exception_ptr failure) {
            m_failure = failure;
            if (!m_failure && then)
                then();
            if (m_failure || m_isConnected)
                m_box.done(QDialog::Accepted);
        };
        return m_box.isVisible() && m_context.window && m_context.hold.start(exchanges, done);
    }
    bool startChange(const Exchanges &exchanges) { return start(m_context.onSameDevice(exchanges)); }

    void take(const QByteArray &answer)
    {
        AccessoryConfig &accessory = m_context.data.GetAccessoryCFG();
        accessory.wifi.enabled = false;
        m_context.data.SetAccessoryData(answer);
        if (accessory.type != Type::WiFi)
            return;
        const int now = m_box.getSecondsElapsed(), sinceErase = now - m_erasedAt.value_or(0);
        if (!m_toSend) {
            m_isConnected = accessory.wifi.enabled;
            if (sinceErase >= timeToSend)
                m_box.UpdateMessage(text(Txt::CheckWIFIConnection));
        } else if (!m_erasedAt) {
            if (now > m_lastErase || !startChange(erasing))
                return;
            m_box.UpdateMessage(text(Txt::ErasingOldWiFiConfiguration));
            m_erasedAt = now;
            m_context.owe();
            forgetNetwork(m_context);
        } else if (sinceErase >= leastPause.count() && startChange(sending(*m_toSend))) {
            m_box.UpdateMessage(text(Txt::SendNewWiFiConfiguration));
            m_toSend.reset();
        }
    }

    static constexpr std::chrono::seconds leastPause = 5s;
    static constexpr int timeToSend = 10; ///< seconds from the erase on, also when the box answers slowly

    CommandContext &m_context;
    CWaitingDlg m_box;
    std::optional<WifiChoice> m_toSend;
    std::optional<int> m_erasedAt;
    int m_lastErase = 0; ///< later the new network would not be sent in time
    std::exception_ptr m_failure;
    bool m_isConnected = false;
};

Joining joinWithModule(CommandContext &context, const WifiChoice &choice)
{
    constexpr std::chrono::seconds pause = 10s;
    eraseNetwork(context);
    try {
        if (!waitFor(context, Txt::ErasingOldWiFiConfiguration, pause.count()))
            return Joining::LeftWithoutNetwork;
    } catch (const WindowGone &) {
        if (context.window) // the program ends, but no device is left without a network
            sendAfter(pause, context, choice);
        throw;
    }
    sendAfter(0s, context, choice);
    return waitFor(context, Txt::SendNewWiFiConfiguration, 10) ? ConnectionWatch(context, {}).runFor(20)
                                                               : Joining::Failed;
}

/// True: the user wants to begin again.
bool setUpWifi(CommandContext &context, bool isWifiOn)
{
    const bool isBox = context.data.GetAccessoryCFG().isBox();
    if (!isWifiOn) {
        if (!asks(context, Yes::ChangesDevice, Txt::InOrderToContinueYouShouldActivate,
                  Txt::WouldYouLikeToActivateWIFI))
            return false;
        context.change([](CKestoAutoProtocol &protocol) { protocol.WriteWIFIStatus(true); });
        context.oweNothing();
    }
    DlgWIFICFG dialog(context.data.GetAccessoryCFG(), context.dialogParent());
    if (!context.accepts(dialog)) {
        if (dialog.result() != DlgWIFICFG::Erase)
            return false;
        eraseNetwork(context);
        context.oweNothing();
        waitFor(context, Txt::ErasingWiFiConfiguration, isBox ? 3 : 10);
        return asks(context, Yes::BeginsAgain, Txt::WiFiConfigurationErased,
                    Txt::DoYouWantToConfigureAnotherNetwork);
    }
    const WifiChoice choice = dialog.choice();
    const bool isWeak = choice.security == WifiChoice::Open || choice.security == WifiChoice::Wep;
    if (isWeak && !asks(context, Yes::ChangesDevice, Txt::YourNetworkConfigurationDoesNotGuarantee,
                        Txt::DoYouWantToContinue))
        return false;
    const Joining end = isBox ? ConnectionWatch(context, choice).runFor(30) : joinWithModule(context, choice);
    if (end != Joining::Succeeded)
        context.owe(); // it may be without a network
    if (end == Joining::LeftWithoutNetwork)
        return asks(context, Yes::BeginsAgain, Txt::WiFiConfigurationFailed, Txt::DeviceHasNoNetwork,
                    Txt::DoYouWantToRedoAConfiguration);
    if (end == Joining::Failed)
        return asks(context, Yes::BeginsAgain, Txt::WiFiConfigurationFailed,
                    Txt::DoYouWantToRedoAConfiguration);
    context.hold.resume();
    MsgDlg(context.dialogParent()).DoModal(Txt::Successful, Txt::WIFIConfigurationSucceeded);
    return false;
}

/// True: the user wants to begin again.
bool attempt(CommandContext &context)
{
    QByteArray answer;
    bool isWifiOn = false;
    context.read([&](CKestoAutoProtocol &protocol) {
        answer = accessoryAnswer(protocol);
        isWifiOn = protocol.ReadWIFIStatus();
    });
    context.data.SetAccessoryData(answer);
    context.hold.resume();
    const AccessoryConfig &accessory = context.data.GetAccessoryCFG();
    if (accessory.type == Type::None) {
        context.tell(text(Txt::NoAccessory));
    } else if (!context.data.isAccessoryCompatible()) {
        context.tell(text(Txt::AccessoryNotCompatible));
    } else if (accessory.isBox()) {
        DlgTelvaCFG dialog([&] { return context.window ? &accessory : nullptr; }, context.dialogParent());
        return context.accepts(dialog) && setUpWifi(context, isWifiOn);
    } else if (accessory.type == Type::WiFi) {
        return setUpWifi(context, isWifiOn);
    } else {
        CAccessoryCFG dialog(accessory, context.dialogParent());
        context.accepts(dialog);
    }
    return false;
}

} // namespace

void OnAccessorySetup(CommandContext &context)
{
    // The panel goes on reading the device behind the box, and fills the record of the accessory.
    for (int waits = 0; !context.data.GetAccessoryCFG().isPresent(); ++waits)
        if (waits == 5 || !waitFor(context, Txt::FetchingConfiguration, 5))
            return;
    while (attempt(context)) {
    }
}
