#pragma once

#include "wirelink/terminal_link.h"

#include <functional>

/// The USB socket of a device: a serial bridge, found by its product number.
class CUSBLink : public TerminalLink
{
public:
    CUSBLink();

    void Open() override;
    std::uint32_t DetectSpeed() override;
    /// 38400 to 921600 only.
    void SetSpeed(std::uint32_t speed) override;

    /// Answers the path of the bridge, empty when there is none.
    using PortFinder = std::function<QString()>;
    /// Replaces the search among the attached bridges for all links; an empty one restores it.
    static void setPortFinder(PortFinder finder);
};
