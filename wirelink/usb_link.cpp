#include "wirelink/usb_link.h"

#include <QSerialPortInfo>

#include <algorithm>

using namespace std::chrono_literals;

namespace
{

constexpr std::uint32_t speeds[] = {921600, 460800, 230400, 115200, 57600, 38400};
constexpr std::uint32_t firstSpeed = 115200;

QString findBridge()
{
    for (const QSerialPortInfo &port : QSerialPortInfo::availablePorts())
        if (port.productIdentifier() == 0x8357 || port.productIdentifier() == 0xEA61)
            return port.systemLocation();
    return {};
}

CUSBLink::PortFinder portFinder = findBridge;

} // namespace

CUSBLink::CUSBLink()
    : TerminalLink(USB, {.missing = 263,
                         .refused = 3,
                         .readTimeOut = 258,
                         .writeTimeOut = 259,
                         .readFailure = 264,
                         .writeFailure = 264})
{
}

void CUSBLink::setPortFinder(PortFinder finder)
{
    portFinder = finder ? std::move(finder) : findBridge;
}

void CUSBLink::Open()
{
    openTerminal(portFinder(), firstSpeed);
}

std::uint32_t CUSBLink::DetectSpeed()
{
    return searchSpeed(speeds, frame("@Z"), 0ms);
}

void CUSBLink::SetSpeed(std::uint32_t speed)
{
    if (std::ranges::find(speeds, speed) == std::end(speeds))
        throw CSerialLinkException(m_codes.writeFailure);
    TerminalLink::SetSpeed(speed);
}
