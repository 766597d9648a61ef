#pragma once

#include "plugin/device/download/download_data.h"
#include "plugin/live/pages/session_page.h"
#include "tests/support/simulation/memory_image.h"

/// One session as the worker of the live window reads it from a device, without a link.
struct StoredNight {
    StoredNight(DeviceDescription device, const TherapySession &session)
    {
        device.sessions = {session};
        device.ringStart = 0;
        const MemoryImage memory(device);
        dataSet.SetDeviceType(device.type);
        headerWords = static_cast<int>(memory.sessionWords);
        record = memory.read({memory.newestSession + 1, memory.writePosition - memory.newestSession - 1});
        record.remove(2 * headerWords, 2); // the mark behind the header
    }

    /// `page` has been made with `dataSet`.
    void showOn(CDisplaySessionView &page) const
    {
        page.browse(headerWords, SessionBrowser(12, 0, 0));
        page.OnWorkerData(SessionReading{dataSet.currentSettings(), record});
    }

    CKestoAutoData dataSet;
    QByteArray record;
    int headerWords = 0;
};
