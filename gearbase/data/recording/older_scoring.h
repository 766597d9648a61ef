#pragma once

#include <QString>

class CMyOleDateTime;
struct EventFile;

/// Earlier versions put the events of whatever was open into the file of its first night. They do not tell
/// from which recording these count, nor how they were found: the saturation does, in the seconds that the
/// desaturations name. Gives the recordings what such a file holds for them; what belongs to none stays in
/// it. `folder` holds the recordings of all his devices.
void shareOutOlderEvents(EventFile &file, const CMyOleDateTime &night, const QString &folder);
