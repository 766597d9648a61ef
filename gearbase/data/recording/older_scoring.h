#pragma once

#include <QString>

class ScoredNights;

/// Earlier versions put the events of whatever was open into the file of its first night, and counted them
/// from there. They do not tell which recording that was, nor the depth of the desaturations: the falls of
/// the saturation do. Gives the open recordings, and the others of those nights, what such files hold for
/// them. `folder` holds the recordings of all his devices.
void shareOutOlderEvents(ScoredNights &nights, const QString &folder);
