#pragma once

#include "common/foundation/values/date_time.h"

#include <QByteArray>

#include <vector>

class CKestoAutoData;
class DeviceSession;

// What goes to the data server. It names the device, never the patient.

/// All sessions, whatever period is analysed, oldest first.
std::vector<const DeviceSession *> sessionsToSend(const CKestoAutoData &data);

/// JSON in the device's raw units; no event is excluded.
QByteArray uploadDocument(const CKestoAutoData &data, const std::vector<const DeviceSession *> &sessions);

/// A date and time as the server writes them; not set for any other answer.
CMyOleDateTime serverDateTime(const QByteArray &answer);
