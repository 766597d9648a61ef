#include "plugin/device/settings/device_dialogs.h"

namespace
{

std::unique_ptr<DeviceDialogs> &installed()
{
    static auto dialogs = std::make_unique<DeviceDialogs>();
    return dialogs;
}

} // namespace

DeviceDialogs &DeviceDialogs::current()
{
    return *installed();
}

void DeviceDialogs::install(std::unique_ptr<DeviceDialogs> dialogs)
{
    installed() = std::move(dialogs);
}
