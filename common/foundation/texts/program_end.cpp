#include "common/foundation/texts/program_end.h"

#include "common/foundation/files/profile_file.h"
#include "common/foundation/texts/notifier.h"

#include <atomic>

namespace
{

std::atomic_int ends = 0;
const QString section = QStringLiteral("General"), key = QStringLiteral("MessageLeft");

} // namespace

ProgramEnd::ProgramEnd()
{
    ++ends;
}

ProgramEnd::~ProgramEnd()
{
    --ends;
}

bool ProgramEnd::isUnderWay()
{
    return ends > 0;
}

void ProgramEnd::leaveMessage(const QString &message)
{
    const QString earlier = appProfile().text(section, key);
    appProfile().setText(section, key, earlier.isEmpty() ? message : earlier + "\n\n" + message);
}

void ProgramEnd::tellMessage()
{
    const QString message = appProfile().text(section, key);
    if (message.isEmpty())
        return;
    Notifier::current().tell(message);
    if (!isUnderWay())
        appProfile().remove(section, key);
}
