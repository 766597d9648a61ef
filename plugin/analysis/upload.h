#pragma once

class CKestoAutoData;
class QWidget;

/// Asks the configured data server what it holds, asks the user which sessions to send, sends them and tells
/// how it went. The next proposal begins behind the last one sent: `data` must hold all that were ever read
/// of the device. Throws WindowGone when `window` is deleted meanwhile.
void uploadSessions(const CKestoAutoData &data, QWidget *window);
