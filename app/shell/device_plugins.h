#pragma once

#include "common/foundation/therapy/device_type.h"
#include "gearbase/main_pane.h"

#include <QFunctionPointer>

#include <functional>

/// The libraries that serve the device families, loaded by name, and the views that they hand out.
class DevicePlugins
{
public:
    enum class View { Device, Analysis, Settings };
    /// The function of that name in a library; null when it has none. Throws std::runtime_error when there is
    /// no such library.
    using Find = std::function<QFunctionPointer(const QString &library, const char *function)>;

    /// Looks beside the program unless told otherwise.
    explicit DevicePlugins(Find find = {});

    /// Null when this program does not manage such a device or the library has no such view: the user is
    /// told.
    CreateView load(DeviceType type, View view, quint16 language) const;
    /// Tells the user that there is no view for his device.
    static void tellNotManaged();

private:
    Find m_find;
};
